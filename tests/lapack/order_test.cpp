// Orders of additions in the panels, written out for single results. The data are fractions, so that another order
// shows in the last bits.
#include "lapack/panels.h"

namespace {

using namespace level2_tests;
using std::vector;

// Predicts results of the panel routines to the last bit by repeating their additions in a fixed
// order, and compares with ==. Product follows two entries of y, Update three entries of a panel,
// and DeepUpdate a whole array. The data cycle through fractions such as 1/3 that binary numbers
// have to round. The routines write over y, a and c, so each prediction is made before the call or
// from a copy. The expected order depends on the kind of number, the triangle and the distance
// from a boundary.
template <class T>
T fraction(int64_t i)
{
    return zyn::number<T>(Real<T>(1) / static_cast<Real<T>>(i % 11 + 3), Real<T>(1) / static_cast<Real<T>>(i % 7 + 3));
}

/// `offset` counts elements from a boundary.
template <class T>
struct Fractions : Guarded<T> {
    // The seed shifts the cycle, so that a, x and y with seeds 0, 1 and 2 differ at equal indices:
    // element 0 of x has the real part 1/4.
    Fractions(int64_t n, int64_t seed, int64_t offset = 0) : Guarded<T>(n, offset)
    {
        for (int64_t i = 0; i < n; ++i) (*this)[i] = fraction<T>(i + seed);
    }
};

template <class T>
class PanelOrder : public testing::Test {
};
TYPED_TEST_SUITE(PanelOrder, Kinds);

TYPED_TEST(PanelOrder, Product)
{
    using T = TypeParam;
    if (std::is_same_v<T, zyn_c>) return;  // any order will do
    const int64_t n = 5, k = 4, ld = 8;
    // With beta one, y enters the sums unscaled.
    const T alpha = fraction<T>(6), beta = zyn::number<T>(1);
    for (const bool upper : {false, true})
        for (const bool aligned : {true, false}) {
            Fractions<T> a(ld * n, 0), x(n, 1, !aligned), y(n, 2);
            // One product of row i with column j. Outside the stored triangle the mirrored element
            // is conjugated, and on the diagonal the real part alone counts. The product alpha *
            // x[j] is formed first, as another grouping would round differently.
            const auto term = [&](int64_t i, int64_t j) {
                if (i == j) return zyn::number<T>(zyn::real(a[i + j * ld])) * (alpha * x[j]);
                return (upper == (i < j) ? a[i + j * ld] : zyn::conj(a[j + i * ld])) * (alpha * x[j]);
            };
            // The row beside the four columns, and one of their own rows.
            const int64_t beside = upper ? 0 : 4, first = upper ? 1 : 0, own = first + 2;
            // What the row beside the columns adds to y[own] through column own. Here the matrix
            // element meets x first and alpha comes last, unlike in term.
            const T sum = alpha * (zyn::conj(a[beside + own * ld]) * x[beside]);
            // In an upper panel this sum goes in before the four terms, in a lower one after them.
            T expected[] = {y[beside], upper ? y[own] + sum : y[own]};
            for (const int64_t c : {0, 1, 2, 3}) {
                // Complex kinds take the four columns as 3, 2, 1, 0, real ones as 0, 1, 2, 3.
                expected[0] += term(beside, first + (Complex<T> ? 3 - c : c));
                // Real upper panels with x on a boundary start at the second column: 1, 2, 3, 0,
                // which are matrix columns 2, 3, 4, 1 as first is 1.
                expected[1] += term(own, first + (upper && aligned && !Complex<T> ? (c + 1) % 4 : c));
            }
            if (!upper) expected[1] += sum;
            Panels<T>::mv(upper ? "U" : "L", &n, &k, &alpha, a.data(), &ld, x.data(), nullptr, &beta, y.data());
            EXPECT_TRUE(y[beside] == expected[0]) << upper << aligned;
            EXPECT_TRUE(y[own] == expected[1]) << upper << aligned;
        }
}

TYPED_TEST(PanelOrder, Update)
{
    using T = TypeParam;
    const int64_t n = 12, k = 2, ld = 12;
    const T alpha = fraction<T>(6);
    for (const bool upper : {false, true})
        for (const bool aligned : {true, false}) {
            Fractions<T> a(ld * n, 0), x(n, 1, !aligned), y(n, 2);
            // The call overwrites a, and expect needs the old elements.
            const vector<T> before(a.begin(), a.end());
            Panels<T>::r2(upper ? "U" : "L", &n, &k, &alpha, x.data(), nullptr, y.data(), nullptr, a.data(), &ld);
            const auto expect = [&](int64_t i, int64_t j, const char* order) {
                const T with_x = x[i] * (alpha * zyn::conj(y[j])), with_y = y[i] * zyn::conj(alpha * x[j]);
                const T old = before[i + j * ld];
                // The first letter picks the order: s adds both products before the old element, x
                // adds the one with x[i] first, and any other letter the one with y[i].
                const T expected = *order == 's'   ? (with_x + with_y) + old
                                   : *order == 'x' ? (old + with_x) + with_y
                                                   : (old + with_y) + with_x;
                EXPECT_TRUE(a[i + j * ld] == expected) << upper << aligned << " at " << i << ',' << j << ' ' << order;
            };
            // The corner of the two columns, the first row that they share, and an inner one.
            const int64_t edge = upper ? n - 1 : 0;
            const bool wide = sizeof(T) == 16, single_complex = std::is_same_v<T, zyn_c>;
            // The upper panel holds columns 10 and 11 and has its corner at (11, 11); the lower
            // one holds columns 0 and 1, with the corner at (0, 0).
            expect(edge, edge, wide || (upper && aligned) ? "x first" : "y first");
            if (upper)
                expect(0, n - 1, single_complex ? "sum first" : "x first");
            else
                expect(1, 0, sizeof(T) == 8 && !aligned ? "y first" : "x first");
            expect(6, edge, single_complex ? "sum first" : "x first");
        }
}

TYPED_TEST(PanelOrder, DeepUpdate)
{
    using T = TypeParam;
    constexpr bool real = !Complex<T>, wide = sizeof(T) == 16;
    const int64_t n = 10, k = 7, m = 5, ld = 12;
    for (const bool upper : {false, true})
        for (const bool aligned : {true, false}) {
            if (wide && !aligned) continue;  // these lie on a boundary in any case
            // Only a is moved off the boundary. k is the depth of the update, and m counts the
            // columns of c that change.
            Guarded<T> a(ld * k, !aligned), b(ld * k), c(ld * n);
            for (int64_t i = 0; i < ld * k; ++i) a[i] = fraction<T>(i), b[i] = fraction<T>(3 * i + 1);
            for (int64_t i = 0; i < ld * n; ++i) c[i] = fraction<T>(5 * i + 2);
            // A copy of all of c, so whatever lies outside the updated triangle, rows 10 and 11
            // included, is expected to stay.
            vector<T> expected(c.begin(), c.end());
            for (int64_t column = 0; column < m; ++column) {
                const int64_t j = upper ? n - 1 - column : column;  // columns pair up from the edge on
                // Five columns make two pairs and a single last one.
                const bool in_pair = column < m / 2 * 2;
                for (int64_t i = upper ? 0 : j; i < (upper ? j + 1 : n); ++i) {
                    T& x = expected[i + j * ld];
                    const auto with_a = [&](int64_t l) { x -= a[i + l * ld] * zyn::conj(b[j + l * ld]); };
                    const auto with_b = [&](int64_t l) { x -= b[i + l * ld] * zyn::conj(a[j + l * ld]); };
                    // On a real diagonal both products are equal. Doubling b is exact, so x takes
                    // one rounded addition for each depth instead of two.
                    const auto twice = [&](int64_t l) { x += (T() - b[j + l * ld] - b[j + l * ld]) * a[j + l * ld]; };
                    // The diagonal element in the first column of a pair: columns 9 and 7 above, 0
                    // and 2 below.
                    const bool corner = i == j && in_pair && column % 2 == 0;
                    const bool alone = aligned ? corner : sizeof(T) == 8 && !upper && i == 1 && j == 1;
                    if (real && alone) {
                        // The first four depths run backwards, the remaining three forwards.
                        for (const int64_t l : {3, 2, 1, 0, 4, 5, 6}) twice(l);
                    } else if (wide && upper && in_pair && !corner) {
                        // Here four products with a come before the four with b; from depth 4 on
                        // they alternate.
                        for (const int64_t l : {0, 1, 2, 3}) with_a(l);
                        for (const int64_t l : {0, 1, 2, 3}) with_b(l);
                        for (const int64_t l : {4, 5, 6}) with_a(l), with_b(l);
                    } else {
                        // Only the first four depths turn round, so places run 3, 2, 1, 0, 4, 5,
                        // 6.
                        const bool backwards = wide && !upper && corner;
                        for (int64_t l = 0; l < k; ++l) {
                            const int64_t place = backwards && l < 4 ? 3 - l : l;
                            with_a(place), with_b(place);
                        }
                    }
                }
            }
            Panels<T>::r2k(upper ? "U" : "L", nullptr, &n, &k, &m, nullptr, a.data(), &ld, b.data(), &ld, nullptr,
                           c.data(), &ld);
            for (int64_t i = 0; i < ld * n; ++i)
                ASSERT_TRUE(c[i] == expected[i]) << upper << aligned << " at " << i % ld << ',' << i / ld;
        }
}

}  // namespace
