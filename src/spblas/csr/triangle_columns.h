// Products of many columns with a matrix of which one triangle counts: triangular, symmetric, Hermitian and skew.
//
// The first pass adds a row's entries all alike, whatever their column:
//
//     C_i += alpha · (a_0 B_0 + a_1 B_1 + a_2 B_2 + a_3 B_3)   four entries at once, then single ones: (a alpha) · B_j
//
// The second pass mirrors the triangle's entries into the rows of their columns and takes back those outside it.
#pragma once

#include "base/inline.h"
#include "spblas/csr/triangle.h"

namespace zyn::spblas {

template <bool row_major, class T, class Int, bool conjugate>
FLATTEN void multiply_triangle_columns(Csr<T, Int, conjugate> a, Triangle triangle, Mirror mirror, T alpha, Range rows,
                                       Range columns, Dense<row_major, const T> b, Dense<row_major, T> c)
{
    // Four products are added from the last one on; in row-major storage with 32-bit integers from the first one on.
    constexpr int first = row_major && sizeof(Int) == 4 ? 0 : 3, next = first == 0 ? 1 : -1;

    const auto add_all = [&](Index i, auto row, auto b, auto c) {
        if (row.begin >= row.end) return;
        auto sum = c[i];
        Index p = row.begin;
        for (; row.end - p >= 4; p += 4) {
            auto four = a.value(p + first) * b[a.column(p + first)];
#pragma GCC unroll 3
            for (int k = first + next; k >= 0 && k < 4; k += next) four = four + a.value(p + k) * b[a.column(p + k)];
            sum = sum + alpha * four;
        }
        for (; p < row.end; ++p) sum = sum + (a.value(p) * alpha) * b[a.column(p)];
        c.set(i, sum);
    };
    const auto correct = [&](Index i, auto row, auto b, auto c) {
        using V = std::remove_cvref_t<decltype(c[i])>;
        const V scaled = mirror != Mirror::none || triangle.unit ? alpha * b[i] : V{};
        V outside = {};
        for (Index p = row.begin; p < row.end; ++p) {
            const Index j = a.column(p), depth = triangle.depth(i, j);
            if (depth > 0) {
                if (mirror == Mirror::none) continue;
                if (mirror == Mirror::negative)
                    c.subtract(j, (a.value(p) * alpha) * b[i]);
                else
                    c.add(j, (mirror == Mirror::conjugate ? conj(a.value(p)) : a.value(p)) * scaled);
            } else if (depth < 0 || triangle.unit || mirror == Mirror::negative) {
                outside = outside + (a.value(p) * alpha) * b[j];
            }
        }
        c.set(i, (triangle.unit ? c[i] + scaled : c[i]) - outside);
    };

    // A lower triangle mirrors into rows that are finished, so one walk can do both (pass 0). Otherwise pass 1 adds and
    // pass 2 corrects.
    const bool together = mirror == Mirror::none || triangle.lower;
    for (int pass = together ? 0 : 1; pass < (together ? 1 : 3); ++pass) {
        const auto step = [&](Index i, auto row, auto b, auto c) {
            if (pass != 2) add_all(i, row, b, c);
            if (pass != 1) correct(i, row, b, c);
        };
        for_rows(rows, columns, a, step, b, c);
    }
}

}  // namespace zyn::spblas
