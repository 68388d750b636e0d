// C += alpha op(A) B with blocks stored by rows and many columns, row by row: a row of C takes its terms from as many
// rows of B, several columns at once in registers.
#pragma once

#include "spblas/bsr/product.h"
#include "spblas/rows.h"

namespace zyn::spblas {

/// Entries of a block that lie `stride` apart, one for each row of B.
template <class T>
struct Coefficients {
    // Points into the block itself. Stride 1 runs along a stored row, stride size down a column.
    const T* first;
    Index stride, count;
};

/// y += Σ (alpha a_t) b_t, where b_t are rows of n elements.
template <bool subtract, class T>
FLATTEN void add_rows(Coefficients<T> a, T alpha, const T* b, Index ldb, Index n, T* y, bool entry_last)
{
    Index head = 0;
    // For these two types the first elements of y may get their product grouped as (alpha b) a,
    // and those behind them as (alpha a) b. Rounding can make the two differ in the last bits, so
    // moving the limit can change results.
    if constexpr (std::is_same_v<T, double> || std::is_same_v<T, zyn_c>)
        if (entry_last) head = split(y, n).head;
    for (Index q = 0; q < head; ++q)
        for (Index t = 0; t < a.count; ++t) {
            const T term = (alpha * b[t * ldb + q]) * a.first[t * a.stride];
            y[q] = subtract ? y[q] - term : y[q] + term;
        }
    for_columns<T>({head, n}, [&]<class V>(Index q) {
        const Columns<V, true, T> result = {y + q, 0};
        const Columns<V, true, const T> rows = {b + q, ldb};
        // The sum starts from the old y and takes the terms in order of t, as in the loop above,
        // but y is read and written just once for all rows of B.
        V sum = result[0];
        for (Index t = 0; t < a.count; ++t) {
            const V term = (alpha * a.first[t * a.stride]) * rows[t];
            sum = subtract ? sum - term : sum + term;
        }
        result.set(0, sum);
    });
}

template <class T, class Int>
void multiply_rows(Selection k, const Bsr<T, Int>& a, Index rows, T alpha, Index n, const T* b, Index ldb, T* c,
                   Index ldc)
{
    const Index size = a.size;
    const auto direct = [&](Index s, Range used, const T* values, const T* b_j, T* c_i) {
        // used trims the entries and the rows of B alike. For row 1 of a lower triangle with size
        // 3 it is {0, 2}: entries 3 and 4 meet rows 0 and 1 of b_j.
        add_rows<false>({values + s * size + used.begin, 1, used.end - used.begin}, alpha, b_j + used.begin * ldb, ldb,
                        n, c_i + s * ldc, false);
    };
    const auto transposed = [&](Index e, Range used, const T* values, const T* b_i, T* c_j) {
        // Column e of the block: with size 3, e = 1 and all rows used, entries 1, 4 and 7.
        const Coefficients<T> column = {values + used.begin * size + e, size, used.end - used.begin};
        const T* from = b_i + used.begin * ldb;
        if (k.negative)
            add_rows<true>(column, alpha, from, ldb, n, c_j + e * ldc, true);
        else
            add_rows<false>(column, alpha, from, ldb, n, c_j + e * ldc, true);
    };
    // a single term, with or without a sign
    const auto add = [&](T factor, const T* x, T* y, bool subtract) {
        if (subtract)
            for (Index q = 0; q < n; ++q) y[q] -= factor * x[q];
        else
            add_scaled(1, n, factor, x, 0, y, 0);
    };
    // In a column the used part lies on the other side of the diagonal: of a lower triangle row s
    // holds entries 0 to s, column s those from s to size - 1.
    const BlockTriangle by_row = {k.blocks == Selection::lower, size}, by_column = {!by_row.before, size};
    for_blocks(a, rows, size, [&](Index i, Index j, const T* values) {
        const T *b_i = b + i * size * ldb, *b_j = b + j * size * ldb;
        T *c_i = c + i * size * ldc, *c_j = c + j * size * ldc;
        if (i != j || k.in_diagonal_blocks == Selection::whole) {
            // Blocks of the other triangle are skipped even if they are stored.
            if (!k.counts(i, j)) return;
            for (Index s = 0; s < size && k.direct; ++s) direct(s, {0, size}, values, b_j, c_i);
            for (Index e = 0; e < size && k.transposed; ++e) transposed(e, {0, size}, values, b_i, c_j);
            return;
        }
        for (Index s = 0; s < size; ++s) {
            const T* row = values + s * size;
            switch (k.in_diagonal_blocks) {
                case Selection::triangle:
                    if (k.direct)
                        direct(s, by_row.with_diagonal(s), values, b_i, c_i);
                    else
                        transposed(s, by_column.with_diagonal(s), values, b_i, c_i);
                    break;
                case Selection::ones:
                    add(alpha, b_i + s * ldb, c_i + s * ldc, false);
                    break;
                case Selection::mirrored:
                case Selection::strictly_mirrored:
                    // An entry beside the diagonal serves twice. With size 3, a lower triangle and
                    // s = 2, row[0] brings row 0 of B to row 2 of C, and row 2 of B to row 0 of C,
                    // the latter subtracted if negative is set.
                    for (Index e = by_row.strict(s).begin; e < by_row.strict(s).end; ++e) {
                        add(alpha * row[e], b_i + e * ldb, c_i + s * ldc, false);
                        add(alpha * row[e], b_i + s * ldb, c_i + e * ldc, k.negative);
                    }
                    if (k.in_diagonal_blocks == Selection::strictly_mirrored) break;
                    [[fallthrough]];
                case Selection::entries:
                    add(alpha * row[s], b_i + s * ldb, c_i + s * ldc, false);
                    break;
                default:
                    break;
            }
        }
    });
}

}  // namespace zyn::spblas
