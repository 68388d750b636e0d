/* Sparse matrices in skyline storage: products and triangular systems.

   val holds the profiles of one triangle one after the other: the rows of the lower triangle T, each from its first
   entry to the diagonal, zeros between them included. pntr has m + 1 positions, counted from any base:

       1 . .
       . 3 .          val = {1, 3, 4, 0, 6}, pntr = {0, 1, 2, 5}
       4 0 6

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

/* C += alpha A B for the n columns of B and C, where A is triangular (gk), symmetric (sk) or skew-symmetric (kk). Of a
   diagonal of ones the products leave the whole term out: add alpha B yourself. */
#define ZYN_SKYLINE_DENSE(p, Int)                                                                                  \
    const zyn_##p *alpha, const zyn_##p *val, const Int *pntr, const zyn_##p *b, const Int *ldb, zyn_##p *c,       \
    const Int *ldc
#define ZYN_SKYMMGK_ARGUMENTS(p, Int)                                                                              \
    (const Int* form, const void* unused, const Int* m, const Int* n, const Int* op, const Int* nonunit,           \
     ZYN_SKYLINE_DENSE(p, Int))
#define ZYN_SKYMMKK_ARGUMENTS(p, Int) \
    (const Int* form, const void* unused, const Int* m, const Int* n, const Int* op, ZYN_SKYLINE_DENSE(p, Int))
#define ZYN_SKYMMSK_ARGUMENTS(p, Int) \
    (const void* unused, const Int* m, const Int* n, const Int* nonunit, ZYN_SKYLINE_DENSE(p, Int))

/* x := the solution y of T y = x, or of T^T y = x */
#define ZYN_SKYSVK_ARGUMENTS(p, Int)                                                                               \
    (const Int* form, const void* unused, const Int* op, const Int* nonunit, const Int* m, const zyn_##p* val,     \
     const Int* pntr, zyn_##p* x)

/* clang-format on */

#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_SKYMMGK_ARGUMENTS)
ZYN_ALL_KINDS(skymmgk)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_SKYMMKK_ARGUMENTS)
ZYN_ALL_KINDS(skymmkk)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_SKYMMSK_ARGUMENTS)
ZYN_ALL_KINDS(skymmsk)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_SKYSVK_ARGUMENTS)
ZYN_ALL_KINDS(skysvk)
#undef ZYN_KERNEL

#ifdef __cplusplus
}
#endif

#endif
