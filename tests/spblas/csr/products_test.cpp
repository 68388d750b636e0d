#include <cstring>

#include "spblas/checks.h"
#include "spblas/csr/stored_matrix.h"
#include "zyn/spblas_csr.h"

using namespace testing_support;

namespace {

/// Square, with rows of 0 to 9 entries in any order; columns come twice.
template <class T, class Int>
CsrMatrix<T, Int> random_matrix(Index m, Index base)
{
    CsrMatrix<T, Int> a;
    a.rows.resize(m);
    for (Index i = 0; i < m; ++i)
        for (Index k = 0; k < (i * 7) % 10; ++k) a.rows[i].push_back({random_number(0, m - 1), random_whole<T>()});
    a.store(base);
    return a;
}

constexpr Index m = 11;

template <class T, class Int, class Kernel>
void check_mv_rows(const std::string& name, Kernel kernel)
{
    const Letters k(name);
    for (const auto& range : {std::pair<Int, Int>(1, m), {4, 9}, {m, m}, {5, 4}}) {
        const auto a = random_matrix<T, Int>(m, k.base - '0');
        // Plain symmetric kernels with the stored diagonal get x and y from the first row on.
        const Index begin = k.kind == 's' && k.op == 'n' && k.diagonal == 'n' ? range.first - 1 : 0;
        check_vector<T>(name, a, range.first, range.second, [&](T alpha, const T* x, T* y) {
            kernel(&range.first, &range.second, nullptr, &alpha, a.val.data(), a.indx.data(), a.pntrb.data(),
                   a.pntre.data(), x + begin, y + begin);
        });
    }
}

template <class T, class Int, class Kernel>
void check_mv(const std::string& name, Kernel kernel)
{
    const bool ones = name.find("nd_u") != name.npos;  // reads no matrix
    for (const Int rows : {Int(m), Int(0)}) {
        const auto a = random_matrix<T, Int>(m, Letters(name).base - '0');
        check_vector<T>(name, a, 1, rows, [&](T alpha, const T* x, T* y) {
            if (ones)
                kernel(&rows, &alpha, nullptr, nullptr, nullptr, nullptr, x, y);
            else
                kernel(&rows, &alpha, a.val.data(), a.indx.data(), a.pntrb.data(), a.pntre.data(), x, y);
        });
    }
}

template <class T, class Int, class Kernel>
void check_mm_columns(const std::string& name, Kernel kernel)
{
    const Int rows = m;
    for (const auto& range : {std::pair<Int, Int>(1, 19), {1, 15}, {2, 7}, {3, 5}, {2, 1}}) {
        const auto a = random_matrix<T, Int>(m, Letters(name).base - '0');
        check_columns<Int, T>(name, a, range.first, range.second, [&](T alpha, auto... dense) {
            kernel(&range.first, &range.second, range.first > range.second ? nullptr : &rows, nullptr, &alpha,
                   a.val.data(), a.indx.data(), a.pntrb.data(), a.pntre.data(), dense...);
        });
    }
}

template <class T, class Int, class Kernel>
void check_mm(const std::string& name, Kernel kernel)
{
    const Int rows = m;
    for (const Int columns : {19, 0}) {
        const auto a = random_matrix<T, Int>(m, Letters(name).base - '0');
        check_columns<Int, T>(name, a, 1, columns, [&](T alpha, auto... dense) {
            kernel(&rows, &columns, &alpha, a.val.data(), a.indx.data(), a.pntrb.data(), a.pntre.data(), dense...);
        });
    }
}

TEST(CsrProducts, EachNameComputesWhatItSpells)
{
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_mv_rows, p, code)
    ZYN_CSR_MV_ROWS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_mv, p, code)
    ZYN_CSR_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_mm_columns, p, code)
    ZYN_CSR_MM_COLUMNS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_mm, p, code)
    ZYN_CSR_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
}

/// Columns 4 KB apart are taken fewer at a time.
TEST(CsrProducts, AnyNumberOfColumnsThatShareTheCachesSets)
{
    const std::int64_t one = 1, ld = 1024, starts[] = {1, 2};
    const float two = 2;
    for (std::int64_t n = 0; n < 20; ++n) {
        std::vector<float> b(20 * ld, 3), c(20 * ld, 1);
        zyn_spblas_scsr1ng__f__mmout_par(&one, &n, &one, nullptr, &two, &two, &one, starts, starts + 1, b.data(), &ld,
                                         c.data(), &ld);
        for (Index j = 0; j < 20; ++j) ASSERT_EQ(c[j * ld], j < n ? 13 : 1) << n << " columns, number " << j;
    }
}

