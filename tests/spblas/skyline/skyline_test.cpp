// Skyline products and solves against dense matrices of whole numbers.
#include "zyn/spblas_skyline.h"

#include <cmath>

#include "spblas/matrix.h"
#include "support/guarded.h"

using namespace testing_support;

namespace {

// A lower triangle L kept twice: val and pntr in the form the routines take, dense as a full
// square for the expected results. Row i is stored from a random column up to the diagonal without
// holes, so pntr[i + 1] - pntr[i] is its length. What lies before that column or above the
// diagonal stays T() in dense.
template <class T, class Int>
struct Skyline {
    Index m;
    std::vector<T> val;
    std::vector<Int> pntr = {5};  // any base will do
    std::vector<T> dense;         // T, row by row

    /// The diagonal holds 1 and -1, so that solves are exact, or NaN where it mustn't be read.
    Skyline(Index m, bool unit) : m(m), dense(m * m)
    {
        for (Index i = 0; i < m; ++i) {
            for (Index j = random_number(0, i); j <= i; ++j) {
                T x = random_whole<T>();
                if (i == j) x = number<T>({random_number(0, 1) * 2.0 - 1, 0});
                dense[i * m + j] = i == j && unit ? number<T>({1, 0}) : x;
                // A unit diagonal is 1 in dense but NaN in val: a routine that reads it spoils its
                // result, since NaN equals nothing.
                val.push_back(i == j && unit ? number<T>({std::nan(""), 0}) : x);
            }
            // Row 0 is its diagonal alone, so pntr begins 5, 6, and a row 1 of two elements adds
            // 8.
            pntr.push_back(static_cast<Int>(val.size() + 5));
        }
    }
    T operator()(Index i, Index j) const { return dense[i * m + j]; }
};

constexpr Index orders[] = {0, 1, 2, 9};
// What the stored triangle stands for: L itself, L + Lt or L - Lt.
enum Kind { triangular, symmetric, skew };

/// call(a, transposed, nonunit, alpha, n, b, ldb, c, ldc)
template <class T, class Int, class Call>
void check_product(Kind kind, Call call)
{
    // The flags are tried as 0 and as numbers other than 1, because 3 and -2 must count as set
    // too.
    for (const Index m : orders)
        for (const Int transposed : {0, 3})
            for (const Int nonunit : {0, -2}) {
                // With nonunit = 0 a product leaves the diagonal out and doesn't take it as 1, and
                // a skew matrix has none. The 1 in dense is therefore replaced by zero below.
                const bool no_diagonal = nonunit == 0 || kind == skew;
                const Skyline<T, Int> a(m, no_diagonal);
                // Columns lie m + 1 and m + 2 elements apart, so a gap follows each one. For order
                // 0 c still has 6 elements, and none may change.
                const Int n = 3, ldb = static_cast<Int>(m + 1), ldc = static_cast<Int>(m + 2);
                const T alpha = random_whole<T>();
                Guarded<T> b(n * ldb), c(n * ldc);
                for (T& x : b) x = random_whole<T>();
                for (T& x : c) x = random_whole<T>();
                // The product is added to c, so the expected numbers start from its old ones.
                std::vector<T> expected(c.begin(), c.end());
                for (Index column = 0; column < n; ++column)
                    for (Index i = 0; i < m; ++i)
                        for (Index j = 0; j < m; ++j) {
                            T x = transposed && kind != symmetric ? a(j, i) : a(i, j);
                            if (i == j && no_diagonal) x = T();
                            // Off the diagonal one of the two is zero, and the sum picks the
                            // stored one.
                            if (i != j && kind == symmetric) x += a(j, i);
                            if (i != j && kind == skew) x = transposed ? a(j, i) - a(i, j) : a(i, j) - a(j, i);
                            expected[i + column * ldc] += alpha * x * b[j + column * ldb];
                        }
                call(a, &transposed, &nonunit, &alpha, &n, b.data(), &ldb, c.data(), &ldc);
                // This covers the gaps of c as well. Sums of whole numbers don't round, so == is
                // fair.
                for (Index k = 0; k < c.size(); ++k) ASSERT_TRUE(c[k] == expected[k]) << m << ", element " << k;
            }
}

template <class T, class Int, class Routine>
void multiply_triangular(Routine routine)
{
    check_product<T, Int>(
        triangular, [&](auto& a, const Int* transposed, const Int* nonunit, auto alpha, auto n, auto... dense) {
            const Int m = static_cast<Int>(a.m), zero = 0;
            routine(&zero, nullptr, &m, n, transposed, nonunit, alpha, a.val.data(), a.pntr.data(), dense...);
        });
}
template <class T, class Int, class Routine>
void multiply_symmetric(Routine routine)
{
    // L + Lt is its own transpose, so the flag isn't passed on, and check_product ignores it for
    // this kind.
    check_product<T, Int>(symmetric, [&](auto& a, const Int*, const Int* nonunit, auto alpha, auto n, auto... dense) {
        const Int m = static_cast<Int>(a.m);
        routine(nullptr, &m, n, nonunit, alpha, a.val.data(), a.pntr.data(), dense...);
    });
}
template <class T, class Int, class Routine>
void multiply_skew(Routine routine)
{
    check_product<T, Int>(skew, [&](auto& a, const Int* transposed, const Int*, auto alpha, auto n, auto... dense) {
        // form carries the sign: 4 asks for L - Lt, and 0 for Lt - L.
        const Int m = static_cast<Int>(a.m), form = *transposed ? 0 : 4, op = 9;
        routine(&form, nullptr, &m, n, &op, alpha, a.val.data(), a.pntr.data(), dense...);
    });
}

// Multiplies a known solution by the dense triangle and lets the routine undo that in x. A
// diagonal of 1 and -1 keeps every quotient whole, so the solution must come back exactly.
template <class T, class Int, class Routine>
void solve(Routine routine)
{
    for (const Index m : orders)
        for (const Int transposed : {0, 3})
            for (const Int nonunit : {0, -2}) {
                const Skyline<T, Int> a(m, nonunit == 0);
                Guarded<T> x(m);
                std::vector<T> solution(m);
                for (T& y : solution) y = random_whole<T>();
                for (Index i = 0; i < m; ++i)
                    for (Index j = 0; j < m; ++j) x[i] += (transposed ? a(j, i) : a(i, j)) * solution[j];
                const Int order = static_cast<Int>(m), zero = 0;
                routine(&transposed, nullptr, &zero, &nonunit, &order, a.val.data(), a.pntr.data(), x.data());
                for (Index i = 0; i < m; ++i) ASSERT_TRUE(x[i] == solution[i]) << m << ", row " << i;
            }
}

}  // namespace

