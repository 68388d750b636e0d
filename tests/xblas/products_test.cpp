// Whole numbers make every precision exact, so one plain sum checks all routines. Fractions, cancellation and infinite
// data show what the precisions and the factors 0 and 1 do.
#include "zyn/xblas.h"

#include <cmath>
#include <limits>
#include <random>

#include "base/scalar.h"
#include "support/guarded.h"

namespace {

using testing_support::Guarded;
using zyn::Complex;
using zyn::conj;
using zyn::number;

template <class T>
struct Routines;
#define ROUTINES(p)                                                \
    template <>                                                    \
    struct Routines<zyn_##p> {                                     \
        static constexpr auto gemv = zyn_xblas_blas_##p##gemv_x;   \
        static constexpr auto gemv2 = zyn_xblas_blas_##p##gemv2_x; \
        static constexpr auto gbmv = zyn_xblas_blas_##p##gbmv_x;   \
        static constexpr auto gbmv2 = zyn_xblas_blas_##p##gbmv2_x; \
        static constexpr auto symv = zyn_xblas_blas_##p##symv_x;   \
        static constexpr auto symv2 = zyn_xblas_blas_##p##symv2_x; \
    };
ROUTINES(s)
ROUTINES(d)
ROUTINES(c)
ROUTINES(z)

std::mt19937 generator(5);

template <class T>
T small()
{
    const auto part = [] { return zyn::Real<T>(int(generator() % 9) - 4); };
    return number<T>(part(), part());
}

template <class T>
void fill_with_numbers(Guarded<T>& array)
{
    for (T& value : array) value = small<T>();
}

/// y := alpha A x + beta y, where element(i, j) tells what A holds.
template <class T, class Element>
std::vector<T> expected(int64_t m, int64_t n, T alpha, Element element, const Guarded<T>& x, const Guarded<T>& tail,
                        int64_t incx, T beta, const Guarded<T>& y, int64_t incy)
{
    const auto place = [](int64_t i, int64_t count, int64_t step) {
        return step > 0 ? i * step : (i + 1 - count) * step;
    };
    std::vector<T> result(y.data(), y.data() + y.size());
    for (int64_t i = 0; i < m; ++i) {
        T sum{};
        for (int64_t j = 0; j < n; ++j) sum += element(i, j) * (x[place(j, n, incx)] + tail[place(j, n, incx)]);
        T& to = result[place(i, m, incy)];
        to = alpha * sum + beta * to;
    }
    return result;
}

template <class T>
class ExtendedProducts : public testing::Test {
};
using Kinds = testing::Types<float, double, zyn_c, zyn_z>;
TYPED_TEST_SUITE(ExtendedProducts, Kinds);

