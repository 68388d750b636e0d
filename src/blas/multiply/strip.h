// Products with A where it lies, a few registers of rows by up to four columns at a time:
//
//     c(i, j) := ((beta c(i, j) + a(i, 0) b(0, j)) + a(i, 1) b(1, j)) + ...
#pragma once

#include <cstring>

#include "base/inline.h"
#include "base/lanes.h"
#include "base/scalar.h"
#include "blas/multiply/tile.h"

namespace zyn {

/// The first `bytes` of a register; the others are 0.
template <int bytes, class R>
inline Lanes<R> load_part(const R* from)
{
    if constexpr (bytes == 16) {
        return load(from);
    } else {
        using Part = std::conditional_t<bytes == 8, double, float>;
        Part part;
        std::memcpy(&part, from, bytes);
        return reinterpret_cast<Lanes<R>>(Lanes<Part>{part});
    }
}

template <int bytes, class V>
inline void store_part(Lane<V>* to, V x)
{
    std::memcpy(to, &x, bytes);
}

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

/// Numbers side by side times one number, whose parts fill a register each.
template <class T, class V>
inline V times(V x, V re, [[maybe_unused]] V im)
{
    if constexpr (Complex<T>)
        return subtract_add(x * re, swap_parts(x) * im);
    else
        return x * re;
}

/// One strip: `bytes` of each of the registers. The second one starts `second` rows below the first, and may overlap
/// it.
template <class T, int columns, int registers, int bytes>
ALWAYS_INLINE inline void multiply_strip(Index depth, const T* a, Index lda, const double* b, T beta, T* c, Index ldc,
                                         Index second = 16 / sizeof(T))
{
    using V = Lanes<Real<T>>;
    constexpr int parts = Parts<T>::count;
    const Index size = second * parts;
    const bool clear = beta == T(), keep = is_one(beta);
    V sum[columns][registers];
#pragma GCC unroll 4
    for (int j = 0; j < columns; ++j)
#pragma GCC unroll 2
        for (int r = 0; r < registers; ++r) {
            const auto* old = reals(c + j * ldc) + r * size;
            sum[j][r] = clear  ? V{}
                        : keep ? load_part<bytes>(old)
                               : times<T>(load_part<bytes>(old), fill(real(beta)), fill(imag(beta)));
        }
#pragma GCC unroll 4
    for (Index p = 0; p < depth; ++p) {
        V x[registers];
#pragma GCC unroll 2
        for (int r = 0; r < registers; ++r) x[r] = load_part<bytes>(reals(a + p * lda) + r * size);
#pragma GCC unroll 4
        for (int j = 0; j < columns; ++j) {
            const double* y = b + (p * tile_columns + j) * parts;
            const auto re = reinterpret_cast<V>(_mm_loaddup_pd(y));
            const auto im = reinterpret_cast<V>(_mm_loaddup_pd(y + parts - 1));
#pragma GCC unroll 2
            for (int r = 0; r < registers; ++r) sum[j][r] += times<T>(x[r], re, im);
        }
    }
#pragma GCC unroll 4
    for (int j = 0; j < columns; ++j)
#pragma GCC unroll 2
        for (int r = 0; r < registers; ++r) store_part<bytes>(reals(c + j * ldc) + r * size, sum[j][r]);
}

/// C := beta C + A B for up to four columns of a packed B.
template <class T, int columns>
[[gnu::noinline]] void multiply_strips(Index m, Index depth, const T* a, Index lda, const double* b, T beta, T* c,
                                       Index ldc)
{
    constexpr int size = 16 / sizeof(T);
    for (; m >= 2 * size; m -= 2 * size, a += 2 * size, c += 2 * size)
        multiply_strip<T, columns, 2, 16>(depth, a, lda, b, beta, c, ldc);
    if constexpr (size > 1)
        if (m > size) {
            multiply_strip<T, columns, 2, 16>(depth, a, lda, b, beta, c, ldc, m - size);
            return;
        }
    if constexpr (size > 2)
        if (m == 3) {
            multiply_strip<T, columns, 2, 2 * sizeof(T)>(depth, a, lda, b, beta, c, ldc, 1);
            return;
        }
    const auto rest = [&]<int rows> {
        if (m < rows) return;
        multiply_strip<T, columns, 1, rows * sizeof(T)>(depth, a, lda, b, beta, c, ldc);
        m -= rows, a += rows, c += rows;
    };
    rest.template operator()<size>();
    if constexpr (size > 2) rest.template operator()<2>();
    if constexpr (size > 1) rest.template operator()<1>();
}

}  // namespace zyn
