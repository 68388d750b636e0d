// Strips of a product: a few registers of rows by a few packed columns, for all four kinds of numbers.
//
// X is read where it lies. When each of its rows lies in one piece, small squares are transposed in registers.
#pragma once

#include <algorithm>
#include <cstring>

#include "base/inline.h"
#include "base/lanes.h"
#include "base/scalar.h"

namespace zyn {

/// How many packed columns lie side by side for each step in depth.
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

/// A whole register, or its first `count` numbers, and zeros.
template <bool whole, class T>
inline Lanes<Real<T>> load_some([[maybe_unused]] Index count, const T* from)
{
    if constexpr (whole) return load(reals(from));
    if constexpr (sizeof(T) == 4) {
        if (count == 1) return Lanes<T>{from[0]};
        return Lanes<T>{from[0], from[1], count == 3 ? from[2] : 0};
    } else {
        return reinterpret_cast<Lanes<Real<T>>>(_mm_load_sd(reinterpret_cast<const double*>(from)));
    }
}

template <bool whole, class T>
inline void store_some(Index count, T* to, Lanes<Real<T>> v)
{
    std::memcpy(to, &v, whole ? 16 : sizeof(T));
    if constexpr (!whole && sizeof(T) == 4) {
        if (count > 1) to[1] = v[1];
        if (count > 2) to[2] = v[2];
    }
}

/// As many rows as steps, each row in one piece: step(p, v) for each step, where v holds the rows.
template <class T, class Step>
ALWAYS_INLINE inline void transpose_square(const T* x, Index ldx, Step step)
{
    constexpr int size = per_register<T>;
    using Unit = std::conditional_t<sizeof(T) == 4, float, double>;
    Lanes<Unit> square[size];
#pragma GCC unroll 4
    for (int r = 0; r < size; ++r) square[r] = load(reinterpret_cast<const Unit*>(x + r * ldx));
    if constexpr (size > 1) transpose(square);
#pragma GCC unroll 4
    for (int p = 0; p < size; ++p) step(p, reinterpret_cast<Lanes<Real<T>>>(square[p]));
}

/// The conjugates of complex numbers side by side.
template <class V>
inline V conjugate(V x)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return x * V{1, -1};
    else
        return x * V{1, -1, 1, -1};
}

/// Numbers side by side times one number.
template <class T, class V>
inline V times(V x, V re, [[maybe_unused]] V im)
{
    if constexpr (Complex<T>)
        return subtract_add(x * re, swap_parts(x) * im);
    else
        return x * re;
}
template <class T, class V>
inline V times(V x, T y)
{
    return times<T>(x, fill(real(y)), fill(imag(y)));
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
            for_each([&](V& sum, auto old) ALWAYS_INLINE { sum = times(old(), beta); });
    }
    template <class ForEach>
    ALWAYS_INLINE void end(ForEach for_each) const
    {
        if (!late) return;
        for_each([&](V& sum, auto) ALWAYS_INLINE { sum = times(sum, alpha); });
        if (!(beta == T())) for_each([&](V& sum, auto old) ALWAYS_INLINE { sum = times(old(), beta) + sum; });
    }
};

/// Some registers of rows, from `first` on, times the packed numbers of one step: sum += v y.
template <class T, int columns, int registers, int count, class V>
ALWAYS_INLINE inline void add_products(V (&sum)[columns][registers], int first, const V (&v)[count], const double* y)
{
    constexpr int parts = Parts<T>::count;
#pragma GCC unroll 8
    for (int j = 0; j < columns; ++j, y += parts) {
        const auto re = reinterpret_cast<V>(_mm_loaddup_pd(y)), im = reinterpret_cast<V>(_mm_loaddup_pd(y + parts - 1));
#pragma GCC unroll 4
        for (int r = 0; r < count; ++r) sum[j][first + r] += times<T>(v[r], re, im);
    }
}

/// One strip: registers of rows that start `apart` from one another and may overlap.
template <class T, bool transposed, int columns, int registers>
ALWAYS_INLINE inline void multiply_strip(Index depth, const T* x, Index ldx, const double* y, const Merge<T>& merge,
                                         T* c, Index ldc, Index apart = per_register<T>)
{
    using V = Lanes<Real<T>>;
    constexpr int size = per_register<T>, step = panel_columns * Parts<T>::count;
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
    merge.start(for_each);
    Index p = 0;
    if constexpr (transposed) {
        for (; p + size <= depth; p += size)
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) {
                transpose_square(x + r * apart * ldx + p, ldx,
                                 [&](int q, V v) ALWAYS_INLINE { add_products<T>(sum, r, {v}, y + (p + q) * step); });
                // Y is read again for the next registers: kept in others, it would drive out the sums.
                if (columns > 2) asm("" : "+r"(y));
            }
        for (; p < depth; ++p)
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) {
                T v[size];
                for (int l = 0; l < size; ++l) v[l] = x[(r * apart + l) * ldx + p];
                add_products<T>(sum, r, {load(reals(v))}, y + p * step);
            }
    } else {
#pragma GCC unroll 4
        for (; p < depth; ++p) {
            V v[registers];
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) v[r] = load(reals(x + p * ldx + r * apart));
            add_products<T>(sum, 0, v, y + p * step);
        }
    }
    merge.end(for_each);
