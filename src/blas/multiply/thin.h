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
#include "blas/multiply/strip.h"

namespace zyn {

/// A factor as seen from its side of C: step p of row i is x[i * row + p * step], and one of both strides is 1.
template <class T>
struct Side {
    const T* x;
    Index row, step;
    bool conjugated;

    const T* at(Index i, Index p) const { return x + i * row + p * step; }
    bool transposed() const { return row != 1; }
    Index ld() const { return row * step; }
};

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
    static constexpr Index most_rows = 64, longest = std::is_same_v<T, zyn_z> ? 32 : 64;  // of a block

    void run() const
    {
        if constexpr (!Complex<T>)
            if (!update && !by_turns && k > 16 && columns <= (longer.transposed() ? 2 : 1)) return run_dots();
        if (columns == 1) return run_aside<(16 << 10) / sizeof(T), 1>(&ThinProduct::add_line);
        if constexpr (size == 4)
            if (rows < size) return run_aside<size, size>(&ThinProduct::add_singly);
        if (swapped || (!update && k > longest))
            return run_aside<most_rows, panel_columns>(&ThinProduct::add_strips_aside);
        run_in_place();
    }

    /// The sums of a transposed A may run in any order, unless they take turns: real ones take that of gemv.
    void run_dots() const
    {
        constexpr Index most_rows = (16 << 10) / sizeof(T);
        T sums[2 * most_rows];
        const bool transposed = longer.transposed();
        for (Index i = 0, count; i < rows; i += count) {
            count = std::min(rows - i, most_rows);
            for (Index j = 0; j < columns; ++j)
                level2::gemv(transposed ? 'T' : 'N', transposed ? k : count, transposed ? count : k, T(1),
                             longer.at(i, 0), longer.ld(), shorter.at(j, 0), shorter.step, T(), sums + j * most_rows,
                             1);
            end(i, count, sums, most_rows);
        }
    }

    /// Sums grow outside C, those of some rows at a time; their columns lie most_rows apart. add(i, count, p, steps,
    /// ways, sums, odd) adds the steps from p on. With two ways the odd ones have sums of their own.
    template <Index most_rows, Index most_columns>
    void run_aside(void (ThinProduct::*add)(Index, Index, Index, Index, int, T*, T*) const) const
    {
        T sums[most_rows * most_columns], odd[most_rows * most_columns];
        const Index pairs = by_turns ? k / 2 * 2 : 0;
        for (Index i = 0, count; i < rows; i += count) {
            count = next_rows(i, most_rows);
            const Index whole = (count + size - 1) / size * size;
            begin(i, count, sums, most_rows);
            std::fill_n(sums + count, whole - count, T());  // lanes without a row must not trap
            if (pairs > 0) {
                for (Index j = 0; j < columns; ++j) std::fill_n(odd + j * most_rows, whole, T());
                (this->*add)(i, count, 0, pairs, 2, sums, odd);
                for (Index j = 0; j < columns; ++j)
                    for (Index r = j * most_rows; r < j * most_rows + count; ++r) sums[r] += odd[r];
            }
            if (pairs < k) (this->*add)(i, count, pairs, k - pairs, 1, sums, odd);
            end(i, count, sums, most_rows);
        }
    }

    /// One column: the longer side goes past once.
    void add_line(Index i, Index count, Index first, Index steps, int ways, T* sums, T* odd) const
    {
        constexpr Index longest = 512;
        Factor<T> y[longest];
        const Factor<T> scale(longer_factor());
        const Pass pass = alpha_joins_longer()                            ? Pass::scaled
                          : rows * k * Index(sizeof(T)) > Index(16) << 20 ? Pass::from_memory
                                                                          : Pass::plain;
        const auto add = ways == 1 ? add_products<T, 1> : add_products<T, 2>;
        for (Index p = first, depth; p < first + steps; p += depth) {
            depth = std::min(first + steps - p, longest);
            pack<1>(0, 1, p, depth, 1, y);
            add(pass, longer.transposed(), count, depth, longer.at(i, p), longer.ld(), y, scale, sums, odd);
        }
    }

