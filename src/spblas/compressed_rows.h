// Where the entries of a matrix in compressed-row storage lie, be they numbers or blocks of them. Rows, columns and
// positions count from 0 and have 64 bits.
#pragma once

#include "spblas/dense.h"

namespace zyn::spblas {

template <class Int>
struct CompressedRows {
    const Int* column_numbers;
    const Int* starts;
    const Int* ends;
    Index base;         // the number of the first column
    Index origin;       // the position of the first entry
    Index ahead = 256;  // how far entries are fetched before their use; negative where the rows go backwards

    /// Reads starts[0]: only for a matrix with rows.
    CompressedRows(const Int* column_numbers, const Int* starts, const Int* ends, Index base)
        : column_numbers(column_numbers), starts(starts), ends(ends), base(base), origin(starts[0])
    {
    }

    /// From now on rows and columns count from row i.
    void begin_at(Index i)
    {
        starts += i;
        ends += i;
        base += i;
    }

    /// Where the entries of row i lie. Meanwhile those that come soon are fetched.
    Range operator()(Index i) const
    {
        const Range row = {starts[i] - origin, ends[i] - origin};
        __builtin_prefetch(column_numbers + row.begin + ahead);
        return row;
    }
    Index column(Index p) const { return column_numbers[p] - base; }

    /// The first entry of a row that doesn't lie left of column i, and the last one that doesn't lie right of it.
    Index first_not_left(Range row, Index i) const
    {
        while (row.begin < row.end && column(row.begin) < i) ++row.begin;
        return row.begin;
    }
    Index last_not_right(Range row, Index i) const
    {
        while (row.end > row.begin && column(row.end - 1) > i) --row.end;
        return row.end - 1;
    }

    /// Whether p is an entry of the row, and in column i.
    bool is_in_column(Range row, Index p, Index i) const { return p >= row.begin && p < row.end && column(p) == i; }
};

}  // namespace zyn::spblas
