// Factorizations of small matrices.
#include <cfenv>
#include <cmath>

#include "blas/level2/matrix.h"
#include "zyn/lapack.h"

namespace {

using namespace level2_tests;
using std::vector;

// Finds the two routines of an element type. It has no general definition, so a type without
// routines does not compile.
template <class T>
struct Factorizations;
// Pastes the letter into the type and both names: s gives zyn_lapack_ps_spotrf_l_small for zyn_s.
#define FACTORIZATIONS(p)                                                                                         \
    template <>                                                                                                   \
    struct Factorizations<zyn_##p> {                                                                              \
        static constexpr auto lower = zyn_lapack_ps_##p##potrf_l_small, upper = zyn_lapack_ps_##p##potrf_u_small; \
    };
FACTORIZATIONS(s)
FACTORIZATIONS(d)
FACTORIZATIONS(c)
FACTORIZATIONS(z)

template <class T>
class Cholesky : public testing::Test {
};
TYPED_TEST_SUITE(Cholesky, Kinds);

/// Small whole numbers, and powers of 2 on the diagonal: everything is exact.
template <class T>
T factor(int64_t i, int64_t j)
{
    // The shift binds less tightly than the remainder, so the diagonal runs 1, 2, 4, 1, 2, 4.
    // Dividing by these loses no bits, which allows the test to compare with ==.
    return i < j ? T() : i == j ? zyn::number<T>(Real<T>(1 << i % 3)) : number<T>(i + 3 * j);
}

TYPED_TEST(Cholesky, GivesBackTheFactor)
{
    using T = TypeParam;
    for (const int64_t n : {0, 1, 2, 3, 7, 12, 33, 70})
        for (const bool upper : {false, true})
            for (const int64_t failing : {int64_t(-1), n / 2}) {
                // A failing pivot sits at n / 2 and needs at least one column before it, so
                // shorter matrices only run without failure.
                if (failing >= 0 && n < 2) continue;
                const int64_t ld = n + 1;
                // Indices are those of the lower triangle throughout; for the upper one the place
                // is transposed.
                const auto place = [&](int64_t i, int64_t j) { return upper ? j + i * ld : i + j * ld; };
                Guarded<T> a(ld * n);
                // The other triangle and the spare row below each column stay NaN, so reading them
                // would spoil the result.
                for (T& x : a) x = nan<T>();
                for (int64_t j = 0; j < n; ++j)
                    for (int64_t i = j; i < n; ++i) {
                        T sum = {};
                        // The matrix is the factor times its conjugate transpose. The sum ends at
                        // j because the factor is 0 above the diagonal.
                        for (int64_t l = 0; l <= j; ++l) sum += factor<T>(i, l) * zyn::conj(factor<T>(j, l));
                        if constexpr (Complex<T>)
                            if (i == j) sum.im = 3;  // never read
                        a[place(i, j)] = upper ? zyn::conj(sum) : sum;
                    }
                if (failing >= 0) {
                    T& x = a[place(failing, failing)];
                    const T root = factor<T>(failing, failing);
                    // Without the square of its root the element equals what the columns before
                    // take away, which leaves exactly 0. Setting it to 0 for odd n leaves a
                    // negative pivot.
                    x = n % 2 ? T() : x - root * root;  // a pivot below 0, or 0 itself
                }
                const vector<T> before(a.begin(), a.end());
                // Success leaves info alone, so the -5 has to survive; a failure at index 3
                // reports 4. The letter passed names no triangle, since the routine itself decides
                // that, and for n = 0 the leading dimension is null and must not be read.
                int64_t info = -5;
                // Clears the flag so that only a division inside the routine can set it: a zero
                // pivot has to be noticed before anything is divided by it.
                std::feclearexcept(FE_DIVBYZERO);
                (upper ? Factorizations<T>::upper : Factorizations<T>::lower)("?", &n, a.data(), n > 0 ? &ld : nullptr,
                                                                              &info);
                EXPECT_EQ(info, failing < 0 ? -5 : failing + 1);
                EXPECT_FALSE(std::fetestexcept(FE_DIVBYZERO)) << "a program may trap it";
                for (int64_t j = 0; j < n; ++j)
                    for (int64_t i = j; i < n; ++i) {
                        // After a failure the columns before the failing one hold the factor, and
                        // those from it on are as they were. The failing pivot is the exception:
                        // it holds the reduced value, which is not positive.
                        const T found = a[place(i, j)];
                        const T expected = upper ? zyn::conj(factor<T>(i, j)) : factor<T>(i, j);
                        if (failing >= 0 && i == failing && j == failing)
                            EXPECT_TRUE(zyn::real(found) <= 0 && zyn::imag(found) == 0);
                        else
                            EXPECT_TRUE(found == (failing >= 0 && j >= failing ? before[place(i, j)] : expected))
                                << n << " upper " << upper << " at " << i << ' ' << j;
                    }
            }
}

