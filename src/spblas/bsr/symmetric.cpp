// y += alpha A x over a range of block rows, where one triangle of the symmetric A is stored: zyn_spblas_?bsr?ns….
//
// The product of product.h, but for two deviations in its last bits: with 2 to 4 rows a block, alpha goes to the
// finished sums; with 5 and 6, the lower kernels with base 0 add term by term.
#include <algorithm>

#include "base/export.h"
#include "spblas/bsr/product.h"
#include "spblas/bsr/segment.h"
#include "spblas/bsr/stored_row.h"
#include "zyn/spblas_bsr.h"

namespace zyn::spblas {
namespace {

/// y += alpha (M x) for a block whose columns lie one after the other, or its rows.
template <bool by_columns, class T, Index size>
ALWAYS_INLINE inline void add_sums(const T* a, T alpha, const T* x, T* y)
{
    if constexpr (in_registers<T, std::integral_constant<Index, size>>) {
        Segment<T, size> sums(-0.0), result = Segment<T, size>::from(y);  // -0 + x is x, also where x is -0
        sums.template add_product<by_columns>(a, x, NoFactor());
        result += alpha * sums;
        result.store_to(y);
    } else {
        const auto entry = [&](Index r, Index q) { return a[by_columns ? q * size + r : r * size + q]; };
        for (Index r = 0; r < size; ++r) {
            T sum = entry(r, 0) * x[0];
            for (Index q = 1; q < size; ++q) sum += entry(r, q) * x[q];
            y[r] += alpha * sum;
        }
    }
}

/// The same for a symmetric diagonal block; `before`: the triangle lies in front of the diagonal in each stored row.
/// With 2 and 3 rows the diagonal's term comes last.
template <Index size, class T>
ALWAYS_INLINE inline void add_diagonal_sums(bool before, const T* a, T alpha, const T* x, T* y)
{
    const Index larger = before ? size : 1, smaller = before ? 1 : size;
    const auto term = [&](Index r, Index c) { return a[std::max(r, c) * larger + std::min(r, c) * smaller] * x[c]; };
    constexpr bool diagonal_last = size < 4;
#pragma GCC unroll 4
    for (Index r = 0; r < size; ++r) {
        const Index first = diagonal_last && r == 0 ? 1 : 0;
        T sum = term(r, first);
#pragma GCC unroll 4
        for (Index c = first + 1; c < size; ++c)
            if (c != r || !diagonal_last) sum += term(r, c);
        if (diagonal_last) sum += term(r, r);
        y[r] += alpha * sum;
    }
}

template <bool by_columns, Index size, class T, class Int>
void multiply_sums(Selection k, const Bsr<T, Int>& a, Index rows, T alpha, const T* x, T* y)
{
    const bool before = (k.blocks == Selection::lower) != by_columns;
    for (Index i = 0; i < rows; ++i) {
        const Range row = a(i);
        const T* x_i = x + i * size;
        T own[size];  // the row's part of y: in memory its additions would wait for stores
        std::copy_n(y + i * size, size, own);
        for (Index p = row.begin; p < row.end; ++p) {
            const Index j = a.column(p);
            const T* values = block(a.values, p, std::integral_constant<Index, size>());
            if (i == j) {
                add_diagonal_sums<size>(before, values, alpha, x_i, own);
            } else if (k.counts(i, j)) {
                add_sums<by_columns, T, size>(values, alpha, x + j * size, own);
                add_sums<!by_columns, T, size>(values, alpha, x_i, y + j * size);
            }
        }
        std::copy_n(own, size, y + i * size);
    }
}

template <bool by_columns, class T, class Int>
void multiply_symmetric(bool lower, const Int* first, const Int* last, const void*, const Int* lb, const T* alpha,
                        const T* val, const Int* indx, const Int* pntrb, const Int* pntre, const T* x, T* y)
{
    if (*last < *first || *lb < 1) return;
    const bool joined = !by_columns && lower && (*lb == 5 || *lb == 6);
    const Selection k = {lower ? Selection::lower : Selection::upper, joined ? Selection::joined : Selection::mirrored,
                         true, true};
    Bsr<T, Int> a(*lb, val, indx, pntrb, pntre, by_columns);
    a.begin_at(*first - Index(1));
    const Index rows = *last - Index(*first) + 1;
    switch (a.size) {
        case 2:
            return multiply_sums<by_columns, 2>(k, a, rows, *alpha, x, y);
        case 3:
            return multiply_sums<by_columns, 3>(k, a, rows, *alpha, x, y);
        case 4:
            return multiply_sums<by_columns, 4>(k, a, rows, *alpha, x, y);
        default:
            multiply_vector<by_columns>(k, a, rows, *alpha, x, y);
    }
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define ROUTINE(name, p, Int, by_columns, lower)                                                              \
    ZYN_EXPORT void zyn_spblas_##name##__mvout_par(ZYN_BSR_RANGE(p, Int))                                     \
    {                                                                                                         \
        multiply_symmetric<by_columns>(lower, first, last, unused, lb, alpha, val, indx, pntrb, pntre, x, y); \
    }
#define ROUTINES(p, Int, width)                        \
    ROUTINE(width##p##bsr0nslnf, p, Int, false, true)  \
    ROUTINE(width##p##bsr0nsunf, p, Int, false, false) \
    ROUTINE(width##p##bsr1nslnf, p, Int, true, true)   \
    ROUTINE(width##p##bsr1nsunf, p, Int, true, false)
ZYN_ALL_TYPES(ROUTINES)
