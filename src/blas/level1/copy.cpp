// y := x, and x and y trading their elements. No arithmetic touches an element: every NaN arrives as it was.
#include <utility>

#include "base/export.h"
#include "base/vector.h"
#include "zyn/blas_level1.h"

namespace zyn {
namespace {

/// Complex vectors without gaps are moved as real ones of twice the length: gcc makes no vector loop of zyn_c.
template <class X, class T, class Move>
void for_elements(Index n, X* x, Index incx, T* y, Index incy, Move move)
{
    if constexpr (Complex<T>)
        if (n > 0 && both_contiguous(incx, incy)) return for_pairs(2 * n, &x->re, 1, &y->re, 1, move);
    for_pairs(n, x, incx, y, incy, move);
}

}  // namespace
}  // namespace zyn

#define DEFINE(p)                                                                                            \
    ZYN_EXPORT void zyn_blas_x##p##copy(const int64_t* n, const zyn_##p* x, const int64_t* incx, zyn_##p* y, \
                                        const int64_t* incy)                                                 \
    {                                                                                                        \
        if (*n < 1) return;                                                                                  \
        zyn::for_elements(*n, x, *incx, y, *incy, [](const auto& from, auto& to) { to = from; });            \
    }                                                                                                        \
    ZYN_EXPORT void zyn_blas_x##p##swap(const int64_t* n, zyn_##p* x, const int64_t* incx, zyn_##p* y,       \
                                        const int64_t* incy)                                                 \
    {                                                                                                        \
        if (*n < 1) return;                                                                                  \
        zyn::for_elements(*n, x, *incx, y, *incy, [](auto& a, auto& b) { std::swap(a, b); });                \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
ZYN_SECOND_NAME(zyn_blas_sswap, zyn_blas_xsswap)
ZYN_SECOND_NAME(zyn_blas_dswap, zyn_blas_xdswap)
