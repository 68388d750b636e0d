// Neighbouring rows of a vector, side by side in a register. Data may lie at any address.
#pragma once

#include "base/inline.h"
#include "base/lanes.h"
#include "spblas/dense.h"

namespace zyn::spblas {

/// The rows from p on, as many as fill a register or a single one with zeros behind it.
template <Index rows, class T>
ALWAYS_INLINE inline Lanes<Real<T>> load_rows(const T* p)
{
    if constexpr (rows == per_register<T>)
        return load_at<Lanes<Real<T>>>(p, 0);
    else
        return Lanes<Real<T>>(Lanes<Carrier<T>>{load_at<Carrier<T>>(p, 0)});
}

template <Index rows, class T>
ALWAYS_INLINE inline void store_rows(T* p, Lanes<Real<T>> v)
{
    if constexpr (rows == per_register<T>)
        store_at(p, 0, v);
    else
        store_at(p, 0, Carrier<T>(Lanes<Carrier<T>>(v)[0]));
}

/// a_i b_i for each row
template <class T>
Lanes<Real<T>> times(Lanes<Real<T>> a, Lanes<Real<T>> b)
{
    if constexpr (Complex<T>)
        return complex_product(a, b);
    else
        return a * b;
}

/// Calls step<rows>(i) for n rows: as many as fill a register at a time, then one by one.
template <class T, class Step>
ALWAYS_INLINE inline void in_steps(Index n, Step step)
{
    Index i = 0;
    for (; n - i >= per_register<T>; i += per_register<T>) step.template operator()<per_register<T>>(i);
    if constexpr (per_register<T> != 1)
        for (; i < n; ++i) step.template operator()<1>(i);
}

/// y += alpha x: `lines` of `length` elements without gaps, ldx and ldy apart.
template <class T>
void add_scaled(Index lines, Index length, T alpha, const T* x, Index ldx, T* y, Index ldy)
{
    const auto factor = fill(alpha);
    for (Index j = 0; j < lines; ++j, x += ldx, y += ldy)
        in_steps<T>(length, [&]<Index step>(Index i) {
            store_rows<step>(y + i, load_rows<step>(y + i) + times<T>(factor, load_rows<step>(x + i)));
        });
}

/// Y += alpha X for m rows and some columns, as with a diagonal of ones.
template <bool row_major, class T>
void add_scaled(Index m, Range columns, T alpha, Dense<row_major, const T> x, Dense<row_major, T> y)
{
    const Index n = columns.end - columns.begin;
    add_scaled(row_major ? m : n, row_major ? n : m, alpha, x.at(0, columns.begin), x.ld, y.at(0, columns.begin), y.ld);
}

}  // namespace zyn::spblas
