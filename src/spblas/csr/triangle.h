// Products with a triangle of a matrix that may store more than it. Entries outside the triangle are not left out: they
// are added with all others and taken back, which is part of a result's last bits.
#pragma once

#include "base/inline.h"
#include "spblas/csr/matrix.h"
#include "spblas/dense.h"
#include "spblas/kernel.h"

namespace zyn::spblas {

/// y_i += alpha · Σ a_ij x_j over the triangle's entries
template <class T, class Int, bool conjugate>
FLATTEN void multiply_triangle(Csr<T, Int, conjugate> a, Triangle triangle, T alpha, Range rows,
                               Dense<false, const T> x, Dense<false, T> y)
{
    const auto step = [&](Index i, auto row, auto x, auto y) {
        const auto term = [&](Index p) { return a.value(p) * x[a.column(p)]; };
        std::remove_cvref_t<decltype(x[i])> sum = {}, outside = {};
        if (triangle.unit) {
            for (Index p = row.begin; p < row.end; ++p) {
                sum = sum + term(p);
                if (triangle.outside(i, a.column(p))) outside = outside + term(p);
            }
            sum = sum - (outside - x[i]);
        } else {
            sum = row_sum(a, row, x);
            for (Index p = row.begin; p < row.end; ++p)
                if (triangle.outside(i, a.column(p))) sum = sum - term(p);
        }
        y.add(i, alpha * sum);
    };
    for_rows(rows, One(), a, step, x, y);
}

/// y_j += (a_ij alpha) · x_i for the triangle's entries. With one vector the ones on the diagonal come before the
/// entries outside are taken back, with many columns after them.
template <bool row_major, class Span, class T, class Int, bool conjugate>
FLATTEN void multiply_transposed_triangle(Csr<T, Int, conjugate> a, Triangle triangle, T alpha, Range rows,
                                          Span columns, Dense<row_major, const T> x, Dense<row_major, T> y)
{
    constexpr bool one = std::is_same_v<Span, One>;
    const auto step = [&](Index i, auto row, auto x, auto y) {
        if (row.begin >= row.end && !triangle.unit) return;  // x may end before empty rows
        const auto xi = x[i];
        const auto term = [&](Index p) { return (a.value(p) * alpha) * xi; };
        for (Index p = row.begin; p < row.end; ++p) y.add(a.column(p), term(p));
        if (triangle.unit && one) y.add(i, alpha * xi);
        for (Index p = row.begin; p < row.end; ++p)
            if (triangle.outside(i, a.column(p))) y.subtract(a.column(p), term(p));
        if (triangle.unit && !one) y.add(i, alpha * xi);
    };
    for_rows(rows, columns, a, step, x, y);
}

}  // namespace zyn::spblas
