// Division: n = q d + r with the quotient rounded three ways.
#include <csignal>

#include "numbers.h"

namespace {

// The functions of one rounding mode, so that the tests can run the same checks over all three.
// The forms that take a word return the magnitude of the remainder.
struct Family {
    void (*q)(BigInteger*, const BigInteger*, const BigInteger*);
    void (*r)(BigInteger*, const BigInteger*, const BigInteger*);
    void (*qr)(BigInteger*, BigInteger*, const BigInteger*, const BigInteger*);
    std::uint32_t (*q_ui)(BigInteger*, const BigInteger*, std::uint32_t);
    std::uint32_t (*r_ui)(BigInteger*, const BigInteger*, std::uint32_t);
    std::uint32_t (*qr_ui)(BigInteger*, BigInteger*, const BigInteger*, std::uint32_t);
    std::uint32_t (*ui)(const BigInteger*, std::uint32_t);
    void (*q_2exp)(BigInteger*, const BigInteger*, std::uint32_t);
    void (*r_2exp)(BigInteger*, const BigInteger*, std::uint32_t);
    int rounding;  // -1 down, 0 toward zero, 1 up
};
// The order must be that of the fields in Family. Several fields have the same type, so the
// compiler would not notice q and r exchanged.
#define FAMILY(f, rounding)                                                                                 \
    {                                                                                                       \
        zyn_gmp___gmpz_##f##_q, zyn_gmp___gmpz_##f##_r, zyn_gmp___gmpz_##f##_qr, zyn_gmp___gmpz_##f##_q_ui, \
            zyn_gmp___gmpz_##f##_r_ui, zyn_gmp___gmpz_##f##_qr_ui, zyn_gmp___gmpz_##f##_ui,                 \
            zyn_gmp___gmpz_##f##_q_2exp, zyn_gmp___gmpz_##f##_r_2exp, rounding                              \
    }
constexpr Family families[] = {FAMILY(fdiv, -1), FAMILY(tdiv, 0), FAMILY(cdiv, 1)};

// The expected quotient, from the built-in division, which cuts toward zero. It moves one step
// only if there is a remainder and the rounding leads away from zero: -7 / 2 is cut to -3, which
// down turns into -4 and up leaves alone.
std::int64_t quotient(std::int64_t n, std::int64_t d, int rounding)
{
    const std::int64_t q = n / d;
    const bool negative = (n < 0) != (d < 0);
    return n % d == 0 || rounding != (negative ? -1 : 1) ? q : q + rounding;
}

TEST(Division, AllFormsOfSmallNumbers)
{
    for (const Family& f : families)
        for (int n = -20; n <= 20; ++n)
            for (int d = -9; d <= 9; ++d) {
                if (d == 0) continue;
                SCOPED_TRACE(testing::Message() << n << " / " << d << ", rounding " << f.rounding);
                // The remainder follows from the quotient: -7 / 2 rounded down gives -7 - 2 · (-4)
                // = 1, rounded up -1.
                const Z expected_q(quotient(n, d, f.rounding)), expected_r(n - d * quotient(n, d, f.rounding));
                const Z x(n), y(d);
                Z q, r;
                f.q(&q, &x, &y);
                ASSERT_EQ(q, expected_q);
                f.r(&r, &x, &y);
                ASSERT_EQ(r, expected_r);
                f.qr(&q, &r, &x, &y);
                ASSERT_EQ(q, expected_q);
                ASSERT_EQ(r, expected_r);
                // The remaining forms take the divisor as an unsigned word.
                if (d < 0) continue;
                // The returned word has no sign: for 7 / 2 rounded up the remainder is -1 and the
                // word is 1.
                const std::uint32_t size = std::abs(zyn_gmp___gmpz_get_si(&expected_r));
                ASSERT_EQ(f.q_ui(&q, &x, d), size);
                ASSERT_EQ(q, expected_q);
                ASSERT_EQ(f.r_ui(&r, &x, d), size);
                ASSERT_EQ(r, expected_r);
                ASSERT_EQ(f.qr_ui(&q, &r, &x, d), size);
                ASSERT_EQ(q, expected_q);
                ASSERT_EQ(r, expected_r);
                ASSERT_EQ(f.ui(&x, d), size);
                if (d != 1 && d != 2 && d != 4 && d != 8) continue;
                // For a power of two the number of trailing zeros is its exponent, so 8 gives 3.
                const int bits = std::countr_zero(static_cast<unsigned>(d));
                f.q_2exp(&q, &x, bits);
                ASSERT_EQ(q, expected_q);
                f.r_2exp(&r, &x, bits);
                ASSERT_EQ(r, expected_r);
            }
}

TEST(Division, LongNumbers)
{
    std::mt19937_64 random(6);
    for (int round = 0; round < 600; ++round) {
        // The lengths are drawn independently, so a divisor may be longer than the dividend and
        // the quotient may be 0. The shift may likewise exceed the length of n.
        const Z n = some_number(random, 1 + random() % 120);
        const std::uint32_t bits = random() % 4000;
        Z d = some_number(random, 1 + random() % 80), power, q, r;
        if (d == Z(0)) d = Z(1);
        // The inner assignment resets power and yields it as the operand, so this is a shift in
        // place from 1 to 2^bits.
        zyn_gmp___gmpz_mul_2exp(&power, &(power = Z(1)), bits);
        for (const Family& f : families) {
            // Together these conditions fix both results: n = q d + r, |r| < |d|, and the sign of
            // r. A nonzero remainder has the sign of n when cutting, that of the divisor when
            // rounding down, and the opposite when rounding up. The lambda reads the current q and
            // r, so it must follow each division directly.
            const auto check = [&](const Z& divisor) {
                ASSERT_EQ(q * divisor + r, n);
                ASSERT_LT(zyn_gmp___gmpz_cmpabs(&r, &divisor), 0);
                const int sign = zyn_gmp___gmpz_sgn(&r);
                const int expected =
                    f.rounding == 0 ? zyn_gmp___gmpz_sgn(&n) : -f.rounding * zyn_gmp___gmpz_sgn(&divisor);
                ASSERT_TRUE(sign == 0 || sign == expected);
            };
            f.qr(&q, &r, &n, &d), check(d);
            f.q_2exp(&q, &n, bits), f.r_2exp(&r, &n, bits), check(power);

            // Both results in the place of the operands
            Z x = n, y = d;
            // Each result overwrites an operand that the other result still depends on. The second
            // call exchanges the two places.
            f.qr(&x, &y, &x, &y);
            ASSERT_EQ(x * d + y, n);
            x = n, y = d;
            f.qr(&y, &x, &x, &y);
            ASSERT_EQ(y * d + x, n);
            x = n;
            f.r_2exp(&x, &x, bits);
            // r still holds the remainder by 2^bits from above, not that by d.
            ASSERT_EQ(x, r);
        }
        ASSERT_EQ(result(zyn_gmp___gmpz_divexact, n * d, d), n);
    }

    // A quotient of one limb, and a remainder that agrees with the long divisor in its top limb
    Z d(1), r(1);
    zyn_gmp___gmpz_mul_2exp(&d, &d, 39 * 64 + 1);
    zyn_gmp___gmpz_mul_2exp(&r, &r, 38 * 64 + 1);
    // d becomes 2^2497 - 1, with 40 limbs and a top limb of 1, and r = d - 2^2433 has the same top
    // limb. Only the next limb shows that r is smaller than d, so the quotient of 4 d + r must
    // stay 4.
    d = d - 1, r = d - r;
    EXPECT_EQ(result(zyn_gmp___gmpz_tdiv_r, d * 4 + r, d), r);
}

TEST(Division, DivisibilityAndRemainders)
{
    // Takes the divisor first, the reverse of the library's order.
    const auto divides = [](const Z& d, const Z& n) { return zyn_gmp___gmpz_divisible_p(&n, &d); };
    const Z zero(0), n(-24), seventeen(17), five(5), four(4);
    // Zero divides only zero, and asking about a zero divisor gives an answer instead of a signal.
    EXPECT_TRUE(divides(5, 0) && divides(-4, -24) && divides(0, 0));
    EXPECT_FALSE(divides(0, 5) || divides(5, 24));
    EXPECT_TRUE(zyn_gmp___gmpz_divisible_ui_p(&n, 6) && zyn_gmp___gmpz_divisible_2exp_p(&n, 3));
    EXPECT_FALSE(zyn_gmp___gmpz_divisible_ui_p(&n, 5) || zyn_gmp___gmpz_divisible_2exp_p(&n, 4));
    // 17 - 5 = 12 is a multiple of 4 but not of 8, so the congruence holds for 2 bits and fails
    // for 3. Modulo 0 stands for equality.
    EXPECT_TRUE(zyn_gmp___gmpz_congruent_p(&seventeen, &five, &four));
    EXPECT_TRUE(zyn_gmp___gmpz_congruent_ui_p(&seventeen, 5, 4) && zyn_gmp___gmpz_congruent_ui_p(&five, 5, 0));
    EXPECT_TRUE(zyn_gmp___gmpz_congruent_2exp_p(&seventeen, &five, 2));
    EXPECT_FALSE(zyn_gmp___gmpz_congruent_2exp_p(&seventeen, &five, 3));
    // The result of mod is never negative, whatever the sign of the divisor: -7 = -4 · 2 + 1 = 4 ·
    // (-2) + 1.
    for (const int d : {2, -2}) EXPECT_EQ(result(zyn_gmp___gmpz_mod, -7, d), Z(1));
    Z r;
    // -24 = -4 · 7 + 4, so the remainder is rounded down, both returned and stored.
    EXPECT_EQ(zyn_gmp___gmpz_mod_ui(&r, &n, 7), 4);
    EXPECT_EQ(r, Z(4));
}

TEST(DivisionDeathTest, ByZero)
{
    const Z n("0x123456789012345678901234567890"), zero(0);
    Z q;
    const auto dies = [](auto divide) {
        const auto run = [&] {
            std::signal(SIGFPE, SIG_DFL);  // the sanitizer has a handler of its own
            divide();
        };
        // The statement runs in a child process, so the signal ends that one and the test goes on.
        EXPECT_EXIT(run(), testing::KilledBySignal(SIGFPE), "");
    };
    // Three ways to a zero divisor: a long dividend, a word divisor where even 0 / 0 must raise
    // the signal, and the modulus of a power.
    dies([&] { zyn_gmp___gmpz_tdiv_q(&q, &n, &zero); });
    dies([&] { zyn_gmp___gmpz_fdiv_q_ui(&q, &zero, 0); });
    dies([&] { zyn_gmp___gmpz_powm(&q, &n, &n, &zero); });
}

}  // namespace
