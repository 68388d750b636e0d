// Products with a short side or few steps, without packing the long sides. Here alpha and beta take part in another
// order:
//
//     A as it is, or A transposed and B conjugated: alpha joins B,
//                   c(i, j) := (beta c(i, j) + a(i, 0) (alpha b(0, j))) + a(i, 1) (alpha b(1, j)) + ...
//     otherwise the finished sum:
//                   c(i, j) := beta c(i, j) + alpha s,    s = (0 + a(i, 0) b(0, j)) + a(i, 1) b(1, j) + ...
//
// A complex product is complete before it is added. When A and B are both transposed, s takes turns, but not in double
// precision: even steps have one sum, odd ones another, and a step that is left over joins their total. zyn_z does it
// also for a last row without a partner when only A is transposed.
//
// The rows of C lie in registers, or its columns where these are many more (X in strip.h); the numbers of the other
// side are packed, 8 at a time (Y). Which way a product goes:
//
//     real numbers, A as it is, one column        gemv is that product
//     real numbers, A as it is, B transposed,     gemv with B, where alpha is 1 or -1 and so changes no bit
//         one row, 32 steps and columns
//     real numbers, A transposed, 17 steps,       gemv for each: these sums may run in any order
//         one or two rows or columns
//     rows in registers, alpha joins B            strips whose sums grow in C
//     rows in registers, alpha joins the sum      the same, up to 64 steps (zyn_z: 32)
//     otherwise                                   strips whose sums grow aside and go to C when they are complete
#pragma once

#include <algorithm>

#include "blas/level2/gemv.h"
#include "blas/multiply/strip.h"

namespace zyn {

/// A product with fewer rows of C, or columns or steps, is thin. These sizes decide over the order of sums, and so over
/// the last bits.
template <class T>
inline constexpr Index least = std::is_same_v<T, double> ? 3 : 8;
template <class T>
inline constexpr Index least_rows = Complex<T> ? 4 : least<T>;

/// `rows` of X lie in registers and meet `columns` of Y, which are packed.
template <class T>
struct ThinProduct {
    Index rows, columns, k;
    T alpha;
    Rows<T> x, y;
    bool x_conjugated, y_conjugated;
    bool swapped;        // X is B, and `rows` counts the columns of C
    bool alpha_joins_b;  // otherwise the finished sum
    bool by_turns;       // as said above
    T beta;
    T* c;
    Index ldc;

    static constexpr int size = per_register<T>, turns = std::is_same_v<T, double> ? 1 : 2;
    static constexpr Index most_rows = 64, longest = std::is_same_v<T, zyn_z> ? 32 : 64;  // of a block
    static constexpr Index behind = most_rows * panel_columns;                            // lie the odd sums

    void run() const
    {
        if constexpr (!Complex<T>)
            if (!alpha_joins_b && !by_turns && k > 16 && columns <= (x.transposed() ? 2 : 1)) return run_dots();
        if ((swapped && ldc > 1) || rows < size || (!alpha_joins_b && k > longest)) return run_aside();
        run_in_place();
    }

    /// The sums of a transposed A may run in any order, unless they take turns: real ones take that of gemv.
    void run_dots() const
    {
        constexpr Index most_rows = (16 << 10) / sizeof(T);
        T sums[2 * most_rows];
        const bool transposed = x.transposed();
        for (Index i = 0, count; i < rows; i += count) {
            count = std::min(rows - i, most_rows);
            for (Index j = 0; j < columns; ++j)
                level2::gemv(transposed ? 'T' : 'N', transposed ? k : count, transposed ? count : k, T(1), x.at(i, 0),
                             x.row * x.step, y.at(j, 0), y.step, T(), sums + j * most_rows, 1);
            end(i, count, sums, most_rows);
        }
    }

    /// Sums grow outside C, those of some rows at a time.
    void run_aside() const
    {
        T sums[2 * behind];
        const bool from_c = alpha_joins_b && !(beta == T());
        for (Index i = 0, count; i < rows; i += count) {
            count = next_rows(i, most_rows);
            if (from_c) begin(i, count, sums);
            add_strips(i, count, {number<T>(from_c)}, sums, most_rows);
            end(i, count, sums, most_rows);
        }
    }

    /// Few steps, or sums that begin with the old C: they grow where they belong.
    void run_in_place() const
    {
        const Index height = copied() ? most_rows * longest / std::clamp<Index>(k, 8, longest) : rows;
        const Merge<T> merge{beta, alpha, !alpha_joins_b};
        for (Index i = 0, count; i < rows; i += count) {
            count = next_rows(i, height);
            add_strips(i, count, merge, c + i, ldc);
        }
    }

