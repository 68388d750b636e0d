// A matrix in coordinate storage as the kernels read it. Entries, rows and columns count from 0 and have 64 bits.
#pragma once

#include "base/scalar.h"

namespace zyn::spblas {

template <class T, class Int>
struct Coo {
    const T* values;
    const Int* row_numbers;
    const Int* column_numbers;
    Index base;  // the number of the first row and column

    Index row(Index e) const { return row_numbers[e] - base; }
    Index column(Index e) const { return column_numbers[e] - base; }
    /// Read before the choice: otherwise products take up to a quarter longer.
    T value(Index e, bool conjugate) const
    {
        const T value = values[e];
        return conjugate ? conj(value) : value;
    }
};

}  // namespace zyn::spblas
