/* What surrounds the sparse kernels: partial results of several threads added up, single numbers of any kind, and the
   solve with an incomplete factorization.

   Kernels that write outside their rows, say those of symmetric matrices, need an output for each thread. With k of
   them, ld numbers apart and zero at first, this adds them to y:

       const double work[] = {1, 2, 3, 10, 20, 30};
       double y[] = {0, 0, 100};
       const int64_t first = 1, last = 3, k = 2, ld = 3;
       zyn_spblas_dsplit_par(&first, &last, &k, &ld, work, y);   // 11, 22, 133

   Everything goes by address. The routines whose names begin with zyn_spblas_lp64_ take 32-bit integers. */
#ifndef ZYN_SPBLAS_TOOLS_H
#define ZYN_SPBLAS_TOOLS_H

#include "zyn/spblas_names.h"

#ifdef __cplusplus
extern "C" {
#endif

/* clang-format off */

#define ZYN_SPARSE_TOOLS(p, Int, width)                                                                             \
    /* y += P_1 + ... + P_k for the rows first..last, counted from 1: ((y + (P_1 + P_2)) + (P_3 + P_4)) + P_5 */    \
    void zyn_spblas_##width##p##split_par(const Int* first, const Int* last, const Int* k, const Int* ld,           \
                                          const zyn_##p* work, zyn_##p* y);                                         \
                                                                                                                    \
    /* The same for n numbers: (y + P_1) + P_2 ..., where P_t begins at work[(t-1) ld2 + (k - t(t+1)/2) ld1]. */    \
    void zyn_spblas_##width##p##split_sym_par(const Int* n, const Int* ld1, const Int* k, const Int* ld2,           \
                                              const zyn_##p* work, zyn_##p* y);                                     \
                                                                                                                    \
    void zyn_spblas_##width##p##ones(zyn_##p* x);                           /* x := 1 */                            \
    void zyn_spblas_##width##p##neones(zyn_##p* x);                         /* x := 0 - x */                        \
    void zyn_spblas_##width##p##zerocheck(const zyn_##p* x, Int* nonzero);  /* nonzero := 1, or 0 for x = 0 */      \
    void zyn_spblas_##width##p##zeros(zyn_##p* x, const Int* n);            /* x_1..x_n := 0 */

/* clang-format on */

ZYN_ALL_TYPES(ZYN_SPARSE_TOOLS)

/* y := the solution of L D L^T y = x, and x := L^-1 x. Rows count from 0, and all integers have 32 bits but for stage.
   L has ones on its diagonal, which aren't stored, and its columns lie in ia, ja and val. D has d on its diagonal and
   blocks of order 2 at rows i and i + 1, with e[i] beside the diagonal, where the bits i and i + 1 of mask are set; the
   two columns of L lie in pairs then, at the place of the first one.
   Begin with stage 0: it becomes 2 when there are no such blocks, and later calls take less time. With 1 nothing is
   done. */
void zyn_spblas_zyn_ildlt_sv(const int32_t* n, const double* val, const int32_t* ia, const int32_t* ja, const double* d,
                             const double* e, const void* unused, const uint32_t* mask, double* x, double* y,
                             int64_t* stage);
void zyn_spblas_lp64_zyn_ildlt_sv(const int32_t* n, const double* val, const int32_t* ia, const int32_t* ja,
                                  const double* d, const double* e, const void* unused, const uint32_t* mask, double* x,
                                  double* y, int32_t* stage);

#ifdef __cplusplus
}
#endif

#endif
