/* Conversions between compressed rows and other storages of a sparse matrix, both ways, in double precision.

   job[0] is 0 from compressed rows to the other storage and 1 back, job[1] the base of the compressed rows and job[2]
   that of the other storage: 0 or 1, what rows, columns and positions count from. The rest of the job, where a routine
   reads it, is told beside the routine. Coordinates of a matrix with two rows:

       double acsr[] = {5, 6, 7}, acoo[3];            //  5 6
       int64_t ja[] = {1, 2, 2}, ia[] = {1, 3, 4};    //  . 7
       int64_t rowind[3], colind[3], nnz, info;
       const int64_t m = 2, job[6] = {0, 1, 0, 0, 3, 3};
       zyn_spblas_zyn_dcsrcoo(job, &m, acsr, ja, ia, &nnz, acoo, rowind, colind, &info);

   makes rowind = {0, 0, 1} and colind = {0, 1, 1}. Of the two storages the one that is read stays as it is.

   ia has m + 1 entries. What is read has to begin at position 0, with ia[0] equal to its base. Entries outside the
   matrix are left out, and info is then -2; it is -1 without memory or when positions outgrow 32 bits, and 0 when all
   went well.
   The routines whose names begin with zyn_spblas_lp64_ take 32-bit integers. dcsrcsc and dcsrdia have no info: where
   positions may outgrow 32 bits, take their twins with 64-bit integers. */
#ifndef ZYN_SPBLAS_CONVERT_H
#define ZYN_SPBLAS_CONVERT_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

/* clang-format off */

#define ZYN_SPARSE_CONVERSIONS(Int, width)                                                                          \
    /* Coordinates: entry k is acoo[k] in row rowind[k] and column colind[k]. job[4] is the room for entries, and   \
       info 1 when it isn't enough. job[5] from compressed rows: 1 writes rowind, 2 colind too, 3 acoo too,         \
       anything else is info 2. Back: 0 writes all, 1 only ia, 2 only ja and acsr, in the given order; other values \
       write all. Only 0 looks at the room then. */                                                                 \
    void zyn_spblas_##width##zyn_dcsrcoo(const Int* job, const Int* m, double* acsr, Int* ja, Int* ia, Int* nnz,    \
                                         double* acoo, Int* rowind, Int* colind, Int* info);                        \
                                                                                                                    \
    /* Compressed columns of a square matrix: the compressed rows of its transpose. The result is sorted. With      \
       job[5] 0 values are left alone. */                                                                           \
    void zyn_spblas_##width##zyn_dcsrcsc(const Int* job, const Int* m, double* acsr, Int* ja, Int* ia,              \
                                         double* acsc, Int* ja1, Int* ia1);                                         \
                                                                                                                    \
    /* A dense matrix with m rows and n columns. Here job[0] is 0 from dense to compressed rows, job[1] 0 when it   \
       lies row by row, lda apart, and job[2] the base of the compressed rows. job[3] is the part taken: 0 the      \
       lower triangle, 1 the upper one, 2 all. job[4] is the room for entries; job[5] 0 writes only ia. info is the \
       row where the room ended, or back the row, from 1, with a column outside the matrix. */                      \
    void zyn_spblas_##width##zyn_ddnscsr(const Int* job, const Int* m, const Int* n, double* adns, const Int* lda,  \
                                         double* acsr, Int* ja, Int* ia, Int* info);                                \
                                                                                                                    \
    /* Square blocks of order lb, ldabsr numbers apart, of a matrix with m rows (back: m rows of blocks), as        \
       zyn/spblas_bsr.h describes them; iab holds the positions where rows of blocks begin. job[5] 0 leaves the     \
       values alone, and -1 only counts the blocks, into iab[0]: jab then needs room for one row of them. info is 1 \
       for a bad lb and 2 for a bad ldabsr. A row's blocks come in the order they are met: sort them for solves. */ \
    void zyn_spblas_##width##zyn_dcsrbsr(const Int* job, const Int* m, const Int* lb, const Int* ldabsr,            \
                                         double* acsr, Int* ja, Int* ia, double* absr, Int* jab, Int* iab,          \
                                         Int* info);                                                                \
                                                                                                                    \
    /* Diagonals, as zyn/spblas_dia.h describes them. With job[5] 0 and 1 the caller lists the ndiag diagonals; 1   \
       puts the entries on no diagonal into acsr_rem, ja_rem and ia_rem, with job[2] as their base. 10 stores all   \
       diagonals that have entries, up to 2m - 1, the fullest first, and sets ndiag; solves need them sorted by     \
       distance. Back, 0 leaves zeros out. */                                                                       \
    void zyn_spblas_##width##zyn_dcsrdia(const Int* job, const Int* m, double* acsr, Int* ja, Int* ia,              \
                                         double* adia, const Int* lval, Int* idiag, Int* ndiag, double* acsr_rem,   \
                                         Int* ja_rem, Int* ia_rem);                                                 \
                                                                                                                    \
    /* The skyline of one triangle, as zyn/spblas_skyline.h describes it: of the lower one when job[3] is 0. job[4] \
       is the room for values, and info 1 when it isn't enough. job[5] other than 0 writes only pntr, and no        \
       info but -1; the way back writes none. */                                                                    \
    void zyn_spblas_##width##zyn_dcsrsky(const Int* job, const Int* m, double* acsr, Int* ja, Int* ia,              \
                                         double* asky, Int* pntr, Int* info);
ZYN_SPARSE_CONVERSIONS(int64_t, )
ZYN_SPARSE_CONVERSIONS(int32_t, lp64_)

/* clang-format on */

#ifdef __cplusplus
}
#endif

#endif
