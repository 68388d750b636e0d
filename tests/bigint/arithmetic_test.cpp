// Sums, products, comparisons and bits of signed numbers.
#include "numbers.h"
#include "zyn/bigint.h"

namespace {

using Int128 = __int128;

/// Every combination of these meets each carry and each change of length.
std::vector<Int128> edges()
{
    std::vector<Int128> values;
    // 31 and 32 bits surround the word arguments, 63 and 64 the limb, and 100 leaves a second limb
    // partly filled. Bit 0 with more = -1 gives zero. Sums of two values stay far below the limit
    // of Int128.
    for (const int bit : {0, 3, 31, 32, 63, 64, 100})
        for (int more = -1; more <= 1; ++more)
            for (const int sign : {-1, 1}) values.push_back(sign * ((Int128(1) << bit) + more));
    return values;
}

Z number(Int128 value)
{
    const bool negative = value < 0;
    // Negated as unsigned, even the most negative Int128 has a magnitude without overflow.
    unsigned __int128 magnitude = negative ? -static_cast<unsigned __int128>(value) : value;
    Z z;
    // One word of 16 bytes, least significant byte first, without nails. Import knows no sign, so
    // the sign goes into size afterwards.
    zyn_gmp___gmpz_import(&z, 1, 1, 16, -1, 0, &magnitude);
    if (negative) z.size = -z.size;
    return z;
}

TEST(BigInteger, AgreesWithShortIntegers)
{
    for (const Int128 a : edges()) {
        const Z x = number(a);
        Z r;
        // The low 32 bits of each edge serve as word arguments: 2^31 becomes -2^31 signed and
        // stays 2^31 unsigned, and 2^32 + 1 becomes 1.
        const auto word = static_cast<std::int32_t>(a);
        const auto unsigned_word = static_cast<std::uint32_t>(a);
        for (const Int128 b : edges()) {
            const Z y = number(b);
            ASSERT_EQ(x + y, number(a + b));
            ASSERT_EQ(x - y, number(a - b));
            // Only small factors, since 2^100 · 2^100 would overflow the Int128 that holds the
            // expected value; 9 · (2^100 + 1) still fits.
            if (a >= -9 && a <= 9) {
                ASSERT_EQ(x * y, number(a * b));
            }
            // Negative numbers behave as two's complement with endless leading ones, which is what
            // the built-in operators give within 128 bits.
            ASSERT_EQ(result(zyn_gmp___gmpz_and, x, y), number(a & b));
            ASSERT_EQ(result(zyn_gmp___gmpz_ior, x, y), number(a | b));
            ASSERT_EQ(result(zyn_gmp___gmpz_xor, x, y), number(a ^ b));
            // The comparison must return exactly -1, 0 or 1, not just a number of the right sign.
            ASSERT_EQ(zyn_gmp___gmpz_cmp(&x, &y), (a > b) - (a < b));
            ASSERT_EQ(zyn_gmp___gmpz_cmpabs(&x, &y),
                      ((a < 0 ? -a : a) > (b < 0 ? -b : b)) - ((a < 0 ? -a : a) < (b < 0 ? -b : b)));

            zyn_gmp___gmpz_add_ui(&r, &y, unsigned_word);
            // The unsigned word widens to a non-negative Int128, so the expected value doesn't
            // wrap at 32 bits.
            ASSERT_EQ(r, number(b + unsigned_word));
            zyn_gmp___gmpz_sub_ui(&r, &y, unsigned_word);
            ASSERT_EQ(r, number(b - unsigned_word));
            zyn_gmp___gmpz_ui_sub(&r, unsigned_word, &y);
            ASSERT_EQ(r, number(unsigned_word - b));
            ASSERT_EQ(zyn_gmp___gmpz_cmp_ui(&y, unsigned_word), (b > unsigned_word) - (b < unsigned_word));
            ASSERT_EQ(zyn_gmp___gmpz_cmp_si(&y, word), (b > word) - (b < word));
        }
        ASSERT_EQ(zyn_gmp___gmpz_sgn(&x), (a > 0) - (a < 0));
        // A number fits a type exactly if narrowing it leaves it unchanged. For the unsigned type
        // this also excludes every negative number.
        ASSERT_EQ(zyn_gmp___gmpz_fits_sint_p(&x), a == word);
        ASSERT_EQ(zyn_gmp___gmpz_fits_ulong_p(&x), a == unsigned_word);
        ASSERT_EQ(zyn_gmp___gmpz_fits_sshort_p(&x), a == static_cast<std::int16_t>(a));
        // get_ui takes the low word of the magnitude, so -5 gives 5. get_si below wraps like a
        // cast instead: 2^31 gives -2^31.
        ASSERT_EQ(zyn_gmp___gmpz_get_ui(&x), static_cast<std::uint32_t>(a < 0 ? -a : a));
        ASSERT_EQ(zyn_gmp___gmpz_get_si(&x), word);
        zyn_gmp___gmpz_com(&r, &x);
        ASSERT_EQ(r, number(~a));
        zyn_gmp___gmpz_set_si(&r, word);
        ASSERT_EQ(r, number(word));

        // These lie around the ends of words and limbs and around the top bit of the longest
        // edges. All stay below 127, so `one` is positive.
        for (const std::uint32_t bit : {0, 1, 2, 3, 4, 31, 32, 63, 64, 65, 99, 100, 101}) {
            const Int128 one = Int128(1) << bit;
            ASSERT_EQ(zyn_gmp___gmpz_tstbit(&x, bit), (a & one) != 0);
            r = x;
            zyn_gmp___gmpz_setbit(&r, bit);
            ASSERT_EQ(r, number(a | one)) << x << " " << bit;
            r = x;
            // Clearing a bit can lengthen a negative number: -1 without bit 64 is -1 - 2^64, which
            // needs a second limb.
            zyn_gmp___gmpz_clrbit(&r, bit);
            ASSERT_EQ(r, number(a & ~one)) << x << " " << bit;

            // Expected scan result, found bit by bit. Above bit 100 an edge has only copies of its
            // sign, so if nothing is found before 127, nothing follows: searching 5 for a 1 from
            // bit 3 gives 0xFFFFFFFF.
            const auto first = [&](bool value) {
                for (std::uint32_t i = bit; i < 127; ++i)
                    if ((a >> i & 1) == value) return i;
                return 0xFFFFFFFF;
            };
            ASSERT_EQ(zyn_gmp___gmpz_scan0(&x, bit), first(false)) << x << " " << bit;
            ASSERT_EQ(zyn_gmp___gmpz_scan1(&x, bit), first(true)) << x << " " << bit;
        }
    }
}

TEST(BigInteger, BitCounts)
{
    const auto distance = [](const Z& a, const Z& b) { return zyn_gmp___gmpz_hamdist(&a, &b); };
    // Numbers of opposite sign differ in endlessly many bits, reported as the largest word. -1 and
    // -2 differ only in bit 0. In the third case 5 and 6 differ in two bits, and the leading 1
    // adds another.
    EXPECT_EQ(distance(5, -5), 0xFFFFFFFF);
    EXPECT_EQ(distance(-1, -2), 1);
    EXPECT_EQ(distance("0x10000000000000005", 6), 3);
    const Z minus(-1), many("0x7000000000000000F");
    // A negative number has endless ones. The other has three in the 7 and four in the F.
    EXPECT_EQ(zyn_gmp___gmpz_popcount(&minus), 0xFFFFFFFF);
    EXPECT_EQ(zyn_gmp___gmpz_popcount(&many), 7);
}

// Any result may share its record with any operand, whether that has room for the result or not.
TEST(BigInteger, ResultsShareRecords)
{
    const Binary operations[] = {zyn_gmp___gmpz_add,    zyn_gmp___gmpz_sub,    zyn_gmp___gmpz_mul,
                                 zyn_gmp___gmpz_and,    zyn_gmp___gmpz_ior,    zyn_gmp___gmpz_xor,
                                 zyn_gmp___gmpz_tdiv_q, zyn_gmp___gmpz_tdiv_r, zyn_gmp___gmpz_fdiv_q,
                                 zyn_gmp___gmpz_fdiv_r, zyn_gmp___gmpz_cdiv_q, zyn_gmp___gmpz_cdiv_r,
                                 zyn_gmp___gmpz_mod,    zyn_gmp___gmpz_gcd,    zyn_gmp___gmpz_lcm};
    std::mt19937_64 random(4);
    for (const std::size_t limbs : {1, 3, 8, 9, 40, 300}) {
        // From three limbs on, b has about half the length of a, so the divisions have long
        // quotients as well as long remainders.
        const Z a = some_number(random, limbs) + 1, b = some_number(random, limbs / 2 + 1) + 3;
        for (std::size_t i = 0; i < std::size(operations); ++i) {
            // The references are computed before any record is shared; a and b stay constant, so
            // each operation starts from the same values.
            const Z apart = result(operations[i], a, b), twice = result(operations[i], b, b);
            Z first = a, second = b, both = b;
            operations[i](&first, &first, &b);
            operations[i](&second, &a, &second);
            operations[i](&both, &both, &both);
            ASSERT_EQ(first, apart) << limbs << " limbs, operation " << i;
            ASSERT_EQ(second, apart) << limbs << " limbs, operation " << i;
            ASSERT_EQ(both, twice) << limbs << " limbs, operation " << i;
        }
        Z fused = a;
        // The target is also a factor here, so the product must be complete before the target
        // changes. Adding a · b again must restore a.
        zyn_gmp___gmpz_submul(&fused, &fused, &b);
        ASSERT_EQ(fused, a - a * b);
        zyn_gmp___gmpz_addmul(&fused, &a, &b);
        ASSERT_EQ(fused, a);
    }
}

TEST(BigInteger, ProductsWithWordsAndPowersOfTwo)
{
    std::mt19937_64 random(5);
    for (const std::size_t limbs : {1, 8, 300}) {
        const Z a = some_number(random, limbs);
        Z r = a;
        // The smallest int, whose magnitude 2^31 has no positive int. It is written as a
        // difference because 2147483648 alone is no int literal. The shift by 31 and the negation
        // give the same product another way.
        zyn_gmp___gmpz_mul_si(&r, &r, -2147483647 - 1);
        Z shifted = a;
        zyn_gmp___gmpz_mul_2exp(&shifted, &shifted, 31);
        zyn_gmp___gmpz_neg(&shifted, &shifted);
        ASSERT_EQ(r, shifted);
        // -2^31 a + 2^31 a cancels every limb, and the next step has to start again from a zero
        // result.
        zyn_gmp___gmpz_addmul_ui(&r, &a, 0x80000000);
        ASSERT_EQ(r, Z(0));
        zyn_gmp___gmpz_submul_ui(&r, &a, 3);
        ASSERT_EQ(r, a * Z(-3));
        // A shift by 128 moves whole limbs and no single bits.
        zyn_gmp___gmpz_mul_2exp(&r, &a, 128);
        ASSERT_EQ(r, a * Z("0x100000000000000000000000000000000"));
    }
}

}  // namespace
