/* Sums and products of two sparse matrices, which give a sparse matrix.

   All three are compressed rows whose rows, columns and positions count from 1: row i has its entries at the positions
   ia[i-1]..ia[i]-1 of a and ja. The square of a matrix, with room for nzmax entries:

       const double a[] = {2, 1, 3};                          //  2 1
       const int64_t ja[] = {1, 2, 2}, ia[] = {1, 3, 4};      //  . 3
       const int64_t n = 2, nzmax = 3, request = 0;
       double c[3];                                           //  4 5
       int64_t jc[3], ic[3], info;                            //  . 9
       zyn_spblas_dmcsr_notr(0, 0, &n, &n, &request, a, ja, ia, a, ja, ia, c, jc, ic, &nzmax, &info);

   Or call twice: request 1 counts, without c, jc and nzmax, and request 2 fills arrays of the right size. After the
   first call ic[i] is the number of entries in row i, and the caller makes positions of them: ic[0] = 1, then ic[i] +=
   ic[i-1]. Only multcsr_tr gives positions itself.

   info is 0, or the row for which the room wasn't enough (one more in multcsr_tr), or -1: no memory, nothing is done.
   The routines whose names begin with zyn_spblas_lp64_ take 32-bit integers; the room ends where positions outgrow
   them. */
#ifndef ZYN_SPBLAS_ARITHMETIC_H
#define ZYN_SPBLAS_ARITHMETIC_H

#include "zyn/spblas_names.h"

#ifdef __cplusplus
extern "C" {
#endif

/* clang-format off */

#define ZYN_SPARSE_RESULT(p, Int) zyn_##p *c, Int *jc, Int *ic, const Int *nzmax, Int *info

#define ZYN_SPARSE_ARITHMETIC(p, Int, width)                                                                        \
    /* C = A B, where A has m rows and B has n columns. Requests 1 and 2 do the rows first..last, and don't use m.  \
       Rows come out sorted, and entries that cancel stay. */                                                       \
    void zyn_spblas_##width##p##mcsr_notr(const Int* first, const Int* last, const Int* m, const Int* n,            \
                                          const Int* request, const zyn_##p* a, const Int* ja, const Int* ia,       \
                                          const zyn_##p* b, const Int* jb, const Int* ib,                           \
                                          ZYN_SPARSE_RESULT(p, Int));                                               \
                                                                                                                    \
    /* C = A^T B, or A^H B where conj isn't 0, for A with m rows and n columns and B with k columns. Rows come out  \
       sorted, without zeros, so that request 1 may count more than request 2 fills. blk isn't used. */             \
    void zyn_spblas_##width##p##multcsr_tr(const Int* conj, const Int* m, const Int* n, const Int* k,               \
                                           const Int* request, const Int* blk, const zyn_##p* a, const Int* ja,     \
                                           const Int* ia, const zyn_##p* b, const Int* jb, const Int* ib,           \
                                           ZYN_SPARSE_RESULT(p, Int));                                              \
                                                                                                                    \
    /* C = A + beta B for last - first + 1 rows, the first of which is that of the arrays passed. Rows have to be   \
       sorted: sort 1 does it for A, 2 for B and 3 for both, in place, but not with request 2. */                   \
    void zyn_spblas_##width##p##mcsradd_notr(const Int* first, const Int* last, const Int* request,                 \
                                             const Int* sort, zyn_##p* a, Int* ja, const Int* ia,                   \
                                             const zyn_##p* beta, zyn_##p* b, Int* jb, const Int* ib,               \
                                             ZYN_SPARSE_RESULT(p, Int));                                            \
                                                                                                                    \
    /* C = A + beta B^T, or A + beta B^H where conj isn't 0, for A with m rows and n columns. sort does the same; A \
       is sorted blk rows at a time. */                                                                             \
    void zyn_spblas_##width##p##mcsradd_tr(const Int* conj, const Int* m, const Int* n, const Int* request,         \
                                           const Int* sort, zyn_##p* a, Int* ja, const Int* ia,                     \
                                           const zyn_##p* beta, zyn_##p* b, Int* jb, const Int* ib, zyn_##p* c,     \
                                           Int* jc, Int* ic, const Int* nzmax, const Int* blk, Int* info);          \
                                                                                                                    \
    /* Sorts the rows first..last by column. Entries in the same column keep their order. */                        \
    void zyn_spblas_##width##p##sortrow(const Int* first, const Int* last, const Int* ia, Int* ja, zyn_##p* val);
ZYN_ALL_TYPES(ZYN_SPARSE_ARITHMETIC)

/* clang-format on */

#ifdef __cplusplus
}
#endif

#endif
