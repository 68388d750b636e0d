/* Sparse matrices in diagonal storage (DIA): products and triangular systems. zyn/spblas_names.h tells how to read the
   names.

   Each column of val holds one diagonal, whose distance from the main one stands in idiag: the entry (i, i + idiag[d])
   is val[i + d * lval], in its row's place. Places outside the matrix are never read. With lval 3, idiag {-1, 0, 2} and
   . for any number,

       1 0 7          val = {., 4, 6,  1, 2, 3,  7, ., .}
       4 2 0
       0 6 3

   Products take the diagonals in any order, and one that is stored twice counts twice. Of a triangular, symmetric,
   Hermitian or skew matrix they read only the triangle that counts. Data may lie at any address.

   Solves want ascending distances. They take two calls: a finder tells where the triangle's diagonals lie, and the
   solve gets what the finder wrote:

       zyn_spblas_find_diag_par_ln(idiag, &ndiag, &dfirst, &dlast, &tfirst, &tlast, &missing);
       if (!missing) zyn_spblas_ddia1ntlnf__svout_seq(&m, val, &lval, idiag, y, &dfirst, &dlast, &tfirst, &tlast);

   Each row's additions have a fixed order, whatever the other columns. */
#ifndef ZYN_SPBLAS_DIA_H
#define ZYN_SPBLAS_DIA_H

#include "zyn/spblas_names.h"

