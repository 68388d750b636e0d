// Small blocks of real numbers: a segment of up to 6 elements of the result stays in registers, and takes a block
// column by column. Each element gets the same terms in the same order as one by one.
#pragma once

#include <type_traits>

#include "base/inline.h"
#include "base/scalar.h"
#include "spblas/dense.h"

namespace zyn::spblas {

/// Whether segments of this size, a number or a constant, fit.
template <class T, class Size>
inline constexpr bool in_registers = !Complex<T> && !std::is_same_v<Size, Index>;

template <class T, Index size>
struct Segment {
    static constexpr Index full = size / lanes<T>, rest = size % lanes<T>, count = full + (rest > 0);
    Lanes<T> part[count] = {};

    Segment() = default;
    explicit Segment(T x)
    {
        for (auto& p : part) p = fill(x);
    }

    /// Elements that lie `stride` apart. Behind the last one there are zeros.
    template <Index stride = 1>
    ALWAYS_INLINE static Segment from(const T* p)
    {
        Segment result;
#pragma GCC unroll 3
        for (Index r = 0; r < full; ++r)
            result.part[r] = collect<T>([&](Index k) { return p[(r * lanes<T> + k) * stride]; });
        if constexpr (rest > 0)
            result.part[full] = collect<T>([&](Index k) { return k < rest ? p[(full * lanes<T> + k) * stride] : 0; });
        return result;
    }

    ALWAYS_INLINE void store_to(T* p) const
    {
#pragma GCC unroll 3
        for (Index r = 0; r < full; ++r) store(p + r * lanes<T>, part[r]);
#pragma GCC unroll 3
        for (Index k = 0; k < rest; ++k) p[full * lanes<T> + k] = part[count - 1][k];
    }

    ALWAYS_INLINE void operator+=(const Segment& other)
    {
#pragma GCC unroll 3
        for (Index r = 0; r < count; ++r) part[r] += other.part[r];
    }
    ALWAYS_INLINE void operator-=(const Segment& other)
    {
#pragma GCC unroll 3
        for (Index r = 0; r < count; ++r) part[r] -= other.part[r];
    }
    ALWAYS_INLINE friend Segment operator*(T x, Segment segment)
    {
        const Lanes<T> factor = fill(x);
#pragma GCC unroll 3
        for (Index r = 0; r < count; ++r) segment.part[r] = factor * segment.part[r];
        return segment;
    }

    /// this += alpha M x. M's columns lie one after the other, and alpha goes to x; or its rows do, and it goes to M.
    template <bool by_columns, class Factor>
    ALWAYS_INLINE void add_product(const T* block, const T* x, Factor alpha)
    {
        constexpr Index turned = by_columns ? 0 : size - size % lanes<T>;
#pragma GCC unroll 3
        for (Index q = 0; q < turned; q += lanes<T>) {
            Segment column[lanes<T>];
            turn(block + q, column);
#pragma GCC unroll 4
            for (Index k = 0; k < lanes<T>; ++k) *this += x[q + k] * (alpha * column[k]);
        }
#pragma GCC unroll 6
        for (Index q = turned; q < size; ++q)
            if constexpr (by_columns)
                *this += (alpha * x[q]) * from(block + q * size);
            else
                *this += x[q] * (alpha * from<size>(block + q));
    }

private:
    /// As many columns as a register has lanes, of a block whose rows lie one after the other. Squares of them are
    /// turned in registers: element by element the loads would take longest.
    ALWAYS_INLINE static void turn(const T* block, Segment (&column)[lanes<T>])
    {
#pragma GCC unroll 3
        for (Index r = 0; r < full; ++r) {
            Lanes<T> square[lanes<T>];
#pragma GCC unroll 4
            for (Index k = 0; k < lanes<T>; ++k) {
                square[k] = load(block + (r * lanes<T> + k) * size);
                asm("" : "+x"(square[k]));  // or gcc loads half of it a second time
            }
            transpose(square);
#pragma GCC unroll 4
            for (Index k = 0; k < lanes<T>; ++k) column[k].part[r] = square[k];
        }
        if constexpr (rest > 0)
#pragma GCC unroll 4
            for (Index k = 0; k < lanes<T>; ++k)
                column[k].part[full] =
                    collect<T>([&](Index e) { return e < rest ? block[(full * lanes<T> + e) * size + k] : 0; });
    }
};

}  // namespace zyn::spblas
