// Limb vectors: products against the schoolbook, division against products.
#include <xmmintrin.h>

#include <algorithm>
#include <cfenv>

#include "bigint/divide.h"
#include "bigint/multiply.h"
#include "bigint/transform.h"
#include "numbers.h"
#include "support/guarded.h"

namespace {

using testing_support::Guarded;
using zyn::bigint::Limb;
using zyn::bigint::Wide;
using Limbs = std::vector<Limb>;

Limbs product(const Limbs& u, const Limbs& v)
{
    Limbs r(u.size() + v.size());
    for (std::size_t j = 0; j < v.size(); ++j) {
        Limb carry = 0;
        for (std::size_t i = 0; i < u.size(); ++i) {
            // The sum cannot overflow: (2^64 - 1)^2 + 2 (2^64 - 1) = 2^128 - 1.
            const Wide sum = static_cast<Wide>(u[i]) * v[j] + r[i + j] + carry;
            r[i + j] = static_cast<Limb>(sum);
            carry = static_cast<Limb>(sum >> 64);
        }
        // No earlier row has reached this limb, so the carry is stored and not added.
        r[u.size() + j] = carry;
    }
    return r;
}

TEST(LimbVectors, ProductsOfAllLengths)
{
    std::mt19937_64 random(1);
    const auto check = [&](std::size_t un, std::size_t vn) {
        const Limbs u = some_limbs(random, un), v = some_limbs(random, vn);
        Guarded<Limb> r(un + vn);
        zyn_gmp___gmpn_mul(r.data(), u.data(), un, v.data(), vn);
        ASSERT_TRUE(std::ranges::equal(r, product(u, v))) << un << " by " << vn;
        // The same pointer twice asks for a square. Since vn is at most un, r has room for its 2
        // vn limbs, and only those are compared.
        zyn_gmp___gmpn_mul_n(r.data(), v.data(), v.data(), vn);
        const Limbs square = product(v, v);
        ASSERT_TRUE(std::equal(square.begin(), square.end(), r.begin())) << vn << " squared";
    };
    // The first factor is the longer one in all of these calls, and lengths of 0 are included.
    for (std::size_t un = 0; un <= 100; ++un)
        for (std::size_t vn = 0; vn <= un; ++vn) check(un, vn);
    for (const auto& [un, vn] : {std::pair(700, 699), {1000, 30}, {1001, 333}}) check(un, vn);

    Limb r[3] = {9, 9, 9};
    const Limb u[] = {~Limb(0), 3}, v[] = {2};
    EXPECT_EQ(zyn_gmp_mpn_mul_basecase(r, u, 2, v, 1), 0);
    // Twice the low limb is 2^65 - 2, which leaves 2^64 - 2 and carries 1. The next limb is 2 * 3
    // + 1 = 7, and the top limb, 0, is also returned.
    EXPECT_EQ(Limbs(r, r + 3), Limbs({~Limb(0) - 1, 7, 0}));
    EXPECT_EQ(zyn_gmp_mpn_mul_basecase(r, u, 2, v, 0), 0);
}

// Products too long for the schoolbook, with the digits that make rounding errors largest. Their remainders by some
// moduli tell a wrong limb. 178,435 limbs end with a piece of 19.
TEST(LimbVectors, LongProducts)
{
    std::mt19937_64 random(14);
    const std::pair<int, int> lengths[] = {{140, 140},     {300, 80},    {4750, 4750},   {6500, 5000},
                                           {7500, 7500},   {8193, 8192}, {32768, 32768}, {40000, 33000},
                                           {65536, 65535}, {178435, 80}, {400000, 30000}};
    for (const auto& [un, vn] : lengths)
        for (const Limb fill : {~Limb(0), Limb(0x8000800080008000), Limb(0x7FFF7FFF7FFF7FFF), Limb(0)}) {
            Limbs u(un, fill), v(vn, fill), square(2 * vn);
            Guarded<Limb> r(un + vn);
            // A fill of 0 is only a mark for random limbs.
            if (fill == 0)
                for (Limbs* random_limbs : {&u, &v})
                    for (Limb& limb : *random_limbs) limb = random();
            zyn_gmp___gmpn_mul(r.data(), u.data(), un, v.data(), vn);
            zyn_gmp___gmpn_mul_n(square.data(), v.data(), v.data(), vn);
            // Remainders take linear time, where a schoolbook product would take quadratic. Modulo
            // 2^64 - 1 each limb has weight 1, so limbs in the wrong places would go unnoticed;
            // the other two moduli tell them apart.
            for (const Limb modulus : {~Limb(0), ~Limb(0) - 58, Limb(1) << 32 | 15}) {
                const auto rest = [&](const auto& a) { return zyn_gmp_mpn_mod_1(a.data(), a.size(), modulus); };
                const auto times = [&](Limb a, Limb b) {
                    return static_cast<Limb>(static_cast<Wide>(a) * b % modulus);
                };
                ASSERT_EQ(rest(r), times(rest(u), rest(v))) << un << " by " << vn << ", " << std::hex << fill;
                ASSERT_EQ(rest(square), times(rest(v), rest(v))) << vn << " squared, " << std::hex << fill;
            }
        }
}

// Halves give the right product too, but take 180 times as long for 100,000 limbs.
TEST(LimbVectors, TransformsUnderAnotherRoundingMode)
{
    const Limbs u(1000, 0x7FFF7FFF7FFF7FFF);
    Limbs r(2000);
    // The order matters: fesetround on x86-64 sets the mode of both the x87 unit and SSE, and the
    // next line changes SSE alone. So the two modes differ, and each must be found as it was left.
    std::fesetround(FE_UPWARD);
    _MM_SET_ROUNDING_MODE(_MM_ROUND_DOWN);
    // The return value is checked because a refusal could be hidden by another way of multiplying.
    EXPECT_TRUE(zyn::bigint::multiply_by_transform(r.data(), u.data(), 1000, u.data(), 1000));
    EXPECT_EQ(std::fegetround(), FE_UPWARD);
    EXPECT_EQ(_MM_GET_ROUNDING_MODE(), _MM_ROUND_DOWN);
    // Other tests in this process need the usual mode, and this call resets SSE too.
    std::fesetround(FE_TONEAREST);
}

TEST(LimbVectors, ProductsWithoutWorkMemory)
{
    std::mt19937_64 random(2);
    const Limbs u = some_limbs(random, 130), v = some_limbs(random, 100);
    Limbs r(230), square(200);
    // Creating a number aborts when the hook returns null, but a product of limbs must still come
    // out right. The vectors do not use these hooks.
    zyn_gmp___gmp_set_memory_functions([](std::uint64_t) -> void* { return nullptr; }, nullptr, nullptr);
    zyn_gmp___gmpn_mul(r.data(), u.data(), 130, v.data(), 100);
    zyn_gmp___gmpn_mul_n(square.data(), v.data(), v.data(), 100);
    zyn_gmp___gmp_set_memory_functions(nullptr, nullptr, nullptr);
    EXPECT_EQ(r, product(u, v));
    EXPECT_EQ(square, product(v, v));
}

TEST(LimbVectors, Division)
{
    std::mt19937_64 random(3);
    for (int round = 0; round < 20000; ++round) {
        const bool is_long = round % 50 == 0;
        const std::size_t dn = 1 + random() % (is_long ? 200 : 5), un = dn + random() % (is_long ? 400 : 5);
        Limbs d = some_limbs(random, dn), u = some_limbs(random, un);
        // The divisor must have a top limb that is not 0.
        if (d.back() == 0) d.back() = 1;
        // A quotient just below a whole number is where estimates are wrong.
        if (un > dn && round % 2) u = product(some_limbs(random, un - dn), d);
        if (round % 4 == 1) zyn_gmp___gmpn_sub_1(u.data(), u.data(), un, 1);

        Guarded<Limb> q(un - dn + 1), r(dn);
        zyn::bigint::divide_limbs(q.data(), r.data(), u.data(), un, d.data(), dn);
        ASSERT_LT(zyn_gmp___gmpn_cmp(r.data(), d.data(), dn), 0) << un << " by " << dn;
        Limbs back = product(Limbs(q.begin(), q.end()), d);
        // The carry goes into the extra top limb of the product. After u gets a zero limb to
        // match, the comparison also demands that nothing is left up there.
        back[un] += zyn::bigint::add(back.data(), back.data(), un, r.data(), dn);
        u.push_back(0);
        ASSERT_EQ(back, u) << un << " by " << dn;
    }

    Limb u[] = {0, 0, 1}, q[3];
    // 2^128 = 3 * 0x55...55 + 1, with 32 fives, so two limbs of fives and a remainder of 1.
    EXPECT_EQ(zyn_gmp_mpn_divmod_1(q, u, 3, 3), 1);
    EXPECT_EQ(Limbs(q, q + 3), Limbs({0x5555555555555555, 0x5555555555555555, 0}));
    EXPECT_EQ(zyn_gmp_mpn_mod_1(u, 3, 3), 1);
}

TEST(LimbVectors, SumsAndScans)
{
    constexpr Limb ones = ~Limb(0);
    Limb r[3];
    const auto is = [&](Limb a, Limb b, Limb c) { return r[0] == a && r[1] == b && r[2] == c; };
    const Limb low_ones[] = {ones, ones, 5}, zeros[] = {0, 0, 6};
    EXPECT_EQ(zyn_gmp___gmpn_add_1(r, low_ones, 3, 1), 0);
    EXPECT_TRUE(is(0, 0, 6));
    EXPECT_EQ(zyn_gmp___gmpn_sub_1(r, zeros, 3, 1), 0);
    EXPECT_TRUE(is(ones, ones, 5));
    // With no limbs to add to, the 7 itself is the carry, and r stays as it was.
    EXPECT_EQ(zyn_gmp___gmpn_add_1(r, zeros, 0, 7), 7);
    // 5 - 6 in the top limb borrows, so all limbs become ones and 1 is returned. Adding the same
    // number in place undoes it with a carry.
    EXPECT_EQ(zyn_gmp___gmpn_sub_n(r, low_ones, zeros, 3), 1);
    EXPECT_TRUE(is(ones, ones, ones));
    EXPECT_EQ(zyn_gmp___gmpn_add_n(r, r, zeros, 3), 1);
    EXPECT_TRUE(is(ones, ones, 5));
    // No length is passed: the carry runs upwards until a limb absorbs it, here the third.
    EXPECT_EQ(zyn_gmp_mpn_incr_u(r, 2), 1);
    EXPECT_TRUE(is(1, 0, 6));
    // (2^64 - 1)^2 has the low limb 1 and the high limb 2^64 - 2. Adding the old 1 gives 2, and
    // the second limb is 1 + 0 + 2^64 - 2, all ones, with the same carry out. The third limb is
    // not touched.
    EXPECT_EQ(zyn_gmp___gmpn_addmul_1(r, low_ones, 2, ones), ones - 1);
    EXPECT_TRUE(is(2, ones, 6));
    EXPECT_EQ(zyn_gmp___gmpn_submul_1(r, low_ones, 2, ones), ones - 1);
    EXPECT_TRUE(is(1, 0, 6));
    // The highest limbs decide: 5 is less than 6, whatever lies below.
    EXPECT_EQ(zyn_gmp___gmpn_cmp(low_ones, zeros, 3), -1);

    Limb high;
    EXPECT_EQ(zyn_gmp_mpl_umul_ppmm(&high, ones, ones), 1);
    EXPECT_EQ(high, ones - 1);
    // The low halves give 2^64, so 0 stays and 1 is carried into 1 + 2.
    zyn_gmp_mpl_add_ssaaaa(&r[1], &r[0], 1, ones, 2, 1);
    EXPECT_TRUE(is(0, 4, 6));

    constexpr std::uint32_t none = 0xFFFFFFFF;
    const Limb eight[] = {0, 8};
    // Bit 3 of the second limb is bit 64 + 3 = 67. Beyond the end the limbs count as zeros: a
    // search for a one finds none, while a search for a zero stops at the end or at its own start,
    // 70.
    EXPECT_EQ(zyn_gmp_zyn_gmp_scan1(eight, 2, 0), 67);
    EXPECT_EQ(zyn_gmp_zyn_gmp_scan1(eight, 2, 68), none);
    EXPECT_EQ(zyn_gmp_zyn_gmp_scan1(eight, 2, 200), none);
    EXPECT_EQ(zyn_gmp_zyn_gmp_scan0(low_ones, 1, 0), 64);
    EXPECT_EQ(zyn_gmp_zyn_gmp_scan0(low_ones, 1, 70), 70);
}

}  // namespace
