// Rows sorted by column.
#include "spblas/arithmetic/row_sort.h"

#include "base/export.h"
#include "zyn/spblas_arithmetic.h"

using namespace zyn::spblas;

// Rows first to last count from 1 and both are included; the sort takes a half-open range from 0,
// so 3 and 5 become {2, 5}: rows 2, 3 and 4. A first beyond last sorts nothing.
#define ROUTINES(p, Int, width)                                                                               \
    ZYN_EXPORT void zyn_spblas_##width##p##sortrow(const Int* first, const Int* last, const Int* ia, Int* ja, \
                                                   zyn_##p* val)                                              \
    {                                                                                                         \
        sort_rows(Rows<zyn_##p, Int>{val, ja, ia}, {*first - zyn::Index(1), *last});                          \
    }
ZYN_ALL_TYPES(ROUTINES)
