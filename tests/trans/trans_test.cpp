/*
 * Checks copying, strided copying, transposing in place and adding of matrices for four kinds of
 * numbers. Matrix lays out numbered elements in either order, and expected works out one element
 * of the result straight from the definition. The tests run through shapes, orders, operations and
 * gaps and compare element by element; most elements are small whole numbers, so that == is exact.
 * Places between the rows are compared too in the copying and in-place tests, and Guarded watches
 * over the ends of its arrays.
 */
#include "zyn/trans.h"

#include <cmath>
#include <limits>
#include <vector>

#include "base/scalar.h"
#include "support/guarded.h"

namespace {

using testing_support::Guarded;
using zyn::Complex;

// One set of the routines for each kind of number.
template <class T>
struct Routines;
// Lets a test that knows just its type T reach the routines by Routines<T>, although their names
// differ by a letter.
#define ROUTINES(p)                                                        \
    template <>                                                            \
    struct Routines<zyn_##p> {                                             \
        static constexpr auto in_place = zyn_trans_zyn_##p##imatcopy;      \
        static constexpr auto copy = zyn_trans_zyn_##p##omatcopy;          \
        static constexpr auto copy_strided = zyn_trans_zyn_##p##omatcopy2; \
        static constexpr auto add = zyn_trans_zyn_##p##omatadd;            \
    };
ROUTINES(s)
ROUTINES(d)
ROUTINES(c)
ROUTINES(z)

template <class T>
T number(int64_t i)
{
    // Real parts run from 1 to 97 and imaginary ones from -6 to 6, so a pair comes again after 97
    // * 13 = 1261 numbers. As a factor, number<T>(3) is 4, or 4 - 3i.
    if constexpr (Complex<T>)
        return {zyn::Real<T>(i % 97 + 1), zyn::Real<T>(i % 13 - 6)};
    else
        return T(i % 97 + 1);
}

/// A matrix in either order, with gaps, in guarded memory.
template <class T>
struct Matrix {
    // 'R' keeps the elements of a row together, 'C' those of a column. As an operation the same
    // letters mean something else: 'R' conjugates, 'C' conjugates and transposes.
    char order;
    int64_t rows, columns, ld, stride;
    Guarded<T> memory;

    Matrix(char order, int64_t rows, int64_t columns, int64_t gap, int64_t stride = 1, int64_t at_least = 0)
        : order(order),
          rows(rows),
          columns(columns),
          ld(stride * (order == 'R' ? columns : rows) + gap),
          stride(stride),
          memory(std::max(at_least, ld * (order == 'R' ? rows : columns)))
    {
        // Gaps are filled as well, so that writing into them shows. Adding rows makes matrices of
        // different heights differ.
        for (int64_t i = 0; i < memory.size(); ++i) memory[i] = number<T>(7 * i + rows);
    }
    // For 3 x 2 elements with stride 3 and gap 2, element (2, 1) lies at 2 * 8 + 3 = 19 in order
    // 'R', where ld is 8, and at 11 + 2 * 3 = 17 in order 'C', where ld is 11.
    int64_t place(int64_t i, int64_t j) const { return order == 'R' ? i * ld + j * stride : j * ld + i * stride; }
    T operator()(int64_t i, int64_t j) const { return memory[place(i, j)]; }
    // Tells elements from gaps for a stride of 1, the one expect_in_place uses. An empty matrix
    // without a gap can have ld = 0, which mustn't divide.
    bool holds(int64_t place) const { return ld > 0 && place % ld < (order == 'R' ? columns : rows); }
};

// In ASCII a small letter stands 32 after its capital. The strided copies are called with small
// letters, so both spellings get tested.
char lower_case(char letter) { return static_cast<char>(letter + 32); }
bool transposes(char op) { return op == 'T' || op == 'C'; }

// Element (i, j) of alpha op(a). The indices are those of the result, so a transposing op looks up
// (j, i) in a.
template <class T>
T expected(char op, T alpha, const Matrix<T>& a, int64_t i, int64_t j)
{
    const T x = transposes(op) ? a(j, i) : a(i, j);
    return alpha * (op == 'R' || op == 'C' ? zyn::conj(x) : x);
}

// Has no state; it carries the type into the tests as TypeParam.
template <class T>
class Transposition : public testing::Test {
};
using Kinds = testing::Types<float, double, zyn_c, zyn_z>;
TYPED_TEST_SUITE(Transposition, Kinds);

// From a single element to sizes that are no multiples of each other, with two squares' worth of
// variety in between, and a matrix without rows.
constexpr int64_t shapes[][2] = {{1, 1}, {3, 2}, {5, 5}, {17, 40}, {64, 33}, {12, 18}, {60, 24}, {0, 4}};

