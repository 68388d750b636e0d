// C += alpha op(A) B for the blocks that count, with A as stored, transposed, or both where A mirrors a triangle.
//
// A block is multiplied in one of three ways:
//
//     segment.h             one vector, real blocks of up to 6 rows: a segment of the result stays in registers
//     stored_row.h          one vector, other blocks: along each stored row, two to three times as long an entry
//     several_columns.cpp   neighbouring columns of B and C fill registers, whatever the size of the blocks
//
// It is only read the way it lies. With base 0 its stored rows are rows of A, with base 1 columns; so what is a sum
// along a stored row for A with one base is an update along it for the transpose, and the other way round.
#pragma once

#include "spblas/bsr/matrix.h"
#include "spblas/dense.h"

namespace zyn::spblas {

/// What a product takes of A.
struct Selection {
    enum Blocks { all, lower, upper } blocks;
    /// Of a diagonal block: all as elsewhere, the triangle, ones, the triangle and its mirror image with or without the
    /// diagonal, nothing. Joined is mirrored, but the last row's last two terms share their alpha.
    enum Diagonal { whole, triangle, ones, mirrored, joined, strictly_mirrored, none } in_diagonal_blocks;
    bool direct, transposed;
    bool negative = false;  // the mirror image is subtracted

    bool counts(Index row, Index column) const
    {
        return blocks == all || (blocks == lower ? column < row : column > row);
    }
};

/// The used triangle of a diagonal block: where it lies in each stored row.
struct BlockTriangle {
    bool before;  // in front of the diagonal
    Index size;

    Range with_diagonal(Index s) const { return before ? Range{0, s + 1} : Range{s, size}; }
    Range strict(Index s) const { return before ? Range{0, s} : Range{s + 1, size}; }
};

/// y += alpha op(A) x, in one_vector.cpp. Blocks lie by columns or by rows.
template <bool by_columns, class T, class Int>
void multiply_vector(Selection k, const Bsr<T, Int>& a, Index rows, T alpha, const T* x, T* y);

/// C += alpha op(A) B with n columns, in several_columns.cpp. B and C lie by columns where the blocks do.
template <bool by_columns, class T, class Int>
void multiply_columns(Selection k, const Bsr<T, Int>& a, Index rows, T alpha, Index n, Dense<!by_columns, const T> b,
                      Dense<!by_columns, T> c);

}  // namespace zyn::spblas
