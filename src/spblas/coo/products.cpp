// y += alpha op(A) x and C += alpha op(A) B: which computation each name of the lists stands for.
#include "spblas/coo/product.h"
#include "spblas/rows.h"
#include "zyn/spblas_coo.h"

namespace zyn::spblas {
namespace {

// Turns each name into a product over coordinate entries. The name, as a string, becomes the
// Kernel, here an ordinary argument, so its kind is looked at while running. multiply_vector and
// multiply_columns work out which entries and columns take part and return early when nothing
// would be added. multiply then adds the entries and, for a unit diagonal, alpha x on top.
template <bool row_major, class Span, class T, class Int>
void multiply(Kernel k, Coo<T, Int> a, Range entries, const Int* m, T alpha, Span columns, Dense<row_major, const T> x,
              Dense<row_major, T> y)
{
    if constexpr (std::is_same_v<Span, One>)
        add_entries(k, a, entries, alpha, x, y);
    else if (k.kind == 'g')
        add_entries<true>(k, a, entries, alpha, columns, x, y);
    else
        add_entries<false>(k, a, entries, alpha, columns, x, y);
    if (k.unit()) add_scaled(*m, columns, alpha, x, y);
}

template <class T, class Int>
void multiply_vector(Kernel k, const Int* first, const Int* last, const Int* m, const Int*, const T* alpha,
                     const T* val, const Int* rowind, const Int* colind, const Int* nnz, const T* x, T* y)
{
    // Stays empty for a unit diagonal, which needs no stored entry.
    Range entries = {};
    // These kinds take all nnz entries and ignore first and last. The others take a 1-based,
    // inclusive range: first = 3 and last = 5 give {2, 5}, the entries 2, 3 and 4.
    if (k.kind == 't' || (k.kind == 'd' && !k.unit()) || (k.kind == 'g' && k.base == '0'))
        entries = {0, *nnz};
    else if (k.kind != 'd')
        entries = {*first - Index(1), *last};
    // Without entries a unit diagonal still owes alpha x for its m rows.
    if (entries.begin >= entries.end && (!k.unit() || *m < 1)) return;
    multiply(k, Coo<T, Int>{val, rowind, colind, k.base - '0'}, entries, m, *alpha, One(), vector(x), vector(y));
}

template <class T, class Int>
void multiply_columns(Kernel k, const Int* first, const Int* last, const Int* m, const Int*, const T* alpha,
                      const T* val, const Int* rowind, const Int* colind, const Int* nnz, const T* b, const Int* ldb,
                      T* c, const Int* ldc)
{
    const Range columns = {*first - Index(1), *last};
    if (columns.begin >= columns.end) return;
    // Here first and last choose columns, so they don't limit the entries.
    const Range entries = {0, k.kind == 'd' && k.unit() ? 0 : *nnz};
    if (entries.begin >= entries.end && (!k.unit() || *m < 1)) return;
    const auto run = [&]<bool row_major>() {
        multiply(k, Coo<T, Int>{val, rowind, colind, k.base - '0'}, entries, m, *alpha, columns,
                 Dense<row_major, const T>{b, *ldb}, Dense<row_major, T>{c, *ldc});
    };
    const bool vectors = *ldb == 1 && *ldc == 1;  // which lie the same in either order
    k.row_major() && !vectors ? run.template operator()<true>() : run.template operator()<false>();
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define ZYN_KERNEL(p, code)                          \
    ZYN_DEFINE_KERNEL(p, code, ZYN_COO_MV_ARGUMENTS, \
                      multiply_vector(#p #code, first, last, m, k, alpha, val, rowind, colind, nnz, x, y))
// The list picks up ZYN_KERNEL as defined at this point, so it must expand before the #undef.
ZYN_COO_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                                \
    ZYN_DEFINE_KERNEL(p, code, ZYN_COO_MV_WHOLE_ARGUMENTS, \
                      multiply_vector(#p #code, m, m, m, k, alpha, val, rowind, colind, nnz, x, y))
ZYN_COO_MV_WHOLE(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                          \
    ZYN_DEFINE_KERNEL(p, code, ZYN_COO_MM_ARGUMENTS, \
                      multiply_columns(#p #code, first, last, m, k, alpha, val, rowind, colind, nnz, b, ldb, c, ldc))
ZYN_COO_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
