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
using zyn::conj;
using zyn::number;

// Left undefined on purpose, so a scalar type without a ROUTINES line below fails to compile
// instead of running untested.
template <class T>
struct Routines;
// The letter is pasted into both the scalar type and the routine names, which lets the typed tests
// pick routines by T alone. The Hermitian routines are named directly in their test, as they are
// used for the two complex types only.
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

// Parts lie between -4 and 4, which keeps every result exact even in float. With 40 columns and x
// + tail up to 8, a part of a complex sum is at most 40 * 2 * 4 * 8 = 2560, and alpha and beta * y
// bring it to at most 20512, far below 2^24.
template <class T>
T small()
{
    const auto part = [] { return zyn::Real<T>(int(generator() % 9) - 4); };
    return number<T>(part(), part());
}

template <class T>
struct Numbers : Guarded<T> {
    explicit Numbers(int64_t count) : Guarded<T>(count)
    {
        for (T& value : *this) value = small<T>();
    }
};

/// Everything but the matrix.
template <class T>
struct Product {
    // These come first because x, tail and y below take their lengths from them, and members are
    // initialised in order of declaration.
    int64_t rows, columns, incx, incy;
    int32_t prec;
    bool head_and_tail;
    T alpha = small<T>(), beta = small<T>();
    // The lengths suit the largest strides that for_products uses, 2 for x and 3 for y. Without
    // head_and_tail the tail is empty and must not be indexed.
    Numbers<T> x{2 * columns}, tail{head_and_tail ? 2 * columns : 0}, y{3 * rows};

    /// y := alpha A x + beta y, where element(i, j) tells what A holds.
    template <class Element>
    std::vector<T> expected(Element element) const
    {
        // A negative step walks backwards from the far end, as in BLAS. With 5 elements and step
        // -2, element 0 is at (0 + 1 - 5) * -2 = 8 and element 4 at 0.
        const auto place = [](int64_t i, int64_t count, int64_t step) {
            return step > 0 ? i * step : (i + 1 - count) * step;
        };
        // Starts from the whole of y, so that elements between the strides are expected to keep
        // their old values.
        std::vector<T> result(y.data(), y.data() + y.size());
        for (int64_t i = 0; i < rows; ++i) {
            T sum{};
            for (int64_t j = 0; j < columns; ++j) {
                const int64_t at = place(j, columns, incx);
                sum += element(i, j) * (head_and_tail ? x[at] + tail[at] : x[at]);
            }
            T& to = result[place(i, rows, incy)];
            to = alpha * sum + beta * to;
        }
        return result;
    }

    /// `one` takes x as one vector, `two` as a head and a tail; both begin with the arguments `leading`.
    template <class Element, class One, class Two, class... Leading>
    void check(Element element, const Guarded<T>& a, int64_t lda, One one, Two two, const Leading&... leading) const
    {
        // The routine works on a copy, since one Product is checked against several routines and
        // expected() still needs the old y.
        Guarded<T> result(y.size());
        std::copy(y.data(), y.data() + y.size(), result.begin());
        // Every argument goes by address, so the leading ones must already have the exact integer
        // types of the routine's parameters; nothing converts them here.
        if (head_and_tail)
            two(&leading..., &alpha, a.data(), &lda, x.data(), tail.data(), &incx, &beta, result.data(), &incy, &prec);
        else
            one(&leading..., &alpha, a.data(), &lda, x.data(), &incx, &beta, result.data(), &incy, &prec);
        const std::vector<T> right = expected(element);
        // Compares the gaps between strides too. A failed ASSERT leaves only this function, so the
        // caller's loops go on with the next product.
        ASSERT_TRUE(std::equal(right.begin(), right.end(), result.begin())) << rows << " x " << columns << ' ' << prec;
    }
};

// Calls body for 4 * 2 * 2 * 2 = 32 combinations. Each braced Product leaves out alpha, beta and
// the vectors, so their default initialisers draw new numbers every time.
template <class T, class Body>
void for_products(int64_t rows, int64_t columns, Body body)
{
    for (const int32_t prec : {ZYN_XBLAS_SINGLE, ZYN_XBLAS_DOUBLE, ZYN_XBLAS_INDIGENOUS, ZYN_XBLAS_EXTRA})
        for (const int64_t incx : {1, -2})
            for (const int64_t incy : {1, -3})
                for (const bool head_and_tail : {false, true})
                    body(Product<T>{rows, columns, incx, incy, prec, head_and_tail});
}

