// Quotients as the triangular solves take them: both parts are divided by |den|², where other routines multiply by its
// reciprocal. The last bits differ.
#pragma once

#include "base/quotient.h"

namespace zyn::level2 {

template <class Wide, Complex T>
inline T divide_in(T num, T den)
{
    const Wide re = den.re, im = den.im, square = re * re + im * im;
    return {static_cast<Real<T>>((re * num.re + im * num.im) / square),
            static_cast<Real<T>>((re * num.im - im * num.re) / square)};
}

inline float divide(float num, float den) { return num / den; }
inline double divide(double num, double den) { return num / den; }
inline zyn_c divide(zyn_c num, zyn_c den) { return divide_in<double>(num, den); }
inline zyn_z divide(zyn_z num, zyn_z den)
{
    return moderate(num) && moderate(den) ? divide_in<double>(num, den) : divide_in<long double>(num, den);
}

}  // namespace zyn::level2
