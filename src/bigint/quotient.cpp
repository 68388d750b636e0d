// Quotients and remainders, rounded three ways.
//
// The magnitudes are divided first. Where the quotient is rounded away from 0, it grows by 1 and the remainder r turns
// into r - d, whose magnitude is |d| - |r|.
#include "bigint/quotient.h"

#include "base/export.h"
#include "bigint/divide.h"

namespace zyn::bigint {

namespace {

// Divides signed numbers, by any divisor or by a power of two, and serves the exported division,
// divisibility and congruence functions. divide and shift_right work on magnitudes rounded toward
// 0, then ask here whether the wanted rounding goes the other way for the quotient's sign. If it
// does and the remainder is not 0, both results are corrected. The quotient waits in work memory
// while the remainder is written, so either result may share a record with an operand. The
// operators and the modulo functions are short forms that ask for one of the two results.
bool away_from_zero(Rounding rounding, bool quotient_is_negative)
{
    return rounding == (quotient_is_negative ? Rounding::down : Rounding::up);
}

// Writes magnitude + grows. The extra limb takes the carry, as when a quotient of all ones grows;
// with n = 0 the carry alone is the quotient 1.
void write_quotient(BigInteger* q, const Limb* magnitude, Index n, bool grows, bool negative)
{
    Result result(*q, n + grows);
    const Limb carry = add(result, magnitude, n, grows);
    if (grows) result[n] = carry;
    result.finish(n + grows, negative);
}

}  // namespace

Limb divide(BigInteger* q, BigInteger* r, const Number& n, const Number& d, Rounding rounding)
{
    // If n has fewer limbs than d, the quotient has none and n itself is the remainder.
    const Index quotient_size = std::max<Index>(n.size - d.size + 1, 0), rest_size = std::min(n.size, d.size);
    const WorkLimbs quotient(quotient_size), rest(rest_size);
    if (n.size >= d.size)
        divide_limbs(quotient, rest, n.limbs, n.size, d.limbs, d.size);
    else
        std::copy_n(n.limbs, n.size, +rest);

    const bool negative = n.negative != d.negative;
    // An exact quotient stays as it is under each rounding, so the remainder must not be 0.
    // Example: -7 / 2 gives magnitudes 3 and 1; rounded down, the quotient becomes -4 and the
    // remainder 2 - 1 = 1.
    const bool away = away_from_zero(rounding, negative) && trimmed(rest, rest_size) > 0;
    // The lowest limb of |d| - |r| needs no borrow from below, so this wrapping difference is
    // right even when r isn't wanted.
    const Limb lowest = away ? d.limbs[0] - rest[0] : rest_size > 0 ? rest[0] : 0;
    if (r) {
        // A corrected remainder is computed from d and can be as long as d, even where n was
        // shorter.
        Result result(*r, away ? d.size : rest_size);
        if (away)
            subtract(result, d.limbs, d.size, rest, rest_size);
        else
            std::copy_n(+rest, rest_size, +result);
        // The remainder has the sign of n, and the opposite one after a correction: 7 / -2 rounded
        // down is -4 with remainder -1.
        result.finish(away ? d.size : rest_size, n.negative != away);
    }
    // d may share its record with q, so q is written only after the remainder has been taken from
    // d.
    if (q) write_quotient(q, quotient, quotient_size, away, negative);
    return lowest;
}

void shift_right(BigInteger* q, BigInteger* r, const Number& n, Index bits, Rounding rounding)
{
    // A shift past the end skips all the limbs and leaves an empty quotient.
    const Index skipped = std::min(bits / 64, n.size), quotient_size = n.size - skipped;
    const WorkLimbs quotient(q ? quotient_size : 0);
    // This comes before r is written, because r may be the record of n and lose the upper limbs.
    if (q) shift_right(quotient, n.limbs + skipped, quotient_size, bits % 64);

    const Index lowest_one = find_bit(n.limbs, n.size, 0, true);
    // The remainder is not 0 exactly if the lowest 1 of n lies below the cut. The divisor is
    // positive, so the quotient's sign is that of n. This too must be known before r is written.
    const bool away = away_from_zero(rounding, n.negative) && lowest_one >= 0 && lowest_one < bits;
    if (r) {
        // The remainder lies in the lowest `all` limbs: for bits = 70 these are 2. Toward 0, no
        // more limbs are needed than n has; 2^bits - |r| can fill them all.
        const Index all = (bits + 63) / 64, size = away ? all : std::min(all, n.size), kept = std::min(all, n.size);
        Result result(*r, size);
        if (result != n.limbs) std::copy_n(n.limbs, kept, +result);
        std::fill(result + kept, result + size, 0);
        // With the mask of all ones this negates modulo 2^(64 size), and cutting off the bits from
        // `bits` on then leaves 2^bits - |r|. For n = -5 and bits = 3, rounded down: 5 turns into
        // 2^64 - 5, whose low three bits are 3, and -5 = -1 * 8 + 3.
        negate_if(-Limb(away), result, result, size);
        // Where bits is a multiple of 64 the top limb belongs to the remainder as a whole. The
        // test also avoids a mask of 0, which would wipe it out.
        if (size == all && bits % 64) result[size - 1] &= ~(~Limb(0) << bits % 64);
        result.finish(size, n.negative != away);
    }
    if (q) write_quotient(q, quotient, quotient_size, away, n.negative);
}

Integer operator/(const Number& n, const Number& d)
{
    Integer q;
    divide(&q, nullptr, n, d);
    return q;
}
// The remainder takes the sign of n: -7 % 2 is -1. For one that is never negative there is modulo.
Integer operator%(const Number& n, const Number& d)
{
    Integer r;
    divide(nullptr, &r, n, d);
    return r;
}
// Rounds toward 0, unlike an arithmetic shift of a machine integer: -5 >> 1 is -2, not -3.
Integer operator>>(const Number& n, Index bits)
{
    Integer q;
    shift_right(&q, nullptr, n, bits);
    return q;
}
// With a positive divisor, rounding down leaves a remainder that is not negative: -7 modulo -2 is
// 1.
Integer modulo(const Number& n, const Number& d)
{
    Integer r;
    divide(nullptr, &r, n, d.magnitude(), Rounding::down);
    return r;
}
Integer modulo_power(const Number& n, Index bits)
{
    Integer r;
    shift_right(nullptr, &r, n, bits, Rounding::down);
    return r;
}

}  // namespace zyn::bigint

