// The position, from 1, of the first element of largest or smallest magnitude. A NaN takes the place, and what follows
// it takes it back.
#include <algorithm>
#include <bit>

#include "base/export.h"
#include "blas/level1/magnitude.h"
#include "zyn/blas_level1.h"

namespace zyn {
namespace {

template <bool largest, class V>
V extreme_of(V a, V b)
{
    if constexpr (largest)
        return a > b ? a : b;
    else
        return a < b ? a : b;
}

/// One bit for each byte of a comparison's result.
template <class V>
int bits(V comparison)
{
    return _mm_movemask_epi8(reinterpret_cast<__m128i>(comparison));
}

__m128i either_is_nan(Lanes<double> a, Lanes<double> b) { return _mm_castpd_si128(_mm_cmpunord_pd(a, b)); }
__m128i either_is_nan(Lanes<float> a, Lanes<float> b) { return _mm_castps_si128(_mm_cmpunord_ps(a, b)); }

/// Elements that are looked through at once: 32 registers are slower, they leave more to search in the end.
template <class T>
constexpr Index block = 16 * lanes<Real<T>>;

/// Finds the block that holds the extreme, then its place in there: 5 to 7 times as fast as one by one. Gives -1 if
/// there are NaNs.
template <bool largest, class T>
Index find_in_blocks(Index n, const T* x)
{
    using R = Real<T>;
    constexpr int width = lanes<R>;
    Lanes<R> extreme = fill(magnitude(x[0]));
    __m128i nans = {};
    Index best = 0;
    const bool from_memory = n * Index(sizeof(T)) > 1 << 20;
    for (Index i = 0; i < n; i += block<T>) {
        const T* start = x + std::min(i, n - block<T>);
        if (from_memory)
#pragma GCC unroll 4
            for (int k = 0; k < block<T>; k += 64 / sizeof(T)) fetch_ahead(start + k);
        Lanes<R> candidates = extreme;
#pragma GCC unroll 16
        for (int k = 0; k < block<T>; k += 2 * width) {
            const Lanes<R> a = magnitudes(start + k), b = magnitudes(start + k + width);
            nans |= either_is_nan(a, b);
            candidates = extreme_of<largest>(candidates, extreme_of<largest>(a, b));
        }
        if (bits(candidates != extreme) != 0) {
            best = start - x;
            R found = candidates[0];
            for (int l = 1; l < width; ++l) found = extreme_of<largest>(found, R(candidates[l]));
            extreme = fill(found);
        }
    }
    if (bits(nans) != 0) return -1;
    for (;; best += width)
        if (const unsigned here = bits(magnitudes(x + best) == extreme); here != 0)
            return best + std::countr_zero(here) / static_cast<int>(sizeof(R));
}

template <bool largest, class T>
Index find_extreme(Index n, const T* x, Index incx)
{
    if (incx < 1) return 0;
    if (n == 1) return 1;
    if (incx == 1 && n >= block<T>)
        if (const Index place = find_in_blocks<largest>(n, x); place >= 0) return place + 1;
    Index best = 0;
    Real<T> extreme = magnitude(x[0]);
    for (Index i = 1; i < n; ++i) {
        const Real<T> a = magnitude(x[i * incx]);
        if (largest ? extreme >= a : a >= extreme) continue;
        best = i;
        extreme = a;
    }
    return best + 1;
}

}  // namespace
}  // namespace zyn

#define DEFINE(p)                                                                                   \
    ZYN_EXPORT int64_t zyn_blas_i##p##amax(const int64_t* n, const zyn_##p* x, const int64_t* incx) \
    {                                                                                               \
        return *n < 1 ? 0 : zyn::find_extreme<true>(*n, x, *incx);                                  \
    }                                                                                               \
    ZYN_EXPORT int64_t zyn_blas_i##p##amin(const int64_t* n, const zyn_##p* x, const int64_t* incx) \
    {                                                                                               \
        return *n < 1 ? 0 : zyn::find_extreme<false>(*n, x, *incx);                                 \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
