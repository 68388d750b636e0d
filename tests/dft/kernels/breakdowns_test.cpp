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
    const zyn_dft_breakdown* const* list = complex_breakdowns<T>();
    for (int i = 0; list[i]; ++i)
        if (list[i]->estimate(list[i], &d) != 0 && list[i]->commit(list[i], &d) == ZYN_DFT_SUCCESS) return i;
    return -1;
}

void release(zyn_dft_record& d)
{
    if (d.breakdown) d.breakdown->release(d.breakdown, &d);
}

/// Computes at any address, apart and in place, and expects the same bits. Returns them.
template <class T>
std::vector<T> everywhere(zyn_dft_record d, const zyn_dft_breakdown* breakdown, bool forward, const std::vector<T>& x)
{
    std::vector<T> result;
    for (const int offset : {0, 1})
        for (const bool in_place : {false, true}) {
            d.placement = in_place ? ZYN_DFT_IN_PLACE : ZYN_DFT_NOT_IN_PLACE;
            EXPECT_EQ(breakdown->commit(breakdown, &d), ZYN_DFT_SUCCESS);
            Guarded<T> in(x.size(), offset), out(x.size());
            std::copy(x.begin(), x.end(), in.begin());
            zyn_dft_compute* const compute = forward ? d.compute_forward : d.compute_backward;
            EXPECT_EQ(compute(&d, in.data(), in_place ? nullptr : out.data(), nullptr, nullptr), ZYN_DFT_SUCCESS);
            const Guarded<T>& y = in_place ? in : out;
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
        for (const zyn_dft_breakdown* const* breakdown = complex_breakdowns<T>(); *breakdown; ++breakdown) {
            d.breakdown = nullptr;
            if ((*breakdown)->estimate(*breakdown, &d) == 0) continue;
            if ((*breakdown)->commit(*breakdown, &d)) continue;
            release(d);
            for (const bool forward : {true, false}) {
                SCOPED_TRACE(testing::Message() << n << (forward ? " forward" : " backward"));
                const PlainSum expected(values, forward);
                const std::vector<T> y = everywhere(d, *breakdown, forward, x);
                for (int k = 0; k < n; ++k)
                    EXPECT_LT(std::abs(Exact(y[2 * k], y[2 * k + 1]) - expected(k)),
                              10 * std::numeric_limits<T>::epsilon() * std::sqrt(n));
            }
        }
    }
}

/// Callers compare bits with those of other builds. These are sums over all results of forward transforms.
TEST(Breakdowns, KeepTheOrderOfTheirSums)
{
    const auto digest = []<class T, class Bits>(int n, Bits start) {
        Dimension<T> d(n);
        std::vector<T> x;
        for (const Exact& value : random_values(n)) x.insert(x.end(), {T(value.real()), T(value.imag())});
        EXPECT_EQ(commit<T>(d), 0);
        d.compute_forward(&d, x.data(), x.data(), nullptr, nullptr);
        for (const T part : x) start = std::rotl(start, 1) ^ std::bit_cast<Bits>(part);
        return start;
    };
    for (const int n : {8, 16, 32, 64, 128})
        std::printf("{%d, 0x%llx},\n", n, (unsigned long long)digest.operator()<double>(n, std::uint64_t(0)));
    for (const int n : {16, 32, 64})
        std::printf("{%d, 0x%x},\n", n, digest.operator()<float>(n, std::uint32_t(0)));
}

}  // namespace
