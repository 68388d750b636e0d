#include <cfenv>
#include <cmath>
#include <cstring>

#include "spblas/checks.h"
#include "spblas/csr/stored_matrix.h"
#include "zyn/spblas_csr.h"

using namespace testing_support;

namespace {

constexpr Index m = 13;

/// A triangular system whose divisors divide without rounding. Everything that must not be used is a NaN: the other
/// triangle and, where ones take its place, the diagonal, which half of the rows don't store then.
template <class T, class Int>
CsrMatrix<T, Int> random_system(Letters k)
{
    const T poison = number<T>({std::nan(""), std::nan("")});
    const zyn_z divisors[] = {{1, 0}, {-2, 0}, {2, -2}, {1, 1}, {0.5, -0.5}};
    CsrMatrix<T, Int> a;
    a.rows.resize(m);
    for (Index i = 0; i < m; ++i)
        for (Index j = 0; j < m; ++j) {
            const bool used = k.keeps(i, j);
            if (i == j && used)
                a.rows[i].push_back({j, number<T>(divisors[random_number(0, 4)])});
            else if (random_number(0, 1))
                a.rows[i].push_back({j, used ? random_whole<T>() : poison});
        }
    a.store(k.base - '0');
    return a;
}

/// Only diagonal kernels use alpha.
template <class T, class Int, class Kernel>
void check_sv(const std::string& name, Kernel kernel)
{
    const Letters k(name);
    const Int rows = m;
    const T two = number<T>({2, 0}), *alpha = k.kind == 'd' ? &two : nullptr;
    const auto a = random_system<T, Int>(k);
    check_solution<T>(name, a, alpha ? 2 : 1, 1, 1, {false, m}, [&](T* y) {
        kernel(&rows, alpha, a.val.data(), a.indx.data(), a.pntrb.data(), a.pntre.data(), y);
    });
}

template <class T, class Int, class Kernel>
void check_sm_columns(const std::string& name, Kernel kernel)
{
    const Letters k(name);
    const Int rows = m, ld = 21;
    const T two = number<T>({2, 0}), *alpha = k.kind == 'd' ? &two : nullptr;
    for (const auto& range : {std::pair<Int, Int>(1, 19), {1, 15}, {2, 7}, {3, 5}, {2, 1}}) {
        const auto a = random_system<T, Int>(k);
        check_solution<T>(name, a, alpha ? 2 : 1, range.first, range.second, {k.base == '0', ld}, [&](T* y) {
            kernel(&range.first, &range.second, &rows, nullptr, alpha, a.val.data(), a.indx.data(), a.pntrb.data(),
                   a.pntre.data(), y, &ld);
        });
    }
}

TEST(CsrSolves, EachNameSolvesWhatItSpells)
{
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_sv, p, code)
    ZYN_CSR_SV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_sm_columns, p, code)
    ZYN_CSR_SM_COLUMNS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
}

const std::int64_t one = 1, two = 2, zero_start[] = {0, 0, 0}, columns[] = {0, 1, 2};

/// One equation d x = y.
template <class T, class Kernel>
T vector(Kernel kernel, T d, T y)
{
    kernel(&one, nullptr, &d, columns, zero_start, &one, &y);
    return y;
}
template <class T, class Kernel>
T column(Kernel kernel, T d, T y)
{
    kernel(&one, &one, &one, nullptr, nullptr, &d, columns, zero_start, &one, &y, &one);
    return y;
}

