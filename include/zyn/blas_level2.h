/* BLAS level 2: products, updates and solves with a matrix and a vector.

       const double a[] = {1, 4, 2, 5, 3, 6};   // 1 2 3
       const double x[] = {1, 1, 1};            // 4 5 6
       const double alpha = 1, beta = 10;
       const int64_t rows = 2, columns = 3, step = 1;
       double y[] = {1, 2};
       zyn_blas_xdgemv("N", &rows, &columns, &alpha, a, &rows, x, &step, &beta, y, &step);   // 16, 35
       zyn_blas_dtrsv("U", "N", "N", &rows, a, &rows, y, &step);   // with 1 2 above 0 5: 2, 7

   Everything goes by address. In the formulas x and y stand for vectors and A for a matrix, whose columns follow each
   other in memory, lda elements apart. With a negative increment a vector's address is the lowest one and its first
   element lies last. A count below 1 changes nothing. With beta = 0 the old y is not read, with alpha = 0 neither are
   A and x.

   trans: "N" op(A) = A, "T" its transpose, "C" its conjugate transpose. uplo: "U" or "L", the triangle that is stored;
   the other one is never read. diag: "N" the diagonal as it is stored, "U" a diagonal of ones that is not read. Only
   the first character counts, in either case. */
#ifndef ZYN_BLAS_LEVEL2_H
#define ZYN_BLAS_LEVEL2_H

#include "zyn/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* y := alpha op(A) x + beta y; A is m x n */
#define ZYN_GEMV(p, name)                                                                             \
    void zyn_blas_##name(const char* trans, const int64_t* m, const int64_t* n, const zyn_##p* alpha, \
                         const zyn_##p* a, const int64_t* lda, const zyn_##p* x, const int64_t* incx, \
                         const zyn_##p* beta, zyn_##p* y, const int64_t* incy);
ZYN_GEMV(s, xsgemv)
ZYN_GEMV(d, xdgemv)
ZYN_GEMV(c, xcgemv)
ZYN_GEMV(z, xzgemv)
/* the same under another name */
ZYN_GEMV(s, sgemv)
ZYN_GEMV(d, dgemv)
ZYN_GEMV(c, cgemv)
ZYN_GEMV(z, zgemv)

/* A := alpha x y^T + A, in the routines that end in c: alpha x y^H + A; A is m x n */
#define ZYN_GER(p, name)                                                                             \
    void zyn_blas_##name(const int64_t* m, const int64_t* n, const zyn_##p* alpha, const zyn_##p* x, \
                         const int64_t* incx, const zyn_##p* y, const int64_t* incy, zyn_##p* a, const int64_t* lda);
ZYN_GER(s, sger)
ZYN_GER(d, dger)
ZYN_GER(c, cgeru)
ZYN_GER(c, cgerc)
ZYN_GER(z, zgeru)
ZYN_GER(z, zgerc)

/* y := alpha A x + beta y; A is symmetric or Hermitian, n x n */
#define ZYN_SYMV(p, name)                                                                                            \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const zyn_##p* alpha, const zyn_##p* a,                 \
                         const int64_t* lda, const zyn_##p* x, const int64_t* incx, const zyn_##p* beta, zyn_##p* y, \
                         const int64_t* incy);
ZYN_SYMV(s, xssymv)
ZYN_SYMV(d, xdsymv)
ZYN_SYMV(c, chemv)
ZYN_SYMV(z, zhemv)

/* A := alpha x x^H + A; A is symmetric or Hermitian, n x n */
#define ZYN_SYR(p, real, name)                                                                          \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const zyn_##real* alpha, const zyn_##p* x, \
                         const int64_t* incx, zyn_##p* a, const int64_t* lda);
ZYN_SYR(s, s, xssyr)
ZYN_SYR(d, d, xdsyr)
ZYN_SYR(c, s, cher)
ZYN_SYR(z, d, zher)
/* the same under another name */
ZYN_SYR(s, s, ssyr)
ZYN_SYR(d, d, dsyr)

/* A := alpha x y^H + conj(alpha) y x^H + A; A is symmetric or Hermitian, n x n */
#define ZYN_SYR2(p, name)                                                                            \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const zyn_##p* alpha, const zyn_##p* x, \
                         const int64_t* incx, const zyn_##p* y, const int64_t* incy, zyn_##p* a, const int64_t* lda);
ZYN_SYR2(s, xssyr2)
ZYN_SYR2(d, xdsyr2)
ZYN_SYR2(c, cher2)
ZYN_SYR2(z, zher2)

/* trmv: x := op(A) x; A is triangular, n x n. trsv solves op(A) x = b, where x holds b before. A zero on the diagonal
   gives infinities and NaNs, and no report */
