// Products with symmetric and Hermitian matrices, and the updates that make them.
#include "blas/level3/matrix.h"
#include "support/without_memory.h"
#include "zyn/blas_level3.h"

namespace zyn {
namespace {

// The C entry points of one element type. Alpha and Beta are separate types because a Hermitian
// rank-k update takes both factors as real numbers, while its two-matrix form keeps a complex
// alpha of type T beside a real beta.
template <class T, class Alpha = T, class Beta = T>
struct Routines {
    void (*multiply)(const char*, const char*, const Index*, const Index*, const T*, const T*, const Index*, const T*,
                     const Index*, const T*, T*, const Index*);
    void (*update)(const char*, const char*, const Index*, const Index*, const Alpha*, const T*, const Index*,
                   const Beta*, T*, const Index*);
    void (*update_with_two)(const char*, const char*, const Index*, const Index*, const T*, const T*, const Index*,
                            const T*, const Index*, const Beta*, T*, const Index*);
};

// Ties an element type to its routines, so that one test body runs for symmetric and Hermitian
// matrices alike. Each initializer of call below follows the order of the fields of Routines:
// multiply, update, update_with_two.
template <class T, bool is_hermitian>
struct Family {
    using Number = T;
    using Scalar = std::conditional_t<is_hermitian, Real<T>, T>;
    static constexpr bool hermitian = is_hermitian;
    static const Routines<T, Scalar, Scalar> call;
};
template <>
const Routines<float> Family<float, false>::call{zyn_blas_xssymm, zyn_blas_xssyrk, zyn_blas_xssyr2k};
template <>
const Routines<double> Family<double, false>::call{zyn_blas_xdsymm, zyn_blas_xdsyrk, zyn_blas_xdsyr2k};
template <>
const Routines<zyn_c> Family<zyn_c, false>::call{zyn_blas_xcsymm, zyn_blas_xcsyrk, zyn_blas_xcsyr2k};
template <>
const Routines<zyn_z> Family<zyn_z, false>::call{zyn_blas_xzsymm, zyn_blas_xzsyrk, zyn_blas_xzsyr2k};
template <>
const Routines<zyn_c, float, float> Family<zyn_c, true>::call{zyn_blas_xchemm, zyn_blas_xcherk, zyn_blas_xcher2k};
template <>
const Routines<zyn_z, double, double> Family<zyn_z, true>::call{zyn_blas_xzhemm, zyn_blas_xzherk, zyn_blas_xzher2k};

template <class F>
class Symmetric : public testing::Test {
protected:
    using T = typename F::Number;
    // The seed is fixed, and each test has its own fixture, so the same matrices come up in each
    // run.
    std::mt19937 random{1};

