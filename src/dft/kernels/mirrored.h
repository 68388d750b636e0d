// Transforms of 16 and 64 values that fold the input first, each value with its mirror image:
//
//   X[k] = Σ (x[j] + x[n-j]) · cos(2πjk / n) - i·(x[j] - x[n-j]) · sin(2πjk / n)
//
// Callers compare bits, so the order of every sum stands fixed.
#pragma once

#include "dft/engine/butterflies.h"
#include "dft/kernels/constants.h"

namespace zyn::dft {

/// x and -i·x
template <class V>
struct Folded {
    V sum, turned;

    Folded() = default;
    Folded(V x, V mirrored) : sum(x + mirrored), turned(turn(x) - turn(mirrored)) {}
};

/// X[k] = E[k] + O[k] and X[k+8] = E[k] - O[k], from the even and the odd inputs.
template <class V, class Get, class Put>
inline void mirrored_16(Get get, Put put)
{
    constexpr double c = stored_cosine(1, 16), s = stored_sine(1, 16), r = stored_cosine(1, 8);
    Values<V, 8> even, odd;
#pragma GCC unroll 8
    for (int j = 0; j < 8; ++j) even[j] = get(2 * j);
    even = transform_8(even);

    const Folded<V> a(get(1), get(15)), b(get(5), get(11)), d(get(9), get(7)), e(get(13), get(3));
    const V p = a.sum - d.sum, q = b.turned - e.turned, u = a.turned - d.turned, v = b.sum - e.sum;
    const V g = r * ((a.sum + d.sum) - (b.sum + e.sum)), h = r * ((a.turned + d.turned) - (b.turned + e.turned));
    odd[0] = (a.sum + d.sum) + (b.sum + e.sum);
    odd[4] = (a.turned + d.turned) + (b.turned + e.turned);
    odd[2] = g + h;
    odd[6] = h - g;
    odd[1] = c * (p + q) + s * (u - v);
    odd[5] = c * (u - v) - s * (p + q);
    odd[3] = s * (p - q) + c * (u + v);
    odd[7] = s * (u + v) - c * (p - q);
#pragma GCC unroll 8
    for (int k = 0; k < 8; ++k) {
        put(k, even[k] + odd[k]);
        put(k + 8, even[k] - odd[k]);
    }
}

/// The inputs whose index is r or -r, modulo 16, as they enter the frequencies 0 to 3 modulo 4.
template <int r, class V, class Get>
inline void fold_class(Get get, V (&p)[4][8], V (&q)[4][8])
{
    Folded<V> x[4];
#pragma GCC unroll 4
    for (int m = 0; m < 4; ++m) x[m] = {get(r + 16 * m), get(64 - r - 16 * m)};
    const V a = x[0].sum + x[2].sum, b = x[1].sum + x[3].sum, c = x[0].turned + x[2].turned,
            d = x[1].turned + x[3].turned;
    const V e = x[0].sum - x[2].sum, f = x[1].sum - x[3].sum, g = x[0].turned - x[2].turned,
            h = x[1].turned - x[3].turned;
    p[0][r] = a + b;
    q[0][r] = c + d;
    const V cosines[] = {a, e + h, a - b, e - h}, sines[] = {c, g - f, c - d, g + f};
#pragma GCC unroll 4
    for (int k = 1; k < 4; ++k) {
        const double cosine = rotations<64>[r * k].cos, sine = rotations<64>[r * k].sin;
        if (cosine > 0) {
            p[k][r] = cosine * cosines[k] + sine * sines[k];
            q[k][r] = cosine * sines[k] - sine * cosines[k];
        } else {
            p[k][r] = sine * sines[k] - -cosine * cosines[k];
            q[k][r] = sine * cosines[k] + -cosine * sines[k];  // negated
        }
    }
}

/// The 16 frequencies k, k+4, k+8, …
template <int k, class V, class Put>
inline void unfold(const Values<V, 8>& zeroth, const V (&p)[8], const V (&q)[8], Put put)
{
    constexpr double c = stored_cosine(1, 16), s = stored_sine(1, 16), r = stored_cosine(1, 8);
    const auto plus = [](V a, V b) { return k == 3 ? a - b : a + b; };  // b is one of the negated values
    const auto minus = [](V a, V b) { return k == 3 ? a + b : a - b; };

    const V a[] = {zeroth[k] + p[4], zeroth[k + 4] + q[4], zeroth[k] - p[4], zeroth[k + 4] - q[4]};
    const V g = r * (p[2] - p[6]), h = r * plus(q[2], q[6]);
    const V b[] = {p[2] + p[6], g + h, minus(q[2], q[6]), h - g};

    const V t = p[1] + p[7], u = p[1] - p[7], v = plus(q[1], q[7]), w = minus(q[1], q[7]);
    const V e = p[3] + p[5], f = q[3] + q[5], l = p[5] - p[3], m = q[5] - q[3];
    const V x = r * (t - e), y = r * (w - m);
    const V odd[] = {t + e,
                     c * (u + f) + s * (v - l),
                     x + y,
                     s * (u - f) + c * (v + l),
                     w + m,
                     c * (v - l) - s * (u + f),
                     y - x,
                     s * (v + l) - c * (u - f)};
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
    V p[4][8], q[4][8];
    fold_class<1>(get, p, q);
    fold_class<2>(get, p, q);
    fold_class<3>(get, p, q);
    fold_class<4>(get, p, q);
    fold_class<5>(get, p, q);
    fold_class<6>(get, p, q);
    fold_class<7>(get, p, q);
    unfold<0>(zeroth, p[0], q[0], put);
    unfold<1>(zeroth, p[1], q[1], put);
    unfold<2>(zeroth, p[2], q[2], put);
    unfold<3>(zeroth, p[3], q[3], put);
}

}  // namespace zyn::dft