TYPED_TEST(Transposition, CopiesWithEveryOperationOrderAndStride)
{
    using T = TypeParam;
    const T alpha = number<T>(3);
    for (const auto& [rows, columns] : shapes)
        for (const char order : {'R', 'C'})
            for (const char op : {'N', 'T', 'R', 'C'})
                for (const int64_t stride : {1, 3}) {
                    const Matrix<T> a(order, rows, columns, 2, stride);
                    const int64_t m = transposes(op) ? columns : rows, n = transposes(op) ? rows : columns;
                    Matrix<T> b(order, m, n, 1, stride);
                    if (stride == 1)
                        Routines<T>::copy(order, op, rows, columns, alpha, a.memory.data(), a.ld, b.memory.data(),
                                          b.ld);
                    else
                        Routines<T>::copy_strided(lower_case(order), lower_case(op), rows, columns, alpha,
                                                  a.memory.data(), a.ld, stride, b.memory.data(), b.ld, stride);
                    // Built like b, so it starts with the same numbers. Just the m x n results are
                    // then replaced, and comparing all the memory proves that b kept its gaps and
                    // the elements between strides.
                    Matrix<T> right(order, m, n, 1, stride);
                    for (int64_t i = 0; i < m; ++i)
                        for (int64_t j = 0; j < n; ++j) right.memory[b.place(i, j)] = expected(op, alpha, a, i, j);
                    ASSERT_TRUE(std::equal(b.memory.begin(), b.memory.end(), right.memory.begin()))
                        << rows << " x " << columns << order << op << stride;
                }
}

/// Results this large go past the caches where their rows lie alike between cache lines.
TYPED_TEST(Transposition, CopiesLargeMatricesFromAnyPlaceInALine)
{
    using T = TypeParam;
    // Enough columns for a result of over 16 MiB: for doubles 16777216 / 16920 + 3 = 994.
    const int64_t rows = 2115, columns = (int64_t(16) << 20) / (rows * sizeof(T)) + 3;
    const T alpha = number<T>(3);
    const Matrix<T> a('R', rows, columns, 2);
    // 2128 elements fill whole 64-byte lines for all four types, so every row starts alike within
    // a line. With 2121 the start moves from row to row, and the offset shifts the first one.
    for (const int64_t ldb : {2128, 2121})
        for (const int64_t offset : {0, 3}) {
            // Starts as zeros, which the places from rows to ldb must still be afterwards.
            std::vector<T> b(offset + columns * ldb);
            Routines<T>::copy('R', 'T', rows, columns, alpha, a.memory.data(), a.ld, b.data() + offset, ldb);
            for (int64_t i = 0; i < columns; ++i)
                for (int64_t j = 0; j < ldb; ++j)
                    if (const T x = b[offset + i * ldb + j]; x != (j < rows ? alpha * a(j, i) : T()))
                        FAIL() << i << ", " << j << " with " << ldb << " from " << offset;
        }
}

/// With gaps between the rows before and after. What stands in neither matrix stays.
template <class T>
void expect_in_place(char order, char op, int64_t rows, int64_t columns, int64_t gap_before, int64_t gap_after)
{
    // Runs the routine on a copy of a and looks for each result where b would hold it. The numbers
    // in b itself aren't used, just its layout.
    const T alpha = number<T>(5);
    const int64_t m = transposes(op) ? columns : rows, n = transposes(op) ? rows : columns;
    const Matrix<T> a(order, rows, columns, gap_before), b(order, m, n, gap_after);
    // The memory ends with the last element of either matrix, in the middle of a row.
    Guarded<T> ab(std::max(a.memory.size() - gap_before, b.memory.size() - gap_after));
    // The gaps of a are copied along with its elements, as far as they fit. Anything beyond stays
    // T().
    const int64_t filled = std::min(ab.size(), a.memory.size());
    std::copy_n(a.memory.data(), filled, ab.data());
    Routines<T>::in_place(order, op, rows, columns, alpha, ab.data(), a.ld, b.ld);
    for (int64_t i = 0; i < m; ++i)
        for (int64_t j = 0; j < n; ++j)
            if (ab[b.place(i, j)] != expected(op, alpha, a, i, j))
                FAIL() << rows << " x " << columns << order << op << a.ld << "->" << b.ld << ": " << i << ", " << j;
    for (int64_t place = 0; place < filled; ++place)
        if (!a.holds(place) && !b.holds(place) && ab[place] != a.memory[place])
            FAIL() << rows << " x " << columns << order << op << a.ld << "->" << b.ld << ": outside, at " << place;
}

