// Products with a triangle of a matrix that may store more than it. Entries outside the triangle are not left out: they
// are added with all others and taken back, which is part of a result's last bits.
#pragma once

#include "base/inline.h"
#include "spblas/csr/matrix.h"
#include "spblas/dense.h"

namespace zyn::spblas {

struct Triangle {
    bool lower, unit;  // unit: ones on the diagonal, whatever is stored there

    /// How far an entry lies inside the triangle: 0 on the diagonal, negative outside.
    Index depth(Index row, Index column) const { return lower ? row - column : column - row; }
    bool outside(Index row, Index column) const { return depth(row, column) < (unit ? 1 : 0); }
};

/// y_i += alpha · Σ a_ij x_j over the triangle's entries
template <bool conjugate, class T, class Int>
void multiply_triangle(Csr<T, Int> a, Triangle triangle, T alpha, Range rows, const T* x, T* y)
{
    for (Index i = rows.begin; i < rows.end; ++i) {
        const auto row = a(i);
        const auto term = [&](Index p) { return a.template value<conjugate>(p) * x[a.column(p)]; };
        T sum = {};
        if (triangle.unit) {
            T outside = {};
            for (Index p = row.begin; p < row.end; ++p) {
                sum += term(p);
                if (triangle.outside(i, a.column(p))) outside += term(p);
            }
            sum -= outside - x[i];
        } else {
            sum = row_sum<conjugate>(a, row, x);
            for (Index p = row.begin; p < row.end; ++p)
                if (triangle.outside(i, a.column(p))) sum -= term(p);
        }
        y[i] += alpha * sum;
    }
}

/// y_j += (a_ij alpha) · x_i for the triangle's entries. With one vector the ones on the diagonal come before the
/// entries outside are taken back, with many columns after them.
template <bool conjugate, bool row_major, class Span, class T, class Int>
FLATTEN void multiply_transposed_triangle(Csr<T, Int> a, Triangle triangle, T alpha, Range rows, Span columns,
                                          Dense<row_major, const T> x, Dense<row_major, T> y)
{
    constexpr bool one = std::is_same_v<Span, One>;
    const auto step = [&](Index i, auto row, auto x, auto y) {
        if (row.begin >= row.end && !triangle.unit) return;  // x may end before empty rows
        const auto xi = x[i];
        const auto term = [&](Index p) { return (a.template value<conjugate>(p) * alpha) * xi; };
        for (Index p = row.begin; p < row.end; ++p) y.add(a.column(p), term(p));
        if (triangle.unit && one) y.add(i, alpha * xi);
        for (Index p = row.begin; p < row.end; ++p)
            if (triangle.outside(i, a.column(p))) y.subtract(a.column(p), term(p));
        if (triangle.unit && !one) y.add(i, alpha * xi);
    };
    for_rows(rows, columns, a, step, x, y);
}

}  // namespace zyn::spblas
