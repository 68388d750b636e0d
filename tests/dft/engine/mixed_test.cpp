/*
 * Checks transforms that are put together from passes over the factors of a length, and the direct
 * transform for single primes, against sums by the definition. A plan is built from a length and
 * its roots of unity, then runs through `everywhere` with a guarded workspace of just the reported
 * size, apart and in place. Complex, split and real data are covered, as is a spectrum in
 * scrambled order. The remaining tests fix what a plan relies on or promises: the symmetry of the
 * roots, the workspace size and the lengths it accepts.
 */
#include "dft/engine/mixed.h"

#include <cstring>
#include <limits>

#include "dft/engine/direct.h"
#include "plain_sum.h"
#include "support/guarded.h"

namespace {

using namespace zyn::dft;
using testing_support::Exact;
using testing_support::Guarded;
using testing_support::PlainSum;
using zyn::Index;

template <class T>
class Transforms : public testing::Test {
};
using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE(Transforms, Precisions);

/// All frequencies of a short transform, some of a long one.
std::vector<Index> frequencies(Index n)
{
    std::vector<Index> all;
    // A value by definition costs n products, so long lengths are sampled: up to 499 each
    // frequency is taken, for 1000 every third, and for 45045 every 91st.
    for (Index k = 0; k < n; k += 1 + n / 500) all.push_back(k);
    return all;
}

/// Input and output of a transform, and a workspace of exactly the size it asks for.
template <class T>
struct Arrays {
    // The offset shifts input and output but not the workspace. If a transform asks for 0 bytes,
    // the workspace has no elements.
    Guarded<T> in, out, work;
    std::vector<T> before;