    /// Two or three rows of floats, which fill no register.
    void add_singly(Index, Index, Index first, Index steps, int ways, T* sums, T* odd) const
    {
        const T of_longer = longer_factor(), of_shorter = update && !alpha_joins_longer() ? alpha : number<T>(1);
        for (int way = 0; way < ways; ++way)
            for (Index j = 0; j < columns; ++j)
                for (Index i = 0; i < rows; ++i) {
                    const T *x = longer.at(i, first + way), *y = shorter.at(j, first + way);
                    T& to = (way == 0 ? sums : odd)[i + j * size];
                    T sum = to;
                    for (Index p = way; p < steps; p += ways, x += ways * longer.step, y += ways * shorter.step)
                        sum += of_longer * *x * (of_shorter * *y);
                    to = sum;
                }
    }

    void add_strips_aside(Index i, Index count, Index first, Index steps, int ways, T* sums, T* odd) const
    {
        add_strips(i, count, first, steps, ways, {number<T>(1)}, sums, odd, most_rows);
    }

    /// Few steps, or sums that begin with the old C: they grow where they belong.
    void run_in_place() const
    {
        const Index height = copied() ? most_rows * longest / std::clamp<Index>(k, 8, longest) : rows;
        const Merge<T> merge{beta, alpha, !update};
        for (Index i = 0, count; i < rows; i += count) {
            count = next_rows(i, height);
            add_strips(i, count, 0, k, 1, merge, c + i, nullptr, ldc);
        }
    }

    /// Blocks of steps that stay in the first cache, each with 8 columns at a time. With two ways, each has a pass of
    /// its own. Without `odd` there is one block, and the strips themselves let sums take turns.
    void add_strips(Index i, Index count, Index first, Index steps, int ways, Merge<T> merge, T* to, T* odd,
                    Index ld) const
    {
        T strip[most_rows * longest];
        Factor<T> panel[longest * panel_columns];
        const bool copied = this->copied();
        Index done = 0;
        do {
            const Index p = first + done, block = std::min(steps - done, longest), depth = block / ways;
            if (copied) copy(i, count, p, block, strip);
            const T* const x = copied ? strip : longer.at(i, p);
            const Index row = copied ? 1 : longer.row, step = copied ? count : longer.step;
            const auto multiply = size > 1 && row != 1 ? multiply_panel<T, (size > 1), 1>
                                  : by_turns && !odd   ? multiply_panel<T, false, 2>
                                                       : multiply_panel<T, false, 1>;
            for (Index j = 0; j < columns; j += panel_columns)
                for (int way = 0; way < ways; ++way) {
                    const Index width = std::min<Index>(columns - j, panel_columns);
                    pack<panel_columns>(j, width, p + way, depth, ways, panel);
                    multiply(count, width, depth, x + way * step, row, ways * step, panel, merge,
                             (way == 0 ? to : odd) + j * ld, ld);
                }
            merge.beta = number<T>(1);
            done += block;
        } while (done < steps);
    }

    /// Whether strips of the longer side are copied; otherwise they are read where they lie.
    bool copied() const
    {
        // Steps at such a distance compete for the same places in the cache: 2 times as slow.
        const bool crowded = !longer.transposed() && columns > 2 && k > 8 && longer.step * sizeof(T) % 4096 == 0;
        return crowded || alpha_joins_longer() || (size > 1 && longer.transposed() && (columns >= 8 || by_turns));
    }

    /// to[r + q * count] := row i + r, step p + q of the longer side, times alpha where it joins there.
    void copy(Index i, Index count, Index p, Index depth, T* to) const
    {
        const T factor = longer_factor();
        const bool as_is = is_one(factor), in_squares = as_is && longer.transposed();
        const Index squares = in_squares ? depth / size * size : 0, whole = in_squares ? count / size * size : 0;
        for (Index r = 0; r < whole; r += size)
            for (Index q = 0; q < squares; q += size)
                transpose_square(longer.at(i + r, p + q), longer.row,
                                 [&](int l, auto v) { store(reals(to + r + (q + l) * count), v); });
        for (Index q = 0; q < depth; ++q)
            if (as_is && !longer.transposed())
                std::copy_n(longer.at(i, p + q), count, to + q * count);
            else
                for (Index r = q < squares ? whole : 0; r < count; ++r) {
                    const T x = *longer.at(i + r, p + q);
                    to[r + q * count] = as_is ? x : factor * x;
                }
    }

