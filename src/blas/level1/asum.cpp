// The sum of |x_i|, for complex elements of |re_i| + |im_i|. The order of the additions is laid down.
#include <algorithm>

#include "base/export.h"
#include "base/sum.h"
#include "base/vector.h"
#include "blas/level1/magnitude.h"
#include "zyn/blas_level1.h"

namespace zyn {
namespace {

template <class R>
R sum_of_magnitudes(Index n, const R* x, Index incx)
{
    // Doubles off their own alignment are one running sum, too.
    const Index before = singles_before_boundary(x);
    if ((incx != 1 && incx != -1) || (sizeof(R) == 8 && before > n)) {
        const Vector a(x, n, incx);
        R sum = 0;
        for (Index i = 0; i < n; ++i) sum += magnitude(a[i]);
        return sum;
    }

    PartialSums<R, 4> sums;
    Index i = 0;
    const auto add_singles = [&](Index end) {
        for (; i < end; ++i) sums.add_single(magnitude(x[i]));
    };
    add_singles(std::min(n, before));
    const auto add = [&](Index v, int a) { sums.sum[a] += magnitudes(x + i + v * lanes<R>); };
    const Index registers = (n - i) / lanes<R>;
    // Long vectors of doubles grow in two sums only.
    Index v = in_blocks<8>(0, registers, [&](Index v, int a) ALWAYS_INLINE {
        if (a % 4 == 0) fetch_ahead(x + i + v * lanes<R>);
        add(v, a % (sizeof(R) == 8 ? 2 : 4));
    });
    // The last block of 4 takes all: doubles in the order 0, 1, 3, 2.
    v = in_blocks<4>(v, registers, [&](Index v, int a) { add(v, sizeof(R) == 8 ? a ^ a >> 1 : a); });
    i += lanes<R> * in_blocks<2, 1>(v, registers, add);
    add_singles(n);
    return sums.total();
}

template <Complex T>
Real<T> sum_of_magnitudes(Index n, const T* x, Index incx)
{
    if (incx == 1) return sum_of_magnitudes(2 * n, &x->re, 1);
    const Vector a(x, n, incx);
    Real<T> even = 0, odd = 0;
    Index i = 0;
    for (; i + 2 <= n; i += 2) {
        even = even + std::fabs(a[i].re) + std::fabs(a[i].im);
        odd += magnitude(a[i + 1]);
    }
    const Real<T> both = even + odd;
    return i < n ? both + std::fabs(a[i].re) + std::fabs(a[i].im) : both;
}

}  // namespace
}  // namespace zyn

#define DEFINE(p, real, name)                                                                      \
    ZYN_EXPORT zyn_##real zyn_blas_##name(const int64_t* n, const zyn_##p* x, const int64_t* incx) \
    {                                                                                              \
        return *n < 1 ? 0 : zyn::sum_of_magnitudes(*n, x, *incx);                                  \
    }
DEFINE(s, s, sasum)
DEFINE(d, d, dasum)
DEFINE(c, s, scasum)
DEFINE(z, d, dzasum)

ZYN_EXPORT float zyn_blas_scabs1(const zyn_c* z) { return zyn::magnitude(*z); }
ZYN_EXPORT double zyn_blas_dcabs1(const zyn_z* z) { return zyn::magnitude(*z); }
