/* Sparse matrices in compressed-row storage (CSR): products and triangular systems. zyn/spblas_names.h tells how to
   read the names.

   val and indx hold the value and the column of each stored entry, pntrb and pntre where each row begins and one past
   where it ends. With columns from 1, y += A x:

       const double val[] = {1, 7, 4, 2, 6, 3};     //  1 0 7
       const int64_t indx[] = {1, 3, 1, 2, 2, 3};   //  4 2 0
       const int64_t rows[] = {0, 2, 4, 6};         //  0 6 3
       const double alpha = 1, x[] = {1, 1, 1};
       double y[] = {0, 0, 0};
       const int64_t first = 1, last = 3;
       zyn_spblas_dcsr1ng__f__mvout_par(&first, &last, NULL, &alpha, val, indx, rows, rows + 1, x, y);   // 8, 6, 9

   Positions count from pntrb[0], whatever it is. Rows may lie in any order and with gaps, and a column stored twice
   counts twice. Products take a row's entries in any order; solves want those left of the diagonal first, then the
   diagonal, then the others.

   Products with one stored triangle add entries outside it and take them back, so a NaN or an infinity there spoils the
   result. Solves never use them.

   Each row's additions have a fixed order, whatever the range, the threads and the other columns. */
#ifndef ZYN_SPBLAS_CSR_H
#define ZYN_SPBLAS_CSR_H

#include "zyn/spblas_names.h"

