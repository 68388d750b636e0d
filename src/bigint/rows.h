// Products of a few limbs by many: the innermost step of products, squares and reductions.
//
// The result is formed column by column, each in three limbs that stay in registers: 2.3 cycles a product with eight
// rows, 2.4 with four. One row at a time, which writes each carry on, takes 2.8.
#pragma once

#include "base/inline.h"
#include "bigint/limbs.h"

namespace zyn::bigint {

/// The sum of one column, with room for its carries.
class Column {
public:
    ALWAYS_INLINE void add(Limb a) { add(a, 0); }
    ALWAYS_INLINE void add_product(Limb a, Limb b)
    {
        const Wide product = static_cast<Wide>(a) * b;
        add(static_cast<Limb>(product), static_cast<Limb>(product >> 64));
    }
    /// Twice another sum
    ALWAYS_INLINE void add_twice(const Column& a)
    {
        for (int i = 0; i < 2; ++i) add(a.low, a.middle), high += a.high;
    }
    /// The finished limb; the carries become the sum of the next column.
    ALWAYS_INLINE Limb next()
    {
        const Limb limb = low;
        low = middle, middle = high, high = 0;
        return limb;
    }

private:
    ALWAYS_INLINE void add(Limb l, Limb m)
    {
        // The compiler would take the carry out of the flags and put it back.
        asm("add %3, %0\n\tadc %4, %1\n\tadc $0, %2"
            : "+&r"(low), "+&r"(middle), "+r"(high)
            : "rm"(l), "rme"(m)
            : "cc");
    }
    Limb low = 0, middle = 0, high = 0;
};

/// r := r + u v, or u v, with a v of `rows` limbs, n >= rows. The limbs above r go to `top`.
template <int rows, bool adds = true>
void multiply_rows(Limb* r, const Limb* u, Index n, const Limb* v, Limb* top)
{
    Column column;
#pragma GCC unroll 8
    for (int k = 0; k < rows - 1; ++k) {
        if constexpr (adds) column.add(r[k]);
#pragma GCC unroll 8
        for (int i = 0; i <= k; ++i) column.add_product(u[k - i], v[i]);
        r[k] = column.next();
    }
#pragma GCC unroll 3
    for (Index k = rows - 1; k < n; ++k) {
        if constexpr (adds) column.add(r[k]);
#pragma GCC unroll 8
        for (int i = 0; i < rows; ++i) column.add_product(u[k - i], v[i]);
        r[k] = column.next();
    }
#pragma GCC unroll 8
    for (int k = 0; k < rows; ++k) {
#pragma GCC unroll 8
        for (int i = k + 1; i < rows; ++i) column.add_product(u[n + k - i], v[i]);
        top[k] = column.next();
    }
}

}  // namespace zyn::bigint