template <class T>
class ExtendedProducts : public testing::Test {
};
using Kinds = testing::Types<float, double, zyn_c, zyn_z>;
TYPED_TEST_SUITE(ExtendedProducts, Kinds);

TYPED_TEST(ExtendedProducts, OfGeneralAndBandMatricesAreExactForWholeNumbers)
{
    using T = TypeParam;
    using R = Routines<T>;
    // Each entry is m, n, kl, ku. They range from a single element and a lone diagonal to a band
    // that covers the whole matrix, as 8 x 30 with 7 and 29 does.
    const int64_t sizes[][4] = {{1, 1, 0, 0},   {3, 5, 1, 2},   {20, 7, 2, 0},
                                {19, 19, 3, 4}, {8, 30, 7, 29}, {40, 40, 0, 1}};
    for (const auto& size : sizes) {
        const int64_t m = size[0], n = size[1], kl = size[2], ku = size[3];
        // One array serves as general and as band matrix, so a column must hold the longer of m
        // and kl + ku + 1 elements. The 2 spare rows contain random numbers as well, so a routine
        // that takes lda for the row count gets a wrong sum.
        const int64_t lda = std::max(m, kl + ku + 1) + 2;
        const Numbers<T> a(lda * n);
        for (const int32_t trans : {ZYN_XBLAS_PLAIN, ZYN_XBLAS_TRANSPOSED, ZYN_XBLAS_CONJUGATE_TRANSPOSED}) {
            const bool plain = trans == ZYN_XBLAS_PLAIN, conjugate = trans == ZYN_XBLAS_CONJUGATE_TRANSPOSED;
            // Turns a lookup in the stored matrix into one in op(A) by swapping the indices. The
            // inner lambda captures by value because `stored` is a parameter and is gone once op
            // returns.
            const auto op = [&](auto stored) {
                return [=](int64_t i, int64_t j) {
                    return plain ? stored(i, j) : conjugate ? conj(stored(j, i)) : stored(j, i);
                };
            };
            const auto general = op([&](int64_t i, int64_t j) { return a[i + j * lda]; });
            // Band storage puts the diagonal in row ku of each column. With kl = 1 and ku = 2,
            // A(0, 2) is in row 0 of column 2 and A(1, 0) in row 3 of column 0. Outside the band
            // the array is not consulted and A counts as zero.
            const auto band =
                op([&](int64_t i, int64_t j) { return i - j > kl || j - i > ku ? T{} : a[ku + i - j + j * lda]; });
            // The product has the shape of op(A), hence the swap, while the routines are given m
            // and n of A as stored.
            for_products<T>(plain ? m : n, plain ? n : m, [&](const Product<T>& product) {
                product.check(general, a, lda, R::gemv, R::gemv2, trans, m, n);
                product.check(band, a, lda, R::gbmv, R::gbmv2, trans, m, n, kl, ku);
            });
        }
    }
}

