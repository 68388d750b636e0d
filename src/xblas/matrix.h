// The matrices of the extended-precision products as rows of op(A): where an element lies, and which columns a row has.
//
// run(i, last, j) is the end of the columns from j on in which all rows i … last have elements off the diagonal, which
// lie in equal steps along the rows and along the columns; j if there are none. slants(i, last) tells that each of
// these rows has the columns of the one above, moved by one.
#pragma once

#include <algorithm>

#include "base/scalar.h"

namespace zyn::xblas {

/// General and band matrices: element (i, j) of op(A) lies at first + i row_step + j column_step.
struct Rectangle {
    Index rows, columns;
    Index first, row_step, column_step;
    Index below, above;  // diagonals beside the main one
    bool conjugate;

    Index begin(Index i) const { return std::max<Index>(0, i - below); }
    Index end(Index i) const { return std::min(columns, i + above + 1); }
    Index place(Index i, Index j) const { return first + i * row_step + j * column_step; }
    bool conjugates(Index, Index) const { return conjugate; }
    Index run(Index i, Index last, Index j) const { return j < begin(last) ? j : std::max(j, end(i)); }
    bool slants(Index i, Index last) const { return i >= below && last + above < columns; }
    static constexpr bool real_diagonal = false;
};

/// Symmetric and Hermitian matrices, of which one triangle is stored.
template <bool hermitian>
struct OneTriangle {
    Index rows, columns;
    Index larger_step, smaller_step;  // of the larger and of the smaller one of i and j
    bool conjugates_left;             // whether the elements left of the diagonal are the mirrored ones

    Index begin(Index) const { return 0; }
    Index end(Index) const { return columns; }
    Index place(Index i, Index j) const { return std::max(i, j) * larger_step + std::min(i, j) * smaller_step; }
    bool conjugates(Index i, Index j) const { return hermitian && (j < i) == conjugates_left; }
    Index run(Index i, Index last, Index j) const { return j < i ? i : j > last ? columns : j; }
    bool slants(Index, Index) const { return false; }
    static constexpr bool real_diagonal = hermitian;
};

}  // namespace zyn::xblas