// The letter p and the width are pasted into the names: d with an empty width gives
// zyn_spblas_dskymmgk, as called below.
#define CHECK(p, Int, width)                                                \
    multiply_triangular<zyn_##p, std::Int>(zyn_spblas_##width##p##skymmgk); \
    multiply_symmetric<zyn_##p, std::Int>(zyn_spblas_##width##p##skymmsk);  \
    multiply_skew<zyn_##p, std::Int>(zyn_spblas_##width##p##skymmkk);       \
    solve<zyn_##p, std::Int>(zyn_spblas_##width##p##skysvk);
TEST(Skyline, ProductsAndSolves){ZYN_ALL_TYPES(CHECK)}

// Order 0 must be noticed before another argument is read, since all others are null. Its place
// differs: third, second, third and fifth.
TEST(Skyline, EmptyMatricesReadNothingElse)
{
    const std::int64_t m = 0;
    zyn_spblas_dskymmgk(nullptr, nullptr, &m, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                        nullptr, nullptr);
    zyn_spblas_dskymmsk(nullptr, &m, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    zyn_spblas_dskymmkk(nullptr, nullptr, &m, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                        nullptr);
    zyn_spblas_dskysvk(nullptr, nullptr, nullptr, nullptr, &m, nullptr, nullptr, nullptr);
}

// 2si / (s + si) is 1 + i for any s. Dividing by way of |a|² = 2s² would overflow for s = 1e200
// and vanish for 1e-200. Here m serves both as the order and as a nonzero nonunit, so that the
// diagonal is used.
TEST(Skyline, DividesByHugeNumbers)
{
    const std::int64_t zero = 0, m = 1, pntr[] = {0, 1};
    for (const double size : {1e200, 1e-200}) {
        const zyn_z a = {size, size};
        zyn_z x = {0, 2 * size};
        zyn_spblas_zskysvk(&zero, nullptr, &zero, &m, &m, &a, pntr, &x);
        EXPECT_DOUBLE_EQ(x.re, 1);
        EXPECT_DOUBLE_EQ(x.im, 1);
    }
}
