// Products with a short side or few steps, without packing the long sides. Here alpha and beta take part in another
// order:
//
//     A as it is, or A transposed and B conjugated:
//                   c(i, j) := (beta c(i, j) + a(i, 0) (alpha b(0, j))) + a(i, 1) (alpha b(1, j)) + ...
//     otherwise:    c(i, j) := beta c(i, j) + alpha s,    s = (0 + a(i, 0) b(0, j)) + a(i, 1) b(1, j) + ...
//
// A complex product is complete before it is added. When A and B are both transposed, s takes turns, but not in double
// precision: even steps have one sum, odd ones another, and a step that is left over joins their total. zyn_z does it
// also for a last row without a partner when only A is transposed.
//
// The lanes of registers work for the longer side of C. Numbers of the shorter one are packed, 8 columns at a time.
#pragma once

#include <algorithm>

#include "blas/level2/gemv.h"
#include "blas/multiply/line.h"
#include "blas/multiply/pack.h"
#include "blas/multiply/strip.h"

namespace zyn {

/// A factor as seen from its side of C: step p of row i is x[i + p * ld], of a transposed one x[p + i * ld].
template <class T>
struct Side {
    const T* x;
    Index ld;
    bool transposed, conjugated;

    const T* at(Index i, Index p) const { return transposed ? x + p + i * ld : x + i + p * ld; }
};

/// to[i + p * ld] := factor x(i, p)
template <class T>
void copy_rows(Index rows, Index depth, const Side<T>& from, T factor, T* to, Index ld)
{
    constexpr int size = per_register<T>;
    const bool as_is = is_one(factor) && !from.conjugated;
    Index i = 0;
    const Index squares = as_is && from.transposed ? depth / size * size : 0;
    if (squares > 0)
        for (; i + size <= rows; i += size)
            for (Index p = 0; p < squares; p += size)
                transpose_square(from.at(i, p), from.ld,
                                 [&](int q, auto v) { store(reals(to + i + (p + q) * ld), v); });
    for (Index p = 0; p < depth; ++p)
        if (as_is && !from.transposed)
            std::copy_n(from.at(0, p), rows, to + p * ld);
        else
            for (Index r = p < squares ? i : 0; r < rows; ++r) {
                const T x = *from.at(r, p), y = from.conjugated ? conj(x) : x;
                to[r + p * ld] = is_one(factor) ? y : factor * y;
            }
}

/// Calls use.operator()<first, count>() for groups of up to 4 of the 8 packed columns. Floats that are transposed for
/// them meet all at once, of which there are less than 8.
template <class T, class Use>
ALWAYS_INLINE inline void in_groups(Index columns, bool transposed, Use use)
{
    if constexpr (sizeof(T) == 4)
        if (transposed) {
            if (columns == 7) return use.template operator()<0, 7>();
            if (columns == 6) return use.template operator()<0, 6>();
            if (columns == 5) return use.template operator()<0, 5>();
        }
    with_columns(columns, [&]<int count> { use.template operator()<0, count>(); });
    if (columns > 4) with_columns(columns - 4, [&]<int count> { use.template operator()<4, count>(); });
}

/// `rows` of the longer side meet `columns` of the shorter one.
template <class T>
struct ThinProduct {
    Index rows, columns, k;
    T alpha;
    Side<T> longer, shorter;
    bool swapped;   // the longer side is B, and `rows` counts the columns of C
    bool update;    // the first of the two orders
    bool by_turns;  // as said above
    T beta;
    T* c;
    Index ldc;

    static constexpr int size = per_register<T>;
    static constexpr Index most_rows = 64, longest = std::is_same_v<T, zyn_z> ? 32 : 64, area = most_rows * longest;
    static constexpr Index longest_line = (16 << 10) / sizeof(T);

    void run() const
    {
        if constexpr (!Complex<T>)
            if (!update && !by_turns && k > 16 && columns <= (longer.transposed ? 2 : 1)) return run_dots();
        columns == 1 ? run_line() : run_strips();
    }

