// A sparse matrix in compressed-row storage.
#pragma once

#include <limits>

#include "spblas/matrix.h"

namespace testing_support {

template <class T, class Int>
struct CsrMatrix : SparseMatrix<T> {
    std::vector<T> val;
    std::vector<Int> indx, pntrb, pntre;

    /// Rows lie from the last one to the first, but for row 0, with gaps that hold a NaN. Positions count from 7.
    void store(Index base)
    {
        const T poison = number<T>({std::numeric_limits<double>::quiet_NaN(), 0});
        const Index m = this->rows.size();
        val.clear(), indx.clear(), pntrb.assign(m, 0), pntre.assign(m, 0);
        for (Index k = 0; k < m; ++k) {
            const Index i = k == 0 ? 0 : m - k;
            pntrb[i] = static_cast<Int>(val.size() + 7);
            for (const auto& [column, value] : this->rows[i]) {
                indx.push_back(static_cast<Int>(column + base));
                val.push_back(value);
            }
            pntre[i] = static_cast<Int>(val.size() + 7);
            val.push_back(poison);
            indx.push_back(-1);
        }
        if (this->rows[m - 1].empty()) pntre[m - 1] -= 3;  // ends before it begins
    }
};

}  // namespace testing_support
