// Strips of a product: a few registers of rows by a few packed columns, for all four kinds of numbers.
//
// X is read where it lies. When each of its rows lies in one piece, small squares are transposed in registers. The
// numbers of Y are packed as they multiply a register: 8 columns side by side for each step in depth.
#pragma once

#include <algorithm>

#include "base/inline.h"
#include "base/lanes.h"
#include "base/scalar.h"

namespace zyn {

/// How many packed columns lie side by side.
inline constexpr int panel_columns = 8;

/// How many numbers a register holds.
template <class T>
inline constexpr int per_register = 16 / sizeof(T);

template <class T>
inline Real<T>* reals(T* x)
{
    return reinterpret_cast<Real<T>*>(x);
}
template <class T>
inline const Real<T>* reals(const T* x)
{
    return reinterpret_cast<const Real<T>*>(x);
}

/// A number as it is moved: a float, or 8 bytes.
template <class T>
using Unit = std::conditional_t<sizeof(T) == 4, float, double>;
template <class T>
inline const Unit<T>* units(const T* x)
{
    return reinterpret_cast<const Unit<T>*>(x);
}

/// As many rows as steps, each row in one piece: step(p, v) for each step, where v holds the rows.
template <class T, class Step>
ALWAYS_INLINE inline void transpose_square(const T* x, Index row, Step step)
{
    constexpr int size = per_register<T>;
    Lanes<Unit<T>> square[size];
#pragma GCC unroll 4
    for (int r = 0; r < size; ++r) square[r] = load(units(x + r * row));
    if constexpr (size > 1) transpose(square);
#pragma GCC unroll 4
    for (int p = 0; p < size; ++p) step(p, reinterpret_cast<Lanes<Real<T>>>(square[p]));
}

/// A number y that multiplies those of a register; the parts of a complex one have a register each. Where the numbers
/// of the register are to be conjugated, y brings the signs.
template <class T>
struct Factor {
    Lanes<Real<T>> part[Parts<T>::count];

    Factor() = default;
    explicit Factor(T y, [[maybe_unused]] bool conjugates = false)
    {
        part[0] = fill(real(y));
        if constexpr (Complex<T>) {
            part[1] = fill(imag(y));
            if (conjugates) {
                const auto signs = subtract_add(Lanes<Real<T>>{}, fill(Real<T>(1)));  // -1, 1, ...
                part[0] *= -signs, part[1] *= signs;
            }
        }
    }
};
template <class T, class V>
ALWAYS_INLINE inline V operator*(V x, const Factor<T>& y)
{
    if constexpr (Complex<T>)
        return subtract_add(x * y.part[0], swap_parts(x) * y.part[1]);
    else
        return x * y.part[0];
}

/// How a sum and the old number make the new one: beta old + sum, where the sum grows from beta old on, or, late,
/// beta old + alpha sum, where it grows from 0. With beta = 0 the old number is not read.
template <class T>
struct Merge {
    using V = Lanes<Real<T>>;
    T beta;
    T alpha{};
    bool late = false;

