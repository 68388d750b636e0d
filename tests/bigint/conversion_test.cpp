// Text, doubles and words.
#include <cmath>
#include <cstring>
#include <limits>

#include "numbers.h"

namespace {

TEST(Conversion, ReadsText)
{
    struct Case {
        const char* text;
        int base, status;
        Z value;
    };
    // Base 0 takes the base from the prefix, so "017" is 15. After a bad character the status is
    // -1 and the digits behind it count anew: "12 34" leaves 34, and "-1_23" leaves 23 without the
    // sign. Blank text leaves the old value, but a lone "-" or "0x" is a valid 0.
    const Case cases[] = {{"  -12  ", 10, 0, -12}, {"12 34", 10, -1, 34}, {"-", 10, 0, 0},     {"0x", 0, 0, 0},
                          {"0x1A", 0, 0, 26},      {"-0X1a", 0, 0, -26},  {"017", 0, 0, 15},   {"09", 0, -1, 0},
                          {"0", 0, 0, 0},          {"zZ", 36, 0, 1295},   {"10", 2, 0, 2},     {"-1_23", 10, -1, 23},
                          {"+7", 10, 0, 7},        {"", 10, -1, 99},      {"   ", 10, -1, 99}, {"00", 1, 0, 0},
                          {"!1", 101, -1, 1}};
    for (const Case& c : cases) {
        // 99 shows whether a call left the number alone.
        Z r(99);
        EXPECT_EQ(zyn_gmp___gmpz_set_str(&r, c.text, c.base), c.status) << c.text;
        EXPECT_EQ(r, c.value) << c.text;
    }
}

TEST(Conversion, WritesText)
{
    // Digits are capitals for positive and negative bases alike, and base 0 writes decimal.
    EXPECT_EQ(Z(255).text(16), "FF");
    EXPECT_EQ(Z(-255).text(-16), "-FF");
    EXPECT_EQ(Z(-255).text(0), "-255");
    EXPECT_EQ(Z(35).text(36), "Z");
    for (const int base : {2, 10, 16}) EXPECT_EQ(Z(0).text(base), "0");

    // A number of all lengths at which the way of conversion changes, through text and back
    std::mt19937_64 random(11);
    // Digits of 3 or 5 bits, in bases 8 and 32, straddle the limbs, unlike those of bases 2 and
    // 16. The other bases are no powers of two.
    for (const int base : {2, 3, 7, 8, 10, 16, 32, 36})
        for (const std::size_t limbs : {1, 2, 3, 15, 16, 17, 33, 70, 500}) {
            Z a = some_number(random, limbs), back;
            const std::string text = a.text(base);
            ASSERT_EQ(zyn_gmp___gmpz_set_str(&back, text.c_str(), base), 0);
            ASSERT_EQ(back, a) << "base " << base;
            // The round trip alone would miss an error that reading and writing share, so short
            // texts are also summed digit by digit. `sum` is the magnitude, and a.size supplies
            // the sign.
            if (limbs <= 17) {
                Z sum;
                for (const char c : text)
                    if (c != '-') sum = sum * base + (c < 'A' ? c - '0' : c - 'A' + 10);
                ASSERT_EQ(sum * (a.size < 0 ? -1 : 1), a) << "base " << base;
            }
            // The comparison serves as an index, 0 or 1, and skips a minus sign. The first digit
            // may be 0 only in "0" itself.
            ASSERT_TRUE(text == "0" || text[text[0] == '-'] != '0') << "base " << base;
            // The estimate leaves out the sign and may be one digit too long, but never too short,
            // since callers size buffers by it.
            const std::size_t digits = text.size() - (text[0] == '-'), estimate = zyn_gmp___gmpz_sizeinbase(&a, base);
            ASSERT_TRUE(estimate == digits || estimate == digits + 1);
        }
    // Inner pieces of the text must keep their leading zeros, or this number comes out shorter.
    const std::string zeros = "1" + std::string(5000, '0');
    EXPECT_EQ(Z(zeros).text(), zeros);

    Z padded("0x10000000000000000"), small(999);
    // Clearing the top limb by hand leaves a zero with two limbs. sizeinbase must count it as one
    // digit, and it also corrects the size of the record it is given.
    padded.limbs[1] = 0;
    EXPECT_EQ(zyn_gmp___gmpz_sizeinbase(&padded, 2), 1);
    EXPECT_EQ(padded.size, 0);
    // 999 has 10 bits, and 10 · 0.30103 is just above 3, so the estimate is 4 although three
    // digits suffice. A base that is a power of two is exact.
    EXPECT_EQ(zyn_gmp___gmpz_sizeinbase(&small, 10), 4);
    EXPECT_EQ(zyn_gmp___gmpz_sizeinbase(&small, 2), 10);

    Z power(1);  // a little above 10^59632978
    zyn_gmp___gmpz_mul_2exp(&power, &power, 198096465);
    // The logarithm is so close above a whole number that a factor even slightly too small would
    // give one digit less than needed.
    EXPECT_EQ(zyn_gmp___gmpz_sizeinbase(&power, 10), 59632979);
}

std::string printed(const Z& numerator, const Z& denominator)
{
    const BigRational q = {numerator, denominator};
    char* text = nullptr;
    std::size_t length = 0;
    std::FILE* stream = open_memstream(&text, &length);
    zyn_gmp___gmpq_out_str(stream, 10, &q);
    // Closing the stream makes text and length final. The buffer then belongs to the caller, who
    // copies and frees it.
    std::fclose(stream);
    const std::string result = text;
    std::free(text);
    return result;
}

TEST(Conversion, PrintsFractions)
{
    // The base of 10 has no effect: each limb appears as 16 hexadecimal digits, the highest limb
    // first, so 2^64 takes 32. Zero is eight digits, and a denominator of 1 is left out.
    EXPECT_EQ(printed(1, 1), "0000000000000001");
    EXPECT_EQ(printed(-1, 3), "-0000000000000001 / 0000000000000003");
    EXPECT_EQ(printed(0, 1), "00000000");
    EXPECT_EQ(printed("0x10000000000000000", 5), "00000000000000010000000000000000 / 0000000000000005");
}

constexpr double infinity = std::numeric_limits<double>::infinity();
constexpr double nan = std::numeric_limits<double>::quiet_NaN();

TEST(Conversion, Doubles)
{
    const auto rounded = [](double d) {
        Z r(99);
        zyn_gmp___gmpz_set_d(&r, d);
        return r;
    };
    const auto to_double = [](const Z& a) { return zyn_gmp___gmpz_get_d(&a); };
    // Halves go to the even neighbour: 2.5 becomes 2 and 3.5 becomes 4. Infinity and NaN leave the
    // 99 in place.
    const std::pair<double, int> roundings[] = {{0.5, 0},       {-0.5, 0},  {0.75, 1},   {2.5, 2},
                                                {3.5, 4},       {-3.5, -4}, {-2.75, -3}, {4.9e-324, 0},
                                                {infinity, 99}, {nan, 99},  {0.49, 0}};
    for (const auto& [d, whole] : roundings) EXPECT_EQ(rounded(d), Z(whole)) << d;
    for (const double d : {1.0, 0x1p63, 0x1p64, -0x1.fffffffffffffp64, 0x1.8p100, 1e300, 0x1.fffffffffffffp1023})
        EXPECT_EQ(to_double(rounded(d)), d);

    // The way back cuts off instead of rounding: 2^64 - 1 becomes the double just below 2^64, not
    // 2^64. A magnitude of 2^1024 is beyond the largest double and gives infinity.
    EXPECT_EQ(to_double("9007199254740993"), 0x1p53);
    EXPECT_EQ(to_double("-0xFFFFFFFFFFFFFFFF"), -0x1.fffffffffffffp63);
    EXPECT_EQ(to_double("-0x1" + std::string(256, '0')), -infinity);
    std::int32_t exponent;
    const Z twelve(12);
    // The fraction lies in [0.5, 1): 12 = 0.75 · 2^4.
    EXPECT_EQ(zyn_gmp___gmpz_get_d_2exp(&exponent, &twelve), 0.75);
    EXPECT_EQ(exponent, 4);
}

TEST(Conversion, ComparesWithDoubles)
{
    const auto compare = [](const Z& a, double d) { return zyn_gmp___gmpz_cmp_d(&a, d); };
    // The fractions catch a comparison that first cuts d to an integer: 2 and 2.5 would then be
    // equal.
    const double doubles[] = {-infinity, -0x1p70, -2.5, -2, -0.5, -4.9e-324, 0, 4.9e-324, 0.5, 1, 2.5, 3.5, 0x1p70};
    for (int a = -5; a <= 5; ++a)
        for (const double d : doubles) {
            EXPECT_EQ(compare(a, d), (a > d) - (a < d)) << a << " " << d;
            const Z z(a);
            EXPECT_EQ(zyn_gmp___gmpz_cmpabs_d(&z, d), (std::abs(a) > std::fabs(d)) - (std::abs(a) < std::fabs(d)));
        }
    EXPECT_EQ(compare(-5, nan), -1);
    // 2^70 + 1 would round to 2^70 as a double and look equal.
    EXPECT_EQ(compare("0x400000000000000001", 0x1p70), 1);
}

TEST(Conversion, Words)
{
    struct Case {
        std::vector<unsigned char> bytes;
        std::uint32_t size;
        int order, endian, nails, value;
    };
    // Bytes 1, 2 are 1 · 256 + 2 = 258 or, the other way round, 513. With 4 nails each byte gives
    // 4 bits, hence 0x12. In the last case each 16-bit word gives 12 bits, so 1 · 2^12 + 2 =
    // 0x1002.
    const Case cases[] = {{{1, 2}, 1, 1, 0, 0, 258},         {{1, 2}, 1, -1, 0, 0, 513},
                          {{1, 2}, 2, 1, -1, 0, 513},        {{1, 2}, 2, -1, 1, 0, 258},
                          {{1, 2}, 1, 1, 1, 4, 0x12},        {{1, 2, 3}, 3, 1, 1, 12, 0x203},
                          {{0, 1, 0, 2}, 2, 1, 1, 4, 0x1002}};
    for (const Case& c : cases) {
        Z r;
        const std::uint64_t count = c.bytes.size() / c.size;
        // What stands in the nails doesn't count.
        std::vector<unsigned char> dirty = c.bytes;
        if (c.nails == 4 && c.size == 1) dirty[0] |= 0xF0;
        zyn_gmp___gmpz_import(&r, count, c.order, c.size, c.endian, c.nails, dirty.data());
        EXPECT_EQ(r, Z(c.value));
        // Import drops the upper 12 of the 24 bits, so the first byte can't come back from 0x203.
        if (c.nails == 12) continue;
        // The 0xFF shows any byte or nail that export fails to write.
        std::vector<unsigned char> back(c.bytes.size(), 0xFF);
        std::uint64_t written;
        EXPECT_EQ(zyn_gmp___gmpz_export(back.data(), &written, c.order, c.size, c.endian, c.nails, &r), back.data());
        EXPECT_EQ(written, count);
        EXPECT_EQ(back, c.bytes);
    }

    // 64 bits fill the block of 8 limbs to the last bit; the upper half of each word is unused.
    const std::vector<std::uint64_t> halves(16, 0xFFFFFFFF00000001);
    Z eight;
    zyn_gmp___gmpz_import(&eight, halves.size(), -1, 8, -1, 32, halves.data());
    // Each limb joins two halves of value 1: 2^32 + 1. The room must be exactly 8 limbs, not one
    // more for the unused bits.
    EXPECT_TRUE(eight.size == 8 && eight.alloc == 8 && eight.limbs[7] == 0x100000001);

    std::mt19937_64 random(12);
    // Words of 3 or 11 bytes, and nails of 3 or 7 bits, make the pieces cross limb borders at
    // changing places.
    for (const std::uint32_t size : {1, 3, 8, 11})
        for (const int nails : {0, 3, 7}) {
            Z a = some_number(random, 9), back;
            std::uint64_t count;
            void* words = zyn_gmp___gmpz_export(nullptr, &count, 1, size, -1, nails, &a);
            zyn_gmp___gmpz_import(&back, count, 1, size, -1, nails, words);
            // Given no target, export allocates the words itself, and they go back through the
            // library's own free function with their size in bytes.
            zyn_gmp___gmp_free_func_ptr()(words, count * size);
            // Export writes the magnitude only.
            zyn_gmp___gmpz_abs(&a, &a);
            EXPECT_EQ(back, a);
        }
    const Z zero;
    std::uint64_t count = 9;
    // Zero has no words: the count becomes 0 and nothing is allocated. The count pointer may also
    // be null.
    EXPECT_EQ(zyn_gmp___gmpz_export(nullptr, &count, 1, 4, 0, 0, &zero), nullptr);
    EXPECT_EQ(count, 0);
    EXPECT_EQ(zyn_gmp___gmpz_export(nullptr, nullptr, 1, 4, 0, 0, &zero), nullptr);
}

}  // namespace
