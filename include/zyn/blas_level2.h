/* BLAS level 2: products, updates and solves with a matrix and a vector, y and x standing for vectors and A for a
   matrix stored by columns.

   Everything goes by address. trans: 'N' op(A) = A, 'T' its transpose, 'C' its conjugate transpose. uplo: 'U' or 'L',
   the triangle that is stored; the other one is never read. diag: 'U' a diagonal of ones that is not read, 'N' as it is
   stored. Letters may be lower-case. With a negative increment the address is the lowest one and the first element lies
   last. A count below 1 changes nothing. */
#ifndef ZYN_BLAS_LEVEL2_H
#define ZYN_BLAS_LEVEL2_H

#include "zyn/types.h"

#ifdef __cplusplus
extern "C" {
#endif

#define ZYN_GEMV(p, name)                                                                             \
    void zyn_blas_##name(const char* trans, const int64_t* m, const int64_t* n, const zyn_##p* alpha, \
                         const zyn_##p* a, const int64_t* lda, const zyn_##p* x, const int64_t* incx, \
                         const zyn_##p* beta, zyn_##p* y, const int64_t* incy);
#define ZYN_GER(p, name)                                                                             \
    void zyn_blas_##name(const int64_t* m, const int64_t* n, const zyn_##p* alpha, const zyn_##p* x, \
                         const int64_t* incx, const zyn_##p* y, const int64_t* incy, zyn_##p* a, const int64_t* lda);
#define ZYN_SYMV(p, name)                                                                                            \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const zyn_##p* alpha, const zyn_##p* a,                 \
                         const int64_t* lda, const zyn_##p* x, const int64_t* incx, const zyn_##p* beta, zyn_##p* y, \
                         const int64_t* incy);
#define ZYN_SYR(p, real, name)                                                                          \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const zyn_##real* alpha, const zyn_##p* x, \
                         const int64_t* incx, zyn_##p* a, const int64_t* lda);
#define ZYN_SYR2(p, name)                                                                            \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const zyn_##p* alpha, const zyn_##p* x, \
                         const int64_t* incx, const zyn_##p* y, const int64_t* incy, zyn_##p* a, const int64_t* lda);
#define ZYN_SPMV(p, name)                                                                             \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const zyn_##p* alpha, const zyn_##p* ap, \
                         const zyn_##p* x, const int64_t* incx, const zyn_##p* beta, zyn_##p* y, const int64_t* incy);
#define ZYN_SPR(p, real, name)                                                                          \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const zyn_##real* alpha, const zyn_##p* x, \
                         const int64_t* incx, zyn_##p* ap);
#define ZYN_SPR2(p, name)                                                                            \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const zyn_##p* alpha, const zyn_##p* x, \
                         const int64_t* incx, const zyn_##p* y, const int64_t* incy, zyn_##p* ap);
#define ZYN_SBMV(p, name)                                                                                              \
    void zyn_blas_##name(const char* uplo, const int64_t* n, const int64_t* k, const zyn_##p* alpha, const zyn_##p* a, \
                         const int64_t* lda, const zyn_##p* x, const int64_t* incx, const zyn_##p* beta, zyn_##p* y,   \
                         const int64_t* incy);
#define ZYN_TRIANGULAR(p, name)                                                                                     \
    void zyn_blas_##name(const char* uplo, const char* trans, const char* diag, const int64_t* n, const zyn_##p* a, \
                         const int64_t* lda, zyn_##p* x, const int64_t* incx);
#define ZYN_TRIANGULAR_PACKED(p, name)                                                                               \
    void zyn_blas_##name(const char* uplo, const char* trans, const char* diag, const int64_t* n, const zyn_##p* ap, \
                         zyn_##p* x, const int64_t* incx);
#define ZYN_TRIANGULAR_BAND(p, name)                                                                                \
    void zyn_blas_##name(const char* uplo, const char* trans, const char* diag, const int64_t* n, const int64_t* k, \
                         const zyn_##p* a, const int64_t* lda, zyn_##p* x, const int64_t* incx);

/* y := alpha op(A) x + beta y; A is m x n */
ZYN_GEMV(s, xsgemv)
ZYN_GEMV(d, xdgemv)
ZYN_GEMV(c, xcgemv)
ZYN_GEMV(z, xzgemv)
/* the same, as the core module offers it */
ZYN_GEMV(s, sgemv)
ZYN_GEMV(d, dgemv)
ZYN_GEMV(c, cgemv)
ZYN_GEMV(z, zgemv)

/* A := alpha x y^T + A, in the routines that end in c: alpha x y^H + A; A is m x n */
ZYN_GER(s, sger)
ZYN_GER(d, dger)
ZYN_GER(c, cgeru)
ZYN_GER(c, cgerc)
ZYN_GER(z, zgeru)
ZYN_GER(z, zgerc)

