/* The inner routines of LAPACK: tridiagonal systems, reflectors, rotations, factorizations of small matrices, and the
   panels of the reduction of a symmetric matrix to a tridiagonal one.

       const int64_t n = 3, one = 1;
       const double above[] = {1, 1};
       double below[] = {1, 1}, diagonal[] = {4, 4, 4}, b[] = {5, 6, 5};
       int64_t info;
       zyn_lapack_ps_ddtsvb(&n, &one, below, diagonal, above, b, &n, &info);   // b is now 1, 1, 1

   Everything goes by address. Matrices lie by columns; a leading dimension counts elements. Of an option only the first
   letter is read, in either case. Arguments are trusted, and a count below 1 changes nothing. What a call has no use
   for may be null. */
#ifndef ZYN_LAPACK_H
#define ZYN_LAPACK_H

#include "zyn/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* Tridiagonal systems. dl, d and du are the diagonals below, on and above the main one, b holds nrhs right-hand sides
   and then the solutions. */
#define ZYN_TRIDIAGONAL(p)                                                                                            \
    /* Factorizes from both ends without pivoting: d becomes the reciprocal pivots, dl the multipliers. info: 0, or   \
       the row whose pivot is 0 or NaN */                                                                             \
    void zyn_lapack_ps_##p##dttrfb(const int64_t* n, zyn_##p* dl, zyn_##p* d, const zyn_##p* du, int64_t* info);      \
    /* Solves op(A) X = B with these factors; trans: 'N', 'T' or 'C'. info becomes 0 */                               \
    void zyn_lapack_ps_##p##dttrsb(const char* trans, const int64_t* n, const int64_t* nrhs, const zyn_##p* dl,       \
                                   const zyn_##p* d, const zyn_##p* du, zyn_##p* b, const int64_t* ldb,               \
                                   int64_t* info);                                                                    \
    /* Factorizes and solves A X = B. Where a pivot fails, a single right-hand side is lost */                        \
    void zyn_lapack_ps_##p##dtsvb(const int64_t* n, const int64_t* nrhs, zyn_##p* dl, zyn_##p* d, const zyn_##p* du,  \
                                  zyn_##p* b, const int64_t* ldb, int64_t* info);                                     \
    /* Solves op(A) X = B with pivoted factors: dl the multipliers, d, du and du2 the diagonals of U, ipiv[i] = i + 1 \
       where row i stayed in its place. itrans: 0 for A, 1 for its transpose, others for its conjugate transpose */   \
    void zyn_lapack_ps_##p##gtts2(const int64_t* itrans, const int64_t* n, const int64_t* nrhs, const zyn_##p* dl,    \
                                  const zyn_##p* d, const zyn_##p* du, const zyn_##p* du2, const int64_t* ipiv,       \
                                  zyn_##p* b, const int64_t* ldb);
ZYN_TRIDIAGONAL(s)
ZYN_TRIDIAGONAL(d)
ZYN_TRIDIAGONAL(c)
ZYN_TRIDIAGONAL(z)

/* Solves A X = B for a positive definite A = L D L^H, e being the diagonal below L's ones; complex kinds with iuplo =
   1: A = U^H D U, e above U's ones */
void zyn_lapack_ps_sptts2(const int64_t* n, const int64_t* nrhs, const float* d, const float* e, float* b,
                          const int64_t* ldb);
void zyn_lapack_ps_dptts2(const int64_t* n, const int64_t* nrhs, const double* d, const double* e, double* b,
                          const int64_t* ldb);
void zyn_lapack_ps_cptts2(const int64_t* iuplo, const int64_t* n, const int64_t* nrhs, const float* d, const zyn_c* e,
                          zyn_c* b, const int64_t* ldb);
void zyn_lapack_ps_zptts2(const int64_t* iuplo, const int64_t* n, const int64_t* nrhs, const double* d, const zyn_z* e,
                          zyn_z* b, const int64_t* ldb);

/* Factorizes with row interchanges and solves A X = B. d, du and dl become the diagonals of U. info: 0, or the row
   whose pivot is 0 */
#define ZYN_GTSV(p)                                                                                                 \
    void zyn_lapack_ps_##p##gtsv_small(const int64_t* n, const int64_t* nrhs, zyn_##p* dl, zyn_##p* d, zyn_##p* du, \
                                       zyn_##p* b, const int64_t* ldb, int64_t* info);
ZYN_GTSV(s)
ZYN_GTSV(d)

/* C := H C (side 'L', v has m elements) or C H (n elements) for the reflector H = I - tau v v^H; C is m x n. For a v of
   more than 10 elements `work` has as many as the other side of C, else it isn't used */
#define ZYN_LARFX(p)                                                                                      \
    void zyn_lapack_ps_##p##larfx(const char* side, const int64_t* m, const int64_t* n, const zyn_##p* v, \
                                  const zyn_##p* tau, zyn_##p* c, const int64_t* ldc, zyn_##p* work);
ZYN_LARFX(d)
ZYN_LARFX(c)

#define ZYN_ROTATIONS(p, real)                                                                                         \
    /* (x y) := (x y) H and (x y z) := (x y z) H for the reflector H = I - tau w w^H with w = (1, w2, w3). The vectors \
       have no gaps; the increments are not read */                                                                    \
    void zyn_lapack_ps_##p##rot2(const int64_t* n, zyn_##p* x, const int64_t* incx, zyn_##p* y, const int64_t* incy,   \
                                 const zyn_##p* tau, const zyn_##p* w2);                                               \
    void zyn_lapack_ps_##p##rot3(const int64_t* n, zyn_##p* x, const int64_t* incx, zyn_##p* y, const int64_t* incy,   \
                                 zyn_##p* z, const int64_t* incz, const zyn_##p* tau, const zyn_##p* w2,               \
                                 const zyn_##p* w3);                                                                   \
    /* (x, y) := (c x + s y, c y - conj(s) x), a rotation for each pair */                                             \
    void zyn_lapack_ps_##p##lartv(const int64_t* n, zyn_##p* x, const int64_t* incx, zyn_##p* y, const int64_t* incy,  \
                                  const zyn_##real* c, const zyn_##p* s, const int64_t* incc);
