// Products of one vector with a symmetric, Hermitian or skew matrix of which a triangle is stored. An entry a_ij acts
// twice: in its own row, and mirrored in row j.
//
//     y_i += alpha · Σ a_ij x_j        y_j += m_ij · (alpha x_i),   m = a, its conjugate or -a
#pragma once

#include "spblas/csr/triangle.h"

namespace zyn::spblas {

/// What becomes of entries that are stored but no part of the matrix: those outside the triangle, and the diagonal
/// where ones or zeros take its place.
enum class Surplus {
    skipped,
    subtracted,  // added with all others, then taken back
    scaled       // the same, scaled by alpha term by term; with a diagonal of ones or zeros
};

template <Surplus surplus, Triangle triangle, Mirror mirror, class T, class Int, bool conjugate>
void multiply_mirrored(Csr<T, Int, conjugate> a, T alpha, Range rows, const T* x_first, T* y_first)
{
    using V = Single<T>;
    const auto x = vector(x_first).column(0);
    const auto y = vector(y_first).column(0);
    for (Index i = rows.begin; i < rows.end; ++i) {
        const auto row = a(i);
        const V scaled = alpha * x[i];
        const auto reflect = [&](Index p) {
            const V term = conj_if<mirror == Mirror::conjugate>(a.value(p)) * scaled;
            if (mirror == Mirror::negative)
                y.subtract(a.column(p), term);
            else
                y.add(a.column(p), term);
        };
        const auto own = [&](Index p) { return a.value(p) * x[a.column(p)]; };

        if constexpr (surplus == Surplus::skipped) {
            V sum = {};
            for (Index p = row.begin; p < row.end; ++p) {
                const Index depth = triangle.depth(i, a.column(p));
                if (depth < 0) continue;
                if (depth > 0) reflect(p);
                sum = sum + own(p);
            }
            y.add(i, alpha * sum);
        } else if constexpr (surplus == Surplus::subtracted) {
            V outside = V{} - row_sum(a, row, x);
            for (Index p = row.begin; p < row.end; ++p) {
                const Index depth = triangle.depth(i, a.column(p));
                if (depth > 0) reflect(p);
                if (depth < 0) outside = outside + own(p);
            }
            y.subtract(i, alpha * outside);
        } else {
            y.add(i, alpha * row_sum(a, row, x));
            V outside = {};
            for (Index p = row.begin; p < row.end; ++p) {
                if (triangle.depth(i, a.column(p)) > 0)
                    reflect(p);
                else
                    outside = outside + (a.value(p) * alpha) * x[a.column(p)];
            }
            if (triangle.unit) y.add(i, scaled);
            y.subtract(i, outside);
        }
    }
}

}  // namespace zyn::spblas
