/* Sparse matrices in coordinate storage (COO): products and triangular systems. zyn/spblas_names.h tells how to read
   the names.

   Entry e has the value val[e] and lies in row rowind[e], column colind[e]. Entries may come in any order, and products
   count one that is stored twice twice. rowind and colind in each other's places make the transpose. With rows and
   columns from 1, y += A x:

       const double val[] = {1, 7, 4, 2, 6, 3};       //  1 0 7
       const int64_t rowind[] = {1, 1, 2, 2, 3, 3};   //  4 2 0
       const int64_t colind[] = {1, 3, 1, 2, 2, 3};   //  0 6 3
       const double alpha = 1, x[] = {1, 1, 1};
       double y[] = {0, 0, 0};
       const int64_t first = 1, last = 6;
       zyn_spblas_dcoo1ng__f__mvout_par(&first, &last, NULL, NULL, &alpha, val, rowind, colind, NULL, x, y);  // 8, 6, 9

   Of a triangular, symmetric, Hermitian or skew matrix only the triangle that counts is used: what else is stored has
   no effect. Data may lie at any address. */
#ifndef ZYN_SPBLAS_COO_H
#define ZYN_SPBLAS_COO_H

#include "zyn/spblas_names.h"

#ifdef __cplusplus
extern "C" {
#endif

/* In the lists A is for names that exist with s, d, c and z, and C for those with c and z alone; end is their end. */

/* clang-format off */

#define ZYN_COO_ARRAYS(p, Int) const zyn_##p *val, const Int *rowind, const Int *colind, const Int *nnz

#define ZYN_COO_TRIANGLES(A, C, end)                                                \
    A(coo0ntlnc__##end) A(coo0ntluc__##end) A(coo0ntunc__##end) A(coo0ntuuc__##end) \
    A(coo1ntlnf__##end) A(coo1ntluf__##end) A(coo1ntunf__##end) A(coo1ntuuf__##end) \
    C(coo0stlnc__##end) C(coo0stluc__##end) C(coo0stunc__##end) C(coo0stuuc__##end) \
    C(coo1stlnf__##end) C(coo1stluf__##end) C(coo1stunf__##end) C(coo1stuuf__##end)
#define ZYN_COO_DIAGONALS(A, C, end)                                                \
    A(coo0nd_nc__##end) A(coo1nd_nf__##end) C(coo0sd_nc__##end) C(coo1sd_nf__##end)
#define ZYN_COO_ONES(A, C, end) A(coo0nd_uc__##end) A(coo1nd_uf__##end)
#define ZYN_COO_PRODUCTS(A, C, end)                                                 \
    A(coo0ng__c__##end) A(coo1ng__f__##end) C(coo0sg__c__##end) C(coo1sg__f__##end) \
    A(coo0nal_c__##end) A(coo0nau_c__##end) C(coo0sal_c__##end) C(coo0sau_c__##end) \
    A(coo1nal_f__##end) A(coo1nau_f__##end) C(coo1sal_f__##end) C(coo1sau_f__##end) \
    A(coo0nslnc__##end) A(coo0nsluc__##end) A(coo0nsunc__##end) A(coo0nsuuc__##end) \
    A(coo1nslnf__##end) A(coo1nsluf__##end) A(coo1nsunf__##end) A(coo1nsuuf__##end) \
    C(coo0sslnc__##end) C(coo0ssluc__##end) C(coo0ssunc__##end) C(coo0ssuuc__##end) \
    C(coo1sslnf__##end) C(coo1ssluf__##end) C(coo1ssunf__##end) C(coo1ssuuf__##end) \
    C(coo0nhlnc__##end) C(coo0nhluc__##end) C(coo0nhunc__##end) C(coo0nhuuc__##end) \
    C(coo1nhlnf__##end) C(coo1nhluf__##end) C(coo1nhunf__##end) C(coo1nhuuf__##end) \
    ZYN_COO_TRIANGLES(A, C, end)

/* y += alpha op(A) x for the entries first..last, counted from 1, of symmetric, Hermitian and skew matrices and, with
   base 1, of general ones; nnz isn't used then. The others take all nnz entries and don't use first and last. A
   diagonal of ones is added on every call, for all m rows. */
#define ZYN_COO_MV_ARGUMENTS(p, Int)                                                                                \
    (const Int* first, const Int* last, const Int* m, const Int* k, const zyn_##p* alpha, ZYN_COO_ARRAYS(p, Int),   \
     const zyn_##p* x, zyn_##p* y)
#define ZYN_COO_MV(A, C) ZYN_COO_PRODUCTS(A, C, mvout_par)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_COO_MV_ARGUMENTS)
ZYN_COO_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* the same with all entries of a diagonal matrix; where ones take its place, the arrays aren't used */
#define ZYN_COO_MV_WHOLE_ARGUMENTS(p, Int) \
    (const Int* m, const Int* k, const zyn_##p* alpha, ZYN_COO_ARRAYS(p, Int), const zyn_##p* x, zyn_##p* y)
#define ZYN_COO_MV_WHOLE(A, C) ZYN_COO_DIAGONALS(A, C, mvout_seq) ZYN_COO_ONES(A, C, mvout_seq)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_COO_MV_WHOLE_ARGUMENTS)
ZYN_COO_MV_WHOLE(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* C += alpha op(A) B with all entries, for the columns first..last */
#define ZYN_COO_MM_ARGUMENTS(p, Int)                                                                                \
    (const Int* first, const Int* last, const Int* m, const Int* k, const zyn_##p* alpha, ZYN_COO_ARRAYS(p, Int),   \
     const zyn_##p* b, const Int* ldb, zyn_##p* c, const Int* ldc)
#define ZYN_COO_MM(A, C) \
    ZYN_COO_PRODUCTS(A, C, mmout_par) ZYN_COO_DIAGONALS(A, C, mmout_par) ZYN_COO_ONES(A, C, mmout_par)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_COO_MM_ARGUMENTS)
ZYN_COO_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* y := the solution x of op(A) x = y; k, alpha and x aren't used. In a triangle the last diagonal entry of a row
   counts, and a row without one divides by 0. For a diagonal matrix each such entry divides, and a row without one
   stays. */
#define ZYN_COO_SV_ARGUMENTS(p, Int) \
    (const Int* m, const Int* k, const zyn_##p* alpha, ZYN_COO_ARRAYS(p, Int), const zyn_##p* x, zyn_##p* y)
#define ZYN_COO_SV(A, C) ZYN_COO_TRIANGLES(A, C, svout_seq) ZYN_COO_DIAGONALS(A, C, svout_seq)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_COO_SV_ARGUMENTS)
ZYN_COO_SV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* the same for the columns first..last of a dense matrix. Here real matrices have a conjugate too: themselves. */
#define ZYN_COO_SM_ARGUMENTS(p, Int)                                                                                \
    (const Int* first, const Int* last, const Int* m, const Int* k, const zyn_##p* alpha, ZYN_COO_ARRAYS(p, Int),   \
     zyn_##p* y, const Int* ldy)
#define ZYN_COO_SM(A, C) ZYN_COO_TRIANGLES(A, A, smout_par) ZYN_COO_DIAGONALS(A, C, smout_par)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_COO_SM_ARGUMENTS)
ZYN_COO_SM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* clang-format on */

#ifdef __cplusplus
}
#endif

#endif
