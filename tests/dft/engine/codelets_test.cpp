/*
 * Compares transforms of short fixed lengths with sums by the definition in long double, for
 * interleaved, split and real data, both directions, with and without a scale. Each codelet runs
 * through `everywhere`, which demands the same bits apart, in place and at a shifted address, and
 * hands one result to `expect_near`. Two further tests pin what a tolerance would hide: the exact
 * rounding errors for constant input, and the signs of zeros.
 */
#include "dft/engine/codelets.h"

#include <cstring>
#include <limits>

#include "plain_sum.h"
#include "support/guarded.h"

namespace {

using namespace zyn::dft;
using testing_support::Exact;
using testing_support::Guarded;
using testing_support::PlainSum;

template <class T>
class Codelets : public testing::Test {
};
using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE(Codelets, Precisions);

// Each length from 1 to 16, and 32. The main test ends by expecting no codelet for some lengths
// outside this list.
constexpr int lengths[] = {1, 2, 3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 32};

/// Parts in the order of real spectra: R0, R1, I1, … for odd n, R0, R(n/2), R1, I1, … for even n.
template <class Part>
auto packed(int n, Part part)
{
    // The imaginary parts of R0 and R(n/2) are zero and left out, so n numbers remain: R0, R2, R1,
    // I1 for n = 4 and R0, R1, I1, R2, I2 for n = 5.
    std::vector<decltype(part(0).real())> all = {part(0).real()};
    if (n % 2 == 0) all.push_back(part(n / 2).real());
    for (int k = 1; 2 * k < n; ++k) all.insert(all.end(), {part(k).real(), part(k).imag()});
    return all;
}

/// Runs a codelet on n numbers, apart and in place, aligned or not, and expects the same bits of all.
template <class T, class Run>
std::vector<T> everywhere(const std::vector<T>& x, Run run)
{
    const auto n = static_cast<std::ptrdiff_t>(x.size());
    Guarded<T> in(n), out(n);
    std::copy(x.begin(), x.end(), in.begin());
    run(in.data(), out.data());
    EXPECT_TRUE(std::equal(x.begin(), x.end(), in.begin())) << "the input changed";
    for (int offset : {0, 1}) {
        Guarded<T> both(n, offset);
        std::copy(x.begin(), x.end(), both.begin());
        run(both.data(), both.data());
        // Comparing bytes also tells -0 from 0, which a comparison of numbers would let pass.
        EXPECT_EQ(std::memcmp(both.data(), out.data(), n * sizeof(T)), 0) << "in place, offset " << offset;
    }
    return {out.begin(), out.end()};
}

template <class T>
void expect_near(const std::vector<T>& got, const std::vector<long double>& expected, const char* what)
{
    // The bound is absolute and the same for all lengths, which suits values between -1 and 1 and
    // short sums.
    for (std::size_t i = 0; i < expected.size(); ++i)
        EXPECT_NEAR(got[i], expected[i], 20 * std::numeric_limits<T>::epsilon()) << what << " " << i;
}

TYPED_TEST(Codelets, ComputeTheTransformOfTheirLength)
{
    using T = TypeParam;
    for (const int n : lengths)
        for (const bool scaled : {false, true})
            for (const Direction direction : {Direction::forward, Direction::backward}) {
                const bool forward = direction == Direction::forward;
                SCOPED_TRACE(testing::Message()
                             << "length " << n << (forward ? " forward" : " backward") << (scaled ? " scaled" : ""));
                // A codelet without scaling is handed 0, so if it used the argument its results
                // would vanish and the comparison would fail.
                const T scale = scaled ? T(0.3) : T(0);
                // Taken from the rounded scale, not from 0.3, so that the rounding of the constant
                // doesn't count as an error of the codelet.
                const long double factor = scaled ? scale : 1.0L;
                // The random numbers have the precision of a float, so the conversions to T below
                // are exact.
                const auto x = testing_support::random_values(n, n);
                std::vector<T> interleaved, apart;
                for (const Exact& value : x) interleaved.insert(interleaved.end(), {T(value.real()), T(value.imag())});
                for (const Exact& value : x) apart.push_back(value.real());
                for (const Exact& value : x) apart.push_back(value.imag());

                const PlainSum sum(x, forward);
                std::vector<long double> pairs, parts(2 * n);
                for (int k = 0; k < n; ++k) {
                    pairs.insert(pairs.end(), {factor * sum(k).real(), factor * sum(k).imag()});
                    parts[k] = factor * sum(k).real();
                    parts[k + n] = factor * sum(k).imag();
                }
                const auto complex = complex_codelet<T>(n, direction, scaled);
                expect_near(everywhere(interleaved, [&](const T* in, T* out) { complex(in, out, scale); }), pairs,
                            "interleaved");
                const auto split = split_codelet<T>(n, scaled);
                // The split codelet knows no direction. Swapping real and imaginary parts of both
                // input and output turns the forward transform into the backward one, so the parts
                // at n go in first.
                const int re = forward ? 0 : n, im = n - re;
                expect_near(
                    everywhere(apart, [&](const T* in, T* out) { split(in + re, in + im, out + re, out + im, scale); }),
                    parts, "split");

                // Real data: half a spectrum stands for the whole, its first and its middle value are real.
                std::vector<Exact> values(n), spectrum(n);
                for (int j = 0; j < n; ++j) values[j] = x[j].real();
                const PlainSum transform(values, true);
                for (int k = 0; k < n; ++k) spectrum[k] = transform(k);
                std::vector<long double> in, out;
                for (const Exact& value : values) in.push_back(value.real());
                out = packed(n, [&](int k) { return spectrum[k]; });
                // Backward takes the packed spectrum and returns n times the numbers, so they are
                // multiplied while they are still the input, and then the two change roles.
                if (!forward) {
                    for (long double& value : in) value *= n;
                    std::swap(in, out);
                }
                // Has to follow the swap, because the scale applies to the results and not to what
                // goes in.
                for (long double& value : out) value *= factor;
                const auto real = real_codelet<T>(n, direction, scaled);
                expect_near(everywhere(std::vector<T>(in.begin(), in.end()),
                                       [&](const T* from, T* to) { real(from, to, scale); }),
                            out, "real");
            }
    for (const int n : {0, 17, 31, 33}) EXPECT_EQ(complex_codelet<T>(n, Direction::forward, false), nullptr);
}

/// The constants are part of the results: n ones give these instead of zeros.
TEST(Codelets, KeepTheirConstants)
{
    // The first argument serves only to choose the precision: 0.0 for double, 0.0f for float. The
    // codelet runs in place.
    const auto of_ones = []<class T>(T, int n) {
        std::vector<T> x(n, 1);
        real_codelet<T>(n, Direction::forward, false)(x.data(), x.data(), 0);
        return x;
    };
    const double unit = std::ldexp(1, -52);
    // Read as R0, R1, I1, R2, I2: the real parts miss zero by 2^-52 and the imaginary parts are
    // exactly 0. A change in the order of additions can alter these figures.
    EXPECT_EQ(of_ones(0.0, 5), (std::vector<double>{5, unit, 0, unit, 0}));
    EXPECT_EQ(of_ones(0.0, 7), (std::vector<double>{7, 2 * unit, 0, 2 * unit, 0, 2 * unit, 0}));
    EXPECT_EQ(of_ones(0.0f, 5), (std::vector<float>{5, 0, 0, 0, 0}));
    EXPECT_EQ(of_ones(0.0f, 7), (std::vector<float>{7, 0x1p-23f, 0, 0, 0, 0x1p-25f, 0}));
}

/// Numbers that read the same both ways have no imaginary parts: these are sums of -sin · 0.
TEST(Codelets, GiveZerosTheSignOfTheirSums)
{
    for (const int n : {3, 5, 7, 11, 13}) {
        std::vector<double> x(n, 1);
        real_codelet<double>(n, Direction::forward, false)(x.data(), x.data(), 0);
        for (int k = 1; k <= n / 2; ++k) {
            EXPECT_EQ(x[2 * k], 0) << n << " " << k;
            // For k = 1 the sines of the first half are positive, so only -0 is added up and the
            // sum stays -0. For n = 5 and k = 2, the second sine is negative and adds +0, and -0 +
            // 0 is +0. The comparison with 0 above accepts either sign.
            EXPECT_EQ(std::signbit(x[2 * k]), k == 1) << n << " " << k;
        }
    }
}

}  // namespace
