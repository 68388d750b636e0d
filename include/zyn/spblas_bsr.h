/* Sparse matrices of square blocks (BSR): products, triangular sweeps and division by the diagonal.

   Block row i has the blocks pntrb[i] - pntrb[0] up to pntre[i] - pntrb[0] - 1. Each has lb rows and columns, so block p
   begins at val[p * lb * lb], and indx[p] is its block column. With base 1 block columns count from 1 and a block lies
   column by column; with base 0 (cspblas) they count from 0 and it lies row by row. With base 1 and lb 2,

       1 2 . .
       3 4 . .
       . . 5 6
       . . 7 8

   is multiplied like this, y := A x:

       const double val[] = {1, 3, 2, 4, 5, 7, 6, 8}, x[] = {1, 1, 1, 1};
       const int64_t indx[] = {1, 2}, pntrb[] = {1, 2, 3}, first = 1, last = 2, lb = 2;
       double y[4];
       zyn_spblas_dbsr1ng__f__gemvout_par(&first, &last, 0, &lb, 0, val, indx, pntrb, pntrb + 1, x, y);

   BSC is the same by block columns: indx holds block rows, and a block lies the other way round than in BSR of its base.

   Everything goes by address and nothing is checked. Arguments that a kernel doesn't use may be null, as may all arrays
   of an empty matrix. Integers have 64 bits; the twins named zyn_spblas_lp64_ have 32-bit ones. Complex matrices are
   transposed without conjugation. For blocks of 3 and more rows the last bits may depend on the alignment of the
   vectors. */
#ifndef ZYN_SPBLAS_BSR_H
#define ZYN_SPBLAS_BSR_H

#include "zyn/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* clang-format off */

#define ZYN_BSR_ARRAYS(p, Int) const zyn_##p *val, const Int *indx, const Int *pntrb, const Int *pntre

