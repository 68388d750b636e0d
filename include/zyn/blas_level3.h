/* BLAS level 3: products and solutions with whole matrices, of which one may be symmetric, Hermitian or triangular.

       const double a[] = {2, 1, 0, 4}, alpha = 1, beta = 0;   // 2 0
       const int64_t n = 2, one = 1;                           // 1 4
       double b[] = {6, 11}, c[2];
       zyn_blas_xdtrsm("L", "L", "N", "N", &n, &one, &alpha, a, &n, b, &n);           // 3, 2
       zyn_blas_xdsymm("L", "L", &n, &one, &alpha, a, &n, b, &n, &beta, c, &n);       // with 2 1 above 1 4: 8, 11

   Everything goes by address where nothing else is said. The columns of a matrix follow each other in memory, lda
   elements apart. With beta = 0 the old C is not read.

   side: "L" A stands on the left of B, "R" on the right. uplo: "U" or "L", the triangle that is stored; the other one
   is never read. trans: "N" op(A) = A, "T" its transpose, "C" its conjugate transpose. diag: "N" the diagonal as it is
   stored, "U" a diagonal of ones that is not read. Only the first character counts, in either case. */
#ifndef ZYN_BLAS_LEVEL3_H
#define ZYN_BLAS_LEVEL3_H

#include "zyn/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* C := alpha A B + beta C, or alpha B A + beta C; A is symmetric or Hermitian, B and C are m x n. The diagonal of a
   Hermitian matrix counts as real */
#define ZYN_SYMM(p, name)                                                                                              \
    void zyn_blas_##name(const char* side, const char* uplo, const int64_t* m, const int64_t* n, const zyn_##p* alpha, \
                         const zyn_##p* a, const int64_t* lda, const zyn_##p* b, const int64_t* ldb,                   \
                         const zyn_##p* beta, zyn_##p* c, const int64_t* ldc);
ZYN_SYMM(s, xssymm)
ZYN_SYMM(d, xdsymm)
ZYN_SYMM(c, xcsymm)
ZYN_SYMM(z, xzsymm)
ZYN_SYMM(c, xchemm)
ZYN_SYMM(z, xzhemm)

/* C := alpha A A^T + beta C with an A of n x k; for any other trans than "N": alpha A^T A + beta C with one of k x n.
   C is n x n, and one triangle of it is updated. In herk ^H stands for ^T, and the factors are real */
#define ZYN_SYRK(p, factor, name)                                                                                   \
    void zyn_blas_##name(const char* uplo, const char* trans, const int64_t* n, const int64_t* k,                   \
                         const zyn_##factor* alpha, const zyn_##p* a, const int64_t* lda, const zyn_##factor* beta, \
                         zyn_##p* c, const int64_t* ldc);
ZYN_SYRK(s, s, xssyrk)
ZYN_SYRK(d, d, xdsyrk)
ZYN_SYRK(c, c, xcsyrk)
ZYN_SYRK(z, z, xzsyrk)
ZYN_SYRK(c, s, xcherk)
ZYN_SYRK(z, d, xzherk)

/* C := alpha (A B^T + B A^T) + beta C, or alpha (A^T B + B^T A) + beta C, with the sizes of syrk. her2k adds
   alpha A B^H + conj(alpha) B A^H, or alpha A^H B + conj(alpha) B^H A, and its beta is real */
#define ZYN_SYR2K(p, factor, name)                                                                     \
    void zyn_blas_##name(const char* uplo, const char* trans, const int64_t* n, const int64_t* k,      \
                         const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, const zyn_##p* b, \
                         const int64_t* ldb, const zyn_##factor* beta, zyn_##p* c, const int64_t* ldc);
ZYN_SYR2K(s, s, xssyr2k)
ZYN_SYR2K(d, d, xdsyr2k)
ZYN_SYR2K(c, c, xcsyr2k)
ZYN_SYR2K(z, z, xzsyr2k)
ZYN_SYR2K(c, s, xcher2k)
ZYN_SYR2K(z, d, xzher2k)

/* trmm: B := alpha op(A) B, or alpha B op(A); A is triangular, B m x n. trsm solves op(A) X = alpha B, or
   X op(A) = alpha B, and X takes the place of B. A zero on the diagonal gives infinities and NaNs, and no report */
#define ZYN_TRMM(p, name)                                                                                            \
    void zyn_blas_##name(const char* side, const char* uplo, const char* transa, const char* diag, const int64_t* m, \
                         const int64_t* n, const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, zyn_##p* b,   \
                         const int64_t* ldb);
ZYN_TRMM(s, xstrmm)
ZYN_TRMM(d, xdtrmm)
ZYN_TRMM(c, xctrmm)
ZYN_TRMM(z, xztrmm)
ZYN_TRMM(s, xstrsm)
ZYN_TRMM(d, xdtrsm)
ZYN_TRMM(c, xctrsm)
ZYN_TRMM(z, xztrsm)

