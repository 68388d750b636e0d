/* Sparse matrices in compressed-row storage (CSR): products and triangular systems. zyn/spblas_names.h tells how to
   read the names.

   val and indx hold the value and the column of each stored entry, pntrb and pntre where each row begins and one past
   where it ends. Positions count from pntrb[0], whatever it is. Rows may lie in any order and with gaps, and a column
   stored twice counts twice. Products take a row's entries in any order; solves want those left of the diagonal first,
   then the diagonal, then the others.

   Products with one stored triangle add entries outside it and take them back, so a NaN or an infinity there spoils the
   result. Solves never use them.

   Each row's additions have a fixed order, whatever the range, the threads and the other columns. */
#ifndef ZYN_SPBLAS_CSR_H
#define ZYN_SPBLAS_CSR_H

#include "zyn/spblas_names.h"

#ifdef __cplusplus
extern "C" {
#endif

/* In the lists A is for names that exist with s, d, c and z, and C for those with c and z alone. */

/* clang-format off */

#define ZYN_CSR_ARRAYS(p, Int) const zyn_##p *val, const Int *indx, const Int *pntrb, const Int *pntre

/* y += alpha op(A) x for the rows first..last. Kernels that mirror a triangle also add to the rows of the entries'
   columns, so calls that run at the same time need an y of their own. Where such a matrix is symmetric, op is n and the
   diagonal is stored, x and y begin at row first, otherwise at row 1. */
#define ZYN_CSR_MV_ROWS_ARGUMENTS(p, Int)                                                                            \
    (const Int* first, const Int* last, const Int* m, const zyn_##p* alpha, ZYN_CSR_ARRAYS(p, Int), const zyn_##p* x, \
     zyn_##p* y)
#define ZYN_CSR_MV_ROWS(A, C)                                                                       \
    A(csr0ng__c__mvout_par) A(csr1ng__f__mvout_par)                                                 \
    C(csr0sg__c__mvout_par) C(csr1sg__f__mvout_par)                                                 \
    A(csr0ntlnc__mvout_par) A(csr0ntluc__mvout_par) A(csr0ntunc__mvout_par) A(csr0ntuuc__mvout_par) \
    A(csr1ntlnf__mvout_par) A(csr1ntluf__mvout_par) A(csr1ntunf__mvout_par) A(csr1ntuuf__mvout_par) \
    C(csr0stlnc__mvout_par) C(csr0stluc__mvout_par) C(csr0stunc__mvout_par) C(csr0stuuc__mvout_par) \
    C(csr1stlnf__mvout_par) C(csr1stluf__mvout_par) C(csr1stunf__mvout_par) C(csr1stuuf__mvout_par) \
    A(csr0nslnc__mvout_par) A(csr0nsluc__mvout_par) A(csr0nsunc__mvout_par) A(csr0nsuuc__mvout_par) \
    A(csr1nslnf__mvout_par) A(csr1nsluf__mvout_par) A(csr1nsunf__mvout_par) A(csr1nsuuf__mvout_par) \
    C(csr0cslnc__mvout_par) C(csr0csluc__mvout_par) C(csr0csunc__mvout_par) C(csr0csuuc__mvout_par) \
    C(csr1cslnf__mvout_par) C(csr1csluf__mvout_par) C(csr1csunf__mvout_par) C(csr1csuuf__mvout_par) \
    C(csr0nhlnc__mvout_par) C(csr0nhluc__mvout_par) C(csr0nhunc__mvout_par) C(csr0nhuuc__mvout_par) \
    C(csr1nhlnf__mvout_par) C(csr1nhluf__mvout_par) C(csr1nhunf__mvout_par) C(csr1nhuuf__mvout_par) \
    C(csr0thlnc__mvout_par) C(csr0thluc__mvout_par) C(csr0thunc__mvout_par) C(csr0thuuc__mvout_par) \
    C(csr1thlnf__mvout_par) C(csr1thluf__mvout_par) C(csr1thunf__mvout_par) C(csr1thuuf__mvout_par) \
    A(csr0nal_c__mvout_par) A(csr0nau_c__mvout_par) A(csr1nal_f__mvout_par) A(csr1nau_f__mvout_par) \
    C(csr0cal_c__mvout_par) C(csr0cau_c__mvout_par) C(csr1cal_f__mvout_par) C(csr1cau_f__mvout_par)

/* y += alpha op(A) x for all m rows of A */
#define ZYN_CSR_MV_ARGUMENTS(p, Int) \
    (const Int* m, const zyn_##p* alpha, ZYN_CSR_ARRAYS(p, Int), const zyn_##p* x, zyn_##p* y)
#define ZYN_CSR_MV(A, C)                                                                            \
    A(csr0tg__c__mvout_seq) A(csr1tg__f__mvout_seq)                                                 \
    C(csr0cg__c__mvout_seq) C(csr1cg__f__mvout_seq)                                                 \
    A(csr0nd_nc__mvout_seq) A(csr0nd_uc__mvout_seq) A(csr1nd_nf__mvout_seq) A(csr1nd_uf__mvout_seq) \
    C(csr0cd_nc__mvout_seq) C(csr1cd_nf__mvout_seq)                                                 \
    A(csr0ttlnc__mvout_seq) A(csr0ttluc__mvout_seq) A(csr0ttunc__mvout_seq) A(csr0ttuuc__mvout_seq) \
    A(csr1ttlnf__mvout_seq) A(csr1ttluf__mvout_seq) A(csr1ttunf__mvout_seq) A(csr1ttuuf__mvout_seq) \
    C(csr0ctlnc__mvout_seq) C(csr0ctluc__mvout_seq) C(csr0ctunc__mvout_seq) C(csr0ctuuc__mvout_seq) \
    C(csr1ctlnf__mvout_seq) C(csr1ctluf__mvout_seq) C(csr1ctunf__mvout_seq) C(csr1ctuuf__mvout_seq)

/* C += alpha op(A) B for the columns first..last. A has m rows; k isn't used. */
#define ZYN_CSR_MM_COLUMNS_ARGUMENTS(p, Int)                                                                           \
    (const Int* first, const Int* last, const Int* m, const Int* k, const zyn_##p* alpha, ZYN_CSR_ARRAYS(p, Int),      \
     const zyn_##p* b, const Int* ldb, zyn_##p* c, const Int* ldc)
#define ZYN_CSR_MM_COLUMNS(A, C)                                                                    \
    A(csr0ng__c__mmout_par) A(csr1ng__f__mmout_par)                                                 \
    C(csr0sg__c__mmout_par) C(csr1sg__f__mmout_par)                                                 \
    A(csr0tg__c__mmout_par) A(csr1tg__f__mmout_par)                                                 \
    C(csr0cg__c__mmout_par) C(csr1cg__f__mmout_par)                                                 \
    A(csr0ntlnc__mmout_par) A(csr0ntluc__mmout_par) A(csr0ntunc__mmout_par) A(csr0ntuuc__mmout_par) \
    A(csr1ntlnf__mmout_par) A(csr1ntluf__mmout_par) A(csr1ntunf__mmout_par) A(csr1ntuuf__mmout_par) \
    C(csr0stlnc__mmout_par) C(csr0stluc__mmout_par) C(csr0stunc__mmout_par) C(csr0stuuc__mmout_par) \
    C(csr1stlnf__mmout_par) C(csr1stluf__mmout_par) C(csr1stunf__mmout_par) C(csr1stuuf__mmout_par) \
    A(csr0ttlnc__mmout_par) A(csr0ttluc__mmout_par) A(csr0ttunc__mmout_par) A(csr0ttuuc__mmout_par) \
    A(csr1ttlnf__mmout_par) A(csr1ttluf__mmout_par) A(csr1ttunf__mmout_par) A(csr1ttuuf__mmout_par) \
    C(csr0ctlnc__mmout_par) C(csr0ctluc__mmout_par) C(csr0ctunc__mmout_par) C(csr0ctuuc__mmout_par) \
    C(csr1ctlnf__mmout_par) C(csr1ctluf__mmout_par) C(csr1ctunf__mmout_par) C(csr1ctuuf__mmout_par) \
    A(csr0nslnc__mmout_par) A(csr0nsluc__mmout_par) A(csr0nsunc__mmout_par) A(csr0nsuuc__mmout_par) \
    A(csr1nslnf__mmout_par) A(csr1nsluf__mmout_par) A(csr1nsunf__mmout_par) A(csr1nsuuf__mmout_par) \
    C(csr0cslnc__mmout_par) C(csr0csluc__mmout_par) C(csr0csunc__mmout_par) C(csr0csuuc__mmout_par) \
    C(csr1cslnf__mmout_par) C(csr1csluf__mmout_par) C(csr1csunf__mmout_par) C(csr1csuuf__mmout_par) \
    C(csr0nhlnc__mmout_par) C(csr0nhluc__mmout_par) C(csr0nhunc__mmout_par) C(csr0nhuuc__mmout_par) \
    C(csr1nhlnf__mmout_par) C(csr1nhluf__mmout_par) C(csr1nhunf__mmout_par) C(csr1nhuuf__mmout_par) \
    C(csr0thlnc__mmout_par) C(csr0thluc__mmout_par) C(csr0thunc__mmout_par) C(csr0thuuc__mmout_par) \
    C(csr1thlnf__mmout_par) C(csr1thluf__mmout_par) C(csr1thunf__mmout_par) C(csr1thuuf__mmout_par) \
    A(csr0nal_c__mmout_par) A(csr0nau_c__mmout_par) A(csr1nal_f__mmout_par) A(csr1nau_f__mmout_par) \
    C(csr0cal_c__mmout_par) C(csr0cau_c__mmout_par) C(csr1cal_f__mmout_par) C(csr1cau_f__mmout_par)

/* C += alpha op(A) B for all n columns */
#define ZYN_CSR_MM_ARGUMENTS(p, Int)                                                                                \
    (const Int* m, const Int* n, const zyn_##p* alpha, ZYN_CSR_ARRAYS(p, Int), const zyn_##p* b, const Int* ldb,     \
     zyn_##p* c, const Int* ldc)
#define ZYN_CSR_MM(A, C)                                                                            \
    A(csr0nd_nc__mmout_seq) A(csr0nd_uc__mmout_seq) A(csr1nd_nf__mmout_seq) A(csr1nd_uf__mmout_seq) \
    C(csr0cd_nc__mmout_seq) C(csr1cd_nf__mmout_seq)

/* y := the solution x of op(A) x = y, or of op(A) x = alpha y for diagonal matrices. No other solve uses alpha. A row
   without a diagonal entry divides by 0. */
#define ZYN_CSR_SV_ARGUMENTS(p, Int) (const Int* m, const zyn_##p* alpha, ZYN_CSR_ARRAYS(p, Int), zyn_##p* y)
#define ZYN_CSR_SV(A, C)                                                                            \
    A(csr0nd_nc__svout_seq) A(csr1nd_nf__svout_seq)                                                 \
    C(csr0cd_nc__svout_seq) C(csr1cd_nf__svout_seq)                                                 \
    A(csr0ntlnc__svout_seq) A(csr0ntluc__svout_seq) A(csr0ntunc__svout_seq) A(csr0ntuuc__svout_seq) \
    A(csr1ntlnf__svout_seq) A(csr1ntluf__svout_seq) A(csr1ntunf__svout_seq) A(csr1ntuuf__svout_seq) \
    C(csr0stlnc__svout_seq) C(csr0stluc__svout_seq) C(csr0stunc__svout_seq) C(csr0stuuc__svout_seq) \
    C(csr1stlnf__svout_seq) C(csr1stluf__svout_seq) C(csr1stunf__svout_seq) C(csr1stuuf__svout_seq) \
    A(csr0ttlnc__svout_seq) A(csr0ttluc__svout_seq) A(csr0ttunc__svout_seq) A(csr0ttuuc__svout_seq) \
    A(csr1ttlnf__svout_seq) A(csr1ttluf__svout_seq) A(csr1ttunf__svout_seq) A(csr1ttuuf__svout_seq) \
    C(csr0ctlnc__svout_seq) C(csr0ctluc__svout_seq) C(csr0ctunc__svout_seq) C(csr0ctuuc__svout_seq) \
    C(csr1ctlnf__svout_seq) C(csr1ctluf__svout_seq) C(csr1ctunf__svout_seq) C(csr1ctuuf__svout_seq)

/* the same for the columns first..last of a dense matrix; n isn't used */
#define ZYN_CSR_SM_COLUMNS_ARGUMENTS(p, Int)                                                                      \
    (const Int* first, const Int* last, const Int* m, const Int* n, const zyn_##p* alpha, ZYN_CSR_ARRAYS(p, Int), \
     zyn_##p* y, const Int* ldy)
#define ZYN_CSR_SM_COLUMNS(A, C)                                                                    \
    A(csr0nd_nc__smout_par) A(csr1nd_nf__smout_par)                                                 \
    C(csr0cd_nc__smout_par) C(csr1cd_nf__smout_par)                                                 \
    A(csr0ntlnc__smout_par) A(csr0ntluc__smout_par) A(csr0ntunc__smout_par) A(csr0ntuuc__smout_par) \
    A(csr1ntlnf__smout_par) A(csr1ntluf__smout_par) A(csr1ntunf__smout_par) A(csr1ntuuf__smout_par) \
    C(csr0stlnc__smout_par) C(csr0stluc__smout_par) C(csr0stunc__smout_par) C(csr0stuuc__smout_par) \
    C(csr1stlnf__smout_par) C(csr1stluf__smout_par) C(csr1stunf__smout_par) C(csr1stuuf__smout_par) \
    A(csr0ttlnc__smout_par) A(csr0ttluc__smout_par) A(csr0ttunc__smout_par) A(csr0ttuuc__smout_par) \
    A(csr1ttlnf__smout_par) A(csr1ttluf__smout_par) A(csr1ttunf__smout_par) A(csr1ttuuf__smout_par) \
    C(csr0ctlnc__smout_par) C(csr0ctluc__smout_par) C(csr0ctunc__smout_par) C(csr0ctuuc__smout_par) \
    C(csr1ctlnf__smout_par) C(csr1ctluf__smout_par) C(csr1ctunf__smout_par) C(csr1ctuuf__smout_par)

/* clang-format on */

#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_CSR_MV_ROWS_ARGUMENTS)
ZYN_CSR_MV_ROWS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_CSR_MV_ARGUMENTS)
ZYN_CSR_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_CSR_MM_COLUMNS_ARGUMENTS)
ZYN_CSR_MM_COLUMNS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_CSR_MM_ARGUMENTS)
ZYN_CSR_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_CSR_SV_ARGUMENTS)
ZYN_CSR_SV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_CSR_SM_COLUMNS_ARGUMENTS)
ZYN_CSR_SM_COLUMNS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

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