template <class R, class Routine>
void check_indefinite(Routine lower, Routine upper)
{
    for (const int64_t n : {1, 2, 3, 5, 9, 24})
        for (int seed = 0; seed < 20; ++seed)
            for (const bool is_upper : {false, true}) {
                // In the order of elimination: the upper triangle is read backwards.
                const int64_t ld = n + 1;
                // The upper triangle is turned by half a circle: for n = 3 the element (2, 0) lies
                // in row 0 of column 2. One reconstruction then serves both routines.
                const auto place = [&](int64_t i, int64_t j) {
                    return is_upper ? (n - 1 - i) + (n - 1 - j) * ld : i + j * ld;
                };
                Guarded<R> a(ld * n);
                for (R& x : a) x = NAN;
                vector<double> original(n * n);
                for (int64_t j = 0; j < n; ++j)
                    for (int64_t i = j; i < n; ++i) {
                        // Whole numbers from -8 to 8 that depend on place and seed. Odd seeds
                        // clear the diagonal, which leads to blocks of order 2.
                        const int64_t mixed = (i * 37 + j * 101 + seed * 53) * 2654435761 % 1009;
                        original[i + j * n] = a[place(i, j)] = R(i == j && seed % 2 ? 0 : mixed % 17 - 8);
                    }
                vector<int64_t> ipiv(n);
                // info is not judged, as a zero pivot can still multiply back to the matrix. The
                // letter in the call contradicts the routine, which must go by its own triangle.
                int64_t info = -1;
                (is_upper ? upper : lower)(is_upper ? "L" : "U", &n, a.data(), &ld, ipiv.data(), &info);

                // The steps backwards: the block's share goes back to the matrix behind it, then rows change places.
                vector<double> s(n * n);
                for (int64_t k = n; k > 0;) {
                    const auto recorded = [&](int64_t i) { return ipiv[is_upper ? n - 1 - i : i]; };
                    // A negative entry marks a block of order 2. The walk goes from the last block
                    // to the first, undoing the elimination.
                    const int64_t order = recorded(k - 1) < 0 ? 2 : 1;
                    k -= order;
                    // Entries count rows from 1, and for the upper triangle they are mirrored too:
                    // with n = 5 an entry of 2 means index 3 here.
                    const int64_t seen = std::abs(recorded(k)), row = is_upper ? n - seen : seen - 1;
                    const auto l = [&](int64_t i, int64_t c) { return double(a[place(i, k + c)]); };
                    // Only one triangle of the block is stored, so the larger index has to come
                    // first.
                    const auto d = [&](int64_t p, int64_t q) { return l(k + std::max(p, q), std::min(p, q)); };
                    const auto unit = [&](int64_t i, int64_t c) {
                        // Inside the block the factor is the identity, since those places hold the
                        // block itself.
                        return i < k + order ? double(i == k + c) : l(i, c);
                    };
                    for (int64_t j = k; j < n; ++j)
                        for (int64_t i = j; i < n; ++i)
                            for (int64_t p = 0; p < order; ++p)
                                for (int64_t q = 0; q < order; ++q) s[i + j * n] += unit(i, p) * d(p, q) * unit(j, q);
                    // In a block of order 2 it is the second row that was exchanged.
                    const int64_t own = k + order - 1;
                    const auto at = [&](int64_t i, int64_t j) -> double& {
                        return s[std::max(i, j) + std::min(i, j) * n];
                    };
                    if (row != own) {
                        // Rows and columns change places together in the one stored triangle. The
                        // element where own and row cross maps to itself and stays. Columns before
                        // k have not been added yet, so the loop starts at k.
                        for (int64_t i = k; i < n; ++i)
                            if (i != own && i != row) std::swap(at(i, own), at(i, row));
                        std::swap(at(own, own), at(row, row));
                    }
                }
                for (int64_t j = 0; j < n; ++j)
                    for (int64_t i = j; i < n; ++i)
                        ASSERT_NEAR(s[i + j * n], original[i + j * n], sizeof(R) == 4 ? 2e-3 : 1e-11)
                            << n << " seed " << seed << " upper " << is_upper << " at " << i << ' ' << j;
            }
}
TEST(Indefinite, GivesBackTheMatrix)
{
    check_indefinite<float>(zyn_lapack_ps_ssytrf_l_small, zyn_lapack_ps_ssytrf_u_small);
    check_indefinite<double>(zyn_lapack_ps_dsytrf_l_small, zyn_lapack_ps_dsytrf_u_small);
}

TEST(Indefinite, PivotsAndZeroColumns)
{
    const auto run = [](bool upper, vector<double> a, vector<int64_t> expected) {
        const int64_t n = std::lround(std::sqrt(a.size()));
        // One place more than the pivots takes info, so a single comparison covers both.
        vector<int64_t> found(n + 1);
        (upper ? zyn_lapack_ps_dsytrf_u_small : zyn_lapack_ps_dsytrf_l_small)("", &n, a.data(), &n, found.data(),
                                                                              &found[n]);
        EXPECT_EQ(found, expected) << "pivots, then info";
    };
    run(false, {0, 1, 1, 0}, {-2, -2, 0});
    run(true, {0, 1, 1, 0}, {-1, -1, 0});
    // The 10 on the diagonal outweighs the 4 beside it, so rows 1 and 2 are exchanged and both
    // steps remain of order 1.
    run(false, {1, 4, 4, 10}, {2, 2, 0});
    run(false, {0}, {1, 1});
    // Of equal elements the first one counts, from either end.
    run(false, {0, 2, 2, 2, 5, 0, 2, 0, 5}, {2, 3, 3, 0});
    // The lower row number wins in both runs: 2 before 3 in the first column, 1 before 2 in the
    // last. The upper pivots are therefore no mirror image of the lower ones.
    run(true, {5, 0, 2, 0, 5, 2, 2, 2, 0}, {1, 2, 1, 0});
    vector<double> diagonal(36);
    // Rows 2 and 5, counted from 1, stay zero. The elimination goes on past them, and info names
    // the first one met: 2 from the top, 5 from the bottom.
    for (const int i : {0, 2, 3, 5}) diagonal[i * 7] = 1;
    run(false, diagonal, {1, 2, 3, 4, 5, 6, 2});
    run(true, diagonal, {1, 2, 3, 4, 5, 6, 5});
}

}  // namespace
