// Dot products, sums of magnitudes and norms: their values, and the order of their additions.
#include <cmath>
#include <cstring>
#include <string_view>
#include <vector>

#include "blas/level1/shapes.h"
#include "zyn/blas_level1.h"

namespace {

using namespace testing_support;
using zyn::Real;

constexpr double infinite = std::numeric_limits<double>::infinity();
const int64_t one = 1;

/// `dot` multiplies conj(x) with y where `conjugate` says so.
template <class T>
struct Routines;
// The flag for conjugation is accepted and ignored, so that the tests can call real and complex
// kinds alike.
#define REAL_ROUTINES(p)                                                                        \
    template <>                                                                                 \
    struct Routines<zyn_##p> {                                                                  \
        static zyn_##p dot(bool, int64_t n, zyn_##p* x, int64_t incx, zyn_##p* y, int64_t incy) \
        {                                                                                       \
            return zyn_blas_##p##dot(&n, x, &incx, y, &incy);                                   \
        }                                                                                       \
        static constexpr auto asum = zyn_blas_##p##asum;                                        \
        static constexpr auto nrm2 = zyn_blas_##p##nrm2;                                        \
    };
// The complex routines write through a pointer and return it. The 7s in the result would show up
// in the sum if the routine added to it instead of overwriting it. EXPECT_EQ is used because
// ASSERT_EQ cannot stand in a function that returns a value.
#define COMPLEX_ROUTINES(p, dotc, sum, norm)                                                                         \
    template <>                                                                                                      \
    struct Routines<zyn_##p> {                                                                                       \
        static zyn_##p dot(bool conjugate, int64_t n, zyn_##p* x, int64_t incx, zyn_##p* y, int64_t incy)            \
        {                                                                                                            \
            zyn_##p result = {7, 7};                                                                                 \
            EXPECT_EQ(&result, (conjugate ? zyn_blas_##dotc : zyn_blas_##p##dotu)(&result, &n, x, &incx, y, &incy)); \
            return result;                                                                                           \
        }                                                                                                            \
        static constexpr auto asum = zyn_blas_##sum;                                                                 \
        static constexpr auto nrm2 = zyn_blas_##norm;                                                                \
    };
REAL_ROUTINES(s)
REAL_ROUTINES(d)
COMPLEX_ROUTINES(c, cdotc, scasum, scnrm2)
COMPLEX_ROUTINES(z, zdotc, dzasum, dznrm2)

template <class T>
class Sums : public testing::Test {
};
using Kinds = testing::Types<float, double, zyn_c, zyn_z>;
TYPED_TEST_SUITE(Sums, Kinds);

// The elements are small whole numbers, so sums and products are exact in any order and can be
// compared for equality; the order itself is left to the tests further down. Only the norm needs a
// tolerance, because of its root.
TYPED_TEST(Sums, FollowTheirFormulas)
{
    using T = TypeParam;
    using R = Routines<T>;
    for_shapes([](const Shape& s) {
        Strided<T> x(s.n, s.incx, 1, s.offset_x), y(s.n, s.incy, 4, s.offset_y);
        T plain = {}, conjugated = {};
        Real<T> magnitudes = 0;
        double squares = 0;
        for (int64_t i = 0; i < s.n; ++i) {
            plain += x[i] * y[i];
            conjugated += zyn::conj(x[i]) * y[i];
            const double re = zyn::real(x[i]), im = zyn::imag(x[i]);
            magnitudes += std::fabs(re) + std::fabs(im);
            squares += re * re + im * im;
        }
        ASSERT_TRUE(R::dot(false, s.n, x.data(), s.incx, y.data(), s.incy) == plain) << s;
        ASSERT_TRUE(R::dot(true, s.n, x.data(), s.incx, y.data(), s.incy) == conjugated) << s;
        // The increments include zero and negative ones. They do not make the vector empty here:
        // the sum still runs over n elements, and a zero increment counts the same one n times.
        ASSERT_EQ(R::asum(&s.n, x.data(), &s.incx), magnitudes) << s;
        const Real<T> norm = R::nrm2(&s.n, x.data(), &s.incx);
        // The tolerance is relative to the norm, so an empty vector must give exactly zero.
        ASSERT_NEAR(norm, std::sqrt(squares), 16 * std::numeric_limits<Real<T>>::epsilon() * norm) << s;
    });
}

/// Partial sums 0 to f: term i goes to sum order[i]. Spaces only part the blocks.
template <class R>
struct Partial {
    R sum[16] = {};

    template <class Term>
    Partial(std::string_view order, Term term)
    {
        int i = 0;
        // Each character that is not a space takes the next term, and its hexadecimal digit names
        // the sum. In "0 0123" the terms 0 and 1 both go to sum 0, and term 4 goes to sum 3.
        for (const char place : order)
            if (place != ' ') sum[place <= '9' ? place - '0' : place - 'a' + 10] += term(i++);
    }
    /// Four registers, one after the other; then the lanes.
    R total() const
    {
        constexpr int lanes = 16 / sizeof(R);
        R lane[lanes];
        // A register holds four floats or two doubles. For double, lane 0 is ((sum 0 + sum 2) +
        // sum 4) + sum 6, and lane 1 takes the odd sums likewise. The brackets matter, since
        // another grouping rounds differently.
        for (int l = 0; l < lanes; ++l) lane[l] = ((sum[l] + sum[lanes + l]) + sum[2 * lanes + l]) + sum[3 * lanes + l];
        return lanes == 2 ? lane[0] + lane[1] : (lane[0] + lane[1]) + (lane[2] + lane[3]);
    }
};

struct Order {
    int offset_x, offset_y;
    std::string_view order;

    int64_t length() const
    {
        return std::count_if(order.begin(), order.end(), [](char c) { return c != ' '; });
    }
};

/// Square roots fill all bits, so that a sum shows each change of order.
template <class R>
std::vector<R> fractions(uint32_t seed)
{
    std::vector<R> v(256);
    for (R& x : v) {
        seed = seed * 1664525 + 1013904223;
        x = static_cast<R>(std::sqrt(seed * 0x1p-32) * (seed >> 16 & 1 ? -1 : 1));
    }
    return v;
}

template <class R>
void check_orders(std::initializer_list<Order> dots, std::initializer_list<Order> magnitudes)
{
    // The four spare elements leave room for the offsets, which count numbers from a 16-byte
    // boundary: offset 1 puts a double 8 bytes behind it.
    alignas(16) R x[260], y[260];
    for (uint32_t seed = 1; seed < 20; ++seed) {
        const auto p = fractions<R>(seed), q = fractions<R>(seed + 100);
        for (const Order& o : dots) {
            // copy_n returns the end of what it wrote, so going back 256 gives the start of the
            // shifted vector.
            R* a = std::copy_n(p.begin(), 256, x + o.offset_x) - 256;
            R* b = std::copy_n(q.begin(), 256, y + o.offset_y) - 256;
            const Partial<R> sums(o.order, [&](int i) { return p[i] * q[i]; });
            EXPECT_EQ(Routines<R>::dot(false, o.length(), a, 1, b, 1), sums.total()) << o.order;
            // With both increments at -1 the same pairs meet, and the result must have the same
            // bits: the additions follow memory, not the nominal direction.
            EXPECT_EQ(Routines<R>::dot(false, o.length(), a, -1, b, -1), sums.total()) << o.order;
        }
        for (const Order& o : magnitudes) {
            R* a = std::copy_n(p.begin(), 256, x + o.offset_x) - 256;
            const int64_t n = o.length();
            const Partial<R> sums(o.order, [&](int i) { return std::fabs(p[i]); });
            EXPECT_EQ(Routines<R>::asum(&n, a, &one), sums.total()) << o.order;
        }
    }
}

TEST(OrderOfAdditions, IsLaidDownForRealVectors)
{
    // In the second order both vectors start one double behind a boundary. A single term reaches
    // it, then blocks of eight, four, two and one follow. If x alone is off, no single term comes
    // first, and the tail goes in pairs. The magnitudes use just four sums in their blocks of
    // sixteen.
    check_orders<double>(
        {{0, 0, "01234567 01234567 0123 01 0"}, {1, 1, "0 01234567 0123 01 0"}, {1, 0, "01234567 01 01 01 0"}},
        {{1, 0, "0 0123012301230123 0123012301230123 01236745 0123 01 0"}});
    // Three single floats lead from offset 1 to the next boundary, two from offset 2. With offsets
    // 1 and 2 the two leading terms bring y to a boundary but not x, and after one block of four
    // the rest goes one by one into sum 0.
    check_orders<float>(
        {{1, 1, "000 0123456789abcdef 0123456789abcdef 01234567 0123 000"}, {1, 2, "00 0123 0000000000"}},
        {{2, 0, "00 0123456789abcdef 0123456789abcdef 01234567 0123 000"}});
}

#ifndef __SANITIZE_ADDRESS__  // which refuse such addresses
/// Callers who read packed records have numbers off their own alignment.
template <class R>
void check_off_alignment()
{
    alignas(16) char x[257 * sizeof(R)], y[257 * sizeof(R)];
    const auto p = fractions<R>(1), q = fractions<R>(2);
    // Half a number off, no count of single elements ever leads to a 16-byte boundary, so the
    // routine cannot align itself by taking a few first.
    auto* a = reinterpret_cast<R*>(x + sizeof(R) / 2);
    auto* b = reinterpret_cast<R*>(y + sizeof(R) / 2);
    // Copying bytes through void pointers avoids storing numbers through a pointer that lacks
    // their alignment.
    std::memcpy(static_cast<void*>(a), p.data(), 256 * sizeof(R));
    std::memcpy(static_cast<void*>(b), q.data(), 256 * sizeof(R));
    const int64_t n = 101;
    R upwards = 0, downwards = 0, products = 0;
    for (int i = 0; i < n; ++i) {
        upwards += std::fabs(p[i]);
        downwards += std::fabs(p[n - 1 - i]);
        products += p[i] * q[i];
    }
    const int64_t back = -1;
    EXPECT_EQ(Routines<R>::asum(&n, a, &one), upwards);
    // For double a negative increment adds from the last element down, for float from the first
    // up. The two sums differ in their rounding, so the direction is part of what is fixed here.
    EXPECT_EQ(Routines<R>::asum(&n, a, &back), sizeof(R) == 8 ? downwards : upwards);
    if (sizeof(R) == 4) {
        EXPECT_EQ(Routines<R>::dot(false, n, a, 1, b, 1), products);
    }
}

TEST(OrderOfAdditions, IsOneRunningSumOffTheNumbersOwnAlignment)
{
    check_off_alignment<float>();
    check_off_alignment<double>();
}
#endif

/// The products of both parts of x and y grow in classes of their own.
template <class T>
void check_complex_order(const Order& o, int step, int join)
{
    using R = Real<T>;
    alignas(16) R x[260], y[260];
    for (uint32_t seed = 1; seed < 20; ++seed) {
        const auto p = fractions<R>(seed), q = fractions<R>(seed + 100);
        R* a = std::copy_n(p.begin(), 256, x + o.offset_x) - 256;
        R* b = std::copy_n(q.begin(), 256, y + o.offset_y) - 256;
        const auto sum = [&](int part_x, int part_y) {
            const Partial<R> s(o.order, [&](int i) { return p[2 * step * i + part_x] * q[2 * step * i + part_y]; });
            // With join 1 this is (0 + 1) + (2 + 3), with join 2 it is (0 + 2) + (1 + 3).
            return (s.sum[0] + s.sum[join]) + (s.sum[3 - join] + s.sum[3]);
        };
        const auto got =
            Routines<T>::dot(true, o.length(), reinterpret_cast<T*>(a), step, reinterpret_cast<T*>(b), step);
        // conj(x) y has the real part re re + im im and the imaginary part re im - im re. Each of
        // the four products is summed on its own, and the pairs are joined at the very end.
        EXPECT_EQ(got.re, sum(0, 0) + sum(1, 1)) << o.order;
        EXPECT_EQ(got.im, sum(0, 1) - sum(1, 0)) << o.order;
    }
}

TEST(OrderOfAdditions, IsLaidDownForComplexVectors)
{
    check_complex_order<zyn_z>({0, 1, "0123 0123 0123 01 0"}, 1, 1);
    check_complex_order<zyn_z>({1, 1, "0123 0123 01 0 0"}, 1, 1);
    check_complex_order<zyn_z>({0, 0, "0123 0123 01 0"}, 2, 1);
    check_complex_order<zyn_c>({2, 0, "0 0123 0123 01 0"}, 1, 2);
    check_complex_order<zyn_c>({0, 0, "01 01 01 0"}, 2, 2);
}

TEST(SumsInDouble, AddTwoByTwo)
{
    const float x[] = {0x1p60f, 1, -0x1p60f, 1}, y[] = {1, 1, 1, 1}, start = 3, cancels[] = {0x1p60f, -0x1p60f, 1};
    const int64_t none = 0, three = 3, four = 4;
    // One running sum would lose the first 1 beside 2^60 and give 1 instead of 2.
    EXPECT_EQ(zyn_blas_dsdot(&four, x, &one, y, &one), 2) << "even and odd products grow apart";
    // The 1 vanishes when the even sum 2^60 and the odd sum 1 are joined, and adding -2^60 last
    // leaves 0. Had the third product joined the even sum, the result would be 1.
    EXPECT_EQ(zyn_blas_dsdot(&three, x, &one, y, &one), 0) << "an odd last one comes on top";
    EXPECT_EQ(zyn_blas_dsdot(&three, cancels, &one, y, &one), 1) << "of both";
    EXPECT_EQ(zyn_blas_sdsdot(&one, &start, x + 1, &one, y, &one), 4);
    EXPECT_EQ(zyn_blas_sdsdot(&none, &start, nullptr, &one, nullptr, &one), 3);
    EXPECT_EQ(zyn_blas_dsdot(&none, nullptr, &one, nullptr, &one), 0);
}

// The squares of 1e200 and 2e38f overflow and those of 3e-310 vanish, though each norm can be
// represented. Dividing an infinity by an infinite scale would give NaN, so infinite elements need
// their own way to an infinite result.
TEST(Norms, ReachTheEndsOfTheRange)
{
    const double x[] = {1e200, 1e200, 0}, tiny[] = {3e-310, 0, 4e-310}, with_infinity[] = {1, 0, -infinite, 2};
    const float u[] = {2e38f, 2e38f}, v[] = {1, -HUGE_VALF, 3, HUGE_VALF};
    const int64_t two = 2, three = 3, four = 4;
    EXPECT_DOUBLE_EQ(zyn_blas_dnrm2(&three, x, &one), std::sqrt(2) * 1e200);
    // Subnormal numbers have a fixed spacing of about 5e-324, so the tolerance is absolute, some
    // twenty steps.
    EXPECT_NEAR(zyn_blas_dnrm2(&three, tiny, &one), 5e-310, 1e-322);
    EXPECT_EQ(zyn_blas_dnrm2(&four, with_infinity, &one), infinite);
    EXPECT_FLOAT_EQ(zyn_blas_snrm2(&two, u, &one), std::sqrt(2.0f) * 2e38f);
    EXPECT_EQ(zyn_blas_snrm2(&four, v, &one), infinite);
    const zyn_z z = {-3, 4};
    EXPECT_EQ(zyn_blas_dznrm2(&one, &z, &one), 5);
    EXPECT_EQ(zyn_blas_dcabs1(&z), 7);
}

TEST(Norms, ScaleElementByElement)
{
    for (const double growth : {1.0, 1.3, 0.7}) {
        auto x = fractions<double>(5);
        double factor = 1, scale = 0, sum = 1;
        for (double& v : x) {
            // The factor grows first and then multiplies the element, so 1.3 makes later elements
            // tend to be larger, and 0.7 smaller.
            v *= factor *= growth;
            const double a = std::fabs(v);
            // The squares so far equal scale * scale * sum. A new largest element converts the old
            // sum to its own scale and adds 1: after 3, the element 4 gives 0.75 * 0.75 + 1 =
            // 1.5625, and 4 * 1.25 = 5. The test asks for equal bits, so the order of the factors
            // must stay as it is.
            sum = a > scale ? sum * (scale / a) * (scale / a) + 1 : sum + (a / scale) * (a / scale);
            scale = std::max(scale, a);
        }
        const int64_t n = 256;
        EXPECT_EQ(zyn_blas_dnrm2(&n, x.data(), &one), scale * std::sqrt(sum)) << growth;
    }
}

}  // namespace
