// Units: as many neighbouring complex values as a register has lanes, the real parts in one register, the imaginary
// parts in another.
#pragma once

#include "dft/engine/values.h"

namespace zyn::dft {

template <class T>
using Unit = Split<Lanes<T>>;

/// A load whose value stays in its register. Without the empty asm the compiler reads memory again for every use, and
/// 1024 doubles reach 66 % of the limit instead of 75 %.
template <class T>
inline Lanes<T> fetch(const T* from)
{
    Lanes<T> v = load(from);
    asm("" : "+x"(v));
    return v;
}

/// For one value as well.
template <class V>
constexpr Split<V> operator*(Split<V> a, Split<V> b)
{
    return {a.re * b.re - a.im * b.im, a.im * b.re + a.re * b.im};
}

/// x[i][j] becomes x[j][i], for as many units as a register has lanes.
template <class V>
inline void transpose(Split<V>* x)
{
    constexpr int n = sizeof(V) / sizeof(Scalar<V>);
    V re[n], im[n];
#pragma GCC unroll 4
    for (int i = 0; i < n; ++i) re[i] = x[i].re, im[i] = x[i].im;
    zyn::transpose(re);
    zyn::transpose(im);
#pragma GCC unroll 4
    for (int i = 0; i < n; ++i) x[i] = {re[i], im[i]};
}

/// (re, im, re, im, …) in two registers, as they follow one another in memory, and back.
template <class V>
inline Split<V> parts_apart(V a, V b)
{
    deinterleave(a, b);
    return {a, b};
}
template <class T>
inline void store_interleaved(T* to, Unit<T> x)
{
    interleave(x.re, x.im);
    store(to, x.re);
    store(to + lanes<T>, x.im);
}

}  // namespace zyn::dft