ZYN_ROTATIONS(s, s)
ZYN_ROTATIONS(d, d)
ZYN_ROTATIONS(c, s)
ZYN_ROTATIONS(z, d)

/* A := P A for a sequence P of m-1 rotations; A is m x n. Rotation k makes c[k] x + s[k] y and c[k] y - s[k] x of two
   rows x and y: rows k and k+1 (lv), the first one and k+1 (lt), or k and the last one (lb). The first rotation comes
   first (f) or last (b) */
#define ZYN_LASR(p, real, name)                                                                                       \
    void zyn_lapack_ps_##p##lasr_##name(const int64_t* m, const int64_t* n, const zyn_##real* c, const zyn_##real* s, \
                                        zyn_##p* a, const int64_t* lda);
#define ZYN_SEQUENCES(p, real) \
    ZYN_LASR(p, real, lvf)     \
    ZYN_LASR(p, real, lvb)     \
    ZYN_LASR(p, real, ltf)     \
    ZYN_LASR(p, real, ltb)     \
    ZYN_LASR(p, real, lbf)     \
    ZYN_LASR(p, real, lbb)
ZYN_SEQUENCES(s, s)
ZYN_SEQUENCES(d, d)
ZYN_SEQUENCES(c, s)
ZYN_SEQUENCES(z, d)

/* A = L L^H in the lower triangle, A = U^H U in the upper one; uplo is not read. info is written only when the matrix
   is not positive definite: the column where that shows */
#define ZYN_POTRF(p)                                                                                          \
    void zyn_lapack_ps_##p##potrf_l_small(const char* uplo, const int64_t* n, zyn_##p* a, const int64_t* lda, \
                                          int64_t* info);                                                     \
    void zyn_lapack_ps_##p##potrf_u_small(const char* uplo, const int64_t* n, zyn_##p* a, const int64_t* lda, \
                                          int64_t* info);
ZYN_POTRF(s)
ZYN_POTRF(d)
ZYN_POTRF(c)
ZYN_POTRF(z)

/* A = L D L^T or U D U^T for a symmetric A, with blocks of order 1 and 2 in D; uplo is not read. L begins with the
   first column, U with the last. ipiv: the row, from 1, that changed places with this one before its turn, also in A,
   but not in the columns of the factor that stood by then. Both rows of a block of order 2 have it with a minus, and
   the one that lies further from the beginning changed places. info: 0, or the first column of zeros that was met */
#define ZYN_SYTRF(p)                                                                                          \
    void zyn_lapack_ps_##p##sytrf_l_small(const char* uplo, const int64_t* n, zyn_##p* a, const int64_t* lda, \
                                          int64_t* ipiv, int64_t* info);                                      \
    void zyn_lapack_ps_##p##sytrf_u_small(const char* uplo, const int64_t* n, zyn_##p* a, const int64_t* lda, \
                                          int64_t* ipiv, int64_t* info);
ZYN_SYTRF(s)
ZYN_SYTRF(d)

/* A := alpha x x^T + A; A is symmetric and complex, its triangle's columns follow each other without gaps */
void zyn_lapack_ps_cspr(const char* uplo, const int64_t* n, const zyn_c* alpha, const zyn_c* x, const int64_t* incx,
                        zyn_c* ap);

/* Panels: of a symmetric or Hermitian matrix, which is passed whole, the first columns of the lower triangle or the
   last ones of the upper. Vectors have no gaps; the increments are not read. */
#define ZYN_PANELS(p, kind)                                                                                         \
    /* y := alpha P x + beta y, where P keeps of A only the k columns of the panel and the rows that mirror them */ \
    void zyn_lapack_ps_##kind##mv_nb(const char* uplo, const int64_t* n, const int64_t* k, const zyn_##p* alpha,    \
                                     const zyn_##p* a, const int64_t* lda, const zyn_##p* x, const int64_t* incx,   \
                                     const zyn_##p* beta, zyn_##p* y);                                              \
    /* A := alpha x y^H + conj(alpha) y x^H + A in k columns */                                                     \
    void zyn_lapack_ps_##kind##r2_nb(const char* uplo, const int64_t* n, const int64_t* k, const zyn_##p* alpha,    \
                                     const zyn_##p* x, const int64_t* incx, const zyn_##p* y, const int64_t* incy,  \
                                     zyn_##p* a, const int64_t* lda);                                               \
    /* C := C - A B^H - B A^H in m columns; A and B are n x k. trans, alpha and beta are not read */                \
    void zyn_lapack_ps_##kind##r2k_nb(const char* uplo, const char* trans, const int64_t* n, const int64_t* k,      \
                                      const int64_t* m, const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, \
                                      const zyn_##p* b, const int64_t* ldb, const zyn_##p* beta, zyn_##p* c,        \
                                      const int64_t* ldc);
ZYN_PANELS(s, ssy)
ZYN_PANELS(d, dsy)
ZYN_PANELS(c, che)
ZYN_PANELS(z, zhe)

#undef ZYN_TRIDIAGONAL
#undef ZYN_GTSV
#undef ZYN_LARFX
#undef ZYN_ROTATIONS
#undef ZYN_LASR
#undef ZYN_SEQUENCES
#undef ZYN_POTRF
#undef ZYN_SYTRF
#undef ZYN_PANELS

#ifdef __cplusplus
}
#endif

#endif
