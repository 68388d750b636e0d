// y := alpha x + y
#include "base/export.h"
#include "base/vector.h"
#include "zyn/blas_level1.h"

namespace zyn {
namespace {

template <class T>
void axpy(Index n, T alpha, const T* x, Index incx, T* y, Index incy)
{
    if (alpha == T()) return;
    if constexpr (Complex<T>) {
        // Single precision subtracts from +0, which is no change of sign where the imaginary part is +0.
        const Real<T> opposite = sizeof(T) == 8 ? 0 - alpha.im : -alpha.im;
        for_pairs(n, x, incx, y, incy, [=](const T& a, T& b) {
            b = {(b.re + a.re * alpha.re) + a.im * opposite, (b.im + a.re * alpha.im) + a.im * alpha.re};
        });
    } else {
        for_pairs(n, x, incx, y, incy, [=](const T& a, T& b) { b += a * alpha; });
    }
}

}  // namespace
}  // namespace zyn

#define DEFINE(p)                                                                                                      \
    ZYN_EXPORT void zyn_blas_x##p##axpy(const int64_t* n, const zyn_##p* alpha, const zyn_##p* x, const int64_t* incx, \
                                        zyn_##p* y, const int64_t* incy)                                               \
    {                                                                                                                  \
        if (*n > 0) zyn::axpy(*n, *alpha, x, *incx, y, *incy);                                                         \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
