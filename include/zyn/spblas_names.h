/* The sparse kernels' names, which spell what they compute.

   zyn_spblas_dcsr1nslnf__mvout_par:

     d          the numbers: s, d, c, z
     csr        the storage of the sparse matrix A
     1          its columns count from 1, and dense matrices lie column by column; or
     0          its columns count from 0, and dense matrices lie row by row
     n          A; or t its transpose, c its conjugate transpose, s its conjugate
     s          symmetric; or g general, t triangular, d diagonal, h Hermitian, a skew-symmetric
     l          the stored triangle that counts, lower or u upper; _ where there is none to choose
     n          the diagonal as stored, or u ones in its place; _ where there is nothing to choose
     f          c with base 0, f with base 1
     mv         y += alpha op(A) x; or mm with many columns, C += alpha op(A) B;
                sv solves op(A) x = y in place, sm the same with many columns
     par        rows, entries or columns first..last, counted from 1 with either base; or seq for all of them

   Only the kernels of symmetric, Hermitian and skew matrices mirror the stored triangle. For a skew matrix, c is the
   conjugate and not its transpose.

   Not every combination exists: the header of each storage lists its own. Integers have 64 bits. Each kernel has a twin
   with 32-bit ones: zyn_spblas_lp64_dcsr1nslnf__mvout_par. Everything goes by address, nothing is checked, and an
   argument that a kernel doesn't use may be null. */
#ifndef ZYN_SPBLAS_NAMES_H
#define ZYN_SPBLAS_NAMES_H

#include "zyn/types.h"

/* The lists of names go through these: ZYN_KERNEL(p, code) then declares or defines the two kernels of a name. */
#define ZYN_ALL_KINDS(code) ZYN_KERNEL(s, code) ZYN_KERNEL(d, code) ZYN_COMPLEX_KINDS(code)
#define ZYN_COMPLEX_KINDS(code) ZYN_KERNEL(c, code) ZYN_KERNEL(z, code)

#define ZYN_DECLARE_KERNEL(p, code, ARGUMENTS)       \
    void zyn_spblas_##p##code ARGUMENTS(p, int64_t); \
    void zyn_spblas_lp64_##p##code ARGUMENTS(p, int32_t);

/* Other routines are declared and defined by a macro ROUTINES(p, Int, width), which this calls for all kinds of numbers
   and both widths of integers. */
/* clang-format off */
#define ZYN_ALL_TYPES(ROUTINES) \
    ROUTINES(s, int64_t, )      ROUTINES(d, int64_t, )      ROUTINES(c, int64_t, )      ROUTINES(z, int64_t, ) \
    ROUTINES(s, int32_t, lp64_) ROUTINES(d, int32_t, lp64_) ROUTINES(c, int32_t, lp64_) ROUTINES(z, int32_t, lp64_)
/* clang-format on */

#endif
