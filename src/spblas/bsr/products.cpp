// Products with whole matrices of blocks: zyn_spblas_?bsrmm… and zyn_spblas_cspblas_?bsrmm….
#include "base/export.h"
#include "spblas/bsr/product.h"
#include "spblas/bsr/row_major.h"
#include "zyn/spblas_bsr.h"

namespace zyn::spblas {
namespace {

constexpr Selection general(bool direct) { return {Selection::all, Selection::whole, direct, !direct}; }
constexpr Selection diagonal() { return {Selection::diagonal, Selection::entries, true, false}; }
constexpr Selection skew(bool lower)
{
    return {lower ? Selection::lower : Selection::upper, Selection::strictly_mirrored, true, true, true};
}
constexpr Selection symmetric(bool lower, bool with_diagonal)
{
    return {lower ? Selection::lower : Selection::upper, with_diagonal ? Selection::mirrored : Selection::none, true,
            true};
}
constexpr Selection triangular(bool direct, bool lower, bool stored)
{
    return {lower ? Selection::lower : Selection::upper, stored ? Selection::triangle : Selection::ones, direct,
            !direct};
}

/// With base 1 the operands lie column by column, and alpha goes to each term of a double-complex sum.
template <class T, class Int>
void multiply_by_columns(Selection k, const Int* mb, Index n, const Int* lb, const T* alpha, const T* val,
                         const Int* indx, const Int* pntrb, const Int* pntre, const T* b, const Int* ldb, T* c,
                         const Int* ldc)
{
    if (*mb < 1 || *lb < 1 || n < 1) return;
    const bool one = n == 1;
    multiply<true, T, Int>(k, one && !std::is_same_v<T, zyn_z> ? Order::usual : Order::plain,
                           {*lb, val, indx, pntrb, pntre, 1}, *mb, *alpha, n, b, one ? 0 : *ldb, c, one ? 0 : *ldc);
}

/// All other products with base 1 take a single vector, and neither n nor ldb.
template <class T, class Int>
void multiply_vector(Selection k, const Int* mb, const Int*, const Int* lb, const T* alpha, const T* val,
                     const Int* indx, const Int* pntrb, const Int* pntre, const T* b, const Int*, T* c)
{
    multiply_by_columns<T, Int>(k, mb, 1, lb, alpha, val, indx, pntrb, pntre, b, nullptr, c, nullptr);
}

/// With base 0 they lie row by row.
template <class T, class Int>
void multiply_by_rows(Selection k, const Int* mb, const Int* n, const Int* lb, const T* alpha, const T* val,
                      const Int* indx, const Int* pntrb, const Int* pntre, const T* b, const Int* ldb, T* c,
                      const Int* ldc)
{
    if (*mb < 1 || *lb < 1 || *n < 1) return;
    const Bsr<T, Int> a(*lb, val, indx, pntrb, pntre, 0);
    if (*n == 1)
        multiply<false, T, Int>(k, Order::usual, a, *mb, *alpha, 1, b, 0, c, 0);
    else
        multiply_rows<T, Int>(k, a, *mb, *alpha, *n, b, *ldb, c, *ldc);
}

/// A diagonal of ones: the matrix isn't read.
template <class T, class Int>
void add_operand(const Int* mb, Index n, const Int* lb, const T* alpha, const T* b, const Int* ldb, T* c,
                 const Int* ldc)
{
    if (*mb < 1 || *lb < 1 || n < 1) return;
    const Index rows = Index(*mb) * *lb;
    if (n == 1)
        add_scaled(1, rows, *alpha, b, 0, c, 0);
    else
        add_scaled(rows, n, *alpha, b, *ldb, c, *ldc);
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define VECTOR(selection) multiply_vector(selection, mb, n, lb, alpha, val, indx, pntrb, pntre, b, ldb, c)
#define ROWS(selection) multiply_by_rows(selection, mb, n, lb, alpha, val, indx, pntrb, pntre, b, ldb, c, ldc)

#define ROUTINES(p, Int, width)                                                                                       \
    ZYN_EXPORT void zyn_spblas_##width##p##bsrmmgen(const Int* op, ZYN_BSR_VECTORS(p, Int))                           \
    {                                                                                                                 \
        VECTOR(general(*op == 1));                                                                                    \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##p##bsrmmdiag(const Int* diag, ZYN_BSR_VECTORS(p, Int))                        \
    {                                                                                                                 \
        if (*diag == 1)                                                                                               \
            VECTOR(diagonal());                                                                                       \
        else                                                                                                          \
            add_operand<zyn_##p, Int>(mb, 1, lb, alpha, b, nullptr, c, nullptr);                                      \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##p##bsrmmskew(const Int* uplo, ZYN_BSR_VECTORS(p, Int))                        \
    {                                                                                                                 \
        VECTOR(skew(*uplo == 1));                                                                                     \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##p##bsrmmsym(const Int* uplo, const Int* diag, ZYN_BSR_COLUMNS(p, Int))        \
    {                                                                                                                 \
        multiply_by_columns(symmetric(*uplo == 1, *diag != 0), mb, *n, lb, alpha, val, indx, pntrb, pntre, b, ldb, c, \
                            ldc);                                                                                     \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##p##bsrmmtr(const Int* op, const Int* uplo, const Int* diag,                   \
                                                   ZYN_BSR_VECTORS(p, Int))                                           \
    {                                                                                                                 \
        VECTOR(triangular(*op == 1, *uplo == 1, *diag == 1));                                                         \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##cspblas_##p##bsrmmgen(const Int* op, ZYN_BSR_COLUMNS(p, Int))                 \
    {                                                                                                                 \
        ROWS(general(*op == 1));                                                                                      \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##cspblas_##p##bsrmmdiag(const Int* diag, ZYN_BSR_COLUMNS(p, Int))              \
    {                                                                                                                 \
        if (*diag == 1)                                                                                               \
            ROWS(diagonal());                                                                                         \
        else                                                                                                          \
            add_operand(mb, *n, lb, alpha, b, ldb, c, ldc);                                                           \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##cspblas_##p##bsrmmskew(const Int* uplo, ZYN_BSR_COLUMNS(p, Int))              \
    {                                                                                                                 \
        ROWS(skew(*uplo == 1));                                                                                       \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##cspblas_##p##bsrmmsym(const Int* uplo, const Int* diag,                       \
                                                              ZYN_BSR_COLUMNS(p, Int))                                \
    {                                                                                                                 \
        ROWS(symmetric(*uplo == 1, *diag != 0));                                                                      \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##cspblas_##p##bsrmmtr(const Int* op, const Int* uplo, const Int* diag,         \
                                                             ZYN_BSR_COLUMNS(p, Int))                                 \
    {                                                                                                                 \
        ROWS(triangular(*op == 1, *uplo == 1, *diag == 1));                                                           \
    }
ZYN_ALL_TYPES(ROUTINES)
