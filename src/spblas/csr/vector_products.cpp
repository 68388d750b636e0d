// y += alpha op(A) x: which computation each name of the lists stands for.
#include "spblas/csr/general.h"
#include "spblas/csr/mirrored_vector.h"
#include "spblas/csr/triangle.h"
#include "spblas/kernel.h"
#include "spblas/rows.h"
#include "zyn/spblas_csr.h"

namespace zyn::spblas {
namespace {

// Adds alpha op(A) x to y, with the computation chosen at compile time from the kernel.
// multiply_range serves a span of rows for general, triangular and mirrored kinds; multiply_whole
// runs over all m rows for transposed general, diagonal and transposed triangular ones. For
// mirrored kinds, surplus picks the variant of multiply_mirrored.
constexpr Surplus surplus(Kernel k)
{
    // Tested first, so kind 'a' or a unit diagonal gives scaled whatever the base is.
    if (k.kind == 'a' || k.unit()) return Surplus::scaled;
    return k.base == '1' || (k.kind == 's' && k.op == 'n') ? Surplus::skipped : Surplus::subtracted;
}

template <Kernel k, class T, class Int>
void multiply_range(const Int* first, const Int* last, const Int*, const T* alpha, const T* val, const Int* indx,
                    const Int* pntrb, const Int* pntre, const T* x, T* y)
{
    // One-based and inclusive becomes zero-based and half-open: first = 11, last = 20 give {10,
    // 20}.
    Range rows = {*first - Index(1), *last};
    if (rows.begin >= rows.end) return;
    Csr<T, Int, k.conjugate()> a(val, indx, pntrb, pntre, k.base - '0');
    if constexpr (k.kind == 'g') {
        multiply_rows(a, *alpha, rows, One(), vector(x), vector(y));
    } else if constexpr (k.kind == 't') {
        multiply_triangle(a, k.stored(), *alpha, rows, vector(x), vector(y));
    } else {
        if constexpr (k.kind == 's' && k.op == 'n' && !k.unit()) {  // x and y begin at the first row
            // The matrix has to move before rows is overwritten, since it needs the old begin.
            // Rows {10, 20} then become {0, 10}, and x and y are indexed from zero.
            a.begin_at(rows.begin);
            rows = {0, rows.end - rows.begin};
        }
        multiply_mirrored<surplus(k), k.stored(), k.mirror()>(a, *alpha, rows, x, y);
    }
}

template <Kernel k, class T, class Int>
void multiply_whole(const Int* m, const T* alpha, const T* val, const Int* indx, const Int* pntrb, const Int* pntre,
                    const T* x, T* y)
{
    const Range rows = {0, *m};
    if (rows.end < 1) return;
    // With a unit diagonal op(A) is the identity, so y += alpha x needs none of the matrix arrays.
    if constexpr (k.unit() && k.kind == 'd') {
        add_scaled(*m, One(), *alpha, vector(x), vector(y));
    } else {
        const Csr<T, Int, k.conjugate()> a(val, indx, pntrb, pntre, k.base - '0');
        if constexpr (k.kind == 'g')
            multiply_transposed(a, *alpha, rows, One(), vector(x), vector(y));
        else if constexpr (k.kind == 'd')
            multiply_diagonal(a, *alpha, rows, One(), vector(x), vector(y));
        else
            multiply_transposed_triangle(a, k.stored(), *alpha, rows, One(), vector(x), vector(y));
    }
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

// ZYN_KERNEL must be defined before the list below expands it, and is redefined afterwards for the
// list with other arguments.
#define ZYN_KERNEL(p, code)                               \
    ZYN_DEFINE_KERNEL(p, code, ZYN_CSR_MV_ROWS_ARGUMENTS, \
                      multiply_range<#p #code>(first, last, m, alpha, val, indx, pntrb, pntre, x, y))
ZYN_CSR_MV_ROWS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) \
    ZYN_DEFINE_KERNEL(p, code, ZYN_CSR_MV_ARGUMENTS, multiply_whole<#p #code>(m, alpha, val, indx, pntrb, pntre, x, y))
ZYN_CSR_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
