// A = L D L^T for a small symmetric matrix that need not be definite; D has blocks of order 1 and 2, chosen by the
// largest elements of a column and of the row that would replace it.
//
// The upper triangle's A = U D U^T is the same computation on the matrix read backwards in rows and columns.
#include <cmath>
#include <utility>

#include "base/export.h"
#include "base/scalar.h"
#include "zyn/blas_level1.h"
#include "zyn/blas_level2.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

Index largest(Index n, const float* x, Index step) { return zyn_blas_isamax(&n, x, &step) - 1; }
Index largest(Index n, const double* x, Index step) { return zyn_blas_idamax(&n, x, &step) - 1; }

void add_square(const char* uplo, Index n, float alpha, const float* x, float* a, Index lda)
{
    const Index one = 1;
    zyn_blas_ssyr(uplo, &n, &alpha, x, &one, a, &lda);
}
void add_square(const char* uplo, Index n, double alpha, const double* x, double* a, Index lda)
{
    const Index one = 1;
    zyn_blas_dsyr(uplo, &n, &alpha, x, &one, a, &lda);
}

/// The lower triangle, or the upper one backwards.
template <bool upper, class R>
struct Triangle {
    R* a;
    Index n, lda;

    R& operator()(Index i, Index j) const { return upper ? a[(n - 1 - i) + (n - 1 - j) * lda] : a[i + j * lda]; }
    /// Counted from 1, as the caller sees the matrix.
    Index original(Index i) const { return upper ? n - i : i + 1; }

    /// The row of the largest element of column j, of those from row `first` on. Of equal ones it is the first one in
    /// the caller's matrix.
    Index largest_in_column(Index first, Index j) const
    {
        return upper ? n - 1 - largest(n - first, &(*this)(n - 1, j), 1)
                     : first + largest(n - first, &(*this)(first, j), 1);
    }
    /// The column of the largest element of row i in columns first … i-1.
    Index largest_in_row(Index i, Index first) const
    {
        return upper ? i - 1 - largest(i - first, &(*this)(i, i - 1), lda)
                     : first + largest(i - first, &(*this)(i, first), lda);
    }

    /// Rows and columns i < j trade places, as far as they lie in columns from i on.
    void interchange(Index i, Index j) const
    {
        const Triangle& v = *this;
        for (Index r = j + 1; r < n; ++r) std::swap(v(r, i), v(r, j));
        for (Index r = i + 1; r < j; ++r) std::swap(v(r, i), v(j, r));
        std::swap(v(i, i), v(j, j));
    }

    /// The matrix behind column k less its share, and the column divided by its pivot.
    void eliminate_one(Index k) const
    {
        const Triangle& v = *this;
        const Index rest = n - k - 1;
        if (rest == 0) return;
        const R reciprocal = 1 / v(k, k);
        const Index lowest = upper ? n - 1 : k + 1;
        add_square(upper ? "U" : "L", rest, 0 - reciprocal, &v(lowest, k), &v(lowest, lowest), lda);
        for (Index i = k + 1; i < n; ++i) v(i, k) *= reciprocal;
    }

    void eliminate_two(Index k) const
    {
        const Triangle& v = *this;
        if (k + 2 >= n) return;
        const R beside = v(k + 1, k), d11 = v(k + 1, k + 1) / beside, d22 = v(k, k) / beside;
        const R factor = 1 / (d11 * d22 - 1) / beside;
        for (Index j = k + 2; j < n; ++j) {
            const R first = (d11 * v(j, k) - v(j, k + 1)) * factor, second = (v(j, k + 1) * d22 - v(j, k)) * factor;
            for (Index i = j; i < n; ++i) v(i, j) = (v(i, j) - v(i, k) * first) - v(i, k + 1) * second;
            v(j, k) = first;
            v(j, k + 1) = second;
        }
    }
};

template <class R>
constexpr R threshold = static_cast<R>(0.6403882032022076);  // (1 + sqrt 17) / 8

struct Choice {
    Index row;
    int order = 1;
};

/// The pivot of column k, or order 0 where the column has only zeros.
template <bool upper, class R>
Choice choose(const Triangle<upper, R>& v, Index k)
{
    const R own = std::fabs(v(k, k));
    const Index row = k + 1 < v.n ? v.largest_in_column(k + 1, k) : k;
    const R in_column = k + 1 < v.n ? std::fabs(v(row, k)) : 0;
    if ((own > in_column ? own : in_column) == 0) return {k, 0};
    if (own >= threshold<R> * in_column) return {k};
    R in_row = std::fabs(v(row, v.largest_in_row(row, k)));
    if (row + 1 < v.n) {
        const R below = std::fabs(v(v.largest_in_column(row + 1, row), row));
        in_row = in_row > below ? in_row : below;
    }
    if (own >= (threshold<R> * in_column) * (in_column / in_row)) return {k};
    if (std::fabs(v(row, row)) >= threshold<R> * in_row) return {row};
    return {row, 2};
}

template <bool upper, class R>
Index factorize(Index n, R* a, Index lda, Index* ipiv)
{
    Index info = 0;
    const Triangle<upper, R> v = {a, n, lda};
    for (Index k = 0; k < n;) {
        const Choice pivot = choose(v, k);
        const auto record = [&](Index column, Index row) { ipiv[v.original(column) - 1] = row; };
        if (pivot.order == 0) {
            if (info == 0) info = v.original(k);
            record(k, v.original(k));
            ++k;
            continue;
        }
        const Index replaced = k + pivot.order - 1;
        if (pivot.row != replaced) v.interchange(replaced, pivot.row);
        if (pivot.order == 1) {
            v.eliminate_one(k);
            record(k, v.original(pivot.row));
        } else {
            if (pivot.row != replaced) std::swap(v(k + 1, k), v(pivot.row, k));
            v.eliminate_two(k);
            record(k, -v.original(pivot.row));
            record(k + 1, -v.original(pivot.row));
        }
        k += pivot.order;
    }
    return info;
}

}  // namespace

}  // namespace zyn::lapack

#define DEFINE(p)                                                                                                   \
    ZYN_EXPORT void zyn_lapack_ps_##p##sytrf_l_small(const char*, const int64_t* n, zyn_##p* a, const int64_t* lda, \
                                                     int64_t* ipiv, int64_t* info)                                  \
    {                                                                                                               \
        *info = *n < 1 ? 0 : zyn::lapack::factorize<false>(*n, a, *lda, ipiv);                                      \
    }                                                                                                               \
    ZYN_EXPORT void zyn_lapack_ps_##p##sytrf_u_small(const char*, const int64_t* n, zyn_##p* a, const int64_t* lda, \
                                                     int64_t* ipiv, int64_t* info)                                  \
    {                                                                                                               \
        *info = *n < 1 ? 0 : zyn::lapack::factorize<true>(*n, a, *lda, ipiv);                                       \
    }
DEFINE(s)
DEFINE(d)
