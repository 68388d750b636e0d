// The square root of the sum of |x_i|², without overflow on the way.
#include <algorithm>
#include <cstdlib>

#include "base/export.h"
#include "base/sum.h"
#include "base/vector.h"
#include "blas/level1/magnitude.h"
#include "zyn/blas_level1.h"

namespace zyn {
namespace {

/// Double precision: scale² · sum, where scale is the largest magnitude so far.
struct ScaledSquares {
    double scale = 0, sum = 1;

    void add(double magnitude)
    {
        if (magnitude == 0) return;
        if (magnitude > scale) {
            const double ratio = scale / magnitude;
            sum = sum * ratio * ratio + 1;
            scale = magnitude;
        } else {
            const double ratio = magnitude / scale;
            sum += ratio * ratio;
        }
    }

    /// The same for two at once: their divisions run side by side, unless one of them is the new scale.
    void add(Lanes<double> magnitudes)
    {
        if (scale == 0 || _mm_movemask_pd(_mm_cmpgt_pd(magnitudes, fill(scale))) != 0) {
            add(magnitudes[0]);
            add(magnitudes[1]);
        } else {
            const Lanes<double> ratio = magnitudes / fill(scale), square = ratio * ratio;
            sum = sum + square[0] + square[1];
        }
    }

    double norm() const { return scale * std::sqrt(sum); }
};

double norm(Index n, const double* x, Index incx)
{
    const Index step = std::abs(incx);
    ScaledSquares sum;
    Index i = 0;
    for (; i + 2 <= n; i += 2) sum.add(without_signs(Lanes<double>{x[i * step], x[(i + 1) * step]}));
    if (i < n) sum.add(std::fabs(x[i * step]));
    return sum.norm();
}

double norm(Index n, const zyn_z* x, Index incx)
{
    ScaledSquares sum;
    for (Index i = 0; i < n; ++i) sum.add(without_signs(load(&x[i * std::abs(incx)].re)));
    return sum.norm();
}

// Single precision: the squares of floats are exact in double and far from its limits. Two of them fill a register. The
// order of the additions is laid down.

Lanes<double> squares_of_two(const float* x)
{
    const Lanes<double> two = {x[0], x[1]};
    return two * two;
}
Lanes<double> squares(const float& x) { return Lanes<double>{static_cast<double>(x) * x}; }
Lanes<double> squares(const zyn_c& x) { return squares_of_two(&x.re); }

template <class T>
float norm(Index n, const T* x, Index incx)
{
    PartialSums<double, 8> sums;
    const bool without_gaps = incx == 1 || incx == -1;
    const Vector a(x, n, without_gaps ? 1 : incx);
    const auto add = [&](Index i, int s) { sums.sum[s] += squares(a[i]); };
    const auto* reals = reinterpret_cast<const float*>(x);
    const Index reals_before = singles_before_boundary(reals);
    if (incx == 0) {
        in_blocks<1>(0, n, add);
    } else if (!without_gaps) {
        in_blocks<4, 2, 1>(0, n, add);
    } else if (reals_before % Parts<T>::count != 0) {
        in_blocks<8, 4, 1>(0, n, add);
    } else {
        const Index first = std::min(n, reals_before / Parts<T>::count);
        in_blocks<1>(0, first, add);
        reals += first * Parts<T>::count;
        const Index left = (n - first) * Parts<T>::count;
        in_blocks<8, 4, 2, 1>(0, left / 2, [&](Index v, int s) { sums.sum[s] += squares_of_two(reals + 2 * v); });
        if (left % 2 == 1) add(n - 1, 0);
    }
    return static_cast<float>(std::sqrt(total(sums.pairwise())));
}

}  // namespace
}  // namespace zyn

#define DEFINE(p, real, name)                                                                      \
    ZYN_EXPORT zyn_##real zyn_blas_##name(const int64_t* n, const zyn_##p* x, const int64_t* incx) \
    {                                                                                              \
        return *n < 1 ? 0 : zyn::norm(*n, x, *incx);                                               \
    }
DEFINE(s, s, snrm2)
DEFINE(d, d, dnrm2)
DEFINE(c, s, scnrm2)
DEFINE(z, d, dznrm2)