#pragma GCC unroll 8
    for (int j = 0; j < columns; ++j)
#pragma GCC unroll 4
        for (int r = 0; r < registers; ++r) store(reals(c + j * ldc + r * apart), sum[j][r]);
}

/// One register of rows, or with `whole` unset fewer. With two `ways` the even steps have one sum and the odd ones
/// another; a step that is left over joins their total. Between blocks of steps, `odd` keeps the second sums.
template <class T, int columns, int ways, bool whole>
ALWAYS_INLINE inline void multiply_rows(Index rows, Index depth, const T* x, Index ldx, const double* y,
                                        const Merge<T>& merge, T* c, Index ldc, T* odd = nullptr, bool first = true,
                                        bool last = true)
{
    using V = Lanes<Real<T>>;
    V sum[columns][ways] = {};
    const auto for_each = [&](auto use) ALWAYS_INLINE {
#pragma GCC unroll 4
        for (int j = 0; j < columns; ++j) {
            const auto old = [&] { return load_some<whole>(rows, c + j * ldc); };
            use(sum[j][0], old);
        }
    };
    const auto add_step = [&](Index p, int way) ALWAYS_INLINE {
        add_products<T>(sum, way, {load_some<whole>(rows, x + p * ldx)}, y + p * panel_columns * Parts<T>::count);
    };
    if (first) {
        merge.start(for_each);
    } else {
#pragma GCC unroll 4
        for (int j = 0; j < columns; ++j) {
            sum[j][0] = load_some<whole>(rows, c + j * ldc);
            sum[j][ways - 1] = load_some<whole>(rows, odd + j * ldc);
        }
    }
    Index p = 0;
    for (; p + ways <= depth; p += ways)
#pragma GCC unroll 2
        for (int way = 0; way < ways; ++way) add_step(p + way, way);
    if (ways == 2 && last) {
#pragma GCC unroll 4
        for (int j = 0; j < columns; ++j) sum[j][0] += sum[j][ways - 1];
        if (p < depth) add_step(p, 0);
    }
    if (last) merge.end(for_each);
#pragma GCC unroll 4
    for (int j = 0; j < columns; ++j) {
        store_some<whole>(rows, c + j * ldc, sum[j][0]);
        if (!last) store_some<whole>(rows, odd + j * ldc, sum[j][ways - 1]);
    }
}

/// C := X Y for packed columns, with sums that take turns. Rows of X lie `row` numbers apart.
template <class T, int columns>
[[gnu::noinline]] void multiply_by_turns(Index m, Index depth, const T* x, Index row, Index ldx, const double* y,
                                         const Merge<T>& merge, T* c, Index ldc, T* odd, bool first, bool last)
{
    constexpr int size = per_register<T>;
    for (; m >= size; m -= size, x += size * row, c += size, odd += size)
        multiply_rows<T, columns, 2, true>(size, depth, x, ldx, y, merge, c, ldc, odd, first, last);
    if constexpr (size > 1)
        if (m > 0) multiply_rows<T, columns, 2, false>(m, depth, x, ldx, y, merge, c, ldc, odd, first, last);
}

/// C := X Y for packed columns, merged with the old C. Transposed rows fill at least one register.
template <class T, bool transposed, int columns>
[[gnu::noinline]] void multiply_strips(Index m, Index depth, const T* x, Index ldx, const double* y,
                                       const Merge<T>& merge, T* c, Index ldc)
{
    constexpr int size = per_register<T>, wide = columns <= 2 ? 4 : columns <= 4 ? 2 : 1;
    const auto next = [&]<int registers>(Index apart = per_register<T>) {
        multiply_strip<T, transposed, columns, registers>(depth, x, ldx, y, merge, c, ldc, apart);
    };
    const auto skip = [&](Index rows) { m -= rows, x += transposed ? rows * ldx : rows, c += rows; };
    // What is left over fills a register, or there is none.
    if (const Index left = m % (2 * size); m > 2 * size && left > 0 && left < size)
        next.template operator()<1>(), skip(size);
    // Fewer sums would wait for one another.
    for (; m >= std::max(wide, 2) * size; skip(wide * size)) next.template operator()<wide>();
    if (wide == 4 && m >= 2 * size) next.template operator()<2>(), skip(2 * size);
    if (m > size)
        next.template operator()<2>(m - size);
    else if (m == size)
        next.template operator()<1>();
    else if constexpr (!transposed && size > 1)
        if (m > 0) multiply_rows<T, columns, 1, false>(m, depth, x, ldx, y, merge, c, ldc);
}

}  // namespace zyn