/// A matrix with entries in one row only, times a vector or a column of ones: what arrives in that row.
template <class T, class Int>
struct OneRow {
    static constexpr Int rows = 9, one = 1;
    T alpha = 1;
    std::vector<T> values, x = std::vector<T>(rows, 1), y = std::vector<T>(rows, 0);
    std::vector<Int> columns, begin = std::vector<Int>(rows, 0), end = std::vector<Int>(rows, 0);
    Int row;

    OneRow(std::vector<T> values, std::vector<Int> columns, Int row) : values(values), columns(columns), row(row)
    {
        end[row] = static_cast<Int>(values.size());
    }
    template <class Kernel>
    T vector(Kernel kernel)
    {
        y.assign(rows, 0);
        kernel(&one, &rows, &rows, &alpha, values.data(), columns.data(), begin.data(), end.data(), x.data(), y.data());
        return y[row];
    }
    template <class Kernel>
    T whole_vector(Kernel kernel)
    {
        y.assign(rows, 0);
        kernel(&rows, &alpha, values.data(), columns.data(), begin.data(), end.data(), x.data(), y.data());
        return y[row];
    }
    template <class Kernel>
    T column(Kernel kernel)
    {
        y.assign(rows, 0);
        kernel(&one, &one, &rows, &rows, &alpha, values.data(), columns.data(), begin.data(), end.data(), x.data(),
               &one, y.data(), &one);
        return y[row];
    }
};

TEST(CsrProducts, KeepTheOrderOfTheirAdditions)
{
    // Four sums take the entries in turn: (1 - 1) + (h + h). One after the other they give h.
    const double h = 0x1p-53;
    OneRow<double, std::int64_t> eight({1, h, 0, 0, -1, h, 0, 0}, std::vector<std::int64_t>(8, 0), 0);
    EXPECT_EQ(eight.vector(zyn_spblas_dcsr0ng__c__mvout_par), 2 * h);
    EXPECT_EQ(eight.column(zyn_spblas_dcsr0ng__c__mmout_par), 2 * h);
    // Symmetric products that skip what lies outside the triangle have a single sum.
    EXPECT_EQ(eight.vector(zyn_spblas_dcsr0nslnc__mvout_par), h);

    // Many columns and a triangle: four products are added from the last one; by rows with 32-bit integers from the
    // first.
    const std::vector<float> four = {1, 0x1p24f, -0x1p24f, 1};
    EXPECT_EQ((OneRow<float, std::int64_t>(four, {0, 1, 2, 3}, 4).column(zyn_spblas_scsr0nslnc__mmout_par)), 2);
    EXPECT_EQ((OneRow<float, std::int32_t>(four, {0, 1, 2, 3}, 4).column(zyn_spblas_lp64_scsr0nslnc__mmout_par)), 1);
    EXPECT_EQ((OneRow<float, std::int32_t>(four, {1, 2, 3, 4}, 4).column(zyn_spblas_lp64_scsr1nslnf__mmout_par)), 2);

    // An entry outside the triangle is added and taken back. The plain symmetric product doesn't look at it.
    OneRow<double, std::int64_t> outside({1e16, 1}, {3, 2}, 1);
    EXPECT_EQ(outside.vector(zyn_spblas_dcsr1ntlnf__mvout_par), 0);
    EXPECT_EQ(outside.vector(zyn_spblas_dcsr1nslnf__mvout_par), 1);

    // Ones on the diagonal come before the stored entry is taken back; transposed with many columns after it.
    OneRow<double, std::int64_t> ones({1e16}, {0}, 0);
    EXPECT_EQ(ones.vector(zyn_spblas_dcsr0ntluc__mvout_par), 0);
    EXPECT_EQ(ones.whole_vector(zyn_spblas_dcsr0ttluc__mvout_seq), 0);
    EXPECT_EQ(ones.column(zyn_spblas_dcsr0ttluc__mmout_par), 1);

    // (a alpha) x on the diagonal, a (alpha x) in transposed products
    OneRow<double, std::int64_t> scaled({0.1}, {0}, 0);
    scaled.alpha = 0.1, scaled.x[0] = 0.3;
    EXPECT_EQ(scaled.whole_vector(zyn_spblas_dcsr0nd_nc__mvout_seq), 0.0030000000000000005);
    EXPECT_EQ(scaled.whole_vector(zyn_spblas_dcsr0tg__c__mvout_seq), 0.003);
}

