// Tridiagonal solves: right-hand sides are made of known solutions.
#include <cmath>

#include "base/option.h"
#include "blas/level2/matrix.h"
#include "zyn/lapack.h"

namespace {

using namespace level2_tests;
using std::vector;

// Checks tridiagonal factorizations and solves by starting from a known solution, building the
// right-hand side from it and solving back. Columns holds solutions and right-hand sides in the
// same layout, so a fresh Columns of equal size is the expected answer. Dominant supplies a matrix
// that can be multiplied; where only factors are given, the tests run the steps of the solve
// backwards instead. Results are compared within a tolerance if the pivots round, and exactly if
// their reciprocals are exact.
template <class T>
struct Solvers;
#define SOLVERS(p)                                                   \
    template <>                                                      \
    struct Solvers<zyn_##p> {                                        \
        static constexpr auto factorize = zyn_lapack_ps_##p##dttrfb; \
        static constexpr auto solve = zyn_lapack_ps_##p##dttrsb;     \
        static constexpr auto drive = zyn_lapack_ps_##p##dtsvb;      \
        static constexpr auto gtts2 = zyn_lapack_ps_##p##gtts2;      \
        static constexpr auto ptts2 = zyn_lapack_ps_##p##ptts2;      \
    };
SOLVERS(s)
SOLVERS(d)
SOLVERS(c)
SOLVERS(z)

template <class T>
double distance(T a, T b)
{
    return std::hypot(double(zyn::real(a) - zyn::real(b)), double(zyn::imag(a) - zyn::imag(b)));
}
// Depends on the real type behind T, so complex kinds share the bound of their parts. It is
// compared with absolute distances, and the tests multiply it by 20 or 100.
template <class T>
constexpr double tolerance = sizeof(Real<T>) == 4 ? 1e-5 : 1e-14;

/// Columns of whole numbers; the row below each column holds NaN, which has to stay.
template <class T>
struct Columns {
    // b is sized from ld, and ld from n, so this order of declaration has to stay.
    int64_t n, count, ld = n + 1;
    Guarded<T> b;

    Columns(int64_t n, int64_t count) : n(n), count(count), b(ld * count)
    {
        for (int64_t j = 0; j < count; ++j) {
            for (int64_t i = 0; i < n; ++i) b[i + j * ld] = number<T>(i + 3 * j);
            b[n + j * ld] = nan<T>();
        }
    }
    /// Each column on its own.
    template <class Change>
    void change(Change change)
    {
        // Hands over the start of a column; the change must stay within its n elements to keep the
        // NaN below.
        for (int64_t j = 0; j < count; ++j) change(b.data() + j * ld);
    }
    // The largest distance between elements of the two, which must have equal n and count.
    double error(const Columns& expected) const
    {
        double most = 0;
        for (int64_t j = 0; j < count; ++j) {
            for (int64_t i = 0; i < n; ++i) most = std::max(most, distance(b[i + j * ld], expected.b[i + j * ld]));
            // A number where the NaN was means that the routine wrote below the column; infinity
            // then fails each bound the tests set.
            if (!(b[n + j * ld] != b[n + j * ld])) return INFINITY;
        }
        return most;
    }
};

template <class T>
class Tridiagonal : public testing::Test {
};
TYPED_TEST_SUITE(Tridiagonal, Kinds);

/// Larger on the diagonal than beside it.
template <class T>
struct Dominant {
    vector<T> dl, d, du;

    // All three vectors get n elements. The last of dl and du belongs to no row, as multiply
    // shows, but spares a special case for n = 1.
    explicit Dominant(int64_t n)
    {
        for (int64_t i = 0; i < n; ++i) {
            dl.push_back(number<T>(i));
            du.push_back(number<T>(2 * i + 1));
            d.push_back(number<T>(i + 2) + zyn::number<T>(12));
        }
    }
    // Replaces x by the product of the matrix, transposed unless trans is N and also conjugated if
    // it is C, with x.
    void multiply(char trans, T* x, int64_t n) const
    {
        const auto op = [&](T a) { return trans == 'C' ? zyn::conj(a) : a; };
        // Transposing swaps the two side diagonals: the element left of the diagonal in row i is
        // then du[i - 1].
        const auto &below = trans == 'N' ? dl : du, &above = trans == 'N' ? du : dl;
        // Row i needs the old x[i - 1], which has been overwritten by then.
        const vector<T> old(x, x + n);
        for (int64_t i = 0; i < n; ++i) {
            x[i] = op(d[i]) * old[i];
            if (i > 0) x[i] += op(below[i - 1]) * old[i - 1];
            if (i + 1 < n) x[i] += op(above[i]) * old[i + 1];
        }
    }
};

