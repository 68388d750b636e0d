// Triangular and diagonal systems, and where a triangle's diagonals lie.
#include "spblas/dia/solve.h"
#include "spblas/kernel.h"
#include "zyn/spblas_dia.h"

namespace zyn::spblas {
namespace {

/// Takes what a finder wrote: places in idiag, counted from 1.
template <class T, class Int>
void solve_triangle(Kernel k, Index m, const T* val, Index lval, const Int* idiag, Range columns, Dense<false, T> y,
                    const Int* dfirst, const Int* dlast, const Int* tfirst = nullptr, const Int* tlast = nullptr)
{
    // Places count from 1, so dfirst 3 and dlast 5 give begin 2 and count 3. An empty triangle
    // comes as dlast = dfirst - 1 and gives 0. With no diagonal stored at all, the upper finder
    // that wants a main one writes dfirst 0. Then begin is -1, and dlast - begin would count one
    // diagonal that isn't there.
    const Index begin = *dfirst - Index(1), count = begin < 0 ? 0 : std::max<Index>(*dlast - begin, 0);
    // Both pointers move to the triangle's first diagonal, from which OffDiagonals counts. Where
    // nothing lies above the main diagonal, the upper finder leaves the main one itself in this
    // range. Its distance of 0 makes reach() return m, so no term comes from it.
    const OffDiagonals<T, Int> a = {k.lower(), m, count, lval, val + begin * lval, idiag + begin};
    // The main diagonal ends a lower triangle and begins an upper one. Its place counts from the
    // start of val, not from begin. Unit solves pass neither tfirst nor tlast and upper ones no
    // tlast, so the null defaults must stay unread.
    solve(k, a, k.unit() ? nullptr : val + (*(k.lower() ? tlast : tfirst) - 1) * lval, columns, y);
}

/// Divides by every stored main diagonal.
template <class T, class Int>
void solve_diagonal(Kernel k, Index m, const T* val, Index lval, const Int* idiag, Index ndiag, Range columns,
                    Dense<false, T> y)
{
    // A distance other than 0 ends the inner loop before its first column. Without a stored main
    // diagonal y stays as it is.
    for (Index d = 0; d < ndiag; ++d)
        for (Index j = columns.begin; j < columns.end && idiag[d] == 0; ++j)
            divide_rows(m, val + d * lval, k.conjugate(), y.at(0, j));
}

/// The upper finder with the main diagonal keeps dfirst inside idiag, also where nothing lies above.
template <class Int>
void find_diagonals(bool lower, bool unit, const Int* idiag, const Int* ndiag, Int* dfirst, Int* dlast, Int* tfirst,
                    Int* tlast, Int* missing)
{
    const Int n = *ndiag;
    // Needs the distances in ascending order. For -2, -1, 0, 3 split ends at 3: a lower triangle
    // gets dfirst 1, dlast 2 and tlast 3, an upper one tfirst 3, dfirst 4 and dlast 4.
    Int split = 1;
    while (split <= n && idiag[split - 1] < 0) ++split;
    // When all distances are negative, split is n + 1, past the end of idiag, so the bound is
    // tested first.
    const bool stored = split <= n && idiag[split - 1] == 0;
    *dfirst = lower ? 1 : unit ? split + stored : std::min<Int>(split + 1, n);
    *dlast = lower ? split - 1 : n;
    *tfirst = lower ? 1 : split;
    *tlast = lower ? split : n;
    *missing = unit || stored ? 0 : -1;
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

// The strings of p and code join into the name that Kernel reads at run time, so kernels of one
// type share a body. In smout, columns first to last count from 1 with both ends included: 3 to 5
// become the range {2, 5}. Calls with separate ranges write separate columns of y.
#define SOLVES(p, Int, width, code, PLACES, ...)                                                                 \
    ZYN_EXPORT void zyn_spblas_##width##p##code##__svout_seq(ZYN_DIA_SV(p, Int), PLACES(Int))                    \
    {                                                                                                            \
        if (*m > 0) solve_triangle(#p #code, *m, val, *lval, idiag, {0, 1}, vector(y), __VA_ARGS__);             \
    }                                                                                                            \
    ZYN_EXPORT void zyn_spblas_##width##p##code##__smout_par(ZYN_DIA_SM(p, Int), PLACES(Int))                    \
    {                                                                                                            \
        (void)ndiag;                                                                                             \
        if (*first <= *last && *m > 0)                                                                           \
            solve_triangle<zyn_##p>(#p #code, *m, val, *lval, idiag, {*first - zyn::Index(1), *last}, {y, *ldy}, \
                                    __VA_ARGS__);                                                                \
    }
#define BOTH_WIDTHS(p, ...) SOLVES(p, int64_t, , __VA_ARGS__) SOLVES(p, int32_t, lp64_, __VA_ARGS__)
#define ZYN_KERNEL(p, code) BOTH_WIDTHS(p, code, ZYN_DIA_UNIT_PLACES, dfirst, dlast)
ZYN_DIA_UNIT_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) BOTH_WIDTHS(p, code, ZYN_DIA_UPPER_PLACES, dfirst, dlast, tfirst)
ZYN_DIA_UPPER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) BOTH_WIDTHS(p, code, ZYN_DIA_LOWER_PLACES, dfirst, dlast, tfirst, tlast)
ZYN_DIA_LOWER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                                   \
    ZYN_DEFINE_KERNEL(p, code, ZYN_DIA_DIAGONAL_SV_ARGUMENTS, \
                      if (*m > 0) solve_diagonal<zyn_##p>(#p #code, *m, val, *lval, idiag, *ndiag, {0, 1}, vector(y)))
ZYN_DIA_DIAGONAL_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, svout_seq)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                                   \
    ZYN_DEFINE_KERNEL(p, code, ZYN_DIA_DIAGONAL_SM_ARGUMENTS, \
                      if (*n > 0 && *m > 0)                   \
                          solve_diagonal<zyn_##p>(#p #code, *m, val, *lval, idiag, *ndiag, {0, *n}, {y, *ldy}))
ZYN_DIA_DIAGONAL_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, smout_seq)

#define FINDER(width, Int, triangle, lower, unit)                                         \
    ZYN_EXPORT void zyn_spblas_##width##find_diag_par_##triangle ZYN_DIA_FINDER(Int)      \
    {                                                                                     \
        find_diagonals(lower, unit, idiag, ndiag, dfirst, dlast, tfirst, tlast, missing); \
    }
#define FINDERS(width, Int)              \
    FINDER(width, Int, ln, true, false)  \
    FINDER(width, Int, lu, true, true)   \
    FINDER(width, Int, un, false, false) \
    FINDER(width, Int, uu, false, true)
FINDERS(, int64_t)
FINDERS(lp64_, int32_t)
