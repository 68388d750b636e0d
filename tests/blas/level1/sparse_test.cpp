// Sparse vectors, with a place that occurs twice.
#include <gtest/gtest.h>

#include <cmath>
#include <vector>

#include "base/scalar.h"
#include "zyn/blas_level1.h"

namespace {

using zyn::Complex;
using zyn::Real;

template <class T>
struct Routines;
// The member names hide the letter of each type. The routine called take gathers like gather, but
// also clears the places it reads.
#define ROUTINES(p)                                         \
    template <>                                             \
    struct Routines<zyn_##p> {                              \
        static constexpr auto axpyi = zyn_blas_##p##axpyi;  \
        static constexpr auto gather = zyn_blas_##p##gthr;  \
        static constexpr auto take = zyn_blas_##p##gthrz;   \
        static constexpr auto scatter = zyn_blas_##p##sctr; \
    };
ROUTINES(s)
ROUTINES(d)
ROUTINES(c)
ROUTINES(z)

/// i, or i - 2i·√-1
template <class T>
T number(int i)
{
    if constexpr (Complex<T>)
        return {Real<T>(i), Real<T>(-2 * i)};
    else
        return T(i);
}

template <class T>
std::vector<T> numbers(std::initializer_list<int> list)
{
    std::vector<T> v;
    for (const int i : list) v.push_back(number<T>(i));
    return v;
}

// Place 4 occurs twice, so the results show whether its second use sees what the first one left.
const std::vector<int64_t> places = {4, 1, 4};  // counted from 1
const int64_t nz = 3, none = 0;

template <class T>
class SparseVectors : public testing::Test {
};
using Kinds = testing::Types<float, double, zyn_c, zyn_z>;
TYPED_TEST_SUITE(SparseVectors, Kinds);

TYPED_TEST(SparseVectors, MeetFullOnesInTurn)
{
    using T = TypeParam;
    using R = Routines<T>;
    auto x = numbers<T>({10, 20, 30}), y = numbers<T>({1, 2, 3, 4});
    const T zero = {}, a = number<T>(2);

    R::axpyi(&nz, &a, x.data(), places.data(), y.data());
    // For real numbers y[3] becomes 4 + 2 * (10 + 30) = 84: both contributions to place 4 must
    // arrive, which a gather, add and scatter of several elements at once would miss.
    EXPECT_TRUE(y[0] == number<T>(1) + a * x[1] && y[3] == number<T>(4) + a * (x[0] + x[2]));
    // A zero factor ends the call before any vector is read, even though the count is 3.
    R::axpyi(&nz, &zero, nullptr, nullptr, nullptr);

    y = numbers<T>({1, 2, 3, 4});
    R::gather(&nz, y.data(), x.data(), places.data());
    EXPECT_TRUE(x == numbers<T>({4, 1, 4}) && y == numbers<T>({1, 2, 3, 4}));
    // Each place is cleared as soon as it is read, so the second visit to place 4 finds 0.
    R::take(&nz, y.data(), x.data(), places.data());
    EXPECT_TRUE(x == numbers<T>({4, 1, 0}) && y == numbers<T>({0, 2, 3, 0}));
    x = numbers<T>({7, 8, 9});
    // Elements are stored in order, so at place 4 the later 9 replaces the 7.
    R::scatter(&nz, x.data(), places.data(), y.data());
    EXPECT_TRUE(y == numbers<T>({8, 2, 3, 9}));
    R::scatter(&none, nullptr, nullptr, nullptr);
}

TEST(SparseSums, AddTheProducts)
{
    const auto y = numbers<double>({1, 2, 3, 4});
    // Even and odd values grow apart: the large products cancel before they swallow the small ones.
    const double x[] = {0x1p60, 1, -0x1p60, 1};
    const int64_t four = 4, twice[] = {4, 1, 4, 1};
    // The products are 2^62, 1, -2^62 and 1. The even ones cancel and the odd ones make 2, whereas
    // a single running sum would lose the first 1 and end at 1.
    EXPECT_EQ(zyn_blas_ddoti(&four, x, twice, y.data()), 2);
    EXPECT_EQ(zyn_blas_ddoti(&none, nullptr, nullptr, nullptr), 0);

    const auto u = numbers<zyn_c>({1, 2, 3}), v = numbers<zyn_c>({1, 2, 3, 4});
    zyn_c result;
    // The matching factors give 1 * 4 + 2 * 1 + 3 * 4 = 18. Each product carries (1 - 2i)^2 = -3 -
    // 4i, or 5 once the first vector is conjugated.
    zyn_blas_cdotui(&result, &nz, u.data(), places.data(), v.data());
    EXPECT_TRUE(result == (zyn_c{-3 * 18, -4 * 18}));
    zyn_blas_cdotci(&result, &nz, u.data(), places.data(), v.data());
    EXPECT_TRUE(result == (zyn_c{5 * 18, 0}));
    zyn_blas_cdotui(&result, &none, nullptr, nullptr, nullptr);
    EXPECT_TRUE(result == zyn_c());
}

TEST(SparseRotations, TurnEachPairInTurn)
{
    auto x = numbers<double>({1, 2, 3}), y = numbers<double>({1, 2, 3, 4});
    // These are no true cosine and sine, but they keep the results whole and so exact.
    const double c = 2, s = 3, one = 1, zero = 0;
    zyn_blas_droti(&nz, nullptr, nullptr, nullptr, &one, &zero);
    zyn_blas_droti(&nz, x.data(), places.data(), y.data(), &c, &s);
    // The first pair turns 1 and 4 into 14 and 5, and the third pair starts from that 5, not from
    // the original 4.
    EXPECT_EQ(x, (std::vector<double>{2 * 1 + 3 * 4, 2 * 2 + 3 * 1, 2 * 3 + 3 * 5}));
    EXPECT_EQ(y, (std::vector<double>{2 * 1 - 3 * 2, 2, 3, 2 * 5 - 3 * 3}));
}

}  // namespace
