// Products with all of a matrix or with its diagonal, for one vector and for many columns alike:
//
//     rows         y_i += alpha · Σ a_ij x_j
//     transposed   y_j += a_ij · (alpha x_i)
//     diagonal     y_i += (a_ii alpha) · x_i
#pragma once

#include "base/inline.h"
#include "spblas/csr/matrix.h"
#include "spblas/dense.h"

namespace zyn::spblas {

template <bool row_major, class Span, class T, class Int, bool conjugate>
FLATTEN void multiply_rows(Csr<T, Int, conjugate> a, T alpha, Range rows, Span columns, Dense<row_major, const T> x,
                           Dense<row_major, T> y)
{
    const auto step = [&](Index i, auto row, auto x, auto y) { y.add(i, alpha * row_sum(a, row, x)); };
    for_rows(rows, columns, a, step, x, y);
}

template <bool row_major, class Span, class T, class Int, bool conjugate>
FLATTEN void multiply_transposed(Csr<T, Int, conjugate> a, T alpha, Range rows, Span columns,
                                 Dense<row_major, const T> x, Dense<row_major, T> y)
{
    const auto step = [&](Index i, auto row, auto x, auto y) {
        if (row.begin >= row.end) return;  // x may end before empty rows
        const auto factor = alpha * x[i];
        for (Index p = row.begin; p < row.end; ++p) y.add(a.column(p), a.value(p) * factor);
    };
    for_rows(rows, columns, a, step, x, y);
}

template <bool row_major, class Span, class T, class Int, bool conjugate>
FLATTEN void multiply_diagonal(Csr<T, Int, conjugate> a, T alpha, Range rows, Span columns, Dense<row_major, const T> x,
                               Dense<row_major, T> y)
{
    const auto step = [&](Index i, auto row, auto x, auto y) {
        for (Index p = row.begin; p < row.end; ++p)
            if (a.column(p) == i) y.add(i, (a.value(p) * alpha) * x[i]);
    };
    for_rows(rows, columns, a, step, x, y);
}

}  // namespace zyn::spblas
