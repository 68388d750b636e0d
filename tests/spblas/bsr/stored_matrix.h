// A random matrix of square blocks, and its elements as a kernel uses them. Everything that must not be used is a NaN.
#pragma once

#include <cmath>

#include "spblas/matrix.h"
#include "support/guarded.h"

namespace testing_support {

template <class T, class Int>
struct BsrMatrix : SparseMatrix<T> {
    Letters letters;
    Int size, block_rows;
    std::vector<T> val;
    std::vector<Int> indx, pntrb, pntre;

    /// Blocks come in any order and twice. Solves want them in order and once, with all diagonal blocks, whose
    /// diagonals divide without rounding.
    BsrMatrix(Letters k, Int size, Int block_rows, Int block_columns, bool for_solve = false)
        : letters(k), size(size), block_rows(block_rows)
    {
        this->rows.resize(block_rows * size);
        for (Int i = 0; i < block_rows; ++i) {
            pntrb.push_back(7 + indx.size());
            if (for_solve)
                for (Int j = 0; j < block_columns; ++j) {
                    if (i == j || random_number(0, 2) > 0) add_block(i, j, true);
                }
            else
                for (Index count = random_number(0, 4); count > 0; --count)
                    add_block(i, random_number(0, block_columns - 1), false);
            pntre.push_back(7 + indx.size());
        }
        // Triangles with ones have them in their diagonal blocks, the diagonal matrix everywhere.
        if (k.kind == 't') letters.diagonal = 'n';
    }

    /// Adds alpha op(A) x for some block rows, counted from 0, to y.
    template <class X, class Y>
    void multiply_blocks(Index first, Index last, T alpha, X x, Y y) const
    {
        this->multiply(letters, first * size, (last + 1) * size - 1, alpha, x, y);
    }

private:
    void add_block(Int i, Int j, bool for_solve)
    {
        const zyn_z divisors[] = {{1, 0}, {-2, 0}, {2, -2}, {1, 1}, {0.5, -0.5}};
        const Letters k = letters;
        const bool by_columns = k.base == '1', ones = i == j && k.diagonal == 'u',
                   left_out = ones || (i == j && k.kind == 's' && k.diagonal == '_');
        indx.push_back(j + by_columns);
        for (Index place = 0; place < size * size; ++place) {
            const Index across = place / size, along = place % size;
            const Index row = i * size + (by_columns ? along : across),
                        column = j * size + (by_columns ? across : along);
            T value = number<T>({std::nan(""), std::nan("")});
            if (k.keeps(row, column) && !left_out) {
                value = for_solve && row == column ? number<T>(divisors[random_number(0, 4)]) : random_whole<T>();
                this->rows[row].push_back({column, value});
            }
            if (ones && k.kind == 't' && row == column) this->rows[row].push_back({column, number<T>({1, 0})});
            val.push_back(value);
        }
    }
};

/// n columns of a dense matrix: one vector, or columns that lie row by row or column by column.
template <class T, class Int>
struct DenseColumns {
    Index n;
    bool by_rows;
    Int ld;
    Guarded<T> elements;

    DenseColumns(Index rows, Index n, bool by_rows)
        : n(n),
          by_rows(by_rows),
          ld((by_rows ? n : rows) + 1),
          elements(n == 1 ? rows : (by_rows ? rows : n) * ld, random_number(0, 3))
    {
        for (T& element : elements) element = random_whole<T>();
    }
    Index place(Index row, Index column) const
    {
        return n == 1 ? row : by_rows ? row * ld + column : row + column * ld;
    }
    /// A single vector has no distance between its columns.
    const Int* distance() const { return n == 1 ? nullptr : &ld; }
    std::vector<T> copy() { return {elements.begin(), elements.end()}; }
};

template <class T>
bool equal(Guarded<T>& found, const std::vector<T>& expected)
{
    return std::equal(found.begin(), found.end(), expected.begin(), [](T a, T b) { return a == b; });
}

/// Sizes with code of their own, and both sides of those from which on runs are split.
inline const int block_sizes[] = {1, 2, 3, 4, 5, 6, 7, 9, 12};

}  // namespace testing_support
