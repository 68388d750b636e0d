// Triangular solves and multiplies: every option against the formula, and the orders of their sums.
#include <cctype>
#include <cmath>
#include <cstring>
#include <functional>

#include "blas/level3/matrix.h"
#include "support/without_memory.h"
#include "zyn/blas_level3.h"

namespace zyn {
namespace {

// The arguments in order: side, uplo, op, diag, m, n, alpha, A and its leading dimension, B and
// its leading dimension.
template <class T>
using Routine = void (*)(const char*, const char*, const char*, const char*, const Index*, const Index*, const T*,
                         const T*, const Index*, T*, const Index*);

// These overloads pick the routine by the type of their argument and ignore its value, so a typed
// test writes solve(T()) or multiply(T()).
constexpr Routine<float> solve(float) { return zyn_blas_xstrsm; }
constexpr Routine<double> solve(double) { return zyn_blas_xdtrsm; }
constexpr Routine<zyn_c> solve(zyn_c) { return zyn_blas_xctrsm; }
constexpr Routine<zyn_z> solve(zyn_z) { return zyn_blas_xztrsm; }
constexpr Routine<float> multiply(float) { return zyn_blas_xstrmm; }
constexpr Routine<double> multiply(double) { return zyn_blas_xdtrmm; }
constexpr Routine<zyn_c> multiply(zyn_c) { return zyn_blas_xctrmm; }
constexpr Routine<zyn_z> multiply(zyn_z) { return zyn_blas_xztrmm; }

/// A triangle whose other half, and whose diagonal of ones, hold NaN.
template <class T, class Value>
Matrix<T> triangle(Index order, char uplo, char diag, Value value)
{
    return Matrix<T>(order, order, [&](Index i, Index j) {
        // With diag 'U' the diagonal counts as not stored and becomes NaN, so a routine that reads
        // it instead of taking 1 spoils its result.
        const bool stored = i == j ? diag == 'N' : (i < j) == (uplo == 'U');
        return stored ? value(i, j) : none<T>();
    });
}

template <class T>
class Triangular : public testing::Test {
};
using Kinds = testing::Types<float, double, zyn_c, zyn_z>;
TYPED_TEST_SUITE(Triangular, Kinds);

TYPED_TEST(Triangular, EveryOptionFollowsTheFormula)
{
    using T = TypeParam;
    std::mt19937 random(1);
    // Each of these has an exact binary reciprocal, for example 1 / (1 + i) = 0.5 - 0.5i. Together
    // with small whole numbers elsewhere this keeps the solve below free of rounding, so its
    // result can be compared with ==.
    const T diagonals[] = {number<T>(1), number<T>(-2), number<T>(0.5), Complex<T> ? number<T>(1, 1) : number<T>(4)};
    // order is the size of the triangle and others the number of systems: columns of B for side
    // 'L', rows for 'R'.
    const struct {
        Index order, others;
    } sizes[] = {{1, 1}, {2, 3}, {3, 5}, {5, 4}, {7, 9}, {17, 18}, {33, 6}, {66, 33}, {130, 7}, {300, 20}, {9, 1030}};
    for (const char* options :
         {"LUNN", "LUNU", "LLNN", "LLNU", "LUTN", "LUTU", "LLTN", "LLTU", "LUCN", "LUCU", "LLCN", "LLCU",
          "RUNN", "RUNU", "RLNN", "RLNU", "RUTN", "RUTU", "RLTN", "RLTU", "RUCN", "RUCU", "RLCN", "RLCU"})
        for (const auto [order, others] : sizes) {
            SCOPED_TRACE(options + (" " + std::to_string(order)) + " " + std::to_string(others));
            const char side = options[0], uplo = options[1], op = options[2], diag = options[3];
            // Tells whether op(A) is upper triangular, not A: a lower triangle that is transposed
            // counts as upper.
            const bool left = side == 'L', upper = (uplo == 'U') == (op == 'N');
            const Index m = left ? order : others, n = left ? others : order;
            auto a = triangle<T>(order, uplo, diag,
                                 [&](Index i, Index j) { return i == j ? diagonals[random() % 4] : whole<T>(random); });
            const Matrix<T> x(m, n, [&](Index, Index) { return whole<T>(random); });
            // op(A) in full, with the ones of a unit diagonal and the zeros of the empty half
            // filled in, so that the NaN in A is not touched. It hides the function of the same
            // name, hence zyn::element.
            const auto element = [&](Index i, Index j) {
                if (i == j && diag == 'U') return number<T>(1);
                return i != j && (i < j) != upper ? T() : zyn::element(a, op, i, j);
            };
            const auto old = [&](Index i, Index j) { return x(i, j); };
            // The formula is worked out before the calls. The two products have different closure
            // types, and std::function gives the conditional one common type.
            const Matrix<T> formula(m, n,
                                    left ? std::function<T(Index, Index)>(product(m, element, old))
                                         : std::function<T(Index, Index)>(product(n, old, element)));

            const T two = number<T>(2);
            Matrix<T> b(m, n, old);
            multiply(T())(&side, &uplo, &op, &diag, &m, &n, &two, a, &a.ld, b, &b.ld);
            expect_equal(b, [&](Index i, Index j) { return two * formula(i, j); });
            // Solving takes it back.
            const T half = number<T>(0.5);
            // B now holds 2 * op(A) * X, or 2 * X * op(A) from the right. Solving with alpha = 0.5
            // therefore has to return X itself.
            solve(T())(&side, &uplo, &op, &diag, &m, &n, &half, a, &a.ld, b, &b.ld);
            expect_equal(b, old);
            // An ASSERT in expect_equal leaves just that function, so without this line the
            // remaining options and sizes would still run after a failure.
            if (testing::Test::HasFatalFailure()) return;
        }
}

/// Copies of larger triangles take a work buffer.
TYPED_TEST(Triangular, MultipliesAlikeWithoutMemory)
{
    using T = TypeParam;
    const Index order = 100, systems = 7;
    const T one = number<T>(1);
    // These values round, unlike the whole numbers above, so another order of additions could show
    // in the last bits.
    const auto fraction = [](Index i, Index j) { return number<T>(1.0 / (1 + i + 2 * j), 0.1); };
    for (const char* uplo : {"U", "L"}) {
        auto a = triangle<T>(order, *uplo, 'N', fraction);
        Matrix<T> with(order, systems, fraction), without(order, systems, fraction);
        multiply(T())("L", uplo, "N", "N", &order, &systems, &one, a, &a.ld, with, &with.ld);
        // Declared after the first call, so that with is computed under ordinary conditions and
        // without under refusal.
        const testing_support::WithoutMemory refused;
        multiply(T())("L", uplo, "N", "N", &order, &systems, &one, a, &a.ld, without, &without.ld);
        // The comparison is exact: both ways have to add in the same order, not merely come close.
        expect_equal(without, [&](Index i, Index j) { return with(i, j); });
    }
}

TYPED_TEST(Triangular, ZeroClearsAndNothingIsNothing)
{
    using T = TypeParam;
    // alpha is a negative zero. The result still has to be +0, so it is to be stored as such and
    // not computed as alpha times an element.
    const T zero = number<T>(-0.0), two = number<T>(2);
    // This none hides the function template, hence zyn::none below.
    const Index three = 3, none = 0;
    for (const auto routine : {solve(T()), multiply(T())})
        for (const char* side : {"left", "r"}) {
            // B starts as NaN. It has to stay so when one of the sizes is 0, and to become 0 when
            // alpha is 0, which a multiplication would not achieve.
            Matrix<T> b(3, 3);
            routine(side, "u", "n", "n", &none, &three, &two, nullptr, &three, b, &b.ld);
            // With no columns even alpha is null, so the routine has to return before it reads
            // alpha. A is null in all three calls.
            routine(side, "u", "n", "n", &three, &none, nullptr, nullptr, &three, b, &b.ld);
            expect_equal(b, [](Index, Index) { return zyn::none<T>(); });
            routine(side, "u", "n", "n", &three, &three, &zero, nullptr, &three, b, &b.ld);
            expect_equal(b, [](Index, Index) { return T(); });
            EXPECT_FALSE(std::signbit(real(b(0, 0))));
        }
}

TYPED_TEST(Triangular, UnknownLettersMeanRightLowerTransposedAndOnes)
{
    using T = TypeParam;
    const T two = number<T>(2);
    const Index order = 2;
    for (const auto routine : {solve(T()), multiply(T())}) {
        // Just a(1, 0) is a number. Taking the triangle as upper, or reading the diagonal, would
        // bring in NaN.
        auto a = triangle<T>(order, 'L', 'U', [](Index, Index) { return number<T>(3); });
        const auto value = [](Index i, Index j) { return number<T>(i, j); };
        // B is square, so the sizes fit either side and a wrong choice of side shows in the
        // numbers alone.
        Matrix<T> known(order, order, value), unknown(order, order, value);
        routine("R", "L", "T", "U", &order, &order, &two, a, &a.ld, known, &known.ld);
        routine("x", "x", "x", "x", &order, &order, &two, a, &a.ld, unknown, &unknown.ld);
        expect_equal(unknown, [&](Index i, Index j) { return known(i, j); });
    }
}

/// The sum that a text spells, from left to right, say "b-(4+15)-1": b is the element of B that the unknown replaces, a
/// number the term of that unknown.
template <class T, class Term>
T evaluate(const char*& text, T b, Term term)
{
    // The loop reads a value, adds or subtracts it, then takes the next sign. For "b-(4+15)-1"
    // this gives (b - (t4 + t15)) - t1, where tk is term(k). A parenthesis is summed by a
    // recursive call that stops at its ')'. As text is a reference, the caller goes on from there
    // and steps over it.
    T sum{};
    // At a ')' or the end of the text no sign is consumed: the '+' is a filler, and the loop
    // condition ends the sum.
    for (char sign = '+'; *text && *text != ')'; sign = *text == '+' || *text == '-' ? *text++ : '+') {
        T value;
        if (*text == '(') {
            value = evaluate(++text, b, term);
            ++text;
        } else if (*text == 'b') {
            value = b;
            ++text;
        } else {
            Index k = 0;
            while (std::isdigit(*text)) k = 10 * k + (*text++ - '0');
            value = term(k);
        }
        sum = sign == '+' ? sum + value : sum - value;
    }
    return sum;
}

// One case: a call, the element of B to look at, and the sum that this element must equal to the
// last bit.
struct Order {
    char kind;
    const char* routine;  // "solve" or "multiply"
    // Side, uplo and op. The diagonal is passed as "U" in check_order.
    const char* options;
    Index order, others;
    // unknown counts along the triangle, system across it. For side 'L' they are row and column of
    // B, for 'R' column and row.
    Index unknown, system;
    Index a_offset, b_offset;  // in elements from a 64-byte boundary
    const char* sum;
    int aside = 0;  // bytes by which B misses the place of its elements
};

/// The order is part of the result. With ones on the diagonal and alpha = 1 the result is the bare sum.
template <class T>
void check_order(const Order& o)
{
    SCOPED_TRACE(o.kind + (" " + std::string(o.routine)) + " " + o.options + " " + o.sum);
    std::mt19937 random(7);
    // Random fractions of both signs, the real part from -0.2 to about 0.28. Their products round,
    // so sums taken in different orders tend to differ.
    const auto fraction = [&] { return number<T>(random() / 9e9 - 0.2, random() / 9e9 - 0.3); };
    const bool left = o.options[0] == 'L', solves = o.routine[0] == 's';
    const Index m = left ? o.order : o.others, n = left ? o.others : o.order, lda = o.order + 1, ldb = m + 1;
    // Where B is shifted by some bytes, one more element makes room for its end.
    testing_support::Guarded<T> a(lda * o.order, o.a_offset), room(ldb * n + (o.aside > 0), o.b_offset);
    std::generate(a.begin(), a.end(), fraction);
    std::vector<T> old(ldb * n), now = old;
    std::generate(old.begin(), old.end(), fraction);
    // This address may not be aligned for T, so the elements go in and out by memcpy and are not
    // accessed through a T* here.
    char* const b = reinterpret_cast<char*>(room.data()) + o.aside;
    std::memcpy(b, old.data(), old.size() * sizeof(T));
    const T one = number<T>(1);
    (solves ? solve(T()) : multiply(T()))(o.options, o.options + 1, o.options + 2, "U", &m, &n, &one, a.data(), &lda,
                                          reinterpret_cast<T*>(b), &ldb);
    std::memcpy(now.data(), b, now.size() * sizeof(T));

    // The index in B of unknown k of the chosen system: down a column for side 'L', along a row
    // for 'R'.
    const auto place = [&](Index k) { return left ? k + o.system * ldb : o.system + k * ldb; };
    // True if the coefficients of an unknown lie along a row of A, which holds for 'L' with 'N'
    // and for 'R' with a transposed A. Otherwise they lie down a column.
    const bool rows = left == (o.options[2] == 'N');
    const char* text = o.sum;
    const T expected = evaluate(text, old[place(o.unknown)], [&](Index k) {
        // A solve subtracts terms of unknowns that are already solved, a multiply adds terms of
        // the elements as they were before the call.
        return a[rows ? o.unknown + k * lda : k + o.unknown * lda] * (solves ? now[place(k)] : old[place(k)]);
    });
    // Exact equality is intended, as a tolerance would accept any order of the sum.
    EXPECT_EQ(real(now[place(o.unknown)]), real(expected));
    EXPECT_EQ(imag(now[place(o.unknown)]), imag(expected));
}

TEST(TriangularOrder, IsAsLaidDown)
{
    // To read an entry, take the first one with "(b-0-2)-(1+3)": a double solve with the
    // transposed upper triangle, order 6 and 5 systems, looking at unknown 4 of system 0. Here lda
    // is 7, so term k is a[k + 28] times the solved unknown k. The result must be (b - t0 - t2) -
    // (t1 + t3). The entry after it moves B by one element, and the sum changes to ((b-0-1)-2)-3.
    const Order orders[] = {
        // Plain substitution, and its sums from the right
        {'d', "solve", "LUN", 4, 1, 0, 0, 0, 0, "b-3-2-1"},
        {'d', "solve", "RLN", 4, 1, 0, 0, 0, 0, "b-1-2-3"},
        {'s', "solve", "RUT", 4, 1, 0, 0, 0, 0, "b-3-2-1"},
        {'d', "solve", "LUN", 7, 1, 1, 0, 0, 0, "b-6-5-4-3-2"},
        {'s', "solve", "RUN", 7, 1, 5, 0, 0, 0, "b-0-1-2-3-4"},
        {'s', "solve", "RUT", 4, 9, 0, 6, 0, 0, "b-3-2-1"},
        {'d', "solve", "RLN", 4, 9, 0, 6, 0, 0, "b-1-2-3"},
        // Pairs of unknowns; sums over two lanes that begin on a 16-byte boundary of B. Fifth column: no four
        {'d', "solve", "LUT", 6, 5, 4, 0, 0, 0, "(b-0-2)-(1+3)"},
        {'d', "solve", "LUT", 6, 5, 4, 0, 0, 1, "((b-0-1)-2)-3"},
        {'d', "solve", "LUT", 6, 5, 4, 4, 0, 0, "b-0-1-2-3"},
        {'d', "solve", "LLT", 4, 4, 0, 0, 0, 0, "b-2-3-1"},
#ifndef __SANITIZE_ADDRESS__  // which refuses such addresses
        {'d', "solve", "LUT", 6, 5, 4, 0, 0, 0, "b-0-1-2-3", 4},
        {'d', "multiply", "LUT", 6, 2, 5, 0, 0, 0, "b+4+0+1+2+3", 4},
#endif
        {'z', "solve", "LUN", 5, 5, 1, 0, 0, 0, "b-3-4-2"},
        {'z', "solve", "LUN", 5, 5, 0, 0, 0, 0, "b-1-2-3-4"},
        {'z', "solve", "LUN", 5, 5, 0, 4, 0, 0, "(b-1-3)-(2+4)"},
        // Four unknowns at a time, then two, then one
        {'s', "solve", "LUN", 7, 1, 3, 0, 0, 0, "b-(6+5+4)"},
        {'s', "solve", "LUN", 7, 1, 0, 0, 0, 0, "b-((1+3+5)+(2+4+6))"},
        {'s', "solve", "LUN", 8, 1, 0, 0, 0, 0, "b-(4+5+6+7+3+2+1)"},
        {'s', "solve", "LUT", 16, 1, 12, 0, 0, 0, "b-(((0+4)+(1+5))+((2+6)+(3+7))+8+9+10+11)"},
        // Dot products over the lanes of registers; a column alone has its own way
        {'d', "multiply", "LUN", 12, 2, 0, 0, 0, 0, "(b+1+2+4+6+8+10)+(3+5+7+9+11)"},
        {'d', "multiply", "LUN", 20, 1, 1, 0, 0, 0, "((b+2+6+10+14)+(4+8+12+16))+((3+7+11+15)+(5+9+13+17))+18+19"},
        {'s', "multiply", "LUN", 21, 2, 0, 0, 0, 0, "((b+1+2+3+4+8+12+16)+(5+9+13+17))+((6+10+14+18)+(7+11+15+19))+20"},
        // The address of a pair's first column decides: here the pairs take turns
        {'s', "multiply", "LUT", 12, 6, 11, 5, 0, 0, "((b+10+0+4)+(1+5))+((2+6)+(3+7))+8+9"},
        {'s', "multiply", "LUT", 12, 6, 11, 3, 0, 0, "((b+10+0+1+2+6)+(3+7))+((4+8)+(5+9))"},
        {'d', "multiply", "RUN", 4, 1, 3, 0, 0, 0, "b+0+1+2"},
        {'d', "multiply", "RLT", 4, 1, 3, 0, 0, 0, "b+2+1+0"},
        // Away from the diagonal; rows that make no group of four are short. The second one depends on A's address
        {'c', "multiply", "LUN", 7, 1, 2, 0, 0, 0, "b+(3+4+5+6)"},
        {'c', "multiply", "LUN", 7, 1, 4, 0, 0, 0, "b+5+6"},
        {'c', "multiply", "LUT", 12, 1, 8, 0, 0, 0, "b+((0+1+3+5)+(2+4+6)+7)"},
        {'c', "multiply", "LUT", 12, 1, 8, 0, 1, 0, "b+((0+2+4+6)+(1+3+5+7))"},
        {'z', "multiply", "LUN", 7, 1, 3, 0, 0, 0, "b+(4+5+6)"},
        {'z', "multiply", "RUT", 5, 5, 0, 0, 0, 0, "b+1+2+3+4"},
        {'z', "multiply", "RUT", 5, 5, 0, 4, 0, 0, "(b+1+3)+(2+4)"},
    };
    // The letter selects the element type. Each break leaves the switch, not the loop.
    for (const Order& o : orders) switch (o.kind) {
            case 's':
                check_order<float>(o);
                break;
            case 'd':
                check_order<double>(o);
                break;
            case 'c':
                check_order<zyn_c>(o);
                break;
            case 'z':
                check_order<zyn_z>(o);
                break;
        }
}

TEST(TriangularSolve, KeepsNegativeZeros)
{
    const int64_t one = 1, two = 2;
    // By columns this is the upper triangle with a(0, 1) = 1. Computing -0 - 1 * -0 would give +0,
    // so b[0] keeps its sign just if the term of a zero unknown is left out.
    const float a[] = {1, 0, 1, 1}, alpha = 1;
    float b[] = {-0.0f, -0.0f};
    zyn_blas_xstrsm("L", "U", "N", "U", &two, &one, &alpha, a, &two, b, &two);
    EXPECT_TRUE(std::signbit(b[0]) && std::signbit(b[1]));
}

TEST(TriangularSolve, KeepsAnInfiniteUnknownFromThoseBeforeIt)
{
    const int64_t one = 1, order = 7;
    // All coefficients are 0, but 0 * INFINITY is NaN. Unknown 4 comes before the infinite unknown
    // 5 and does not depend on it, so it must remain 1 even if several unknowns are handled
    // together. Unknown 6 comes after it and is not checked.
    const float a[49] = {}, alpha = 1;
    float b[] = {1, 1, 1, 1, 1, INFINITY, 1};
    zyn_blas_xstrsm("L", "L", "N", "U", &order, &one, &alpha, a, &order, b, &order);
    EXPECT_EQ(b[4], 1);
}

/// 1 / a must not fail where |a|² leaves the range.
TEST(TriangularSolve, DividesByExtremeNumbers)
{
    const Index one = 1;
    const zyn_z alpha = {1, 0};
    for (const char* options : {"LUN", "LUC", "RUN", "RUC"})
        for (const double size : {1e200, 1e-200}) {
            // The square of 1e200 overflows a double and that of 1e-200 becomes 0, though the
            // quotient is a plain 1 - i. With order 1 the division is all there is to do, and as A
            // is real its conjugate changes nothing.
            const zyn_z a = {size, 0};
            zyn_z b = {size, -size};
            zyn_blas_xztrsm(options, options + 1, options + 2, "N", &one, &one, &alpha, &a, &one, &b, &one);
            EXPECT_DOUBLE_EQ(b.re, 1) << options;
            EXPECT_DOUBLE_EQ(b.im, -1) << options;
        }
}

}  // namespace
}  // namespace zyn
