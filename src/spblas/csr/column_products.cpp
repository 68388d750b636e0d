// C += alpha op(A) B: which computation each name of the lists stands for.
#include "spblas/csr/general.h"
#include "spblas/csr/triangle.h"
#include "spblas/csr/triangle_columns.h"
#include "spblas/kernel.h"
#include "spblas/rows.h"
#include "zyn/spblas_csr.h"

namespace zyn::spblas {
namespace {

// Adds products with compressed rows to many columns at once. The name is a template argument
// here, so each kernel gets its own instance and the branches on its kind are settled at compile
// time. multiply_range serves general matrices and triangles on a range of columns, multiply_whole
// the diagonal on all n columns. Both wrap the arrays in views and pass them on.
template <Kernel k, class T, class Int>
void multiply_range(const Int* first, const Int* last, const Int* m, const Int*, const T* alpha, const T* val,
                    const Int* indx, const Int* pntrb, const Int* pntre, const T* b, const Int* ldb, T* c,
                    const Int* ldc)
{
    // 1-based and inclusive: first = 2 and last = 4 give {1, 4}, the columns 1, 2 and 3.
    const Range columns = {*first - Index(1), *last};
    if (columns.begin >= columns.end || *m < 1) return;
    // These are rows of A. In a transposed product they index B, while the column numbers of A say
    // which rows of C are written: a_25 adds to row 5 of C from row 2 of B.
    const Range rows = {0, *m};
    const Csr<T, Int, k.conjugate()> a(val, indx, pntrb, pntre, k.base - '0');
    const Dense<k.row_major(), const T> from = {b, *ldb};
    const Dense<k.row_major(), T> to = {c, *ldc};
    if constexpr (k.kind == 'g' && !k.transposed())
        multiply_rows(a, *alpha, rows, columns, from, to);
    else if constexpr (k.kind == 'g')
        multiply_transposed(a, *alpha, rows, columns, from, to);
    else if constexpr (k.transposed())
        multiply_transposed_triangle(a, k.stored(), *alpha, rows, columns, from, to);
    else
        multiply_triangle_columns(a, k.stored(), k.mirror(), *alpha, rows, columns, from, to);
}

template <Kernel k, class T, class Int>
void multiply_whole(const Int* m, const Int* n, const T* alpha, const T* val, const Int* indx, const Int* pntrb,
                    const Int* pntre, const T* b, const Int* ldb, T* c, const Int* ldc)
{
    const Range columns = {0, *n}, rows = {0, *m};
    if (columns.end < 1 || rows.end < 1) return;
    const Dense<k.row_major(), const T> from = {b, *ldb};
    const Dense<k.row_major(), T> to = {c, *ldc};
    // Ones on the diagonal need none of the matrix arrays. Otherwise each row is searched in full,
    // so its entries may lie in any order, and several on the diagonal add up.
    if constexpr (k.unit())
        add_scaled(*m, columns, *alpha, from, to);
    else
        multiply_diagonal(Csr<T, Int, k.conjugate()>(val, indx, pntrb, pntre, k.base - '0'), *alpha, rows, columns,
                          from, to);
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define ZYN_KERNEL(p, code)                                  \
    ZYN_DEFINE_KERNEL(p, code, ZYN_CSR_MM_COLUMNS_ARGUMENTS, \
                      multiply_range<#p #code>(first, last, m, k, alpha, val, indx, pntrb, pntre, b, ldb, c, ldc))
ZYN_CSR_MM_COLUMNS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                          \
    ZYN_DEFINE_KERNEL(p, code, ZYN_CSR_MM_ARGUMENTS, \
                      multiply_whole<#p #code>(m, n, alpha, val, indx, pntrb, pntre, b, ldb, c, ldc))
ZYN_CSR_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
