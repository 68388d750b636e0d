/* Products of a matrix and a vector, y := alpha op(A) x + beta y, computed with more precision than the data have.

       const double a[] = {1e16, 1, -1e16}, x[] = {1, 1, 1}, one = 1, zero = 0;
       const int64_t rows = 1, columns = 3, step = 1;
       const int32_t plain = ZYN_XBLAS_PLAIN, extra = ZYN_XBLAS_EXTRA;
       double y;
       zyn_xblas_blas_dgemv_x(&plain, &rows, &columns, &one, a, &rows, x, &step, &zero, &y, &step, &extra);

   y is 1: in double precision 1e16 + 1 would have lost the 1.

   Everything goes by address. Matrices lie by columns, lda elements apart; in band storage the main diagonal lies in
   row ku of the array. A vector with a negative increment begins with its last element in memory. The routines with a 2
   in their names take x as the sum of two vectors, which gives it twice the digits.

   y stays as it is when lda, a size of a band matrix or prec can't be right. Nothing else is reported. */
#ifndef ZYN_XBLAS_H
#define ZYN_XBLAS_H

#include "zyn/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* trans */
enum zyn_xblas_trans { ZYN_XBLAS_PLAIN = 111, ZYN_XBLAS_TRANSPOSED = 112, ZYN_XBLAS_CONJUGATE_TRANSPOSED = 113 };

/* uplo: the triangle of a symmetric or Hermitian matrix that is read */
enum zyn_xblas_uplo { ZYN_XBLAS_UPPER = 121, ZYN_XBLAS_LOWER = 122 };

/* prec. Whatever it is, y is rounded once, to the precision of the data. */
enum zyn_xblas_prec {
    ZYN_XBLAS_SINGLE = 211,     /* the precision of the data */
    ZYN_XBLAS_DOUBLE = 212,     /* double */
    ZYN_XBLAS_INDIGENOUS = 213, /* double */
    ZYN_XBLAS_EXTRA = 214       /* pairs of doubles, about 32 digits */
};

#define ZYN_XBLAS_X(T) const T* x
#define ZYN_XBLAS_X2(T) const T *head_x, const T *tail_x

#define ZYN_XBLAS_GEMV(T, X)                                                                                         \
    (const int32_t* trans, const int64_t* m, const int64_t* n, const T* alpha, const T* a, const int64_t* lda, X(T), \
     const int64_t* incx, const T* beta, T* y, const int64_t* incy, const int32_t* prec)
#define ZYN_XBLAS_GBMV(T, X)                                                                                         \
    (const int32_t* trans, const int64_t* m, const int64_t* n, const int64_t* kl, const int64_t* ku, const T* alpha, \
     const T* a, const int64_t* lda, X(T), const int64_t* incx, const T* beta, T* y, const int64_t* incy,            \
     const int32_t* prec)
#define ZYN_XBLAS_SYMV(T, X)                                                                                           \
    (const int32_t* uplo, const int64_t* n, const T* alpha, const T* a, const int64_t* lda, X(T), const int64_t* incx, \
     const T* beta, T* y, const int64_t* incy, const int32_t* prec)

#define ZYN_DECLARE(p)                                                      \
    void zyn_xblas_blas_##p##gemv_x ZYN_XBLAS_GEMV(zyn_##p, ZYN_XBLAS_X);   \
    void zyn_xblas_blas_##p##gemv2_x ZYN_XBLAS_GEMV(zyn_##p, ZYN_XBLAS_X2); \
    void zyn_xblas_blas_##p##gbmv_x ZYN_XBLAS_GBMV(zyn_##p, ZYN_XBLAS_X);   \
    void zyn_xblas_blas_##p##gbmv2_x ZYN_XBLAS_GBMV(zyn_##p, ZYN_XBLAS_X2); \
    void zyn_xblas_blas_##p##symv_x ZYN_XBLAS_SYMV(zyn_##p, ZYN_XBLAS_X);   \
    void zyn_xblas_blas_##p##symv2_x ZYN_XBLAS_SYMV(zyn_##p, ZYN_XBLAS_X2);
ZYN_DECLARE(s)
ZYN_DECLARE(d)
ZYN_DECLARE(c)
ZYN_DECLARE(z)
#undef ZYN_DECLARE

/* Hermitian */
void zyn_xblas_blas_chemv_x ZYN_XBLAS_SYMV(zyn_c, ZYN_XBLAS_X);
void zyn_xblas_blas_chemv2_x ZYN_XBLAS_SYMV(zyn_c, ZYN_XBLAS_X2);
void zyn_xblas_blas_zhemv_x ZYN_XBLAS_SYMV(zyn_z, ZYN_XBLAS_X);
void zyn_xblas_blas_zhemv2_x ZYN_XBLAS_SYMV(zyn_z, ZYN_XBLAS_X2);

#ifdef __cplusplus
}
#endif

#endif