TEST(CsrSolves, DivideAsLaidDown)
{
    // One vector divides, many columns multiply with 1/d, but for transposed systems.
    EXPECT_EQ(vector(zyn_spblas_dcsr0ntlnc__svout_seq, 49.0, 49.0), 1);
    EXPECT_EQ(vector(zyn_spblas_dcsr0ntunc__svout_seq, 49.0, 49.0), 1);
    EXPECT_EQ(column(zyn_spblas_dcsr0ntlnc__smout_par, 49.0, 49.0), 49 * (1 / 49.0));
    EXPECT_EQ(column(zyn_spblas_dcsr0ntunc__smout_par, 49.0, 49.0), 49 * (1 / 49.0));
    EXPECT_EQ(column(zyn_spblas_dcsr0ttlnc__smout_par, 49.0, 49.0), 1);
    // A quotient halfway between two floats becomes the even one.
    EXPECT_EQ(vector(zyn_spblas_ccsr0ntlnc__svout_seq, zyn_c{15, -13}, {696563392, 7256506}).re, 26279484);
    // 1 / (-0 + i) = -0 - i
    EXPECT_TRUE(std::signbit(column(zyn_spblas_ccsr0ntlnc__smout_par, zyn_c{-0.f, 1}, zyn_c{1, -0.f}).re));
    const double alpha = 1, ten = 10;
    double y = 3;  // (alpha / d) y
    zyn_spblas_dcsr0nd_nc__svout_seq(&one, &alpha, &ten, columns, zero_start, &one, &y);
    EXPECT_EQ(y, 0.30000000000000004);

    // The square of a complex divisor may leave the range, the quotient doesn't.
    const zyn_z huge = {0x1p600, 0x1p600}, tiny = {1e-310, 0}, half = {0.5, -0.5};
    EXPECT_TRUE(vector(zyn_spblas_zcsr0ntlnc__svout_seq, huge, {0x1p600, 0}) == half);
    EXPECT_TRUE(column(zyn_spblas_zcsr0ttunc__smout_par, huge, {0x1p600, 0}) == half);
    EXPECT_TRUE(vector(zyn_spblas_ccsr0stunc__svout_seq, zyn_c{0x1p100f, 0x1p100f}, {0x1p100f, 0}) ==
                (zyn_c{0.5, 0.5}));
    // Nor does it where 1/d does, in lower triangles.
    EXPECT_NEAR(column(zyn_spblas_zcsr0ntlnc__smout_par, tiny, {1e-300, 0}).re, 1e10, 1);
    EXPECT_EQ(column(zyn_spblas_zcsr0ntunc__smout_par, tiny, {1e-300, 0}).re, HUGE_VAL);
}

TEST(CsrSolves, LowerTrianglesInManyColumnsKeepQuotientsOfHugeDifferences)
{
    // x0 + 4 x1 = -1e308 with x0 = 1e308
    const zyn_z val[] = {{1, 0}, {1, 0}, {4, 0}};
    const std::int64_t stored_columns[] = {0, 0, 1}, rows[] = {0, 1, 3};
    zyn_z y[] = {{1e308, 0}, {-1e308, 0}};
    zyn_spblas_zcsr0ntlnc__smout_par(&one, &one, &two, nullptr, nullptr, val, stored_columns, rows, rows + 1, y, &one);
    EXPECT_TRUE(y[1] == (zyn_z{-5e307, 0}));
}

TEST(CsrSolves, OnesOnTheDiagonalDivideNothing)
{
    // A program that traps a division by 0 would end here.
    const double val[] = {0, 0};
    const std::int64_t rows[] = {0, 1, 2};
    for (const auto kernel : {zyn_spblas_dcsr0ntluc__smout_par, zyn_spblas_dcsr0ntuuc__smout_par,
                              zyn_spblas_dcsr0ttluc__smout_par, zyn_spblas_dcsr0ttuuc__smout_par}) {
        double y[] = {1, 1};
        std::feclearexcept(FE_ALL_EXCEPT);
        kernel(&one, &one, &two, nullptr, nullptr, val, columns, rows, rows + 1, y, &one);
        EXPECT_EQ(std::fetestexcept(FE_DIVBYZERO | FE_INVALID), 0);
    }
}

