// Orders of additions as texts. "y0123" stands for (((y + p0) + p1) + p2) + p3 and "01y" for (p0 + p1) + y, where the
// terms are whatever the caller makes of the characters.
//
// The routines of this folder agree in what they add and differ in the order, which decides the last bits of their
// results. So each order is laid down as a text in a table, and the loops are written once.
#pragma once

#include "base/each.h"

namespace zyn::level2 {

struct Order {
    char terms[8] = {};
    int count = 0;

    constexpr Order() = default;
    constexpr Order(const char* text)
    {
        while (*text) terms[count++] = *text++;
    }
    constexpr bool has(char term) const
    {
        for (int i = 0; i < count; ++i)
            if (terms[i] == term) return true;
        return false;
    }
    constexpr Order or_else(Order other) const { return count ? *this : other; }
};

template <bool minus, class V>
ALWAYS_INLINE inline V plus_or_minus(V a, V b)
{
    if constexpr (minus)
        return a - b;
    else
        return a + b;
}

/// The terms of an order from left to right; term(c) gives the value of character c. All but the first may be
/// subtracted.
template <Order order, bool minus = false, class Term>
ALWAYS_INLINE inline auto add_up(Term&& term)
{
    auto sum = term(std::integral_constant<char, order.terms[0]>());
    each<order.count - 1>([&](auto i) ALWAYS_INLINE {
        sum = plus_or_minus<minus>(sum, term(std::integral_constant<char, order.terms[i + 1]>()));
    });
    return sum;
}

}  // namespace zyn::level2
