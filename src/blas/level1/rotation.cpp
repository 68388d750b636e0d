// Plane rotations: x, y := c x + s y, c y - conj(s) x, and the rotation that takes (a, b) to (r, 0).
#include <cmath>
#include <limits>

#include "base/export.h"
#include "base/quotient.h"
#include "base/vector.h"
#include "zyn/blas_level1.h"

namespace zyn {
namespace {

// Applies plane rotations to pairs of vectors and computes the c and s that bring a second number
// to 0. The sine has a type of its own, so complex vectors can also be turned by a real one. The
// rotg functions write their results over the arguments, and the c and s they leave can go
// straight to the rot functions.
template <class T, class Sine>
void rotate(Index n, T* x, Index incx, T* y, Index incy, Real<T> c, Sine s)
{
    for_pairs(n, x, incx, y, incy, [=](T& x, T& y) {
        // Both old values are copied because y still needs the old x after x is overwritten.
        const T a = x, b = y;
        x = c * a + s * b;
        y = c * b - conj(s) * a;
    });
}

template <class R>
void find_rotation(R& a, R& b, R& c, R& s)
{
    const R size_a = std::fabs(a), size_b = std::fabs(b), scale = size_a + size_b;
    // Two zeros give the identity; going on would divide 0 by 0.
    if (scale == 0) {
        c = 1;
        s = a = b = 0;
        return;
    }
    // u and v are at most 1 in magnitude, so their squares cannot overflow.
    const R u = a / scale, v = b / scale, length = scale * std::sqrt(u * u + v * v);
    // r takes the sign of the larger element, of b in a tie.
    const R r = (size_a > size_b ? a : b) < 0 ? -length : length;
    c = a / r;
    s = b / r;
    a = r;
    // b keeps the rotation in one number: s if below 1 in magnitude, 1 / c if above, and 1 for c =
    // 0. From (3, 4) come r = 5, c = 0.6, s = 0.8 and b = 1.67.
    b = size_a > size_b ? s : size_b >= size_a && c != 0 ? 1 / c : 1;
}

/// |w|. Only where the squares leave the normal range it is scaled: everything else keeps its bits.
template <Complex T>
Real<T> modulus(T w)
{
    using Limits = std::numeric_limits<Real<T>>;
    const Real<T> square = w.re * w.re + w.im * w.im;
    // Zero goes through hypot too and stays 0; a NaN fails both comparisons and passes through
    // sqrt.
    return square < Limits::min() || square > Limits::max() ? std::hypot(w.re, w.im) : std::sqrt(square);
}

using zyn::divide;
zyn_z divide(zyn_z w, double d) { return {w.re / d, w.im / d}; }

// c is real and the new a keeps the direction of the old: a = 3i, b = 4 give norm 5, c = 0.6, s =
// 0.8i, a = 5i.
template <Complex T>
void find_rotation(T& a, T b, Real<T>& c, T& s)
{
    using R = Real<T>;
    const R size_a = modulus(a);
    if (size_a == 0) {
        c = 0;
        s = {1, 0};
        a = b;
        return;
    }
    const T direction = divide(a, size_a);
    const R scale = modulus(b) + size_a;
    const auto square = [=](R part) { return (part / scale) * (part / scale); };
    const R norm = scale * std::sqrt(square(a.re) + square(a.im) + square(b.re) + square(b.im));
    c = size_a / norm;
    // The two kinds differ in the sign of a part that is 0.
    if constexpr (sizeof(R) == 8) {
        s = divide(direction * T{b.re, 0 - b.im}, norm);
        a = norm * direction;
    } else {
        s = divide(direction * conj(b), norm);
        a = direction * T{norm, 0};
    }
}

}  // namespace
}  // namespace zyn

#define DEFINE(p, real, sine, name)                                                                \
    ZYN_EXPORT void zyn_blas_##name(const int64_t* n, zyn_##p* x, const int64_t* incx, zyn_##p* y, \
                                    const int64_t* incy, const zyn_##real* c, const zyn_##sine* s) \
    {                                                                                              \
        if (*n > 0) zyn::rotate(*n, x, *incx, y, *incy, *c, *s);                                   \
    }
DEFINE(s, s, s, xsrot)
DEFINE(d, d, d, xdrot)
DEFINE(c, s, c, xcrot)
DEFINE(z, d, z, xzrot)
DEFINE(c, s, s, xcsrot)
DEFINE(z, d, d, xzdrot)

ZYN_EXPORT void zyn_blas_srotg(float* a, float* b, float* c, float* s) { zyn::find_rotation(*a, *b, *c, *s); }
ZYN_EXPORT void zyn_blas_drotg(double* a, double* b, double* c, double* s) { zyn::find_rotation(*a, *b, *c, *s); }
ZYN_EXPORT void zyn_blas_crotg(zyn_c* a, const zyn_c* b, float* c, zyn_c* s) { zyn::find_rotation(*a, *b, *c, *s); }
ZYN_EXPORT void zyn_blas_zrotg(zyn_z* a, const zyn_z* b, double* c, zyn_z* s) { zyn::find_rotation(*a, *b, *c, *s); }