#ifdef __cplusplus
extern "C" {
#endif

/* In the lists A is for names that exist with s, d, c and z, and C for those with c and z alone; end is their end. */

/* clang-format off */

#define ZYN_DIA_ARRAYS(p, Int) const zyn_##p *val, const Int *lval, const Int *idiag

#define ZYN_DIA_PRODUCTS(A, C, end)                                                                     \
    A(dia1ng__f__##end) A(dia1tg__f__##end) C(dia1cg__f__##end) A(dia1nd_nf__##end) C(dia1cd_nf__##end) \
    A(dia1ntlnf__##end) A(dia1ntluf__##end) A(dia1ntunf__##end) A(dia1ntuuf__##end)                     \
    A(dia1ttlnf__##end) A(dia1ttluf__##end) A(dia1ttunf__##end) A(dia1ttuuf__##end)                     \
    C(dia1ctlnf__##end) C(dia1ctluf__##end) C(dia1ctunf__##end) C(dia1ctuuf__##end)                     \
    A(dia1nslnf__##end) A(dia1nsluf__##end) A(dia1nsunf__##end) A(dia1nsuuf__##end)                     \
    C(dia1cslnf__##end) C(dia1csluf__##end) C(dia1csunf__##end) C(dia1csuuf__##end)                     \
    C(dia1nhlnf__##end) C(dia1nhluf__##end) C(dia1nhunf__##end) C(dia1nhuuf__##end)                     \
    C(dia1thlnf__##end) C(dia1thluf__##end) C(dia1thunf__##end) C(dia1thuuf__##end)                     \
    A(dia1nal_f__##end) A(dia1nau_f__##end) C(dia1cal_f__##end) C(dia1cau_f__##end)

/* y += alpha op(A) x, where op(A) has m rows and k columns. Every call adds the whole product: first and last aren't
   used. */
#define ZYN_DIA_MV_ARGUMENTS(p, Int)                                                                                \
    (const Int* first, const Int* last, const Int* m, const Int* k, const zyn_##p* alpha, ZYN_DIA_ARRAYS(p, Int),   \
     const Int* ndiag, const zyn_##p* x, zyn_##p* y)
#define ZYN_DIA_MV(A, C) ZYN_DIA_PRODUCTS(A, C, mvout_par)

/* C += alpha op(A) B for the columns first..last. Skew matrices have a transpose here, whose letter is that of its own
   triangle: tal reads the diagonals above the main one. */
#define ZYN_DIA_MM_ARGUMENTS(p, Int)                                                                                \
    (const Int* first, const Int* last, const Int* m, const Int* k, const zyn_##p* alpha, ZYN_DIA_ARRAYS(p, Int),   \
     const Int* ndiag, const zyn_##p* b, const Int* ldb, const void* unused, zyn_##p* c, const Int* ldc)
#define ZYN_DIA_MM(A, C) ZYN_DIA_PRODUCTS(A, C, mmout_par) A(dia1tal_f__mmout_par) A(dia1tau_f__mmout_par)

/* Where the diagonals of a triangle lie in idiag, counted from 1: dfirst..dlast beside the main one, tfirst..tlast with
   it. missing is -1 when a solve needs the main diagonal and it isn't stored, otherwise 0. */
#define ZYN_DIA_FINDER_ARGUMENTS(p, Int) \
    (const Int* idiag, const Int* ndiag, Int* dfirst, Int* dlast, Int* tfirst, Int* tlast, Int* missing)

/* y := the solution x of op(A) x = y. How much of the finder's answer a solve takes depends on its triangle: with ones
   on the diagonal the first two, upper ones the first three, lower ones all four, of which tfirst isn't used. */
#define ZYN_DIA_UNIT_SOLVES(A, C, end)                                              \
    A(dia1ntluf__##end) A(dia1ntuuf__##end) A(dia1ttluf__##end) A(dia1ttuuf__##end) \
    C(dia1ctluf__##end) C(dia1ctuuf__##end)
#define ZYN_DIA_UPPER_SOLVES(A, C, end) A(dia1ntunf__##end) A(dia1ttunf__##end) C(dia1ctunf__##end)
#define ZYN_DIA_LOWER_SOLVES(A, C, end) A(dia1ntlnf__##end) A(dia1ttlnf__##end) C(dia1ctlnf__##end)

#define ZYN_DIA_VECTOR(p, Int) const Int *m, ZYN_DIA_ARRAYS(p, Int), zyn_##p *y, const Int *dfirst, const Int *dlast
#define ZYN_DIA_UNIT_SV_ARGUMENTS(p, Int) (ZYN_DIA_VECTOR(p, Int))
#define ZYN_DIA_UPPER_SV_ARGUMENTS(p, Int) (ZYN_DIA_VECTOR(p, Int), const Int* tfirst)
#define ZYN_DIA_LOWER_SV_ARGUMENTS(p, Int) (ZYN_DIA_VECTOR(p, Int), const Int* tfirst, const Int* tlast)

/* the same for the columns first..last of a dense matrix; ndiag isn't used */
#define ZYN_DIA_COLUMNS(p, Int)                                                                                 \
    const Int *first, const Int *last, const Int *m, ZYN_DIA_ARRAYS(p, Int), const Int *ndiag, zyn_##p *y,      \
    const Int *ldy, const Int *dfirst, const Int *dlast
#define ZYN_DIA_UNIT_SM_ARGUMENTS(p, Int) (ZYN_DIA_COLUMNS(p, Int))
#define ZYN_DIA_UPPER_SM_ARGUMENTS(p, Int) (ZYN_DIA_COLUMNS(p, Int), const Int* tfirst)
#define ZYN_DIA_LOWER_SM_ARGUMENTS(p, Int) (ZYN_DIA_COLUMNS(p, Int), const Int* tfirst, const Int* tlast)

/* y := the solution x of op(A) x = y for a diagonal matrix, one vector or n columns. Without a main diagonal y stays as
   it is. */
#define ZYN_DIA_DIAGONAL_SOLVES(A, C, end) A(dia1nd_nf__##end) C(dia1cd_nf__##end)
#define ZYN_DIA_DIAGONAL_SV_ARGUMENTS(p, Int) (const Int* m, ZYN_DIA_ARRAYS(p, Int), const Int* ndiag, zyn_##p* y)
#define ZYN_DIA_DIAGONAL_SM_ARGUMENTS(p, Int) \
    (const Int* m, const Int* n, ZYN_DIA_ARRAYS(p, Int), const Int* ndiag, zyn_##p* y, const Int* ldy)

/* clang-format on */

#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_MV_ARGUMENTS)
ZYN_DIA_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_MM_ARGUMENTS)
ZYN_DIA_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_UNIT_SV_ARGUMENTS)
ZYN_DIA_UNIT_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, svout_seq)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_UNIT_SM_ARGUMENTS)
ZYN_DIA_UNIT_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, smout_par)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_UPPER_SV_ARGUMENTS)
ZYN_DIA_UPPER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, svout_seq)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_UPPER_SM_ARGUMENTS)
ZYN_DIA_UPPER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, smout_par)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_LOWER_SV_ARGUMENTS)
ZYN_DIA_LOWER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, svout_seq)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_LOWER_SM_ARGUMENTS)
ZYN_DIA_LOWER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, smout_par)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_DIAGONAL_SV_ARGUMENTS)
ZYN_DIA_DIAGONAL_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, svout_seq)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_DIAGONAL_SM_ARGUMENTS)
ZYN_DIA_DIAGONAL_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, smout_seq)
#undef ZYN_KERNEL

ZYN_DECLARE_KERNEL(find_diag_par_, ln, ZYN_DIA_FINDER_ARGUMENTS)
ZYN_DECLARE_KERNEL(find_diag_par_, lu, ZYN_DIA_FINDER_ARGUMENTS)
ZYN_DECLARE_KERNEL(find_diag_par_, un, ZYN_DIA_FINDER_ARGUMENTS)
ZYN_DECLARE_KERNEL(find_diag_par_, uu, ZYN_DIA_FINDER_ARGUMENTS)

#ifdef __cplusplus
}
#endif

#endif
