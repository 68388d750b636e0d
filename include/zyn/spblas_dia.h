/* Sparse matrices in diagonal storage (DIA): products and triangular systems. zyn/spblas_names.h tells how to read the
   names.

   Each column of val holds one diagonal, whose distance from the main one stands in idiag: the entry (i, i + idiag[d])
   is val[i + d * lval], in its row's place. Places outside the matrix are never read; here they hold 0. y += A x:

       const double val[] = {0, 4, 6, 1, 2, 3, 7, 0, 0};   //  1 0 7
       const int64_t idiag[] = {-1, 0, 2};                 //  4 2 0
       const int64_t m = 3, lval = 3, ndiag = 3;           //  0 6 3
       const double alpha = 1, x[] = {1, 1, 1};
       double y[] = {0, 0, 0};
       zyn_spblas_ddia1ng__f__mvout_par(NULL, NULL, &m, &m, &alpha, val, &lval, idiag, &ndiag, x, y);   // 8, 6, 9

   Products take the diagonals in any order, and one that is stored twice counts twice. Of a triangular, symmetric,
   Hermitian or skew matrix they read only the triangle that counts. Data may lie at any address.

   Solves want ascending distances. They take two calls: a finder tells where the triangle's diagonals lie, and the
   solve gets what the finder wrote. With the lower triangle of A:

       int64_t dfirst, dlast, tfirst, tlast, missing;
       zyn_spblas_find_diag_par_ln(idiag, &ndiag, &dfirst, &dlast, &tfirst, &tlast, &missing);
       if (!missing)
           zyn_spblas_ddia1ntlnf__svout_seq(&m, val, &lval, idiag, y, &dfirst, &dlast, &tfirst, &tlast);   // 8, -13, 29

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
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_MV_ARGUMENTS)
ZYN_DIA_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* C += alpha op(A) B for the columns first..last. Skew matrices have a transpose here, whose letter is that of its own
   triangle: tal reads the diagonals above the main one. */
#define ZYN_DIA_MM_ARGUMENTS(p, Int)                                                                                \
    (const Int* first, const Int* last, const Int* m, const Int* k, const zyn_##p* alpha, ZYN_DIA_ARRAYS(p, Int),   \
     const Int* ndiag, const zyn_##p* b, const Int* ldb, const void* unused, zyn_##p* c, const Int* ldc)
#define ZYN_DIA_MM(A, C) ZYN_DIA_PRODUCTS(A, C, mmout_par) A(dia1tal_f__mmout_par) A(dia1tau_f__mmout_par)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_MM_ARGUMENTS)
ZYN_DIA_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* Where the diagonals of a triangle lie in idiag, counted from 1: dfirst..dlast beside the main one, tfirst..tlast with
   it. The triangle is lower (l) or upper (u), its diagonal stored (n) or ones (u). missing is -1 when a solve needs the
   main diagonal and it isn't stored, otherwise 0. */
#define ZYN_DIA_FINDER(Int) \
    (const Int* idiag, const Int* ndiag, Int* dfirst, Int* dlast, Int* tfirst, Int* tlast, Int* missing)
#define ZYN_DIA_FINDERS(Int, width)                                \
    void zyn_spblas_##width##find_diag_par_ln ZYN_DIA_FINDER(Int); \
    void zyn_spblas_##width##find_diag_par_lu ZYN_DIA_FINDER(Int); \
    void zyn_spblas_##width##find_diag_par_un ZYN_DIA_FINDER(Int); \
    void zyn_spblas_##width##find_diag_par_uu ZYN_DIA_FINDER(Int);
ZYN_DIA_FINDERS(int64_t, )
ZYN_DIA_FINDERS(int32_t, lp64_)

/* y := the solution x of op(A) x = y, for one vector (sv) or for the columns first..last of a dense matrix (sm); ndiag
   isn't used. The last arguments are what the finder wrote, as much of it as the triangle needs. */
#define ZYN_DIA_SV(p, Int) const Int *m, ZYN_DIA_ARRAYS(p, Int), zyn_##p *y
#define ZYN_DIA_SM(p, Int)                                                                                 \
    const Int *first, const Int *last, const Int *m, ZYN_DIA_ARRAYS(p, Int), const Int *ndiag, zyn_##p *y, \
    const Int *ldy
#define ZYN_DIA_SOLVES(p, code, PLACES)                                                   \
    void zyn_spblas_##p##code##__svout_seq(ZYN_DIA_SV(p, int64_t), PLACES(int64_t));      \
    void zyn_spblas_##p##code##__smout_par(ZYN_DIA_SM(p, int64_t), PLACES(int64_t));      \
    void zyn_spblas_lp64_##p##code##__svout_seq(ZYN_DIA_SV(p, int32_t), PLACES(int32_t)); \
    void zyn_spblas_lp64_##p##code##__smout_par(ZYN_DIA_SM(p, int32_t), PLACES(int32_t));

#define ZYN_DIA_UNIT_PLACES(Int) const Int *dfirst, const Int *dlast
#define ZYN_DIA_UNIT_SOLVES(A, C) \
    A(dia1ntluf) A(dia1ntuuf) A(dia1ttluf) A(dia1ttuuf) C(dia1ctluf) C(dia1ctuuf)
#define ZYN_KERNEL(p, code) ZYN_DIA_SOLVES(p, code, ZYN_DIA_UNIT_PLACES)
ZYN_DIA_UNIT_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

#define ZYN_DIA_UPPER_PLACES(Int) ZYN_DIA_UNIT_PLACES(Int), const Int *tfirst
#define ZYN_DIA_UPPER_SOLVES(A, C) A(dia1ntunf) A(dia1ttunf) C(dia1ctunf)
#define ZYN_KERNEL(p, code) ZYN_DIA_SOLVES(p, code, ZYN_DIA_UPPER_PLACES)
ZYN_DIA_UPPER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

#define ZYN_DIA_LOWER_PLACES(Int) ZYN_DIA_UPPER_PLACES(Int), const Int *tlast
#define ZYN_DIA_LOWER_SOLVES(A, C) A(dia1ntlnf) A(dia1ttlnf) C(dia1ctlnf)
#define ZYN_KERNEL(p, code) ZYN_DIA_SOLVES(p, code, ZYN_DIA_LOWER_PLACES)
ZYN_DIA_LOWER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL

/* y := the solution x of op(A) x = y for a diagonal matrix, one vector or n columns. Without a main diagonal y stays as
   it is. */
#define ZYN_DIA_DIAGONAL_SOLVES(A, C, end) A(dia1nd_nf__##end) C(dia1cd_nf__##end)
#define ZYN_DIA_DIAGONAL_SV_ARGUMENTS(p, Int) (const Int* m, ZYN_DIA_ARRAYS(p, Int), const Int* ndiag, zyn_##p* y)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_DIAGONAL_SV_ARGUMENTS)
ZYN_DIA_DIAGONAL_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, svout_seq)
#undef ZYN_KERNEL
#define ZYN_DIA_DIAGONAL_SM_ARGUMENTS(p, Int) \
    (const Int* m, const Int* n, ZYN_DIA_ARRAYS(p, Int), const Int* ndiag, zyn_##p* y, const Int* ldy)
#define ZYN_KERNEL(p, code) ZYN_DECLARE_KERNEL(p, code, ZYN_DIA_DIAGONAL_SM_ARGUMENTS)
ZYN_DIA_DIAGONAL_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, smout_seq)
#undef ZYN_KERNEL

/* clang-format on */

#ifdef __cplusplus
}
#endif

#endif
