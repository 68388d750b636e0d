// Entries brought into the order of their rows: count, find where each row starts, place. Entries of one row keep their
// order.
#pragma once

#include <algorithm>

#include "base/scalar.h"

namespace zyn::spblas {

inline constexpr int no_memory = -1;  // the status of a routine that found none and did nothing

/// each(take) calls take(row, entry…) for all entries in turn, twice. place(position, entry…) then gets each entry's
/// position, from 0. starts[0..rows] become the rows' starts, counted from base. Entries outside the rows are left out;
/// the answer is whether there were none.
template <class Int, class Each, class Place>
inline bool sort_by_row(Int* starts, Index rows, Index base, Each each, Place place)
{
    rows = std::max<Index>(rows, 0);
    const auto inside = [&](Index row) { return static_cast<std::uint64_t>(row) < static_cast<std::uint64_t>(rows); };
    bool complete = true;
    std::fill_n(starts, rows + 1, Int(0));
    each([&](Index row, auto...) {
        if (inside(row))
            ++starts[row + 1];
        else
            complete = false;
    });
    for (Index i = 0; i < rows; ++i) starts[i + 1] += starts[i];
    each([&](Index row, auto... entry) {
        if (inside(row)) place(starts[row]++, entry...);
    });
    // Each start has moved on to the next row's.
    for (Index i = rows; i > 0; --i) starts[i] = static_cast<Int>(starts[i - 1] + base);
    starts[0] = static_cast<Int>(base);
    return complete;
}

/// Compressed rows: positions in starts and numbers in columns count from base.
template <class T, class Int>
struct Compressed {
    T* values;  // null where only the pattern counts
    Int* columns;
    Int* starts;
    Index base;
};

/// to := the transpose of a matrix with the given number of rows and columns. Its rows come out sorted.
template <class T, class Int>
inline void transpose(Index rows, Index columns, Compressed<const T, const Int> from, Compressed<T, Int> to)
{
    // Copies in the lambdas stay in registers: a million entries take 5.6 instead of 6.5 ms.
    const auto each = [=](auto take) {
        for (Index i = 0; i < rows; ++i)
            for (Index p = from.starts[i] - from.base; p < from.starts[i + 1] - from.base; ++p)
                take(from.columns[p] - from.base, i, p);
    };
    const auto place = [=](Index q, Index i, Index) { to.columns[q] = static_cast<Int>(i + to.base); };
    if (to.values)
        sort_by_row(to.starts, columns, to.base, each, [=](Index q, Index i, Index p) {
            place(q, i, p);
            to.values[q] = from.values[p];
        });
    else
        sort_by_row(to.starts, columns, to.base, each, place);
}

}  // namespace zyn::spblas
