// A register of lanes: 16 bytes, two doubles or four floats, with + - * lane by lane. Complex numbers lie in it part
// beside part. pack.h adds registers that know which of the four kinds of numbers they hold.
#pragma once

#include <pmmintrin.h>

#include <cstring>
#include <type_traits>

#include "base/scalar.h"

namespace zyn {

template <class R>
struct LanesOf {  // clang takes the attribute only here
    using Type [[gnu::vector_size(16)]] = R;
};
template <class R>
using Lanes = typename LanesOf<R>::Type;

template <class R>
inline constexpr int lanes = 16 / sizeof(R);

/// How many numbers of any of the four kinds a register holds.
template <class T>
inline constexpr int per_register = 16 / sizeof(T);

/// The number of T's size that carries an element between memory and a register, a double also for both parts of a
/// zyn_c. By way of an array the register has to wait for its parts: products by columns take two to seven times as
/// long in single precision.
template <class T>
using Carrier = std::conditional_t<sizeof(T) == 4, float, double>;

/// The type of one lane.
template <class V>
using Lane = std::remove_cvref_t<decltype(std::declval<V&>()[0])>;

/// Loads and stores take any address. memcpy becomes one instruction.
template <class R>
inline Lanes<R> load(const R* from)
{
    Lanes<R> v;
    std::memcpy(&v, from, sizeof v);
    return v;
}

template <class V>
inline void store(Lane<V>* to, V v)
{
    std::memcpy(to, &v, sizeof v);
}

/// One number in every place; the parts of a complex one lie side by side.
template <class T>
inline auto fill(T x)
{
    if constexpr (sizeof(T) == 16)
        return Lanes<double>{x.re, x.im};
    else if constexpr (Complex<T>)
        return Lanes<float>{x.re, x.im, x.re, x.im};
    else if constexpr (sizeof(T) == 8)
        return Lanes<T>{x, x};
    else
        return Lanes<T>{x, x, x, x};
}

/// The register with the lanes element(0), element(1), ...
template <class R, class Element>
Lanes<R> collect(Element element)
{
    if constexpr (lanes<R> == 2)
        return Lanes<R>{element(0), element(1)};
    else
        return Lanes<R>{element(0), element(1), element(2), element(3)};
}

/// The lanes of a sum meet in this order everywhere: (0 + 1), or (0 + 1) + (2 + 3).
template <class V>
inline Lane<V> total(V v)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return v[0] + v[1];
    else
        return (v[0] + v[1]) + (v[2] + v[3]);
}

/// x with the signs turned where `signs` holds -0.
template <class V>
inline V turn_signs(V x, V signs)
{
    using Bits = Lanes<std::int64_t>;
    return reinterpret_cast<V>(reinterpret_cast<Bits>(x) ^ reinterpret_cast<Bits>(signs));
}

/// The last lane comes first.
template <class V>
inline V reverse(V v)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return __builtin_shufflevector(v, v, 1, 0);
    else
        return __builtin_shufflevector(v, v, 3, 2, 1, 0);
}

// Complex numbers side by side: (re, im), or (re, im, re, im).

template <class V>
inline V swap_parts(V v)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return __builtin_shufflevector(v, v, 1, 0);
    else
        return __builtin_shufflevector(v, v, 1, 0, 3, 2);
}

/// (re, re, ...)
template <class V>
inline V real_parts(V v)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return _mm_movedup_pd(v);
    else
        return _mm_moveldup_ps(v);
}

/// (im, im, ...)
template <class V>
inline V imaginary_parts(V v)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return _mm_unpackhi_pd(v, v);
    else
        return _mm_movehdup_ps(v);
}

/// (a0 - b0, a1 + b1, ...)
template <class V>
inline V subtract_add(V a, V b)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return _mm_addsub_pd(a, b);
    else
        return _mm_addsub_ps(a, b);
}

/// a b, number by number
template <class V>
inline V complex_product(V a, V b)
{
    return subtract_add(real_parts(a) * b, imaginary_parts(a) * swap_parts(b));
}

/// The last number comes first.
template <class V>
inline V reverse_numbers(V v)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return v;
    else
        return __builtin_shufflevector(v, v, 2, 3, 0, 1);
}

/// (x0, x1, ...), (y0, y1, ...) becomes (x0, y0, ...), (..., xn, yn).
template <class V>
inline void interleave(V& x, V& y)
{
    const V a = x, b = y;
    if constexpr (sizeof(Lane<V>) == 8) {
        x = _mm_unpacklo_pd(a, b);
        y = _mm_unpackhi_pd(a, b);
    } else {
        x = _mm_unpacklo_ps(a, b);
        y = _mm_unpackhi_ps(a, b);
    }
}

/// The way back.
template <class V>
inline void deinterleave(V& x, V& y)
{
    const V a = x, b = y;
    if constexpr (sizeof(Lane<V>) == 8) {
        x = _mm_unpacklo_pd(a, b);
        y = _mm_unpackhi_pd(a, b);
    } else {
        x = __builtin_shufflevector(a, b, 0, 2, 4, 6);
        y = __builtin_shufflevector(a, b, 1, 3, 5, 7);
    }
}

/// A register for each column of a small square becomes a register for each row.
inline void transpose(Lanes<double> (&x)[2]) { interleave(x[0], x[1]); }
inline void transpose(Lanes<float> (&x)[4])
{
    __m128 a = x[0], b = x[1], c = x[2], d = x[3];
    _MM_TRANSPOSE4_PS(a, b, c, d);
    x[0] = a, x[1] = b, x[2] = c, x[3] = d;
}

}  // namespace zyn
