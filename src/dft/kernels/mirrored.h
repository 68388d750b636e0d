// Transforms of 16 and 64 values that fold the input first, each value with its mirror image:
//
//   X[k] = Σ (x[j] + x[n-j]) · cos(2πjk / n) - i·(x[j] - x[n-j]) · sin(2πjk / n)
//
// Callers compare bits, so the order of every sum stands fixed.
#pragma once

#include "dft/engine/butterflies.h"
#include "dft/kernels/constants.h"

namespace zyn::dft {

/// x and -i·x of two values that mirror each other, or of several such pairs.
template <class V>
struct Folded {
    V sum, turned;

    Folded() = default;
    Folded(V x, V mirrored) : sum(x + mirrored), turned(turn(x) - turn(mirrored)) {}
};

/// What the odd inputs add to 8 of 16 frequencies; from the other 8 it is taken. Those of index ±1 and ±7 come as sum
/// and difference: p of the sums, q of the turned values.
template <class V>
inline Values<V, 8> odd_inputs(V p_sum, V p_difference, V q_sum, V q_difference, Folded<V> x3, Folded<V> x5)
{
    constexpr double c = stored_cosine(1, 16), s = stored_sine(1, 16), r = stored_cosine(1, 8);
    const V a = x3.sum + x5.sum, b = x3.turned + x5.turned, d = x5.sum - x3.sum, e = x5.turned - x3.turned;
    const V g = r * (p_sum - a), h = r * (q_difference - e);
    const V u = p_difference + b, v = q_sum - d, w = p_difference - b, z = q_sum + d;
    return {p_sum + a, c * u + s * v, g + h, s * w + c * z, q_difference + e, c * v - s * u, h - g, s * z - c * w};
}

template <class V, class Get, class Put>
inline void mirrored_16(Get get, Put put)
{
    Values<V, 8> even;
#pragma GCC unroll 8
    for (int j = 0; j < 8; ++j) even[j] = get(2 * j);
    even = transform_8(even);

    const Folded<V> x1(get(1), get(15)), x7(get(7), get(9));
    const auto odd = odd_inputs<V>(x1.sum + x7.sum, x1.sum - x7.sum, x1.turned + x7.turned, x1.turned - x7.turned,
                                   {get(3), get(13)}, {get(5), get(11)});
#pragma GCC unroll 8
    for (int k = 0; k < 8; ++k) {
        put(k, even[k] + odd[k]);
        put(k + 8, even[k] - odd[k]);
    }
}

/// The inputs whose index is r or -r, modulo 16, as they enter the frequencies 0 to 3 modulo 4.
template <int r, class V, class Get>
inline void fold_class(Get get, Folded<V> (&y)[4][8])
{
    Folded<V> x[4];
#pragma GCC unroll 4
    for (int m = 0; m < 4; ++m) x[m] = {get(r + 16 * m), get(64 - r - 16 * m)};
    const V a = x[0].sum + x[2].sum, b = x[1].sum + x[3].sum, c = x[0].turned + x[2].turned,
            d = x[1].turned + x[3].turned;
    const V e = x[0].sum - x[2].sum, f = x[1].sum - x[3].sum, g = x[0].turned - x[2].turned,
            h = x[1].turned - x[3].turned;
    y[0][r].sum = a + b;
    y[0][r].turned = c + d;
    const V cosines[] = {a, e + h, a - b, e - h}, sines[] = {c, g - f, c - d, g + f};
#pragma GCC unroll 4
    for (int k = 1; k < 4; ++k) {
        const double cosine = rotations<64>[r * k].cos, sine = rotations<64>[r * k].sin;
        if (cosine > 0) {
            y[k][r].sum = cosine * cosines[k] + sine * sines[k];
            y[k][r].turned = cosine * sines[k] - sine * cosines[k];
        } else {
            y[k][r].sum = sine * sines[k] - -cosine * cosines[k];
            y[k][r].turned = sine * cosines[k] + -cosine * sines[k];  // negated
        }
    }
}

/// The 16 frequencies k, k+4, k+8, …
template <int k, class V, class Put>
inline void unfold(const Values<V, 8>& zeroth, const Folded<V> (&x)[8], Put put)
{
    constexpr double r = stored_cosine(1, 8);
    const auto plus = [](V a, V b) { return k == 3 ? a - b : a + b; };  // b is one of the negated values
    const auto minus = [](V a, V b) { return k == 3 ? a + b : a - b; };

    const V a[] = {zeroth[k] + x[4].sum, zeroth[k + 4] + x[4].turned, zeroth[k] - x[4].sum,
                   zeroth[k + 4] - x[4].turned};
    const V g = r * (x[2].sum - x[6].sum), h = r * plus(x[2].turned, x[6].turned);
    const V b[] = {x[2].sum + x[6].sum, g + h, minus(x[2].turned, x[6].turned), h - g};
    const auto odd = odd_inputs<V>(x[1].sum + x[7].sum, x[1].sum - x[7].sum, plus(x[1].turned, x[7].turned),
                                   minus(x[1].turned, x[7].turned), x[3], x[5]);
#pragma GCC unroll 8
    for (int i = 0; i < 8; ++i) {
        const V even = i < 4 ? a[i] + b[i] : a[i - 4] - b[i - 4];
        put(k + 4 * i, even + odd[i]);
        put(k + 4 * i + 32, even - odd[i]);
    }
}

template <class V, class Get, class Put>
inline void mirrored_64(Get get, Put put)
{
    Values<V, 8> zeroth;
#pragma GCC unroll 8
    for (int j = 0; j < 8; ++j) zeroth[j] = get(8 * j);
    zeroth = transform_8(zeroth);
    Folded<V> x[4][8];
    fold_class<1>(get, x);
    fold_class<2>(get, x);
    fold_class<3>(get, x);
    fold_class<4>(get, x);
    fold_class<5>(get, x);
    fold_class<6>(get, x);
    fold_class<7>(get, x);
    unfold<0>(zeroth, x[0], put);
    unfold<1>(zeroth, x[1], put);
    unfold<2>(zeroth, x[2], put);
    unfold<3>(zeroth, x[3], put);
}

}  // namespace zyn::dft
