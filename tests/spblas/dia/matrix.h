// A sparse matrix in diagonal storage. Places outside the matrix hold a NaN.
#pragma once

#include <limits>

#include "spblas/matrix.h"

namespace testing_support {

template <class T, class Int>
struct DiaMatrix : SparseMatrix<T> {
    static constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    std::vector<T> val;
    std::vector<Int> idiag;
    Int lval, ndiag;

    /// entry(i, j) is called for every place of the diagonals inside the matrix.
    template <class Entry>
    DiaMatrix(Index m, Index n, std::vector<Int> distances, Entry entry)
        : val((m + 2) * distances.size(), number<T>({nan, nan})), idiag(distances), lval(m + 2), ndiag(distances.size())
    {
        this->rows.resize(m);
        for (Index d = 0; d < ndiag; ++d)
            for (Index i = 0; i < m; ++i) {
                if (idiag[d] < -i || idiag[d] >= n - i) continue;
                const Index j = i + idiag[d];
                this->rows[i].push_back({j, val[i + d * lval] = entry(i, j)});
            }
    }
};

}  // namespace testing_support
