// Complex products by way of real ones.
#include <sys/resource.h>

#include <array>
#include <optional>

#include "blas/level3/matrix.h"
#include "support/without_memory.h"
#include "zyn/blas_level3.h"

namespace zyn {
namespace {

// Checks complex matrix products that are built from real ones, and the helpers that split complex
// numbers into real parts and join them again. Overloads on a value of the element type pick the
// routine, and the value itself is not used. The fixture's check builds random matrices, calls the
// routine and compares C with the formula worked out element by element. Further tests cover empty
// sizes, an unknown letter, signs of zero in the split parts and a failed allocation of the
// buffers.
constexpr auto in_three(zyn_c) { return zyn_blas_xcgemm3m; }
constexpr auto in_three(zyn_z) { return zyn_blas_xzgemm3m; }
constexpr auto real_by_complex(zyn_c) { return zyn_blas_xscgemm; }
constexpr auto real_by_complex(zyn_z) { return zyn_blas_xdzgemm; }
constexpr auto plain_loops(zyn_c) { return zyn_blas_scgemm_pst; }
constexpr auto plain_loops(zyn_z) { return zyn_blas_dzgemm_pst; }

template <class T>
class ComplexProducts : public testing::Test {
protected:
    // The fixed seed gives the same matrices on every run, so a failure can be repeated.
    std::mt19937 random{1};

