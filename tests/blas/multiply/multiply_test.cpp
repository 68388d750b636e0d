// Products against the formula, for all kinds of numbers and letters and all ways to block them.
#include "blas/multiply/multiply.h"

#include <gtest/gtest.h>

#include <algorithm>
#include <cfenv>
#include <cmath>
#include <limits>
#include <random>
#include <string>
#include <vector>

#include "blas/multiply/pack.h"
#include "blas/multiply/tile.h"
#include "support/guarded.h"
#include "support/without_memory.h"

namespace zyn {
namespace {

using testing_support::Guarded;

template <class T>
bool same(T a, T b)  // NaN is the same as NaN
{
    // A value differs from itself just when it is NaN, so the second half accepts two NaNs. The
    // parts are compared one by one: (NaN, 1) matches (NaN, 1) but not (1, NaN).
    const auto equal = [](auto x, auto y) { return x == y || (x != x && y != y); };
    return equal(real(a), real(b)) && equal(imag(a), imag(b));
}

/// A matrix op(X) as callers pass it, at an odd address. What lies between its columns is NaN and must not be read.
template <class T>
struct Operand {
    char op;
    // One more than the stored column length, which leaves a gap element under each column. It is
    // declared before data because the size of data is computed from it.
    Index ld;
    Guarded<T> data;

    // Stores X itself, so rows and columns change places unless op is 'N'. With op 'T', 2 rows and
    // 3 columns, X is 3 by 2, ld is 4 and data holds 8 elements.
    template <class Value>
    Operand(char op, Index rows, Index columns, Value value)
        : op(op), ld((op == 'N' ? rows : columns) + 1), data(ld * (op == 'N' ? columns : rows), 1)
    {
        // The NaN goes everywhere first. The loop below then overwrites the first ld - 1 elements
        // of each column, so the gap keeps its NaN, and a product that reads it by mistake carries
        // NaN into its result.
        std::fill(data.begin(), data.end(), number<T>(NAN, NAN));
        for (Index j = 0; j < (op == 'N' ? columns : rows); ++j)
            for (Index i = 0; i < ld - 1; ++i) data[i + j * ld] = value();
    }
    // Gives the element of op(X), not of X, so the formulas in the tests are the same for all
    // letters.
    T operator()(Index i, Index j) const
    {
        return op == 'N' ? data[i + j * ld] : op == 'T' ? data[j + i * ld] : conj(data[j + i * ld]);
    }
};

template <class T>
class Products : public testing::Test {
protected:
    // The fixture is built anew for each test, and the fixed seed gives a test the same numbers on
    // every run.
    std::mt19937 random{1};

