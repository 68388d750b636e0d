// A loop whose variable is a constant in each round.
#pragma once

#include <type_traits>
#include <utility>

#include "base/inline.h"

namespace zyn {

template <int... i, class Body>
ALWAYS_INLINE inline void each_of(std::integer_sequence<int, i...>, Body&& body)
{
    (body(std::integral_constant<int, i>()), ...);
}

/// body(0), body(1), …, body(count - 1). An array that is indexed by these constants stays in registers.
template <int count, class Body>
ALWAYS_INLINE inline void each(Body&& body)
{
    each_of(std::make_integer_sequence<int, count>(), body);
}

}  // namespace zyn
