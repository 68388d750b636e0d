// x^T y for real vectors. The order of the additions is laid down. It depends on whether the vectors lie alike between
// 16-byte boundaries; with increments other than 1 it is one running sum.
#include <algorithm>

#include "base/export.h"
#include "base/sum.h"
#include "base/vector.h"
#include "zyn/blas_level1.h"

namespace zyn {
namespace {

template <class R>
R dot(Index n, const R* x, Index incx, const R* y, Index incy)
{
    if (!both_contiguous(incx, incy)) {
        const Vector a(x, n, incx), b(y, n, incy);
        R sum = 0;
        for (Index i = 0; i < n; ++i) sum += a[i] * b[i];
        return sum;
    }

    PartialSums<R, 4> sums;
    // Doubles off their own alignment are dealt out like those just behind them, floats go one by one.
    const auto singles = [](const R* p) -> Index {
        return sizeof(R) == 8 ? elements_to_boundary(p) : singles_before_boundary(p);
    };
    const Index before_y = singles(y);
    const bool alike = singles(x) == before_y;
    Index i = 0;
    const auto add_singles = [&](Index end) {
        for (; i < end; ++i) sums.add_single(x[i] * y[i]);
    };
    const auto add_register = [&](Index v, int a) {
        sums.sum[a] += load(x + i + v * lanes<R>) * load(y + i + v * lanes<R>);
    };
    if (alike || sizeof(R) == 4) add_singles(std::min(n, before_y));
    const Index registers = (n - i) / lanes<R>;
    if (alike)
        i += lanes<R> * in_blocks<4, 2, 1>(0, registers, add_register);
    else if (sizeof(R) == 8)
        i += lanes<R> * in_blocks<4, 1>(0, registers, add_register);
    else  // Floats have one register, and all others follow one by one: ten times as slow, but laid down like the rest.
        i += lanes<R> * in_blocks<1>(0, std::min<Index>(registers, 1), add_register);
    add_singles(n);
    return sums.total();
}

/// Products of floats are exact in double.
double dot_in_double(Index n, double start, const float* x, Index incx, const float* y, Index incy)
{
    const Vector a(x, n, incx), b(y, n, incy);
    return sum_in_pairs(n, start, [&](Index i) { return static_cast<double>(a[i]) * b[i]; });
}

}  // namespace
}  // namespace zyn

ZYN_EXPORT float zyn_blas_xsdot(const int64_t* n, const float* x, const int64_t* incx, const float* y,
                                const int64_t* incy)
{
    return *n < 1 ? 0 : zyn::dot(*n, x, *incx, y, *incy);
}
ZYN_EXPORT double zyn_blas_xddot(const int64_t* n, const double* x, const int64_t* incx, const double* y,
                                 const int64_t* incy)
{
    return *n < 1 ? 0 : zyn::dot(*n, x, *incx, y, *incy);
}
ZYN_EXPORT double zyn_blas_dsdot(const int64_t* n, const float* x, const int64_t* incx, const float* y,
                                 const int64_t* incy)
{
    return *n < 1 ? 0 : zyn::dot_in_double(*n, 0, x, *incx, y, *incy);
}
ZYN_EXPORT float zyn_blas_sdsdot(const int64_t* n, const float* sb, const float* x, const int64_t* incx, const float* y,
                                 const int64_t* incy)
{
    return *n < 1 ? *sb : static_cast<float>(zyn::dot_in_double(*n, *sb, x, *incx, y, *incy));
}
ZYN_SECOND_NAME(zyn_blas_sdot, zyn_blas_xsdot)
ZYN_SECOND_NAME(zyn_blas_ddot, zyn_blas_xddot)
