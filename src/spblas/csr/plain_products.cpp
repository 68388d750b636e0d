// Two products without alpha that take the m + 1 row positions as one array.
#include "base/export.h"
#include "spblas/csr/matrix.h"
#include "spblas/kernel.h"
#include "zyn/spblas_csr.h"

namespace zyn::spblas {
namespace {

// Two products with compressed rows whose ends are the next row's starts, ia + 1. gemv overwrites
// y in the rows first to last, while symmvs adds to y and lets each stored entry beside the
// diagonal act for its mirror image too.
template <class T, class Int>
void gemv(const Int* first, const Int* last, const Int*, const T*, const T* val, const Int* indx, const Int* ia,
          const Int*, const T* x, T* y)
{
    if (*last < *first) return;
    const Csr<T, Int> a(val, indx, ia, ia + 1, 1);
    for (Index i = *first - Index(1); i < *last; ++i) {
        const auto [begin, end] = a(i);
        const auto term = [&](Index p) { return a.values[p] * x[a.column(p)]; };
        T sum = 0;
        Index p = begin;
        // One running sum, unlike the four in row_sum; another grouping could round differently. A
        // row of 7 chains four terms, then adds (t4 + t5) + t6 at once.
        for (; end - p >= 4; p += 4) sum = (((sum + term(p)) + term(p + 1)) + term(p + 2)) + term(p + 3);
        // What is left over is summed by itself.
        if (end - p == 3) sum += (term(p) + term(p + 1)) + term(p + 2);
        if (end - p == 2) sum += term(p) + term(p + 1);
        if (end - p == 1) sum += term(p);
        // An empty row sets y to 0.
        y[i] = sum;
    }
}

// The diagonal entry is looked for at one end of the row only, the last if *diagonal_last is not
// 0, otherwise the first.
template <class T, class Int>
void symmvs(const Int* diagonal_last, const Int* n, const T* val, const Int* indx, const Int* ia, const T* x, T* y,
            const Int*, const Int* base)
{
    if (*n < 1) return;
    Csr<T, Int> a(val, indx, ia, ia + 1, *base);
    a.origin = 0;
    for (Index i = 0; i < *n; ++i) {
        auto row = a(i);
        if (row.begin < row.end) {
            const Index diagonal = *diagonal_last ? row.end - 1 : row.begin;
            if (a.column(diagonal) == i) {
                // Taken out of the row after this, or it would count twice below.
                y[i] += a.values[diagonal] * x[i];
                *diagonal_last ? --row.end : ++row.begin;
            }
        }
        // An entry a_20 = 5 adds 5 x_2 to y_0 here and 5 x_0 to y_2 in the row sum.
        for (Index p = row.begin; p < row.end; ++p) y[a.column(p)] += a.values[p] * x[i];
        y[i] += row_sum(a, row, x);
    }
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

ZYN_DEFINE_KERNEL(d, csr1ng__f__gemvout_par, ZYN_CSR_GEMV_ARGUMENTS,
                  gemv(first, last, m, alpha, val, indx, ia, unused, x, y))
ZYN_DEFINE_KERNEL(d, csrsymmvs, ZYN_CSR_SYMMVS_ARGUMENTS, symmvs(diagonal_last, n, val, indx, ia, x, y, unused, base))