    T value() { return whole<T>(random); }
    Matrix<T> matrix(Index m, Index n)
    {
        return Matrix<T>(m, n, [&](Index, Index) { return value(); });
    }
    /// One triangle; the other one is NaN, and so are the imaginary parts of a Hermitian diagonal.
    Matrix<T> triangle(Index n, char uplo)
    {
        return Matrix<T>(n, n, [&](Index i, Index j) {
            // For uplo 'U' an element with i > j is outside the triangle, for 'L' one with i < j.
            // A routine that reads it carries NaN into its result.
            if (i != j && (i < j) != (uplo == 'U')) return none<T>();
            return i == j && F::hermitian ? number<T>(real(value()), NAN) : value();
        });
    }
    // Turns a stored element into its counterpart across the diagonal: the conjugate in a
    // Hermitian matrix, the same number in a symmetric one.
    static T mirrored(T x) { return F::hermitian ? conj(x) : x; }
};
using Families = testing::Types<Family<float, false>, Family<double, false>, Family<zyn_c, false>, Family<zyn_z, false>,
                                Family<zyn_c, true>, Family<zyn_z, true>>;
TYPED_TEST_SUITE(Symmetric, Families);

TYPED_TEST(Symmetric, MultipliesFromBothSides)
{
    using T = typename TypeParam::Number;
    // order is the size of A, others the remaining size of B and C. With side 'L' C is order x
    // others, with 'R' others x order. When beta is 0, C starts as NaN, so the routine has to
    // overwrite it instead of scaling it.
    const auto check = [&](char side, char uplo, Index order, Index others, T alpha, T beta) {
        SCOPED_TRACE(std::string({side, uplo}) + " " + std::to_string(order) + " " + std::to_string(others));
        const Index m = side == 'L' ? order : others, n = side == 'L' ? others : order;
        auto a = this->triangle(order, uplo), b = this->matrix(m, n),
             c = beta == T() ? Matrix<T>(m, n) : this->matrix(m, n);
        // The call overwrites C, so its former elements are kept here. The copy has the padding
        // row too, hence the index i + j * c.ld below.
        const std::vector<T> old(c.data.begin(), c.data.end());
        TypeParam::call.multiply(&side, &uplo, &m, &n, &alpha, a, &a.ld, b, &b.ld, &beta, c, &c.ld);

        // Rebuilds the whole matrix from the stored triangle: for 'U', element (2, 0) comes from
        // a(0, 2). Of a Hermitian diagonal just the real part counts, as the stored imaginary part
        // is NaN.
        const auto full = [&](Index i, Index j) {
            if (i == j) return TypeParam::hermitian ? number<T>(real(a(i, i))) : a(i, i);
            return (i < j) == (uplo == 'U') ? a(i, j) : this->mirrored(a(j, i));
        };
        const auto other = [&](Index i, Index j) { return b(i, j); };
        expect_equal(c, [&](Index i, Index j) {
            const T sum = side == 'L' ? product(m, full, other)(i, j) : product(n, other, full)(i, j);
            return beta == T() ? alpha * sum : alpha * sum + beta * old[i + j * c.ld];
        });
    };
    const T alpha = number<T>(2, 1), one = number<T>(1);
    for (char side : {'L', 'R'})
        for (char uplo : {'U', 'L'}) {
            // The odd orders 1, 5 and 33 run with beta = 0, the even ones 200 and 300 with beta =
            // alpha.
            for (Index order : {1, 5, 33, 200, 300}) check(side, uplo, order, 4, alpha, order % 2 ? T() : alpha);
            check(side, uplo, 3, 1005, alpha, one);
            // With alpha and beta both 0, C goes from NaN to 0.
            check(side, uplo, 3, 3, T(), T());
            // Lasts until the end of the loop body, so it applies to the check after it and not to
            // those before.
            const testing_support::WithoutMemory refused;
            check(side, uplo, 70, 9, alpha, one);
        }
}

TYPED_TEST(Symmetric, UpdatesOneTriangle)
{
    using T = typename TypeParam::Number;
    using Scalar = typename TypeParam::Scalar;
    constexpr bool hermitian = TypeParam::hermitian;
    // Runs both updates on the same A and old triangle. op(A) is n x k, so A itself is n x k for
    // 'N' and k x n otherwise.
    const auto check = [&](char uplo, char trans, Index n, Index k, Scalar factor, Scalar beta) {
        SCOPED_TRACE(std::string({uplo, trans}) + " " + std::to_string(n) + " " + std::to_string(k));
        const bool plain = trans == 'N';
        auto a = this->matrix(plain ? n : k, plain ? k : n), b = this->matrix(a.rows, a.columns);
        // A Hermitian update called with 'T' is expected to use the conjugate transpose.
        const char op = plain ? 'N' : hermitian ? 'C' : 'T';
        // Element (i, j) is the sum over p of op(X)(i, p) * mirrored(op(Y)(j, p)). The returned
        // function refers to X and Y and must not outlive them.
        const auto times = [&](const Matrix<T>& x, const Matrix<T>& y) {  // op(X) op(Y)'
            return product(
                k, [&, op](Index i, Index p) { return element(x, op, i, p); },
                [&, op](Index p, Index j) { return this->mirrored(element(y, op, j, p)); });
        };
        const auto old = beta == Scalar() ? Matrix<T>(n, n) : this->triangle(n, uplo);
        const auto check_triangle = [&](const Matrix<T>& c, auto sum) {
            expect_equal(c, [&](Index i, Index j) {
                // The other triangle has to come back as the NaN it was.
                if (i != j && (i < j) != (uplo == 'U')) return none<T>();
                const T was = i == j && hermitian ? number<T>(real(old(i, i))) : old(i, j);
                return beta == Scalar() ? sum(i, j) : sum(i, j) + beta * was;
            });
        };
        const auto copy = [&](Index i, Index j) { return old(i, j); };

        // Each routine gets a fresh C, since the first call overwrites its own.
        Matrix<T> c(n, n, copy);
        TypeParam::call.update(&uplo, &trans, &n, &k, &factor, a, &a.ld, &beta, c, &c.ld);
        check_triangle(c, [&](Index i, Index j) { return factor * times(a, a)(i, j); });

        Matrix<T> d(n, n, copy);
        const T alpha = factor == Scalar() ? T() : number<T>(2, 1);
        TypeParam::call.update_with_two(&uplo, &trans, &n, &k, &alpha, a, &a.ld, b, &b.ld, &beta, d, &d.ld);
        // The second product takes the mirrored alpha: 2 - i beside 2 + i in the Hermitian case,
        // which makes the sum Hermitian. For a symmetric matrix both factors are alpha.
        check_triangle(
            d, [&](Index i, Index j) { return alpha * times(a, b)(i, j) + this->mirrored(alpha) * times(b, a)(i, j); });
    };
    const Scalar two = number<Scalar>(2, 1), one = number<Scalar>(1);
    for (char uplo : {'U', 'L'})
        for (char trans : {'N', 'T'}) {
            // The depth n % 50 + 1 varies with n: 34 for n = 33, 41 for n = 140, 1 for n = 300.
            for (Index n : {1, 2, 9, 33, 70, 140, 300})
                for (Scalar beta : {Scalar(), one, two}) check(uplo, trans, n, n % 50 + 1, two, beta);
            check(uplo, trans, 3, 70, two, two);
            // Without depth, and with a factor of 0 in the next check, what remains is beta * C.
            // As beta is 2 here, the imaginary parts of a Hermitian diagonal still become 0.
            check(uplo, trans, 5, 0, two, two);
            check(uplo, trans, 5, 3, Scalar(), two);
            const testing_support::WithoutMemory refused;
            check(uplo, trans, 70, 9, two, one);
        }
}

/// With nothing to add and beta = 1 the imaginary parts of the diagonal stay, too.
TEST(Hermitian, NothingToDoLeavesTheDiagonal)
{
    const Index one = 1, zero = 0;
    const double beta = 1;
    const zyn_z a = {1, 1}, alpha = {2, 0};
    zyn_z c = {3, 4};
    zyn_blas_xzherk("U", "N", &one, &zero, &beta, &a, &one, &beta, &c, &one);
    zyn_blas_xzher2k("U", "N", &one, &zero, &alpha, &a, &one, &a, &one, &beta, &c, &one);
    EXPECT_EQ(c.im, 4);
    // One real column to add makes the difference: c.re becomes 3 + |1 + i|² = 5, and the
    // imaginary part 4 is cleared.
    zyn_blas_xzherk("U", "N", &one, &one, &beta, &a, &one, &beta, &c, &one);
    EXPECT_EQ(c.re, 5);
    EXPECT_EQ(c.im, 0);
}

}  // namespace
}  // namespace zyn