using namespace zyn::bigint;
using zyn::Index;

// One set of exported functions for each rounding. The _ui forms return the magnitude of the
// remainder, without its sign; it is below d and so fits in 32 bits. For instance, cdiv of 7 by 2
// has remainder -1 and returns 1. The _2exp forms also clear the limbs above the value.
#define DEFINE(family, rounding)                                                                                 \
    ZYN_EXPORT void zyn_gmp___gmpz_##family##_q(BigInteger* q, const BigInteger* n, const BigInteger* d)         \
    {                                                                                                            \
        divide(q, nullptr, *n, *d, rounding);                                                                    \
    }                                                                                                            \
    ZYN_EXPORT void zyn_gmp___gmpz_##family##_r(BigInteger* r, const BigInteger* n, const BigInteger* d)         \
    {                                                                                                            \
        divide(nullptr, r, *n, *d, rounding);                                                                    \
    }                                                                                                            \
    ZYN_EXPORT void zyn_gmp___gmpz_##family##_qr(BigInteger* q, BigInteger* r, const BigInteger* n,              \
                                                 const BigInteger* d)                                            \
    {                                                                                                            \
        divide(q, r, *n, *d, rounding);                                                                          \
    }                                                                                                            \
    ZYN_EXPORT std::uint32_t zyn_gmp___gmpz_##family##_q_ui(BigInteger* q, const BigInteger* n, std::uint32_t d) \
    {                                                                                                            \
        return static_cast<std::uint32_t>(divide(q, nullptr, *n, d, rounding));                                  \
    }                                                                                                            \
    ZYN_EXPORT std::uint32_t zyn_gmp___gmpz_##family##_r_ui(BigInteger* r, const BigInteger* n, std::uint32_t d) \
    {                                                                                                            \
        return static_cast<std::uint32_t>(divide(nullptr, r, *n, d, rounding));                                  \
    }                                                                                                            \
    ZYN_EXPORT std::uint32_t zyn_gmp___gmpz_##family##_qr_ui(BigInteger* q, BigInteger* r, const BigInteger* n,  \
                                                             std::uint32_t d)                                    \
    {                                                                                                            \
        return static_cast<std::uint32_t>(divide(q, r, *n, d, rounding));                                        \
    }                                                                                                            \
    ZYN_EXPORT std::uint32_t zyn_gmp___gmpz_##family##_ui(const BigInteger* n, std::uint32_t d)                  \
    {                                                                                                            \
        return static_cast<std::uint32_t>(divide(nullptr, nullptr, *n, d, rounding));                            \
    }                                                                                                            \
    ZYN_EXPORT void zyn_gmp___gmpz_##family##_q_2exp(BigInteger* q, const BigInteger* n, std::uint32_t bits)     \
    {                                                                                                            \
        shift_right(q, nullptr, *n, bits, rounding);                                                             \
        clear_unused(*q);                                                                                        \
    }                                                                                                            \
    ZYN_EXPORT void zyn_gmp___gmpz_##family##_r_2exp(BigInteger* r, const BigInteger* n, std::uint32_t bits)     \
    {                                                                                                            \
        shift_right(nullptr, r, *n, bits, rounding);                                                             \
        clear_unused(*r);                                                                                        \
    }