TYPED_TEST(Tridiagonal, FromBothEnds)
{
    using T = TypeParam;
    for (int64_t n : {1, 2, 3, 4, 5, 6, 13, 40})
        for (int64_t count : {1, 2, 5, 8, 15}) {
            const Dominant<T> a(n);
            // Factorizing overwrites the vectors, while a is still needed to build right-hand
            // sides.
            Dominant<T> factors = a;
            int64_t info = -1;
            Solvers<T>::factorize(&n, factors.dl.data(), factors.d.data(), factors.du.data(), &info);
            ASSERT_EQ(info, 0);
            const Columns<T> expected(n, count);
            for (const char* trans : {"N", "t", "C"}) {
                Columns<T> x(n, count);
                // One set of factors has to serve all three forms of the matrix.
                x.change([&](T* column) { a.multiply(zyn::letter(trans), column, n); });
                Solvers<T>::solve(trans, &n, &count, factors.dl.data(), factors.d.data(), factors.du.data(), x.b.data(),
                                  &x.ld, &info);
                EXPECT_LT(x.error(expected), 20 * tolerance<T>) << n << trans << count;
            }
            Columns<T> x(n, count);
            x.change([&](T* column) { a.multiply('N', column, n); });
            Dominant<T> driven = a;
            Solvers<T>::drive(&n, &count, driven.dl.data(), driven.d.data(), driven.du.data(), x.b.data(), &x.ld,
                              &info);
            EXPECT_LT(x.error(expected), 20 * tolerance<T>) << n << ' ' << count;
            // The driver has to leave the same factors as the separate factorization, bit for bit.
            EXPECT_TRUE(info == 0 && driven.d == factors.d && driven.dl == factors.dl);
        }
}

TYPED_TEST(Tridiagonal, FailingPivotsAreNamedInTheOrderOfBothEnds)
{
    using T = TypeParam;
    const int64_t n = 6;
    // Pivots are taken in the order 1, 6, 2, 5, 3, 4, and the first that fails is named, counted
    // from one. So for 2 and 6 it is 6, but for 2 and 5 it is 2.
    for (const auto& [zeros, expected] : vector<std::pair<vector<int64_t>, int64_t>>{
             {{1}, 1}, {{6}, 6}, {{1, 6}, 1}, {{2, 6}, 6}, {{2, 5}, 2}, {{3, 4}, 3}, {{4}, 4}}) {
        Dominant<T> a(n);
        // Without a lower diagonal the elimination changes no pivot, so exactly the chosen rows
        // fail.
        a.dl.assign(n, T());
        // Negative zero and NaN both have to count as failing pivots.
        for (const int64_t row : zeros) a.d[row - 1] = row == 4 ? nan<T>() : -T();
        Columns<T> b(n, 2);
        int64_t info = -1;
        Solvers<T>::drive(&n, &b.count, a.dl.data(), a.d.data(), a.du.data(), b.b.data(), &b.ld, &info);
        EXPECT_EQ(info, expected);
        EXPECT_EQ(b.error(Columns<T>(n, 2)), 0) << "without a solution several right-hand sides stay";
    }
}

TEST(Tridiagonal, OneRightHandSideGoesWithTheEliminationUntilItFails)
{
    const int64_t n = 3, one = 1;
    // Rows are taken as 1, 3, 2. Row 1 has pivot 2, so its half is taken off row 2 and b[1]
    // becomes 5 - 4 * 0.5 = 3. Then row 3 has pivot 0 and ends the elimination, with b[0] and b[2]
    // as they were.
    double dl[] = {1, 1}, d[] = {2, 1, 0}, b[] = {4, 5, 6};
    const double du[] = {1, 1};
    int64_t info = -1;
    zyn_lapack_ps_ddtsvb(&n, &one, dl, d, du, b, &n, &info);
    EXPECT_EQ(info, 3);
    EXPECT_TRUE(b[0] == 4 && b[1] == 5 - 4 * 0.5 && b[2] == 6);
}

