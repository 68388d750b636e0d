/*
 * Tests the plans that serve a length by whichever method fits it, from the outside. `commit`
 * makes a plan for one kind of data, length and scale; the plan then runs through `everywhere`,
 * once with a workspace of the caller's and once without, and both runs have to agree to the bit.
 * Results are compared with sums by the definition, or with the input after going there and back.
 * The last tests fix the order of scrambled spectra, the reported workspace in bytes, and which
 * error answers which misuse.
 */
#include "dft/engine/plan.h"

#include <cstring>
#include <limits>

#include "plain_sum.h"
#include "support/guarded.h"

namespace {

using namespace zyn::dft;
using testing_support::Exact;
using testing_support::Guarded;
using testing_support::PlainSum;
using testing_support::random_values;
using zyn::Index;

template <class T>
class Plans : public testing::Test {
};
using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE(Plans, Precisions);

template <class T>
std::unique_ptr<Plan<T>> commit(Data data, Index n, ScaleKind scale = ScaleKind::none)
{
    // The plan comes back through the first argument while the return value carries the status, so
    // a refusal shows up here together with the length.
    std::unique_ptr<Plan<T>> plan;
    EXPECT_EQ(Plan<T>::commit(plan, data, n, scale), success) << n;
    return plan;
}

template <class T>
double tolerance(Index n)
{
    return 10 * std::numeric_limits<T>::epsilon() * std::sqrt(n);
}

/// Runs a transform apart with a workspace of the reported size at an odd address, and in place without one. Expects
/// the same bits and returns them. `room` is the length of the output.
template <class T, class Run>
std::vector<T> everywhere(const std::vector<T>& x, Index room, Index work_bytes, Run run)
{
    // Input and output may differ in length: a ccs spectrum of 8 numbers has 10. In place, the
    // array has to hold the longer of the two.
    Guarded<T> in(x.size()), out(room, 1), both(std::max<Index>(room, x.size()), 1);
    Guarded<char> work(work_bytes, 8);
    std::copy(x.begin(), x.end(), in.begin());
    std::copy(x.begin(), x.end(), both.begin());
    EXPECT_EQ(run(in.data(), out.data(), work.data()), success);
    // Compares bytes, because a ccs spectrum going backward holds NaN, which would not equal
    // itself.
    EXPECT_EQ(std::memcmp(in.data(), x.data(), x.size() * sizeof(T)), 0) << "the input changed";
    // With a null workspace the plan has to manage on its own and still return the same bits.
    EXPECT_EQ(run(both.data(), both.data(), nullptr), success);
    EXPECT_EQ(std::memcmp(both.data(), out.data(), room * sizeof(T)), 0) << "in place";
    return {out.begin(), out.end()};
}

/// Lengths for each method: codelets, powers of two within and beyond the cache, passes, the definition, convolutions
/// of both kinds.
constexpr Index lengths[] = {1,  2,   7,   16, 32, 64, 128, 256, 512,  2048, 1 << 15, 1 << 16, 1 << 17,
                             24, 194, 360, 17, 89, 97, 257, 291, 1009, 4099, 8209,    32771};

TYPED_TEST(Plans, ComplexAndSplitDataOfAnyLength)
{
    using T = TypeParam;
    for (const Index n : lengths)
        for (const Direction direction : {Direction::forward, Direction::backward}) {
            SCOPED_TRACE(testing::Message() << n << (direction == Direction::forward ? " forward" : " backward"));
            const std::vector<Exact> x = random_values(n);
            std::vector<T> pairs, parts(2 * n);
            for (Index j = 0; j < n; ++j) {
                pairs.insert(pairs.end(), {T(x[j].real()), T(x[j].imag())});
                // Copied from the pairs, so both plans get identical numbers.
                parts[j] = pairs[2 * j];
                parts[n + j] = pairs[2 * j + 1];
            }
            const auto complex = commit<T>(Data::complex, n);
            const auto spectrum = everywhere(pairs, 2 * n, complex->work_bytes(), [&](T* in, T* out, void* work) {
                return complex->complex(direction, in, out, work);
            });
            // A plan serves only the kind of data it was committed for, so split data needs a
            // second one, whose workspace may differ in size.
            const auto split = commit<T>(Data::split, n);
            const auto apart = everywhere(parts, 2 * n, split->work_bytes(), [&](T* in, T* out, void* work) {
                return split->split(direction, in, in + n, out, out + n, work);
            });
            const PlainSum expected(x, direction == Direction::forward);
            // Lengths below 50 are compared in full; for 32771 it is every 656th frequency, since
            // each one costs a sum over all n values.
            for (Index k = 0; k < n; k += 1 + n / 50) {
                const Exact value = expected(k);
                EXPECT_NEAR(spectrum[2 * k], value.real(), tolerance<T>(n)) << k;
                EXPECT_NEAR(spectrum[2 * k + 1], value.imag(), tolerance<T>(n)) << k;
                EXPECT_NEAR(apart[k], value.real(), tolerance<T>(n)) << k;
                EXPECT_NEAR(apart[n + k], value.imag(), tolerance<T>(n)) << k;
            }
        }
}

/// Half a spectrum in each order, written down from its definition. What is zero by definition is NaN here.
template <class T>
std::vector<T> packed(PackedOrder order, const std::vector<Exact>& half, Index n)
{
    // For n = 4, native gives R0, R2, R1, I1, nyquist_last gives R0, R1, I1, R2, and ccs gives R0,
    // NaN, R1, I1, R2, NaN. For odd n there is no middle value, so native and nyquist_last agree
    // and ccs has one number more.
    const T unread = std::numeric_limits<T>::quiet_NaN();
    std::vector<T> x = {T(half[0].real())};
    if (order == PackedOrder::ccs) x.push_back(unread);
    if (order == PackedOrder::native && n % 2 == 0) x.push_back(half[n / 2].real());
    for (Index k = 1; 2 * k < n; ++k) x.insert(x.end(), {T(half[k].real()), T(half[k].imag())});
    if (order != PackedOrder::native && n % 2 == 0) x.push_back(half[n / 2].real());
    if (order == PackedOrder::ccs && n % 2 == 0) x.push_back(unread);
    return x;
}

TYPED_TEST(Plans, RealDataInThreeOrders)
{
    using T = TypeParam;
    // Marks frequencies whose value isn't computed because it would take too long. It differs from
    // NaN, which marks the places that are zero by definition.
    constexpr T untested = std::numeric_limits<T>::infinity();
    for (const Index n : {1,  2,  3,  8,  15,  16,  32,   64, 128, 1024, 1 << 16, 1 << 18, 18,
                          20, 22, 24, 34, 194, 212, 1000, 27, 17,  97,   257,     291}) {
        std::vector<Exact> x = random_values(n), half(n / 2 + 1, Exact(untested, untested));
        std::vector<T> numbers;
        for (Exact& value : x) {
            value.imag(0);
            numbers.push_back(value.real());
        }
        const PlainSum sum(x, true);
        // For 2^18 only every 2622nd frequency is computed. The others keep infinity and are
        // covered by the way back alone.
        for (Index k = 0; k <= n / 2; k += 1 + n / 100) half[k] = sum(k);
        // Only backward is scaled, so the spectrum can be compared as it is and the way back
        // returns the numbers themselves.
        const auto plan = commit<T>(Data::real, n, ScaleKind::backward);
        for (const PackedOrder order : {PackedOrder::native, PackedOrder::nyquist_last, PackedOrder::ccs}) {
            SCOPED_TRACE(testing::Message() << n << ", order " << static_cast<int>(order));
            const std::vector<T> expected = packed<T>(order, half, n);
            auto spectrum = everywhere(numbers, expected.size(), plan->work_bytes(), [&](T* in, T* out, void* work) {
                return plan->real(Direction::forward, order, in, out, work);
            });
            for (std::size_t i = 0; i < expected.size(); ++i)
                if (std::isnan(expected[i])) {
                    EXPECT_EQ(spectrum[i], 0) << i;
                    // Forward has to write a true 0 here. It is then replaced by NaN, so that a
                    // backward transform which reads the place would spoil its results and fail
                    // below.
                    spectrum[i] = expected[i];
                } else if (expected[i] != untested) {
                    EXPECT_NEAR(spectrum[i], expected[i], tolerance<T>(n)) << i;
                }
            const auto back = everywhere(spectrum, n, plan->work_bytes(), [&](T* in, T* out, void* work) {
                return plan->real(Direction::backward, order, in, out, work);
            });
            // The bound grows only with the logarithm, much slower than for the spectrum: for n =
            // 1024 it is about 100 epsilon.
            for (Index j = 0; j < n; ++j) ASSERT_NEAR(back[j], numbers[j], tolerance<T>(1) * std::log2(n + 1)) << j;
        }
    }
}

// An error that all results share would add up in what is computed from them.
TYPED_TEST(Plans, FindNothingElseInAConstant)
{
    const Index n = 433;
    std::vector<TypeParam> x(2 * n, 1);
    commit<TypeParam>(Data::complex, n)->complex(Direction::forward, x.data(), x.data());
    // Skips the two parts of frequency 0, which hold the sum. All others are zero by definition,
    // and the bound doesn't grow with n, so a small common offset can't pass.
    for (Index i = 2; i < 2 * n; ++i) ASSERT_NEAR(x[i], 0, 10 * std::numeric_limits<TypeParam>::epsilon()) << i;
}

TYPED_TEST(Plans, ScaleByDirection)
{
    using T = TypeParam;
    for (const Index n : {1, 5, 17, 24, 32, 97, 256}) {
        std::vector<T> x(2 * n, 1), plain(2 * n), scaled(2 * n);
        // Adds 2 to the real part of the last element. With ones alone the frequencies other than
        // 0 would vanish and any factor would fit them; now they have size 2.
        x[2 * (n - 1)] = 3;
        // Each entry holds the kind and the factors expected forward and backward. They are
        // measured against an unscaled plan, so this test doesn't depend on the definition.
        for (const auto& [kind, forward, backward] : {std::tuple{ScaleKind::forward, 1. / n, 1.},
                                                      {ScaleKind::backward, 1., 1. / n},
                                                      {ScaleKind::both, 1 / std::sqrt(n), 1 / std::sqrt(n)}})
            for (const Direction direction : {Direction::forward, Direction::backward}) {
                commit<T>(Data::complex, n)->complex(direction, x.data(), plain.data());
                commit<T>(Data::complex, n, kind)->complex(direction, x.data(), scaled.data());
                const double factor = direction == Direction::forward ? forward : backward;
                for (Index i = 0; i < 2 * n; ++i)
                    EXPECT_NEAR(scaled[i], factor * plain[i], tolerance<T>(n)) << n << " " << i;
            }
    }
}

// The digits of an index are reversed: 5005 = 13 · 11 · 7 · 5.
TEST(ScrambledPlan, ReversesDigits)
{
    const Index n = 5005;
    std::vector<double> x(2 * n), natural(2 * n), scrambled(2 * n);
    // Whole numbers from 0 to 100, which a double holds exactly.
    for (Index i = 0; i < 2 * n; ++i) x[i] = i * i % 101;
    const auto plan = commit<double>(Data::scrambled, n, ScaleKind::backward);
    EXPECT_EQ(commit<double>(Data::complex, n)->complex(Direction::forward, x.data(), natural.data()), success);
    EXPECT_EQ(plan->complex(Direction::forward, x.data(), scrambled.data()), success);
    // Pairs of place and frequency. k = 1 has the digit 1 for radix 13, which weighs 5005 / 13 =
    // 385; k = 13 carries into radix 11 with weight 35, and k = 143 into radix 7 with weight 5.
    // The last index has the highest digit everywhere and stays in place.
    for (const auto& [place, k] : {std::pair{385, 1}, {35, 13}, {5, 143}, {1, 1001}, {5004, 5004}})
        EXPECT_NEAR(scrambled[2 * place], natural[2 * k], 1e-7) << k;
    // Reads the scrambled order in place; with the backward scale the result is the input in
    // natural order.
    EXPECT_EQ(plan->complex(Direction::backward, scrambled.data(), scrambled.data()), success);
    for (Index i = 0; i < 2 * n; ++i) ASSERT_NEAR(scrambled[i], x[i], 1e-10) << i;
}

// Callers refuse plans by this figure.
TEST(Plan, ReportsItsWorkspace)
{
    // The last two columns are bytes for double and for float. Complex data of length 17 takes 17
    // · 16 + 32 = 304 and 17 · 8 + 32 = 168. Real data of length 128 needs as much as complex data
    // of length 64, and real 2^16 as much as complex 2^15.
    struct {
        Data data;
        Index n, doubles, floats;
    } const cases[] = {{Data::complex, 16, 0, 0},
                       {Data::complex, 17, 304, 168},
                       {Data::complex, 32, 0, 0},
                       {Data::complex, 64, 1056, 544},
                       {Data::complex, 97, 6496, 3296},
                       {Data::complex, 8209, 589888, 524352},
                       {Data::split, 194, 6272, 6496},
                       {Data::split, 1 << 14, 262176, 131104},
                       {Data::complex, 1 << 15, 65568, 262176},
                       {Data::complex, 1 << 17, 131104, 131104},
                       {Data::complex, 1 << 19, 131104, 262176},
                       {Data::real, 17, 168, 100},
                       {Data::real, 22, 208, 120},
                       {Data::real, 64, 0, 0},
                       {Data::real, 128, 1056, 544},
                       {Data::real, 1 << 16, 65568, 262176}};
    for (const auto& [data, n, doubles, floats] : cases) {
        EXPECT_EQ(commit<double>(data, n)->work_bytes(), doubles) << n;
        EXPECT_EQ(commit<float>(data, n)->work_bytes(), floats) << n;
    }
}

TEST(Plan, RefusesWhatItCannotDo)
{
    std::unique_ptr<Plan<double>> plan;
    std::unique_ptr<Plan<float>> single;
    const auto status = [&](Index n, ScaleKind scale = ScaleKind::none, Data data = Data::complex) {
        return Plan<double>::commit(plan, data, n, scale);
    };
    EXPECT_EQ(status(0), bad_length);
    EXPECT_EQ(status(12, ScaleKind(3)), bad_scale_kind);
    // Both arguments are bad here, and the scale kind is reported: it is checked ahead of the
    // power of two.
    EXPECT_EQ(status(1 << 27, ScaleKind(3)), bad_scale_kind);
    EXPECT_EQ(status(1 << 27), bad_power_of_two);
    // Too long as well, but not a power of two, so the error is the general one.
    EXPECT_EQ(status(3 << 25), bad_length);
    EXPECT_EQ(status(33554467), bad_length);  // a prime above 2^25
    EXPECT_EQ(Plan<float>::commit(single, Data::real, 1 << 28), bad_power_of_two);
    // None of the refused commits above may leave a plan behind.
    EXPECT_EQ(plan, nullptr);

    plan = commit<double>(Data::complex, 20);
    double x[40] = {};
    // The input is null too, yet the answer is wrong_plan: the kind of the plan is checked before
    // the pointers.
    EXPECT_EQ(plan->real(Direction::forward, PackedOrder::native, nullptr, x), wrong_plan);
    EXPECT_EQ(plan->split(Direction::forward, x, x, x, x), wrong_plan);
    EXPECT_EQ(plan->complex(Direction::forward, x, nullptr), null_argument);
    EXPECT_EQ(commit<double>(Data::split, 20)->complex(Direction::forward, x, x), wrong_plan);
    // The kind fits this time, so the missing imaginary output is what gets reported.
    EXPECT_EQ(commit<double>(Data::split, 20)->split(Direction::forward, x, x, x, nullptr), null_argument);
}

}  // namespace