/* y := alpha A x + beta y; A is symmetric or Hermitian, n x n */
ZYN_SYMV(s, xssymv)
ZYN_SYMV(d, xdsymv)
ZYN_SYMV(c, chemv)
ZYN_SYMV(z, zhemv)

/* A := alpha x x^H + A */
ZYN_SYR(s, s, xssyr)
ZYN_SYR(d, d, xdsyr)
ZYN_SYR(c, s, cher)
ZYN_SYR(z, d, zher)
/* the same, as the core module offers it */
ZYN_SYR(s, s, ssyr)
ZYN_SYR(d, d, dsyr)

/* A := alpha x y^H + conj(alpha) y x^H + A */
ZYN_SYR2(s, xssyr2)
ZYN_SYR2(d, xdsyr2)
ZYN_SYR2(c, cher2)
ZYN_SYR2(z, zher2)

/* The same with a packed triangle: its columns follow each other without gaps */
ZYN_SPMV(s, sspmv)
ZYN_SPMV(d, dspmv)
ZYN_SPMV(c, chpmv)
ZYN_SPMV(z, zhpmv)
ZYN_SPR(s, s, sspr)
ZYN_SPR(d, d, dspr)
ZYN_SPR(c, s, chpr)
ZYN_SPR(z, d, zhpr)
ZYN_SPR2(s, sspr2)
ZYN_SPR2(d, dspr2)
ZYN_SPR2(c, chpr2)
ZYN_SPR2(z, zhpr2)

/* y := alpha A x + beta y; A has k diagonals beside the main one. Its column j is column j of a, the main diagonal in
   row k of a ('U') or in row 0 ('L') */
ZYN_SBMV(s, ssbmv)
ZYN_SBMV(d, dsbmv)
ZYN_SBMV(c, chbmv)
ZYN_SBMV(z, zhbmv)

/* x := op(A) x; A is triangular: full, packed, with k diagonals beside the main one */
ZYN_TRIANGULAR(s, xstrmv)
ZYN_TRIANGULAR(d, xdtrmv)
ZYN_TRIANGULAR(c, xctrmv)
ZYN_TRIANGULAR(z, xztrmv)
ZYN_TRIANGULAR_PACKED(s, stpmv)
ZYN_TRIANGULAR_PACKED(d, dtpmv)
ZYN_TRIANGULAR_PACKED(c, ctpmv)
ZYN_TRIANGULAR_PACKED(z, ztpmv)
ZYN_TRIANGULAR_BAND(s, stbmv)
ZYN_TRIANGULAR_BAND(d, dtbmv)
ZYN_TRIANGULAR_BAND(c, ctbmv)
ZYN_TRIANGULAR_BAND(z, ztbmv)

/* Solves op(A) x = b; x holds b before. A zero on the diagonal gives infinities and NaNs, and no report */
ZYN_TRIANGULAR(s, strsv)
ZYN_TRIANGULAR(d, dtrsv)
ZYN_TRIANGULAR(c, ctrsv)
ZYN_TRIANGULAR(z, ztrsv)
ZYN_TRIANGULAR_PACKED(s, stpsv)
ZYN_TRIANGULAR_PACKED(d, dtpsv)
ZYN_TRIANGULAR_PACKED(c, ctpsv)
ZYN_TRIANGULAR_PACKED(z, ztpsv)
ZYN_TRIANGULAR_BAND(s, stbsv)
ZYN_TRIANGULAR_BAND(d, dtbsv)
ZYN_TRIANGULAR_BAND(c, ctbsv)
ZYN_TRIANGULAR_BAND(z, ztbsv)

/* y := alpha op(A) x + beta y; A is m x n with kl diagonals below the main one and ku above it, which stands in row ku
   of a */
#define ZYN_GBMV(p)                                                                                        \
    void zyn_blas_##p##gbmv(const char* trans, const int64_t* m, const int64_t* n, const int64_t* kl,      \
                            const int64_t* ku, const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, \
                            const zyn_##p* x, const int64_t* incx, const zyn_##p* beta, zyn_##p* y,        \
                            const int64_t* incy);
ZYN_GBMV(s)
ZYN_GBMV(d)
ZYN_GBMV(c)
ZYN_GBMV(z)

#undef ZYN_GEMV
#undef ZYN_GER
#undef ZYN_SYMV
#undef ZYN_SYR
#undef ZYN_SYR2
#undef ZYN_SPMV
#undef ZYN_SPR
#undef ZYN_SPR2
#undef ZYN_SBMV
#undef ZYN_TRIANGULAR
#undef ZYN_TRIANGULAR_PACKED
#undef ZYN_TRIANGULAR_BAND
#undef ZYN_GBMV

#ifdef __cplusplus
}
#endif

#endif