TEST(Tridiagonal, WhatACallHasNoUseForMayBeNull)
{
    const int64_t none = 0, one = 1;
    int64_t info = -1;
    // No rows here and no columns in the next call; either one makes the other arguments useless.
    zyn_lapack_ps_zdttrsb(nullptr, &none, &one, nullptr, nullptr, nullptr, nullptr, nullptr, &info);
    zyn_lapack_ps_zgtts2(nullptr, &one, &none, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr);
    zyn_lapack_ps_dgtsv_small(&none, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &info);
    zyn_z d = {2, 0}, b = {8, 4};
    const double pivot = 2;
    // A single row has no side diagonals, and a single column needs no leading dimension. This
    // divides 8 + 4i by 2, the next call halves 4 + 2i again, and 2 + i remains.
    zyn_lapack_ps_zdtsvb(&one, &one, nullptr, &d, nullptr, &b, nullptr, &info);
    zyn_lapack_ps_zptts2(nullptr, &one, &one, &pivot, nullptr, &b, &one);
    EXPECT_TRUE(info == 0 && b == (zyn_z{2, 1}));
}

TEST(Tridiagonal, ReciprocalsOfExtremePivots)
{
    const int64_t n = 1;
    // The square of the size, 1e400 or 1e-400, lies outside the range of double, so a reciprocal
    // taken through the squared modulus would fail.
    for (const double size : {1e200, 1e-200}) {
        zyn_z d = {0, size};
        int64_t info = -1;
        zyn_lapack_ps_zdttrfb(&n, nullptr, &d, nullptr, &info);
        EXPECT_EQ(info, 0);
        // The factorization leaves the reciprocal of the pivot in d, and 1 / (i s) is -i / s.
        EXPECT_DOUBLE_EQ(d.im, -1 / size);
    }
}

/// Pivots whose reciprocals are exact: so are all solutions.
template <class T>
T pivot(int64_t i)
{
    // Powers of two, up to sign, have exact reciprocals, and so has 1 - i, with (1 + i) / 2.
    const double values[] = {1, 2, -4, 0.5};
    if constexpr (Complex<T>)
        if (i % 3 == 0) return {1, -1};
    return zyn::number<T>(static_cast<Real<T>>(values[i % 4]));
}

TYPED_TEST(Tridiagonal, WithInterchanges)
{
    using T = TypeParam;
    for (int64_t n : {1, 2, 3, 4, 11})
        for (int64_t count : {1, 3, 4, 7, 9})
            for (int64_t itrans : {0, 1, 2}) {
                vector<T> dl, d, du, du2;
                vector<int64_t> ipiv;
                for (int64_t i = 0; i < n; ++i) {
                    // Runs through -1, 0 and 1, so that some elimination steps do nothing.
                    dl.push_back(zyn::number<T>(i % 3 - 1));
                    d.push_back(pivot<T>(i));
                    du.push_back(number<T>(i + 1));
                    du2.push_back(number<T>(i + 4));
                    // Row numbers count from one. Even i keep their row and odd i swap with the
                    // next, so the list starts 1, 3, 3, 5.
                    ipiv.push_back(i + 1 + i % 2);
                }
                const auto op = [&](T x) { return itrans == 2 ? zyn::conj(x) : x; };
                // The right-hand side: the steps of the solve undone one by one.
                Columns<T> x(n, count);
                x.change([&](T* b) {
                    if (itrans == 0) {
                        // Multiplies by the upper factor with its two side diagonals. Going down
                        // keeps b[i + 1] and b[i + 2] old until they have been used.
                        for (int64_t i = 0; i < n; ++i) {
                            b[i] = d[i] * b[i];
                            if (i + 1 < n) b[i] += du[i] * b[i + 1];
                            if (i + 2 < n) b[i] += du2[i] * b[i + 2];
                        }
                        // The solve swaps and then eliminates, from the top down; undoing it adds
                        // first, swaps second and goes upwards.
                        for (int64_t i = n - 2; i >= 0; --i) {
                            b[i + 1] += dl[i] * b[i];
                            if (ipiv[i] != i + 1) std::swap(b[i], b[i + 1]);
                        }
                    } else {
                        // For the transposed matrix the factors change places, so the steps with
                        // dl and ipiv are undone first, and the swap comes before the addition.
                        for (int64_t i = 0; i + 1 < n; ++i) {
                            if (ipiv[i] != i + 1) std::swap(b[i], b[i + 1]);
                            b[i] += op(dl[i]) * b[i + 1];
                        }
                        // Goes upwards, because row i now needs the old values of the two rows
                        // above it.
                        for (int64_t i = n - 1; i >= 0; --i) {
                            b[i] = op(d[i]) * b[i];
                            if (i > 0) b[i] += op(du[i - 1]) * b[i - 1];
                            if (i > 1) b[i] += op(du2[i - 2]) * b[i - 2];
                        }
                    }
                });
                Solvers<T>::gtts2(&itrans, &n, &count, dl.data(), d.data(), du.data(), du2.data(), ipiv.data(),
                                  x.b.data(), &x.ld);
                // Zero and no tolerance: with exact reciprocals and whole numbers nothing is
                // rounded.
                EXPECT_EQ(x.error(Columns<T>(n, count)), 0) << n << ' ' << count << ' ' << itrans;
            }
}

