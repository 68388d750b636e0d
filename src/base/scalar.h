// The four kinds of numbers as C++ sees them: float and double, zyn_c and zyn_z with plain arithmetic.
//
// A complex product is four rounded products. std::complex repairs NaNs and is several times slower.
#pragma once

#include <cstdint>

#include "zyn/types.h"

namespace zyn {

using Index = std::int64_t;  // sizes, strides and positions, also behind 32-bit arguments

template <class T>
struct Parts;
template <>
struct Parts<float> {
    using Real = float;
    using Complex = zyn_c;
    static constexpr int count = 1;
};
template <>
struct Parts<double> {
    using Real = double;
    using Complex = zyn_z;
    static constexpr int count = 1;
};
template <>
struct Parts<zyn_c> : Parts<float> {
    static constexpr int count = 2;
};
template <>
struct Parts<zyn_z> : Parts<double> {
    static constexpr int count = 2;
};

/// The type of a number's real part: float or double.
template <class T>
using Real = typename Parts<T>::Real;
/// The complex kind of the same precision.
template <class T>
using ComplexOf = typename Parts<T>::Complex;

template <class T>
concept Complex = Parts<T>::count == 2;

}  // namespace zyn

template <zyn::Complex T>
constexpr T operator+(T a, T b)
{
    return {a.re + b.re, a.im + b.im};
}
template <zyn::Complex T>
constexpr T operator-(T a, T b)
{
    return {a.re - b.re, a.im - b.im};
}
template <zyn::Complex T>
constexpr T operator-(T a)
{
    return {-a.re, -a.im};
}
template <zyn::Complex T>
constexpr T operator*(T a, T b)
{
    return {a.re * b.re - a.im * b.im, a.re * b.im + a.im * b.re};
}
template <zyn::Complex T>
constexpr T operator*(decltype(T::re) a, T b)
{
    return {a * b.re, a * b.im};
}
template <zyn::Complex T>
constexpr T& operator+=(T& a, T b)
{
    return a = a + b;
}
template <zyn::Complex T>
constexpr T& operator-=(T& a, T b)
{
    return a = a - b;
}
template <zyn::Complex T>
constexpr bool operator==(T a, T b)
{
    return a.re == b.re && a.im == b.im;
}

namespace zyn {

template <class T>
constexpr Real<T> real(T a)
{
    if constexpr (Complex<T>)
        return a.re;
    else
        return a;
}

template <class T>
constexpr Real<T> imag(T a)
{
    if constexpr (Complex<T>)
        return a.im;
    else
        return 0;
}

/// re + im·√-1; of real kinds only re.
template <class T>
constexpr T number(Real<T> re, Real<T> im = 0)
{
    if constexpr (Complex<T>)
        return {re, im};
    else
        return re;
}

template <class T>
constexpr bool is_one(T a)
{
    return real(a) == 1 && imag(a) == 0;
}

template <class T>
constexpr T conj(T a)
{
    if constexpr (Complex<T>)
        return {a.re, -a.im};
    else
        return a;
}

/// The conjugate where the flag says so; real numbers are their own.
template <bool yes, class T>
constexpr T conj_if(T a)
{
    return yes ? conj(a) : a;
}

}  // namespace zyn