    /// for_each(step) calls step(sum, old) for each register, where old() reads the old numbers.
    template <class ForEach>
    ALWAYS_INLINE void start(ForEach for_each) const
    {
        if (late || beta == T())
            for_each([](V& sum, auto) ALWAYS_INLINE { sum = V{}; });
        else if (is_one(beta))
            for_each([](V& sum, auto old) ALWAYS_INLINE { sum = old(); });
        else
            for_each([&](V& sum, auto old) ALWAYS_INLINE { sum = old() * Factor<T>(beta); });
    }
    template <class ForEach>
    ALWAYS_INLINE void end(ForEach for_each) const
    {
        if (!late) return;
        for_each([&](V& sum, auto) ALWAYS_INLINE { sum = sum * Factor<T>(alpha); });
        if (!(beta == T())) for_each([&](V& sum, auto old) ALWAYS_INLINE { sum = old() * Factor<T>(beta) + sum; });
    }
};

/// One strip: registers of rows that start `apart` from one another and may overlap.
template <class T, bool transposed, int ways, int columns, int registers>
ALWAYS_INLINE inline void multiply_strip(Index depth, const T* x, Index row, Index step, const Factor<T>* y,
                                         const Merge<T>& merge, T* c, Index ldc, Index apart)
{
    using V = Lanes<Real<T>>;
    constexpr int size = per_register<T>;
    V sum[columns][registers];
    const auto for_each = [&](auto use) ALWAYS_INLINE {
#pragma GCC unroll 8
        for (int j = 0; j < columns; ++j)
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) {
                const auto old = [&] { return load(reals(c + j * ldc + r * apart)); };
                use(sum[j][r], old);
            }
    };
    const auto add_register = [&](V(&sum)[columns][registers], int r, V v, Index p) ALWAYS_INLINE {
#pragma GCC unroll 8
        for (int j = 0; j < columns; ++j) sum[j][r] += v * y[p * panel_columns + j];
    };
    const auto add_step = [&](V(&sum)[columns][registers], Index p) ALWAYS_INLINE {
        const auto rows = [&](int r)
                              ALWAYS_INLINE { return load(reals(x + r * apart * (size == 1 ? row : 1) + p * step)); };
        if constexpr (Complex<T> && columns <= 2) {  // all of Y's registers fit beside the sums: 15 % faster
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) add_register(sum, r, rows(r), p);
        } else {
            V v[registers];
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) v[r] = rows(r);
#pragma GCC unroll 8
            for (int j = 0; j < columns; ++j)
#pragma GCC unroll 4
                for (int r = 0; r < registers; ++r) sum[j][r] += v[r] * y[p * panel_columns + j];
        }
    };
    merge.start(for_each);
    Index p = 0;
    if constexpr (transposed) {
        for (; p + size <= depth; p += size)
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) {
                transpose_square(x + r * apart * row + p, row,
                                 [&](int q, V v) ALWAYS_INLINE { add_register(sum, r, v, p + q); });
                // Y is read again for the next registers: kept in others, it would drive out the sums.
                if (columns > 2) asm("" : "+r"(y));
            }
        for (; p < depth; ++p)
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) {
                Lanes<Unit<T>> v = {};
#pragma GCC unroll 4
                for (int l = 0; l < size; ++l) v[l] = *units(x + (r * apart + l) * row + p);
                add_register(sum, r, reinterpret_cast<V>(v), p);
            }
    } else if constexpr (ways == 2) {
        V odd[columns][registers] = {};
        for (; p + 2 <= depth; p += 2) add_step(sum, p), add_step(odd, p + 1);
#pragma GCC unroll 8
        for (int j = 0; j < columns; ++j)
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) sum[j][r] += odd[j][r];
        if (p < depth) add_step(sum, p);
    } else {
#pragma GCC unroll 4
        for (; p < depth; ++p) add_step(sum, p);
    }
    merge.end(for_each);
#pragma GCC unroll 8
    for (int j = 0; j < columns; ++j)
#pragma GCC unroll 4
        for (int r = 0; r < registers; ++r) store(reals(c + j * ldc + r * apart), sum[j][r]);
}

template <class T, bool transposed, int ways, int columns>
[[gnu::noinline]] void multiply_strips(Index rows, Index depth, const T* x, Index row, Index step, const Factor<T>* y,
                                       const Merge<T>& merge, T* c, Index ldc)
{
    constexpr int size = per_register<T>, wide = (columns <= 2 ? 4 : columns <= 4 ? 2 : 1) / ways;
    const auto next = [&]<int registers>(Index apart = per_register<T>) ALWAYS_INLINE {
        multiply_strip<T, transposed, ways, columns, registers>(depth, x, row, step, y, merge, c, ldc, apart);
        rows -= registers * size, x += registers * size * row, c += registers * size;
    };
    // A register without a partner goes first, and the last two may overlap: fewer sums would wait for one another.
    if (const Index left = rows % (2 * size); left > 0 && left <= size) next.template operator()<1>();
    while (rows >= std::max(wide, 2) * size || rows == wide * size) next.template operator()<wide>();
    while (rows > 0) next.template operator()<2>(std::min<Index>(size, rows - size));
}

/// C := X Y for up to 8 packed columns, merged with the old C; the rows fill at least one register. Step p of row i is
/// x[i * row + p * step]: rows lie side by side, of a transposed X its steps, and zyn_z anywhere. With two `ways` the
/// even steps have one sum and the odd ones another; a step that is left over joins their total.
template <class T, bool transposed, int ways>
void multiply_panel(Index rows, Index columns, Index depth, const T* x, Index row, Index step, const Factor<T>* y,
                    const Merge<T>& merge, T* c, Index ldc)
{
    const auto some = [&]<int count> {
        if (columns < count) return;
        multiply_strips<T, transposed, ways, count>(rows, depth, x, row, step, y, merge, c, ldc);
        columns -= count, y += count, c += count * ldc;
    };
    // Floats that are transposed for them meet all at once, of which there are less than 8.
    if constexpr (sizeof(T) == 4 && transposed)
        some.template operator()<7>(), some.template operator()<6>(), some.template operator()<5>();
    some.template operator()<4>(), some.template operator()<4>(), some.template operator()<3>();
    some.template operator()<2>(), some.template operator()<1>();
}

}  // namespace zyn
