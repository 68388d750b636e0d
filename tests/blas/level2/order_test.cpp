// Orders of additions that are laid down, written out for single results, and what special values do. The data are
// fractions, so that another order shows in the last bits.
#include <array>

#include "blas/level2/matrix.h"

namespace {

using namespace level2_tests;

constexpr int64_t one = 1;

template <class T>
T fraction(int64_t i, int64_t j)
{
    const Real<T> re = Real<T>(1) / Real<T>(3 * i + 7 * j + 3), im = Real<T>(1) / Real<T>(5 * i + 2 * j + 7);
    if constexpr (Complex<T>)
        return {re, im};
    else
        return re;
}

/// A full matrix and a vector of fractions. Rows and columns count from 1, as in the formulas.
template <class T>
struct Fractions {
    int64_t n, lda, step;
    Guarded<T> a, x;

    Fractions(int64_t n, int64_t lda, int64_t step = 1, int64_t offset_a = 0, int64_t offset_x = 0)
        : n(n), lda(lda), step(step), a(lda * n, offset_a), x((n - 1) * step + 1, offset_x)
    {
        for (int64_t j = 1; j <= n; ++j)
            for (int64_t i = 1; i <= n; ++i) a[i - 1 + (j - 1) * lda] = fraction<T>(i, j);
        for (int64_t i = 1; i <= n; ++i) (*this)(i) = fraction<T>(i, 0);
    }
    T& operator()(int64_t i) { return x[(i - 1) * step]; }
    void multiply(const char* uplo, const char* trans)
    {
        Routines<T>::trmv(uplo, trans, "N", &n, a.data(), &lda, x.data(), &step);
    }
};

/// The product of A(i,c) and x(i) before the call.
template <class T, int c>
T p(int64_t i)
{
    return fraction<T>(i, c) * fraction<T>(i, 0);
}

TEST(OrderOfAdditions, TransposedTriangleInLanes)
{
    const auto d = p<double, 13>;
    const double start = ((d(13) + d(12)) + d(11)) + d(10);
    Fractions<double> even(13, 13), odd(13, 13, 1, 0, 1);
    even.multiply("U", "T");
    EXPECT_EQ(even(13), (((((start + d(1)) + d(3)) + d(5)) + d(7)) + (((d(2) + d(4)) + d(6)) + d(8))) + d(9));
    odd.multiply("U", "T");
    EXPECT_EQ(odd(13), ((((((start + d(1)) + d(2)) + d(4)) + d(6)) + d(8)) + (((d(3) + d(5)) + d(7)) + d(9))));

    const auto s = p<float, 5>;
    Fractions<float> strided(6, 6, 2);
    strided.multiply("U", "T");
    EXPECT_EQ(strided(5), ((s(5) + s(1)) + s(3)) + (s(2) + s(4)));
}

TEST(OrderOfAdditions, ComplexTriangle)
{
    const auto six = p<zyn_c, 6>, first = p<zyn_c, 1>, nine = p<zyn_c, 9>;
    Fractions<zyn_c> even(9, 9), odd(9, 9, 1, 0, 1), lower(9, 9), strided(9, 9, 2);
    even.multiply("U", "T");
    EXPECT_EQ(even(6), (((six(6) + six(1)) + six(3)) + (six(2) + six(4))) + six(5));
    odd.multiply("U", "T");
    EXPECT_EQ(odd(6), (((six(6) + six(1)) + six(2)) + six(4)) + (six(3) + six(5)));
    lower.multiply("L", "T");
    EXPECT_EQ(
        lower(1),
        ((((((first(1) + first(2)) + first(3)) + first(4)) + first(5)) + first(7)) + (first(6) + first(8))) + first(9));
    strided.multiply("U", "T");
    EXPECT_EQ(strided(9),
              (((((((nine(9) + nine(8)) + nine(7)) + nine(6)) + nine(1)) + nine(2)) + nine(3)) + nine(4)) + nine(5));

    // Without transposition a row takes the sum of its four products where their first column is aligned.
    for (const int64_t lda : {10, 11}) {
        Fractions<zyn_c> rows(9, lda);
        const auto term = [](int64_t i, int64_t j) { return fraction<zyn_c>(i, j) * fraction<zyn_c>(j, 0); };
        const auto before = [&](int64_t i) {  // columns 2 to 5 have been added
            zyn_c x = term(i, i);
            for (int64_t j = i + 1; j <= 5; ++j) x += term(i, j);
            return x;
        };
        rows.multiply("U", "N");
        EXPECT_EQ(rows(2), lda == 10 ? (((term(2, 6) + term(2, 7)) + term(2, 8)) + term(2, 9)) + before(2)
                                     : (((before(2) + term(2, 6)) + term(2, 7)) + term(2, 8)) + term(2, 9));
        EXPECT_EQ(rows(5), (((before(5) + term(5, 6)) + term(5, 7)) + term(5, 8)) + term(5, 9));
    }
}

TEST(OrderOfAdditions, TriangularSolves)
{
    // A strided sum in single precision grows in two by turns; the row next to the diagonal comes last.
    Fractions<float> s(6, 6, 2);
    zyn_blas_strsv("U", "T", "U", &s.n, s.a.data(), &s.lda, s.x.data(), &s.step);
    const auto f = [&](int64_t i) { return fraction<float>(i, 6) * s(i); };
    EXPECT_EQ(s(6), (((fraction<float>(6, 0) - f(1)) - f(3)) + ((0 - f(2)) - f(4))) - f(5));

    // Four solved elements leave a row by ascending columns, although they are solved from the last one on.
    Fractions<zyn_z> z(8, 8);
    zyn_blas_ztrsv("U", "N", "U", &z.n, z.a.data(), &z.lda, z.x.data(), &z.step);
    zyn_z row = fraction<zyn_z>(4, 0);
    for (int64_t j = 5; j <= 8; ++j) row -= fraction<zyn_z>(4, j) * z(j);
    EXPECT_EQ(z(4), row);
}

TEST(OrderOfAdditions, GeneralProduct)
{
    // Each lane takes alpha before the two meet. A column beside a 16-byte boundary puts its first row into the first
    // lane.
    const int64_t m = 6, n = 2, lda = 7;
    const double alpha = 0.3, beta = 1;
    Fractions<double> data(7, lda);
    double y[] = {0.7, 0.9};
    zyn_blas_xdgemv("T", &m, &n, &alpha, data.a.data(), &lda, data.x.data(), &one, &beta, y, &one);
    const auto first = p<double, 1>, second = p<double, 2>;
    EXPECT_EQ(y[0], (alpha * ((first(1) + first(3)) + first(5)) + alpha * ((first(2) + first(4)) + first(6))) + 0.7);
    EXPECT_EQ(y[1],
              (alpha * (((second(1) + second(2)) + second(4)) + second(6)) + alpha * (second(3) + second(5))) + 0.9);

    // Single precision starts with the first row and needs 11 more for its four lanes.
    const int64_t rows = 12;
    const float half = 0.5f, zero = 0;
    Fractions<float> single(12, 12, 1, 0, 3);
    float sum;
    zyn_blas_xsgemv("T", &rows, &one, &half, single.a.data(), &single.lda, single.x.data(), &one, &zero, &sum, &one);
    const auto s = p<float, 1>;
    EXPECT_EQ(sum, half * ((((((s(1) + s(2)) + s(6)) + (s(3) + s(7))) + ((s(4) + s(8)) + (s(5) + s(9)))) + s(10)) +
                           s(11) + s(12)));
}

TEST(OrderOfAdditions, SymmetricProduct)
{
    // Four columns; the rows above them take the third and fourth column first.
    const double alpha = 0.3, beta = 1;
    const int64_t n = 8;
    Fractions<double> data(8, 8);
    Guarded<double> y(8);
    zyn_blas_xdsymv("U", &n, &alpha, data.a.data(), &data.lda, data.x.data(), &one, &beta, y.data(), &one);
    const auto term = [&](int64_t i, int64_t j) { return fraction<double>(i, j) * (alpha * fraction<double>(j, 0)); };
    const auto a_x = [&](int64_t i, int64_t j) { return fraction<double>(i, j) * fraction<double>(i, 0); };
    const double from_first_columns = (term(4, 4)) + alpha * ((a_x(1, 4) + a_x(2, 4)) + a_x(3, 4));
    EXPECT_EQ(y[3], (((from_first_columns + term(4, 7)) + term(4, 8)) + term(4, 5)) + term(4, 6));
}

TEST(OrderOfAdditions, RankTwoUpdates)
{
    // A pair of columns takes the sums of its products, but for the outer corner.
    const double alpha = 0.3, x[] = {0.1, 0.7}, y[] = {0.9, 0.11};
    const int64_t n = 2;
    const auto r = [&](double a, int i, int j) { return (a + x[i] * (alpha * y[j])) + y[i] * (alpha * x[j]); };
    const auto s = [&](double a, int i, int j) { return a + (x[i] * (alpha * y[j]) + y[i] * (alpha * x[j])); };
    double upper[] = {0.3, 0, 0.7, 0.9}, lower[] = {0.3, 0.7, 0, 0.9};
    zyn_blas_xdsyr2("U", &n, &alpha, x, &one, y, &one, upper, &n);
    zyn_blas_xdsyr2("L", &n, &alpha, x, &one, y, &one, lower, &n);
    EXPECT_EQ(upper[0], s(0.3, 0, 0));
    EXPECT_EQ(upper[2], s(0.7, 0, 1));
    EXPECT_EQ(upper[3], r(0.9, 1, 1));
    EXPECT_EQ(lower[0], r(0.3, 0, 0));
    EXPECT_EQ(lower[1], s(0.7, 1, 0));
    EXPECT_EQ(lower[3], s(0.9, 1, 1));

    // The last element of a lower triangle takes a doubled product, which may not leave the range where the result
    // stays.
    for (const auto& [value, scale, expected] : {std::array{1e20f, 1e-10f, 2e30f}, std::array{1e-25f, 1e30f, 2e-20f}}) {
        float a = 0;
        zyn_blas_xssyr2("L", &one, &scale, &value, &one, &value, &one, &a, &one);
        EXPECT_FLOAT_EQ(a, expected);
    }

    // The diagonal takes its two terms one after the other.
    const zyn_c c_alpha = {1, 0}, small = {0x1p-12f, 0};
    zyn_c diagonal = {1, 5};
    zyn_blas_cher2("U", &one, &c_alpha, &small, &one, &small, &one, &diagonal, &one);
    EXPECT_EQ(diagonal, (zyn_c{1, 0}));
}

TEST(SpecialValues, OfFactorsAndVectors)
{
    const double zero = 0, unit = 1, two = 2, nothing = nan<double>(), infinite = HUGE_VAL;
    const auto gemv = [&](const double& alpha, const double& beta, const double& a, const double& x, double y) {
        zyn_blas_xdgemv("N", &one, &one, &alpha, &a, &one, &x, &one, &beta, &y, &one);
        return y;
    };
    EXPECT_EQ(gemv(zero, unit, nothing, nothing, 3), 3);  // A and x stay unread
    EXPECT_EQ(gemv(zero, two, nothing, nothing, 3), 6);
    EXPECT_EQ(gemv(two, zero, 5, 7, nothing), 70);                 // so does y
    EXPECT_TRUE(std::isnan(gemv(unit, unit, infinite, zero, 3)));  // a zero in x is no exception
    EXPECT_TRUE(std::isnan(gemv(unit, nothing, 1, 1, 3)));

    // An update leaves the column of a zero alone.
    double a[] = {1, 2}, x[] = {infinite}, y[] = {0, 1};
    const int64_t n = 2;
    zyn_blas_dger(&one, &n, &unit, x, &one, y, &one, a, &one);
    EXPECT_EQ(a[0], 1);
    EXPECT_EQ(a[1], infinite);

    // Counts below 1 touch nothing.
    const int64_t none = -3;
    zyn_blas_sspmv("U", &none, nullptr, nullptr, nullptr, &one, nullptr, nullptr, &one);
    zyn_blas_zhpmv("U", &none, nullptr, nullptr, nullptr, &one, nullptr, nullptr, &one);

    // With alpha = 0 nothing is read that belongs to A and x.
    double scaled = 3;
    zyn_blas_dspmv(nullptr, &one, &zero, nullptr, nullptr, nullptr, &two, &scaled, &one);
    zyn_blas_xdgemv("N", &one, &one, &zero, nullptr, nullptr, nullptr, nullptr, &two, &scaled, &one);
    zyn_blas_dgbmv("N", &one, &one, nullptr, nullptr, &zero, nullptr, nullptr, nullptr, nullptr, &two, &scaled, &one);
    EXPECT_EQ(scaled, 24);

    // An element that loses nothing keeps its sign, also that of a zero.
    const float unread = nan<float>();
    float minus_zero = -0.0f;
    zyn_blas_strsv("U", "T", "U", &one, &unread, &one, &minus_zero, &n);
    EXPECT_TRUE(std::signbit(minus_zero));

    // The real diagonal is a complex number for zyn_c alone.
    const zyn_c c_alpha = {1, 1}, c_x = {HUGE_VALF, 0}, c_two = {2, 0}, c_zero = {};
    const zyn_z z_alpha = {1, 1}, z_x = {HUGE_VAL, 0}, z_two = {2, 0}, z_zero = {};
    zyn_c c_y;
    zyn_z z_y;
    zyn_blas_chemv("U", &one, &c_alpha, &c_two, &one, &c_x, &one, &c_zero, &c_y, &one);
    zyn_blas_zhemv("U", &one, &z_alpha, &z_two, &one, &z_x, &one, &z_zero, &z_y, &one);
    EXPECT_TRUE(std::isnan(c_y.re));
    EXPECT_EQ(z_y, (zyn_z{HUGE_VAL, HUGE_VAL}));
}

TEST(SpecialValues, QuotientsNeedMoreRange)
{
    zyn_z x = {1e200, 0};
    const zyn_z a = {1e200, 0};
    zyn_blas_ztrsv("U", "N", "N", &one, &a, &one, &x, &one);
    EXPECT_EQ(x, (zyn_z{1, 0}));
}

}  // namespace
