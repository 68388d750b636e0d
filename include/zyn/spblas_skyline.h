/* Sparse matrices in skyline storage: products and triangular systems.

   val holds the profiles of one triangle one after the other: the rows of the lower triangle T, each from its first
   entry to the diagonal, zeros between them included. pntr tells where each begins and where the last one ends, counted
   from any base. T y = x is solved in place like this:

       const double val[] = {1, 3, 4, 0, 6};   //  1 . .
       const int64_t pntr[] = {0, 1, 2, 5};    //  . 3 .
       double x[] = {1, 6, 10};                //  4 0 6
       const int64_t m = 3, form = 0, op = 0, nonunit = 1;
       zyn_spblas_dskysvk(&form, NULL, &op, &nonunit, &m, val, pntr, x);   // 1, 2, 1

   Read as columns, the profiles are the upper triangle T^T. The flags are 0 or not. form and op together choose between
   T and T^T: T when both are 0 or neither is. nonunit 0 means a diagonal of ones, and the stored one isn't read.
   Nothing is conjugated. The routines whose names begin with zyn_spblas_lp64_ take 32-bit integers. */
#ifndef ZYN_SPBLAS_SKYLINE_H
#define ZYN_SPBLAS_SKYLINE_H

#include "zyn/spblas_names.h"

#ifdef __cplusplus
extern "C" {
#endif

/* clang-format off */

#define ZYN_SKYLINE_PRODUCT(p, Int)                                                                                 \
    const zyn_##p *alpha, const zyn_##p *val, const Int *pntr, const zyn_##p *b, const Int *ldb, zyn_##p *c,        \
    const Int *ldc

#define ZYN_SKYLINE_ROUTINES(p, Int, width)                                                                         \
    /* C += alpha A B for the n columns of B and C, where A is T or T^T (gk), the symmetric matrix with that triangle \
       (sk), or the skew-symmetric one or its transpose (kk). B and C lie column by column. Of a diagonal of ones   \
       the products leave the whole term out: add alpha B yourself. */                                              \
    void zyn_spblas_##width##p##skymmgk(const Int* form, const void* unused, const Int* m, const Int* n,            \
                                        const Int* op, const Int* nonunit, ZYN_SKYLINE_PRODUCT(p, Int));            \
    void zyn_spblas_##width##p##skymmsk(const void* unused, const Int* m, const Int* n, const Int* nonunit,         \
                                        ZYN_SKYLINE_PRODUCT(p, Int));                                               \
    void zyn_spblas_##width##p##skymmkk(const Int* form, const void* unused, const Int* m, const Int* n,            \
                                        const Int* op, ZYN_SKYLINE_PRODUCT(p, Int));                                \
                                                                                                                    \
    /* x := the solution y of T y = x, or of T^T y = x */                                                           \
    void zyn_spblas_##width##p##skysvk(const Int* form, const void* unused, const Int* op, const Int* nonunit,      \
                                       const Int* m, const zyn_##p* val, const Int* pntr, zyn_##p* x);

/* clang-format on */

ZYN_ALL_TYPES(ZYN_SKYLINE_ROUTINES)

#ifdef __cplusplus
}
#endif

#endif
