// x^T y and x^H y for complex vectors. The products of re x and of im x with both parts of y grow in sums of their own,
// element k in class k mod 4 or k mod 2, and meet at the end. The order is laid down.
#include "base/export.h"
#include "base/pack.h"
#include "base/sum.h"
#include "base/vector.h"
#include "zyn/blas_level1.h"

namespace zyn {
namespace {

/// Sums of re x · y and im x · y; one register holds a class in double precision, two in single.
template <class T, int registers>
struct Products {
    PartialSums<Real<T>, registers> by_re, by_im;

    void add(int a, Lanes<Real<T>> x, Lanes<Real<T>> y)
    {
        by_re.sum[a] += real_parts(x) * y;
        by_im.sum[a] += imaginary_parts(x) * y;
    }

    template <bool conjugate>
    T total() const
    {
        auto re = by_re.pairwise(), im = by_im.pairwise();
        if constexpr (sizeof(T) == 8) re += reverse_numbers(re), im += reverse_numbers(im);
        return conjugate ? T{re[0] + im[1], re[1] - im[0]} : T{re[0] - im[1], re[1] + im[0]};
    }
};

template <bool conjugate>
zyn_z dot(Index n, const zyn_z* x, Index incx, const zyn_z* y, Index incy)
{
    const bool together = both_contiguous(incx, incy);
    const Vector a(x, n, together ? 1 : incx), b(y, n, together ? 1 : incy);
    Products<zyn_z, 4> sums;
    const auto add = [&](Index k, int c) { sums.add(c, load(&a[k].re), load(&b[k].re)); };
    if (incy == 0) {
        in_blocks<1>(0, n, add);
    } else if (together && elements_to_boundary(&x->re) == 1 && elements_to_boundary(&y->re) == 1) {
        in_blocks<4, 2, 1>(0, n - 1, add);
        add(n - 1, 0);
    } else {
        in_blocks<4, 2, 1>(0, n, add);
    }
    return sums.total<conjugate>();
}

template <bool conjugate>
zyn_c dot(Index n, const zyn_c* x, Index incx, const zyn_c* y, Index incy)
{
    Products<zyn_c, 2> sums;
    const auto add_single = [&](const zyn_c& a, const zyn_c& b) {
        sums.add(0, Lanes<float>{a.re, a.im}, Lanes<float>{b.re, b.im});
    };
    const int floats_before = elements_to_boundary(&x->re);
    if (both_contiguous(incx, incy) && floats_before % 2 == 0) {
        Index k = floats_before / 2;
        if (k == 1) add_single(x[0], y[0]);
        k += 2 * in_blocks<2, 1>(0, (n - k) / 2,
                                 [&](Index v, int a) { sums.add(a, load(&x[k + 2 * v].re), load(&y[k + 2 * v].re)); });
        if (k < n) add_single(x[k], y[k]);
    } else {
        const Vector a(x, n, incx), b(y, n, incy);
        const auto pair = [](Vector<const zyn_c> from, Index k) {
            return load_apart<Lanes<float>>(&from[k], from.step);
        };
        in_blocks<1>(0, n / 2, [&](Index v, int) { sums.add(0, pair(a, 2 * v), pair(b, 2 * v)); });
        if (n % 2 == 1) add_single(a[n - 1], b[n - 1]);
    }
    return sums.total<conjugate>();
}

}  // namespace
}  // namespace zyn

#define DEFINE(p, name, conjugate)                                                                                \
    ZYN_EXPORT zyn_##p* zyn_blas_##name(zyn_##p* result, const int64_t* n, const zyn_##p* x, const int64_t* incx, \
                                        const zyn_##p* y, const int64_t* incy)                                    \
    {                                                                                                             \
        *result = *n < 1 ? zyn_##p{} : zyn::dot<conjugate>(*n, x, *incx, y, *incy);                               \
        return result;                                                                                            \
    }
DEFINE(c, cdotu, false)
DEFINE(c, xcdotc, true)
DEFINE(z, zdotu, false)
DEFINE(z, zdotc, true)
ZYN_SECOND_NAME(zyn_blas_cdotc, zyn_blas_xcdotc)
