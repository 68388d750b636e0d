// op(A) x = y, solved in place: which computation each name of the lists stands for.
#include "spblas/coo/solve.h"
#include "zyn/spblas_coo.h"

namespace zyn::spblas {
namespace {

// Solves in place in y, by a way that depends on how the entries lie. A diagonal matrix divides
// entry by entry. A triangle is solved straight from its arrays if they are in order, otherwise
// from a sorted copy, or without memory for one by searching all entries for each row.
// solve_vector and solve_columns check the sizes and wrap y first.
template <bool row_major, class Span, class T, class Int>
void solve(Kernel k, const Int* m, const T* val, const Int* rowind, const Int* colind, const Int* nnz, Span columns,
           Dense<row_major, T> y)
{
    const Index count = std::max<Index>(*nnz, 0);
    const Coo<T, Int> a = {val, rowind, colind, k.base - '0'};
    if (k.kind == 'd') {
        // Runs once per entry, not per row: a row without a diagonal entry keeps its y, and one
        // with the diagonal entries 2 and 4 ends as y / 8.
        const auto divide = [&](Index, Index e, auto y) {
            if (a.row(e) != a.column(e)) return;
            const Divisor<T, false> divisor(a.value(e, k.conjugate()));
            y.set(a.row(e), divisor.divide(y[a.row(e)]));
        };
        for_rows(
            {0, count}, columns, [](Index e) { return e; }, divide, y);
    } else if (lie_in_order(a, count)) {
        // The order is strict: two entries with the same row and column fail the check and get
        // sorted.
        solve_ordered(k, a, count, *m, columns, y);
    } else if (!solve_sorted(k, a, count, *m, columns, y)) {
        // solve_sorted fails before it writes to y, so the right-hand side is still whole here.
        solve_unsorted(k, a, count, *m, columns, y);
    }
}

template <class T, class Int>
void solve_vector(Kernel k, const Int* m, const Int*, const T*, const T* val, const Int* rowind, const Int* colind,
                  const Int* nnz, const T*, T* y)
{
    // A triangle with nnz = 0 must still run over its m rows.
    if ((k.kind == 'd' ? *nnz : *m) > 0) solve(k, m, val, rowind, colind, nnz, One(), vector(y));
}

template <class T, class Int>
void solve_columns(Kernel k, const Int* first, const Int* last, const Int* m, const Int*, const T*, const T* val,
                   const Int* rowind, const Int* colind, const Int* nnz, T* y, const Int* ldy)
{
    const Range columns = {*first - Index(1), *last};
    if (columns.begin >= columns.end || (k.kind == 'd' ? *nnz : *m) < 1) return;
    if (k.row_major())
        solve(k, m, val, rowind, colind, nnz, columns, Dense<true, T>{y, *ldy});
    else
        solve(k, m, val, rowind, colind, nnz, columns, Dense<false, T>{y, *ldy});
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define ZYN_KERNEL(p, code)                          \
    ZYN_DEFINE_KERNEL(p, code, ZYN_COO_SV_ARGUMENTS, \
                      solve_vector(#p #code, m, k, alpha, val, rowind, colind, nnz, x, y))
ZYN_COO_SV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                          \
    ZYN_DEFINE_KERNEL(p, code, ZYN_COO_SM_ARGUMENTS, \
                      solve_columns(#p #code, first, last, m, k, alpha, val, rowind, colind, nnz, y, ldy))
ZYN_COO_SM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
