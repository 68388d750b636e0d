// Positions of extreme magnitudes.
#include <gtest/gtest.h>

#include <algorithm>
#include <cmath>
#include <vector>

#include "base/scalar.h"
#include "zyn/blas_level1.h"

namespace {

constexpr double nan = std::numeric_limits<double>::quiet_NaN();

template <class T>
struct Routines;
// Token pasting ties each element type to its own pair of routines, zyn_blas_isamax and
// zyn_blas_isamin for s, so that the typed test can reach them through TypeParam.
#define ROUTINES(p)                                       \
    template <>                                           \
    struct Routines<zyn_##p> {                            \
        static constexpr auto amax = zyn_blas_i##p##amax; \
        static constexpr auto amin = zyn_blas_i##p##amin; \
    };
ROUTINES(s)
ROUTINES(d)
ROUTINES(c)
ROUTINES(z)

template <class T>
class Extremes : public testing::Test {
};
using Kinds = testing::Types<float, double, zyn_c, zyn_z>;
TYPED_TEST_SUITE(Extremes, Kinds);

TYPED_TEST(Extremes, AreTheFirstOfTheirSizeBehindTheLastNaN)
{
    using T = TypeParam;
    using R = zyn::Real<T>;
    uint32_t random = 1;
    // The unsigned state wraps, and the shift leaves at most 24 bits, so the cast to int stays
    // non-negative and the result lies in 0 to below - 1.
    const auto draw = [&](int below) {
        return static_cast<int>((random = random * 1664525 + 1013904223) >> 8) % below;
    };
    // The repeated zeros are separate rounds: the generator runs on between them and draws new
    // numbers.
    for (const int nans : {0, 0, 0, 1, 3})
        for (int64_t n = 1; n < 300; n += 1 + n / 20)
            for (const int64_t step : {1, 2}) {
                std::vector<T> x(n * step);
                std::vector<R> sizes(n);
                for (int64_t i = 0; i < n; ++i) {
                    const R sign = draw(2) ? 1 : -1;
                    // Sizes lie between 20 and 79, so longer vectors hold ties, of which the first
                    // must win.
                    reinterpret_cast<R&>(x[i * step]) = sign * (sizes[i] = static_cast<R>(20 + draw(60)));
                }
                for (int k = 0; k < nans; ++k) {
                    const int at = draw(static_cast<int>(n));
                    reinterpret_cast<R&>(x[at * step]) = sizes[at] = static_cast<R>(nan);
                }
                // The base of a reverse iterator is the element behind the one found, or the
                // beginning if no NaN was found. For sizes 30, NaN, 25, 40, 40 the search starts
                // at 25, and the largest has position 4, counted from 1.
                const auto from = std::find_if(sizes.rbegin(), sizes.rend(), [](R a) { return std::isnan(a); }).base();
                const bool last = from == sizes.end();  // a NaN at the very end stays
                const auto largest = last ? from - 1 : std::max_element(from, sizes.end());
                const auto smallest = last ? from - 1 : std::min_element(from, sizes.end());
                ASSERT_EQ(Routines<T>::amax(&n, x.data(), &step), largest - sizes.begin() + 1) << n << " " << nans;
                ASSERT_EQ(Routines<T>::amin(&n, x.data(), &step), smallest - sizes.begin() + 1) << n << " " << nans;
            }
}

TEST(ExtremePositions, KnowTheirEdges)
{
    const int64_t none = 0, one = 1, two = 2, back = -1;
    const double x[] = {nan, 1};
    EXPECT_EQ(zyn_blas_idamax(&none, nullptr, &one), 0);
    // Steps below one give position 0, whatever the vector holds.
    EXPECT_EQ(zyn_blas_idamax(&two, x, &back), 0);
    EXPECT_EQ(zyn_blas_idamax(&two, x, &none), 0);
    // A single element is its own extreme, so its position is known without reading x.
    EXPECT_EQ(zyn_blas_idamin(&one, nullptr, &one), 1);
    const zyn_c z[] = {{3, 0}, {-2, -2}};  // |re| + |im| counts, not the modulus
    EXPECT_EQ(zyn_blas_icamax(&two, z, &one), 2);
}

}  // namespace
