// C := C - A B^H - B A^H in a panel of a symmetric or Hermitian matrix; A and B are n x k. The imaginary part of a
// diagonal element is updated like any other.
//
// An element takes A(i,l) conj(B(j,l)), then B(i,l) conj(A(j,l)), for l = 1 … k. That makes a product of 2k steps,
// which find their rows and their factors in A and B by turns. As in a product of matrices both are packed, and a tile
// of C stays in registers. A few elements take the steps in another order, which shows in the last bits: they go alone.
#include <algorithm>

#include "base/each.h"
#include "base/export.h"
#include "base/option.h"
#include "blas/multiply/pack.h"
#include "blas/multiply/tile.h"
#include "lapack/panel.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

constexpr Index depth = 32;  // columns of A and B that are packed at once

template <class T>
struct Update {
    using R = Real<T>;
    static constexpr int parts = Parts<T>::count, height = tile_rows<T>;
    static constexpr Index row_block = 512 / sizeof(T);

    Panel panel;
    Index k;
    const T* a;
    Index lda;
    const T* b;
    Index ldb;
    T* c;
    Index ldc;
    Alignment where;
    /// Of every four l the steps with the rows of A come first.
    bool by_fours = std::is_same_v<T, zyn_z> && panel.upper && where == Alignment::boundary;

    /// Calls body(s, rows, factors) for each step: the columns of A and B, or of B and A, that take part in it.
    template <class Body>
    void for_steps(Index first, Index steps, Body body) const
    {
        for (Index s = 0; s < steps; ++s) {
            const bool fours = by_fours && s < steps / 8 * 8;
            const Index l = first + (fours ? s / 8 * 4 + s % 4 : s / 2);
            const T *const of_a = a + l * lda, *const of_b = b + l * ldb;
            if (fours ? s % 8 < 4 : s % 2 == 0)
                body(s, of_a, of_b);
            else
                body(s, of_b, of_a);
        }
    }

    /// Tile after tile, and in it step after step; of complex numbers first the real parts, then the imaginary ones.
    void pack_rows(Index i, Index last, Index first, Index steps, R* to) const
    {
        const auto pack = [](const T* rows, R* tile) {
            const R* const from = reinterpret_cast<const R*>(rows);
            Lanes<R> x = load(from), y = load(from + lanes<R>);
            if constexpr (Complex<T>) deinterleave(x, y);
            store(tile, x);
            store(tile + lanes<R>, y);
        };
        for_steps(first, steps, [=](Index s, const T* rows, const T*) {
            R* tile = to + s * height * parts;
            Index r = i;
            for (; last - r >= height; r += height, tile += steps * height * parts) pack(rows + r, tile);
            if (r == last) return;
            T rest[height] = {};
            std::copy(rows + r, rows + last, rest);
            pack(rest, tile);
        });
    }

    template <int columns>
    void pack_factors(Index j, Index first, Index steps, double* to) const
    {
        for_steps(first, steps, [=](Index s, const T*, const T* factors) {
            double* const at = to + s * columns * parts;
            if constexpr (columns % lanes<R> == 0 && !Complex<T>)
                for (int q = 0; q < columns; q += lanes<R>) put(at + q, load(factors + j + q));
            else
                for (int q = 0; q < columns; ++q) put(at + q * parts, factors[j + q]);
        });
    }

    /// blas/multiply/tile.h tells why some registers are loaded again.
    template <int columns>
    ALWAYS_INLINE static void subtract_products(const R* x, const double* y, Index steps, T* tile, Index ld)
    {
        using V = Lanes<R>;
        V sum[columns][2];
        const auto at = [=](int q, int r) { return reinterpret_cast<R*>(tile + q * ld) + r * lanes<R>; };
        each<columns>([&](auto q) ALWAYS_INLINE {
            sum[q][0] = load(at(q, 0));
            sum[q][1] = load(at(q, 1));
            if constexpr (Complex<T>) deinterleave(sum[q][0], sum[q][1]);
        });
#pragma GCC unroll 4
        for (; steps > 0; --steps, x += 2 * lanes<R>, y += columns * parts) {
            const V x0 = load_again(x), x1 = *reinterpret_cast<const V*>(x + lanes<R>);
            each<columns>([&](auto q) ALWAYS_INLINE {
                const V re = (V)_mm_loaddup_pd(y + q * parts);
                if constexpr (Complex<T>) {
                    const V im = (V)_mm_loaddup_pd(y + q * parts + 1);
                    const V x2 = q == 0 ? x0 : load_again(x), x3 = q == 0 ? x1 : load_again(x + lanes<R>);
                    sum[q][0] = subtract(sum[q][0], add(x2 * re, im * x1));
                    sum[q][1] = subtract(sum[q][1], subtract(x3 * re, im * x0));
                } else {
                    const auto subtract_first = [&](V x) ALWAYS_INLINE { sum[q][0] = subtract(sum[q][0], x * re); };
                    if (q < columns - 1) subtract_first(q < 2 ? x0 : load_again(x));
                    sum[q][1] = subtract(sum[q][1], x1 * re);
                    if (q == columns - 1) subtract_first(*reinterpret_cast<const V*>(x));
                }
            });
        }
        each<columns>([&](auto q) ALWAYS_INLINE {
            if constexpr (Complex<T>) interleave(sum[q][0], sum[q][1]);
            store(at(q, 0), sum[q][0]);
            store(at(q, 1), sum[q][1]);
        });
    }

