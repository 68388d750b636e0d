// Cosines and sines of the fixed-length transforms, as the compiler computes them.
#pragma once

#include <array>
#include <bit>
#include <cstdint>

#include "dft/engine/angles.h"

namespace zyn::dft {

/// sin x or cos x up to π/4, summed from the smallest term on. Those of <cmath> are no constants.
constexpr long double series(bool sine, long double x)
{
    long double sum = 1;
    for (int i = 18 + sine; i > 1; i -= 2) sum = 1 - x * x / (i * (i - 1)) * sum;
    return sine ? x * sum : sum;
}

/// cos(2πk / n), computed in the first eighth of the circle.
constexpr long double cosine(int k, int n)
{
    constexpr long double turn = 6.283185307179586476925286766559005768L;
    k = (k % n + n) % n;
    if (2 * k > n) k = n - k;
    if (4 * k > n) return -cosine(n - 2 * k, 2 * n);
    if (4 * k == n) return 0;
    return 8 * k > n ? series(true, turn * (n - 4 * k) / (4 * n)) : series(false, turn * k / n);
}
constexpr long double sine(int k, int n) { return cosine(4 * k - n, 4 * n); }

/// The same as it enters rotations. Callers compare every digit of the powers of two, where six of the cosines lie one
/// unit beside the nearest double.
constexpr double stored_cosine(int k, int n)
{
    const double nearest = static_cast<double>(cosine(k, n));
    if (128 % n) return nearest;
    const int of_128 = k * (128 / n) % 64, at = of_128 > 32 ? 64 - of_128 : of_128;  // the magnitude's
    const int units = at == 15 ? 1 : at == 17 || at == 21 || (at >= 26 && at <= 28) ? -1 : 0;
    return std::bit_cast<double>(std::bit_cast<std::int64_t>(nearest) + units);
}
constexpr double stored_sine(int k, int n)
{
    return 128 % n ? static_cast<double>(sine(k, n)) : stored_cosine(k * (128 / n) + 96, 128);
}

/// The angles 2πk / n, k < n. A table, so that they are constants wherever k is one.
template <int n, class T = double>
inline constexpr std::array<Angle<T>, n> rotations = [] {
    std::array<Angle<T>, n> all = {};
    for (int k = 0; k < n; ++k) all[k] = {static_cast<T>(stored_cosine(k, n)), static_cast<T>(stored_sine(k, n))};
    return all;
}();

}  // namespace zyn::dft