    /// Small whole numbers: every order of additions is exact.
    T whole() { return number<T>(int(random() % 7) - 3, int(random() % 7) - 3); }
    // Parts between about -0.3 and 0.77, and -0.4 and 0.67. Their sums get rounded, so a different
    // order of additions can show in the last bits.
    T fraction() { return number<T>(random() / 4e9 - 0.3, random() / 4e9 - 0.4); }
};
using Kinds = testing::Types<float, double, zyn_c, zyn_z>;
TYPED_TEST_SUITE(Products, Kinds);

TYPED_TEST(Products, EqualTheFormula)
{
    using T = TypeParam;
    const auto whole = [&] { return this->whole(); };
    // Runs one product and compares each element of C with alpha * sum + beta * old, where sum is
    // added up naively.
    const auto check = [&](char opa, char opb, Index m, Index n, Index k, T alpha, T beta) {
        SCOPED_TRACE(std::string({opa, opb}) + " " + std::to_string(m) + " " + std::to_string(n) + " " +
                     std::to_string(k));
        const Operand<T> a(opa, m, k, whole), b(opb, k, n, whole);
        Operand<T> c('N', m, n, whole);
        // Taken before C may be filled with NaN below, so beta * old stays a finite zero in the
        // expected value when beta is zero.
        std::vector<T> old(c.data.begin(), c.data.end());
        // With beta zero the old C must not be read: 0 * NaN would be NaN and fail the comparison.
        if (beta == T())
            for (Index j = 0; j < n; ++j) std::fill_n(&c.data[j * c.ld], m, number<T>(NAN, NAN));
        multiply(opa, opb, m, n, k, alpha, a.data.data(), a.ld, b.data.data(), b.ld, beta, c.data.data(), c.ld);
        for (Index j = 0; j < n; ++j) {
            for (Index i = 0; i < m; ++i) {
                T sum{};
                for (Index p = 0; p < k; ++p) sum += a(i, p) * b(p, j);
                ASSERT_TRUE(same(c(i, j), alpha * sum + beta * old[i + j * c.ld])) << i << " " << j;
            }
            // Row m is the gap of C. It must still hold its NaN, or the product has written past
            // the end of a column.
            ASSERT_TRUE(same(c(m, j), number<T>(NAN, NAN))) << "below column " << j;
        }
    };
    const T one = number<T>(1), two = number<T>(2, -1);
    // The three sizes differ in each call, so mixed-up dimensions show. Size 1, for instance, is a
    // product of 1 by 3 with depth 2.
    for (char opa : {'N', 'T', 'C'})
        for (char opb : {'N', 'T', 'C'})
            for (T beta : {T(), one, two})
                for (Index size : {1, 2, 3, 4, 5, 7, 8, 9, 13, 18, 67})
                    check(opa, opb, size, size + 2, size + 1, two, beta);
    // Depths at and next to multiples of 64 and 112, the block depths that the order test below
    // expects. 341 is three blocks of 112 and 5 more, or five of 64 and 21 more. With depth 0 the
    // sum is empty and C must stay as it is, since beta is 1.
    for (Index k : {0, 1, 63, 64, 65, 112, 113, 130, 224, 225, 341}) check('N', 'N', 19, 10, k, -one, one);
    check('N', 'N', 1500, 5, 70, one, two);  // several blocks of rows
    check('T', 'C', 1500, 9, 70, one, two);
    // From here on one side is short: a single row, a single column, then a depth of 2.
    check('N', 'T', 1, 50, 300, two, one);
    check('C', 'N', 50, 1, 300, two, one);
    check('N', 'C', 50, 50, 2, two, one);
}

/// An element takes the depth in blocks, the incomplete last one first: a sum from 0 over each, then C joins.
TYPED_TEST(Products, AddInTheLaidDownOrder)
{
    using T = TypeParam;
    const auto fraction = [&] { return this->fraction(); };
    for (Index k : {20, 64, 130, 250})
        for (T beta : {number<T>(1), number<T>(0.7, 0.2)}) {
            const Index m = 11, n = 9;
            const T alpha = number<T>(0.3, 0.1);
            const Operand<T> a('N', m, k, fraction), b('T', k, n, fraction);
            Operand<T> c('N', m, n, fraction);
            const std::vector<T> old(c.data.begin(), c.data.end());
            multiply('N', 'T', m, n, k, alpha, a.data.data(), a.ld, b.data.data(), b.ld, beta, c.data.data(), c.ld);

            // Complex kinds use 64. Double uses 64 at depth 130 but 112 at 250, and float uses 112
            // throughout.
            const Index block = Complex<T> ? 64 : std::is_same_v<T, double> && k == 130 ? 64 : 112;
            // The part of element (i, j) that one block contributes. Alpha is multiplied into A
            // before the product with B, which rounds differently from scaling the finished sum.
            const auto sum = [&](Index i, Index j, Index from, Index to) {
                T s{};
                for (Index p = from; p < to; ++p) {
                    const T x = alpha * a(i, p), y = b(p, j);
                    if constexpr (Complex<T>) {  // four products, added one by one
                        // Evaluated from left to right, each product joins the running part by
                        // itself. Writing s += x * y would round the difference of the two
                        // products first and could change the last bit.
                        s.re = s.re + x.re * y.re - x.im * y.im;
                        s.im = s.im + x.im * y.re + x.re * y.im;
                    } else {
                        s += x * y;
                    }
                }
                return s;
            };
            for (Index j = 0; j < n; ++j)
                for (Index i = 0; i < m; ++i) {
                    // Start of the last block. For k = 130 and blocks of 64 it is 129 / 64 * 64 =
                    // 128, so steps 128 and 129 come first, then 0 to 63 and 64 to 127. The - 1
                    // makes a full last block count as the last one: k = 64 gives 0, not an empty
                    // block at 64.
                    const Index first = (k - 1) / block * block;
                    const T s = sum(i, j, first, k), was = old[i + j * c.ld];
                    // A beta of 1 adds the old element without multiplying. Its real part is
                    // enough to tell the two betas of this test apart.
                    T expected = s + (real(beta) == 1 ? was : beta * was);
                    // Double complex adds the products of beta and the old element one at a time
                    // to the block's sum, where the line above forms beta * was first.
                    if constexpr (std::is_same_v<T, zyn_z>)
                        if (real(beta) != 1)
                            expected = {s.re + was.re * beta.re - was.im * beta.im,
                                        s.im + was.re * beta.im + was.im * beta.re};
                    for (Index p = 0; p < first; p += block) expected += sum(i, j, p, p + block);
                    // Exact equality is intended: a tolerance would hide a changed order.
                    ASSERT_EQ(c(i, j), expected) << k << ": " << i << " " << j;
                }
        }
}

/// Without enough rows, columns or steps: alpha joins B, or the finished sum.
TYPED_TEST(Products, WithAShortSideAddInTheirOwnOrder)
{
    using T = TypeParam;
    constexpr bool is_double = std::is_same_v<T, double>;
    const auto fraction = [&] { return this->fraction(); };
    const T one = number<T>(1), some = number<T>(0.3, 0.1);
    const struct {
        Index m, n, k;
    } sizes[] = {{1, 1, 1},   {2, 2, 5},   {3, 2, 71},  {71, 2, 7},  {2, 71, 70}, {1, 50, 3}, {71, 30, 2}, {5, 5, 5},
                 {5, 30, 40}, {3, 12, 66}, {70, 6, 70}, {71, 20, 7}, {20, 8, 5},  {5, 1, 0},  {3, 9, 0},   {1, 50, 40}};
    for (const auto [m, n, k] : sizes)
        for (const T alpha : {one, some})
            for (const T beta : {T(), one, some})
                for (char opa : {'N', 'T', 'C'})
                    for (char opb : {'N', 'T', 'C'}) {
                        // Picks the sizes that count as short for this kind. 5 by 30 with depth 40
                        // is short for float, as 5 < 8, but neither for complex, which needs 4
                        // rows, nor for double, which needs 3 of each. Sizes that are not short
                        // follow the block order tested above and are skipped.
                        const bool thin =
                            is_double ? std::min({m, n, k}) < 3 : m < (Complex<T> ? 4 : 8) || std::min(n, k) < 8;
                        if (!thin) continue;
                        SCOPED_TRACE(std::string({opa, opb}) + " " + std::to_string(m) + " " + std::to_string(n) + " " +
                                     std::to_string(k));
                        const Operand<T> a(opa, m, k, fraction), b(opb, k, n, fraction);
                        Operand<T> c('N', m, n, fraction);
                        const std::vector<T> old(c.data.begin(), c.data.end());
                        multiply(opa, opb, m, n, k, alpha, a.data.data(), a.ld, b.data.data(), b.ld, beta,
                                 c.data.data(), c.ld);
                        // Decides where alpha is applied: to each element of B while C itself is
                        // the running sum, or once to a sum that starts from 0.
                        const bool joins_b = opa == 'N' || (Complex<T> && opa == 'T' && opb == 'C');
                        // For these real products with a transposed A and at most two rows or
                        // columns no order is laid down, so the check below allows a small error.
                        const bool any_order =
                            !Complex<T> && opa != 'N' && (is_double || opb == 'N') && std::min(m, n) <= 2;
                        for (Index j = 0; j < n; ++j)
                            for (Index i = 0; i < m; ++i) {
                                T expected = is_one(beta) && joins_b ? old[i + j * c.ld] : beta * old[i + j * c.ld];
                                // In double complex with B as it is, the last row of an odd number
                                // of rows has an order of its own. It matters when A is transposed
                                // without conjugation.
                                const bool last_alone = std::is_same_v<T, zyn_z> && opb == 'N' && m % 2 && i == m - 1;
                                const bool both = Complex<T> ? opa == 'T' && opb == 'T' : !is_double && opb != 'N';
                                // Partial sums for the even and the odd steps. Where the steps do
                                // not take turns, the second stays 0.
                                T sum[2] = {};
                                for (Index p = 0; p < k; ++p) {
                                    if (joins_b) {
                                        expected += a(i, p) * (alpha * b(p, j));
                                    } else {
                                        const bool by_turns = both || (last_alone && opa == 'T');
                                        // With an odd depth the two sums are joined before the
                                        // last product. For k = 5 that is ((p0 + p2) + (p1 + p3))
                                        // + p4.
                                        if (by_turns && p == k - 1 && k % 2) sum[0] += sum[1], sum[1] = T();
                                        sum[by_turns ? p % 2 : 0] += a(i, p) * b(p, j);
                                    }
                                }
                                if (!joins_b) expected += alpha * (sum[0] + sum[1]);
                                if (any_order)
                                    ASSERT_NEAR(real(c(i, j)), real(expected), 1e-5);
                                else
                                    ASSERT_EQ(c(i, j), expected) << i << " " << j;
                            }
                    }
}

/// A row without gaps is worked on like a column.
TYPED_TEST(Products, AreTheSameForARowWithAndWithoutGaps)
{
    using T = TypeParam;
    const auto fraction = [&] { return this->fraction(); };
    const T some = number<T>(0.3, 0.1);
    const Index n = 71;
    for (Index k : {3, 9, 67})
        for (char opa : {'N', 'T', 'C'})
            for (char opb : {'N', 'T', 'C'}) {
                const Operand<T> a(opa, 1, k, fraction), b(opb, k, n, fraction);
                std::vector<T> row(n), with_gaps(2 * n);
                // Both rows get the same numbers. With one row, element j lies at j times the
                // leading dimension, so 1 leaves no gaps and 2 leaves one after each element.
                for (Index j = 0; j < n; ++j) row[j] = with_gaps[2 * j] = fraction();
                multiply(opa, opb, 1, n, k, some, a.data.data(), a.ld, b.data.data(), b.ld, some, row.data(), 1);
                multiply(opa, opb, 1, n, k, some, a.data.data(), a.ld, b.data.data(), b.ld, some, with_gaps.data(), 2);
                for (Index j = 0; j < n; ++j)
                    ASSERT_EQ(row[j], with_gaps[2 * j]) << opa << opb << " " << k << ": " << j;
            }
}

TYPED_TEST(Products, ReadNothingThatAlphaAndBetaDropOut)
{
    using T = TypeParam;
    const T nan = number<T>(NAN, NAN), one = number<T>(1);
    T c[4] = {nan, nan, nan, nan};
    // A and B are null although the depth is 9, so reading either would crash. The letters are
    // lower case, which has to work too.
    const auto product = [&](Index m, Index n, T alpha, T beta) {
        multiply<T>('n', 't', m, n, 9, alpha, nullptr, 9, nullptr, 9, beta, c, 2);
    };
    const auto all_are = [&](T x) { return std::all_of(c, c + 4, [=](T y) { return same(x, y); }); };
    // An empty C, also one with a negative size, is left alone before beta = 0 could clear it or a
    // NaN alpha could matter.
    product(0, 2, nan, T());
    product(2, -1, nan, T());
    product(2, 2, T(), one);
    EXPECT_TRUE(all_are(nan));
    // Negative zero counts as zero for alpha, and beta = 0 must store zeros, since multiplying
    // would keep the NaN.
    product(2, 2, -T(), T());
    EXPECT_TRUE(all_are(T()));
    std::fill_n(c, 4, number<T>(2, 1));
    product(2, 2, T(), number<T>(3));
    EXPECT_TRUE(all_are(number<T>(6, 3)));
    // A NaN in beta is not dropped, even though alpha is 0.
    product(2, 2, T(), nan);
    EXPECT_TRUE(all_are(nan));
}

// Fills 200 KB of stack and returns, so the next call finds signaling NaNs in whatever it leaves
// uninitialized there. It must not be inlined, or the array would lie in the caller's frame, and
// volatile keeps the writes from being removed.
template <class R>
[[gnu::noinline]] void leave_signaling_numbers_on_the_stack()
{
    volatile R numbers[(200 << 10) / sizeof(R)];
    for (volatile R& x : numbers) x = std::numeric_limits<R>::signaling_NaN();
}

TYPED_TEST(Products, RaiseNoExceptionInLanesWithoutARow)
{
    using T = TypeParam;
    const T one = number<T>(1);
    const std::vector<T> a(7, one);
    std::vector<T> c(7, one);
    for (const bool row : {false, true}) {
        leave_signaling_numbers_on_the_stack<Real<T>>();
        // Cleared after the stack is filled and right before the product, so that a flag found
        // afterwards comes from the product.
        std::feclearexcept(FE_ALL_EXCEPT);
        multiply('T', 'N', row ? 1 : 7, row ? 7 : 1, 1, one, a.data(), 1, a.data(), 1, one, c.data(), row ? 1 : 7);
        // Arithmetic on a signaling NaN raises FE_INVALID, while the ones multiplied here cannot.
        // A flag therefore means that lanes beyond the data took part.
        EXPECT_FALSE(std::fetestexcept(FE_INVALID)) << row;
    }
}

TYPED_TEST(Products, AreTheSameWithoutAWorkBuffer)
{
    using T = TypeParam;
    const auto fraction = [&] { return this->fraction(); };
    const Index n = 130;
    const Operand<T> a('N', n, n, fraction), b('N', n, n, fraction);
    std::vector<T> with(n * n), without(n * n);
    const auto product = [&](std::vector<T>& c) {
        multiply('N', 'N', n, n, n, number<T>(1), a.data.data(), a.ld, b.data.data(), b.ld, T(), c.data(), n);
    };
    product(with);
    // In force until the end of the test, so the operands and both results are allocated before
    // it.
    const testing_support::WithoutMemory refused;
    product(without);
    EXPECT_EQ(with, without);
}

// Tells the tile where B lies: step elements from one depth to the next, and one element from a
// column to its neighbour, as in b[j + p * ldb].
struct Transposed {
    Index step;
    static constexpr Index column = 1;
};

/// A packed panel of B is a transposed B in place with four columns; any other number of columns works as well.
TYPED_TEST(Products, TileReadsATransposedBInPlace)
{
    using T = TypeParam;
    using R = Real<T>;
    constexpr int height = tile_rows<T>, parts = Parts<T>::count;
    const Index depth = 13, ldb = 9;
    std::vector<T> a(height * depth), b(ldb * depth);
    std::generate(a.begin(), a.end(), [&] { return this->whole(); });
    std::generate(b.begin(), b.end(), [&] { return this->whole(); });
    std::vector<R> packed_a(height * depth * parts);
    // The tile takes B in double for float kinds as well, with the parts of a complex element next
    // to each other.
    std::vector<double> wide_b(ldb * depth * parts);
    // Packed with alpha = 1, so the tile sees the plain elements of A and the expected sum needs
    // no factor.
    pack_groups<'N'>(height, depth, a.data(), height, number<T>(1), packed_a.data(), depth);
    for (Index i = 0; i < ldb * depth; ++i) put(wide_b.data() + i * parts, b[i]);
    T c[3 * height] = {};
    multiply_tile<T, height, 3>(height, packed_a.data(), wide_b.data(), Transposed{ldb}, depth, Old::kept, T(), c,
                                height);
    for (Index j = 0; j < 3; ++j)
        for (Index i = 0; i < height; ++i) {
            T sum{};
            for (Index p = 0; p < depth; ++p) sum += a[i + p * height] * b[j + p * ldb];
            EXPECT_EQ(c[i + j * height], sum);
        }
}

}  // namespace
}  // namespace zyn
