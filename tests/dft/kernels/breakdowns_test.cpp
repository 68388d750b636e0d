/*
 * Tests the breakdowns that complex_breakdowns lists, on descriptors set up by Dimension. The
 * helper commit goes through the list in order, asks for an estimate and then commits, so the
 * first breakdown that accepts wins and its position is the number the tests expect. A successful
 * commit leaves compute functions in the descriptor, and the tests compute through these. Results
 * are held against PlainSum within a bound, against each other bit for bit, and against fixed
 * digests.
 */
#include <bit>
#include <cmath>
#include <cstring>
#include <limits>
#include <numeric>

#include "dft/engine/plain_sum.h"
#include "dft/kernels/kernels.h"
#include "record.h"
#include "support/guarded.h"

namespace {

using namespace zyn::dft;
using testing_support::Dimension;
using testing_support::Exact;
using testing_support::Guarded;
using testing_support::PlainSum;
using testing_support::random_values;

/// The number of the breakdown that takes the descriptor, or -1.
template <class T>
int commit(zyn_dft_record& d)
{
    const auto list = complex_breakdowns<T>();
    // An estimate of 0 is a refusal. A breakdown may still refuse in its commit after a good
    // estimate, and then the search goes on with the next one.
    for (int i = 0; i < std::ssize(list); ++i)
        if (list[i]->estimate(list[i], &d) != 0 && list[i]->commit(list[i], &d) == ZYN_DFT_SUCCESS) return i;
    return -1;
}

void release(zyn_dft_record& d)
{
    // A descriptor that nobody took may name no breakdown, and the tests release those too.
    if (d.breakdown) d.breakdown->release(d.breakdown, &d);
}

/// Computes at any address, apart and in place, and expects the same bits. Returns them.
template <class T>
std::vector<T> everywhere(zyn_dft_record d, const zyn_dft_breakdown* breakdown, bool forward, const std::vector<T>& x)
{
    // The descriptor is a copy, so the caller's keeps its placement. State that the caller's held
    // has to be released before the call, or both would point to it.
    std::vector<T> result;
    for (const int offset : {0, 1})
        for (const bool in_place : {false, true}) {
            // Placement is part of what a commit judges, so each change needs a new commit, and
            // the compute functions are read only after it.
            d.placement = in_place ? ZYN_DFT_IN_PLACE : ZYN_DFT_NOT_IN_PLACE;
            EXPECT_EQ(breakdown->commit(breakdown, &d), ZYN_DFT_SUCCESS);
            Guarded<T> in(x.size(), offset), out(x.size());
            std::copy(x.begin(), x.end(), in.begin());
            zyn_dft_compute* const compute = forward ? d.compute_forward : d.compute_backward;
            EXPECT_EQ(compute(&d, in.data(), in_place ? nullptr : out.data(), nullptr, nullptr), ZYN_DFT_SUCCESS);
            const Guarded<T>& y = in_place ? in : out;
            // The first round, aligned and with a separate output, sets the reference for the
            // other three. Comparing memory also tells -0 from +0.
            if (result.empty()) result.assign(y.data(), y.data() + y.size());
            EXPECT_EQ(std::memcmp(y.data(), result.data(), x.size() * sizeof(T)), 0);
        }
    release(d);
    return result;
}

template <class T>
class Breakdowns : public testing::Test {
};
using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE(Breakdowns, Precisions);

TYPED_TEST(Breakdowns, TransformEveryLengthThatTheyTake)
{
    using T = TypeParam;
    for (const int n : {1, 2, 4, 8, 16, 17, 32, 48, 64, 89, 97, 128, 4096, 4097}) {
        Dimension<T> d(n);
        const auto values = random_values(n, n);
        std::vector<T> x;
        for (const Exact& value : values) x.insert(x.end(), {T(value.real()), T(value.imag())});
        for (const zyn_dft_breakdown* breakdown : complex_breakdowns<T>()) {
            // The state of the breakdown before this one was released, so the descriptor must no
            // longer name it.
            d.breakdown = nullptr;
            // A breakdown that refuses this length is passed over here; TakeWhatTheyCompute checks
            // who accepts what.
            if (breakdown->estimate(breakdown, &d) == 0 || breakdown->commit(breakdown, &d)) continue;
            release(d);
            for (const bool forward : {true, false}) {
                SCOPED_TRACE(testing::Message() << n << (forward ? " forward" : " backward"));
                const PlainSum expected(values, forward);
                const std::vector<T> y = everywhere(d, breakdown, forward, x);
                // The bound grows with the root of n: for double and n = 64 it is 10 * 2.2e-16 *
                // 8, about 1.8e-14.
                for (int k = 0; k < n; ++k)
                    EXPECT_LT(std::abs(Exact(y[2 * k], y[2 * k + 1]) - expected(k)),
                              10 * std::numeric_limits<T>::epsilon() * std::sqrt(n));
            }
        }
    }
}

/// Callers compare bits with those of other builds. One number stands for the results of both directions, one after the
/// other; the sums written out one by one gave the same.
template <class T, class Bits>
void expect_digest(int n, Bits expected)
{
    Dimension<T> d(n);
    std::vector<T> x;
    for (const Exact& value : random_values(n)) x.insert(x.end(), {T(value.real()), T(value.imag())});
    EXPECT_GE(commit<T>(d), 0);
    d.compute_forward(&d, x.data(), nullptr, nullptr, nullptr);
    // Backward starts from what forward left in the same array, so a change of rounding in either
    // can show in the digest.
    d.compute_backward(&d, x.data(), nullptr, nullptr, nullptr);
    Bits digest = 0;
    // Rotating before each part makes the order count: parts 1, 2 give 2 ^ 2 = 0, but 2, 1 give 4
    // ^ 1 = 5.
    for (const T part : x) digest = std::rotl(digest, 1) ^ std::bit_cast<Bits>(part);
    EXPECT_EQ(digest, expected) << n;
}
TEST(Breakdowns, KeepTheOrderOfTheirSums)
{
    expect_digest<double>(8, std::uint64_t(0x4956e3507fff3c6c));
    expect_digest<double>(16, std::uint64_t(0xdc8c5af9ccd41a5e));
    expect_digest<double>(32, std::uint64_t(0xe624c8124d73d12d));
    expect_digest<double>(64, std::uint64_t(0x76b595887338b9b7));
    expect_digest<double>(128, std::uint64_t(0x11a42443ca64200e));
    expect_digest<float>(8, std::uint32_t(0x0b47a5c3));
    expect_digest<float>(16, std::uint32_t(0x40956ecb));
    expect_digest<float>(32, std::uint32_t(0x15d84c1a));
    expect_digest<float>(64, std::uint32_t(0xecbf4386));
}

TEST(Breakdowns, TakeWhatTheyCompute)
{
    // Changes the defaults of Dimension, then reports who takes the result. In the table of
    // lengths, 2^32 + 8 would pass for 8 if it were cut to 32 bits.
    const auto taken_by = [](std::int64_t n, auto change) {
        Dimension<double> d(n);
        change(d);
        const int number = commit<double>(d);
        release(d);
        return number;
    };
    // A prime beyond 90 needs too large a workspace.
    for (const auto& [n, number] : std::initializer_list<std::pair<std::int64_t, int>>{
             {1, 2}, {2, 1}, {8, 0}, {17, 2}, {128, 0}, {97, -1}, {0, -1}, {4097, -1}, {(1L << 32) + 8, -1}})
        EXPECT_EQ(taken_by(n, [](auto&) {}), number) << n;

    // The scale 1/n may stand on one direction or be split evenly: for 16 that is 1/16 beside 1,
    // or 1/4 twice. Other pairs are refused, and so is NaN.
    constexpr double nan = std::numeric_limits<double>::quiet_NaN();
    for (const auto& [forward, backward, number] : std::initializer_list<std::tuple<double, double, int>>{
             {1. / 16, 1, 2}, {1, 1. / 16, 2}, {0.25, 0.25, 2}, {1. / 16, 1. / 16, -1}, {0.25, 1, -1}, {nan, 1, -1}})
        EXPECT_EQ(taken_by(16, [f = forward, b = backward](auto& d) { d.forward_scale_d = f, d.backward_scale_d = b; }),
                  number)
            << forward << " and " << backward;

    // In place, nobody looks at the output's layout.
    const auto spread = [](auto& d) { d.output_stride = 3, d.output_offset = 5; };
    EXPECT_EQ(taken_by(8, spread), 0);
    EXPECT_EQ(taken_by(8, [&](auto& d) { spread(d), d.placement = ZYN_DFT_NOT_IN_PLACE; }), -1);
    EXPECT_EQ(taken_by(8, [](auto& d) { d.number_of_transforms = 2; }), -1);
    EXPECT_EQ(taken_by(8, [](auto& d) { d.complex_storage = ZYN_DFT_REAL_REAL; }), -1);
    // The descriptor's precision has to match the type of the list.
    EXPECT_EQ(taken_by(8, [](auto& d) { d.precision = ZYN_DFT_SINGLE; }), -1);
}

TEST(Breakdowns, KeepAPlanUntilAnotherOneIsNeeded)
{
    Dimension<double> d(17);
    ASSERT_EQ(commit<double>(d), 2);
    const void* const state = d.breakdown_state;
    d.placement = ZYN_DFT_NOT_IN_PLACE;
    ASSERT_EQ(commit<double>(d), 2);
    // A new placement needs no new plan, so the same state must still be there.
    EXPECT_EQ(d.breakdown_state, state);

    d.length = 97;
    // Called directly, without an estimate, so the refusal comes from the commit itself. It has to
    // clear the state, the status and the functions that belonged to length 17.
    EXPECT_EQ(d.breakdown->commit(d.breakdown, &d), ZYN_DFT_BREAKDOWN_REFUSED);
    EXPECT_EQ(d.breakdown_state, nullptr);
    EXPECT_EQ(d.status, ZYN_DFT_UNCOMMITTED);
    EXPECT_EQ(d.compute_forward, nullptr);

    d.length = 18;
    ASSERT_EQ(commit<double>(d), 2);
    d.length = 8;
    ASSERT_EQ(commit<double>(d), 0);
    // Breakdown 0 keeps no state, so the plan made for 18 must be gone from the descriptor once it
    // takes over.
    EXPECT_EQ(d.breakdown_state, nullptr);
}

}  // namespace
