// Single numbers and vectors for callers that don't know the kind of number.
#include <algorithm>

#include "base/export.h"
#include "base/scalar.h"
#include "zyn/spblas_tools.h"

// Sets a number to one, negates it, tests it or clears a vector, all through pointers and for each
// type in the list. Negating subtracts from zero, so zero stays +0. The test is a negated
// comparison, so a real NaN counts as nonzero and -0 as zero. A negative n clears nothing.
#define ROUTINES(p, Int, width)                                                               \
    ZYN_EXPORT void zyn_spblas_##width##p##ones(zyn_##p* x) { *x = zyn::number<zyn_##p>(1); } \
    ZYN_EXPORT void zyn_spblas_##width##p##neones(zyn_##p* x) { *x = zyn_##p() - *x; }        \
    ZYN_EXPORT void zyn_spblas_##width##p##zerocheck(const zyn_##p* x, Int* nonzero)          \
    {                                                                                         \
        *nonzero = !(*x == zyn_##p());                                                        \
    }                                                                                         \
    ZYN_EXPORT void zyn_spblas_##width##p##zeros(zyn_##p* x, const Int* n)                    \
    {                                                                                         \
        std::fill_n(x, std::max<zyn::Index>(*n, 0), zyn_##p());                               \
    }
ZYN_ALL_TYPES(ROUTINES)