    /// Blocks of steps that stay in the first cache, each with 8 columns at a time. Transposed rows that meet one
    /// column go on for longer.
    void add_strips(Index i, Index count, Merge<T> merge, T* to, Index ld) const
    {
        T strip[most_rows * longest];
        Factor<T> panel[longest * panel_columns];
        const Factor<T> factor(x_conjugated ? conj(alpha) : alpha);
        const bool copied = this->copied();
        const Index most = columns == 1 && x.transposed() && !copied ? longest * panel_columns : longest;
        Index p = 0;
        do {
            const Index depth = std::min(k - p, most);
            if (copied) copy(i, count, p, depth, strip);
            Rows<T> from = copied ? Rows<T>{strip, 1, count} : Rows<T>{x.at(i, p), x.row, x.step};
            if (alpha_joins_x()) from.factor = &factor;
            const bool in_squares = size > 1 && (from.transposed() || count < size);
            const auto multiply =
                in_squares ? (by_turns ? multiply_panel<T, (size > 1), turns> : multiply_panel<T, (size > 1), 1>)
                           : (by_turns ? multiply_panel<T, false, turns> : multiply_panel<T, false, 1>);
            for (Index j = 0; j < columns; j += panel_columns) {
                const Index width = std::min<Index>(columns - j, panel_columns);
                pack(j, width, p, depth, panel);
                multiply(count, width, depth, from, panel, merge, to + j * ld, ld, {behind, p > 0, p + depth < k});
            }
            merge.beta = number<T>(1);
            p += depth;
        } while (p < k);
    }

    /// Whether strips of X are copied; otherwise they are read where they lie.
    bool copied() const
    {
        // Steps at such a distance compete for the same places in the cache: 2 times as slow.
        const bool crowded = !x.transposed() && columns > 2 && k > 8 && x.step * sizeof(T) % 4096 == 0;
        return crowded || (size > 1 && x.transposed() && columns >= 8);
    }

    /// to[r + q * count] := row i + r, step p + q of X.
    void copy(Index i, Index count, Index p, Index depth, T* to) const
    {
        if (!x.transposed())
            for (Index q = 0; q < depth; ++q) std::copy_n(x.at(i, p + q), count, to + q * count);
        else if (count < size || depth < size)
            for (Index r = 0; r < count; ++r)
                for (Index q = 0; q < depth; ++q) to[r + q * count] = *x.at(i + r, p + q);
        else  // in squares, of which the last ones overlap
            for (Index r = 0; r < count; r += size)
                for (Index q = 0; q < depth; q += size) {
                    const Index row = std::min(r, count - size), step = std::min(q, depth - size);
                    transpose_square(x.at(i + row, p + step), x.row, [&](int l, auto v) ALWAYS_INLINE {
                        store(reals(to + row + (step + l) * count), v);
                    });
                }
    }

    /// Columns of Y from j on, times alpha where it joins there.
    void pack(Index j, Index count, Index p, Index depth, Factor<T>* panel) const
    {
        const auto put = [&](auto value) {
            for (Index q = 0; q < depth; ++q)
#pragma GCC unroll 8
                for (Index l = 0; l < count; ++l) {
                    const T from = *y.at(j + l, p + q);
                    panel[q * panel_step(count) + l] = Factor<T>(value(y_conjugated ? conj(from) : from), x_conjugated);
                }
        };
        if (alpha_joins_b && !swapped)
            put([a = alpha](T x) { return a * x; });
        else if (alpha_joins_b && is_one(-alpha))
            put([](T x) { return -x; });
        else
            put([](T x) { return x; });
    }

    /// Alpha joins B. Where that is X, Y can take a sign for it, but nothing else.
    bool alpha_joins_x() const { return alpha_joins_b && swapped && !is_one(alpha) && !is_one(-alpha); }

    /// How many rows come next. The last ones fill a register, if all do.
    Index next_rows(Index i, Index most) const
    {
        // The processor foresees the steps of only so many rows that come from memory: half the time.
        if (columns > 1 && !Complex<T> && x.transposed() && rows * k * Index(sizeof(T)) > Index(16) << 20) most = 16;
        const Index count = std::min(most, rows - i), left = rows - i - count;
        return left > 0 && left < size ? count - size : count;
    }

