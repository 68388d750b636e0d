// Cosines and sines of the fixed-length transforms, as the compiler computes them.
#pragma once

#include <array>

namespace zyn::dft {

/// cos(2πk / n), computed in the first eighth of the circle.
constexpr long double cosine(int k, int n)
{
    constexpr long double turn = 6.283185307179586476925286766559005768L;
    k = (k % n + n) % n;
    if (2 * k > n) k = n - k;
    if (4 * k > n) return -cosine(n - 2 * k, 2 * n);
    if (4 * k == n) return 0;
    return 8 * k > n ? __builtin_sinl(turn * (n - 4 * k) / (4 * n)) : __builtin_cosl(turn * k / n);
}
constexpr long double sine(int k, int n) { return cosine(4 * k - n, 4 * n); }

/// The same as it enters rotations. For powers of two results depend on every digit: six of these values lie one unit
/// beside the nearest double.
constexpr double stored_cosine(int k, int n)
{
    constexpr double of_128[] = {1,
                                 0.9987954562051724,
                                 0.9951847266721969,
                                 0.989176509964781,
                                 0.9807852804032304,
                                 0.970031253194544,
                                 0.9569403357322088,
                                 0.9415440651830208,
                                 0.9238795325112867,
                                 0.9039892931234433,
                                 0.881921264348355,
                                 0.8577286100002721,
                                 0.8314696123025452,
                                 0.8032075314806449,
                                 0.773010453362737,
                                 0.7409511253549592,
                                 0.7071067811865476,
                                 0.6715589548470183,
                                 0.6343932841636455,
                                 0.5956993044924334,
                                 0.5555702330196022,
                                 0.5141027441932217,
                                 0.47139673682599764,
                                 0.4275550934302821,
                                 0.3826834323650898,
                                 0.33688985339222005,
                                 0.29028467725446233,
                                 0.24298017990326387,
                                 0.19509032201612825,
                                 0.14673047445536175,
                                 0.0980171403295606,
                                 0.049067674327418015,
                                 0};
    if (128 % n) return static_cast<double>(cosine(k, n));
    k = k * (128 / n) % 128;
    if (k > 64) k = 128 - k;
    return k > 32 ? -of_128[64 - k] : of_128[k];
}
constexpr double stored_sine(int k, int n)
{
    return 128 % n ? static_cast<double>(sine(k, n)) : stored_cosine(k * (128 / n) + 96, 128);
}


/// The angles 2πk / n, k < n. A table, so that they are constants wherever k is one.
template <class T>
struct Rotation {
    T cos, sin;
};
template <int n, class T = double>
inline constexpr std::array<Rotation<T>, n> rotations = [] {
    std::array<Rotation<T>, n> all = {};
    for (int k = 0; k < n; ++k)
        all[k] = {static_cast<T>(stored_cosine(k, n)), static_cast<T>(stored_sine(k, n))};
    return all;
}();

}  // namespace zyn::dft
