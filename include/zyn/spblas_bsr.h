/* Sparse matrices of square blocks (BSR): products, triangular sweeps and division by the diagonal.

   Each block has lb rows and columns: block p begins at val[p * lb * lb] and lies in the column of blocks indx[p].
   Those of block row i are pntrb[i] - pntrb[0] up to pntre[i] - pntrb[0] - 1. With base 1 columns of blocks count from
   1, and a block lies column by column; with base 0 (cspblas) they count from 0, and it lies row by row. y := A x with
   base 1:

       const double val[] = {1, 3, 2, 4, 5, 7, 6, 8};   //  1 2 . .
       const int64_t indx[] = {1, 2};                   //  3 4 . .
       const int64_t pntrb[] = {1, 2, 3}, lb = 2;       //  . . 5 6
       const double x[] = {1, 1, 1, 1};                 //  . . 7 8
       const int64_t first = 1, last = 2;
       double y[4];   // becomes 3, 7, 11, 15
       zyn_spblas_dbsr1ng__f__gemvout_par(&first, &last, 0, &lb, 0, val, indx, pntrb, pntrb + 1, x, y);

   BSC is the same by columns of blocks: indx holds block rows, and a block lies the other way round than in BSR of its
   base. A triangle of the matrix cuts through the diagonal blocks.

   Everything goes by address and nothing is checked. Arguments that a routine doesn't use may be null, as may all
   arrays of an empty matrix. Integers have 64 bits; the twins named zyn_spblas_lp64_ have 32-bit ones. Complex matrices
   are transposed without conjugation. For blocks of 3 and more rows the last bits may depend on the alignment of the
   vectors. */
#ifndef ZYN_SPBLAS_BSR_H
#define ZYN_SPBLAS_BSR_H

#include "zyn/spblas_names.h"

#ifdef __cplusplus
extern "C" {
#endif

/* clang-format off */

#define ZYN_BSR_ARRAYS(p, Int) const zyn_##p *val, const Int *indx, const Int *pntrb, const Int *pntre

/* For the block rows first..last, counted from 1 with either base. zyn/spblas_names.h tells how to read these names. */
#define ZYN_BSR_RANGE(p, Int) \
    const Int *first, const Int *last, const void *unused, const Int *lb, const zyn_##p *alpha, \
    ZYN_BSR_ARRAYS(p, Int), const zyn_##p *x, zyn_##p *y
#define ZYN_BSR_RANGES(p, Int, width)                                                                               \
    /* y := A x for the rows of the range; x and y are whole vectors, and alpha isn't used. Each row ends where the \
       next one begins: pntrb has an entry behind the last row, and pntre is pntrb + 1. */                          \
    void zyn_spblas_##width##p##bsr1ng__f__gemvout_par(ZYN_BSR_RANGE(p, Int));                                      \
                                                                                                                    \
    /* y += alpha A x for the blocks in the range's rows and their mirror images. A is symmetric, and its lower (l) \
       or upper (u) triangle counts. x and y begin at block row first; other rows lie before and behind. */         \
    void zyn_spblas_##width##p##bsr0nslnf__mvout_par(ZYN_BSR_RANGE(p, Int));                                        \
    void zyn_spblas_##width##p##bsr0nsunf__mvout_par(ZYN_BSR_RANGE(p, Int));                                        \
    void zyn_spblas_##width##p##bsr1nslnf__mvout_par(ZYN_BSR_RANGE(p, Int));                                        \
    void zyn_spblas_##width##p##bsr1nsunf__mvout_par(ZYN_BSR_RANGE(p, Int));
ZYN_ALL_TYPES(ZYN_BSR_RANGES)

/* C += alpha op(A) B for all mb block rows, where A is general (gen), diagonal (diag), skew-symmetric (skew), symmetric
   (sym) or triangular (tr).

   op     1: A; else its transpose
   uplo   1: the lower triangle of A counts; else the upper one
   diag   1: the diagonal as stored; else ones in place of the diagonal blocks, with tr only of stored ones.
          In sym: 0 leaves the diagonal blocks out

   B and C have n columns, which lie row by row with base 0 (cspblas) and column by column with base 1, ldb and ldc
   apart. For n = 1 they are vectors, and neither ldb nor ldc is used. With base 1 all but sym take one vector, and
   don't use n either. */
#define ZYN_BSR_VECTORS(p, Int) \
    const Int *mb, const Int *n, const Int *lb, const zyn_##p *alpha, ZYN_BSR_ARRAYS(p, Int), const zyn_##p *b, \
    const Int *ldb, zyn_##p *c
#define ZYN_BSR_COLUMNS(p, Int) ZYN_BSR_VECTORS(p, Int), const Int *ldc
#define ZYN_BSR_PRODUCTS(p, Int, width)                                                                             \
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
                                                  ZYN_BSR_COLUMNS(p, Int));
ZYN_ALL_TYPES(ZYN_BSR_PRODUCTS)

/* x lies like B and C above. */
#define ZYN_BSR_SWEEP(p, Int) \
    const Int *lower, const Int *nonunit, const Int *mb, const Int *n, const Int *lb, ZYN_BSR_ARRAYS(p, Int), \
    zyn_##p *x, const Int *ldx
#define ZYN_BSR_SWEEPS(p, Int, width)                                                                               \
    /* x := the solution y of T y = x for n columns, where T is the lower triangle of A, or with lower 0 the upper  \
       one. nonunit 0 takes ones for the diagonal blocks. Blocks of a row (BSC: column) lie in ascending order. A   \
       missing diagonal block counts as zeros, but BSC skips an empty column of a lower triangle. */                \
    void zyn_spblas_##width##p##bsr_gauss(ZYN_BSR_SWEEP(p, Int));                                                   \
    void zyn_spblas_##width##p##bsr_cspblas_gauss(ZYN_BSR_SWEEP(p, Int));                                           \
    void zyn_spblas_##width##p##bsc_gauss(ZYN_BSR_SWEEP(p, Int));                                                   \
    void zyn_spblas_##width##p##bsc_cspblas_gauss(ZYN_BSR_SWEEP(p, Int));                                           \
                                                                                                                    \
    /* Divides each row of x by the diagonal entry of A. With base 1, x is one vector for every n but 0. */         \
    void zyn_spblas_##width##p##bsr_invdiag(const Int* mb, const Int* n, const Int* lb, ZYN_BSR_ARRAYS(p, Int),     \
                                            zyn_##p* x);                                                            \
    void zyn_spblas_##width##p##bsr_cspblas_invdiag(const Int* mb, const Int* n, const Int* lb,                     \
                                                    ZYN_BSR_ARRAYS(p, Int), zyn_##p* x, const Int* ldx);
ZYN_ALL_TYPES(ZYN_BSR_SWEEPS)

/* clang-format on */

#ifdef __cplusplus
}
#endif

#endif
