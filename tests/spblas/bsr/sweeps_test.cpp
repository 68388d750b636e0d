/*
 * Right-hand sides are made by multiplying stored block matrices with whole-number solutions, and
 * the triangular and diagonal solve kernels must then turn them back into exactly these numbers.
 * The templates run this round trip over block sizes, column counts and both index bases, and
 * ZYN_CHECK supplies the kernels for each number type and integer width. Since the random matrices
 * hold NaNs wherever nothing may be used, a value wrongly read would spoil the comparison. The
 * tests after that use small matrices written out by hand for zero divisors, empty dimensions, the
 * limits of floating point and the order of rounding.
 */
#include <limits>

#include "spblas/bsr/stored_matrix.h"
#include "zyn/spblas_bsr.h"

using namespace testing_support;

namespace {

/// Solves for right-hand sides made from whole numbers and expects these numbers. By columns, the same arrays hold the
/// transposed matrix.
template <class T, class Int, class Kernel>
void check_sweep(char base, bool by_columns, Kernel kernel)
{
    const Int mb = 5;
    for (const Int size : block_sizes)
        for (const Int n : {1, 2, 13, 23})
            for (const Int lower : {-1, 0})
                for (const Int nonunit : {2, 0}) {
                    // Arrays by columns describe the transpose, so the triangle changes sides: a
                    // lower matrix by columns is built as upper rows with the letter 't', while
                    // the kernel is still told lower.
                    const bool lower_rows = (lower != 0) != by_columns;
                    const std::string code = std::string("dbsr") + base + (by_columns ? 't' : 'n') + 't' +
                                             (lower_rows ? 'l' : 'u') + (nonunit ? 'n' : 'u');
                    const BsrMatrix<T, Int> a(Letters(code), size, mb, mb, true);
                    DenseColumns<T, Int> x(mb * size, n, base == '0');
                    // The copy includes the spare element that ends each row or column when n > 1,
                    // so the comparison also fails if a kernel writes there. Zeroing below touches
                    // only the places that belong to the matrix.
                    const auto solution = x.copy();
                    for (Index q = 0; q < n; ++q) {
                        for (Index i = 0; i < mb * size; ++i) x.elements[x.place(i, q)] = T();
                        a.multiply_blocks(
                            0, mb - 1, number<T>({1, 0}), [&](Index i) { return solution[x.place(i, q)]; },
                            [&](Index i) -> T& { return x.elements[x.place(i, q)]; });
                    }
                    kernel(&lower, &nonunit, &mb, &n, &size, a.val.data(), a.indx.data(), a.pntrb.data(),
                           a.pntre.data(), x.elements.data(), x.distance());
                    ASSERT_TRUE(equal(x.elements, solution)) << code << ", size " << size << ", " << n << " columns";
                }
}

/// The same with the diagonal alone; by_rows has one argument more.
template <class T, class Int, class ByRows, class OneVector>
void check_division(ByRows by_rows, OneVector one_vector)
{
    const Int mb = 4;
    for (const Int size : block_sizes)
        for (const Int n : {0, 1, 3, 13})
            for (const char* code : {"dbsr0nd_n", "dbsr1nd_n"}) {
                const bool zero_based = code[4] == '0';
                const BsrMatrix<T, Int> a(Letters(code), size, mb, mb, true);
                // Even for n = 0 one column is allocated, so that there is something that must
                // stay unchanged. Counted from 1, the kernel gets one vector whatever n is, and n
                // = 0 again has to leave it alone.
                DenseColumns<T, Int> x(mb * size, zero_based ? std::max<Int>(n, 1) : 1, true);
                const auto solution = x.copy();
                for (Index q = 0; q < x.n && n > 0; ++q) {
                    for (Index i = 0; i < mb * size; ++i) x.elements[x.place(i, q)] = T();
                    a.multiply_blocks(
                        0, mb - 1, number<T>({1, 0}), [&](Index i) { return solution[x.place(i, q)]; },
                        [&](Index i) -> T& { return x.elements[x.place(i, q)]; });
                }
                if (zero_based)
                    by_rows(&mb, &n, &size, a.val.data(), a.indx.data(), a.pntrb.data(), a.pntre.data(),
                            x.elements.data(), x.distance());
                else
                    one_vector(&mb, &n, &size, a.val.data(), a.indx.data(), a.pntrb.data(), a.pntre.data(),
                               x.elements.data());
                ASSERT_TRUE(equal(x.elements, solution)) << code << ", size " << size << ", " << n << " columns";
            }
}

TEST(BsrSweeps, FindTheWholeNumbersThatMadeTheRightHandSides)
{
#define ZYN_CHECK(p, Int, width)                                                     \
    check_sweep<zyn_##p, Int>('1', false, zyn_spblas_##width##p##bsr_gauss);         \
    check_sweep<zyn_##p, Int>('0', false, zyn_spblas_##width##p##bsr_cspblas_gauss); \
    check_sweep<zyn_##p, Int>('1', true, zyn_spblas_##width##p##bsc_gauss);          \
    check_sweep<zyn_##p, Int>('0', true, zyn_spblas_##width##p##bsc_cspblas_gauss);  \
    check_division<zyn_##p, Int>(zyn_spblas_##width##p##bsr_cspblas_invdiag, zyn_spblas_##width##p##bsr_invdiag);
    ZYN_ALL_TYPES(ZYN_CHECK)
#undef ZYN_CHECK
}

using Int = std::int64_t;
const Int one = 1, none = 0;

/// Two block rows of which the second has no diagonal block.
TEST(BsrSweeps, CountMissingDiagonalBlocksAsZeros)
{
    // Blocks of size 1 make the matrix a single 2 in the corner. The right-hand side {4, 3} gives
    // 4 / 2 = 2 and 3 / 0 = infinity. Starts are 0 for both bases because positions count from the
    // first row's start.
    const Int two = 2, starts[] = {0, 1, 1};
    for (const int base : {0, 1}) {
        const Int indx = base;
        const double val = 2;
        double x[4][2] = {{4, 3}, {4, 3}, {4, 3}, {4, 3}};
        (base ? zyn_spblas_dbsr_gauss : zyn_spblas_dbsr_cspblas_gauss)(&one, &one, &two, &one, &one, &val, &indx,
                                                                       starts, starts + 1, x[0], nullptr);
        (base ? zyn_spblas_dbsc_gauss : zyn_spblas_dbsc_cspblas_gauss)(&none, &one, &two, &one, &one, &val, &indx,
                                                                       starts, starts + 1, x[1], nullptr);
        if (base)
            zyn_spblas_dbsr_invdiag(&two, &one, &one, &val, &indx, starts, starts + 1, x[2]);
        else
            zyn_spblas_dbsr_cspblas_invdiag(&two, &one, &one, &val, &indx, starts, starts + 1, x[2], nullptr);
        // Forward by columns, an empty block column is passed over.
        (base ? zyn_spblas_dbsc_gauss : zyn_spblas_dbsc_cspblas_gauss)(&one, &one, &two, &one, &one, &val, &indx,
                                                                       starts, starts + 1, x[3], nullptr);
        for (const auto& [first, second] : x) {
            EXPECT_EQ(first, 2);
            // Only the forward sweep by columns keeps the 3, as it never divides in a column
            // without blocks.
            EXPECT_EQ(second, &second == &x[3][1] ? 3 : std::numeric_limits<double>::infinity());
        }
    }
}

TEST(BsrSweeps, EmptyMatricesReadNoArray)
{
    double x = 1;
    // One dimension after another is 0. The null arrays make any read fail, and x must keep its 1.
    for (const auto& [mb, n, lb] : {std::array{&none, &one, &one}, {&one, &none, &one}, {&one, &one, &none}}) {
        for (const auto kernel : {zyn_spblas_dbsr_gauss, zyn_spblas_dbsr_cspblas_gauss, zyn_spblas_dbsc_gauss,
                                  zyn_spblas_dbsc_cspblas_gauss})
            kernel(&one, &one, mb, n, lb, nullptr, nullptr, nullptr, nullptr, &x, nullptr);
        zyn_spblas_dbsr_invdiag(mb, n, lb, nullptr, nullptr, nullptr, nullptr, &x);
        zyn_spblas_dbsr_cspblas_invdiag(mb, n, lb, nullptr, nullptr, nullptr, nullptr, &x, nullptr);
    }
    EXPECT_EQ(x, 1);
}

TEST(BsrSweeps, DivideAtTheEndsOfTheRange)
{
    // Long rows of single precision are multiplied by 1/d, but not where it would be subnormal or infinite.
    const Int starts[] = {0, 1}, n = 16;
    // The reciprocal of 2^126 is 2^-126, the smallest normal float; that of 2^127 is subnormal and
    // that of 2^-140 overflows. For 3 the reciprocal is rounded, hence the comparison within a few
    // units in the last place.
    for (const float d : {0x1p126f, 0x1p127f, 0x1p-140f, 3.0f, 0.0f}) {
        float x[16];
        std::fill_n(x, 16, d == 0 ? 1 : d);
        zyn_spblas_sbsr_cspblas_invdiag(&one, &n, &one, &d, &none, starts, starts + 1, x, &n);
        for (const float quotient : x)
            if (d == 0)
                EXPECT_FALSE(std::isfinite(quotient));
            else
                EXPECT_FLOAT_EQ(quotient, 1) << d;
    }
    // The squares of these don't fit.
    for (const double d : {0x1p600, 0x1p-600}) {
        // d / (d i) = -i, but dividing by way of the squared modulus would meet 2^1200, which
        // overflows, or 2^-1200, which becomes 0.
        const zyn_z val = {0, d};
        zyn_z x = {d, 0};
        zyn_spblas_zbsr_invdiag(&one, &one, &one, &val, &one, starts, starts + 1, &x);
        EXPECT_TRUE(x == (zyn_z{0, -1})) << d;
    }
}

/// By rows one vector takes the sum of the products, 1 - (2^54 - 2^54); several columns one product after the other.
TEST(BsrSweeps, KeepTheOrderOfTheirSubtractions)
{
    // Only the last row has entries, and the unit diagonal needs no blocks. With several columns,
    // 1 - 2^54 rounds to -2^54, and adding 2^54 leaves 0; columns[4] is row 2 of the first column.
    const Int mb = 3, indx[] = {0, 1}, starts[] = {0, 0, 0, 2}, two = 2;
    const double val[] = {0x1p54, -0x1p54};
    double vector[] = {1, 1, 1}, columns[] = {1, 1, 1, 1, 1, 1};
    zyn_spblas_dbsr_cspblas_gauss(&one, &none, &mb, &one, &one, val, indx, starts, starts + 1, vector, nullptr);
    zyn_spblas_dbsr_cspblas_gauss(&one, &none, &mb, &two, &one, val, indx, starts, starts + 1, columns, &two);
    EXPECT_EQ(vector[2], 1);
    EXPECT_EQ(columns[4], 0);
}

}  // namespace