    /// C := alpha op(A) op(B) + beta C, where A holds numbers of its own kind.
    template <class A, class Multiply>
    void check(Multiply multiply, char opa, char opb, Index m, Index n, Index k, T beta)
    {
        SCOPED_TRACE(std::string({opa, opb}) + " " + std::to_string(m) + " " + std::to_string(n) + " " +
                     std::to_string(k));
        // The unnamed first argument only carries the element type. For a transposed operand the
        // stored sizes are swapped, so that op() of the matrix always is rows by columns.
        const auto matrix = [&]<class X>(X, char op, Index rows, Index columns) {
            return Matrix<X>(op == 'N' ? rows : columns, op == 'N' ? columns : rows,
                             [&](Index, Index) { return whole<X>(random); });
        };
        auto a = matrix(A(), opa, m, k);
        // With beta zero C is given no values here, and the expectation leaves the old ones out
        // instead of multiplying them by zero.
        auto b = matrix(T(), opb, k, n), c = beta == T() ? Matrix<T>(m, n) : matrix(T(), 'N', m, n);
        // The call overwrites C, so its old values are copied first.
        const std::vector<T> old(c.data.begin(), c.data.end());
        const T alpha = {1, 2};
        multiply(&opa, &opb, &m, &n, &k, &alpha, a, &a.ld, b, &b.ld, &beta, c, &c.ld);
        const auto sum = product(
            k, [&, opa](Index i, Index p) { return element(a, opa, i, p); },
            [&, opb](Index p, Index j) { return element(b, opb, p, j); });
        expect_equal(c, [&](Index i, Index j) {
            return beta == T() ? alpha * sum(i, j) : alpha * sum(i, j) + beta * old[i + j * c.ld];
        });
    }
};
using Kinds = testing::Types<zyn_c, zyn_z>;
TYPED_TEST_SUITE(ComplexProducts, Kinds);

TYPED_TEST(ComplexProducts, FollowTheFormula)
{
    using T = TypeParam;
    const T one = {1, 0}, other = {0, -1};
    for (char opa : {'N', 'T', 'C'})
        for (char opb : {'N', 'T', 'C'}) {
            for (const bool refuse : {false, true}) {
                // The object exists only in the second round and ends with it, so the larger
                // products after this loop run without it.
                std::optional<testing_support::WithoutMemory> refused;
                if (refuse) refused.emplace();
                for (T beta : {T(), one, other})
                    for (Index size : {1, 7, 9, 20}) {
                        this->template check<T>(in_three(T()), opa, opb, size, size + 2, size + 1, beta);
                        this->template check<Real<T>>(real_by_complex(T()), opa, opb, size, size + 2, size + 1, beta);
                    }
            }
            // These sizes go past the factors 500, 128 and 5000 that the buffer test below uses
            // for its planes: 1010 rows, an inner size of 130 and, in the last call, 5010 columns.
            this->template check<T>(in_three(T()), opa, opb, 1010, 9, 130, one);
            this->template check<T>(in_three(T()), opa, opb, 9, 1010, 9, one);
            this->template check<Real<T>>(real_by_complex(T()), opa, opb, 1010, 9, 130, other);
            // Each of the three sizes is tiny once while the other two are larger.
            for (const auto& [m, n, k] : {std::array<Index, 3>{3, 40, 130}, {40, 3, 130}, {40, 50, 3}})
                this->template check<Real<T>>(real_by_complex(T()), opa, opb, m, n, k, other);
            this->template check<Real<T>>(plain_loops(T()), opa, opb, 5, 6, 7, other);
        }
    this->template check<Real<T>>(real_by_complex(T()), 'N', 'T', 9, 5010, 9, one);
}

TYPED_TEST(ComplexProducts, ReadOnlyTheSizesWhenEmpty)
{
    // One size is zero and the other is not, in both orders. All other arguments are null, even
    // the inner size, so reading any of them would crash.
    const Index none = 0, some = 3;
    for (const auto& [m, n] : {std::pair{&none, &some}, {&some, &none}}) {
        in_three(TypeParam())(nullptr, nullptr, m, n, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                              nullptr, nullptr);
        real_by_complex(TypeParam())(nullptr, nullptr, m, n, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                     nullptr, nullptr, nullptr);
    }
}

/// An unknown letter ends the call where the parts are split, and only there.
TYPED_TEST(ComplexProducts, ScaleWhateverTheLetters)
{
    using T = TypeParam;
    const T zero{}, one = {1, 0}, two = {2, 0};
    const auto multiply = [&](Index size, T alpha) {
        Matrix<T> c(size, size, [&](Index, Index) { return one; });
        // C also serves as A and B, which does no harm here because neither call gets as far as
        // adding a product to it.
        in_three(T())("x", "N", &size, &size, &size, &alpha, c, &c.ld, c, &c.ld, &two, c, &c.ld);
        return c(0, 0);
    };
    // With alpha zero the letter does not matter and C is scaled, 1 * 2 = 2. Otherwise the call
    // ends at the letter before beta is applied, and C keeps its 1.
    EXPECT_EQ(multiply(9, zero), two);
    EXPECT_EQ(multiply(9, one), one);
}

TEST(ComplexParts, SplitAndJoin)
{
    // A conjugated +0 stays +0, where a change of sign would make -0.
    const zyn_z x[] = {{-2, 0}, {1, 3}};
    double re[2], im[2], sum[2];
    // The third output is the sum of the two parts after conjugation: 1 + 3i gives 1, -3 and -2.
    zyn_blas_zgemm3m_copyac(2, 1, x, 1, 0, 0, re, im, sum);
    EXPECT_TRUE(re[0] == -2 && im[0] == 0 && !std::signbit(im[0]) && sum[0] == -2);
    EXPECT_TRUE(re[1] == 1 && im[1] == -3 && sum[1] == -2);
    // This call takes x[1] without conjugation, so the sum is 1 + 3 = 4.
    zyn_blas_zgemm3m_copybt(1, 1, x, 2, 0, 1, re, im, sum);
    EXPECT_TRUE(re[0] == 1 && im[0] == 3 && sum[0] == 4);

    const Index one = 1, two = 2;
    const zyn_z alpha = {0, 1};
    // Conjugates and multiplies by alpha = i while splitting: -2 becomes -2i, and 1 + 3i becomes
    // (1 - 3i) * i = 3 + i. As x is read transposed, a leading dimension of 1 makes its two
    // neighbours one row.
    zyn_blas_dzgemm_copyb("C", &two, &one, x, &one, re, im, &two, &alpha);
    EXPECT_TRUE(re[0] == 0 && !std::signbit(re[0]) && im[0] == -2);
    EXPECT_TRUE(re[1] == 3 && im[1] == 1);
    zyn_z back[2];
    // The forward copy replaces the scaled parts left in re and im by those of x, and the backward
    // copy must join them to the same numbers.
    zyn_blas_dzgemm_copyc_fwd(&two, &one, x, &two, re, im, &two);
    zyn_blas_dzgemm_copyc_bwd(&two, &one, back, &two, re, im, &two);
    EXPECT_TRUE(back[0] == x[0] && back[1] == x[1]);
}

TEST(ComplexParts, BuffersHoldTheLargestBlocks)
{
    void* buffer;
    double* planes[4];
    zyn_blas_dzgemm_getbufs(nullptr, nullptr, nullptr, &buffer, &planes[0], &planes[1], &planes[2], &planes[3]);
    ASSERT_TRUE(buffer);
    for (int i = 0; i < 4; ++i) {
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(planes[i]) % 4096, 0u);
        // Each plane is filled to its end with its own number, in order. A later plane that
        // reached over the start of an earlier one would change the first elements checked below;
        // the last plane has none after it.
        std::fill_n(planes[i], i < 2 ? 500 * 5000 : 128 * 5000, i);
    }
    EXPECT_TRUE(planes[0][0] == 0 && planes[1][0] == 1 && planes[2][0] == 2);
    zyn_blas_dzgemm_freebufs(buffer);

#ifndef __SANITIZE_ADDRESS__  // it ends the process when there is no memory
    rlimit usual;
    getrlimit(RLIMIT_AS, &usual);
    // The planes take 6,280,000 doubles, about 50 million bytes, far above this limit of 1 MiB.
    // Only the soft limit is lowered, because a process without privileges could not raise the
    // hard one again.
    const rlimit tight = {1 << 20, usual.rlim_max};
    setrlimit(RLIMIT_AS, &tight);
    zyn_blas_dzgemm_getbufs(nullptr, nullptr, nullptr, &buffer, &planes[0], &planes[1], &planes[2], &planes[3]);
    // The limit is restored before the check, as reporting a failure may itself need memory.
    setrlimit(RLIMIT_AS, &usual);
    // The pointers still hold the addresses from the first call, so the routine has to set them to
    // null itself.
    EXPECT_TRUE(!buffer && !planes[0] && !planes[1] && !planes[2] && !planes[3]);
    zyn_blas_dzgemm_freebufs(buffer);
#endif
}

}  // namespace
}  // namespace zyn
