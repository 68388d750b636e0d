// Products with a short side, straight from the caller's matrices. Here alpha and beta take part in another order:
//
//     op(A) = A:    c(i, j) := (beta c(i, j) + a(i, 0) (alpha b(0, j))) + a(i, 1) (alpha b(1, j)) + ...
//     otherwise:    c(i, j) := beta c(i, j) + alpha s,    s = (0 + a(i, 0) b(0, j)) + a(i, 1) b(1, j) + ...
//
// A complex product is complete before it is added. A transposed A with a conjugated B goes like the first line. Where
// the columns of A and B both lie in one piece, s takes a register of steps at a time, but not for few steps and many
// rows.
#pragma once

#include <algorithm>

#include "blas/multiply/pack.h"
#include "blas/multiply/strip.h"

namespace zyn {

/// op(A) = A: four columns of alpha B are packed for some steps in depth, then C takes them up, strip by strip.
template <char opb, class T>
void update_columns(Index m, Index n, Index k, T alpha, const T* a, Index lda, const T* b, Index ldb, T beta, T* c,
                    Index ldc)
{
    constexpr Index longest = 64;
    double panel[longest * tile_columns * Parts<T>::count];
    for (Index j = 0; j < n; j += tile_columns) {
        const Index columns = std::min<Index>(n - j, tile_columns);
        T factor = beta;
        for (Index p = 0; p == 0 || p < k; p += longest, factor = number<T>(1)) {
            const Index depth = std::clamp<Index>(k - p, 0, longest);
            pack_panel<opb, tile_columns>(columns, depth, corner(opb, b, ldb, p, j), ldb, panel,
                                          [alpha](auto x) { return alpha * x; });
            with_columns(columns, [&]<int columns> {
                multiply_strips<T, columns>(m, depth, a + p * lda, lda, panel, factor, c + j * ldc, ldc);
            });
        }
    }
}

/// Numbers side by side times others, the first ones conjugated where the flag says so.
template <bool conjugated, class T, class V>
inline V product(V x, V y)
{
    if constexpr (!Complex<T>)
        return x * y;
    else if constexpr (conjugated)
        return times<T>(y, real_parts(x), -imaginary_parts(x));
    else
        return times<T>(y, real_parts(x), imaginary_parts(x));
}

template <class T, class V>
inline T total_of(V x)
{
    if constexpr (!Complex<T>)
        return total(x);
    else if constexpr (std::is_same_v<T, zyn_z>)
        return {x[0], x[1]};
    else
        return {x[0] + x[2], x[1] + x[3]};
}

/// `rows` by `columns` elements, whose sums grow side by side. With two `ways`, the even steps have one sum and the odd
/// ones another; a step that is left over comes last.
template <char opa, char opb, int rows, int columns, int ways, class T>
void dot_products(Index k, T alpha, const T* a, Index lda, const T* b, Index ldb, T beta, T* c, Index ldc)
{
    constexpr bool update = opa == 'T' && opb == 'C';
    T sum[ways][columns][rows] = {};
    const auto for_each = [](auto use) {
#pragma GCC unroll 4
        for (int j = 0; j < columns; ++j)
#pragma GCC unroll 4
            for (int i = 0; i < rows; ++i) use(i, j);
    };
    const auto add_step = [&](Index p, int way) {
        for_each([&](int i, int j) {
            const T y = element<opb>(b, ldb, p, j);
            sum[way][j][i] += element<opa>(a, lda, i, p) * (update ? alpha * y : y);
        });
    };
    if constexpr (update)
        for_each([&](int i, int j) {
            const T x = c[i + j * ldc];
            sum[0][j][i] = beta == T() ? T() : is_one(beta) ? x : beta * x;
        });
    Index p = 0;
    if constexpr (opb == 'N') {  // both columns lie in one piece
        using V = Lanes<Real<T>>;
        constexpr int size = 16 / sizeof(T);
        V in_lanes[ways][columns][rows] = {};
        for (; p + ways * size <= k; p += ways * size)
#pragma GCC unroll 2
            for (int way = 0; way < ways; ++way)
                for_each([&](int i, int j) {
                    const V x = load(reals(a + p + way * size + i * lda)),
                            y = load(reals(b + p + way * size + j * ldb));
                    in_lanes[way][j][i] += product<opa == 'C', T>(x, y);
                });
#pragma GCC unroll 2
        for (int way = 0; way < ways; ++way)
            for_each([&](int i, int j) { sum[way][j][i] = total_of<T>(in_lanes[way][j][i]); });
    }
    for (; p + ways <= k; p += ways)
#pragma GCC unroll 2
        for (int way = 0; way < ways; ++way) add_step(p + way, way);
    if constexpr (ways == 2) {
        for_each([&](int i, int j) { sum[0][j][i] += sum[1][j][i]; });
        if (p < k) add_step(p, 0);
    }
    for_each([&](int i, int j) {
        T& x = c[i + j * ldc];
        const T s = sum[0][j][i];
        x = update ? s : beta == T() ? alpha * s : beta * x + alpha * s;
    });
}

constexpr Index shallow = 8;

/// A transposed, and few steps: rows of op(A) are copied side by side, so that lanes work for rows. With two ways, the
/// even steps come first in the copies, then the odd ones, and last a step that is left over.
template <char opa, char opb, int ways, class T>
void multiply_shallow(Index m, Index n, Index k, T alpha, const T* a, Index lda, const T* b, Index ldb, T beta, T* c,
                      Index ldc)
{
    constexpr Index rows = 64, step = tile_columns * Parts<T>::count;
    T strip[rows * shallow], sum[ways][rows * tile_columns];
    double panel[shallow * step];
    const Index half = ways == 2 ? k / 2 : 0;
    const auto place = [&](Index p) { return p < 2 * half ? p / 2 + p % 2 * half : p; };
    for (Index i = 0; i < m; i += rows) {
        const Index height = std::min(rows, m - i);
        for (Index r = 0; r < height; ++r)
            for (Index p = 0; p < k; ++p) strip[r + place(p) * rows] = element<opa>(a, lda, i + r, p);
        for (Index j = 0; j < n; j += tile_columns) {
            const Index width = std::min<Index>(n - j, tile_columns);
            for (Index p = 0; p < k; ++p)
                pack_panel<opb, tile_columns>(width, 1, corner(opb, b, ldb, p, j), ldb, panel + place(p) * step);
            with_columns(width, [&]<int columns> {
                const auto add_steps = [&](Index first, Index count, T old, T* to) {
                    multiply_strips<T, columns>(height, count, strip + first * rows, rows, panel + first * step, old,
                                                to, rows);
                };
                if constexpr (ways == 2) {
                    add_steps(0, half, T(), sum[0]);
                    add_steps(half, half, T(), sum[1]);
                    for (Index l = 0; l < columns; ++l)
                        for (Index r = 0; r < height; ++r) sum[0][r + l * rows] += sum[1][r + l * rows];
                    if (k % 2 == 1) add_steps(k - 1, 1, number<T>(1), sum[0]);
                } else {
                    add_steps(0, k, T(), sum[0]);
                }
                for (Index l = 0; l < columns; ++l) {
                    const T* const s = sum[0] + l * rows;
                    T* const to = c + i + (j + l) * ldc;
                    if (beta == T())
                        for (Index r = 0; r < height; ++r) to[r] = alpha * s[r];
                    else
                        for (Index r = 0; r < height; ++r) to[r] = beta * to[r] + alpha * s[r];
                }
            });
        }
    }
}

/// A transposed. There are two ways when B is transposed, too, and for a last complex row that has no partner.
template <char opa, char opb, class T>
void multiply_transposed(Index m, Index n, Index k, T alpha, const T* a, Index lda, const T* b, Index ldb, T beta, T* c,
                         Index ldc)
{
    constexpr int ways = opa == 'T' && opb == 'T' ? 2 : 1;
    constexpr bool rows_alike = !(opa == 'T' && (opb == 'C' || (Complex<T> && opb == 'N')));
    if constexpr (rows_alike)
        if (k <= shallow && m >= 8)
            return multiply_shallow<opa, opb, ways>(m, n, std::max<Index>(k, 0), alpha, a, lda, b, ldb, beta, c, ldc);
    constexpr int last_ways = Complex<T> && opa == 'T' && opb == 'N' ? 2 : ways;
    constexpr int height = Complex<T> || ways == 2 ? 2 : 4;  // eight sums at a time don't wait for one another
    const auto columns_of = [&]<int columns>(Index j) {
        const T* from = corner(opb, b, ldb, 0, j);
        T* to = c + j * ldc;
        Index i = 0;
        for (; i + height <= m; i += height)
            dot_products<opa, opb, height, columns, ways>(k, alpha, a + i * lda, lda, from, ldb, beta, to + i, ldc);
        for (; i < m; ++i)
            dot_products<opa, opb, 1, columns, last_ways>(k, alpha, a + i * lda, lda, from, ldb, beta, to + i, ldc);
    };
    Index j = 0;
    for (; j + 2 <= n; j += 2) columns_of.template operator()<2>(j);
    if (j < n) columns_of.template operator()<1>(j);
}

}  // namespace zyn
