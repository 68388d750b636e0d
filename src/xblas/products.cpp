// The routines: which matrix, which precision, and what each family does where alpha and beta are 0 or 1.
//
// They differ more than one would think. General products leave out what a 0 would multiply; band products never do;
// symmetric ones do with one vector x, but still multiply y by beta = 0. Callers see it where data are infinite or NaN.
#include "zyn/xblas.h"

#include "base/export.h"
#include "xblas/matrix.h"
#include "xblas/product.h"

namespace zyn::xblas {
namespace {

/// The memory of the two vectors has something in common.
template <class T>
bool overlap(const T* x, Index n, Index incx, const T* y, Index m, Index incy)
{
    // Relational comparison of pointers into different arrays is unspecified in C++, so the ranges
    // are compared as integers.
    const auto address = [](const T* p) { return reinterpret_cast<std::uintptr_t>(p); };
    // n elements at step incx span (n - 1) |incx| + 1 places: three at step -2 span five. An empty
    // vector counts as one place.
    const Index length = std::max<Index>(n - 1, 0) * std::abs(incx) + 1;
    const Index height = std::max<Index>(m - 1, 0) * std::abs(incy) + 1;
    // Half-open ranges meet when each begins before the other ends. Interleaved vectors that share
    // no element count as overlapping too, which costs only speed.
    return address(x) < address(y + height) && address(y) < address(x + length);
}

template <class Arithmetic, class T, int vectors, class Matrix>
void multiply_in(const Matrix& matrix, T alpha, const T* a, const T* const (&x)[vectors], Index incx, T beta, T* y,
                 Index incy, Ending ending)
{
    // With one vector, first and last are the same, and Product reads only both[0]. Product keeps
    // a mere pointer to this array, so the array has to live until run returns.
    const Vector<const T> first(x[0], matrix.columns, incx), last(x[vectors - 1], matrix.columns, incx);
    const Vector<const T> both[] = {first, last};
    const Product<T, Arithmetic, vectors, Matrix> product = {matrix, a,    both,  Vector<T>(y, matrix.rows, incy),
                                                             alpha,  beta, ending};
    // A row that is written may be what the next one reads.
    bool alone = incy == 0;
    // Product reads all rows of a group before it writes the first. With shared memory, or with
    // incy = 0 where each row lands on the same element, the group shrinks to one row, so each row
    // sees what the previous ones wrote.
    for (const T* vector : x) alone |= overlap(vector, matrix.columns, incx, y, matrix.rows, incy);
    product.run(alone ? 1 : product.rows_at_once);
}

template <class T, int vectors, class Matrix>
void multiply(int precision, const Matrix& matrix, T alpha, const T* a, const T* const (&x)[vectors], Index incx,
              T beta, T* y, Index incy, Ending ending)
{
    // Plain<double> serves every precision between the two named ones. For float data it sums in
    // double and rounds once, when y is stored; for double data it is the same type as the single
    // case.
    if (precision == ZYN_XBLAS_EXTRA)
        multiply_in<Pairs<Real<T>>>(matrix, alpha, a, x, incx, beta, y, incy, ending);
    else if (precision == ZYN_XBLAS_SINGLE)
        multiply_in<Plain<Real<T>>>(matrix, alpha, a, x, incx, beta, y, incy, ending);
    else
        multiply_in<Plain<double>>(matrix, alpha, a, x, incx, beta, y, incy, ending);
}

bool known(int precision) { return precision >= ZYN_XBLAS_SINGLE && precision <= ZYN_XBLAS_EXTRA; }

template <class T, int vectors>
void gemv(int trans, Index m, Index n, T alpha, const T* a, Index lda, const T* const (&x)[vectors], Index incx, T beta,
          T* y, Index incy, int precision)
{
    // Any trans other than these two named values means transposed without conjugation.
    const bool plain = trans == ZYN_XBLAS_PLAIN;
    const Index rows = plain ? m : n, columns = plain ? n : m;
    // Element (i, j) of the stored matrix is at i + j · lda, so transposing only swaps the two
    // steps. The band is as wide as the matrix and cuts nothing off.
    const Rectangle matrix = {.rows = rows,
                              .columns = columns,
                              .first = 0,
                              .row_step = plain ? 1 : lda,
                              .column_step = plain ? lda : 1,
                              .below = rows,
                              .above = columns,
                              .conjugate = trans == ZYN_XBLAS_CONJUGATE_TRANSPOSED};
    // With beta = 0 the old y is not read, so a NaN there vanishes. With alpha = 0 the same holds
    // for a and x. For alpha = 1 a single vector's sum is still multiplied by alpha unless beta is
    // 0, while two vectors skip that step.
    const Ending ending = {
        .sums = alpha != T{}, .scales = !is_one(alpha) || (vectors == 1 && beta != T{}), .adds_y = beta != T{}};
    multiply(precision, matrix, alpha, a, x, incx, beta, y, incy, ending);
}

template <class T, int vectors>
void gbmv(int trans, Index m, Index n, Index kl, Index ku, T alpha, const T* a, Index lda, const T* const (&x)[vectors],
          Index incx, T beta, T* y, Index incy, int precision)
{
    // This is the only shortcut. With alpha = 0 and beta = 2, a and x are still read, and a NaN in
    // them reaches y.
    if (alpha == T{} && is_one(beta)) return;
    const bool plain = trans == ZYN_XBLAS_PLAIN;
    // Band storage keeps element (i, j) in column j at offset ku + i - j, which is ku + i + j (lda
    // - 1) from the start. With ku = 1 and lda = 3, element (2, 1) is at 5. Transposing swaps kl
    // and ku along with the steps.
    const Rectangle matrix = {.rows = plain ? m : n,
                              .columns = plain ? n : m,
                              .first = ku,
                              .row_step = plain ? 1 : lda - 1,
                              .column_step = plain ? lda - 1 : 1,
                              .below = plain ? kl : ku,
                              .above = plain ? ku : kl,
                              .conjugate = trans == ZYN_XBLAS_CONJUGATE_TRANSPOSED};
    multiply(precision, matrix, alpha, a, x, incx, beta, y, incy, Ending{});
}

template <bool hermitian, class T, int vectors>
void symv(int uplo, Index n, T alpha, const T* a, Index lda, const T* const (&x)[vectors], Index incx, T beta, T* y,
          Index incy, int precision)
{
    if (alpha == T{} && is_one(beta)) return;
    const bool upper = uplo == ZYN_XBLAS_UPPER;
    // Either triangle is addressed by the larger and the smaller of the two indices. With lda =
    // 10, elements (2, 5) and (5, 2) both come from 2 + 5 · 10 = 52 in the upper triangle, or from
    // 5 + 2 · 10 = 25 in the lower.
    const OneTriangle<hermitian> matrix = {.rows = n,
                                           .columns = n,
                                           .larger_step = upper ? lda : 1,
                                           .smaller_step = upper ? 1 : lda,
                                           .conjugates_left = uplo != ZYN_XBLAS_LOWER};
    // Two vectors keep all other defaults, so alpha (H + T) + beta y is computed in full. With one
    // vector, joined has no effect.
    Ending ending = {.joined = true};
    if (vectors == 1) {
        ending.sums = alpha != T{};
        ending.scales = !is_one(alpha);
        // With alpha = 2 and beta = 0 the product 0 · y is still added, so a NaN in y survives.
        // Only alpha = 1 with beta = 0 overwrites y unread.
        ending.adds_y = !is_one(alpha) || beta != T{};
    }
    multiply(precision, matrix, alpha, a, x, incx, beta, y, incy, ending);
}

}  // namespace
}  // namespace zyn::xblas

