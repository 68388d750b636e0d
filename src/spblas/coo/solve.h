// Triangular systems with a matrix in coordinate storage, solved in place. Entries that lie by rows and columns are
// used where they are. Others are sorted by row first, and then are a matrix in compressed rows. Either way the rows
// are solved like those of an upper triangle there.
#pragma once

#include <algorithm>

#include "base/inline.h"
#include "serv/work_buffer.h"
#include "spblas/coo/entries.h"
#include "spblas/counting_sort.h"
#include "spblas/csr/solve.h"
#include "spblas/kernel.h"

namespace zyn::spblas {

/// The place of row i in the order of the solution, or the row at place i.
inline Index turn(Triangle triangle, Index m, Index i) { return triangle.lower ? i : m - 1 - i; }

/// Whether each entry comes after the last one: in a later row, or in the same row in a later column.
template <class T, class Int>
bool lie_in_order(const Coo<T, Int>& a, Index count)
{
    using Bits = std::make_unsigned_t<Int>;
    constexpr Index piece = 512;
    for (Index begin = 1; begin < count; begin += piece) {
        // Only signs matter: rows < 0, or rows - 1 < 0 and columns - 1 < 0. Two entries at once, without a branch.
        Bits wrong = 0;
        for (Index e = begin; e < std::min(begin + piece, count); ++e) {
            const Bits rows = Bits(a.row_numbers[e]) - Bits(a.row_numbers[e - 1]);
            const Bits columns = Bits(a.column_numbers[e]) - Bits(a.column_numbers[e - 1]);
            wrong |= rows | ((rows - 1) & (columns - 1));
        }
        if (static_cast<Int>(wrong) < 0) return false;
    }
    return true;
}

/// Ordered entries as the solution takes them, from the first one on or from the last one backwards.
template <class T, class Int>
struct Ordered {
    const Coo<T, Int>& a;
    Index first, step;
    bool conjugate;

    Index row(Index p) const { return a.row(first + step * p); }
    Index column(Index p) const { return a.column(first + step * p); }
    T value(Index p) const { return a.value(first + step * p, conjugate); }
    /// From memory, solutions take 3 to 5 % less time with entries fetched ahead.
    void fetch(Index p) const
    {
        __builtin_prefetch(a.values + (first + step * p));
        __builtin_prefetch(a.row_numbers + (first + step * p));
        __builtin_prefetch(a.column_numbers + (first + step * p));
    }
    auto values_from(Index p) const
    {
        return collect<T>([&](int k) { return value(p + k); });
    }
};

template <bool row_major, class Span, class T, class Int>
void solve_ordered(Kernel k, const Coo<T, Int>& a, Index count, Index m, Span columns, Dense<row_major, T> y)
{
    const Triangle triangle = k.stored();
    const Ordered<T, Int> entries = {a, turn(triangle, count, 0), triangle.lower ? 1 : -1, k.conjugate()};
    Index p = 0;
    // The triangle's far end comes first in each row, then the diagonal, then what is outside.
    const auto equation = [&](Index r) {
        if (r == 0) p = 0;
        const Index i = turn(triangle, m, r), begin = p;
        while (p < count && entries.row(p) == i && triangle.depth(i, entries.column(p)) > 0) ++p;
        if (p + 256 < count) entries.fetch(p + 256);
        const Range others = {begin, p};
        T diagonal = number<T>(k.unit() ? 1 : 0);
        for (; p < count && entries.row(p) == i; ++p)
            if (entries.column(p) == i && !k.unit()) diagonal = entries.value(p);
        return Equation<T, false>{i, others, Divisor<T, false>(diagonal)};
    };
    solve_in_order(entries, k.unit(), m, equation, columns, y);
}

/// Sorted in the order of the solution: the rows, and in them the entries from the triangle's far end on. Then come m
/// rows with the diagonal entries of each.
template <bool row_major, class Span, class T, class Int>
bool solve_sorted(Kernel k, Coo<T, Int> a, Index count, Index m, Span columns, Dense<row_major, T> y)
{
    const Index even = count + count % 2;  // the integers begin at a multiple of 8 bytes
    const WorkBuffer buffer(even * sizeof(T) + (count + 2 * m + 1) * sizeof(Int));
    if (!buffer) return false;
    T* const values = static_cast<T*>(buffer.get());
    Int* const column_numbers = reinterpret_cast<Int*>(values + even);
    Int* const starts = column_numbers + count;

    const Triangle triangle = k.stored();
    const auto each = [&](auto take) {
        for (Index n = 0; n < count; ++n) {
            const Index e = turn(triangle, count, n), i = a.row(e), j = a.column(e), depth = triangle.depth(i, j);
            if (depth >= 0) take(turn(triangle, m, i) + (depth > 0 ? 0 : m), e, j);
        }
    };
    sort_by_row(starts, 2 * m, 0, each, [&](Index p, Index e, Index j) {
        values[p] = a.value(e, k.conjugate());
        column_numbers[p] = static_cast<Int>(j);
    });

    const Csr<T, Int> sorted(values, column_numbers, starts, starts + 1, 0);
    const auto equation = [&](Index r) {
        T divisor = number<T>(k.unit() ? 1 : 0);
        const Range diagonal = {starts[m + r], starts[m + r + 1]};  // the entry that is stored last counts
        if (!k.unit() && diagonal.begin < diagonal.end)
            divisor = values[triangle.lower ? diagonal.end - 1 : diagonal.begin];
        return Equation<T, false>{turn(triangle, m, r), sorted(r), Divisor<T, false>(divisor)};
    };
    solve_in_order(sorted, k.unit(), m, equation, columns, y);
    return true;
}

/// Without memory each row looks through all entries, and adds its own one by one.
template <bool row_major, class T, class Int>
void solve_unsorted(Kernel k, Coo<T, Int> a, Index count, Index m, Range columns, Dense<row_major, T> all)
{
    const Triangle triangle = k.stored();
    for (Index column = columns.begin; column < columns.end; ++column) {
        const auto y = all.column(column);
        for (Index r = 0; r < m; ++r) {
            const Index i = turn(triangle, m, r);
            std::remove_cvref_t<decltype(y[i])> sum = {};
            T diagonal = {};
            for (Index e = 0; e < count; ++e) {
                if (a.row(e) != i) continue;
                const Index depth = triangle.depth(i, a.column(e));
                const T value = a.value(e, k.conjugate());
                if (depth == 0) diagonal = value;
                if (depth > 0) sum = sum + value * y[a.column(e)];
            }
            const auto rest = y[i] - sum;
            y.set(i, k.unit() ? rest : Divisor<T, false>(diagonal).divide(rest));
        }
    }
}

}  // namespace zyn::spblas