#ifdef __cplusplus
extern "C" {
#endif

/* In the lists A is for names that exist with s, d, c and z, and C for those with c and z alone; end is their end. */

/* clang-format off */

#define ZYN_CSR_ARRAYS(p, Int) const zyn_##p *val, const Int *indx, const Int *pntrb, const Int *pntre

#define ZYN_CSR_DIAGONALS(A, C, end)                                                \
    A(csr0nd_nc__##end) A(csr1nd_nf__##end) C(csr0cd_nc__##end) C(csr1cd_nf__##end)
#define ZYN_CSR_ONES(A, C, end)             \
    A(csr0nd_uc__##end) A(csr1nd_uf__##end)
#define ZYN_CSR_TRIANGLES(A, C, end)                                                \
    A(csr0ntlnc__##end) A(csr0ntluc__##end) A(csr0ntunc__##end) A(csr0ntuuc__##end) \
    A(csr1ntlnf__##end) A(csr1ntluf__##end) A(csr1ntunf__##end) A(csr1ntuuf__##end) \
    C(csr0stlnc__##end) C(csr0stluc__##end) C(csr0stunc__##end) C(csr0stuuc__##end) \
    C(csr1stlnf__##end) C(csr1stluf__##end) C(csr1stunf__##end) C(csr1stuuf__##end)
#define ZYN_CSR_TRANSPOSED_TRIANGLES(A, C, end)                                     \
    A(csr0ttlnc__##end) A(csr0ttluc__##end) A(csr0ttunc__##end) A(csr0ttuuc__##end) \
    A(csr1ttlnf__##end) A(csr1ttluf__##end) A(csr1ttunf__##end) A(csr1ttuuf__##end) \
    C(csr0ctlnc__##end) C(csr0ctluc__##end) C(csr0ctunc__##end) C(csr0ctuuc__##end) \
    C(csr1ctlnf__##end) C(csr1ctluf__##end) C(csr1ctunf__##end) C(csr1ctuuf__##end)
#define ZYN_CSR_SOLVES(A, C, end) \
    ZYN_CSR_DIAGONALS(A, C, end) ZYN_CSR_TRIANGLES(A, C, end) ZYN_CSR_TRANSPOSED_TRIANGLES(A, C, end)
#define ZYN_CSR_PRODUCTS(A, C, end)                                                 \
    A(csr0ng__c__##end) A(csr1ng__f__##end) C(csr0sg__c__##end) C(csr1sg__f__##end) \
    ZYN_CSR_TRIANGLES(A, C, end)                                                    \
    A(csr0nslnc__##end) A(csr0nsluc__##end) A(csr0nsunc__##end) A(csr0nsuuc__##end) \
    A(csr1nslnf__##end) A(csr1nsluf__##end) A(csr1nsunf__##end) A(csr1nsuuf__##end) \
    C(csr0cslnc__##end) C(csr0csluc__##end) C(csr0csunc__##end) C(csr0csuuc__##end) \
    C(csr1cslnf__##end) C(csr1csluf__##end) C(csr1csunf__##end) C(csr1csuuf__##end) \
    C(csr0nhlnc__##end) C(csr0nhluc__##end) C(csr0nhunc__##end) C(csr0nhuuc__##end) \
    C(csr1nhlnf__##end) C(csr1nhluf__##end) C(csr1nhunf__##end) C(csr1nhuuf__##end) \
    C(csr0thlnc__##end) C(csr0thluc__##end) C(csr0thunc__##end) C(csr0thuuc__##end) \
    C(csr1thlnf__##end) C(csr1thluf__##end) C(csr1thunf__##end) C(csr1thuuf__##end) \
    A(csr0nal_c__##end) A(csr0nau_c__##end) A(csr1nal_f__##end) A(csr1nau_f__##end) \
    C(csr0cal_c__##end) C(csr0cau_c__##end) C(csr1cal_f__##end) C(csr1cau_f__##end)
#define ZYN_CSR_TRANSPOSED_PRODUCTS(A, C, end)                                      \
    A(csr0tg__c__##end) A(csr1tg__f__##end) C(csr0cg__c__##end) C(csr1cg__f__##end) \
    ZYN_CSR_TRANSPOSED_TRIANGLES(A, C, end)

/* y += alpha op(A) x for the rows first..last. Kernels that mirror a triangle also add to the rows of the entries'
   columns, so calls that run at the same time need a y of their own. Where such a matrix is symmetric, op is n and the
   diagonal is stored, x and y begin at row first, otherwise at row 1. */
#define ZYN_CSR_MV_ROWS_ARGUMENTS(p, Int)                                                                            \
    (const Int* first, const Int* last, const Int* m, const zyn_##p* alpha, ZYN_CSR_ARRAYS(p, Int), const zyn_##p* x, \
     zyn_##p* y)
#define ZYN_CSR_MV_ROWS(A, C) ZYN_CSR_PRODUCTS(A, C, mvout_par)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_CSR_MV_ROWS_ARGUMENTS)
ZYN_CSR_MV_ROWS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* y += alpha op(A) x for all m rows of A */
#define ZYN_CSR_MV_ARGUMENTS(p, Int) \
    (const Int* m, const zyn_##p* alpha, ZYN_CSR_ARRAYS(p, Int), const zyn_##p* x, zyn_##p* y)
#define ZYN_CSR_MV(A, C) \
    ZYN_CSR_TRANSPOSED_PRODUCTS(A, C, mvout_seq) ZYN_CSR_DIAGONALS(A, C, mvout_seq) ZYN_CSR_ONES(A, C, mvout_seq)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_CSR_MV_ARGUMENTS)
ZYN_CSR_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* C += alpha op(A) B for the columns first..last. A has m rows; k isn't used. */
#define ZYN_CSR_MM_COLUMNS_ARGUMENTS(p, Int)                                                                           \
    (const Int* first, const Int* last, const Int* m, const Int* k, const zyn_##p* alpha, ZYN_CSR_ARRAYS(p, Int),      \
     const zyn_##p* b, const Int* ldb, zyn_##p* c, const Int* ldc)
#define ZYN_CSR_MM_COLUMNS(A, C) \
    ZYN_CSR_PRODUCTS(A, C, mmout_par) ZYN_CSR_TRANSPOSED_PRODUCTS(A, C, mmout_par)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_CSR_MM_COLUMNS_ARGUMENTS)
ZYN_CSR_MM_COLUMNS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* C += alpha op(A) B for all n columns */
#define ZYN_CSR_MM_ARGUMENTS(p, Int)                                                                                \
    (const Int* m, const Int* n, const zyn_##p* alpha, ZYN_CSR_ARRAYS(p, Int), const zyn_##p* b, const Int* ldb,     \
     zyn_##p* c, const Int* ldc)
#define ZYN_CSR_MM(A, C) ZYN_CSR_DIAGONALS(A, C, mmout_seq) ZYN_CSR_ONES(A, C, mmout_seq)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_CSR_MM_ARGUMENTS)
ZYN_CSR_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* y := the solution x of op(A) x = y, or of op(A) x = alpha y for diagonal matrices. No other solve uses alpha. A row
   without a diagonal entry divides by 0. */
#define ZYN_CSR_SV_ARGUMENTS(p, Int) (const Int* m, const zyn_##p* alpha, ZYN_CSR_ARRAYS(p, Int), zyn_##p* y)
#define ZYN_CSR_SV(A, C) ZYN_CSR_SOLVES(A, C, svout_seq)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_CSR_SV_ARGUMENTS)
ZYN_CSR_SV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* the same for the columns first..last of a dense matrix; n isn't used */
#define ZYN_CSR_SM_COLUMNS_ARGUMENTS(p, Int)                                                                      \
    (const Int* first, const Int* last, const Int* m, const Int* n, const zyn_##p* alpha, ZYN_CSR_ARRAYS(p, Int), \
     zyn_##p* y, const Int* ldy)
#define ZYN_CSR_SM_COLUMNS(A, C) ZYN_CSR_SOLVES(A, C, smout_par)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_CSR_SM_COLUMNS_ARGUMENTS)
ZYN_CSR_SM_COLUMNS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* clang-format on */

/* y := A x for the rows first..last. ia holds m + 1 positions: row i ends where row i + 1 begins. m, alpha and the
   eighth argument aren't used. */
#define ZYN_CSR_GEMV_ARGUMENTS(p, Int)                                                                           \
    (const Int* first, const Int* last, const Int* m, const zyn_##p* alpha, const zyn_##p* val, const Int* indx, \
     const Int* ia, const Int* unused, const zyn_##p* x, zyn_##p* y)
ZYN_DECLARE_KERNEL(d, csr1ng__f__gemvout_par, ZYN_CSR_GEMV_ARGUMENTS)

/* y += A x for a symmetric matrix that stores each pair of off-diagonal entries once, in either triangle. A row's
   diagonal entry lies first, or last where diagonal_last isn't 0. ia holds n + 1 positions that count from 0; base is
   the number of the first column. */
#define ZYN_CSR_SYMMVS_ARGUMENTS(p, Int)                                                                           \
    (const Int* diagonal_last, const Int* n, const zyn_##p* val, const Int* indx, const Int* ia, const zyn_##p* x, \
     zyn_##p* y, const Int* unused, const Int* base)
ZYN_DECLARE_KERNEL(d, csrsymmvs, ZYN_CSR_SYMMVS_ARGUMENTS)

#ifdef __cplusplus
}
#endif

#endif
