// The routines that change each element by itself, against their formulas.
#include <cmath>

#include "blas/level1/shapes.h"
#include "zyn/blas_level1.h"

namespace {

using namespace testing_support;
using zyn::Real;

// A routine with two names is called by the one without x.
template <class T>
struct Routines;
// For the real kinds rot and real_rot are one routine, and so are scal and real_scal. The complex
// kinds have separate ones, for a complex or a real sine and for a complex or a real factor.
#define ROUTINES(p, exchange, rotate, rotate_by_real, scale_by_real) \
    template <>                                                      \
    struct Routines<zyn_##p> {                                       \
        static constexpr auto copy = zyn_blas_x##p##copy;            \
        static constexpr auto swap = zyn_blas_##exchange;            \
        static constexpr auto scal = zyn_blas_##p##scal;             \
        static constexpr auto axpy = zyn_blas_##p##axpy;             \
        static constexpr auto rot = zyn_blas_##rotate;               \
        static constexpr auto real_rot = zyn_blas_##rotate_by_real;  \
        static constexpr auto real_scal = zyn_blas_##scale_by_real;  \
    };
ROUTINES(s, sswap, xsrot, xsrot, sscal)
ROUTINES(d, dswap, xdrot, xdrot, dscal)
ROUTINES(c, xcswap, xcrot, xcsrot, csscal)
ROUTINES(z, xzswap, xzrot, xzdrot, zdscal)

template <class T>
class Vectors : public testing::Test {
protected:
    /// Runs `routine` and, on a copy of the vectors, `formula` for one pair of elements after the other.
    template <class Routine, class Formula>
    static void compare(Routine routine, Formula formula)
    {
        // Both pairs of vectors start from the same numbers, x from the first and y from the
        // fourth, so a difference afterwards comes from the routine.
        for_shapes([&](const Shape& s) {
            Strided<T> x(s.n, s.incx, 1, s.offset_x), y(s.n, s.incy, 4, s.offset_y);
            Strided<T> expected_x(s.n, s.incx, 1), expected_y(s.n, s.incy, 4);
            routine(&s.n, x.data(), &s.incx, y.data(), &s.incy);
            // The order of this loop matters when an increment is 0. Each step then works on what
            // the previous one left: axpy piles all its products onto one y, and copy leaves the
            // last x there.
            for (int64_t i = 0; i < s.n; ++i) formula(expected_x[i], expected_y[i]);
            ASSERT_TRUE(x == expected_x && y == expected_y) << s;
        });
    }
};
using Kinds = testing::Types<float, double, zyn_c, zyn_z>;
TYPED_TEST_SUITE(Vectors, Kinds);

TYPED_TEST(Vectors, FollowTheirFormulas)
{
    using T = TypeParam;
    using R = Routines<T>;
    const T alpha = number<T>(2), sine = number<T>(5);
    // Real rotations would have c * c + s * s = 1. Whole numbers are used instead, so that the
    // results are exact and can be compared for equality.
    const Real<T> c = 3, s = -2;
    this->compare(R::copy, [](T& x, T& y) { y = x; });
    this->compare(R::swap, [](T& x, T& y) { std::swap(x, y); });
    // The lambdas bring each routine into the common form of count and two vectors with their
    // increments, and bind the factors by reference.
    this->compare([&](auto n, T* x, auto incx, T* y, auto incy) { R::axpy(n, &alpha, x, incx, y, incy); },
                  [&](T& x, T& y) { y += x * alpha; });
    // The routine gets no y, but compare still checks that y has kept its numbers.
    this->compare([&](auto n, T* x, auto incx, T*, auto) { R::scal(n, &alpha, x, incx); },
                  [&](T& x, T&) { x = x * alpha; });
    this->compare([&](auto n, T* x, auto incx, T*, auto) { R::real_scal(n, &s, x, incx); },
                  [&](T& x, T&) { x = s * x; });
    this->compare([&](auto n, T* x, auto incx, T* y, auto incy) { R::rot(n, x, incx, y, incy, &c, &sine); },
                  [&](T& x, T& y) {
                      // The second formula needs x from before the rotation, so it is saved before
                      // the first one overwrites it.
                      const T old = x;
                      x = c * x + sine * y;
                      // The conjugate makes the complex rotation unitary when c and the sine fit
                      // together. For real numbers it changes nothing.
                      y = c * y - zyn::conj(sine) * old;
                  });
    this->compare([&](auto n, T* x, auto incx, T* y, auto incy) { R::real_rot(n, x, incx, y, incy, &c, &s); },
                  [&](T& x, T& y) {
                      const T old = x;
                      x = c * x + s * y;
                      y = c * y - s * old;
                  });
}

