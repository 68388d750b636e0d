// Rows sorted by column.
#include "base/export.h"
#include "spblas/arithmetic/rows.h"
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

#define ROUTINES(p, Int, width)                                                                               \
    ZYN_EXPORT void zyn_spblas_##width##p##sortrow(const Int* first, const Int* last, const Int* ia, Int* ja, \
                                                   zyn_##p* val)                                              \
    {                                                                                                         \
        zyn::spblas::sort_rows(*first, *last, ia, ja, val);                                                   \
    }
ZYN_ALL_TYPES(ROUTINES)
