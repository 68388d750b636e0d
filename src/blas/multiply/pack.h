// Blocks of the operands in the order in which the tile reads them.
//
// Packing is bound by its stores, one register a cycle, and takes 2 to 9 cycles for each group or panel and step in
// depth; the tile takes 4 (real) or 8 (complex) for that step, once for each panel or group on the other side.
#pragma once

#include <algorithm>
#include <bit>
#include <cstring>
#include <type_traits>

#include "base/lanes.h"
#include "base/scalar.h"
#include "blas/multiply/tile.h"

namespace zyn {

/// op(X)(i, j), with op N, T or C.
template <char op, class T>
inline T element(const T* x, Index ld, Index i, Index j)
{
    return op == 'N' ? x[i + j * ld] : conj_if<op == 'C'>(x[j + i * ld]);
}

/// Where op(X)(i, j) lies.
template <class T>
inline const T* corner(char op, const T* x, Index ld, Index i, Index j)
{
    return op == 'N' ? x + i + j * ld : x + j + i * ld;
}

/// Reads `width` rows of a real op(X) and calls put(p, i, v) for each step p in depth: v holds the rows from i on.
template <char op, int width, class R, class Put>
inline void read_rows(Index depth, const R* x, Index ld, Put put)
{
    constexpr int size = lanes<R>;
    if constexpr (op == 'N') {
        for (Index p = 0; p < depth; ++p)
#pragma GCC unroll 2
            for (int i = 0; i < width; i += size) put(p, i, load(x + i + p * ld));
    } else {
        Index p = 0;
        for (; p + size <= depth; p += size)
#pragma GCC unroll 2
            for (int i = 0; i < width; i += size) {
                Lanes<R> square[size];
#pragma GCC unroll 4
                for (int l = 0; l < size; ++l) square[l] = load(x + p + (i + l) * ld);
                transpose(square);
#pragma GCC unroll 4
                for (int l = 0; l < size; ++l) put(p + l, i, square[l]);
            }
        for (; p < depth; ++p)
#pragma GCC unroll 2
            for (int i = 0; i < width; i += size) {
                Lanes<R> v = {};
#pragma GCC unroll 4
                for (int l = 0; l < size; ++l) v[l] = x[p + (i + l) * ld];
                put(p, i, v);
            }
    }
}

/// A group of `width` rows of alpha op(A): side by side for each step in depth, of complex numbers first the real
/// parts, then the imaginary ones. Where there are fewer rows, 0 alpha stands for the others.
template <char op, int width, class T>
inline void pack_group(Index rows, Index depth, const T* a, Index lda, T alpha, Real<T>* to)
{
    constexpr int parts = Parts<T>::count;
    if constexpr (!Complex<T> && width % lanes<Real<T>> == 0)
        if (rows >= width)
            return read_rows<op, width>(depth, a, lda,
                                        [=](Index p, int i, auto v) { store(to + p * width + i, alpha * v); });
    const auto put_row = [&](int i, T x) {
        to[i] = real(x);
        if constexpr (Complex<T>) to[i + width] = imag(x);
    };
    if (rows >= width) {
        for (Index p = 0; p < depth; ++p, to += width * parts)
            for (int i = 0; i < width; ++i) put_row(i, alpha * element<op>(a, lda, i, p));
    } else {
        const T nothing = alpha * T();
        for (Index p = 0; p < depth; ++p, to += width * parts) {
            for (int i = 0; i < width; ++i) put_row(i, nothing);
            for (int i = 0; i < rows; ++i) put_row(i, alpha * element<op>(a, lda, i, p));
        }
    }
}

/// All groups of a block; `steps` is the length of a group. Columns are read 8 at a time from top to bottom: with a
/// whole group's depth at a time, a product of 1000 x 8 by 1000 takes 4 % longer.
template <char op, class T>
void pack_groups(Index rows, Index depth, const T* a, Index lda, T alpha, Real<T>* to, Index steps)
{
    constexpr int height = tile_rows<T>, half = half_rows<T>, parts = Parts<T>::count;
    const Index chunk = op == 'N' ? 8 : depth;
    for (Index p = 0; p < depth; p += chunk) {
        const Index length = std::min(chunk, depth - p);
        const T* from = corner(op, a, lda, 0, p);
        Real<T>* group = to;
        Index left = rows;
        for (; left > half; left -= height, from = corner(op, from, lda, height, 0), group += steps * height * parts)
            pack_group<op, height>(left, length, from, lda, alpha, group + p * height * parts);
        if constexpr (half > 0)
            if (left > 0) pack_group<op, half>(left, length, from, lda, alpha, group + p * half);
    }
}

/// Numbers of B as they are, or as the tile wants them: each real one in 8 bytes, a float twice.
template <class R, class X>
inline void put(R* to, X x)
{
    std::memcpy(to, &x, sizeof x);
}
inline void put(double* to, float x) { *to = std::bit_cast<double>(zyn_c{x, x}); }
inline void put(double* to, zyn_c x)
{
    const auto pair = reinterpret_cast<Lanes<float>>(_mm_set_sd(std::bit_cast<double>(x)));
    store(to, reinterpret_cast<Lanes<double>>(_mm_unpacklo_ps(pair, pair)));
}
inline void put(double* to, Lanes<float> x)
{
    store(to, reinterpret_cast<Lanes<double>>(_mm_unpacklo_ps(x, x)));
    store(to + 2, reinterpret_cast<Lanes<double>>(_mm_unpackhi_ps(x, x)));
}

/// A panel of op(B): up to `width` columns side by side for each step in depth.
template <char op, int width, class T, class R>
inline void pack_panel(Index columns, Index depth, const T* b, Index ldb, R* to)
{
    constexpr int parts = Parts<T>::count;
    constexpr char opposite = op == 'N' ? 'T' : 'N', unconjugated = op == 'N' ? 'N' : 'T';
    if constexpr (!Complex<T> && width % lanes<Real<T>> == 0)
        if (columns >= width)  // they are rows of op(B) transposed
            return read_rows<opposite, width>(depth, b, ldb,
                                              [=](Index p, int j, auto v) { put(to + p * width + j, v); });
    const auto pack = [&](auto count) {
        for (Index p = 0; p < depth; ++p, to += width * parts)
            for (int j = 0; j < count; ++j) {
                T x = element<unconjugated>(b, ldb, p, j);
                if constexpr (op == 'C') x.im = sizeof x.im == 8 ? 0 - x.im : -x.im;  // no -0 in double precision
                put(to + j * parts, x);
            }
    };
    if (columns >= width)
        pack(std::integral_constant<int, width>());
    else
        pack(columns);
}

}  // namespace zyn
