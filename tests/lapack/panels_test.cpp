// Panels of symmetric and Hermitian matrices, and the packed update: small whole numbers against the formulas.
#include "lapack/panels.h"

namespace {

using namespace level2_tests;
using std::vector;

// Checks panel products and updates against formulas written element by element, over many sizes,
// both triangles and several offsets. Stored builds a panel whose other places hold NaN: reading
// one spoils a result, and writing one removes a NaN that Updates looks for. for_panels supplies
// the shapes, and the tests compare with ==, which relies on whole numbers small enough to add
// without rounding in any order. The packed update at the end uses the layouts of the level 2
// tests instead.
template <class T>
class Panel : public testing::Test {
};
TYPED_TEST_SUITE(Panel, Kinds);

/// The stored part of a panel; everything else holds NaN.
template <class T>
struct Stored {
    // ld has to stay declared before a, whose size is computed from it.
    int64_t n, k, ld;
    bool upper;
    Guarded<T> a;

    // k is cut to n here, while the tests pass the uncut k to the routines.
    Stored(int64_t n, int64_t k, bool upper, int64_t offset)
        : n(n), k(std::min(n, k)), ld(n + 1 + offset), upper(upper), a(ld * n, offset)
    {
        // Has to come before the numbers are filled in, as it covers the whole array.
        for (T& x : a) x = nan<T>();
        each([&](int64_t i, int64_t j) { (*this)(i, j) = number<T>(i + 3 * j); });
    }
    T& operator()(int64_t i, int64_t j) { return a[i + j * ld]; }
    template <class Body>
    void each(Body body) const
    {
        // An upper panel is the last k columns down to the diagonal, a lower one the first k from
        // the diagonal on. For n = 5 and k = 2 these are columns 3 and 4, or 0 and 1, with 9
        // elements either way.
        for (int64_t j = upper ? n - k : 0; j < (upper ? n : k); ++j)
            for (int64_t i = upper ? 0 : j; i < (upper ? j + 1 : n); ++i) body(i, j);
    }
};

/// One more column than there are counts as all of them.
template <class Body>
void for_panels(Body body)
{
    for (const int64_t n : {1, 2, 5, 12, 30, 150})
        for (const int64_t k : {int64_t(1), int64_t(2), int64_t(7), n, n + 1})
            for (const bool upper : {false, true})
                for (const int64_t offset : {0, 1, 3}) body(n, k, upper, offset);
}

template <class T>
vector<T> values(int64_t n, int64_t seed)
{
    vector<T> all;
    for (int64_t i = 0; i < n; ++i) all.push_back(number<T>(i + seed));
    return all;
}

// Passed as an increment where the vectors are in fact contiguous; a routine that stepped by it
// would leave them.
const int64_t unread = -7;

TYPED_TEST(Panel, Product)
{
    using T = TypeParam;
    const T alpha = number<T>(4);
    for_panels([&](int64_t n, int64_t k, bool upper, int64_t offset) {
        for (const T beta : {T(), zyn::number<T>(1), number<T>(8)}) {
            Stored<T> a(n, k, upper, offset);
            if constexpr (Complex<T>)
                a.each([&](int64_t i, int64_t j) {
                    // A Hermitian diagonal counts as real, so its imaginary part must not reach
                    // the result.
                    if (i == j) a(i, j).im = nan<T>().im;
                });
            const vector<T> x = values<T>(n, 1);
            Guarded<T> y(n, offset);
            vector<T> expected(n);
            for (int64_t i = 0; i < n; ++i) {
                // With beta zero y has to be overwritten and not scaled, since zero times NaN is
                // still NaN.
                y[i] = beta == T() ? nan<T>() : number<T>(i);
                if (beta != T()) expected[i] = beta * y[i];
            }
            a.each([&](int64_t i, int64_t j) {
                // The diagonal counts once. An element off it counts twice, for its own row and,
                // conjugated, for the mirrored one.
                if (i == j) return void(expected[i] += alpha * (zyn::real(a(i, j)) * x[i]));
                expected[i] += alpha * (a(i, j) * x[j]);
                expected[j] += alpha * (zyn::conj(a(i, j)) * x[i]);
            });
            Panels<T>::mv(upper ? "u" : "L", &n, &k, &alpha, a.a.data(), &a.ld, x.data(), &unread, &beta, y.data());
            // Inside a lambda ASSERT leaves only that lambda, so the next panel is still tried.
            ASSERT_TRUE(vector<T>(y.begin(), y.end()) == expected)
                << n << " panel " << k << " upper " << upper << " at " << offset;
        }
    });
    const int64_t n = 1, none = 0;
    T y = alpha;
    // Only the counts and y are given; a look at anything else would go through a null pointer.
    Panels<T>::mv(nullptr, &n, &none, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &y);
    Panels<T>::r2k(nullptr, nullptr, &n, &n, &none, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &y, nullptr);
    EXPECT_TRUE(y == alpha) << "without columns y stays, and nothing else is read";
}

TYPED_TEST(Panel, Updates)
{
    using T = TypeParam;
    const T alpha = number<T>(4);
    for_panels([&](int64_t n, int64_t k, bool upper, int64_t offset) {
        Stored<T> a(n, k, upper, offset), expected(n, k, upper, offset);
        const vector<T> x = values<T>(n, 1), y = values<T>(n, 2);
        a.each([&](int64_t i, int64_t j) {
            // The second product is the conjugate transpose of the first, which keeps the matrix
            // Hermitian.
            expected(i, j) += alpha * (x[i] * zyn::conj(y[j])) + zyn::conj(alpha) * (y[i] * zyn::conj(x[j]));
        });
        Panels<T>::r2(upper ? "U" : "l", &n, &k, &alpha, x.data(), &unread, y.data(), &unread, a.a.data(), &a.ld);
        a.each([&](int64_t i, int64_t j) {
            ASSERT_TRUE(a(i, j) == expected(i, j))
                << n << " panel " << k << " upper " << upper << " at " << i << ',' << j;
        });

        // Each depth continues from the result of the one before, in a as in expected. Taken by
        // fours, the depths leave 1, 0, 2 and 1 over.
        for (const int64_t depth : {1, 4, 6, 37}) {
            // For offsets 0, 1 and 3 the two leading dimensions differ, so mixing them up shows.
            const int64_t lda = n + offset, ldb = n + 2;
            const vector<T> p = values<T>(lda * depth, 3), q = values<T>(ldb * depth, 4);
            a.each([&](int64_t i, int64_t j) {
                for (int64_t l = 0; l < depth; ++l)
                    expected(i, j) -=
                        p[i + l * lda] * zyn::conj(q[j + l * ldb]) + q[i + l * ldb] * zyn::conj(p[j + l * lda]);
            });
            Panels<T>::r2k(upper ? "U" : "l", nullptr, &n, &depth, &k, nullptr, p.data(), &lda, q.data(), &ldb, nullptr,
                           a.a.data(), &a.ld);
            a.each([&](int64_t i, int64_t j) {
                ASSERT_TRUE(a(i, j) == expected(i, j))
                    << n << " panel " << k << " upper " << upper << " depth " << depth;
            });
        }
        for (int64_t place = 0; place < a.a.size(); ++place)
            ASSERT_EQ(a.a[place] != a.a[place], expected.a[place] != expected.a[place]) << "outside the panel";
    });
}

TEST(PackedUpdate, ComplexSymmetric)
{
    const zyn_c alpha = {2, 1};
    for (const int64_t n : {0, 1, 2, 9})
        for (const int64_t incx : {1, -2})
            for (const bool upper : {false, true}) {
                const Layout layout = Layout::triangle(Storage::packed, upper, n, n);
                Guarded<zyn_c> a(layout.size());
                layout.fill(a, [](int64_t i, int64_t j) { return number<zyn_c>(i + 3 * j); });
                vector<zyn_c> expected(a.begin(), a.end());
                Strided<zyn_c> x(n, incx, 1);
                // No factor is conjugated, as the matrix is symmetric and not Hermitian; its
                // diagonal may be complex.
                for (int64_t j = 0; j < n; ++j)
                    for (int64_t i = 0; i < n; ++i)
                        if (layout.has(i, j)) expected[layout.place(i, j)] += alpha * (x[i] * x[j]);
                zyn_lapack_ps_cspr(upper ? "u" : "L", &n, &alpha, x.data(), &incx, a.data());
                EXPECT_TRUE(vector<zyn_c>(a.begin(), a.end()) == expected) << n << ' ' << incx << ' ' << upper;
            }
}

}  // namespace
