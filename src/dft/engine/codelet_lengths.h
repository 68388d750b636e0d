// The lengths that have codelets.
#pragma once

#include <utility>

namespace zyn::dft {

/// make<n>() for n = 1 to 16 and 32, otherwise null.
template <class Pointer, class Make>
Pointer codelet_of_length(int n, Make make)
{
    const auto up_to_16 = [&]<int... i>(std::integer_sequence<int, i...>)
    {
        Pointer found = nullptr;
        ((n == i + 1 && (found = make.template operator()<i + 1>())) || ...);
        return found;
    };
    return n == 32 ? make.template operator()<32>() : up_to_16(std::make_integer_sequence<int, 16>());
}

}  // namespace zyn::dft
