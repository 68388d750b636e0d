// Number theory, powers, roots and combinatorics.
#include <array>
#include <utility>

#include "numbers.h"

namespace {

Z power(const Z& b, const Z& e, const Z& m)
{
    // The odd start value shows whether powm wrote a result: without an inverse for a negative
    // exponent it must still be there.
    Z r(-99);
    zyn_gmp___gmpz_powm(&r, &b, &e, &m);
    return r;
}

Z random_odd(std::mt19937_64& random, std::size_t limbs)
{
    Z m = some_number(random, limbs);
    // The sign goes first, since setting bits of a negative number works on its two's complement.
    // Then bit 0 makes the number odd, and the top bit gives it exactly the limbs asked for.
    m.size = std::abs(m.size);
    zyn_gmp___gmpz_setbit(&m, 0);
    zyn_gmp___gmpz_setbit(&m, 64 * limbs - 1);
    return m;
}

TEST(NumberTheory, ModularPowers)
{
    EXPECT_EQ(power(3, 5, 7), Z(5));
    EXPECT_EQ(power(4, 13, 497), Z(445));
    EXPECT_EQ(power(5, 3, 12), Z(5));
    EXPECT_EQ(power(3, 5, 12), Z(3));
    EXPECT_EQ(power(3, 5, 16), Z(3));
    // (-3)^3 = -27, and -27 + 28 = 1: the sign of the modulus does not count, and the result is
    // not negative.
    EXPECT_EQ(power(-3, 3, -7), Z(1));
    EXPECT_EQ(power(3, -2, 7), Z(4));
    EXPECT_EQ(power(2, -1, 4), Z(-99));
    EXPECT_EQ(power(5, 0, 1), Z(0));
    EXPECT_EQ(power(5, 0, -1), Z(1));

    // b^(e + f) = b^e b^f, for odd and even moduli, with short steps and with whole products
    std::mt19937_64 random(7);
    for (const std::size_t limbs : {1, 2, 3, 4, 5, 7, 8, 31, 32, 250})
        for (const std::uint32_t twos : {0, 1, 70}) {
            // The shift adds trailing zero bits: 0 keeps the modulus odd, 1 makes it even, and 70
            // clears a whole limb and 6 bits of the next.
            Z m = random_odd(random, limbs);
            zyn_gmp___gmpz_mul_2exp(&m, &m, twos);
            // The base may have a limb more than the odd part of the modulus and may be negative,
            // so it has to be reduced as well. The exponents are positive.
            const Z b = some_number(random, limbs + 1), e = random_odd(random, 1 + limbs % 3), f("0x10000000000000001");
            const Z expected = result(zyn_gmp___gmpz_mod, power(b, e, m) * power(b, f, m), m);
            ASSERT_EQ(power(b, e + f, m), expected) << limbs << " limbs, " << twos;
            ASSERT_EQ(power(b, 3, m), result(zyn_gmp___gmpz_mod, b * b * b, m));
            // Result and modulus are one record here, so the modulus must remain readable until
            // the last reduction.
            Z shared = m;
            zyn_gmp_mpz_powm_mary(&shared, &b, &e, &shared);
            ASSERT_EQ(shared, power(b, e, m));
        }

    // Fermat: a^p = a modulo a prime, here 2^521 - 1
    Z p(1);
    zyn_gmp___gmpz_mul_2exp(&p, &p, 521);
    p = p - 1;
    // In binary the exponent is 521 ones, so no bit of it can be skipped. The base is less than p
    // and comes back as it was.
    EXPECT_EQ(power("123456789012345678901234567890", p, p), Z("123456789012345678901234567890"));
}

// Holds the divisor g with factors such that g = s a + t b. The comparison with three integers
// keeps the small cases below to one line each.
struct Bezout {
    Z g, s, t;
    Bezout(const Z& a, const Z& b) { zyn_gmp___gmpz_gcdext(&g, &s, &t, &a, &b); }
    bool operator==(const std::array<int, 3>& e) const { return g == Z(e[0]) && s == Z(e[1]) && t == Z(e[2]); }
};

TEST(NumberTheory, CommonDivisorsAndInverses)
{
    // -9 * 240 + 47 * 46 = -2160 + 2162 = 2. The factors are not unique, so these cases fix which
    // pair is chosen; for equal numbers it is 0 and 1.
    EXPECT_TRUE(Bezout(240, 46) == (std::array{2, -9, 47}));
    EXPECT_TRUE(Bezout(-240, 46) == (std::array{2, 9, 47}));
    EXPECT_TRUE(Bezout(46, 240) == (std::array{2, 47, -9}));
    EXPECT_TRUE(Bezout(6, 4) == (std::array{2, 1, -1}));
    EXPECT_TRUE(Bezout(7, 7) == (std::array{7, 0, 1}));
    EXPECT_TRUE(Bezout(0, -5) == (std::array{5, 0, -1}));
    EXPECT_TRUE(Bezout(-5, 0) == (std::array{5, -1, 0}));
    EXPECT_TRUE(Bezout(0, 0) == (std::array{0, 0, 0}));

    std::mt19937_64 random(8);
    for (int round = 0; round < 300; ++round) {
        // One round in ten uses numbers of up to 600 random limbs, the others stay short to keep
        // the test quick.
        const std::size_t longest = round % 10 ? 30 : 600;
        // A shared factor makes a divisor other than 1 likely, which random numbers alone would
        // seldom have.
        const Z common = some_number(random, 1 + random() % 3) + 1;
        const Z a = some_number(random, 1 + random() % longest) * common,
                b = some_number(random, 1 + random() % longest) * common;
        const Bezout found(a, b);
        ASSERT_EQ(found.s * a + found.t * b, found.g);
        ASSERT_EQ(result(zyn_gmp___gmpz_gcd, a, b), found.g);
        // The divisor is 0 only if a and b both are, and then the divisions below have no meaning.
        if (found.g == Z(0)) continue;
        ASSERT_EQ(result(zyn_gmp___gmpz_tdiv_r, a, found.g), Z(0));
        ASSERT_EQ(result(zyn_gmp___gmpz_tdiv_r, b, found.g), Z(0));
        Z product = a * b;
        zyn_gmp___gmpz_abs(&product, &product);
        ASSERT_EQ(result(zyn_gmp___gmpz_lcm, a, b) * found.g, product);

        const Z m = random_odd(random, 1 + random() % longest);
        Z inverse(-99);
        const bool exists = result(zyn_gmp___gmpz_gcd, a, m) == Z(1);
        ASSERT_EQ(zyn_gmp___gmpz_invert(&inverse, &a, &m), exists);
        // Both outcomes are checked: an inverse gives 1 when multiplied back, and without one the
        // old -99 has to be untouched.
        ASSERT_EQ(exists ? result(zyn_gmp___gmpz_mod, inverse * a, m) : inverse, Z(exists ? 1 : -99));
        ASSERT_LT(zyn_gmp___gmpz_cmp(&inverse, &m), 0);
    }

    const Z large("0x100000000"), minus_seven(-7), one(1);
    Z r(5);
    // The divisor of 2^32 and 0 is 2^32, which does not fit into the 32-bit return value, so 0 is
    // returned. A null result is allowed. For -7 the divisor 7 is both returned and stored.
    EXPECT_EQ(zyn_gmp___gmpz_gcd_ui(nullptr, &large, 0), 0);
    EXPECT_EQ(zyn_gmp___gmpz_gcd_ui(&r, &minus_seven, 0), 7);
    EXPECT_EQ(r, Z(7));
    // Modulo 1 counts as having no inverse, so r keeps the 7 from before.
    EXPECT_EQ(zyn_gmp___gmpz_invert(&r, &large, &one), 0);
    EXPECT_EQ(r, Z(7));
    EXPECT_EQ(result(zyn_gmp___gmpz_lcm, 0, 0), Z(0));
}

TEST(NumberTheory, CommonDivisorsAfterQuotientsOfAnyLength)
{
    std::mt19937_64 random(11);
    for (const int longest : {1, 2, 10, 100}) {
        const Z divisor = random_odd(random, 3);
        Z a = divisor, b(0);
        while (a.size < 700) {
            // Most quotients are 1 to 3, as in typical runs of Euclid's algorithm. About one in 50
            // is a number of up to longest limbs, which makes a sudden long step.
            const Z quotient = random() % 50 ? Z(1 + random() % 3) : random_odd(random, 1 + random() % longest);
            // This is Euclid's algorithm backwards: (a, b) becomes (q a + b, a), which keeps the
            // divisor. The new value is computed from the old a and b before a is replaced.
            b = std::exchange(a, quotient * a + b);
        }
        const Bezout found(a, b);
        ASSERT_EQ(found.g, divisor);
        ASSERT_EQ(found.s * a + found.t * b, divisor);
        ASSERT_EQ(result(zyn_gmp___gmpz_gcd, b, a), divisor);
    }
}

TEST(NumberTheory, KroneckerSymbols)
{
    const auto symbol = [](const Z& a, const Z& b) { return zyn_gmp___gmpz_jacobi(&a, &b); };
    // For an odd prime p it is a^((p - 1) / 2) modulo p; it is multiplicative in both places.
    for (const int p : {3, 5, 7, 11, 13, 17})
        for (int a = -20; a <= 20; ++a) {
            const Z euler = power(a, (p - 1) / 2, p);
            // The power is 0, 1 or p - 1, and the last stands for -1. For a = 2 and p = 3 it is
            // 2^1 = 2, so the symbol is -1.
            ASSERT_EQ(symbol(a, p), euler == Z(p - 1) ? -1 : zyn_gmp___gmpz_get_si(&euler)) << a << " " << p;
        }
    for (int a = -12; a <= 12; ++a)
        for (int b = -12; b <= 12; ++b) {
            if (b == 0) continue;
            // c starts at 1, so b * c cannot become 0, whose symbols are checked separately below.
            for (int c = 1; c <= 12; ++c) {
                ASSERT_EQ(symbol(a, b * c), symbol(a, b) * symbol(a, c)) << a << " " << b << " " << c;
                ASSERT_EQ(symbol(a * c, b), symbol(a, b) * symbol(c, b)) << a << " " << b << " " << c;
            }
            const Z x(a), y(b);
            ASSERT_EQ(zyn_gmp___gmpz_kronecker_si(&x, b), symbol(a, b));
            ASSERT_EQ(zyn_gmp___gmpz_si_kronecker(a, &y), symbol(a, b));
            // The functions that follow take unsigned arguments, so negative values stop here; the
            // last one is tried with odd b only.
            if (a < 0 || b < 0) continue;
            ASSERT_EQ(zyn_gmp___gmpz_kronecker_ui(&x, b), symbol(a, b)) << a << " " << b;
            ASSERT_EQ(zyn_gmp___gmpz_ui_kronecker(a, &y), symbol(a, b)) << a << " " << b;
            if (b % 2 == 0) continue;
            ASSERT_EQ(zyn_gmp_mpn_jacobi_base(a, b), symbol(a, b)) << a << " " << b;
        }
    EXPECT_EQ(symbol(-1, -1), -1);
    // Over 0 the symbol is 1 just for 1 and -1, and 0 for other numbers.
    EXPECT_EQ(symbol(5, 0), 0);
    EXPECT_EQ(symbol(-1, 0), 1);

    std::mt19937_64 random(9);
    for (int round = 0; round < 1000; ++round) {
        const std::size_t more = round % 20 ? 0 : 300;
        const Z a = some_number(random, 4 + more), b = some_number(random, 6 + more),
                c = some_number(random, 1 + round % 3);
        ASSERT_EQ(symbol(a, b * c), symbol(a, b) * symbol(a, c));
        ASSERT_EQ(symbol(a * c, b), symbol(a, b) * symbol(c, b));
    }
}

TEST(NumberTheory, Roots)
{
    struct Case {
        Z a;
        std::uint32_t n;
        Z root;
        bool exact;
    };
    // Inexact roots are rounded down, not towards 0: the cube root of -28 lies between -4 and -3
    // and gives -4. An even root of a negative number gives 0 and counts as inexact.
    const Case cases[] = {{27, 3, 3, true},     {28, 3, 3, false}, {-27, 3, -3, true}, {-28, 3, -4, false},
                          {-4, 2, 0, false},    {0, 5, 0, true},   {-9, 1, -9, true},  {5, 0xFFFFFFFF, 1, false},
                          {-5, 999, -2, false}, {1, 7, 1, true},   {-1, 7, -1, true}};
    for (const Case& c : cases) {
        Z r = c.a;
        // The number is also the place for the result, so it must be read before it is
        // overwritten.
        EXPECT_EQ(zyn_gmp___gmpz_root(&r, &r, c.n), c.exact) << c.a << " " << c.n;
        EXPECT_EQ(r, c.root) << c.a << " " << c.n;
    }

    std::mt19937_64 random(10);
    for (const std::uint32_t n : {2, 3, 5, 64})
        for (const std::size_t limbs : {1, 2, 9, 30}) {
            // Adding 2 turns a random 0 into 2. With x = 1 the check below would fail, since 1 - 1
            // = 0 has an exact root.
            Z x = some_number(random, limbs) + 2, a, r;
            x.size = std::abs(x.size);
            zyn_gmp___gmpz_pow_ui(&a, &x, n);
            ASSERT_TRUE(zyn_gmp___gmpz_root(&r, &a, n) && r == x);
            ASSERT_TRUE(zyn_gmp___gmpz_perfect_power_p(&a));
            // x^n - 1 lies between (x - 1)^n and x^n, so the root drops by one and is not exact.
            // For x = 2 and n = 2, 3 gives 1.
            a = a - 1;
            ASSERT_FALSE(zyn_gmp___gmpz_root(&r, &a, n) || !(r == x - 1));
        }

    Z s, rest(17);
    zyn_gmp___gmpz_sqrtrem(&s, &rest, &rest);
    EXPECT_TRUE(s == Z(4) && rest == Z(1));
    for (int a = -40; a <= 70; ++a) {
        const Z x(a);
        const bool square = a == 0 || a == 1 || a == 4 || a == 9 || a == 16 || a == 25 || a == 36 || a == 49 || a == 64;
        // A negative number can only be an odd power, so -8 = (-2)^3 and -32 = (-2)^5 count but -4
        // and -16 do not. 0, 1 and -1 count too.
        const bool power = square || a == 8 || a == 27 || a == 32 || a == -1 || a == -8 || a == -27 || a == -32;
        EXPECT_EQ(zyn_gmp___gmpz_perfect_square_p(&x), square) << a;
        EXPECT_EQ(zyn_gmp___gmpz_perfect_power_p(&x), power) << a;
    }
}

TEST(NumberTheory, PowersAndFactors)
{
    Z r;
    const Z zero(0), minus_two(-2);
    zyn_gmp___gmpz_pow_ui(&r, &zero, 0);
    EXPECT_EQ(r, Z(1));
    zyn_gmp___gmpz_pow_ui(&r, &minus_two, 3);
    EXPECT_EQ(r, Z(-8));
    zyn_gmp___gmpz_ui_pow_ui(&r, 3, 40);
    EXPECT_EQ(r, Z("12157665459056928801"));

    const auto remove = [&](const Z& a, const Z& f) { return zyn_gmp___gmpz_remove(&r, &a, &f); };
    EXPECT_TRUE(remove(-24, 2) == 3 && r == Z(-3));
    EXPECT_TRUE(remove(7, 3) == 0 && r == Z(7));
    EXPECT_TRUE(remove(0, 3) == 0 && r == Z(0));
    // Dividing by -1 could go on for ever, so this factor is removed 0 times; the same count is
    // expected for a number that is 0.
    EXPECT_TRUE(remove(7, -1) == 0 && r == Z(7));
    // 35 shares no factor with 6, so exactly the sixes multiplied in come out again.
    Z power(35);
    for (std::uint32_t times = 0; times < 40; ++times, power = power * 6)
        EXPECT_TRUE(remove(power, 6) == times && r == Z(35));
}

TEST(NumberTheory, Combinatorics)
{
    Z r, before;
    // The lambda returns a copy of r, so two calls in one sum do not overwrite each other's
    // result.
    const auto binomial = [&](const Z& n, std::uint32_t k) { return zyn_gmp___gmpz_bin_ui(&r, &n, k), r; };
    // Pascal's triangle, also to the left of 0
    for (int n = -20; n <= 20; ++n)
        for (int k = 1; k <= 12; ++k) ASSERT_EQ(binomial(n, k), binomial(n - 1, k) + binomial(n - 1, k - 1)) << n << k;
    EXPECT_EQ(binomial(7, 0), Z(1));
    EXPECT_EQ(binomial(-1, 5), Z(-1));
    EXPECT_EQ(binomial("100000000000000000000", 2), Z("4999999999999999999950000000000000000000"));
    zyn_gmp___gmpz_bin_uiui(&r, 5, 2);
    EXPECT_EQ(r, Z(10));

    Z factorial(1);
    for (int n = 1; n <= 100; ++n) factorial = factorial * n;
    zyn_gmp___gmpz_fac_ui(&r, 100);
    EXPECT_EQ(r, factorial);
    zyn_gmp___gmpz_fac_ui(&r, 0);
    EXPECT_EQ(r, Z(1));

    // These are the values at 0 and at -1, since the functions also give the number before: F(-1)
    // = 1 and L(-1) = -1.
    Z f(0), f1(1), l(2), l1(-1);
    for (std::uint32_t n = 0; n <= 200; ++n) {
        zyn_gmp___gmpz_fib2_ui(&r, &before, n);
        ASSERT_TRUE(r == f && before == f1) << n;
        zyn_gmp___gmpz_lucnum2_ui(&r, &before, n);
        ASSERT_TRUE(r == l && before == l1) << n;
        // The older value becomes the next one, then the swap restores the order. From F(0) = 0
        // and F(-1) = 1 this gives 1 and 0, which are F(1) and F(0).
        f1 = f + f1, l1 = l + l1;
        std::swap(f, f1), std::swap(l, l1);
    }
    zyn_gmp___gmpz_fib_ui(&r, 10);
    EXPECT_EQ(r, Z(55));
    zyn_gmp___gmpz_lucnum_ui(&r, 10);
    EXPECT_EQ(r, Z(123));
}

}  // namespace
