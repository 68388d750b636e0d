// x := alpha x, always by multiplication: alpha = 0 turns an infinite element into a NaN.
#include <cstdlib>

#include "base/export.h"
#include "base/lanes.h"
#include "base/scalar.h"
#include "zyn/blas_level1.h"

namespace zyn {
namespace {

template <class T, class Factor>
void scal(Index n, Factor alpha, T* x, Index incx)
{
    // A part of zyn_z fills both lanes as it is loaded. That saves a shuffle: 0.32 us for 1000 numbers instead of 0.37.
    const auto scale = [=](T& x) {
        if constexpr (std::is_same_v<Factor, zyn_z>)
            store(&x.re,
                  fill(x.re) * Lanes<double>{alpha.re, alpha.im} + fill(x.im) * Lanes<double>{-alpha.im, alpha.re});
        else
            x = alpha * x;
    };
    const Index step = std::abs(incx);
    Index i = 0;
    if constexpr (std::is_same_v<Factor, zyn_c>) {
        // Two at once, swapped by an instruction that copies: 0.15 us for 1000 numbers instead of 0.17.
        const auto re = fill(alpha.re), im = fill(alpha.im);
        const Index paired = step == 1 ? n - n % 2 : 0;
#pragma GCC unroll 4
        for (; i < paired; i += 2) {
            const auto pair = load(&x[i].re);
            const Lanes<float> swapped = _mm_castsi128_ps(_mm_shuffle_epi32(_mm_castps_si128(pair), 0b10110001));
            store(&x[i].re, subtract_add(re * pair, im * swapped));
        }
    }
    if (step == 1)
#pragma GCC unroll 4
        for (; i < n; ++i) scale(x[i]);
    else
        for (; i < n; ++i) scale(x[i * step]);
}

}  // namespace
}  // namespace zyn

#define DEFINE(p, factor, name, unchanged)                                                                        \
    ZYN_EXPORT void zyn_blas_##name(const int64_t* n, const zyn_##factor* alpha, zyn_##p* x, const int64_t* incx) \
    {                                                                                                             \
        if (*n > 0 && !(unchanged)) zyn::scal(*n, *alpha, x, *incx);                                              \
    }
DEFINE(s, s, sscal, false)
DEFINE(d, d, dscal, *alpha == 1)
DEFINE(c, c, cscal, false)
DEFINE(z, z, zscal, false)
DEFINE(c, s, csscal, false)
DEFINE(z, d, zdscal, *alpha == 1 && *incx == 1)