TYPED_TEST(ExtendedProducts, OfEveryMatrixAreExactForWholeNumbers)
{
    using T = TypeParam;
    using R = Routines<T>;
    const int64_t sizes[][4] = {{1, 1, 0, 0},   {3, 5, 1, 2},   {20, 7, 2, 0},
                                {19, 19, 3, 4}, {8, 30, 7, 29}, {40, 40, 0, 1}};
    for (const auto& [m, n, kl, ku] : sizes)
        for (const int32_t prec : {211, 212, 213, 214})
            for (const int32_t option : {111, 112, 113, 121, 122})
                for (const int64_t incx : {1, -2})
                    for (const int64_t incy : {1, -3})
                        for (const bool head_and_tail : {false, true}) {
                            const bool triangle = option > 120, plain = option == 111;
                            const int64_t rows = plain || triangle ? m : n, columns = triangle ? m : plain ? n : m;
                            const int64_t lda = std::max(m, kl + ku + 1) + 2;
                            Guarded<T> a(lda * std::max(m, n)), x(2 * columns), tail(2 * columns), y(3 * rows);
                            for (auto* array : {&a, &x, &y}) fill_with_numbers(*array);
                            if (head_and_tail) fill_with_numbers(tail);
                            const T alpha = small<T>(), beta = small<T>();
                            const auto op = [&](auto stored) {
                                return [=](int64_t i, int64_t j) {
                                    return plain ? stored(i, j) : option == 113 ? conj(stored(j, i)) : stored(j, i);
                                };
                            };
                            const auto check = [&](auto element, auto one, auto two, auto... leading) {
                                Guarded<T> result(y.size());
                                std::copy(y.begin(), y.end(), result.begin());
                                if (head_and_tail)
                                    two(&option, leading..., &alpha, a.data(), &lda, x.data(), tail.data(), &incx,
                                        &beta, result.data(), &incy, &prec);
                                else
                                    one(&option, leading..., &alpha, a.data(), &lda, x.data(), &incx, &beta,
                                        result.data(), &incy, &prec);
                                const auto right =
                                    expected<T>(rows, columns, alpha, element, x, tail, incx, beta, y, incy);
                                ASSERT_TRUE(std::equal(right.begin(), right.end(), result.begin()))
                                    << m << " x " << n << ", option " << option << ", prec " << prec;
                            };
                            if (triangle) {
                                const auto stored = [&](int64_t i, int64_t j) {
                                    const bool here = option == 121 ? i <= j : i >= j;
                                    return here ? a[i + j * lda] : a[j + i * lda];
                                };
                                check(stored, R::symv, R::symv2, &m);
                                if constexpr (Complex<T>) {
                                    const auto hermitian = [&](int64_t i, int64_t j) {
                                        const bool here = option == 121 ? i <= j : i >= j;
                                        return i == j ? T{a[i + i * lda].re, 0}
                                               : here ? a[i + j * lda]
                                                      : conj(a[j + i * lda]);
                                    };
                                    if constexpr (sizeof(T) == sizeof(zyn_c))
                                        check(hermitian, zyn_xblas_blas_chemv_x, zyn_xblas_blas_chemv2_x, &m);
                                    else
                                        check(hermitian, zyn_xblas_blas_zhemv_x, zyn_xblas_blas_zhemv2_x, &m);
                                }
                                continue;
                            }
                            check(op([&](int64_t i, int64_t j) { return a[i + j * lda]; }), R::gemv, R::gemv2, &m, &n);
                            check(op([&](int64_t i, int64_t j) {
                                      return i - j > kl || j - i > ku ? T{} : a[ku + i - j + j * lda];
                                  }),
                                  R::gbmv, R::gbmv2, &m, &n, &kl, &ku);
                        }
}

TYPED_TEST(ExtendedProducts, RoundEachRowAsIfItStoodAlone)
{
    using T = TypeParam;
    const int64_t m = 37, n = 50, one = 1, step = m;
    const T alpha = number<T>(1.5f, 0.25f), beta = number<T>(0.75f, -0.5f);
    Guarded<T> a(m * n), x(n), y(m), alone(m);
    std::uniform_real_distribution<zyn::Real<T>> fraction(-1, 1);
    for (auto* array : {&a, &x, &y})
        for (T& value : *array) value = number<T>(fraction(generator), fraction(generator));
    std::copy(y.begin(), y.end(), alone.begin());
    for (const int32_t prec : {211, 212, 214}) {
        const int32_t plain = 111;
        Routines<T>::gemv(&plain, &m, &n, &alpha, a.data(), &m, x.data(), &one, &beta, y.data(), &one, &prec);
        for (int64_t i = 0; i < m; ++i)
            Routines<T>::gemv(&plain, &one, &n, &alpha, a.data() + i, &step, x.data(), &one, &beta, &alone[i], &one,
                              &prec);
        EXPECT_TRUE(std::equal(y.begin(), y.end(), alone.begin())) << prec;
    }
}

constexpr double nan = std::numeric_limits<double>::quiet_NaN();

TEST(ExtendedPrecision, KeepsWhatDoublesLose)
{
    const double a[] = {1e16, 1, -1e16}, x[] = {1, 1, 1}, tail[] = {0, 0x1p-60, 0}, one = 1, zero = 0;
    const int64_t rows = 1, columns = 3, step = 1;
    const int32_t plain = 111;
    for (const auto& [prec, sum] : {std::pair(212, 0.), std::pair(214, 1.)}) {
        double y = nan;
        zyn_xblas_blas_dgemv_x(&plain, &rows, &columns, &one, a, &rows, x, &step, &zero, &y, &step, &prec);
        EXPECT_EQ(y, sum);
    }
    const double cancels[] = {1, 1, -1}, ends[] = {1, 0, 1};
    const int32_t extra = 214;
    double y = nan;
    zyn_xblas_blas_dgemv2_x(&plain, &rows, &columns, &one, cancels, &rows, ends, tail, &step, &zero, &y, &step, &extra);
    EXPECT_EQ(y, 0x1p-60);
    const float wide[] = {0x1p30f, 1, -0x1p30f}, ones[] = {1, 1, 1}, factor = 1, nothing = 0;
    for (const auto& [prec, sum] : {std::pair(211, 0.f), std::pair(213, 1.f), std::pair(214, 1.f)}) {
        float result = 7;
        zyn_xblas_blas_sgemv_x(&plain, &rows, &columns, &factor, wide, &rows, ones, &step, &nothing, &result, &step,
                               &prec);
        EXPECT_EQ(result, sum);
    }
}

