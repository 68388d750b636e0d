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
    if constexpr (rows == elements<T>) {
        return load_neighbours(p);
    } else {
        Carrier<T> element;
        std::memcpy(&element, p, sizeof element);
        return Lanes<Real<T>>(Lanes<Carrier<T>>{element});
    }
}

template <Index rows, class T>
ALWAYS_INLINE inline void store_rows(T* p, Lanes<Real<T>> v)
{
    if constexpr (rows == elements<T>) {
        std::memcpy(p, &v, sizeof v);
    } else {
        const Carrier<T> element = Lanes<Carrier<T>>(v)[0];
        std::memcpy(p, &element, sizeof element);
    }
}

/// One number for every row.
template <class T>
Lanes<Real<T>> fill_rows(T x)
{
    if constexpr (!Complex<T>)
        return fill(x);
    else if constexpr (sizeof(T) == 16)
        return Lanes<Real<T>>{x.re, x.im};
    else
        return Lanes<Real<T>>{x.re, x.im, x.re, x.im};
}

/// x with the signs turned where `signs` holds -0.
template <class V>
inline V turn_signs(V x, V signs)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return _mm_xor_pd(x, signs);
    else
        return _mm_xor_ps(x, signs);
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

/// Calls step<rows>(i) until n rows are done.
template <class T, class Step>
ALWAYS_INLINE inline void sweep(Index n, Step step)
{
    Index i = 0;
    for (; n - i >= elements<T>; i += elements<T>) step.template operator()<elements<T>>(i);
    if constexpr (elements<T> != 1)
        for (; i < n; ++i) step.template operator()<1>(i);
}

/// y += alpha x: `lines` of `length` elements without gaps, ldx and ldy apart.
template <class T>
void add_scaled(Index lines, Index length, T alpha, const T* x, Index ldx, T* y, Index ldy)
{
    const auto factor = fill_rows(alpha);
    for (Index j = 0; j < lines; ++j, x += ldx, y += ldy)
        sweep<T>(length, [&]<Index step>(Index i) {
            store_rows<step>(y + i, load_rows<step>(y + i) + times<T>(factor, load_rows<step>(x + i)));
        });
}

/// Y += alpha X for m rows and some columns, as with a diagonal of ones.
template <bool row_major, class T>
void add_scaled(Index m, Range columns, T alpha, Dense<row_major, const T> x, Dense<row_major, T> y)
{
    const Index n = columns.end - columns.begin;
    const T* from = x.template columns<T>(columns.begin).first;
    T* to = y.template columns<T>(columns.begin).first;
    add_scaled(row_major ? m : n, row_major ? n : m, alpha, from, x.ld, to, y.ld);
}

}  // namespace zyn::spblas
