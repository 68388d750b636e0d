// Complex transforms in two passes, x[s + b·m] as a table of b columns with a values each, n = a·b:
//
//   X[k + a·l] = Σ exp(-2πi·sl / b) · exp(-2πi·sk / n) · Σ x[s + b·m] · exp(-2πi·mk / a)
//                s                                       m
//
// A register holds the real parts of neighbouring values, another one the imaginary parts: floats take four columns at
// once. With plain numbers the same code goes column by column. Callers compare bits.
#pragma once

#include "base/inline.h"
#include "dft/engine/butterflies.h"
#include "dft/engine/units.h"
#include "dft/kernels/constants.h"

namespace zyn::dft {

template <class V>
inline constexpr int neighbours = sizeof(V) / sizeof(Scalar<V>);

template <class V>
inline Split<V> load_neighbours(const Scalar<V>* from)
{
    if constexpr (neighbours<V> == 1)
        return {from[0], from[1]};
    else
        return parts_apart(load(from), load(from + neighbours<V>));
}
template <class V>
inline void store_neighbours(Scalar<V>* to, Split<V> x)
{
    if constexpr (neighbours<V> == 1) {
        to[0] = x.re;
        to[1] = x.im;
    } else {
        store_interleaved(to, x);
    }
}

/// Even and odd places first, then both together.
template <class V>
inline Values<Split<V>, 8> merge_fours(const Values<Split<V>, 8>& x)
{
    constexpr Scalar<V> r = stored_cosine(1, 8);
    const auto even = transform_4<Split<V>>({x[0], x[2], x[4], x[6]});
    auto odd = transform_4<Split<V>>({x[1], x[3], x[5], x[7]});
    const Split<V> first = r * odd[1], third = r * odd[3];
    odd[1] = {first.re + first.im, first.im - first.re};
    odd[2] = turn(odd[2]);
    odd[3] = {third.im - third.re, -(third.re + third.im)};
    Values<Split<V>, 8> y;
#pragma GCC unroll 4
    for (int k = 0; k < 4; ++k) {
        y[k] = even[k] + odd[k];
        y[k + 4] = even[k] - odd[k];
    }
    return y;
}

template <int n, class V>
inline Values<V, n> transform_column(const Values<V, n>& x)
{
    if constexpr (n == 8)
        return merge_fours(x);
    else
        return transform<n>(x);
}

/// exp(-2πi·sk / n) for k = 0 to a-1, the parts apart.
template <class T, int a, int b>
struct ColumnRotations {
    alignas(16) T re[b][a], im[b][a];
};
template <class T, int a, int b>
inline constexpr auto column_rotations = [] {
    ColumnRotations<T, a, b> all = {};
    for (int s = 0; s < b; ++s)
        for (int k = 0; k < a; ++k) {
            all.re[s][k] = rotations<a * b, T>[s * k].cos;
            all.im[s][k] = -rotations<a * b, T>[s * k].sin;
        }
    return all;
}();

template <class V, Direction direction, int a, int b>
FLATTEN void transform_columns(const Scalar<V>* in, Scalar<V>* out)
{
    constexpr int at_once = neighbours<V>;
    constexpr auto& w = column_rotations<Scalar<V>, a, b>;
    const auto rotation = [](const Scalar<V>* from) {
        if constexpr (at_once == 1)
            return *from;
        else
            return load(from);
    };
    Split<V> z[a / at_once][b];
#pragma GCC unroll 8
    for (int s = 0; s < b; s += at_once) {
        Values<Split<V>, a> x;
#pragma GCC unroll 8
        for (int m = 0; m < a; ++m) x[m] = exchange<direction>(load_neighbours<V>(in + 2 * (s + b * m)));
        x = transform_column<a>(x);
#pragma GCC unroll 8
        for (int k = 0; k < a; k += at_once) {
            if constexpr (at_once > 1) transpose(&x[k]);
#pragma GCC unroll 4
            for (int i = 0; i < at_once; ++i) {
                const Split<V> rotated = x[k + i] * Split<V>{rotation(&w.re[s + i][k]), rotation(&w.im[s + i][k])};
                z[k / at_once][s + i] = s + i ? rotated : x[k + i];
            }
        }
    }
#pragma GCC unroll 8
    for (int k = 0; k < a; k += at_once) {
        Values<Split<V>, b> column;
#pragma GCC unroll 8
        for (int s = 0; s < b; ++s) column[s] = z[k / at_once][s];
        column = transform_column<b>(column);
#pragma GCC unroll 8
        for (int l = 0; l < b; ++l) store_neighbours(out + 2 * (k + a * l), exchange<direction>(column[l]));
    }
}

}  // namespace zyn::dft