TEST(CsrProducts, UpperTrianglesMirrorAfterAllRowsAreAdded)
{
    // Row 1 begins with 1 and gets 2^53 from its own entry, then -2^53 from row 0. The other way round 1 would be left.
    const double val[] = {-0x1p53, 0x1p53}, b[] = {1, 1}, alpha = 1;
    const std::int64_t columns[] = {1, 1}, begin[] = {0, 1}, end[] = {1, 2}, one = 1, m = 2;
    double c[] = {0, 1};
    zyn_spblas_dcsr0nsunc__mmout_par(&one, &one, &m, nullptr, &alpha, val, columns, begin, end, b, &one, c, &one);
    EXPECT_EQ(c[1], 0);
}

TEST(CsrProducts, ColumnsDoNotDependOnEachOther)
{
    // Fractions, so that every rounding counts: all columns at once and one at a time give the same bits.
    const auto check = []<class T>(T, const std::string& name, auto kernel) {
        const Index base = name[4] - '0', n = 23;
        auto a = random_matrix<T, std::int64_t>(m, base);
        Guarded<T> b(m * n), together(m * n), apart(m * n);
        const auto fractions = [](auto& numbers) {
            for (T& x : numbers) x = number<T>({1.0 / random_number(3, 99), -1.0 / random_number(3, 99)});
        };
        fractions(a.val), fractions(b);
        const std::int64_t first = 1, last = n, rows = m, ld = base ? m : n;
        const T alpha = number<T>({0.3, 0.7});
        const auto multiply = [&](const std::int64_t& from, const std::int64_t& to, T* c) {
            kernel(&from, &to, &rows, nullptr, &alpha, a.val.data(), a.indx.data(), a.pntrb.data(), a.pntre.data(),
                   b.data(), &ld, c, &ld);
        };
        multiply(first, last, together.data());
        for (std::int64_t j = 1; j <= n; ++j) multiply(j, j, apart.data());
        EXPECT_EQ(std::memcmp(together.data(), apart.data(), m * n * sizeof(T)), 0) << name;
    };
#define ZYN_KERNEL(p, code) check(zyn_##p(), #p #code, zyn_spblas_##p##code);
    ZYN_CSR_MM_COLUMNS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
}

TEST(CsrProducts, PlainProductsTakeOneArrayOfPositions)
{
    // Four entries at a time, one after the other; what is left over is summed by itself: 1 + (h + h + h).
    const double h = 0x1p-53, val[] = {0, 0, 0, 1, h, h, h}, x[] = {1, 2, 3};
    const std::int32_t one = 1, two = 2, indx[] = {1, 1, 1, 1, 1, 1, 1}, ia[] = {4, 11, 11};
    double y[] = {5, 5, 5};
    zyn_spblas_lp64_dcsr1ng__f__gemvout_par(&one, &two, nullptr, nullptr, val, indx, ia, nullptr, x, y);
    EXPECT_EQ(y[0], 1 + 4 * h);
    EXPECT_EQ(y[1], 0);
    EXPECT_EQ(y[2], 5);

    // (4 1 0; 1 5 2; 0 2 6), its diagonal first in each row, then last
    const std::int64_t n = 3, base = 1, first = 0, last = 1;
    const double upper[] = {4, 1, 5, 2, 6}, lower[] = {4, 1, 5, 2, 6};
    const std::int64_t upper_columns[] = {1, 2, 2, 3, 3}, lower_columns[] = {1, 1, 2, 2, 3};
    const std::int64_t upper_rows[] = {0, 2, 4, 5}, lower_rows[] = {0, 1, 3, 5};
    for (const bool diagonal_last : {false, true}) {
        double sum[] = {1, 1, 1};
        zyn_spblas_dcsrsymmvs(diagonal_last ? &last : &first, &n, diagonal_last ? lower : upper,
                              diagonal_last ? lower_columns : upper_columns, diagonal_last ? lower_rows : upper_rows, x,
                              sum, nullptr, &base);
        EXPECT_EQ(std::vector(sum, sum + 3), (std::vector<double>{7, 18, 23}));
    }
}

}  // namespace