TYPED_TEST(Vectors, KnowZeroFactorsAndEmptyVectors)
{
    using T = TypeParam;
    using R = Routines<T>;
    const auto nan = std::numeric_limits<Real<T>>::quiet_NaN();
    const int64_t none = 0, one = 1;
    const T zero = {}, factor = number<T>(2);
    T x, y = factor;
    // Only the real part is set, and only the real part is looked at below.
    reinterpret_cast<Real<T>&>(x) = nan;
    // A zero factor must end axpy early: adding 0 * NaN would turn y into NaN.
    R::axpy(&one, &zero, &x, &one, &y, &one);
    EXPECT_TRUE(y == factor) << "nothing is added, not even a NaN";
    // scal has no such short cut. Filling x with zeros for a zero factor would lose the NaN.
    R::scal(&one, &zero, &x, &one);
    EXPECT_TRUE(std::isnan(zyn::real(x))) << "a product is formed";

    // An empty vector needs nothing but its count.
    R::copy(&none, nullptr, nullptr, nullptr, nullptr);
    R::swap(&none, nullptr, nullptr, nullptr, nullptr);
    R::scal(&none, nullptr, nullptr, nullptr);
    R::axpy(&none, nullptr, nullptr, nullptr, nullptr, nullptr);
    // Even c and the sine may be null here, so the count has to be tested before they are read.
    R::rot(&none, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
}

TEST(EmptyVectors, HaveSumsOfZero)
{
    const int64_t none = 0;
    const float start = 3;
    EXPECT_EQ(zyn_blas_xddot(&none, nullptr, nullptr, nullptr, nullptr), 0);
    EXPECT_EQ(zyn_blas_dsdot(&none, nullptr, nullptr, nullptr, nullptr), 0);
    // The sum of no products still includes the start value.
    EXPECT_EQ(zyn_blas_sdsdot(&none, &start, nullptr, nullptr, nullptr, nullptr), start);
    EXPECT_EQ(zyn_blas_scasum(&none, nullptr, nullptr) + zyn_blas_dnrm2(&none, nullptr, nullptr), 0);
    // Positions count from 1, so 0 means that there is none.
    EXPECT_EQ(zyn_blas_izamin(&none, nullptr, nullptr), 0);
    // The ones must be replaced: an empty product still writes its zero.
    zyn_z sum = {1, 1};
    zyn_blas_zdotc(&sum, &none, nullptr, nullptr, nullptr, nullptr);
    EXPECT_TRUE(sum == zyn_z());
}

TEST(VectorCopies, KeepEveryBit)
{
    // All exponent bits are set and the topmost fraction bit is clear, which makes the NaN
    // signalling. Arithmetic, or a conversion on the way, would set that bit and give 0x7fc00001,
    // so the elements must be moved as mere bits.
    const uint32_t signalling_nan = 0x7f800001;
    for (const int64_t step : {1, 2}) {
        uint32_t from[40] = {}, to[40] = {};
        std::fill_n(from, 40, signalling_nan);
        const int64_t n = 20;
        zyn_blas_xscopy(&n, reinterpret_cast<float*>(from), &step, reinterpret_cast<float*>(to), &step);
        zyn_blas_xsswap(&n, reinterpret_cast<float*>(from), &step, reinterpret_cast<float*>(to), &step);
        // The copy puts 20 patterns into zeroed memory, and the swap exchanges them for equal
        // ones. A changed bit would lower the count, and with step 2 a write into the gaps would
        // raise it.
        EXPECT_EQ(std::count(to, to + 40, signalling_nan), 20);
    }
}

}  // namespace
