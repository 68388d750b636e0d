/* Products of matrices: C := alpha op(A) op(B) + beta C.

       const double a[] = {1, 3, 2, 4}, b[] = {1, 0, 1, 1};   // 1 2 times 1 1
       const double alpha = 1, beta = 0;                      // 3 4       0 1
       const int64_t n = 2;
       double c[4];
       zyn_blas_xdgemm("N", "N", &n, &n, &n, &alpha, a, &n, b, &n, &beta, c, &n);   // 1, 3, 3, 7

   Everything goes by address. The columns of a matrix follow each other in memory, lda elements apart. trans: "N"
   op(A) = A, "T" its transpose, "C" its conjugate transpose; only the first character counts, in either case. With
   beta = 0 the old C is not read, with alpha = 0 neither A nor B. */
#ifndef ZYN_BLAS_MULTIPLY_H
#define ZYN_BLAS_MULTIPLY_H

#include "zyn/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* op(A) is m x k, op(B) k x n, C m x n */
#define ZYN_GEMM(p, name)                                                                                              \
    void zyn_blas_##name(const char* transa, const char* transb, const int64_t* m, const int64_t* n, const int64_t* k, \
                         const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, const zyn_##p* b,                 \
                         const int64_t* ldb, const zyn_##p* beta, zyn_##p* c, const int64_t* ldc);
ZYN_GEMM(s, xsgemm)
ZYN_GEMM(d, xdgemm)
ZYN_GEMM(c, xcgemm)
ZYN_GEMM(z, xzgemm)

/* C := beta C, also for beta = 1; C is m x n */
#define ZYN_GEMM_MSCALE(p, name) \
    void zyn_blas_##name(const int64_t* m, const int64_t* n, const zyn_##p* beta, zyn_##p* c, const int64_t* ldc);
ZYN_GEMM_MSCALE(s, sgemm_mscale)
ZYN_GEMM_MSCALE(d, dgemm_mscale)
ZYN_GEMM_MSCALE(c, cgemm_mscale)
ZYN_GEMM_MSCALE(z, zgemm_mscale)

/* Blocks of the operands in the order in which the multiply reads them; `packed` lies on a 16-byte boundary. The last
   letter is op: n, t, c.

   copya: alpha op(A), rows x depth, in groups of rows: s 8, d and c 4, z 2. For each step in depth a group holds its
   rows side by side, complex ones as all real parts, then all imaginary parts.
   copyb: op(B), depth x cols, in panels of 4 columns, side by side for each step in depth.
   Zeros fill the depth up to a multiple of 4. What makes no whole group or panel is left out, but not in double: there
   the last group has 4 rows for 3 left over and 2 for 2 or 1, the last panel as many columns as there are. */
#define ZYN_GEMM_COPYA(p, op)                                                                                          \
    void zyn_blas_##p##gemm_copya##op(const int64_t* rows, const int64_t* depth, const zyn_##p* a, const int64_t* lda, \
                                      zyn_##p* packed, const zyn_##p* alpha);
#define ZYN_GEMM_COPYB(p, op)                                                                                          \
    void zyn_blas_##p##gemm_copyb##op(const int64_t* depth, const int64_t* cols, const zyn_##p* b, const int64_t* ldb, \
                                      zyn_##p* packed);
#define ZYN_GEMM_COPIES(X) X(s, n) X(s, t) X(d, n) X(d, t) X(c, n) X(c, t) X(c, c) X(z, n) X(z, t) X(z, c)
ZYN_GEMM_COPIES(ZYN_GEMM_COPYA)
ZYN_GEMM_COPIES(ZYN_GEMM_COPYB)

#undef ZYN_GEMM
#undef ZYN_GEMM_MSCALE
#undef ZYN_GEMM_COPYA
#undef ZYN_GEMM_COPYB

#ifdef __cplusplus
}
#endif

#endif