    /// Blocks of rows that stay in the first cache, each with 8 columns at a time.
    void run_strips() const
    {
        T strip[area], sums[2][most_rows * panel_columns];
        double panel[longest * panel_columns * Parts<T>::count];

        // Steps at such a distance compete for the same places in the cache: 2 times as slow.
        const bool crowded = !longer.transposed && columns > 2 && k > 8 && longer.ld * sizeof(T) % 4096 == 0;
        const bool copied = alpha_joins_longer() || crowded ||
                            (longer.transposed && (rows < size || columns >= 8 || (size > 1 && by_turns)));
        // Where the longer side is conjugated and not copied, the sums and the shorter side are instead.
        const bool mirrored = longer.conjugated && !copied;
        const bool in_place = !swapped && !mirrored && (update || k <= longest);
        const Index height = !in_place ? most_rows : copied ? area / std::clamp<Index>(k, 8, longest) : rows;
        for (Index i = 0, count; i < rows; i += count) {
            count = std::min(height, rows - i);
            const Index left = rows - i - count;
            if (left > 0 && left < size) count -= size;  // the last ones fill a register, too
            for (Index j = 0; j < columns; j += panel_columns) {
                const Index width = std::min<Index>(columns - j, panel_columns);
                if (!in_place) begin(i, j, count, width, mirrored, sums[0]);
                T* const to = in_place ? c + i + j * ldc : sums[0];
                const Index ld = in_place ? ldc : most_rows;
                Merge<T> merge{in_place ? beta : number<T>(1), alpha, in_place && !update};
                for (Index p = 0; p == 0 || p < k; p += longest, merge.beta = number<T>(1)) {
                    const Index depth = std::min(k - p, longest);
                    pack(j, p, width, depth, mirrored, panel);
                    Side<T> x = longer;
                    x.x = longer.at(i, p);
                    if (copied) {
                        if (j == 0 || k > longest)
                            copy_rows(count, depth, x, alpha_joins_longer() ? alpha : number<T>(1), strip, height);
                        x = {strip, height, false, false};
                    }
                    in_groups<T>(width, x.transposed && !by_turns, [&]<int first, int columns> {
                        const double* const y = panel + first * Parts<T>::count;
                        T* const c = to + first * ld;
                        if constexpr (columns <= 4) {
                            if (by_turns)
                                return multiply_by_turns<T, columns>(count, depth, x.x, x.transposed ? x.ld : 1,
                                                                     x.transposed ? 1 : x.ld, y, merge, c, ld,
                                                                     sums[1] + first * ld, p == 0, p + longest >= k);
                            if (!x.transposed)
                                return multiply_strips<T, false, columns>(count, depth, x.x, x.ld, y, merge, c, ld);
                        }
                        multiply_strips<T, true, columns>(count, depth, x.x, x.ld, y, merge, c, ld);
                    });
                }
                if (!in_place) end(i, j, count, width, mirrored, sums[0]);
            }
        }
    }

    /// One column: the longer side goes past once.
    void run_line() const
    {
        constexpr Index longest = 512;
        T sums[2][longest_line];
        Factor<T> y[longest];
        const Factor<T> scale(longer.conjugated ? conj(alpha) : alpha);
        const Pass pass = alpha_joins_longer()                            ? Pass::scaled
                          : rows * k * Index(sizeof(T)) > Index(16) << 20 ? Pass::from_memory
                                                                          : Pass::plain;
        const Index pairs = by_turns ? k / 2 * 2 : 0;
        for (Index i = 0, count; i < rows; i += count) {
            count = std::min(rows - i, longest_line);
            begin(i, 0, count, 1, false, sums[0]);
            const auto add = [&]<int ways>(Index first, Index last) {
                for (Index p = first, steps; p < last; p += steps) {
                    steps = std::min(last - p, longest);
                    for (Index q = 0; q < steps; ++q) y[q] = {value(*shorter.at(0, p + q), false), longer.conjugated};
                    add_products<T, ways>(pass, longer.transposed, count, steps, longer.at(i, p), longer.ld, y, scale,
                                          sums[0], sums[1]);
                }
            };
            if (pairs > 0) {
                std::fill_n(sums[1], count, T());
                add.template operator()<2>(0, pairs);
                for (Index r = 0; r < count; ++r) sums[0][r] += sums[1][r];
            }
            add.template operator()<1>(pairs, k);
            end(i, 0, count, 1, false, sums[0]);
        }
    }

