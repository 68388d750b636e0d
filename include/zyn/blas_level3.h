/* Products and solutions with whole matrices, of which one may be symmetric, Hermitian or triangular.

   Matrices lie by columns; a leading dimension counts elements. Of an option only the first letter is read, in either
   case: side "L" or "R", uplo "U" or "L" for the triangle that is stored, trans "N", "T" or "C" (transposed and
   conjugated), diag "N", or "U" for ones that are not read. All arguments are passed by address where nothing else is
   said. */
#ifndef ZYN_BLAS_LEVEL3_H
#define ZYN_BLAS_LEVEL3_H

#include "zyn/types.h"

#ifdef __cplusplus
extern "C" {
#endif

#define ZYN_MULTIPLY_BY_STORED_TRIANGLE(p, name)                                                                   \
    void zyn_blas_x##p##name(const char* side, const char* uplo, const int64_t* m, const int64_t* n,               \
                             const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, const zyn_##p* b,         \
                             const int64_t* ldb, const zyn_##p* beta, zyn_##p* c, const int64_t* ldc);
#define ZYN_UPDATE(p, name, scalar)                                                                                \
    void zyn_blas_x##p##name(const char* uplo, const char* trans, const int64_t* n, const int64_t* k,              \
                             const scalar* alpha, const zyn_##p* a, const int64_t* lda, const scalar* beta,        \
                             zyn_##p* c, const int64_t* ldc);
#define ZYN_UPDATE_WITH_TWO(p, name, scalar)                                                                       \
    void zyn_blas_x##p##name(const char* uplo, const char* trans, const int64_t* n, const int64_t* k,              \
                             const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, const zyn_##p* b,         \
                             const int64_t* ldb, const scalar* beta, zyn_##p* c, const int64_t* ldc);
#define ZYN_TRIANGULAR(p, name)                                                                                    \
    void zyn_blas_x##p##name(const char* side, const char* uplo, const char* transa, const char* diag,             \
                             const int64_t* m, const int64_t* n, const zyn_##p* alpha, const zyn_##p* a,           \
                             const int64_t* lda, zyn_##p* b, const int64_t* ldb);

#define ZYN_DECLARE(p)                                                                                             \
    /* C := alpha A B + beta C, or alpha B A + beta C for side "R"; A is symmetric, B and C are m x n */           \
    ZYN_MULTIPLY_BY_STORED_TRIANGLE(p, symm)                                                                       \
    /* C := alpha A A^T + beta C, A is n x k; or alpha A^T A + beta C, A is k x n. One triangle of C is updated */ \
    ZYN_UPDATE(p, syrk, zyn_##p)                                                                                   \
    /* C := alpha (A B^T + B A^T) + beta C, or alpha (A^T B + B^T A) + beta C */                                   \
    ZYN_UPDATE_WITH_TWO(p, syr2k, zyn_##p)                                                                         \
    /* B := alpha op(A) B, or alpha B op(A) for side "R"; A is triangular, B is m x n */                           \
    ZYN_TRIANGULAR(p, trmm)                                                                                        \
    /* Solves op(A) X = alpha B, or X op(A) = alpha B for side "R"; X takes the place of B */                      \
    ZYN_TRIANGULAR(p, trsm)
ZYN_DECLARE(s)
ZYN_DECLARE(d)
ZYN_DECLARE(c)
ZYN_DECLARE(z)
#undef ZYN_DECLARE

/* The same for a Hermitian A or C, whose diagonal counts as real. alpha and beta of herk and beta of her2k are real;
   her2k adds alpha A B^H + conj(alpha) B A^H. */
#define ZYN_DECLARE(p, scalar)                 \
    ZYN_MULTIPLY_BY_STORED_TRIANGLE(p, hemm)   \
    ZYN_UPDATE(p, herk, scalar)                \
    ZYN_UPDATE_WITH_TWO(p, her2k, scalar)
ZYN_DECLARE(c, zyn_s)
ZYN_DECLARE(z, zyn_d)
#undef ZYN_DECLARE
#undef ZYN_MULTIPLY_BY_STORED_TRIANGLE
#undef ZYN_UPDATE
#undef ZYN_UPDATE_WITH_TWO
#undef ZYN_TRIANGULAR

/* C := alpha op(A) op(B) + beta C with three real products in place of four: a quarter less work, and other
   roundings. */
#define ZYN_DECLARE(p)                                                                                         \
    void zyn_blas_x##p##gemm3m(const char* transa, const char* transb, const int64_t* m, const int64_t* n,     \
                               const int64_t* k, const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda,   \
                               const zyn_##p* b, const int64_t* ldb, const zyn_##p* beta, zyn_##p* c,          \
                               const int64_t* ldc);
ZYN_DECLARE(c)
ZYN_DECLARE(z)
#undef ZYN_DECLARE

/* The m x n block of op(X) from (row, column) on as three real matrices without gaps: real parts, imaginary parts, and
   their sums. The last letter is op: n, t, c. All arguments are passed by value. */
#define ZYN_DECLARE(p, real, side, op)                                                                             \
    void zyn_blas_##p##gemm3m_copy##side##op(int64_t m, int64_t n, const zyn_##p* x, int64_t ldx, int64_t row,     \
                                             int64_t column, real* re, real* im, real* sum);
#define ZYN_GEMM3M_COPIES(X, p, real)                                                           \
    X(p, real, a, n) X(p, real, a, t) X(p, real, a, c) X(p, real, b, n) X(p, real, b, t) X(p, real, b, c)
ZYN_GEMM3M_COPIES(ZYN_DECLARE, c, zyn_s)
ZYN_GEMM3M_COPIES(ZYN_DECLARE, z, zyn_d)
#undef ZYN_DECLARE

/* Products of a real A with complex B and C, and their parts. */
#define ZYN_DECLARE(p, real, complex)                                                                              \
    /* C := alpha op(A) op(B) + beta C */                                                                          \
    void zyn_blas_x##p##gemm(const char* transa, const char* transb, const int64_t* m, const int64_t* n,           \
                             const int64_t* k, const complex* alpha, const real* a, const int64_t* lda,            \
                             const complex* b, const int64_t* ldb, const complex* beta, complex* c,                \
                             const int64_t* ldc);                                                                  \
    /* The same in plain loops */                                                                                  \
    void zyn_blas_##p##gemm_pst(const char* transa, const char* transb, const int64_t* m, const int64_t* n,        \
                                const int64_t* k, const complex* alpha, const real* a, const int64_t* lda,         \
                                const complex* b, const int64_t* ldb, const complex* beta, complex* c,             \
                                const int64_t* ldc);                                                               \
    /* C := beta C, also for beta = 1 */                                                                           \
    void zyn_blas_##p##gemm_mscale(const int64_t* m, const int64_t* n, const complex* beta, complex* c,            \
                                   const int64_t* ldc);                                                            \
    /* A work buffer with room for the real and the imaginary parts of a block of C and of a block of B; all         \
       addresses are null if there is no memory. The first three arguments are not read */                         \
    void zyn_blas_##p##gemm_getbufs(const int64_t* rows, const int64_t* columns, const int64_t* depth,             \
                                    void** buffer, real** c_re, real** c_im, real** b_re, real** b_im);            \
    /* Gives the buffer back, which is passed by value and may be null */                                          \
    void zyn_blas_##p##gemm_freebufs(void* buffer);                                                                \
    /* The m x n block C as real and imaginary parts, and back */                                                  \
    void zyn_blas_##p##gemm_copyc_fwd(const int64_t* m, const int64_t* n, const complex* c, const int64_t* ldc,    \
                                      real* re, real* im, const int64_t* ld);                                      \
    void zyn_blas_##p##gemm_copyc_bwd(const int64_t* m, const int64_t* n, complex* c, const int64_t* ldc,          \
                                      const real* re, const real* im, const int64_t* ld);                          \
    /* The k x n block alpha op(B) as real and imaginary parts */                                                  \
    void zyn_blas_##p##gemm_copyb(const char* transb, const int64_t* k, const int64_t* n, const complex* b,        \
                                  const int64_t* ldb, real* re, real* im, const int64_t* ld,                       \
                                  const complex* alpha);
ZYN_DECLARE(sc, zyn_s, zyn_c)
ZYN_DECLARE(dz, zyn_d, zyn_z)
#undef ZYN_DECLARE

#ifdef __cplusplus
}
#endif

#endif