TYPED_TEST(Transposition, WorksInPlaceWithAnyLeadingDimensions)
{
    // The distance between rows may shrink, grow or stay, so results can land on elements that
    // haven't been moved yet.
    for (const auto& [rows, columns] : shapes)
        for (const char order : {'R', 'C'})
            for (const char op : {'N', 'T', 'R', 'C'})
                for (const int64_t gap_before : {0, 1, 30})
                    for (const int64_t gap_after : {0, 1, 30})
                        expect_in_place<TypeParam>(order, op, rows, columns, gap_before, gap_after);
}

TYPED_TEST(Transposition, WorksInPlaceByPanels)
{
    // One pass goes from no gap to 3, the other from 3 to none, for a wide and a tall matrix.
    for (const int gap : {0, 3}) {
        expect_in_place<TypeParam>('R', 'C', 700, 3011, gap, 3 - gap);
        expect_in_place<TypeParam>('R', 'C', 3011, 700, gap, 3 - gap);
    }
}

TYPED_TEST(Transposition, AddsEveryPairOfOperations)
{
    using T = TypeParam;
    const T alpha = number<T>(2), beta = number<T>(4);
    for (const auto& [rows, columns] : shapes)
        for (const char order : {'R', 'C'})
            for (const char op_a : {'N', 'T', 'R', 'C'})
                for (const char op_b : {'N', 'T', 'R', 'C'}) {
                    const auto operand = [order](char op, int64_t m, int64_t n, int64_t gap) {
                        // An operand that gets transposed must be stored as n x m to yield m x n.
                        // The gaps 1, 2 and 3 give the three matrices different leading
                        // dimensions.
                        return transposes(op) ? Matrix<T>(order, n, m, gap) : Matrix<T>(order, m, n, gap);
                    };
                    const Matrix<T> a = operand(op_a, rows, columns, 1), b = operand(op_b, rows, columns, 2);
                    Matrix<T> c(order, rows, columns, 3);
                    Routines<T>::add(order, op_a, op_b, rows, columns, alpha, a.memory.data(), a.ld, beta,
                                     b.memory.data(), b.ld, c.memory.data(), c.ld);
                    for (int64_t i = 0; i < rows; ++i)
                        for (int64_t j = 0; j < columns; ++j)
                            ASSERT_EQ(c(i, j), expected(op_a, alpha, a, i, j) + expected(op_b, beta, b, i, j))
                                << rows << " x " << columns << order << op_a << op_b;
                }
}

TEST(TranspositionLetters, ChangeNothingWhenUnknown)
{
    // An unknown order or operation must leave a and b as they were, so a[1] is still 2 and b[1]
    // still 0. The factor of 2 would show in a.
    double a[] = {1, 2, 3, 4, 5, 6}, b[6] = {};
    zyn_trans_zyn_dimatcopy('X', 'T', 2, 3, 2, a, 3, 2);
    zyn_trans_zyn_dimatcopy('R', 'X', 2, 3, 2, a, 3, 2);
    EXPECT_EQ(a[1], 2);
    zyn_trans_zyn_domatcopy('X', 'T', 2, 3, 2, a, 3, b, 2);
    zyn_trans_zyn_domatadd('R', 'N', 'X', 2, 3, 2, a, 3, 1, a, 3, b, 3);
    EXPECT_EQ(b[1], 0);
    zyn_trans_zyn_dimatcopy('X', 'T', 2, 2, 1, a, 2, 2);  // a square without gaps is the same in either order
    EXPECT_EQ(a[1], 3);
}

TEST(TranspositionFactors, ZeroIsNoException)
{
    // 0 times infinity is NaN. Filling b with zeros because the factor is 0 would skip that
    // product.
    const double infinite = std::numeric_limits<double>::infinity();
    double b;
    zyn_trans_zyn_domatcopy('R', 'N', 1, 1, 0, &infinite, 1, &b, 1);
    EXPECT_TRUE(std::isnan(b));
}

TEST(TranspositionFactors, ConjugatedZerosArePositive)
{
    // Negating the imaginary 0 of -1 + 0i gives -0, and 1 * -0 + 0 * -1 is -0 again. The result
    // must be +0 at every place, and only signbit sees the difference.
    const int64_t n = 20;  // some of the elements go in squares, others alone
    std::vector<zyn_c> a(n * n, {-1, 0}), b(n * n);
    zyn_trans_zyn_comatcopy('R', 'C', n, n, {1, 0}, a.data(), n, b.data(), n);
    for (const zyn_c x : b) ASSERT_FALSE(std::signbit(x.im));
}

}  // namespace