TYPED_TEST(Tridiagonal, PositiveDefinite)
{
    using T = TypeParam;
    for (int64_t n : {1, 2, 3, 12})
        for (int64_t count : {1, 3, 4, 7, 8})
            for (const int64_t upper : {0, 1}) {
                vector<Real<T>> d;
                vector<T> e;
                for (int64_t i = 0; i < n; ++i) {
                    // The pivots are real even for complex kinds, and powers of two, so dividing
                    // by them is exact.
                    d.push_back(static_cast<Real<T>>(i % 3 ? 2 : 0.25));
                    e.push_back(number<T>(i));
                }
                Columns<T> x(n, count);
                x.change([&](T* b) {
                    // Undoes the last steps of the solve first: the side diagonal, then the
                    // division by d. b[i + 1] must still be old here, hence the way down.
                    for (int64_t i = 0; i < n; ++i) {
                        if (i + 1 < n) b[i] += (upper ? e[i] : zyn::conj(e[i])) * b[i + 1];
                        b[i] = d[i] * b[i];
                    }
                    // The other factor is the conjugate transpose of the first. It goes upwards,
                    // so that b[i - 1] is still old.
                    for (int64_t i = n - 1; i > 0; --i) b[i] += (upper ? zyn::conj(e[i - 1]) : e[i - 1]) * b[i - 1];
                });
                // The real routines have no argument for the triangle. if constexpr is needed, as
                // the other call wouldn't compile; for real kinds both values of upper give the
                // same system.
                if constexpr (Complex<T>)
                    Solvers<T>::ptts2(&upper, &n, &count, d.data(), e.data(), x.b.data(), &x.ld);
                else
                    Solvers<T>::ptts2(&n, &count, d.data(), e.data(), x.b.data(), &x.ld);
                EXPECT_EQ(x.error(Columns<T>(n, count)), 0) << n << ' ' << count << ' ' << upper;
            }
}

template <class R, class Solve>
void check_small_solver(Solve solve)
{
    for (int64_t n : {1, 2, 3, 12})
        for (int64_t count : {0, 1, 2, 5}) {
            Dominant<R> a(n);
            // A small diagonal, so that rows are interchanged, and every third row stays.
            for (int64_t i = 0; i < n; ++i) {
                a.d[i] = static_cast<R>(i % 3 ? 0.25 : 3);
                a.dl[i] = static_cast<R>(i % 2 ? 1 : -2);
            }
            Columns<R> x(n, count);
            // Has to come before the call, which gets the diagonals of a as writable arrays.
            x.change([&](R* column) { a.multiply('N', column, n); });
            int64_t info = -1;
            solve(&n, &count, a.dl.data(), a.d.data(), a.du.data(), x.b.data(), &x.ld, &info);
            EXPECT_EQ(info, 0);
            EXPECT_LT(x.error(Columns<R>(n, count)), 100 * tolerance<R>) << n << ' ' << count;
        }
    // The second pivot is 0, and nothing below it could replace it.
    const int64_t n = 3, one = 1;
    // Eliminating the first column leaves 1 - 1 * 1 = 0 as the second pivot, whether or not the
    // equal first elements are swapped, and dl[1] is 0 too.
    R dl[] = {1, 0}, d[] = {1, 1, 1}, du[] = {1, 1}, b[] = {1, 2, 3};
    int64_t info = -1;
    solve(&n, &one, dl, d, du, b, &n, &info);
    EXPECT_EQ(info, 2);
}
TEST(Tridiagonal, SmallSolver)
{
    check_small_solver<float>(zyn_lapack_ps_sgtsv_small);
    check_small_solver<double>(zyn_lapack_ps_dgtsv_small);
}

}  // namespace