TYPED_TEST(ExtendedProducts, OfSymmetricAndHermitianMatricesAreExactForWholeNumbers)
{
    using T = TypeParam;
    using R = Routines<T>;
    for (const int64_t n : {1, 3, 8, 19, 20, 40}) {
        const int64_t lda = n + 2;
        const Numbers<T> a(lda * n);
        for (const int32_t uplo : {ZYN_XBLAS_UPPER, ZYN_XBLAS_LOWER}) {
            // Both triangles include the diagonal. The other triangle is filled with unrelated
            // numbers, so a routine that reads it gives a wrong result.
            const auto is_stored = [=](int64_t i, int64_t j) { return uplo == ZYN_XBLAS_UPPER ? i <= j : i >= j; };
            const auto symmetric = [&](int64_t i, int64_t j) {
                return is_stored(i, j) ? a[i + j * lda] : a[j + i * lda];
            };
            // The imaginary parts on the diagonal are random, yet count as zero: the routines have
            // to ignore them.
            const auto hermitian = [&](int64_t i, int64_t j) {
                return i == j            ? number<T>(zyn::real(a[i + i * lda]))
                       : is_stored(i, j) ? a[i + j * lda]
                                         : conj(a[j + i * lda]);
            };
            for_products<T>(n, n, [&](const Product<T>& product) {
                product.check(symmetric, a, lda, R::symv, R::symv2, uplo, n);
                // This must be `if constexpr`: for another T the array pointers would not fit the
                // parameters of the complex routine, and the call would not compile.
                if constexpr (std::is_same_v<T, zyn_c>)
                    product.check(hermitian, a, lda, zyn_xblas_blas_chemv_x, zyn_xblas_blas_chemv2_x, uplo, n);
                if constexpr (std::is_same_v<T, zyn_z>)
                    product.check(hermitian, a, lda, zyn_xblas_blas_zhemv_x, zyn_xblas_blas_zhemv2_x, uplo, n);
            });
        }
    }
}

