// What complex_lines returns, for the sources that instantiate it.
#pragma once

#include <cstdint>

#include "base/inline.h"
#include "dft/kernels/complex_lines.h"
#include "dft/kernels/mirrored.h"
#include "dft/kernels/planned_line.h"
#include "dft/kernels/straight_line.h"

namespace zyn::dft {

/// Both directions share the code. They differ in the signs that make ±i of an exchange of parts.
template <int n>
inline int32_t straight_line(const double* in, double* out, double scale, Lanes<double> signs)
{
    using V = Lanes<double>;
    const V factor = fill(scale);
    // All inputs are read into local values before the first result is put, so out may be in.
    network::transform_pairs<n, V>([=](int j) { return load(in + 2 * j); },
                                   [=](int k, V c, V s) ALWAYS_INLINE {
                                       // Here k and n - k name the same result, and s means
                                       // nothing. For n = 6 that holds for k = 0 and 3, while k =
                                       // 1 and 2 also write 5 and 4.
                                       if (2 * k % n == 0) return store<V>(out + 2 * k, factor * c);
                                       // Forward, s = 3 + 4i is swapped to (4, 3) and becomes (-4,
                                       // 3), which is i·s. Backward it becomes (4, -3), or -i·s,
                                       // which exchanges the roles of k and n - k below.
                                       const V turned = turn_signs(swap_parts(s), signs);
                                       store<V>(out + 2 * k, factor * (c - turned));
                                       store<V>(out + 2 * (n - k), factor * (c + turned));
                                   });
    return ZYN_DFT_SUCCESS;
}

/// The lengths whose order of sums isn't that of the networks.
template <int n, Direction direction>
FLATTEN int32_t butterflies(const double* in, double* out, double scale)
{
    using V = Interleaved<double, direction, 1>;
    const auto get = [=](int j) { return V::load(in + 2 * j); };
    // Scales each result as it is stored; scaling the inputs instead could round differently.
    const auto put = [=](int k, V y) { (scale * y).store(out + 2 * k); };
    if constexpr (n == 2)  // scaled first
        transform<n, Order{}, V>([=](int j) { return scale * get(j); }, [=](int k, V y) { y.store(out + 2 * k); });
    else if constexpr (n == 4)
        transform<n, Order{}, V>(get, put);
    else if constexpr (n == 16)
        mirrored_16<V>(get, put);
    else
        mirrored_64<V>(get, put);
    return ZYN_DFT_SUCCESS;
}

template <int n, Direction direction>
int32_t complex_line(const void* in, void* out, const zyn_dft_record* dimension, void* work)
{
    constexpr bool forward = direction == Direction::forward, power_of_two = (n & (n - 1)) == 0;
    // The plan's line applies the scale itself and may return a failure, unlike the code below,
    // which needs neither plan nor work.
    const auto by_plan = [&] { return planned_line<double, Data::complex, direction>(in, out, dimension, work); };
    if constexpr (n == 47) {
        return by_plan();  // 350 ns; 27 KB of straight-line code mostly take 420
    } else {
        // The OR keeps a low bit set in either address: 0x1000 and 0x1008 leave 8, so one odd
        // address is enough to choose the plan.
        if (!power_of_two && (reinterpret_cast<std::uintptr_t>(in) | reinterpret_cast<std::uintptr_t>(out)) % 16)
            return by_plan();
        const auto from = static_cast<const double*>(in);
        const auto to = static_cast<double*>(out);
        const double scale = forward ? dimension->forward_scale_d : dimension->backward_scale_d;
        if constexpr (n == 2 || n == 4 || n == 16 || n == 64)
            return butterflies<n, direction>(from, to, scale);
        else
            return straight_line<n>(from, to, scale, forward ? Lanes<double>{-0.0, 0.0} : Lanes<double>{0.0, -0.0});
    }
}

template <int first, int last>
KernelPair complex_lines(Index n)
{
    // Built at compile time, with length first + i at index i.
    constexpr auto all = []<int... i>(std::integer_sequence<int, i...>)
    {
        return std::array{
            KernelPair{complex_line<first + i, Direction::forward>, complex_line<first + i, Direction::backward>}...};
    }
    (std::make_integer_sequence<int, last - first + 1>());
    // The index isn't checked, so callers must keep n within first and last. In the table from 44
    // to 57, n = 47 reads entry 3.
    return all[n - first];
}

}  // namespace zyn::dft
