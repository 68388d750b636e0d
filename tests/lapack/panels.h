// The panel routines of each kind of number.
#pragma once

#include "blas/level2/matrix.h"
#include "zyn/lapack.h"

namespace level2_tests {

// Gives the three panel routines one name for each number type, so typed tests can call them
// through T; a type without a specialization doesn't compile.
template <class T>
struct Panels;
#define PANELS(p, kind)                                           \
    template <>                                                   \
    struct Panels<zyn_##p> {                                      \
        static constexpr auto mv = zyn_lapack_ps_##kind##mv_nb;   \
        static constexpr auto r2 = zyn_lapack_ps_##kind##r2_nb;   \
        static constexpr auto r2k = zyn_lapack_ps_##kind##r2k_nb; \
    };
// Real kinds take symmetric routines, complex ones Hermitian.
PANELS(s, ssy)
PANELS(d, dsy)
PANELS(c, che)
PANELS(z, zhe)
#undef PANELS

}  // namespace level2_tests