    /// The shorter side's columns from j on, times alpha where it joins there: every `apart`th step.
    template <int width>
    void pack(Index j, Index count, Index p, Index depth, int apart, Factor<T>* panel) const
    {
        const auto put = [&](auto value) {
            for (Index q = 0; q < depth; ++q)
                for (Index l = 0; l < count; ++l) {
                    const T x = *shorter.at(j + l, p + q * apart);
                    panel[q * width + l] = Factor<T>(value(shorter.conjugated ? conj(x) : x), longer.conjugated);
                }
        };
        if (update && !swapped)
            put([a = alpha](T x) { return a * x; });
        else if (update && is_one(-alpha))
            put([](T x) { return -x; });
        else
            put([](T x) { return x; });
    }

    /// Alpha joins B. Where that is the longer side, the shorter one can take a sign for it, but nothing else.
    bool alpha_joins_longer() const { return update && swapped && !is_one(alpha) && !is_one(-alpha); }
    T longer_factor() const { return !alpha_joins_longer() ? number<T>(1) : longer.conjugated ? conj(alpha) : alpha; }

    /// How many rows come next. The last ones fill a register, if all do.
    Index next_rows(Index i, Index most) const
    {
        const Index count = std::min(most, rows - i), left = rows - i - count;
        return left > 0 && left < size ? count - size : count;
    }

    /// Sums begin with what C brings, and end there: use(sum, element of C) for each.
    template <class Use>
    void for_each(Index i, Index count, T* sums, Index ld, Use use) const
    {
        for (Index j = 0; j < columns; ++j, sums += ld)
            if (swapped)
                for (Index r = 0; r < count; ++r) use(sums[r], c[j + (i + r) * ldc]);
            else
                for (Index r = 0; r < count; ++r) use(sums[r], c[i + r + j * ldc]);
    }
    void begin(Index i, Index count, T* sums, Index ld) const
    {
        if (!update || beta == T())
            for_each(i, count, sums, ld, [](T& sum, const T&) { sum = T(); });
        else if (is_one(beta))
            for_each(i, count, sums, ld, [](T& sum, const T& old) { sum = old; });
        else
            for_each(i, count, sums, ld, [b = beta](T& sum, const T& old) { sum = b * old; });
    }
    void end(Index i, Index count, T* sums, Index ld) const
    {
        if (update)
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
    if constexpr (!Complex<T>)
        if (n == 1 && opa == 'N') return level2::gemv('N', m, k, alpha, a, lda, b, opb == 'N' ? 1 : ldb, beta, c, 1);
    const bool update = opa == 'N' || (opa == 'T' && opb == 'C');
    const auto multiply = [&](Index first, Index rows, bool by_turns) {
        const auto left = [&] {
            return opa == 'N' ? Side<T>{a + first, 1, lda, false} : Side<T>{a + first * lda, lda, 1, opa == 'C'};
        };
        const auto right = [&] { return opb == 'N' ? Side<T>{b, ldb, 1, false} : Side<T>{b, 1, ldb, opb == 'C'}; };
        if (rows < 8 && rows < n)
            ThinProduct<T>{n, rows, k, alpha, right(), left(), true, update, by_turns, beta, c + first, ldc}.run();
        else
            ThinProduct<T>{rows, n, k, alpha, left(), right(), false, update, by_turns, beta, c + first, ldc}.run();
    };
    // Up to three steps come in the same order with turns and without.
    const bool turns = k > 3 && opa == 'T' && !std::is_same_v<T, double>;
    const bool last_alone = turns && std::is_same_v<T, zyn_z> && opb == 'N' && m % 2 == 1;
    if (m > 1 || !last_alone) multiply(0, last_alone ? m - 1 : m, turns && opb == 'T');
    if (last_alone) multiply(m - 1, 1, true);
}

}  // namespace zyn
