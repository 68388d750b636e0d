// Trigonometric transforms against their sums, and what the calls refuse or warn of.
#include <gtest/gtest.h>

#include <cmath>
#include <numbers>
#include <random>
#include <vector>

#include "support/guarded.h"
#include "zyn/pde.h"

namespace {

// Checks the six trigonometric transforms, forward and backward, in double and float. Each run
// goes through init, changes to ipar or dpar, commit, the transforms in place and free, all
// sharing the same arrays, status and handle. Short lines are compared with sums written out term
// by term, long ones with double precision or with a single wave that has a closed form. The
// remaining tests alter parameters, the table or the handle and check the status that comes back.
constexpr double pi = std::numbers::pi;

template <class R>
struct Calls;
// Gives the templates below one name per stage for both number types; k is the letter in the
// library's names.
#define CALLS(k, R)                                                               \
    template <>                                                                   \
    struct Calls<R> {                                                             \
        static constexpr auto init = zyn_pdett_##k##_init_trig_transform;         \
        static constexpr auto commit = zyn_pdett_##k##_commit_trig_transform;     \
        static constexpr auto forward = zyn_pdett_##k##_forward_trig_transform;   \
        static constexpr auto backward = zyn_pdett_##k##_backward_trig_transform; \
    };
CALLS(d, double)
CALLS(s, float)

/// Element k of the unscaled transform of the numbers that the kind reads.
template <class R>
double sum(int kind, bool forward, const R* x, int n, int k)
{
    double result = 0;
    for (int j = 0; j <= n; ++j) {
        // Only the cosine kind, 1, counts its two end numbers once; the 2 of the other kinds is
        // not used here.
        const double a = j, b = k, half = kind == 1 && (j == 0 || j == n) ? 1 : 2;
        // Leaves before x[n] is read, since all kinds but the cosine have just n numbers and the
        // array may end there.
        if (j == n && kind != 1) break;
        // The sine is 0 at j = 0, so x[0] has no influence.
        if (kind == 0) result += 2 * x[j] * std::sin(pi * a * b / n);
        if (kind == 1) result += half * x[j] * std::cos(pi * a * b / n);
        // Forward the first number counts once and the results sit at half steps; backward the
        // numbers do, and all count twice. For n = 2 and x = {1, 1}, result 0 forward is 1 + 2 ·
        // cos(π / 4) ≈ 2.414.
        if (kind == 2)
            result += forward ? (j ? 2 : 1) * x[j] * std::cos(pi * a * (2 * b + 1) / (2 * n))
                              : 2 * x[j] * std::cos(pi * b * (2 * a + 1) / (2 * n));
        // The mirror image of kind 2: here it is the last number that counts once in the forward
        // direction.
        if (kind == 3)
            result += forward ? (j == n - 1 ? 1 : 2) * x[j] * std::sin(pi * (a + 1) * (2 * b + 1) / (2 * n))
                              : 2 * x[j] * std::sin(pi * (b + 1) * (2 * a + 1) / (2 * n));
        // Kinds 4 and 5 have half steps on both sides, so forward and backward are the same sum.
        if (kind == 4) result += 2 * x[j] * std::cos(pi * (2 * a + 1) * (2 * b + 1) / (4 * n));
        if (kind == 5) result += 2 * x[j] * std::sin(pi * (2 * a + 1) * (2 * b + 1) / (4 * n));
    }
    return result;
}

template <class R>
void check_all(std::vector<int> lengths, double tolerance)
{
    std::mt19937 random(5);
    std::uniform_real_distribution<R> number(-1, 1);
    for (const int64_t n : lengths)
        for (int64_t kind = 0; kind < 6; ++kind)
            for (const bool plain : {true, false}) {
                SCOPED_TRACE(testing::Message() << "n " << n << " kind " << kind << " plain " << plain);
                // Exactly as long as the documentation says
                testing_support::Guarded<R> dpar(2 + (kind == 0   ? n / 2
                                                      : kind == 1 ? n / 2 * 2
                                                      : kind < 4  ? n + n / 2
                                                                  : 2 * n + n / 2));
                // Scaled lines of kinds 0 to 3 include both ends, n + 1 numbers. Unscaled ones
                // drop the unused end, except for the cosine, which reads both.
                testing_support::Guarded<R> f(kind > 3 || (plain && kind != 1) ? n : n + 1);
                std::vector<int64_t> ipar(11);
                int64_t status;
                zyn_dft_record* handle = nullptr;
                for (R& x : f) x = number(random);
                // These ends must be 0 in a scaled line, or commit answers with a warning instead
                // of 0.
                if (!plain && (kind == 0 || kind == 3)) f[0] = 0;
                if (!plain && (kind == 0 || kind == 2)) f[n] = 0;
                Calls<R>::init(&n, &kind, ipar.data(), dpar.data(), &status);
                // After init, which fills ipar, and before commit.
                ipar[ZYN_PDETT_UNSCALED] = plain;
                Calls<R>::commit(f.data(), &handle, ipar.data(), dpar.data(), &status);
                ASSERT_EQ(status, 0);

                // A scaled line of kind 3 starts with its zero end, so the numbers that take part
                // begin at f[1].
                R* const x = f.data() + (kind == 3 && !plain);
                // Result 0 of a sine transform is not compared, and the cosine has one result more
                // than the others.
                const int first = kind == 0, end = static_cast<int>(kind == 1 ? n + 1 : n);
                for (const bool forward : {true, false}) {
                    // The transform overwrites f, so the sums need a copy. The backward round
                    // starts from the results of the forward one, under the same commit.
                    const std::vector<R> before(f.begin(), f.end());
                    (forward ? Calls<R>::forward : Calls<R>::backward)(f.data(), &handle, ipar.data(), dpar.data(),
                                                                       &status);
                    ASSERT_EQ(status, 0);
                    // An unscaled pair returns the line times 2n; the factors 1 / n and 1 / 2
                    // together take that out again.
                    const double scale = plain ? 1 : forward ? 1. / static_cast<double>(n) : 0.5;
                    for (int k = first; k < end; ++k) {
                        const double expected = scale * sum(static_cast<int>(kind), forward,
                                                            before.data() + (x - f.data()), static_cast<int>(n), k);
                        ASSERT_NEAR(x[k], expected, tolerance * scale * static_cast<double>(n * n))
                            << (forward ? "forward " : "backward ") << k;
                    }
                }
                zyn_pdett_free_trig_transform(&handle, ipar.data(), &status);
                EXPECT_EQ(status, 0);
                EXPECT_EQ(handle, nullptr);
                // Errors would otherwise be printed; the transform below is meant to fail, since
                // free has set the handle to null.
                ipar[ZYN_PDETT_ERRORS] = 0;
                Calls<R>::forward(f.data(), &handle, ipar.data(), dpar.data(), &status);
                EXPECT_EQ(status, ZYN_PDE_TRANSFORM_FAILED);
            }
}

TEST(TrigonometricTransform, ComputesItsSums)
{
    // Both even and odd lengths, from 2 on, the shortest that is accepted: RefusesAndWarns has 1
    // turned down.
    check_all<double>({2, 3, 4, 5, 6, 7, 8, 9, 15, 16, 31, 32, 100}, 1e-13);
    check_all<float>({2, 3, 4, 5, 6, 7, 8, 9, 10, 12, 14, 15, 16, 33, 100}, 3e-6);
}

/// Result 1 of a cosine transform adds up from the middle: first two large terms go, then a small one comes.
TEST(TrigonometricTransform, KeepsTheOrderOfItsFirstSum)
{
    const int64_t n = 6, kind = ZYN_PDETT_COSINE;
    int64_t ipar[11], status;
    double dpar[2 + n], x[n + 1] = {};
    zyn_dft_record* handle = nullptr;
    zyn_pdett_d_init_trig_transform(&n, &kind, ipar, dpar, &status);
    ipar[ZYN_PDETT_UNSCALED] = 1;
    zyn_pdett_d_commit_trig_transform(x, &handle, ipar, dpar, &status);
    // Points into dpar, so it may be read only once the table is there. The input below is built
    // from these very entries, which lets the large terms cancel exactly.
    const double* const cosines = dpar + ZYN_PDETT_TABLE;
    x[0] = -0x1p60 * cosines[2], x[1] = 0.5, x[2] = 0x1p59;
    zyn_pdett_d_forward_trig_transform(x, &handle, ipar, dpar, &status);
    // Result 1 is x[0] + 2 · x[1] · cos(π / 6) + 2 · x[2] · cos(π / 3), so only cos(π / 6) ≈ 0.866
    // remains. Added between the large terms it would vanish: doubles near 2^59 lie 128 apart.
    EXPECT_EQ(x[1], cosines[0]);
    zyn_pdett_free_trig_transform(&handle, ipar, &status);
}

/// The unscaled transform of x.
template <class R>
std::vector<R> transformed(std::vector<R> x, int64_t kind, bool forward)
{
    // x has n + 1 numbers for every kind, whether or not the last one is read.
    const int64_t n = static_cast<int64_t>(x.size()) - 1;
    // Room for the longest table, that of kinds 4 and 5, so one size serves all kinds.
    std::vector<R> dpar(5 * n / 2 + 2);
    std::vector<int64_t> ipar(11);
    int64_t status;
    zyn_dft_record* handle;
    Calls<R>::init(&n, &kind, ipar.data(), dpar.data(), &status);
    ipar[ZYN_PDETT_UNSCALED] = 1;
    Calls<R>::commit(x.data(), &handle, ipar.data(), dpar.data(), &status);
    (forward ? Calls<R>::forward : Calls<R>::backward)(x.data(), &handle, ipar.data(), dpar.data(), &status);
    EXPECT_EQ(status, 0);
    zyn_pdett_free_trig_transform(&handle, ipar.data(), &status);
    return x;
}

TEST(TrigonometricTransform, SinglePrecisionKeepsItsDigitsInLongLines)
{
    std::mt19937 random(7);
    std::uniform_real_distribution<float> number(-1, 1);
    for (const int64_t n : {1023, 1024, 5000})
        for (int64_t kind = 0; kind < 6; ++kind)
            for (const bool forward : {true, false}) {
                SCOPED_TRACE(testing::Message() << "n " << n << " kind " << kind << " forward " << forward);
                std::vector<float> x(n + 1);
                for (float& value : x) value = number(random);
                // The same numbers, widened without rounding, so the difference is the error of
                // the float transform.
                const std::vector<double> expected =
                    transformed(std::vector<double>(x.begin(), x.end()), kind, forward);
                x = transformed(x, kind, forward);
                double off = 0, all = 0;
                // Element n is left out because only the cosine kind has a result there.
                for (int64_t k = 0; k < n; ++k) {
                    off += std::pow(x[k] - expected[k], 2);
                    all += std::pow(expected[k], 2);
                }
                // The error relative to the whole line. Kinds 0 and 1 are allowed more than the
                // others.
                EXPECT_LT(std::sqrt(off / all), kind < 2 ? 2e-5 : 3e-7);
            }
}

TEST(TrigonometricTransform, DoublePrecisionKeepsItsDigitsInLongLines)
{
    for (const int64_t n : {4999, 5000})
        for (int64_t kind = ZYN_PDETT_STAGGERED_COSINE; kind <= ZYN_PDETT_SINE_4; ++kind) {
            std::vector<double> x(n + 1);
            // With a single 1 in the line the backward sum has one term, a plain wave in k whose
            // values are known.
            x[n / 3] = 1;
            x = transformed(x, kind, false);
            for (int64_t k = 0; k < n; ++k) {  // a wave; its angle in parts of π/4n
                const int64_t a = 2 * (n / 3) + 1, b = kind < ZYN_PDETT_COSINE_4 ? 2 * k + 2 * (kind & 1) : 2 * k + 1;
                // 8n parts make a full turn, so the remainder is taken exactly, in integers,
                // before any rounding. For n = 5000, kind 4 and k = 4999: 3333 · 9999 = 33326667,
                // which leaves 6667 of 40000 parts.
                const double angle = pi / static_cast<double>(4 * n) * static_cast<double>(a * b % (8 * n));
                ASSERT_NEAR(x[k], 2 * (kind & 1 ? std::sin(angle) : std::cos(angle)), 1e-14)
                    << "n " << n << " kind " << kind << " element " << k;
            }
        }
}

TEST(TrigonometricTransform, TellsOfAZeroAmongItsDivisors)
{
    const int64_t n = 17;
    for (int64_t kind = ZYN_PDETT_STAGGERED_COSINE; kind <= ZYN_PDETT_SINE_4; ++kind)
        for (int64_t k = 0; k < n / 2; ++k) {
            std::vector<double> dpar(5 * n / 2 + 2), f(n + 1);
            int64_t ipar[11], status;
            zyn_dft_record* handle;
            zyn_pdett_d_init_trig_transform(&n, &kind, ipar, dpar.data(), &status);
            ipar[ZYN_PDETT_ERRORS] = 0;
            zyn_pdett_d_commit_trig_transform(f.data(), &handle, ipar, dpar.data(), &status);
            // The divisors are the last n / 2 entries of the table, after n entries for kinds 2
            // and 3 and 2n for kinds 4 and 5. The zero goes in after commit, which writes the
            // table.
            dpar[ZYN_PDETT_TABLE + (kind < ZYN_PDETT_COSINE_4 ? n : 2 * n) + k] = 0;
            zyn_pdett_d_forward_trig_transform(f.data(), &handle, ipar, dpar.data(), &status);
            EXPECT_EQ(status, ZYN_PDE_ZERO_DIVISOR) << "kind " << kind << ", divisor " << k;
            zyn_pdett_free_trig_transform(&handle, ipar, &status);
        }
}

TEST(TrigonometricTransform, RefusesAndWarns)
{
    struct Case {
        const char* what;
        int64_t n, kind;
        // Applied between init and commit, to make the one change that the case is about.
        void (*change)(int64_t* ipar, double* dpar, double* f);
        int64_t status;
    };
    using I = int64_t*;
    using D = double*;
    // Kinds differ in what they check: a number at the low end matters for kind 3 but not for kind
    // 2, and the cosine has no use for a tolerance.
    const Case cases[] = {
        {"too short", 1, 0, [](I, D, D) {}, ZYN_PDE_BAD_PARAMETER},
        {"no such kind", 8, 6, [](I, D, D) {}, ZYN_PDE_BAD_PARAMETER},
        {"out of turn", 8, 0, [](I ipar, D, D) { ipar[ZYN_PDETT_STATUS] = 1; }, ZYN_PDE_OUT_OF_TURN},
        {"an end is not 0", 8, 0, [](I, D, D f) { f[8] = 1; }, ZYN_PDE_WARNING},
        {"an end that may be anything", 8, 2, [](I, D, D f) { f[0] = 1; }, 0},
        {"a negative tolerance", 8, 2, [](I, D dpar, D) { dpar[0] = -1; }, ZYN_PDE_REPLACED},
        {"no tolerance needed", 8, 1, [](I, D dpar, D) { dpar[0] = -1; }, 0},
        {"both", 8, 3, [](I ipar, D, D f) { f[0] = 1, ipar[ZYN_PDETT_USER_THREADS] = -3; }, 11},
        {"too many threads", 8, 0, [](I ipar, D, D) { ipar[ZYN_PDETT_USER_THREADS] = int64_t{1} << 31; },
         ZYN_PDE_TRANSFORM_FAILED},
    };
    for (const Case& c : cases) {
        SCOPED_TRACE(c.what);
        // Enough for each case: with n = 8 the longest table takes 2 + 16 + 4 = 22 numbers, and a
        // line at most 9.
        std::vector<double> dpar(100), f(9);
        std::vector<int64_t> ipar(11);
        int64_t status;
        zyn_dft_record* handle = nullptr;
        zyn_pdett_d_init_trig_transform(&c.n, &c.kind, ipar.data(), dpar.data(), &status);
        // Before change is called, so that a case may still override these entries.
        ipar[ZYN_PDETT_ERRORS] = ipar[ZYN_PDETT_WARNINGS] = 0;
        c.change(ipar.data(), dpar.data(), f.data());
        zyn_pdett_d_commit_trig_transform(f.data(), &handle, ipar.data(), dpar.data(), &status);
        EXPECT_EQ(status, c.status);
        EXPECT_EQ(ipar[ZYN_PDETT_STATUS], c.status);
        if (c.status) {
            // A commit that ends with a mere warning also blocks the transform: any status but 0
            // does.
            zyn_pdett_d_forward_trig_transform(f.data(), &handle, ipar.data(), dpar.data(), &status);
            EXPECT_EQ(status, ZYN_PDE_OUT_OF_TURN);
        }
        // The handle started as null, so it shows how far commit came: bad parameters and a wrong
        // stage are refused before anything is built.
        const bool built = handle;  // also where the commit failed after that
        EXPECT_EQ(built, c.status >= 0 || c.status == ZYN_PDE_TRANSFORM_FAILED);
        zyn_pdett_free_trig_transform(&handle, ipar.data(), &status);
        EXPECT_EQ(status, built ? 0 : ZYN_PDE_TRANSFORM_FAILED);
    }

    const int64_t n = 8, kind = 0;
    std::vector<double> dpar(100), f(9);
    std::vector<int64_t> ipar(11);
    int64_t status;
    zyn_pdett_d_init_trig_transform(&n, &kind, ipar.data(), dpar.data(), &status);
    ipar[ZYN_PDETT_ERRORS] = 0;
    // Without a place for the handle commit must fail, but it does so only after writing the
    // table.
    zyn_pdett_d_commit_trig_transform(f.data(), nullptr, ipar.data(), dpar.data(), &status);
    EXPECT_EQ(status, ZYN_PDE_TRANSFORM_FAILED);
    // dpar started as zeros, so the 1 can only have been written by the calls. Entry 3 is the last
    // of n / 2 = 4, sin(4π / 8), which is exactly 1.
    EXPECT_EQ(dpar[ZYN_PDETT_TABLE + 3], 1) << "the table is written";

    // Turns the messages on again, so that free reports the null handle in words as well as by its
    // status.
    ipar[ZYN_PDETT_ERRORS] = 1;
    zyn_dft_record* none = nullptr;
    testing::internal::CaptureStdout();
    zyn_pdett_free_trig_transform(&none, ipar.data(), &status);
    EXPECT_EQ(testing::internal::GetCapturedStdout(),
              "\nTrigonometric transforms\nError:\n"
              "the Fourier transform failed: this is no descriptor, or it is damaged\n\n");
}

}  // namespace
