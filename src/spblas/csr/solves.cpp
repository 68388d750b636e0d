// op(A) x = y: which computation each name of the lists stands for.
#include "spblas/csr/solve.h"
#include "spblas/kernel.h"
#include "zyn/spblas_csr.h"

namespace zyn::spblas {
namespace {

// Solves op(A) x = y in place: y holds the right-hand side on entry and the solution on return.
// The kernel k is a template argument, so each exported name compiles to a single solver, with
// conjugation and index base fixed in its matrix view. solve_vector passes one column and
// solve_columns a range of them, and both end in solve.
template <Kernel k, bool row_major, class Span, class T, class Int>
void solve(Index m, Span columns, const T* alpha, const T* val, const Int* indx, const Int* pntrb, const Int* pntre,
           Dense<row_major, T> y)
{
    if (m < 1) return;
    const Csr<T, Int, k.conjugate()> a(val, indx, pntrb, pntre, k.base - '0');
    // Only the diagonal solver receives alpha; the triangular ones run without it.
    if constexpr (k.kind == 'd')
        solve_diagonal(a, *alpha, m, columns, y);
    else if constexpr (k.transposed())
        solve_transposed(a, k.lower(), k.unit(), m, columns, y);
    else if constexpr (k.lower())
        solve_lower<k.unit()>(a, m, columns, y);
    else
        solve_upper(a, k.unit(), m, columns, y);
}

template <Kernel k, class T, class Int>
void solve_vector(const Int* m, const T* alpha, const T* val, const Int* indx, const Int* pntrb, const Int* pntre, T* y)
{
    solve<k>(*m, One(), alpha, val, indx, pntrb, pntre, vector(y));
}

template <Kernel k, class T, class Int>
void solve_columns(const Int* first, const Int* last, const Int* m, const Int*, const T* alpha, const T* val,
                   const Int* indx, const Int* pntrb, const Int* pntre, T* y, const Int* ldy)
{
    // first counts from one and last is inclusive, so first = 3 and last = 5 give {2, 5}, the
    // columns 2, 3 and 4 counted from zero.
    const Range columns = {*first - Index(1), *last};
    if (columns.begin >= columns.end || *m < 1) return;
    solve<k>(*m, columns, alpha, val, indx, pntrb, pntre, Dense<k.row_major(), T>{y, *ldy});
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

// The two literals #p #code join into one string, from which the template argument k is built at
// compile time.
#define ZYN_KERNEL(p, code) \
    ZYN_DEFINE_KERNEL(p, code, ZYN_CSR_SV_ARGUMENTS, solve_vector<#p #code>(m, alpha, val, indx, pntrb, pntre, y))
ZYN_CSR_SV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                                  \
    ZYN_DEFINE_KERNEL(p, code, ZYN_CSR_SM_COLUMNS_ARGUMENTS, \
                      solve_columns<#p #code>(first, last, m, n, alpha, val, indx, pntrb, pntre, y, ldy))
ZYN_CSR_SM_COLUMNS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