DEFINE(tdiv, Rounding::toward_zero)
DEFINE(fdiv, Rounding::down)
DEFINE(cdiv, Rounding::up)

ZYN_EXPORT void zyn_gmp___gmpz_mod(BigInteger* r, const BigInteger* n, const BigInteger* d)
{
    divide(nullptr, r, *n, Number(*d).magnitude(), Rounding::down);
}
// d has no sign here, so rounding down already gives the remainder that is not negative.
ZYN_EXPORT std::uint32_t zyn_gmp___gmpz_mod_ui(BigInteger* r, const BigInteger* n, std::uint32_t d)
{
    return zyn_gmp___gmpz_fdiv_r_ui(r, n, d);
}
ZYN_EXPORT void zyn_gmp___gmpz_divexact(BigInteger* q, const BigInteger* n, const BigInteger* d)
{
    divide(q, nullptr, *n, *d);
}
// If d divides n there is nothing to round, and rounding down gives the same quotient as rounding
// toward 0 does in divexact.
ZYN_EXPORT void zyn_gmp___gmpz_divexact_ui(BigInteger* q, const BigInteger* n, std::uint32_t d)
{
    zyn_gmp___gmpz_fdiv_q_ui(q, n, d);
}

namespace {

/// 0 divides nothing but 0.
bool divides(const Number& d, const Number& n) { return d == 0 ? n == 0 : n % d == 0; }
// 0 has no 1 bit to find, yet every power divides it. Otherwise the zeros below the lowest 1
// decide: 24 = 11000b has three, so 8 divides it and 16 does not.
bool power_divides(Index bits, const Number& n) { return n == 0 || find_bit(n.limbs, n.size, 0, true) >= bits; }

}  // namespace

ZYN_EXPORT std::int32_t zyn_gmp___gmpz_divisible_p(const BigInteger* n, const BigInteger* d) { return divides(*d, *n); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_divisible_ui_p(const BigInteger* n, std::uint32_t d) { return divides(d, *n); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_divisible_2exp_p(const BigInteger* n, std::uint32_t bits)
{
    return power_divides(bits, *n);
}
// a and c are congruent if d divides their difference; for d = 0 that means a = c.
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_congruent_p(const BigInteger* a, const BigInteger* c, const BigInteger* d)
{
    return divides(*d, Number(*a) - *c);
}
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_congruent_ui_p(const BigInteger* a, std::uint32_t c, std::uint32_t d)
{
    return divides(d, *a - Number(c));
}
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_congruent_2exp_p(const BigInteger* a, const BigInteger* c, std::uint32_t bits)
{
    return power_divides(bits, Number(*a) - *c);
}
