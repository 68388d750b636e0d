/* Sums and products of two sparse matrices, which give a sparse matrix.

   All three are compressed rows whose rows, columns and positions count from 1: row i has its entries at the positions
   ia[i-1]..ia[i]-1 of a and ja. Call once, with room for nzmax entries:

       int64_t request = 0;
       zyn_spblas_dmcsr_notr(&first, &last, &m, &n, &request, a, ja, ia, b, jb, ib, c, jc, ic, &nzmax, &info);

   or twice: request 1 counts, request 2 fills arrays of the right size. After the first call ic[i] is the number of
   entries in row i, and the caller makes positions of them: ic[0] = 1, then ic[i] += ic[i-1]. Only multcsr_tr gives
   positions itself.

   info is 0, or the row for which the room wasn't enough (one more in multcsr_tr), or -1: no memory, nothing is done.
   The routines whose names begin with zyn_spblas_lp64_ take 32-bit integers. */
#ifndef ZYN_SPBLAS_ARITHMETIC_H
#define ZYN_SPBLAS_ARITHMETIC_H

#include "zyn/spblas_names.h"

#ifdef __cplusplus
extern "C" {
#endif

/* clang-format off */

/* C = A B, where A has m rows and B has n columns. Requests 1 and 2 do the rows first..last. Rows come out sorted, and
   entries that cancel stay. */
#define ZYN_MCSR_NOTR_ARGUMENTS(p, Int)                                                                              \
    (const Int* first, const Int* last, const Int* m, const Int* n, const Int* request, const zyn_##p* a,            \
     const Int* ja, const Int* ia, const zyn_##p* b, const Int* jb, const Int* ib, zyn_##p* c, Int* jc, Int* ic,     \
     const Int* nzmax, Int* info)

/* C = A^T B, or A^H B where conj isn't 0, for A with m rows and n columns and B with k columns. Rows come out sorted,
   without zeros, so that request 1 may count more than request 2 fills. blk isn't used. */
#define ZYN_MULTCSR_TR_ARGUMENTS(p, Int)                                                                             \
    (const Int* conj, const Int* m, const Int* n, const Int* k, const Int* request, const Int* blk,                  \
     const zyn_##p* a, const Int* ja, const Int* ia, const zyn_##p* b, const Int* jb, const Int* ib, zyn_##p* c,     \
     Int* jc, Int* ic, const Int* nzmax, Int* info)

/* C = A + beta B for last - first + 1 rows, the first of which is that of the arrays passed. Rows have to be sorted:
   sort 1 does it for A, 2 for B and 3 for both, in place, but not with request 2. */
#define ZYN_MCSRADD_NOTR_ARGUMENTS(p, Int)                                                                           \
    (const Int* first, const Int* last, const Int* request, const Int* sort, zyn_##p* a, Int* ja, const Int* ia,     \
     const zyn_##p* beta, zyn_##p* b, Int* jb, const Int* ib, zyn_##p* c, Int* jc, Int* ic, const Int* nzmax,        \
     Int* info)

/* C = A + beta B^T, or A + beta B^H where conj isn't 0, for A with m rows and n columns. A is sorted blk rows at a
   time. */
#define ZYN_MCSRADD_TR_ARGUMENTS(p, Int)                                                                             \
    (const Int* conj, const Int* m, const Int* n, const Int* request, const Int* sort, zyn_##p* a, Int* ja,          \
     const Int* ia, const zyn_##p* beta, zyn_##p* b, Int* jb, const Int* ib, zyn_##p* c, Int* jc, Int* ic,           \
     const Int* nzmax, const Int* blk, Int* info)

/* Sorts the rows first..last by column. Entries in the same column keep their order. */
#define ZYN_SORTROW_ARGUMENTS(p, Int) (const Int* first, const Int* last, const Int* ia, Int* ja, zyn_##p* val)

/* clang-format on */

#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_MCSR_NOTR_ARGUMENTS)
ZYN_ALL_KINDS(mcsr_notr)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_MULTCSR_TR_ARGUMENTS)
ZYN_ALL_KINDS(multcsr_tr)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_MCSRADD_NOTR_ARGUMENTS)
ZYN_ALL_KINDS(mcsradd_notr)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_MCSRADD_TR_ARGUMENTS)
ZYN_ALL_KINDS(mcsradd_tr)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_SORTROW_ARGUMENTS)
ZYN_ALL_KINDS(sortrow)
#undef ZYN_KERNEL

#ifdef __cplusplus
}
#endif

#endif