/* C := alpha op(A) op(B) + beta C with three real products in place of four: a quarter less work, and other roundings.
   op(A) is m x k, op(B) k x n, C m x n */
#define ZYN_GEMM3M(p, name)                                                                                            \
    void zyn_blas_##name(const char* transa, const char* transb, const int64_t* m, const int64_t* n, const int64_t* k, \
                         const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, const zyn_##p* b,                 \
                         const int64_t* ldb, const zyn_##p* beta, zyn_##p* c, const int64_t* ldc);
ZYN_GEMM3M(c, xcgemm3m)
ZYN_GEMM3M(z, xzgemm3m)

/* The m x n block of op(X) from (row, column) on as three real matrices without gaps: real parts, imaginary parts, and
   their sums. The last letter is op: n, t, c. All arguments are passed by value. */
#define ZYN_GEMM3M_COPY(p, real, side, op)                                                                     \
    void zyn_blas_##p##gemm3m_copy##side##op(int64_t m, int64_t n, const zyn_##p* x, int64_t ldx, int64_t row, \
                                             int64_t column, real* re, real* im, real* sum);
#define ZYN_GEMM3M_COPIES(X, p, real) \
    X(p, real, a, n) X(p, real, a, t) X(p, real, a, c) X(p, real, b, n) X(p, real, b, t) X(p, real, b, c)
ZYN_GEMM3M_COPIES(ZYN_GEMM3M_COPY, c, zyn_s)
ZYN_GEMM3M_COPIES(ZYN_GEMM3M_COPY, z, zyn_d)

/* C := alpha op(A) op(B) + beta C with a real A and complex B and C: sc in single, dz in double precision. op(A) is
   m x k, op(B) k x n, C m x n. _pst does it in plain loops */
#define ZYN_REAL_BY_COMPLEX(real, complex, name)                                                                       \
    void zyn_blas_##name(const char* transa, const char* transb, const int64_t* m, const int64_t* n, const int64_t* k, \
                         const zyn_##complex* alpha, const zyn_##real* a, const int64_t* lda, const zyn_##complex* b,  \
                         const int64_t* ldb, const zyn_##complex* beta, zyn_##complex* c, const int64_t* ldc);
ZYN_REAL_BY_COMPLEX(s, c, xscgemm)
ZYN_REAL_BY_COMPLEX(d, z, xdzgemm)
ZYN_REAL_BY_COMPLEX(s, c, scgemm_pst)
ZYN_REAL_BY_COMPLEX(d, z, dzgemm_pst)

/* The parts of such a product */
#define ZYN_REAL_BY_COMPLEX_PARTS(p, real, complex)                                                                   \
    /* C := beta C, also for beta = 1 */                                                                              \
    void zyn_blas_##p##gemm_mscale(const int64_t* m, const int64_t* n, const complex* beta, complex* c,               \
                                   const int64_t* ldc);                                                               \
    /* A work buffer with room for the real and the imaginary parts of 1000 x 5000 numbers of C (dz: 500 x 5000) and  \
       of 128 x 5000 of B; all addresses are null if there is no memory. The first three arguments are not read */    \
    void zyn_blas_##p##gemm_getbufs(const int64_t* rows, const int64_t* columns, const int64_t* depth, void** buffer, \
                                    real** c_re, real** c_im, real** b_re, real** b_im);                              \
    /* Gives the buffer back, which is passed by value and may be null */                                             \
    void zyn_blas_##p##gemm_freebufs(void* buffer);                                                                   \
    /* The m x n block C as real and imaginary parts, and back */                                                     \
    void zyn_blas_##p##gemm_copyc_fwd(const int64_t* m, const int64_t* n, const complex* c, const int64_t* ldc,       \
                                      real* re, real* im, const int64_t* ld);                                         \
    void zyn_blas_##p##gemm_copyc_bwd(const int64_t* m, const int64_t* n, complex* c, const int64_t* ldc,             \
                                      const real* re, const real* im, const int64_t* ld);                             \
    /* The k x n block alpha op(B) as real and imaginary parts */                                                     \
    void zyn_blas_##p##gemm_copyb(const char* transb, const int64_t* k, const int64_t* n, const complex* b,           \
                                  const int64_t* ldb, real* re, real* im, const int64_t* ld, const complex* alpha);
ZYN_REAL_BY_COMPLEX_PARTS(sc, zyn_s, zyn_c)
ZYN_REAL_BY_COMPLEX_PARTS(dz, zyn_d, zyn_z)

#undef ZYN_SYMM
#undef ZYN_SYRK
#undef ZYN_SYR2K
#undef ZYN_TRMM
#undef ZYN_GEMM3M
#undef ZYN_GEMM3M_COPY
#undef ZYN_REAL_BY_COMPLEX
#undef ZYN_REAL_BY_COMPLEX_PARTS

#ifdef __cplusplus
}
#endif

#endif