TEST(CsrSolves, LowerTrianglesAddRealProductsOneByOneInManyColumns)
{
    // In row 2, 1 and then (10^8 + 10^8 i)² are added: 1 + 10^16 - 10^16 in the real part.
    const zyn_z val[] = {{1, 0}, {1e8, 1e8}}, right[] = {{1, 0}, {1e8, 1e8}, {0, 0}};
    const std::int64_t end[] = {0, 0, 2}, three = 3;
    std::vector<zyn_z> y(right, right + 3), c = y;
    zyn_spblas_zcsr0ntluc__svout_seq(&three, nullptr, val, columns, zero_start, end, y.data());
    zyn_spblas_zcsr0ntluc__smout_par(&one, &one, &three, nullptr, nullptr, val, columns, zero_start, end, c.data(),
                                     &one);
    EXPECT_EQ(y[2].re, -1);
    EXPECT_EQ(c[2].re, 0);

    // i and then (2^26 - 2^27 i) (2^26 + 2^27 i): the imaginary part adds 2^53 first, or -2^53 with ones on the
    // diagonal.
    const zyn_z stored[] = {{1, 0}, {1, 0}, {1, 0}, {0x1p26, -0x1p27}, {1, 0}};
    const std::int64_t rows[] = {0, 1, 2, 5}, stored_columns[] = {0, 1, 0, 1, 2};
    for (const bool unit : {false, true}) {
        c = {{0, 1}, {0x1p26, 0x1p27}, {0, 0}};
        (unit ? zyn_spblas_zcsr0ntluc__smout_par : zyn_spblas_zcsr0ntlnc__smout_par)(
            &one, &one, &three, nullptr, nullptr, stored, stored_columns, rows, rows + 1, c.data(), &one);
        EXPECT_EQ(c[2].im, unit ? -1 : 0);
    }
}

TEST(CsrSolves, RowsWithoutDiagonalDivideByZero)
{
    // One row is empty, the other one holds a single entry beside the diagonal. Nothing lies behind it.
    const auto check = [](auto vector_kernel, auto column_kernel) {
        const std::vector<double> val = {2};
        const double alpha = 1;
        for (const std::int64_t row : {0, 1}) {
            const std::vector<std::int64_t> indx = {1 - row}, begin = {0, 0}, end = {row == 0, row == 1};
            double y[] = {1, 1}, c[] = {1, 1};
            vector_kernel(&two, &alpha, val.data(), indx.data(), begin.data(), end.data(), y);
            column_kernel(&one, &one, &two, nullptr, &alpha, val.data(), indx.data(), begin.data(), end.data(), c,
                          &one);
            for (const double x : {y[0], y[1], c[0], c[1]}) EXPECT_FALSE(std::isfinite(x));
        }
    };
    check(zyn_spblas_dcsr0ntlnc__svout_seq, zyn_spblas_dcsr0ntlnc__smout_par);
    check(zyn_spblas_dcsr0ntunc__svout_seq, zyn_spblas_dcsr0ntunc__smout_par);
    check(zyn_spblas_dcsr0ttlnc__svout_seq, zyn_spblas_dcsr0ttlnc__smout_par);
    check(zyn_spblas_dcsr0ttunc__svout_seq, zyn_spblas_dcsr0ttunc__smout_par);
    check(zyn_spblas_dcsr0nd_nc__svout_seq, zyn_spblas_dcsr0nd_nc__smout_par);
}

TEST(CsrSolves, ColumnsDoNotDependOnEachOther)
{
    // Fractions, so that every rounding counts: all columns at once and one at a time give the same bits.
    const auto check = []<class T>(T, const std::string& name, auto kernel) {
        const Letters k(name);
        auto a = random_system<T, std::int64_t>(k);
        const std::int64_t first = 1, last = 23, rows = m, ld = k.base == '0' ? last : m;
        for (T& value : a.val)
            if (value == value) value = number<T>({1 + 1.0 / random_number(3, 99), -1.0 / random_number(3, 99)});
        std::vector<T> together(m * last), apart;
        for (T& y : together) y = number<T>({1.0 / random_number(3, 99), 1.0 / random_number(3, 99)});
        apart = together;
        const T alpha = number<T>({0.3, 0.7});
        const auto solve = [&](const std::int64_t& from, const std::int64_t& to, T* y) {
            kernel(&from, &to, &rows, nullptr, &alpha, a.val.data(), a.indx.data(), a.pntrb.data(), a.pntre.data(), y,
                   &ld);
        };
        solve(first, last, together.data());
        for (std::int64_t j = 1; j <= last; ++j) solve(j, j, apart.data());
        EXPECT_EQ(std::memcmp(together.data(), apart.data(), m * last * sizeof(T)), 0) << name;
    };
#define ZYN_KERNEL(p, code) check(zyn_##p(), #p #code, zyn_spblas_##p##code);
    ZYN_CSR_SM_COLUMNS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
}

}  // namespace