// Compares one call for the whole matrix with one call per row, bit for bit. With fractions the
// order of additions shows in the rounding, so a routine that handles rows in groups must add up
// each row just as it would a single one.
TYPED_TEST(ExtendedProducts, RoundEachRowAsIfItStoodAlone)
{
    using T = TypeParam;
    // 37 is prime, so groups of any smaller size above 1 leave some rows over. `step` is the lda
    // of a one-row matrix whose neighbouring elements are m apart.
    const int64_t m = 37, n = 50, one = 1, step = m;
    const T alpha = number<T>(1.5f, 0.25f), beta = number<T>(0.75f, -0.5f);
    Guarded<T> a(m * n), x(n), y(m), alone(m);
    std::uniform_real_distribution<zyn::Real<T>> fraction(-1, 1);
    for (auto* array : {&a, &x, &y})
        for (T& value : *array) value = number<T>(fraction(generator), fraction(generator));
    // Both results start from the same y and are not reset between precisions. Each pass builds on
    // the previous one, so a difference in one may show up again in the next.
    std::copy(y.begin(), y.end(), alone.begin());
    for (const int32_t prec : {ZYN_XBLAS_SINGLE, ZYN_XBLAS_DOUBLE, ZYN_XBLAS_EXTRA}) {
        const int32_t plain = ZYN_XBLAS_PLAIN;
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
    // Doubles near 1e16 are 2 apart, so 1e16 + 1 rounds back to 1e16 and the row sums to 0 in
    // double precision; extra precision keeps the 1.
    const double a[] = {1e16, 1, -1e16}, x[] = {1, 1, 1}, tail[] = {0, 0x1p-60, 0}, one = 1, zero = 0;
    const int64_t rows = 1, columns = 3, step = 1;
    const int32_t plain = ZYN_XBLAS_PLAIN;
    for (const auto& [prec, sum] :
         {std::pair<int32_t, double>(ZYN_XBLAS_DOUBLE, 0.), std::pair<int32_t, double>(ZYN_XBLAS_EXTRA, 1.)}) {
        // Starting from NaN also shows that beta = 0 discards the old y, as 0 * NaN would still be
        // NaN.
        double y = nan;
        zyn_xblas_blas_dgemv_x(&plain, &rows, &columns, &one, a, &rows, x, &step, &zero, &y, &step, &prec);
        EXPECT_EQ(y, sum);
    }
    // The heads cancel, 1 + 0 - 1 = 0, and only 1 * 2^-60 from the tail is left. A plain double
    // would lose it when adding it to 1.
    const double cancels[] = {1, 1, -1}, ends[] = {1, 0, 1};
    const int32_t extra = ZYN_XBLAS_EXTRA;
    double y = nan;
    zyn_xblas_blas_dgemv2_x(&plain, &rows, &columns, &one, cancels, &rows, ends, tail, &step, &zero, &y, &step, &extra);
    EXPECT_EQ(y, 0x1p-60);
    // The same for float: values near 2^30 are 128 apart, so the 1 disappears in single precision.
    // Indigenous precision is expected to keep it here.
    const float wide[] = {0x1p30f, 1, -0x1p30f}, ones[] = {1, 1, 1}, factor = 1, nothing = 0;
    for (const auto& [prec, sum] :
         {std::pair<int32_t, float>(ZYN_XBLAS_SINGLE, 0.f), std::pair<int32_t, float>(ZYN_XBLAS_INDIGENOUS, 1.f),
          std::pair<int32_t, float>(ZYN_XBLAS_EXTRA, 1.f)}) {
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
    // `a` is used for both A and x. The general routine drops a term whose factor is 0, while the
    // band one keeps 0 * NaN. The symmetric one drops the old y for beta = 0 when alpha is 1 but
    // not when it is 2, and its head and tail form does not drop it in either case.
    const struct {
        double alpha, beta, a;
        double general, band, symmetric, symmetric2;  // the new y; 5 stands for the old one
    } cases[] = {{0, 0, nan, 0, nan, nan, nan},
                 {0, 1, nan, nan, nan, nan, nan},
                 {1, 0, 1, 1, nan, 1, nan},
                 {2, 0, 1, 2, nan, nan, nan}};
    // NaN compares unequal to itself, so two NaNs have to be matched separately.
    const auto same = [](double a, double b) { return a == b || (std::isnan(a) && std::isnan(b)); };
    for (const auto& c : cases)
        for (const int32_t prec : {ZYN_XBLAS_DOUBLE, ZYN_XBLAS_EXTRA}) {
            const int32_t plain = ZYN_XBLAS_PLAIN, upper = ZYN_XBLAS_UPPER;
            const double x = c.a, tail = 0;
            // One element per routine, so that no result feeds into the next call.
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
    // Names for the array's elements, because the routines take sizes by address. `less` is 2, one
    // too small as lda for n = 3.
    const int64_t &none = sizes[0], &one = sizes[1], &less = sizes[2], &n = sizes[3];
    const int32_t plain = ZYN_XBLAS_PLAIN, transposed = ZYN_XBLAS_TRANSPOSED, upper = ZYN_XBLAS_UPPER;
    const int32_t prec = ZYN_XBLAS_DOUBLE, unknown = ZYN_XBLAS_EXTRA + 1;
    double y[3] = {1, 2, 3};
    const auto unchanged = [&] { return y[0] == 1 && y[1] == 2 && y[2] == 3; };
    // Null alpha and beta make sure that the arguments are rejected before either factor is read.
    zyn_xblas_blas_dgemv_x(&plain, &n, &n, nullptr, a, &less, x, &one, nullptr, y, &one, &prec);
    zyn_xblas_blas_dgemv_x(&plain, &n, &n, nullptr, a, &n, x, &one, nullptr, y, &one, &unknown);
    zyn_xblas_blas_dgbmv_x(&plain, &n, &n, &one, &one, nullptr, a, &less, x, &one, nullptr, y, &one, &prec);
    // Three diagonals below the main one do not fit in 3 rows, and lda = 3 is also less than kl +
    // ku + 1 = 4.
    zyn_xblas_blas_dgbmv_x(&plain, &n, &n, &n, &none, nullptr, a, &n, x, &one, nullptr, y, &one, &prec);
    zyn_xblas_blas_dsymv_x(&upper, &n, nullptr, a, &less, x, &one, nullptr, y, &one, &prec);
    EXPECT_TRUE(unchanged());

    // But a matrix without rows still scales y, and increments of 0 read and write one element.
    zyn_xblas_blas_dgemv_x(&transposed, &negative, &n, &two, a, &one, x, &one, &two, y, &one, &prec);
    // The transposed product has n = 3 results, each an empty sum plus 2 * y. The next call starts
    // from these values.
    EXPECT_TRUE(y[0] == 2 && y[1] == 4 && y[2] == 6);
    zyn_xblas_blas_dgemv_x(&plain, &n, &n, &two, a, &n, x, &none, &two, y, &none, &prec);
    // Each row sums to 3 and adds 2 * 3 = 6. All three rows update y[0] in turn, each from the
    // result of the one before: 2, 10, 26, 58.
    EXPECT_TRUE(y[0] == ((2 * 2 + 6) * 2 + 6) * 2 + 6 && y[1] == 4);
}

}  // namespace
