// Plane rotations without square roots: a vector is (sqrt(d1) x, sqrt(d2) y), and H turns it by acting on x and y
// alone.
#include <algorithm>
#include <cmath>
#include <initializer_list>
#include <utility>

#include "base/export.h"
#include "base/vector.h"
#include "zyn/blas_level1.h"

namespace zyn {
namespace {

// param holds a flag, h11, h21, h12, h22. Flag 0 stands for h11 = h22 = 1, flag 1 for h12 = 1 and h21 = -1, -2 for the
// identity, and what the flag fixes is neither read nor written.

template <class R>
void rotate(Index n, R* x, Index incx, R* y, Index incy, const R* param)
{
    if (param[0] > 0)
        for_pairs(n, x, incx, y, incy, [h11 = param[1], h22 = param[4]](R& x, R& y) {
            const R a = x, b = y;
            x = h11 * a + b;
            y = h22 * b - a;
        });
    else if (param[0] < 0)
        for_pairs(n, x, incx, y, incy, [h11 = param[1], h21 = param[2], h12 = param[3], h22 = param[4]](R& x, R& y) {
            const R a = x, b = y;
            x = h11 * a + h12 * b;
            y = h21 * a + h22 * b;
        });
    else
        for_pairs(n, x, incx, y, incy, [h21 = param[2], h12 = param[3]](R& x, R& y) {
            const R a = x, b = y;
            x = h12 * b + a;
            y = h21 * a + b;
        });
}

/// A factor d is kept between 1/gam² and gam². Not all inverses are exact, and the results show it.
template <class R>
struct Steps;
template <>
struct Steps<float> {
    static constexpr float gam = 4096, gamsq = 0x1p24, rgam = 0.000244141, rgamsq = 0x1p-24;
};
template <>
struct Steps<double> {
    static constexpr double gam = 4096, gamsq = 0x1p24, rgam = 0x1p-12, rgamsq = 5.960464477539e-8;
};

/// Brings |d| back into its range and changes with it what belongs to it; says whether it had to. A NaN gets one step,
/// an infinite d is left as it is.
template <class R>
bool rescale(R& d, std::initializer_list<R*> others)
{
    using S = Steps<R>;
    const auto step = [&](R for_d, R for_others) {
        d *= for_d;
        for (R* other : others) *other *= for_others;
    };
    if (d == 0 || std::isinf(d) || (S::rgamsq < std::fabs(d) && std::fabs(d) < S::gamsq)) return false;
    if (std::fabs(d) >= S::gamsq) {
        do step(S::rgamsq, S::gam);
        while (std::fabs(d) >= S::gamsq);
    } else {
        do step(S::gamsq, S::rgam);
        while (std::fabs(d) <= S::rgamsq);
    }
    return true;
}

template <class R>
void find_rotation(R& d1, R& d2, R& x1, R y1, R* param)
{
    const R p1 = d1 * x1, p2 = d2 * y1, q1 = p1 * x1, q2 = p2 * y1;
    const bool first_is_larger = std::fabs(q1) > std::fabs(q2);
    if (!(d1 < 0) && p2 == 0) {
        param[0] = -2;
        return;
    }
    if (d1 < 0 || (!first_is_larger && q2 < 0)) {
        d1 = d2 = x1 = 0;
        param[0] = -1;
        std::fill_n(param + 1, 4, R(0));
        return;
    }

    R flag, h11 = 1, h21 = -1, h12 = 1, h22 = 1;
    if (first_is_larger) {
        const R t = y1 / p1;
        flag = 0;
        h21 = 0 - d1 * t;
        h12 = t * d2;
        const R u = 1 - h21 * h12, w = 1 / u;
        d1 *= w;
        d2 *= w;
        x1 *= u;
    } else {
        const R t = x1 / p2;
        flag = 1;
        h11 = d1 * t;
        h22 = d2 * t;
        const R u = h11 * h22 + 1, w = 1 / u;
        std::swap(d1, d2);
        d1 *= w;
        d2 *= w;
        x1 = u * y1;
    }
    if (rescale(d1, {&x1, &h11, &h12})) flag = -1;
    if (rescale(d2, {&h21, &h22})) flag = -1;

    param[0] = flag;
    if (flag != 0) {
        param[1] = h11;
        param[4] = h22;
    }
    if (flag != 1) {
        param[2] = h21;
        param[3] = h12;
    }
}

}  // namespace
}  // namespace zyn

#define DEFINE(p)                                                                                                 \
    ZYN_EXPORT void zyn_blas_##p##rotm(const int64_t* n, zyn_##p* x, const int64_t* incx, zyn_##p* y,             \
                                       const int64_t* incy, const zyn_##p* param)                                 \
    {                                                                                                             \
        if (*n > 0 && *param != -2) zyn::rotate(*n, x, *incx, y, *incy, param);                                   \
    }                                                                                                             \
    ZYN_EXPORT void zyn_blas_##p##rotmg(zyn_##p* d1, zyn_##p* d2, zyn_##p* x1, const zyn_##p* y1, zyn_##p* param) \
    {                                                                                                             \
        zyn::find_rotation(*d1, *d2, *x1, *y1, param);                                                            \
    }
DEFINE(s)
DEFINE(d)
