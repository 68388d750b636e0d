/* Scaled copies, transpositions and sums of dense matrices. All arguments are passed by value.

       double a[] = {1, 2, 3, 4, 5, 6}, t[6];                     // two rows of three
       zyn_trans_zyn_domatcopy('R', 'T', 2, 3, 1, a, 3, t, 2);    // t = {1, 4, 2, 5, 3, 6}
       zyn_trans_zyn_dimatcopy('R', 'T', 2, 3, 10, a, 3, 2);      // a = {10, 40, 20, 50, 30, 60}

   ordering: 'R' row-major, 'C' column-major. op: 'N' as it is, 'T' transposed, 'R' conjugated, 'C' both. Letters may be
   lower-case. Leading dimensions and strides count elements. */
#ifndef ZYN_TRANS_H
#define ZYN_TRANS_H

#include "zyn/types.h"

#ifdef __cplusplus
extern "C" {
#endif

#define ZYN_DECLARE(p)                                                                                               \
    /* AB := alpha op(AB), in the same memory: leading dimension lda before, ldb after */                            \
    void zyn_trans_zyn_##p##imatcopy(char ordering, char op, int64_t rows, int64_t cols, zyn_##p alpha, zyn_##p* ab, \
                                     int64_t lda, int64_t ldb);                                                      \
    /* B := alpha op(A); A is rows x cols */                                                                         \
    void zyn_trans_zyn_##p##omatcopy(char ordering, char op, int64_t rows, int64_t cols, zyn_##p alpha,              \
                                     const zyn_##p* a, int64_t lda, zyn_##p* b, int64_t ldb);                        \
    /* The same with a stride between the elements of a row (row-major) or column */                                 \
    void zyn_trans_zyn_##p##omatcopy2(char ordering, char op, int64_t rows, int64_t cols, zyn_##p alpha,             \
                                      const zyn_##p* a, int64_t lda, int64_t stridea, zyn_##p* b, int64_t ldb,       \
                                      int64_t strideb);                                                              \
    /* C := alpha op(A) + beta op(B); C is rows x cols */                                                            \
    void zyn_trans_zyn_##p##omatadd(char ordering, char opa, char opb, int64_t rows, int64_t cols, zyn_##p alpha,    \
                                    const zyn_##p* a, int64_t lda, zyn_##p beta, const zyn_##p* b, int64_t ldb,      \
                                    zyn_##p* c, int64_t ldc);
ZYN_DECLARE(s)
ZYN_DECLARE(d)
ZYN_DECLARE(c)
ZYN_DECLARE(z)
#undef ZYN_DECLARE

#ifdef __cplusplus
}
#endif

#endif
