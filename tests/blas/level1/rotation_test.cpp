// Rotations found for two numbers, and the modified ones applied to vectors.
#include <gtest/gtest.h>

#include <cmath>
#include <limits>
#include <vector>

#include "base/scalar.h"
#include "zyn/blas_level1.h"

namespace {

constexpr double infinite = std::numeric_limits<double>::infinity();

TEST(Rotations, TakeRealPairsToOneAxis)
{
    // The value z, which replaces b, encodes the rotation: s where |a| is larger, otherwise 1 / c,
    // or 1 if c is zero. For 3 and -4 the second rule holds: c is about -0.6, so z is about -1.67,
    // and r takes the sign of -4.
    const struct {
        double a, b, r, z, c, s;
    } cases[] = {
        {0, 2, 2, 1, 0, 1},
        {2, 0, 2, 0, 1, 0},
        {0, 0, 0, 0, 1, 0},
        {0, -2, -2, 1, -0.0, 1},
        {3, -4, -4.999999999999999, -1.6666666666666665, -0.6000000000000001, 0.8000000000000002},
    };
    for (const auto& x : cases) {
        double a = x.a, b = x.b, c, s;
        zyn_blas_drotg(&a, &b, &c, &s);
        // The comparison is exact to the last bit, except that -0.0 equals 0, so the sign of a
        // zero is not tested here.
        EXPECT_EQ(std::vector({a, b, c, s}), std::vector({x.r, x.z, x.c, x.s})) << x.a << " " << x.b;
        auto u = static_cast<float>(x.a), v = static_cast<float>(x.b);
        float fc, fs;
        zyn_blas_srotg(&u, &v, &fc, &fs);
        EXPECT_FLOAT_EQ(u, static_cast<float>(x.r));
        EXPECT_FLOAT_EQ(v, static_cast<float>(x.z));
    }
}

/// Checks c a + s b = r and c b = conj(s) a to within a few roundings of the numbers' size.
template <class T, class Routine>
void check_complex(Routine rotg, T a, T b)
{
    using R = zyn::Real<T>;
    // The routine replaces its first argument by r, so a copy goes in and the original a remains
    // for the equations below.
    T r = a, s;
    R c;
    rotg(&r, &b, &c, &s);
    const auto size = [](T w) { return std::hypot(w.re, w.im); };
    // The rotation keeps lengths, so |r| measures the size of the whole pair, and the tolerance
    // grows and shrinks with it. The check of c and s has a fixed tolerance instead, as their
    // squares add up to 1.
    const R tolerance = 8 * std::numeric_limits<R>::epsilon() * size(r);
    EXPECT_NEAR(c * c + size(s) * size(s), 1, 8 * std::numeric_limits<R>::epsilon()) << a.re << " " << b.re;
    EXPECT_LE(size(c * a + s * b - r), tolerance) << a.re << " " << b.re;
    EXPECT_LE(size(c * b - zyn::conj(s) * a), tolerance) << a.re << " " << b.re;
}

TEST(Rotations, TakeComplexPairsToOneAxis)
{
    zyn_z a = {3, 0}, s;
    const zyn_z b = {4, 0};
    double c;
    zyn_blas_zrotg(&a, &b, &c, &s);
    EXPECT_TRUE(c == 0.6000000000000001 && s == (zyn_z{0.8000000000000002, 0}) && a == (zyn_z{4.999999999999999, 0}));
    // With a zero in front, the rotation is a plain exchange: c is 0, s is 1 and r is b itself.
    a = {};
    zyn_blas_zrotg(&a, &b, &c, &s);
    EXPECT_TRUE(c == 0 && s == (zyn_z{1, 0}) && a == b);

    // Squares that leave the range: large and small numbers are rotated like all others.
    for (const double size : {1.0, 1e-200, 1e200, 1e-300}) {
        // The square of 1e200 would overflow and that of 1e-200 would become zero, although the
        // results themselves are well within range.
        check_complex<zyn_z>(zyn_blas_zrotg, {size, -2 * size}, {3 * size, size});
        // Here b keeps its ordinary size, so the two numbers lie up to 300 decimal orders apart.
        check_complex<zyn_z>(zyn_blas_zrotg, {size, -2 * size}, {3, 1});
    }
    for (const float size : {1.0f, 1e-25f, 1e25f})
        check_complex<zyn_c>(zyn_blas_crotg, {size, -2 * size}, {3 * size, size});
}

struct Modified {
    float d1, d2, x1, y1;      // given
    std::vector<float> param;  // 9 where nothing is written
    float new_d1, new_d2, new_x1;
};

TEST(ModifiedRotations, AreFoundWithTheirFlags)
{
    const float r = 0.000244141f;  // a scaled-up element carries this factor, not 2^-12
    // In the first case the weighted squares are 4 and 1, so h21 = -1/2, h12 = 1/2 and u = 1 +
    // 1/4. Both d are divided by u, and x1 becomes 2 * 1.25 = 2.5. In the third, d1 = 2^26 is
    // divided by 4096 * 4096 to give 4, while x1 and the first row are multiplied by 4096. Scaling
    // needs all four elements, hence the flag -1.
    const Modified cases[] = {
        {1, 1, 2, 1, {0, 9, -0.5f, 0.5f, 9}, 1 / 1.25f, 1 / 1.25f, 2.5f},
        {1, 1, 1, 2, {1, 0.5f, 9, 9, 0.5f}, 1 / 1.25f, 1 / 1.25f, 2.5f},
        {0x1p26f, 1, 1, 1, {-1, 4096, -1, 0x1p-14f, 1}, 4, 1, 4096},
        {1, 0x1p-30f, 1, 1, {-1, 1, -r, 0x1p-30f, r}, 1, 0.015625f, 1},
        {1,
         0x1p30f,
         0x1p20f,
         1,
         {-1, 1, -0.00390625f, 1024, 4096},
         0.9990243911743164f,
         63.93756103515625f,
         0x1.004p20f},
        {-1, 1, 1, 1, {-1, 0, 0, 0, 0}, 0, 0, 0},
        {1, -4, 1, 1, {-1, 0, 0, 0, 0}, 0, 0, 0},
        {3, 2, 5, 0, {-2, 9, 9, 9, 9}, 3, 2, 5},
    };
    for (const Modified& m : cases) {
        float d1 = m.d1, d2 = m.d2, x1 = m.x1;
        // Filling with 9 beforehand shows which elements the routine leaves alone: the ones and
        // minus ones that a flag implies are not stored.
        std::vector<float> param(5, 9);
        zyn_blas_srotmg(&d1, &d2, &x1, &m.y1, param.data());
        EXPECT_EQ(param, m.param) << m.d1 << " " << m.d2;
        EXPECT_EQ(std::vector({d1, d2, x1}), std::vector({m.new_d1, m.new_d2, m.new_x1})) << m.d1 << " " << m.d2;
    }
}

// Nothing is compared: the test passes once all 12^4 = 20736 calls have returned. Repeated scaling
// cannot bring zero, an infinity or a NaN into a range, so a loop that waited for that would hang
// here.
TEST(ModifiedRotations, EndForEveryInput)
{
    const double values[] = {0, 1, -1, 1 + 0x1p-52, 1e-310, -1e-310, 1e-200, 1e308, -1e308, infinite, -infinite, NAN};
    for (double d1 : values)
        for (double d2 : values)
            for (double x1 : values)
                for (const double y1 : values) {
                    double a = d1, b = d2, x = x1, param[5];
                    zyn_blas_drotmg(&a, &b, &x, &y1, param);
                }
}

TEST(ModifiedRotations, ApplyWhatTheirFlagSays)
{
    const double h11 = 2, h21 = 3, h12 = 5, h22 = 7;
    // The elements of h stand by columns, h11, h21, h12, h22, as in param behind the flag. They
    // are the matrix that must take effect: apart from -2, the sign of the flag decides, so -0.5
    // acts like -1 and 0.5 like 1, while NaN acts like 0.
    const struct {
        double flag, h[4];
    } cases[] = {{-2, {1, 0, 0, 1}},      {-1, {h11, h21, h12, h22}}, {-0.5, {h11, h21, h12, h22}},
                 {0, {1, h21, h12, 1}},   {NAN, {1, h21, h12, 1}},    {1, {h11, -1, 1, h22}},
                 {0.5, {h11, -1, 1, h22}}};
    for (const auto& [flag, h] : cases)
        for (const int64_t n : {0, 1, 19})
            for (const int64_t step : {1, 2, -1}) {
                const double param[] = {flag, h11, h21, h12, h22};
                std::vector<double> x(40), y(40);
                for (int i = 0; i < 40; ++i) x[i] = i, y[i] = 50 - 3 * i;
                const auto old_x = x, old_y = y;
                zyn_blas_drotm(&n, x.data(), &step, y.data(), &step, param);
                for (int i = 0; i < 40; ++i) {
                    // Both vectors share one step, so walking backwards meets the same pairs as
                    // walking forwards. With n = 19 and step 2 the even places up to 36 change,
                    // and everything else must keep its value.
                    const bool turned = i % std::abs(step) == 0 && i / std::abs(step) < n;
                    ASSERT_EQ(x[i], turned ? h[0] * old_x[i] + h[2] * old_y[i] : old_x[i]) << flag << " " << n;
                    ASSERT_EQ(y[i], turned ? h[1] * old_x[i] + h[3] * old_y[i] : old_y[i]) << flag << " " << n;
                }
            }
    const int64_t none = 0, one = 1;
    zyn_blas_drotm(&none, nullptr, &one, nullptr, &one, nullptr);
}

}  // namespace
