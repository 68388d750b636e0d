// Triangular and diagonal systems, and where a triangle's diagonals lie.
#include "spblas/dia/solve.h"
#include "spblas/kernel.h"
#include "zyn/spblas_dia.h"

namespace zyn::spblas {
namespace {

/// Takes what a finder wrote: places in idiag, counted from 1.
template <class T, class Int>
void solve_triangle(Kernel k, Index m, const T* val, Index lval, const Int* idiag, Sides<T> sides, Index dfirst,
                    Index dlast, const Int* tfirst, const Int* tlast)
{
    const Index count = dfirst < 1 ? 0 : std::max<Index>(dlast - dfirst + 1, 0);
    const OffDiagonals<T, Int> a = {k.lower(), m, count, lval, val + (dfirst - 1) * lval, idiag + (dfirst - 1)};
    solve(k, a, k.unit() ? nullptr : val + (*(k.lower() ? tlast : tfirst) - 1) * lval, sides);
}

template <class T, class Int>
void solve_vector(Kernel k, const Int* m, const T* val, const Int* lval, const Int* idiag, T* y, const Int* dfirst,
                  const Int* dlast, const Int* tfirst = nullptr, const Int* tlast = nullptr)
{
    solve_triangle(k, *m, val, *lval, idiag, {{0, 1}, y, 0}, *dfirst, *dlast, tfirst, tlast);
}

template <class T, class Int>
void solve_columns(Kernel k, const Int* first, const Int* last, const Int* m, const T* val, const Int* lval,
                   const Int* idiag, const Int*, T* y, const Int* ldy, const Int* dfirst, const Int* dlast,
                   const Int* tfirst = nullptr, const Int* tlast = nullptr)
{
    solve_triangle(k, *m, val, *lval, idiag, {{*first - Index(1), *last}, y, *ldy}, *dfirst, *dlast, tfirst, tlast);
}

/// Divides by every stored main diagonal.
template <class T, class Int>
void solve_diagonal(Kernel k, Index m, const T* val, Index lval, const Int* idiag, Index ndiag, Sides<T> sides)
{
    for (Index d = 0; d < ndiag; ++d)
        for (Index j = sides.columns.begin; j < sides.columns.end && idiag[d] == 0; ++j)
            divide_rows(m, val + d * lval, k.conjugate(), sides.y + j * sides.ldy);
}

/// The upper finder with the main diagonal keeps dfirst inside idiag, also where nothing lies above.
template <class Int>
void find_diagonals(bool lower, bool unit, const Int* idiag, const Int* ndiag, Int* dfirst, Int* dlast, Int* tfirst,
                    Int* tlast, Int* missing)
{
    const Int n = *ndiag;
    Int split = 1;
    while (split <= n && idiag[split - 1] < 0) ++split;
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

#define ZYN_KERNEL(p, code) \
    ZYN_DEFINE_KERNEL(p, code, ZYN_DIA_UNIT_SV_ARGUMENTS, solve_vector(#p #code, m, val, lval, idiag, y, dfirst, dlast))
ZYN_DIA_UNIT_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, svout_seq)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                               \
    ZYN_DEFINE_KERNEL(p, code, ZYN_DIA_UNIT_SM_ARGUMENTS, \
                      solve_columns(#p #code, first, last, m, val, lval, idiag, ndiag, y, ldy, dfirst, dlast))
ZYN_DIA_UNIT_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, smout_par)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                                \
    ZYN_DEFINE_KERNEL(p, code, ZYN_DIA_UPPER_SV_ARGUMENTS, \
                      solve_vector(#p #code, m, val, lval, idiag, y, dfirst, dlast, tfirst))
ZYN_DIA_UPPER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, svout_seq)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                                \
    ZYN_DEFINE_KERNEL(p, code, ZYN_DIA_UPPER_SM_ARGUMENTS, \
                      solve_columns(#p #code, first, last, m, val, lval, idiag, ndiag, y, ldy, dfirst, dlast, tfirst))
ZYN_DIA_UPPER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, smout_par)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                                \
    ZYN_DEFINE_KERNEL(p, code, ZYN_DIA_LOWER_SV_ARGUMENTS, \
                      solve_vector(#p #code, m, val, lval, idiag, y, dfirst, dlast, tfirst, tlast))
ZYN_DIA_LOWER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, svout_seq)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                  \
    ZYN_DEFINE_KERNEL(                       \
        p, code, ZYN_DIA_LOWER_SM_ARGUMENTS, \
        solve_columns(#p #code, first, last, m, val, lval, idiag, ndiag, y, ldy, dfirst, dlast, tfirst, tlast))
ZYN_DIA_LOWER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, smout_par)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                                   \
    ZYN_DEFINE_KERNEL(p, code, ZYN_DIA_DIAGONAL_SV_ARGUMENTS, \
                      solve_diagonal<zyn_##p>(#p #code, *m, val, *lval, idiag, *ndiag, {{0, 1}, y, 0}))
ZYN_DIA_DIAGONAL_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, svout_seq)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                                   \
    ZYN_DEFINE_KERNEL(p, code, ZYN_DIA_DIAGONAL_SM_ARGUMENTS, \
                      solve_diagonal<zyn_##p>(#p #code, *m, val, *lval, idiag, *ndiag, {{0, *n}, y, *ldy}))
ZYN_DIA_DIAGONAL_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, smout_seq)

#define ZYN_FINDER(code, lower, unit)                                 \
    ZYN_DEFINE_KERNEL(find_diag_par_, code, ZYN_DIA_FINDER_ARGUMENTS, \
                      find_diagonals(lower, unit, idiag, ndiag, dfirst, dlast, tfirst, tlast, missing))
ZYN_FINDER(ln, true, false)
ZYN_FINDER(lu, true, true)
ZYN_FINDER(un, false, false)
ZYN_FINDER(uu, false, true)