#define ZYN_TR(p, name)                                                                                             \
    void zyn_blas_##name(const char* uplo, const char* trans, const char* diag, const int64_t* n, const zyn_##p* a, \
                         const int64_t* lda, zyn_##p* x, const int64_t* incx);
ZYN_TR(s, xstrmv)
ZYN_TR(d, xdtrmv)
ZYN_TR(c, xctrmv)
ZYN_TR(z, xztrmv)
ZYN_TR(s, strsv)
ZYN_TR(d, dtrsv)
ZYN_TR(c, ctrsv)
ZYN_TR(z, ztrsv)

/* The same with packed triangles: in ap the columns of the triangle follow each other without gaps */
#define ZYN_SPMV(p, name)                                                                             \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const zyn_##p* alpha, const zyn_##p* ap, \
                         const zyn_##p* x, const int64_t* incx, const zyn_##p* beta, zyn_##p* y, const int64_t* incy);
ZYN_SPMV(s, sspmv)
ZYN_SPMV(d, dspmv)
ZYN_SPMV(c, chpmv)
ZYN_SPMV(z, zhpmv)
#define ZYN_SPR(p, real, name)                                                                          \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const zyn_##real* alpha, const zyn_##p* x, \
                         const int64_t* incx, zyn_##p* ap);
ZYN_SPR(s, s, sspr)
ZYN_SPR(d, d, dspr)
ZYN_SPR(c, s, chpr)
ZYN_SPR(z, d, zhpr)
#define ZYN_SPR2(p, name)                                                                            \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const zyn_##p* alpha, const zyn_##p* x, \
                         const int64_t* incx, const zyn_##p* y, const int64_t* incy, zyn_##p* ap);
ZYN_SPR2(s, sspr2)
ZYN_SPR2(d, dspr2)
ZYN_SPR2(c, chpr2)
ZYN_SPR2(z, zhpr2)
#define ZYN_TP(p, name)                                                                                              \
    void zyn_blas_##name(const char* uplo, const char* trans, const char* diag, const int64_t* n, const zyn_##p* ap, \
                         zyn_##p* x, const int64_t* incx);
ZYN_TP(s, stpmv)
ZYN_TP(d, dtpmv)
ZYN_TP(c, ctpmv)
ZYN_TP(z, ztpmv)
ZYN_TP(s, stpsv)
ZYN_TP(d, dtpsv)
ZYN_TP(c, ctpsv)
ZYN_TP(z, ztpsv)

/* The same with bands. A diagonal of A is a row of a: A(i, j) lies at a[above + i - j + j * lda], counted from 0, with
   `above` diagonals above the main one. A general matrix, m x n, has kl below it and ku above it; a triangle has k
   above it ("U") or below it ("L"). */
#define ZYN_GBMV(p, name)                                                                                             \
    void zyn_blas_##name(const char* trans, const int64_t* m, const int64_t* n, const int64_t* kl, const int64_t* ku, \
                         const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, const zyn_##p* x,                \
                         const int64_t* incx, const zyn_##p* beta, zyn_##p* y, const int64_t* incy);
ZYN_GBMV(s, sgbmv)
ZYN_GBMV(d, dgbmv)
ZYN_GBMV(c, cgbmv)
ZYN_GBMV(z, zgbmv)
#define ZYN_SBMV(p, name)                                                                                              \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const int64_t* k, const zyn_##p* alpha, const zyn_##p* a, \
                         const int64_t* lda, const zyn_##p* x, const int64_t* incx, const zyn_##p* beta, zyn_##p* y,   \
                         const int64_t* incy);
ZYN_SBMV(s, ssbmv)
ZYN_SBMV(d, dsbmv)
ZYN_SBMV(c, chbmv)
ZYN_SBMV(z, zhbmv)
#define ZYN_TB(p, name)                                                                                             \
    void zyn_blas_##name(const char* uplo, const char* trans, const char* diag, const int64_t* n, const int64_t* k, \
                         const zyn_##p* a, const int64_t* lda, zyn_##p* x, const int64_t* incx);
ZYN_TB(s, stbmv)
ZYN_TB(d, dtbmv)
ZYN_TB(c, ctbmv)
ZYN_TB(z, ztbmv)
ZYN_TB(s, stbsv)
ZYN_TB(d, dtbsv)
ZYN_TB(c, ctbsv)
ZYN_TB(z, ztbsv)

#undef ZYN_GEMV
#undef ZYN_GER
#undef ZYN_SYMV
#undef ZYN_SYR
#undef ZYN_SYR2
#undef ZYN_TR
#undef ZYN_SPMV
#undef ZYN_SPR
#undef ZYN_SPR2
#undef ZYN_TP
#undef ZYN_GBMV
#undef ZYN_SBMV
#undef ZYN_TB

#ifdef __cplusplus
}
#endif

#endif
