// Products C += alpha A B with a matrix in skyline storage. A profile acts as a row of A, as a column, or as both.
#include "base/export.h"
#include "spblas/skyline/profiles.h"
#include "zyn/spblas_skyline.h"

namespace zyn::spblas {
namespace {

// Adds alpha A B to C, one profile of A and one column of B and C at a time. The exported routines
// pack their arguments into Operands, and its loop hands each profile with a pair of columns to
// the action of a triangular, symmetric or skew product. As a row, a profile gathers from b into
// c[i]; as a column, it scatters b[i] over a stretch of c. Symmetric and skew products do both,
// which supplies the half that isn't stored. C is only added to, so the caller must have scaled or
// cleared it before.
template <class T, class Int>
struct Operands {
    // A has m profiles, and B and C have n columns each.
    Index m, n;
    const T* val;
    // Holds m + 1 offsets that may count from any base, since profile() subtracts the first one.
    const Int* pntr;
    const T* b;
    Index ldb;
    T* c;
    Index ldc;

    /// act(profile, i, column of b, column of c) for each profile i and all columns
    template <class Act>
    void each(Act act) const
    {
        for (Index i = 0; i < m; ++i)
            for (Index j = 0; j < n; ++j) act(profile(val, pntr, i), i, b + j * ldb, c + j * ldc);
    }
};

template <class T>
void act_as_row(Profile<T> a, Index count, T factor, Index i, const T* b, T* c)
{
    // With i = 4 and three entries the profile starts at 2, so columns 2, 3 and 4 meet b[2] to
    // b[4]. The diagonal comes last, so a count one less leaves out just that.
    c[i] += factor * dot(count, b + a.start, a.entries);
}
template <class T>
void act_as_column(Profile<T> a, Index count, T factor, Index i, const T* b, T* c)
{
    // The same entries now lie in column i, in the rows from a.start on.
    axpy(count, factor * b[i], a.entries, c + a.start);
}

/// `left_out` is 1 when the diagonal doesn't count.
template <class T, class Int>
void triangular(bool transposed, Index left_out, T alpha, const Operands<T, Int>& operands)
{
    operands.each([&](Profile<T> a, Index i, const T* b, T* c) {
        (transposed ? act_as_column<T> : act_as_row<T>)(a, a.length - left_out, alpha, i, b, c);
    });
}

template <class T, class Int>
void symmetric(Index left_out, T alpha, const Operands<T, Int>& operands)
{
    operands.each([&](Profile<T> a, Index i, const T* b, T* c) {
        act_as_row(a, a.length - left_out, alpha, i, b, c);
        // The diagonal is always left out here: the row above has already taken it where it
        // counts, and a second time would double it.
        act_as_column(a, a.length - 1, alpha, i, b, c);
    });
}

template <class T, class Int>
void skew(bool transposed, T alpha, const Operands<T, Int>& operands)
{
    // The transpose of a skew matrix is its negative, so a change of sign does for transposing.
    const T factor = transposed ? T() - alpha : alpha;
    operands.each([&](Profile<T> a, Index i, const T* b, T* c) {
        if (a.length == 1) return;
        act_as_row(a, a.length - 1, factor, i, b, c);
        // The mirrored entry has the opposite sign. With factor 1, a stored 3 in row 2, column 0
        // adds 3 b[0] to c[2] and takes 3 b[2] from c[0].
        act_as_column(a, a.length - 1, T() - factor, i, b, c);
    });
}

}  // namespace
}  // namespace zyn::spblas

#define OPERANDS(p, Int) \
    zyn::spblas::Operands<zyn_##p, Int> { *m, *n, val, pntr, b, *ldb, c, *ldc }
// Profiles act as columns when exactly one of form and op is 0, and as rows when both or neither
// are. The symmetric product needs neither argument, as transposing leaves A unchanged.
#define ROUTINES(p, Int, width)                                                                                    \
    ZYN_EXPORT void zyn_spblas_##width##p##skymmgk(const Int* form, const void*, const Int* m, const Int* n,       \
                                                   const Int* op, const Int* nonunit, ZYN_SKYLINE_PRODUCT(p, Int)) \
    {                                                                                                              \
        if (*m > 0 && *n > 0)                                                                                      \
            zyn::spblas::triangular((*form == 0) != (*op == 0), *nonunit == 0, *alpha, OPERANDS(p, Int));          \
    }                                                                                                              \
    ZYN_EXPORT void zyn_spblas_##width##p##skymmsk(const void*, const Int* m, const Int* n, const Int* nonunit,    \
                                                   ZYN_SKYLINE_PRODUCT(p, Int))                                    \
    {                                                                                                              \
        if (*m > 0 && *n > 0) zyn::spblas::symmetric(*nonunit == 0, *alpha, OPERANDS(p, Int));                     \
    }                                                                                                              \
    ZYN_EXPORT void zyn_spblas_##width##p##skymmkk(const Int* form, const void*, const Int* m, const Int* n,       \
                                                   const Int* op, ZYN_SKYLINE_PRODUCT(p, Int))                     \
    {                                                                                                              \
        if (*m > 0 && *n > 0) zyn::spblas::skew((*form == 0) != (*op == 0), *alpha, OPERANDS(p, Int));             \
    }
ZYN_ALL_TYPES(ROUTINES)
