// Triangular systems with a matrix in diagonal storage, solved in place:
//
//     y_i := (y_i - Σ a_ij y_j) / a_ii
//
// Rows are solved in blocks, and each finished block takes its part out of the rows that wait for it. No row waits for
// another one of a block that is no higher than the nearest diagonal is far. That height also fixes the order in which
// a row's terms are subtracted: by blocks, in each the nearest diagonal first, or the farthest one in lower systems
// with A itself. Where it comes to the farthest first for every row, blocks may be higher. Then the diagonals that end
// inside them take their turn row by row.
#pragma once

#include <algorithm>

#include "base/quotient.h"
#include "spblas/dense.h"
#include "spblas/divisor.h"
#include "spblas/kernel.h"
#include "spblas/rows.h"

namespace zyn::spblas {

/// y_i -= a_i x_i
template <class T>
void subtract_rows(Index n, const T* a, bool conjugate, const T* x, T* y)
{
    const auto signs = fill(number<T>(0, conjugate ? -0.0 : 0));
    in_steps<T>(n, [&]<Index step>(Index i) {
        const auto value = turn_signs(load_rows<step>(a + i), signs);
        store_rows<step>(y + i, load_rows<step>(y + i) - times<T>(value, load_rows<step>(x + i)));
    });
}

/// y_i := y_i / a_i
template <class T>
void divide_rows(Index n, const T* a, bool conjugate, T* y)
{
    Index i = 0;
    if constexpr (!Complex<T>)
        for (; n - i >= lanes<T>; i += lanes<T>) store(y + i, load(y + i) / load(a + i));
    for (; i < n; ++i) y[i] = quotient(y[i], conjugate ? conj(a[i]) : a[i]);
}

/// The diagonals on one side of the main one, the farthest first.
template <class T, class Int>
struct OffDiagonals {
    bool lower;
    Index m, count, lval;
    const T* val;
    const Int* idiag;  // of the triangle's first diagonal, like val

    Index place(Index d) const { return lower ? d : count - 1 - d; }
    const T* values(Index d) const { return val + place(d) * lval; }
    /// How many rows the entries of a diagonal lie away from the main one; m where it has none in the triangle.
    Index reach(Index d) const
    {
        const Index distance = idiag[place(d)];
        if (lower) return distance <= -m || distance >= 0 ? m : -distance;
        return distance >= m || distance <= 0 ? m : distance;
    }
};

/// Solves op(A) x = y for some columns with the triangle's diagonals and the main one, which is null for ones.
template <class T, class Int>
void solve(Kernel k, OffDiagonals<T, Int> a, const T* main, Range columns, Dense<false, T> y)
{
    const bool transposed = k.transposed(), conjugate = k.conjugate(), down = a.lower != transposed;
    const Index m = a.m, step = down ? 1 : -1;
    const Index nearest = a.count > 0 ? a.reach(a.count - 1) : m;
    const bool farthest_first = nearest == 1 || (a.lower && !transposed);
    // At least 16 rows: with 64 an upper system of a million rows takes a sixth longer. But no more than m: diagonals
    // outside the matrix, whose reach is m, must stay out of the inner loop.
    const Index height = farthest_first ? std::max(nearest, std::min<Index>(m, 16)) : nearest;
    Index inner = a.count;  // the first diagonal that ends inside a block
    while (inner > 0 && a.reach(inner - 1) < height) --inner;
    const bool next = nearest == 1;        // the last one, whose terms wait in a register
    const Index order = a.lower ? 1 : -1;  // the way to the next one in idiag

    // An entry lies in the row that takes its term, or transposed in the row that gives it.
    const auto value = [&](const T* values, Index taker, Index giver) {
        const T a_ij = values[transposed ? giver : taker];
        return conjugate ? conj(a_ij) : a_ij;
    };
    const auto solve_in_turn = [&](Range rows) {
        const auto solve_few = [&](auto y) FLATTEN {
            Index i = down ? rows.begin : rows.end - 1, done = down ? i : m - 1 - i;
            auto before = done > 0 ? y[i - step] : decltype(y[i]){};
            const T* const inner_values = a.values(inner);
            const Int* const inner_distances = a.idiag + a.place(inner);
            for (Index left = rows.end - rows.begin; left > 0; --left, i += step, ++done) {
                auto x = y[i];
                // Moving along: from a.values(d) and a.reach(d) a band of 13 takes 1.8 times as long.
                const T* values = inner_values;
                const Int* distance = inner_distances;
                for (Index d = inner; d < a.count - next; ++d, values += order * a.lval, distance += order)
                    if (const Index reach = -order * *distance; reach <= done)
                        x = x - value(values, i, i - step * reach) * y[i - step * reach];
                if (next && done > 0) x = x - value(a.values(a.count - 1), i, i - step) * before;
                if (main) x = Divisor<T, false>(conjugate ? conj(main[i]) : main[i]).divide(x);
                y.set(i, x);
                before = x;
            }
        };
        for_columns(columns, solve_few, y);
    };
    const auto take_out = [&](Range rows, Index d) {
        const Index reach = a.reach(d), offset = step * reach;
        const Index begin = std::max(rows.begin, down ? 0 : reach), end = std::min(rows.end, down ? m - reach : m);
        const T* values = a.values(d) + (transposed ? begin : begin + offset);
        for (Index j = columns.begin; j < columns.end && begin < end; ++j)
            subtract_rows(end - begin, values, conjugate, y.at(begin, j), y.at(begin + offset, j));
    };
    for (Index done = 0; done < m; done += height) {
        const Index left = std::min(height, m - done);
        const Range rows = down ? Range{done, done + left} : Range{m - done - left, m - done};
        if (inner < a.count)
            solve_in_turn(rows);
        else if (main)
            for (Index j = columns.begin; j < columns.end; ++j)
                divide_rows(left, main + rows.begin, conjugate, y.at(rows.begin, j));
        for (Index d = 0; d < inner; ++d) take_out(rows, farthest_first ? d : inner - 1 - d);
    }
}

}  // namespace zyn::spblas