    /// The sums of a transposed A may run in any order, unless they take turns: real ones take that of gemv.
    void run_dots() const
    {
        T sums[longest_line];
        for (Index i = 0, count; i < rows; i += count) {
            count = std::min(rows - i, longest_line);
            for (Index j = 0; j < columns; ++j) {
                level2::gemv(longer.transposed ? 'T' : 'N', longer.transposed ? k : count,
                             longer.transposed ? count : k, T(1), longer.at(i, 0), longer.ld, shorter.at(j, 0),
                             shorter.transposed ? 1 : shorter.ld, T(), sums, 1);
                end(i, j, count, 1, false, sums);
            }
        }
    }

    bool alpha_joins_longer() const { return update && swapped && !is_one(alpha) && !is_one(-alpha); }

    /// A number of the shorter side, times alpha where it joins there. For the longer side it takes its sign.
    template <class X>
    X value(X x, bool mirrored) const
    {
        if constexpr (Complex<T>)
            if (shorter.conjugated != mirrored) x = conj(x);
        return !update ? x : !swapped ? alpha * x : is_one(-alpha) ? -x : x;
    }

    /// The shorter side's columns from j on.
    void pack(Index j, Index p, Index width, Index depth, bool mirrored, double* panel) const
    {
        const auto map = [=, this](auto x) { return value(x, mirrored); };
        if (shorter.transposed)
            pack_panel<'N', panel_columns>(width, depth, shorter.at(j, p), shorter.ld, panel, map);
        else
            pack_panel<'T', panel_columns>(width, depth, shorter.at(j, p), shorter.ld, panel, map);
    }

    /// use(sum, element of C)
    template <class Use>
    void for_each(Index i, Index j, Index count, Index width, T* sums, Use use) const
    {
        for (Index l = 0; l < width; ++l)
            for (Index r = 0; r < count; ++r)
                use(sums[r + l * most_rows], swapped ? c[j + l + (i + r) * ldc] : c[i + r + (j + l) * ldc]);
    }
    void begin(Index i, Index j, Index count, Index width, bool mirrored, T* sums) const
    {
        for_each(i, j, count, width, sums, [=, this](T& sum, const T& old) {
            sum = mirror(mirrored, !update || beta == T() ? T() : is_one(beta) ? old : beta * old);
        });
    }
    void end(Index i, Index j, Index count, Index width, bool mirrored, T* sums) const
    {
        for_each(i, j, count, width, sums, [=, this](T from, T& to) {
            const T sum = mirror(mirrored, from);
            to = update ? sum : beta == T() ? alpha * sum : beta * to + alpha * sum;
        });
    }
    static T mirror(bool yes, T x) { return yes ? number<T>(real(x), 0 - imag(x)) : x; }
};

/// The letters are capital, of real numbers N or T.
template <class T>
void multiply_thin(char opa, char opb, Index m, Index n, Index k, T alpha, const T* a, Index lda, const T* b, Index ldb,
                   T beta, T* c, Index ldc)
{
    k = std::max<Index>(k, 0);
    const bool update = opa == 'N' || (opa == 'T' && opb == 'C');
    const auto multiply = [&](Index first, Index rows, bool by_turns) {
        const Side<T> left{a + (opa == 'N' ? first : first * lda), lda, opa != 'N', opa == 'C'};
        const Side<T> right{b, ldb, opb == 'N', opb == 'C'};
        if (rows < 8 && rows < n)
            ThinProduct<T>{n, rows, k, alpha, right, left, true, update, by_turns, beta, c + first, ldc}.run();
        else
            ThinProduct<T>{rows, n, k, alpha, left, right, false, update, by_turns, beta, c + first, ldc}.run();
    };
    if constexpr (!Complex<T>)
        if (n == 1 && opa == 'N') return level2::gemv('N', m, k, alpha, a, lda, b, opb == 'N' ? 1 : ldb, beta, c, 1);
    const bool last_alone = std::is_same_v<T, zyn_z> && opa == 'T' && opb == 'N' && m % 2 == 1;
    if (m > 1 || !last_alone)
        multiply(0, last_alone ? m - 1 : m, !std::is_same_v<T, double> && opa == 'T' && opb == 'T');
    if (last_alone) multiply(m - 1, 1, true);
}

}  // namespace zyn
