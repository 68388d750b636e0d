/* Conversions between compressed rows and other storages of a sparse matrix, both ways, in double precision.

   job[0] is 0 from compressed rows to the other storage and 1 back, job[1] the base of the compressed rows and job[2]
   that of the other storage: 0 or 1, what rows, columns and positions count from. The rest of the job, where a routine
   reads it, is told beside the routine. Coordinates of a matrix with m rows:

       int64_t job[6] = {0, 1, 0, 0, room, 3};
       zyn_spblas_zyn_dcsrcoo(job, &m, acsr, ja, ia, &nnz, acoo, rowind, colind, &info);

   ia has m + 1 entries. What is read has to begin at position 0, with ia[0] equal to its base. Entries outside the
   matrix are left out, and info is then -2; it is -1 without memory, and 0 when all went well.
   The routines whose names begin with zyn_spblas_lp64_ take 32-bit integers. */
#ifndef ZYN_SPBLAS_CONVERT_H
#define ZYN_SPBLAS_CONVERT_H

#include "zyn/spblas_names.h"

#ifdef __cplusplus
extern "C" {
#endif

/* clang-format off */

/* Coordinates: entry k is acoo[k] in row rowind[k] and column colind[k]. job[4] is the room for entries, and info 1 when
   it isn't enough. job[5] from compressed rows: 1 writes rowind, 2 colind too, 3 acoo too, anything else is info 2.
   Back: 0 writes all, 1 only ia, 2 only ja and acsr, in the given order; other values do without the room. */
#define ZYN_DCSRCOO_ARGUMENTS(p, Int)                                                                               \
    (const Int* job, const Int* m, double* acsr, Int* ja, Int* ia, Int* nnz, double* acoo, Int* rowind, Int* colind, \
     Int* info)

/* Compressed columns of a square matrix: the compressed rows of its transpose. The result is sorted. With job[5] 0
   values are left alone. */
#define ZYN_DCSRCSC_ARGUMENTS(p, Int) \
    (const Int* job, const Int* m, double* acsr, Int* ja, Int* ia, double* acsc, Int* ja1, Int* ia1)

/* A dense matrix. Here job[0] is 0 from dense to compressed rows, job[1] 0 when it lies row by row, and job[2] the base
   of the compressed rows. job[3] is the part taken: 0 the lower triangle, 1 the upper one, 2 all. job[4] is the room for
   entries; job[5] 0 writes only ia. info is the row where the room ended, or back the row, from 1, with a column outside
   the matrix. */
#define ZYN_DDNSCSR_ARGUMENTS(p, Int)                                                                              \
    (const Int* job, const Int* m, const Int* n, double* adns, const Int* lda, double* acsr, Int* ja, Int* ia,     \
     Int* info)

/* Square blocks of order lb, ldabsr numbers apart, of a matrix with m rows (back: m rows of blocks). With base 0 a block
   lies row by row, otherwise column by column. job[5] 0 leaves the values alone, and -1 only counts the blocks, into
   iab[0]. info is 1 for a bad lb and 2 for a bad ldabsr. */
#define ZYN_DCSRBSR_ARGUMENTS(p, Int)                                                                              \
    (const Int* job, const Int* m, const Int* lb, const Int* ldabsr, double* acsr, Int* ja, Int* ia, double* absr, \
     Int* jab, Int* iab, Int* info)

/* Diagonals, as zyn/spblas_dia.h describes them. job[5] 10 and 11 let the routine choose the diagonals, the fullest
   first; with 0 and 1 they are the caller's. 1 and 11 put the entries on no diagonal into acsr_rem, ja_rem and ia_rem,
   with job[2] as their base. Back, 0 leaves zeros out. */
#define ZYN_DCSRDIA_ARGUMENTS(p, Int)                                                                                \
    (const Int* job, const Int* m, double* acsr, Int* ja, Int* ia, double* adia, const Int* lval, Int* idiag,        \
     Int* ndiag, double* acsr_rem, Int* ja_rem, Int* ia_rem)

/* The skyline of one triangle, as zyn/spblas_skyline.h describes it: of the lower one when job[3] is 0. job[4] is the
   room for values, and info 1 when it isn't enough. job[5] other than 0 writes only pntr, and no info. */
#define ZYN_DCSRSKY_ARGUMENTS(p, Int) \
    (const Int* job, const Int* m, double* acsr, Int* ja, Int* ia, double* asky, Int* pntr, Int* info)

/* clang-format on */

ZYN_DECLARE_KERNEL(zyn_, dcsrcoo, ZYN_DCSRCOO_ARGUMENTS)
ZYN_DECLARE_KERNEL(zyn_, dcsrcsc, ZYN_DCSRCSC_ARGUMENTS)
ZYN_DECLARE_KERNEL(zyn_, ddnscsr, ZYN_DDNSCSR_ARGUMENTS)
ZYN_DECLARE_KERNEL(zyn_, dcsrbsr, ZYN_DCSRBSR_ARGUMENTS)
ZYN_DECLARE_KERNEL(zyn_, dcsrdia, ZYN_DCSRDIA_ARGUMENTS)
ZYN_DECLARE_KERNEL(zyn_, dcsrsky, ZYN_DCSRSKY_ARGUMENTS)

#ifdef __cplusplus
}
#endif

#endif
