// |x| of a real number, |re| + |im| of a complex one: one by one, and a register of them at once. For long vectors also
// what asks for memory ahead.
#pragma once

#include <cmath>

#include "base/inline.h"
#include "base/lanes.h"
#include "base/scalar.h"

namespace zyn {

template <class T>
inline Real<T> magnitude(T x)
{
    if constexpr (Complex<T>)
        return std::fabs(x.re) + std::fabs(x.im);
    else
        return std::fabs(x);
}

template <class V>
inline V without_signs(V v)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return _mm_and_pd(_mm_castsi128_pd(_mm_set1_epi64x(INT64_MAX)), v);
    else
        return _mm_and_ps(_mm_castsi128_ps(_mm_set1_epi32(INT32_MAX)), v);
}

/// The magnitudes of two or four elements from x on.
template <class T>
inline Lanes<Real<T>> magnitudes(const T* x)
{
    if constexpr (!Complex<T>) {
        return without_signs(load(x));
    } else {
        constexpr int half = lanes<Real<T>> / 2;
        auto re = without_signs(load(&x[0].re)), im = without_signs(load(&x[half].re));
        deinterleave(re, im);
        return re + im;
    }
}

/// Asks for the cache line ten kilobytes further on. A single stream reaches 90 % of the memory's speed with it and
/// 80 % without. Twice as far is too far for the first cache. Whatever calls it must be inlined: gcc 12 drops it as a
/// function without effect.
template <class T>
ALWAYS_INLINE inline void fetch_ahead(const T* x)
{
    __builtin_prefetch(reinterpret_cast<const char*>(x) + 10240);
}

}  // namespace zyn
