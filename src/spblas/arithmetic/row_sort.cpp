// Rows sorted by column.
#include "spblas/arithmetic/rows.h"
#include "spblas/kernel.h"
#include "zyn/spblas_arithmetic.h"

namespace zyn::spblas {
namespace {

template <class T, class Int>
void sort_rows(Index first, Index last, const Int* ia, Int* ja, T* val)
{
    for (Index i = first - 1; i < last; ++i) sort_row(Rows<T, Int>{val, ja, ia}, i);
}

}  // namespace
}  // namespace zyn::spblas

#define ZYN_KERNEL(p, code) \
    ZYN_DEFINE_KERNEL(p, code, ZYN_SORTROW_ARGUMENTS, zyn::spblas::sort_rows(*first, *last, ia, ja, val))
ZYN_ALL_KINDS(sortrow)
