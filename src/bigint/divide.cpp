// Division: the quotient's limbs one after the other, or its halves, which takes a few products.
//
// Nothing is divided by the processor inside the loops: a limb of the quotient comes from a product with the reciprocal
// of the divisor's top limbs (N. Möller, T. Granlund, Improved division by invariant integers).
#include "bigint/divide.h"

#include <csignal>
#include <cstdlib>

#include "base/export.h"
#include "bigint/multiply.h"

namespace zyn::bigint {

namespace {

constexpr Index halve_quotients_from = 32;  // limbs of the quotient
constexpr Index few = 4;                    // more limbs in the divisor than in the quotient do no harm

Limb low(Wide a) { return static_cast<Limb>(a); }
Limb high(Wide a) { return static_cast<Limb>(a >> 64); }
Wide pair(Limb high, Limb low) { return static_cast<Wide>(high) << 64 | low; }

/// Divides two limbs by one, d, whose top bit is set.
class OneLimb {
public:
    explicit OneLimb(Limb d) : d(d), reciprocal(low(~Wide(0) / d)) {}  // (B² - 1) / d - B

    /// u / d for u < d B; u becomes the remainder.
    Limb divide(Limb& u, Limb next) const
    {
        const Wide estimate = static_cast<Wide>(reciprocal) * u + pair(u + 1, next);
        Limb q = high(estimate);
        Limb r = next - q * d;
        const Limb too_large = -static_cast<Limb>(r > low(estimate));
        q += too_large;
        r += too_large & d;
        if (r >= d) [[unlikely]]
            ++q, r -= d;
        u = r;
        return q;
    }

private:
    Limb d, reciprocal;
};

/// Divides three limbs by two, d, whose top bit is set.
class TwoLimbs {
public:
    explicit TwoLimbs(Wide d)
        : d(d), reciprocal(low(~Wide(0) / high(d)))  // (B³ - 1) / d - B, from that of d's top limb
    {
        Limb p = high(d) * reciprocal + low(d);
        if (p < low(d)) {
            --reciprocal;
            if (p >= high(d)) --reciprocal, p -= high(d);
            p -= high(d);
        }
        const Wide t = static_cast<Wide>(reciprocal) * low(d);
        p += high(t);
        if (p < high(t)) {
            --reciprocal;
            if (pair(p, low(t)) >= d) --reciprocal;
        }
    }

    /// (u, next) / d for u < d
    Limb divide(Wide u, Limb next) const
    {
        const Wide estimate = static_cast<Wide>(reciprocal) * high(u) + u;
        Limb q = high(estimate);
        Wide r = pair(low(u) - q * high(d), next) - d - static_cast<Wide>(q) * low(d);
        ++q;
        if (high(r) >= low(estimate)) --q, r += d;
        return r >= d ? q + 1 : q;
    }

private:
    Wide d;
    Limb reciprocal;
};

// The divisor d of n >= 2 limbs has its top bit set. u has n + m limbs; its remainder takes the low n ones. q gets m
// limbs, the one above them, 0 or 1, is given back.

Limb divide_by_limbs(Limb* q, Limb* u, Index m, const Limb* d, Index n, const TwoLimbs& top)
{
    const bool one_more = compare(u + m, d, n) >= 0;
    if (one_more) subtract(u + m, u + m, d, n);
    while (m-- > 0) {
        const Wide two = pair(u[m + n], u[m + n - 1]);
        // Equal top limbs are the one case in which the quotient of three by two limbs takes more than a limb.
        Limb quotient = two >= pair(d[n - 1], d[n - 2]) ? ~Limb(0) : top.divide(two, u[m + n - 2]);
        if (subtract_product(u + m, d, n, quotient) > u[m + n]) {
            --quotient;
            add(u + m, u + m, d, n);
        }
        q[m] = quotient;
    }
    return one_more;
}

/// A quotient of m limbs hangs on the m top limbs of the divisor, but at least two. It is computed from these, by
/// halves, and corrected once its product with the others is known. work: n limbs. n >= m.
///
/// What stands in u is always what the finished part of the quotient leaves. A part that was found without the lowest
/// limbs of the divisor can be a little too large: u is then below 0, and gets divisors back until it no longer is.
Limb divide_halves(Limb* q, Limb* u, Index m, const Limb* d, Index n, const TwoLimbs& top, Limb* work)
{
    if (m < halve_quotients_from && n < m + halve_quotients_from) return divide_by_limbs(q, u, m, d, n, top);

    // `count` limbs of the quotient from `at` on; the lowest `skip` limbs of the divisor are left out at first.
    const auto part = [&](Index at, Index count, Index skip) {
        Limb above = divide_halves(q + at, u + at + skip, count, d + skip, n - skip, top, work);
        multiply_limbs(work, q + at, count, d, skip);
        Limb borrow = subtract(u + at, u + at, n, work, count + skip);
        if (above) borrow += subtract(u + at + count, u + at + count, n - count, d, skip);
        while (borrow) {
            above -= subtract(q + at, q + at, count, 1);
            borrow -= add(u + at, u + at, d, n);
        }
        return above;
    };
    if (n > m + few) return part(0, m, n - std::max<Index>(m, 2));
    const Index lower = m / 2;
    const Limb above = part(lower, m - lower, lower);
    part(0, lower, lower);
    return above;
}

}  // namespace

void divide_by_zero()
{
    std::raise(SIGFPE);
    std::abort();
}

Limb divide_by_limb(Limb* q, const Limb* u, Index n, Limb d)
{
    if (d == 0) divide_by_zero();
    if (n < 1) return 0;
    // Shifted to the left, both give the same quotient.
    const int shift = std::countl_zero(d);
    const OneLimb divisor(d << shift);
    Limb rest = bits_between(0, u[n - 1], shift);
    for (Index i = n - 1; i >= 0; --i) {
        const Limb next = i > 0 ? bits_between(u[i], u[i - 1], shift) : u[0] << shift;
        const Limb quotient = divisor.divide(rest, next);
        if (q) q[i] = quotient;
    }
    return rest >> shift;
}

void divide_limbs(Limb* q, Limb* r, const Limb* u, Index un, const Limb* d, Index dn)
{
    if (dn == 0) divide_by_zero();
    if (dn == 1) {
        r[0] = divide_by_limb(q, u, un, d[0]);
        return;
    }
    // Both shifted to the left until the divisor's top bit is set
    const Index m = un - dn;
    const WorkLimbs memory(2 * dn + un + 1);
    Limb* divisor = memory;
    Limb* work = divisor + dn;
    Limb* rest = work + dn;
    const int shift = std::countl_zero(d[dn - 1]);
    shift_left(divisor, d, dn, shift);
    rest[un] = shift_left(rest, u, un, shift);
    const TwoLimbs top(pair(divisor[dn - 1], divisor[dn - 2]));

    // Pieces as long as the divisor at the most, from the top. The shift leaves no room for a limb above the first one.
    for (Index at = m + 1; at > 0;) {
        const Index piece = at % dn ? at % dn : dn;
        at -= piece;
        divide_halves(q + at, rest + at, piece, divisor, dn, top, work);
    }
    shift_right(r, rest, dn, shift);
}

}  // namespace zyn::bigint

using namespace zyn::bigint;

ZYN_EXPORT Limb zyn_gmp_mpn_divmod_1(Limb* q, const Limb* u, std::int32_t n, Limb d)
{
    return divide_by_limb(q, u, n, d);
}
ZYN_EXPORT Limb zyn_gmp_mpn_mod_1(const Limb* u, std::int32_t n, Limb d) { return divide_by_limb(nullptr, u, n, d); }
