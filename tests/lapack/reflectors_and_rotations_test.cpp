// Reflectors and rotations on small whole numbers, against their formulas.
#include "blas/level2/matrix.h"
#include "zyn/lapack.h"

namespace {

using namespace level2_tests;
using std::vector;

// Applies reflectors and rotations to whole numbers and compares with results worked out one
// element at a time. Turns gives the rotation routines and the short reflectors common names for
// the four kinds of number, while check_reflector takes its routine as an argument. The expected
// values are always computed before the call, because the routines work in place. Comparison is
// with ==, so the data have to stay small enough for exact arithmetic.
template <class T>
struct Turns;
// The position in sequences carries meaning for SequencesOfRotations: odd entries run backwards,
// and each half of the index names the pair of rows, v, t or b. All six share the signature of the
// first.
#define TURNS(p)                                                                                    \
    template <>                                                                                     \
    struct Turns<zyn_##p> {                                                                         \
        static constexpr auto rot2 = zyn_lapack_ps_##p##rot2;                                       \
        static constexpr auto rot3 = zyn_lapack_ps_##p##rot3;                                       \
        static constexpr auto lartv = zyn_lapack_ps_##p##lartv;                                     \
        static constexpr decltype(&zyn_lapack_ps_##p##lasr_lvf) sequences[] = {                     \
            zyn_lapack_ps_##p##lasr_lvf, zyn_lapack_ps_##p##lasr_lvb, zyn_lapack_ps_##p##lasr_ltf,  \
            zyn_lapack_ps_##p##lasr_ltb, zyn_lapack_ps_##p##lasr_lbf, zyn_lapack_ps_##p##lasr_lbb}; \
    };
TURNS(s)
TURNS(d)
TURNS(c)
TURNS(z)

template <class T, class Routine>
void check_reflector(Routine larfx)
{
    // Order is the length of the reflector and others the number of vectors it is applied to, so m
    // and n change places with the side.
    for (int64_t order = 0; order <= 12; ++order)
        for (int64_t others : {0, 1, 2, 5, 9})
            for (const char* side : {"l", "R"})
                for (const int64_t offset : {0, 1}) {
                    const bool left = *side == 'l';
                    const int64_t m = left ? order : others, n = left ? others : order, ld = m + 1 + offset;
                    const T tau = number<T>(4);
                    // Up to order 10 the work array is empty: the routine has to do without it.
                    // Only orders 11 and 12 get one element for each of the others.
                    Guarded<T> c(ld * n, offset), v(order, offset), work(order > 10 ? others : 0);
                    // At least one row of NaN lies below the matrix in each column, and reading it
                    // would spoil the sums.
                    for (int64_t i = 0; i < ld * n; ++i) c[i] = i % ld < m ? number<T>(i) : nan<T>();
                    for (int64_t i = 0; i < order; ++i) v[i] = number<T>(i + 1);
                    vector<T> expected(c.begin(), c.end());
                    for (int64_t o = 0; o < others; ++o) {
                        // Walks along the reflector: down column o from the left, along row o from
                        // the right.
                        const auto at = [&](int64_t i) { return left ? i + o * ld : o + i * ld; };
                        T sum = {};
                        // From the left this is v^H c, then c loses tau v times it; from the right
                        // it is c v, then c loses tau times it and v^H. The conjugate thus changes
                        // places between the two loops.
                        for (int64_t i = 0; i < order; ++i) sum += (left ? zyn::conj(v[i]) : v[i]) * c[at(i)];
                        // Needs the finished sum, so it can't be joined with the loop above.
                        for (int64_t i = 0; i < order; ++i)
                            expected[at(i)] -= tau * (left ? v[i] : zyn::conj(v[i])) * sum;
                    }
                    larfx(side, &m, &n, v.data(), &tau, c.data(), &ld, work.data());
                    // The rows below the matrix are skipped, as NaN doesn't equal even itself.
                    for (int64_t i = 0; i < ld * n; ++i)
                        ASSERT_TRUE(i % ld >= m || c[i] == expected[i]) << side << order << ' ' << others;
                    const T none = {};
                    // With tau zero the reflector is the identity, so side, sizes and v may all be
                    // null.
                    larfx(nullptr, nullptr, nullptr, nullptr, &none, c.data(), nullptr, nullptr);
                    ASSERT_TRUE(m == 0 || n == 0 || c[0] == expected[0]) << "tau = 0 reads nothing else";
                }
}
TEST(Reflector, FromEitherSide)
{
    check_reflector<double>(zyn_lapack_ps_dlarfx);
    check_reflector<zyn_c>(zyn_lapack_ps_clarfx);
}
TEST(Reflector, OfOrderOneIsOneFactor)
{
    const int64_t one = 1;
    // Order one multiplies c by 1 - tau v v. That is 1 - 3 * 2^-54, halfway between two doubles,
    // and rounds to 1 - 2^-52. Times 1.5 it is 1.5 - 1.5 * 2^-52, again halfway, and rounds to 1.5
    // - 2^-51. The other grouping subtracts 1.125 * 2^-52 at once and rounds to 1.5 - 2^-52, so
    // the result tells them apart.
    const double v = 0x1p-27, tau = 3;
    double c = 1.5;
    zyn_lapack_ps_dlarfx("L", &one, &one, &v, &tau, &c, &one, nullptr);
    EXPECT_EQ(c, 1.5 - 0x1p-51) << "c - tau v (v c) would be 1.5 - 2^-52";
}

template <class T>
class Turn : public testing::Test {
};
TYPED_TEST_SUITE(Turn, Kinds);

TYPED_TEST(Turn, ReflectorsOfOrderTwoAndThree)
{
    using T = TypeParam;
    const T tau = number<T>(4), w2 = number<T>(2), w3 = number<T>(8);
    const int64_t unread = -7;
    // A negative n has to do nothing, like zero.
    for (int64_t n : {-1, 0, 1, 2, 3, 8, 11, 20})
        for (const int64_t offset : {0, 1, 3})
            for (const bool three : {false, true}) {
                // With an offset, y starts at another distance from a boundary than x and z.
                Guarded<T> x(n, offset), y(n, 2 * offset), z(n, offset);
                vector<T> rows[3];
                for (int64_t i = 0; i < n; ++i) {
                    const T a = x[i] = number<T>(i), b = y[i] = number<T>(i + 1), c = z[i] = number<T>(i + 2);
                    // The first factor of the reflector is an implied one, so a enters without a
                    // multiplication.
                    const T t = tau * (a + w2 * b + (three ? w3 * c : T()));
                    rows[0].push_back(a - t);
                    rows[1].push_back(b - zyn::conj(w2) * t);
                    // For order two z isn't passed at all, and its expected values are the old
                    // ones.
                    rows[2].push_back(three ? c - zyn::conj(w3) * t : c);
                }
                // Without elements the factors are null, so they must not be loaded before n is
                // checked. It returns the address of its argument, which therefore has to be a
                // variable that outlives the call.
                const auto read = [&](const T& factor) { return n > 0 ? &factor : nullptr; };
                if (three)
                    Turns<T>::rot3(&n, x.data(), &unread, y.data(), &unread, z.data(), &unread, read(tau), read(w2),
                                   read(w3));
                else
                    Turns<T>::rot2(&n, x.data(), &unread, y.data(), &unread, read(tau), read(w2));
                EXPECT_TRUE(vector<T>(x.begin(), x.end()) == rows[0] && vector<T>(y.begin(), y.end()) == rows[1] &&
                            vector<T>(z.begin(), z.end()) == rows[2])
                    << n << ' ' << offset << ' ' << three;
            }
}

TYPED_TEST(Turn, RotationForEachPair)
{
    using T = TypeParam;
    for (const int64_t n : {0, 1, 4, 13})
        for (const auto& [incx, incy, incc] : vector<std::array<int64_t, 3>>{{1, 1, 1}, {2, 1, 3}, {-2, 3, -1}}) {
            Strided<T> x(n, incx, 0), y(n, incy, 1), s(n, incc, 2);
            Strided<Real<T>> c(n, incc, 3);
            vector<T> new_x, new_y;
            for (int64_t i = 0; i < n; ++i) {
                // Both results use the old x and y. c is real even for complex kinds; only s is
                // conjugated, in the second line.
                new_x.push_back(c[i] * x[i] + s[i] * y[i]);
                new_y.push_back(c[i] * y[i] - zyn::conj(s[i]) * x[i]);
            }
            Turns<T>::lartv(&n, x.data(), &incx, y.data(), &incy, c.data(), s.data(), &incc);
            EXPECT_TRUE(x.values() == new_x && y.values() == new_y) << n << ' ' << incx;
        }
}

TYPED_TEST(Turn, SequencesOfRotations)
{
    using T = TypeParam;
    for (const int64_t m : {0, 1, 2, 3, 8})
        for (const int64_t n : {0, 1, 3, 4, 13})
            for (int which = 0; which < 6; ++which) {
                const int64_t ld = m + 1;
                Guarded<T> a(ld * n);
                Guarded<Real<T>> c(m - 1), s(m - 1);
                for (int64_t i = 0; i < ld * n; ++i) a[i] = number<T>(i);
                // m rows have m - 1 rotations, so with 0 or 1 rows the matrix stays as it is.
                for (int64_t k = 0; k < m - 1; ++k) {
                    c[k] = number<Real<T>>(k);
                    s[k] = number<Real<T>>(k + 3);
                }
                vector<T> expected(a.begin(), a.end());
                for (int64_t step = 0; step < m - 1; ++step) {
                    // Order matters, since successive rotations share a row. For m = 8 the odd
                    // entries start with rotation 6 and end with 0.
                    const int64_t k = which % 2 ? m - 2 - step : step;
                    // Rotation k turns rows k and k + 1 for the first two entries, rows 0 and k +
                    // 1 for the next two, rows k and m - 1 for the last two. With m = 8 and which
                    // = 5 the pairs are (6, 7), (5, 7) and so on to (0, 7).
                    const int64_t upper = which / 2 == 1 ? 0 : k, lower = which / 2 == 2 ? m - 1 : k + 1;
                    for (int64_t j = 0; j < n; ++j) {
                        T &u = expected[upper + j * ld], &w = expected[lower + j * ld];
                        // u is overwritten first, and w still needs its former value.
                        const T old = u;
                        u = c[k] * old + s[k] * w;
                        w = c[k] * w - s[k] * old;
                    }
                }
                Turns<T>::sequences[which](&m, &n, c.data(), s.data(), a.data(), &ld);
                // The spare row below each column is compared as well, so it has to stay
                // unchanged.
                EXPECT_TRUE(vector<T>(a.begin(), a.end()) == expected) << m << ' ' << n << ' ' << which;
            }
}

}  // namespace