/* Block rows first..last, counted from 1 with either base. */
#define ZYN_BSR_MV(p, Int) \
    (const Int* first, const Int* last, const void* unused, const Int* lb, const zyn_##p* alpha, \
     ZYN_BSR_ARRAYS(p, Int), const zyn_##p* x, zyn_##p* y)

/* All block rows, one vector; or n columns, which lie column by column with base 1 and row by row with base 0. */
#define ZYN_BSR_VECTORS(p, Int) \
    const Int *mb, const Int *n, const Int *lb, const zyn_##p *alpha, ZYN_BSR_ARRAYS(p, Int), const zyn_##p *b, \
    const Int *ldb, zyn_##p *c
#define ZYN_BSR_COLUMNS(p, Int) ZYN_BSR_VECTORS(p, Int), const Int *ldc

#define ZYN_BSR_SWEEP(p, Int) \
    (const Int* lower, const Int* nonunit, const Int* mb, const Int* n, const Int* lb, ZYN_BSR_ARRAYS(p, Int), \
     zyn_##p* x, const Int* ldx)

#define ZYN_BSR_KERNELS(p, Int, width)                                                                              \
    /* y := A x for the rows of the range; x and y are whole vectors, and alpha isn't used. Rows must follow each   \
       other without gaps: pntre is pntrb + 1. */                                                                   \
    void zyn_spblas_##width##p##bsr1ng__f__gemvout_par ZYN_BSR_MV(p, Int);                                          \
                                                                                                                    \
    /* y += alpha A x for the blocks in the range's rows and their mirror images. A is symmetric, and its lower (l) \
       or upper (u) triangle counts. x and y begin at block row first; other rows lie before and behind. */         \
    void zyn_spblas_##width##p##bsr0nslnf__mvout_par ZYN_BSR_MV(p, Int);                                            \
    void zyn_spblas_##width##p##bsr0nsunf__mvout_par ZYN_BSR_MV(p, Int);                                            \
    void zyn_spblas_##width##p##bsr1nslnf__mvout_par ZYN_BSR_MV(p, Int);                                            \
    void zyn_spblas_##width##p##bsr1nsunf__mvout_par ZYN_BSR_MV(p, Int);                                            \
                                                                                                                    \
    /* C += alpha op(A) B. op 1: A, else its transpose. uplo 1: the lower triangle counts, else the upper one.      \
       diag 1: the diagonal as stored, else ones; with tr only where a diagonal block is stored. In sym, diag 0     \
       leaves the diagonal blocks out. Base 1 has one vector, but for sym, and doesn't use n and ldb then. */       \
    void zyn_spblas_##width##p##bsrmmgen(const Int* op, ZYN_BSR_VECTORS(p, Int));                                   \
    void zyn_spblas_##width##p##bsrmmdiag(const Int* diag, ZYN_BSR_VECTORS(p, Int));                                \
    void zyn_spblas_##width##p##bsrmmskew(const Int* uplo, ZYN_BSR_VECTORS(p, Int));                                \
    void zyn_spblas_##width##p##bsrmmsym(const Int* uplo, const Int* diag, ZYN_BSR_COLUMNS(p, Int));                \
    void zyn_spblas_##width##p##bsrmmtr(const Int* op, const Int* uplo, const Int* diag, ZYN_BSR_VECTORS(p, Int));  \
    void zyn_spblas_##width##cspblas_##p##bsrmmgen(const Int* op, ZYN_BSR_COLUMNS(p, Int));                         \
    void zyn_spblas_##width##cspblas_##p##bsrmmdiag(const Int* diag, ZYN_BSR_COLUMNS(p, Int));                      \
    void zyn_spblas_##width##cspblas_##p##bsrmmskew(const Int* uplo, ZYN_BSR_COLUMNS(p, Int));                      \
    void zyn_spblas_##width##cspblas_##p##bsrmmsym(const Int* uplo, const Int* diag, ZYN_BSR_COLUMNS(p, Int));      \
    void zyn_spblas_##width##cspblas_##p##bsrmmtr(const Int* op, const Int* uplo, const Int* diag,                  \
                                                  ZYN_BSR_COLUMNS(p, Int));                                         \
                                                                                                                    \
    /* Solves T x = x in place for n columns, where T is the lower triangle of A, or with lower 0 the upper one.    \
       nonunit 0 takes ones for the diagonal blocks. Blocks of a row (BSC: column) lie in ascending order. A        \
       missing diagonal block counts as zeros, but BSC skips an empty column of a lower triangle. */                \
    void zyn_spblas_##width##p##bsr_gauss ZYN_BSR_SWEEP(p, Int);                                                    \
    void zyn_spblas_##width##p##bsr_cspblas_gauss ZYN_BSR_SWEEP(p, Int);                                            \
    void zyn_spblas_##width##p##bsc_gauss ZYN_BSR_SWEEP(p, Int);                                                    \
    void zyn_spblas_##width##p##bsc_cspblas_gauss ZYN_BSR_SWEEP(p, Int);                                            \
                                                                                                                    \
    /* Divides each row of x by the diagonal entry of A. With base 1, x is one vector for every n but 0. */         \
    void zyn_spblas_##width##p##bsr_invdiag(const Int* mb, const Int* n, const Int* lb, ZYN_BSR_ARRAYS(p, Int),     \
                                            zyn_##p* x);                                                            \
    void zyn_spblas_##width##p##bsr_cspblas_invdiag(const Int* mb, const Int* n, const Int* lb,                     \
                                                    ZYN_BSR_ARRAYS(p, Int), zyn_##p* x, const Int* ldx);

/* clang-format on */

ZYN_BSR_KERNELS(s, int64_t, )
ZYN_BSR_KERNELS(d, int64_t, )
ZYN_BSR_KERNELS(c, int64_t, )
ZYN_BSR_KERNELS(z, int64_t, )
ZYN_BSR_KERNELS(s, int32_t, lp64_)
ZYN_BSR_KERNELS(d, int32_t, lp64_)
ZYN_BSR_KERNELS(c, int32_t, lp64_)
ZYN_BSR_KERNELS(z, int32_t, lp64_)

#ifdef __cplusplus
}
#endif

#endif