    /// use(sum, element of C) for each, down the columns of C: other ways they may drive one another out of the cache.
    template <class Use>
    void for_each(Index i, Index count, T* sums, Index ld, Use use) const
    {
        if (swapped)
            for (Index r = 0; r < count; ++r)
                for (Index j = 0; j < columns; ++j) {
                    use(sums[r + j * ld], c[j + (i + r) * ldc]);
                    asm("");  // too short for a vector loop
                }
        else
            for (Index j = 0; j < columns; ++j)
                for (Index r = 0; r < count; ++r) use(sums[r + j * ld], c[i + r + j * ldc]);
    }
    void begin(Index i, Index count, T* sums) const
    {
        if (count < size)  // lanes without a row must not trap
            for (Index j = 0; j < columns; ++j) std::fill_n(sums + j * most_rows, size, T());
        for_each(i, count, sums, most_rows,
                 [b = beta, kept = is_one(beta)](T& sum, const T& old) { sum = kept ? old : b * old; });
    }
    void end(Index i, Index count, T* sums, Index ld) const
    {
        if (alpha_joins_b)
            for_each(i, count, sums, ld, [](T sum, T& to) { to = sum; });
        else if (beta == T())
            for_each(i, count, sums, ld, [a = alpha](T sum, T& to) { to = a * sum; });
        else
            for_each(i, count, sums, ld, [a = alpha, b = beta](T sum, T& to) { to = b * to + a * sum; });
    }
};

/// The letters are capital, of real numbers N or T.
template <class T>
void multiply_thin(char opa, char opb, Index m, Index n, Index k, T alpha, const T* a, Index lda, const T* b, Index ldb,
                   T beta, T* c, Index ldc)
{
    k = std::max<Index>(k, 0);
    if constexpr (!Complex<T>) {
        if (n == 1 && opa == 'N')
            return level2::gemv('N', m, k, alpha, a, lda, b, opb == 'N' || k == 1 ? 1 : ldb, beta, c, 1);
        // Fewer steps through columns 4 KB apart can take 1.4 times as long, what no cache holds 1.5 times.
        if (m == 1 && opa == 'N' && opb == 'T' && (alpha == 1 || alpha == -1) && std::min(n, k) >= 32 &&
            n * k <= (16 << 20) / Index(sizeof(T)))
            return level2::gemv('N', n, k, alpha, b, ldb, a, lda, beta, c, ldc);
    }
    const bool alpha_joins_b = opa == 'N' || (opa == 'T' && opb == 'C');
    const auto multiply = [&](Index first, Index rows, bool by_turns) {
        const Rows<T> of_a = opa == 'N' ? Rows<T>{a + first, 1, lda} : Rows<T>{a + first * lda, lda, 1};
        const Rows<T> of_b = opb == 'N' ? Rows<T>{b, ldb, 1} : Rows<T>{b, 1, ldb};
        // With fewer rows than columns these may take the registers. Their sums are then transposed for C: that pays
        // from so many steps on, and always for one row or where the rows fill no register.
        constexpr bool is_float = sizeof(T) == 4;
        const Index few_steps = (is_float ? rows : 1) * (alpha_joins_b ? 3 : 1);
        const bool very_few = rows < std::max(per_register<T>, 2);
        const bool swapped = rows < n && (very_few || (rows < least_rows<T> && rows + is_float < n && k > few_steps));
        ThinProduct<T> product{.rows = rows,
                               .columns = n,
                               .k = k,
                               .alpha = alpha,
                               .x = of_a,
                               .y = of_b,
                               .x_conjugated = opa == 'C',
                               .y_conjugated = opb == 'C',
                               .swapped = swapped,
                               .alpha_joins_b = alpha_joins_b,
                               .by_turns = by_turns,
                               .beta = beta,
                               .c = c + first,
                               .ldc = ldc};
        if (swapped) {
            std::swap(product.rows, product.columns);
            std::swap(product.x, product.y);
            std::swap(product.x_conjugated, product.y_conjugated);
        }
        product.run();
    };
    // Up to three steps come in the same order with turns and without.
    const bool turns = k > 3 && opa == 'T' && !std::is_same_v<T, double>;
    const bool last_alone = turns && std::is_same_v<T, zyn_z> && opb == 'N' && m % 2 == 1;
    if (m > 1 || !last_alone) multiply(0, last_alone ? m - 1 : m, turns && opb == 'T');
    if (last_alone) multiply(m - 1, 1, true);
}

}  // namespace zyn
