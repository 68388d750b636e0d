// Products of a few limbs by many: the innermost step of products, squares and reductions.
//
// The result is formed column by column, each in three limbs that stay in registers. A column begins at 0 and takes the
// carries of the one before at its end, so that two of them overlap: 1.5 cycles a product with eight rows, 1.7 with
// four. One sum for all columns takes 1.6 and 2.1, one row at a time, which writes each carry on, 2.3.
#pragma once

#include <utility>

#include "base/inline.h"
#include "bigint/limbs.h"

namespace zyn::bigint {

/// The sum of one column, with room for its carries.
class Column {
public:
    ALWAYS_INLINE explicit Column(Limb start = 0) : low(start) {}
    ALWAYS_INLINE void add(Limb a) { add(a, 0); }
    ALWAYS_INLINE void add_product(Limb a, Limb b)
    {
        const Wide product = static_cast<Wide>(a) * b;
        add(static_cast<Limb>(product), static_cast<Limb>(product >> 64));
    }
    /// a may be this column.
    ALWAYS_INLINE void add(const Column& a)
    {
        const Limb upper = a.high;
        add(a.low, a.middle);
        high += upper;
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
        // The compiler would take the carry out of the flags and put it back. Given the choice, clang takes memory.
        asm("add %3, %0\n\tadc %4, %1\n\tadc $0, %2" : "+&r"(low), "+&r"(middle), "+r"(high) : "r"(l), "re"(m) : "cc");
    }
    Limb low, middle = 0, high = 0;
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
#pragma GCC unroll 2
    for (Index k = rows - 1; k < n; ++k) {
        const Column carries = std::exchange(column, Column(adds ? r[k] : 0));
#pragma GCC unroll 8
        for (int i = 0; i < rows; ++i) column.add_product(u[k - i], v[i]);
        column.add(carries);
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