    /// Rows i … last-1 of some columns. What lies in the panel only in part is worked on aside.
    template <int columns>
    __attribute__((noinline)) void subtract_tiles(Index i, Index last, Index j, const R* rows, const double* factors,
                                                  Index steps) const
    {
        for (; i < last; i += height, rows += steps * height * parts) {
            const bool beside = panel.upper ? i + height <= j : i >= j + columns;
            if (beside && last - i >= height && panel.in_pair(j)) {
                subtract_products<columns>(rows, factors, steps, c + i + j * ldc, ldc);
                continue;
            }
            T aside[columns * height] = {};
            const auto for_each = [&](auto use) {
                for (int q = 0; q < columns; ++q)
                    for (Index r = i; r < std::min(last, i + height); ++r)
                        if ((panel.upper ? r <= j + q : r >= j + q) && !is_alone(r, j + q))
                            use(aside[r - i + q * height], c[r + (j + q) * ldc]);
            };
            for_each([](T& there, T here) { there = here; });
            subtract_products<columns>(rows, factors, steps, aside, height);
            for_each([](T there, T& here) { here = there; });
        }
    }

    /// A diagonal element that takes of every four l the last one first; a real one takes its two equal terms at once.
    bool is_backwards(Index j) const
    {
        if (std::is_same_v<T, zyn_c>) return false;
        if (std::is_same_v<T, zyn_z>) return !panel.upper && where == Alignment::boundary && panel.is_corner(j);
        if (where != Alignment::none) return panel.is_corner(j);
        return std::is_same_v<T, double> && !panel.upper && panel.n - j >= 9 &&
               reinterpret_cast<std::uintptr_t>(c + j + j * ldc) % 16 == 8;
    }
    /// Where others go by fours, corners and the column without a partner don't.
    bool is_alone(Index i, Index j) const
    {
        return (by_fours && !panel.in_pair(j)) || (i == j && (by_fours ? panel.is_corner(j) : is_backwards(j)));
    }
    void subtract_alone(Index i, Index j) const
    {
        T& element = c[i + j * ldc];
        const Index fours = is_backwards(j) ? k / 4 * 4 : 0;
        for (Index s = 0; s < k; ++s) {
            const Index l = s < fours ? s ^ 3 : s;
            const T *const of_a = a + l * lda, *const of_b = b + l * ldb;
            if constexpr (Complex<T>)
                element = (element - of_a[i] * conj(of_b[j])) - of_b[i] * conj(of_a[j]);
            else
                element += ((0 - of_b[j]) - of_b[j]) * of_a[j];
        }
    }

    void run() const
    {
        panel.walk<1>([&](auto, Index j) {
            for (Index i = by_fours && !panel.in_pair(j) ? 0 : j; i <= j; ++i)
                if (is_alone(i, j)) subtract_alone(i, j);
        });
        alignas(16) R rows[2 * depth * row_block * parts];
        double factors[2 * depth * 4 * parts];
        for (Index first = 0; first < k; first += depth) {
            const Index steps = 2 * std::min(depth, k - first);
            for (Index top = 0; top < panel.n; top += row_block) {
                const Index bottom = std::min(panel.n, top + row_block);
                pack_rows(top, bottom, first, steps, rows);
                panel.walk<4>([&](auto columns, Index j) {
                    const Index skipped = panel.upper ? 0 : std::max<Index>(0, j - top) / height;
                    const Index i = top + skipped * height, last = panel.upper ? std::min(bottom, j + columns) : bottom;
                    if (i >= last) return;
                    pack_factors<columns>(j, first, steps, factors);
                    subtract_tiles<columns>(i, last, j, rows + skipped * steps * height * parts, factors, steps);
                });
            }
        }
    }
};

template <class T>
void update(bool upper, Index n, Index k, Index m, const T* a, Index lda, const T* b, Index ldb, T* c, Index ldc)
{
    const Alignment where = alignment<T>({lda, ldb, ldc}, {a, b, c});
    Update<T>{Panel(upper, n, m), k, a, lda, b, ldb, c, ldc, where}.run();
}

}  // namespace

}  // namespace zyn::lapack

#define DEFINE(p, name)                                                                                          \
    ZYN_EXPORT void zyn_lapack_ps_##name(const char* uplo, const char*, const int64_t* n, const int64_t* k,      \
                                         const int64_t* m, const zyn_##p*, const zyn_##p* a, const int64_t* lda, \
                                         const zyn_##p* b, const int64_t* ldb, const zyn_##p*, zyn_##p* c,       \
                                         const int64_t* ldc)                                                     \
    {                                                                                                            \
        if (*n < 1 || *k < 1 || *m < 1) return;                                                                  \
        zyn::lapack::update(zyn::letter(uplo) == 'U', *n, *k, *m, a, *lda, b, *ldb, c, *ldc);                    \
    }
DEFINE(s, ssyr2k_nb)
DEFINE(d, dsyr2k_nb)
DEFINE(c, cher2k_nb)
DEFINE(z, zher2k_nb)
