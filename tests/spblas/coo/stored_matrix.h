// A sparse matrix in coordinate storage, its entries in any order.
#pragma once

#include <algorithm>
#include <limits>

#include "spblas/matrix.h"

namespace testing_support {

/// A square matrix of whole numbers. Entries that a kernel must not use are NaNs.
template <class T, class Int>
struct CooMatrix {
    Index m, base;
    std::vector<T> val;
    std::vector<Int> rowind, colind;

    void add(Letters k, Index row, Index column, T value)
    {
        const double nan = std::numeric_limits<double>::quiet_NaN();
        rowind.push_back(static_cast<Int>(row + base));
        colind.push_back(static_cast<Int>(column + base));
        val.push_back(k.keeps(row, column) ? value : number<T>({nan, nan}));
    }

    void shuffle()
    {
        for (Index e = val.size(); e > 1; --e) {
            const Index other = random_number(0, e - 1);
            std::swap(val[e - 1], val[other]);
            std::swap(rowind[e - 1], rowind[other]);
            std::swap(colind[e - 1], colind[other]);
        }
    }

    /// The entries begin..end (counted from 0, without end) by rows.
    SparseMatrix<T> rows(Index begin, Index end) const
    {
        SparseMatrix<T> a;
        a.rows.resize(m);
        for (Index e = begin; e < end; ++e) a.rows[rowind[e] - base].push_back({colind[e] - base, val[e]});
        return a;
    }
};

}  // namespace testing_support