    Arrays(const std::vector<T>& x, Index work_bytes, int offset = 0)
        : in(x.size(), offset), out(x.size(), offset), work(work_bytes / sizeof(T)), before(x)
    {
        std::copy(x.begin(), x.end(), in.begin());
    }
    void restore() { std::copy(before.begin(), before.end(), in.begin()); }
};

/// Runs a transform apart and in place, and expects the same bits. Returns the result.
template <class T, class Run>
std::vector<T> everywhere(const std::vector<T>& x, Index work_bytes, Run run)
{
    Arrays<T> arrays(x, work_bytes);
    run(arrays.in.data(), arrays.out.data(), arrays.work.data());
    EXPECT_TRUE(std::equal(x.begin(), x.end(), arrays.in.begin())) << "the input changed";
    // Uses fresh arrays, shifted by one number, so this run also covers data off the usual
    // alignment.
    Arrays<T> odd_place(x, work_bytes, 1);
    run(odd_place.in.data(), odd_place.in.data(), odd_place.work.data());
    EXPECT_EQ(std::memcmp(odd_place.in.data(), arrays.out.data(), x.size() * sizeof(T)), 0) << "in place";
    return {arrays.out.begin(), arrays.out.end()};
}

template <class T>
double tolerance(Index n)
{
    // Grows with the square root of n, as the values of a spectrum of random numbers do: n = 100
    // allows 100 epsilon.
    return 10 * std::numeric_limits<T>::epsilon() * std::sqrt(n);
}

template <class T>
void expect_complex(const std::vector<T>& got, Index k, Exact expected, Index n)
{
    EXPECT_NEAR(got[2 * k], expected.real(), tolerance<T>(n)) << k;
    EXPECT_NEAR(got[2 * k + 1], expected.imag(), tolerance<T>(n)) << k;
}

template <class T>
std::vector<T> interleaved(const std::vector<Exact>& x)
{
    std::vector<T> all;
    for (const Exact& value : x) all.insert(all.end(), {T(value.real()), T(value.imag())});
    return all;
}

// Every radix at every place: at the end for each power of two and odd prime, in the middle and at the front with sub-
// lengths that fill registers, that fill half of one, and odd ones; in one sweep, part by part, and parts together.
constexpr Index lengths[] = {18,   21,   25,   27,   33,   39,   42,   48,   66,   78,   85,   102,  120,  130,  132,
                             143,  144,  156,  168,  225,  289,  308,  364,  408,  416,  442,  495,  504,  544,  768,
                             1000, 1001, 1080, 1190, 1728, 1785, 1859, 2016, 2310, 2431, 3375, 4576, 9240, 45045};

TYPED_TEST(Transforms, OfComplexData)
{
    using T = TypeParam;
    for (const Index n : lengths) {
        SCOPED_TRACE(testing::Message() << "length " << n);
        ASSERT_TRUE(MixedRadix<T>::suits(n));
        // The roots have to be those of the same n and the same precision as the plan.
        const MixedRadix<T> plan(n, roots_of_unity<T>(n));
        const auto x = testing_support::random_values(n);
        for (const Direction direction : {Direction::forward, Direction::backward}) {
            const bool forward = direction == Direction::forward;
            const PlainSum sum(x, forward);
            const auto y = everywhere(interleaved<T>(x), plan.work_bytes(),
                                      [&](const T* in, T* out, T* work) { plan.complex(direction, in, out, work); });
            std::vector<T> parts;
            for (const Exact& value : x) parts.push_back(value.real());
            for (const Exact& value : x) parts.push_back(value.imag());
            // `split` takes no direction. Handing over the imaginary parts as real ones, on both
            // sides, makes it the backward transform.
            const Index re = forward ? 0 : n, im = n - re;
            const auto split = everywhere(parts, plan.work_bytes(), [&](const T* in, T* out, T* work) {
                plan.split(in + re, in + im, out + re, out + im, work);
            });
            // Only sampled frequencies are held against the definition, but below all n split
            // results have to equal the complex ones, which ties the two code paths together.
            for (const Index k : frequencies(n)) expect_complex(y, k, sum(k), n);
            for (Index k = 0; k < n; ++k) {
                EXPECT_EQ(split[k], y[2 * k]) << k;
                EXPECT_EQ(split[n + k], y[2 * k + 1]) << k;
            }
        }
    }
}

TYPED_TEST(Transforms, OfRealDataOfOddLength)
{
    using T = TypeParam;
    for (const Index n : {21, 25, 27, 33, 39, 105, 143, 225, 289, 323, 423, 553, 1155, 2187, 6435}) {
        // Some of these lengths may suit only one of the two precisions, and are then passed over
        // without a failure.
        if (!MixedRadix<T>::suits(n)) continue;
        SCOPED_TRACE(testing::Message() << "length " << n);
        const MixedRadix<T> plan(n, roots_of_unity<T>(n));
        std::vector<Exact> x = testing_support::random_values(n);
        std::vector<T> real;
        for (Exact& value : x) {
            value.imag(0);
            real.push_back(value.real());
        }
        const auto y = everywhere(real, plan.work_bytes(),
                                  [&](const T* in, T* out, T* work) { plan.real(Direction::forward, in, out, work); });
        const PlainSum sum(x, true);
        EXPECT_NEAR(y[0], sum(0).real(), tolerance<T>(n));
        // Frequency 0 has no imaginary part and stands alone at place 0, so the pair of frequency
        // k starts at 2k - 1. An odd n has no middle value, and the pairs fill the array up to n -
        // 1.
        for (const Index k : frequencies(n))
            if (k && 2 * k < n) {
                EXPECT_NEAR(y[2 * k - 1], sum(k).real(), tolerance<T>(n)) << k;
                EXPECT_NEAR(y[2 * k], sum(k).imag(), tolerance<T>(n)) << k;
            }
        const auto back = everywhere(
            y, plan.work_bytes(), [&](const T* in, T* out, T* work) { plan.real(Direction::backward, in, out, work); });
        // Nothing is scaled here, so there and back gives n times the input.
        for (Index j = 0; j < n; ++j) EXPECT_NEAR(back[j] / n, real[j], tolerance<T>(n)) << j;
    }
}

/// The forward result of frequency k stands where the digits of k lead, in reversed order of their weight.
TYPED_TEST(Transforms, InScrambledOrder)
{
    using T = TypeParam;
    // The order within each list matters, not just the product: it is the order in which the
    // digits are taken below.
    const std::vector<std::vector<int>> factors = {{13, 11, 7, 5},    {97, 13, 4},  {7, 5, 3, 3, 4, 4, 4},
                                                   {13, 11, 7, 3, 2}, {23, 17, 13}, {47, 13, 4, 4}};
    for (const auto& radices : factors) {
        Index n = 1;
        for (const int radix : radices) n *= radix;
        SCOPED_TRACE(testing::Message() << "length " << n);
        const MixedRadix<T> plan(n, roots_of_unity<T>(n), MixedRadix<T>::Spectrum::scrambled);
        const auto x = testing_support::random_values(n);
        const PlainSum sum(x, true);
        const auto y = everywhere(interleaved<T>(x), plan.work_bytes(), [&](const T* in, T* out, T* work) {
            plan.complex(Direction::forward, in, out, work);
        });
        for (const Index k : frequencies(n)) {
            // Takes the digits of k from the lowest up and gives the first one the greatest
            // weight. For n = 5005 and k = 14, the digit 1 of radix 13 weighs 385 and the digit 1
            // of radix 11 weighs 35, which leads to place 420.
            Index place = 0, weight = n, rest = k;
            for (const int radix : radices) {
                weight /= radix;
                place += rest % radix * weight;
                rest /= radix;
            }
            const Exact expected = sum(k);
            EXPECT_NEAR(y[2 * place], expected.real(), tolerance<T>(n)) << k;
            EXPECT_NEAR(y[2 * place + 1], expected.imag(), tolerance<T>(n)) << k;
        }
        // The backward transform reads the scrambled order and returns natural order, so y goes in
        // as it came out.
        const auto back = everywhere(y, plan.work_bytes(), [&](const T* in, T* out, T* work) {
            plan.complex(Direction::backward, in, out, work);
        });
        for (Index j = 0; j < n; ++j) expect_complex<T>({T(back[2 * j] / n), T(back[2 * j + 1] / n)}, 0, x[j], n);
    }
}

TYPED_TEST(Transforms, ByDefinition)
{
    using T = TypeParam;
    for (const Index n : {5, 11, 17, 47, 89}) {
        SCOPED_TRACE(testing::Message() << "length " << n);
        // The direct transform takes the roots of twice its length, unlike the plans above.
        const DirectTransform<T> transform(n, roots_of_unity<T>(2 * n));
        const auto x = testing_support::random_values(n);
        for (const Direction direction : {Direction::forward, Direction::backward}) {
            const bool forward = direction == Direction::forward;
            const PlainSum sum(x, forward);
            // It uses no workspace: the size is 0 and the pointer is ignored.
            const auto y = everywhere(interleaved<T>(x), 0,
                                      [&](const T* in, T* out, T*) { transform.complex(direction, in, out); });
            for (Index k = 0; k < n; ++k) expect_complex(y, k, sum(k), n);
        }
    }
}

/// Quarter turns are exact, and roots that mirror each other agree to the bit.
TYPED_TEST(Transforms, StandOnSymmetricRoots)
{
    using T = TypeParam;
    for (const Index n : {1, 2, 7, 10, 12, 1000}) {
        const auto roots = roots_of_unity<T>(n);
        EXPECT_TRUE((roots[0] == zyn::ComplexOf<T>{1, 0}));
        EXPECT_TRUE(n % 2 || (roots[n / 2] == zyn::ComplexOf<T>{-1, 0}));
        // A length that isn't divisible by 4 has no root at a quarter turn and passes. The roots
        // turn in the forward direction, so the quarter is -i.
        EXPECT_TRUE(n % 4 || (roots[n / 4] == zyn::ComplexOf<T>{0, -1}));
        for (Index k = 1; k < n; ++k) {
            // Compared exactly, without a tolerance. For k = n/2 the root is its own mirror image,
            // so its imaginary part has to be zero.
            EXPECT_TRUE(roots[k] == zyn::conj(roots[n - k])) << k;
            EXPECT_NEAR(roots[k].im, std::sin(-2 * std::numbers::pi_v<long double> * k / n),
                        std::numeric_limits<T>::epsilon())
                << k;
        }
    }
}

/// Later layers refuse plans by these figures.
TEST(Workspace, HasTheSizeThatCallersCountOn)
{
    const auto bytes = []<class T>(T, Index n, bool scrambled) {
        using Plan = MixedRadix<T>;
        return Plan(n, roots_of_unity<T>(n), scrambled ? Plan::Spectrum::scrambled : Plan::Spectrum::natural)
            .work_bytes();
    };
    // A complex number takes 16 bytes in double and 8 in float. Two lines down, 16 · (194 + 2 ·
    // 97) + 64 makes 6272. The figures are exact, so a workspace that grows or shrinks by a few
    // bytes fails too.
    EXPECT_EQ(bytes(0.0, 24, false), 16 * 24 + 64);
    EXPECT_EQ(bytes(0.0, 194, false), 16 * (194 + 2 * 97) + 64);
    EXPECT_EQ(bytes(0.0, 867, false), 16 * (867 + 17) + 64);
    EXPECT_EQ(bytes(0.0f, 68, false), 8 * (68 + 4 * 17) + 64);
    EXPECT_EQ(bytes(0.0f, 34, false), 8 * (34 + 17) + 64);
    EXPECT_EQ(bytes(0.0, 5000, true), 16 * 5000 + 64);
    // A scrambled plan may do without a workspace, though a length close by, 5044 = 4 · 13 · 97,
    // needs room for 97 complex numbers and 64 bytes.
    EXPECT_EQ(bytes(0.0, 5005, true), 0);
    EXPECT_EQ(bytes(0.0, 5044, true), 16 * 97 + 64);
}

TEST(Factors, DecideWhichLengthsPassesServe)
{
    // The prime alone doesn't decide: 194 = 2 · 97 is served, while 97, 291 = 3 · 97 and 9409 = 97
    // · 97 aren't.
    for (const Index n : {18, 91, 194, 212, 712}) EXPECT_TRUE(MixedRadix<double>::suits(n)) << n;
    for (const Index n : {17, 97, 291, 64, 9409, 2 * 151}) EXPECT_FALSE(MixedRadix<double>::suits(n)) << n;
    // Float draws the line elsewhere: 212 = 4 · 53 is served but 106 = 2 · 53 isn't, and 194,
    // which double accepts, is refused.
    for (const Index n : {94, 212, 4 * 149}) EXPECT_TRUE(MixedRadix<float>::suits(n)) << n;
    for (const Index n : {106, 194, 3 * 53, 4 * 151}) EXPECT_FALSE(MixedRadix<float>::suits(n)) << n;
}

}  // namespace
