// Products with whole matrices of blocks: zyn_spblas_?bsrmm… and zyn_spblas_cspblas_?bsrmm….
#include "base/export.h"
#include "spblas/bsr/product.h"
#include "spblas/rows.h"
#include "zyn/spblas_bsr.h"

namespace zyn::spblas {
namespace {

// Every stored block counts, diagonal ones with all their entries. Just one of the two directions
// is set, so a block is used once.
constexpr Selection general(bool direct) { return {Selection::all, Selection::whole, direct, !direct}; }
// One triangle of blocks is read, and each of its blocks serves twice: as stored, and transposed
// with its sign turned, which the last true asks for. Entries on the diagonal itself are left out
// even if the matrix holds them.
constexpr Selection skew(bool lower)
{
    return {lower ? Selection::lower : Selection::upper, Selection::strictly_mirrored, true, true, true};
}
// Both directions are set because the other triangle is the mirror image of the one that is read.
// Without the diagonal, diagonal blocks are dropped whole, with the entries beside their diagonal
// too: for size 2 all four entries, not just two.
constexpr Selection symmetric(bool lower, bool with_diagonal)
{
    return {lower ? Selection::lower : Selection::upper, with_diagonal ? Selection::mirrored : Selection::none, true,
            true};
}
// One direction only, so nothing is mirrored. lower speaks of the matrix as stored: with lower set
// and direct not, the product is with an upper triangle.
constexpr Selection triangular(bool direct, bool lower, bool stored)
{
    return {lower ? Selection::lower : Selection::upper, stored ? Selection::triangle : Selection::ones, direct,
            !direct};
}

/// With base 1 the operands lie column by column, with base 0 row by row. Single vectors have no ldb and ldc.
template <Index base, class T, class Int>
void multiply_operand(Selection k, const Int* mb, Index n, const Int* lb, const T* alpha, const T* val, const Int* indx,
                      const Int* pntrb, const Int* pntre, const T* b, const Int* ldb, T* c, const Int* ldc)
{
    // Such sizes leave C as it was. The test comes before alpha, ldb and ldc are read, so these
    // pointers aren't followed when there is nothing to do.
    if (*mb < 1 || *lb < 1 || n < 1) return;
    constexpr bool by_columns = base == 1;
    const Bsr<T, Int> a(*lb, val, indx, pntrb, pntre, base);
    // This branch mustn't read ldb or ldc: multiply_one passes null for both, and always comes
    // here because its n is 1.
    if (n == 1)
        multiply_vector<by_columns>(k, a, *mb, *alpha, b, c);
    else
        multiply_columns<by_columns>(k, a, *mb, *alpha, n, {b, *ldb}, {c, *ldc});
}

/// With base 1 all but the symmetric products take a single vector, and neither n nor ldb.
template <class T, class Int>
void multiply_one(Selection k, const Int* mb, const Int*, const Int* lb, const T* alpha, const T* val, const Int* indx,
                  const Int* pntrb, const Int* pntre, const T* b, const Int*, T* c)
{
    // T and Int are spelled out because they can't be deduced from nullptr. The caller's own n is
    // ignored, whatever it holds.
    multiply_operand<1, T, Int>(k, mb, 1, lb, alpha, val, indx, pntrb, pntre, b, nullptr, c, nullptr);
}

/// The diagonal lies alike with either base. Where it isn't taken as stored, it has ones and the matrix isn't read.
template <class T, class Int>
void multiply_diagonal(bool stored, Index base, const Int* mb, Index n, const Int* lb, const T* alpha, const T* val,
                       const Int* indx, const Int* pntrb, const Int* pntre, const T* b, const Int* ldb, T* c,
                       const Int* ldc)
{
    if (*mb < 1 || *lb < 1 || n < 1) return;
    // from and to are the distances between neighbouring rows of B and C. A single vector has its
    // elements side by side, so the distance is 1, and ldb and ldc, which may be null then, aren't
    // read.
    const Index size = *lb, from = n == 1 ? 1 : *ldb, to = n == 1 ? 1 : *ldc;
    // Here C += alpha B. A single vector goes as one row of mb * size elements, 12 for 4 block
    // rows of size 3, so its distances of 0 don't matter; several columns go as mb * size rows of
    // n.
    if (!stored)
        return n == 1 ? add_scaled(1, *mb * size, *alpha, b, 0, c, 0)
                      : add_scaled(*mb * size, n, *alpha, b, from, c, to);
    const CompressedRows<Int> a(indx, pntrb, pntre, base);
    for (Index i = 0; i < *mb; ++i) {
        const Range row = a(i);
        for (Index p = row.begin; p < row.end; ++p) {
            // The loop doesn't stop at a match, so the columns need no order, a diagonal block
            // stored twice is added twice, and a row without one leaves its part of C alone.
            if (a.column(p) != i) continue;
            const T *x = b + i * size * from, *entry = val + p * size * size;
            T* y = c + i * size * to;
            // The next diagonal entry lies size + 1 further on, whether the block is stored by
            // rows or by columns: with size 3 entries 0, 4 and 8 are read. x and y move on by one
            // row each time.
            for (Index r = 0; r < size; ++r, x += from, y += to, entry += size + 1) {
                const T factor = *alpha * *entry;
                for (Index q = 0; q < n; ++q) y[q] += factor * x[q];
            }
        }
    }
}
template <class T, class Int>
void multiply_diagonal(bool stored, const Int* mb, const Int*, const Int* lb, const T* alpha, const T* val,
                       const Int* indx, const Int* pntrb, const Int* pntre, const T* b, const Int*, T* c)
{
    multiply_diagonal<T, Int>(stored, 1, mb, 1, lb, alpha, val, indx, pntrb, pntre, b, nullptr, c, nullptr);
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

// Both macros take mb, lb, alpha and the rest by name from the routine they stand in, so the
// parameter lists must use these very names. VECTOR hands on n and ldb unread, while ROWS reads *n
// at once.
#define VECTOR(selection) multiply_one(selection, mb, n, lb, alpha, val, indx, pntrb, pntre, b, ldb, c)
#define ROWS(selection) multiply_operand<0>(selection, mb, *n, lb, alpha, val, indx, pntrb, pntre, b, ldb, c, ldc)

// op = 1 takes the matrix as stored, any other value its transpose; uplo = 1 means the lower
// triangle, any other value the upper one. diag is read in two ways: the symmetric routines keep
// the diagonal blocks for any value but 0, the triangular and diagonal ones use the stored
// diagonal only for 1. So with diag = 2 bsrmmsym still takes the diagonal, while bsrmmtr puts
// ones.
#define ROUTINES(p, Int, width)                                                                                       \
    ZYN_EXPORT void zyn_spblas_##width##p##bsrmmgen(const Int* op, ZYN_BSR_VECTORS(p, Int))                           \
    {                                                                                                                 \
        VECTOR(general(*op == 1));                                                                                    \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##p##bsrmmdiag(const Int* diag, ZYN_BSR_VECTORS(p, Int))                        \
    {                                                                                                                 \
        multiply_diagonal(*diag == 1, mb, n, lb, alpha, val, indx, pntrb, pntre, b, ldb, c);                          \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##p##bsrmmskew(const Int* uplo, ZYN_BSR_VECTORS(p, Int))                        \
    {                                                                                                                 \
        VECTOR(skew(*uplo == 1));                                                                                     \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##p##bsrmmsym(const Int* uplo, const Int* diag, ZYN_BSR_COLUMNS(p, Int))        \
    {                                                                                                                 \
        multiply_operand<1>(symmetric(*uplo == 1, *diag != 0), mb, *n, lb, alpha, val, indx, pntrb, pntre, b, ldb, c, \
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
        multiply_diagonal(*diag == 1, 0, mb, *n, lb, alpha, val, indx, pntrb, pntre, b, ldb, c, ldc);                 \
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
// Each use of ROUTINES defines ten functions, five for base 1 and five, with cspblas in their
// names, for base 0.
ZYN_ALL_TYPES(ROUTINES)
