/* Products of matrices: C := alpha op(A) op(B) + beta C.

   Matrices lie by columns; a leading dimension counts elements. op is "N" as it is, "T" transposed, "C" transposed and
   conjugated; only the first letter is read, in either case. With beta = 0 the old C is not read, with alpha = 0
   neither A nor B. All arguments are passed by address. */
#ifndef ZYN_BLAS_MULTIPLY_H
#define ZYN_BLAS_MULTIPLY_H

#include "zyn/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* op(A) is m x k, op(B) k x n, C m x n. */
#define ZYN_DECLARE(p)                                                                                     \
    void zyn_blas_x##p##gemm(const char* transa, const char* transb, const int64_t* m, const int64_t* n,   \
                             const int64_t* k, const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, \
                             const zyn_##p* b, const int64_t* ldb, const zyn_##p* beta, zyn_##p* c,        \
                             const int64_t* ldc);                                                          \
    /* C := beta C, also for beta = 1 */                                                                   \
    void zyn_blas_##p##gemm_mscale(const int64_t* m, const int64_t* n, const zyn_##p* beta, zyn_##p* c,    \
                                   const int64_t* ldc);
ZYN_DECLARE(s)
ZYN_DECLARE(d)
ZYN_DECLARE(c)
ZYN_DECLARE(z)
#undef ZYN_DECLARE

/* Blocks of the operands in the order in which the multiply reads them; `packed` lies on a 16-byte boundary. The last
   letter is op: n, t, c.

   copya: alpha op(A), rows x depth, in groups of rows: s 8, d and c 4, z 2. For each step in depth a group holds its
   rows side by side, complex ones as all real parts, then all imaginary parts.
   copyb: op(B), depth x cols, in panels of 4 columns, side by side for each step in depth.
   Zeros fill the depth up to a multiple of 4. What makes no whole group or panel is left out, but not in double: there
   the last group has 4 rows for 3 left over and 2 for 2 or 1, the last panel as many columns as there are. */
#define ZYN_DECLARE_A(p, op)                                                                                           \
    void zyn_blas_##p##gemm_copya##op(const int64_t* rows, const int64_t* depth, const zyn_##p* a, const int64_t* lda, \
                                      zyn_##p* packed, const zyn_##p* alpha);
#define ZYN_DECLARE_B(p, op)                                                                                           \
    void zyn_blas_##p##gemm_copyb##op(const int64_t* depth, const int64_t* cols, const zyn_##p* b, const int64_t* ldb, \
                                      zyn_##p* packed);
#define ZYN_GEMM_COPIES(X) X(s, n) X(s, t) X(d, n) X(d, t) X(c, n) X(c, t) X(c, c) X(z, n) X(z, t) X(z, c)
ZYN_GEMM_COPIES(ZYN_DECLARE_A)
ZYN_GEMM_COPIES(ZYN_DECLARE_B)
#undef ZYN_DECLARE_A
#undef ZYN_DECLARE_B

#ifdef __cplusplus
}
#endif

#endif