using namespace zyn::xblas;

// The braced list of x pointers lets the compiler deduce `vectors`. Arguments that fail a check
// return silently with y untouched. For bands, 0 <= kl < m and 0 <= ku < n also rule out empty
// matrices, and kl = 1, ku = 2 needs lda >= 4.
#define DEFINE(T, suffix, X, ...)                                                                       \
    ZYN_EXPORT void zyn_xblas_blas_##T##gemv##suffix ZYN_XBLAS_GEMV(zyn_##T, X)                         \
    {                                                                                                   \
        if (!known(*prec) || *lda < *m) return;                                                         \
        gemv(*trans, *m, *n, *alpha, a, *lda, {__VA_ARGS__}, *incx, *beta, y, *incy, *prec);            \
    }                                                                                                   \
    ZYN_EXPORT void zyn_xblas_blas_##T##gbmv##suffix ZYN_XBLAS_GBMV(zyn_##T, X)                         \
    {                                                                                                   \
        if (!known(*prec) || *kl < 0 || *kl >= *m || *ku < 0 || *ku >= *n || *lda - *kl <= *ku) return; \
        gbmv(*trans, *m, *n, *kl, *ku, *alpha, a, *lda, {__VA_ARGS__}, *incx, *beta, y, *incy, *prec);  \
    }                                                                                                   \
    DEFINE_SYMMETRIC(T, symv, false, suffix, X, __VA_ARGS__)
// Separate from DEFINE because the Hermitian routines exist only for the complex types; for real
// ones they would equal the symmetric ones.
#define DEFINE_SYMMETRIC(T, name, hermitian, suffix, X, ...)                                       \
    ZYN_EXPORT void zyn_xblas_blas_##T##name##suffix ZYN_XBLAS_SYMV(zyn_##T, X)                    \
    {                                                                                              \
        if (!known(*prec) || *n < 1 || *lda < *n) return;                                          \
        symv<hermitian>(*uplo, *n, *alpha, a, *lda, {__VA_ARGS__}, *incx, *beta, y, *incy, *prec); \
    }
#define DEFINE_BOTH(T)            \
    DEFINE(T, _x, ZYN_XBLAS_X, x) \
    DEFINE(T, 2_x, ZYN_XBLAS_X2, head_x, tail_x)
DEFINE_BOTH(s)
DEFINE_BOTH(d)
DEFINE_BOTH(c)
DEFINE_BOTH(z)
DEFINE_SYMMETRIC(c, hemv, true, _x, ZYN_XBLAS_X, x)
DEFINE_SYMMETRIC(c, hemv, true, 2_x, ZYN_XBLAS_X2, head_x, tail_x)
DEFINE_SYMMETRIC(z, hemv, true, _x, ZYN_XBLAS_X, x)
DEFINE_SYMMETRIC(z, hemv, true, 2_x, ZYN_XBLAS_X2, head_x, tail_x)
