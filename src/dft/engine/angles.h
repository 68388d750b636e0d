// The constants of the short transforms.
#pragma once

#include <array>

namespace zyn::dft {

template <class T>
struct Angle {
    T cos, sin;
};

/// The angle 2πk / n, for odd n up to 13 and powers of two up to 32.
///
/// For 5, 7, 11 and 13 these are cosine and sine of the rounded angle, up to five units away from those of the exact
/// one, and sin(π/16) is one unit low. Results depend on every digit. The nearest floats are those of the exact values.
constexpr Angle<double> angle(int k, int n)
{
    constexpr Angle<double> odd[][6] = {
        {{-0.5, 0.8660254037844386}},
        {{0.30901699437494745, 0.9510565162951535}, {-0.8090169943749473, 0.5877852522924732}},
        {{0.6234898018587336, 0.7818314824680298},
         {-0.22252093395631434, 0.9749279121818236},
         {-0.900968867902419, 0.43388373911755823}},
        {{0.766044443118978, 0.6427876096865394},
         {0.17364817766693036, 0.984807753012208},
         {-0.5, 0.8660254037844386},
         {-0.9396926207859084, 0.3420201433256687}},
        {{0.8412535328311812, 0.5406408174555976},
         {0.41541501300188644, 0.9096319953545183},
         {-0.142314838273285, 0.9898214418809328},
         {-0.654860733945285, 0.7557495743542583},
         {-0.9594929736144974, 0.28173255684142967}},
        {{0.8854560256532099, 0.4647231720437685},
         {0.5680647467311559, 0.8229838658936564},
         {0.120536680255323, 0.992708874098054},
         {-0.35460488704253545, 0.9350162426854148},
         {-0.7485107481711012, 0.6631226582407952},
         {-0.970941817426052, 0.23931566428755768}}};
    constexpr Angle<double> eighth[] = {{1, 0},
                                        {0.9807852804032304, 0.19509032201612825},
                                        {0.9238795325112867, 0.3826834323650898},
                                        {0.8314696123025452, 0.5555702330196022},
                                        {0.7071067811865476, 0.7071067811865476}};
    k %= n;
    if (k == 0) return {1, 0};
    if (2 * k > n) return {angle(n - k, n).cos, -angle(n - k, n).sin};
    if (n % 2) return odd[n / 2 - 1][k - 1];
    if (4 * k > n) return {-angle(n / 2 - k, n).cos, angle(n / 2 - k, n).sin};
    const int at = 32 / n * k;
    return at > 4 ? Angle<double>{eighth[8 - at].sin, eighth[8 - at].cos} : eighth[at];
}

/// The angles 2πk / n, k < n. A table, so that they are constants wherever k is one.
template <int n, class T>
inline constexpr std::array<Angle<T>, n> angles = [] {
    std::array<Angle<T>, n> all = {};
    for (int k = 0; k < n; ++k) all[k] = {static_cast<T>(angle(k, n).cos), static_cast<T>(angle(k, n).sin)};
    return all;
}();

}  // namespace zyn::dft