/// What becomes of y = NaN, with A = x = 1 or, where they must not be read, NaN.
TEST(ExtendedPrecision, FactorsOfZeroAndOneLeaveOutWhatEachFamilyLeavesOut)
{
    const int64_t one = 1, none = 0;
    const struct {
        double alpha, beta, a;
        double general, band, symmetric, symmetric2;  // the new y; 5 stands for the old one
    } cases[] = {{0, 0, nan, 0, nan, nan, nan},
                 {0, 1, nan, nan, nan, nan, nan},
                 {1, 0, 1, 1, nan, 1, nan},
                 {2, 0, 1, 2, nan, nan, nan}};
    const auto same = [](double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); };
    for (const auto& c : cases)
        for (const int32_t prec : {212, 214}) {
            const int32_t plain = 111, upper = 121;
            const double x = c.a, tail = 0;
            double y[] = {nan, nan, nan, nan};
            zyn_xblas_blas_dgemv_x(&plain, &one, &one, &c.alpha, &c.a, &one, &x, &one, &c.beta, y, &one, &prec);
            zyn_xblas_blas_dgbmv_x(&plain, &one, &one, &none, &none, &c.alpha, &c.a, &one, &x, &one, &c.beta, y + 1,
                                   &one, &prec);
            zyn_xblas_blas_dsymv_x(&upper, &one, &c.alpha, &c.a, &one, &x, &one, &c.beta, y + 2, &one, &prec);
            zyn_xblas_blas_dsymv2_x(&upper, &one, &c.alpha, &c.a, &one, &x, &tail, &one, &c.beta, y + 3, &one, &prec);
            EXPECT_TRUE(same(y[0], c.general) && same(y[1], c.band) && same(y[2], c.symmetric) &&
                        same(y[3], c.symmetric2))
                << c.alpha << ' ' << c.beta << ": " << y[0] << ' ' << y[1] << ' ' << y[2] << ' ' << y[3];
        }
}

TEST(ExtendedPrecision, ArgumentsThatCannotBeRightLeaveYAlone)
{
    const double a[9] = {1, 1, 1, 1, 1, 1, 1, 1, 1}, x[3] = {1, 1, 1}, two = 2;
    const int64_t sizes[] = {0, 1, 2, 3}, negative = -1;
    const int64_t &none = sizes[0], &one = sizes[1], &less = sizes[2], &n = sizes[3];
    const int32_t plain = 111, transposed = 112, upper = 121, prec = 212, unknown = 215;
    double y[3] = {1, 2, 3};
    const auto unchanged = [&] { return y[0] == 1 && y[1] == 2 && y[2] == 3; };
    zyn_xblas_blas_dgemv_x(&plain, &n, &n, &two, a, &less, x, &one, &two, y, &one, &prec);
    zyn_xblas_blas_dgemv_x(&plain, &n, &n, &two, a, &n, x, &one, &two, y, &one, &unknown);
    zyn_xblas_blas_dgbmv_x(&plain, &n, &n, &one, &one, &two, a, &less, x, &one, &two, y, &one, &prec);
    zyn_xblas_blas_dgbmv_x(&plain, &n, &n, &n, &none, &two, a, &n, x, &one, &two, y, &one, &prec);
    zyn_xblas_blas_dsymv_x(&upper, &n, &two, a, &less, x, &one, &two, y, &one, &prec);
    EXPECT_TRUE(unchanged());

    // But a matrix without rows still scales y, and increments of 0 read and write one element.
    zyn_xblas_blas_dgemv_x(&transposed, &negative, &n, &two, a, &one, x, &one, &two, y, &one, &prec);
    EXPECT_TRUE(y[0] == 2 && y[1] == 4 && y[2] == 6);
    zyn_xblas_blas_dgemv_x(&plain, &n, &n, &two, a, &n, x, &none, &two, y, &none, &prec);
    EXPECT_TRUE(y[0] == ((2 * 2 + 6) * 2 + 6) * 2 + 6 && y[1] == 4);
}

}  // namespace
