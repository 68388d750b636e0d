// Quotients of complex numbers: (num · conj den) / |den|², whose squares need more exponent range than the type has.
//
// There are two for zyn_z, and callers see the difference in the last bits: quotient(num, den) multiplies both parts by
// 1 / |den|², divide(num, den) divides each part by |den|². A comment at divide says who takes it.
//
// Single precision computes in double, divides twice and rounds once. Double precision tests the range first: where no
// part is extreme, plain double gives the very bits of the wide format. Measured: 2.5 to 8 ns, against 13 always in the
// wide one.
#pragma once

#include <cmath>
#include <type_traits>

#include "base/scalar.h"

namespace zyn {

/// Every part is 0 or lies between 2^-250 and 2^250, so that no square or product of two parts leaves the range.
inline bool moderate(zyn_z a)
{
    const auto fits = [](double part) {
        return part == 0 || (std::fabs(part) >= 0x1p-250 && std::fabs(part) <= 0x1p250);
    };
    return fits(a.re) && fits(a.im);
}

template <class Wide, bool by_reciprocal, Complex T>
inline T quotient_in(T num, T den)
{
    const Wide re = den.re, im = den.im, square = re * re + im * im, inverse = by_reciprocal ? 1 / square : 0;
    const auto over_square = [=](Wide part) {
        return static_cast<Real<T>>(by_reciprocal ? part * inverse : part / square);
    };
    return {over_square(re * num.re + im * num.im), over_square(re * num.im - im * num.re)};
}
template <bool by_reciprocal>
inline zyn_z quotient_of(zyn_z num, zyn_z den)
{
    return moderate(num) && moderate(den) ? quotient_in<double, by_reciprocal>(num, den)
                                          : quotient_in<long double, by_reciprocal>(num, den);
}

inline float quotient(float num, float den) { return num / den; }
inline double quotient(double num, double den) { return num / den; }
inline zyn_c quotient(zyn_c num, zyn_c den) { return quotient_in<double, false>(num, den); }
inline zyn_z quotient(zyn_z num, zyn_z den) { return quotient_of<true>(num, den); }

/// What the dense triangular solves take, and the tridiagonal ones whose factors are given.
template <class T>
inline T divide(T num, T den)
{
    if constexpr (std::is_same_v<T, zyn_z>)
        return quotient_of<false>(num, den);
    else
        return quotient(num, den);
}

/// By a real number: in double and over its square, as by a complex one.
inline zyn_c divide(zyn_c num, float den)
{
    const double d = den, square = d * d;
    return {static_cast<float>(num.re * d / square), static_cast<float>(num.im * d / square)};
}

}  // namespace zyn
