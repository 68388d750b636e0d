// Common divisors, common multiples and modular inverses.
#include <numeric>

#include "base/export.h"
#include "bigint/euclid.h"

namespace zyn::bigint {

namespace {

/// gcd(a, b), a >= b >= 0. cofactor · b = gcd(a, b) modulo a.
Integer gcd(const Number& a, const Number& b, Integer& cofactor)
{
    // Counts how often b is contained in the present pair, which starts as 0 and 1 times. The
    // count is kept without its sign, which is minus after an odd number of steps. For 7 and 3 the
    // one step has quotient 2, so the cofactor is -2, and -2 · 3 = 1 modulo 7.
    Cofactors cofactors(0, 1);
    Integer divisor = euclid(Integer(a), Integer(b), cofactors);
    cofactor = std::move(cofactors.b);
    if (cofactors.odd) cofactor.size = -cofactor.size;
    return divisor;
}

Integer gcd(const Number& a, const Number& b)
{
    if (a.size <= 1 && b.size <= 1) return Integer(std::gcd(a.low(), b.low()));
    // euclid() needs the larger magnitude first.
    if (compare(a.magnitude(), b.magnitude()) < 0) return gcd(b, a);
    Visitor nobody;
    return euclid(Integer(a.magnitude()), Integer(b.magnitude()), nobody);
}

Integer lcm(const Number& a, const Number& b)
{
    // Also keeps gcd(0, 0) = 0 from becoming a divisor below.
    if (a == 0 || b == 0) return Integer(0);
    // Dividing first is exact and keeps the product short: 12 / 6 · 18 = 36.
    Integer multiple = a / gcd(a, b) * b;
    multiple.size = std::abs(multiple.size);
    return multiple;
}

}  // namespace

Integer inverse(const Number& a, const Number& m)
{
    if (m == 0 || m.magnitude() == 1) return Integer(0);
    Integer cofactor;
    // The cofactor can be negative, hence the second modulo: 3 modulo 7 gives -2, then 5. A result
    // of 0 can only mean that there is no inverse, as the modulus is above 1 here.
    return gcd(m.magnitude(), modulo(a, m), cofactor) == 1 ? modulo(cofactor, m) : Integer(0);
}

}  // namespace zyn::bigint

using namespace zyn::bigint;

ZYN_EXPORT void zyn_gmp___gmpz_gcd(BigInteger* g, const BigInteger* a, const BigInteger* b) { give(g, gcd(*a, *b)); }
ZYN_EXPORT std::uint32_t zyn_gmp___gmpz_gcd_ui(BigInteger* g, const BigInteger* a, std::uint32_t b)
{
    Integer divisor = gcd(*a, b);
    // Read before the divisor is moved away. It can be too long for the word only if b is 0, and
    // then 0 is returned.
    const std::uint32_t word = zyn_gmp___gmpz_fits_uint_p(&divisor) ? zyn_gmp___gmpz_get_ui(&divisor) : 0;
    if (g) give(g, std::move(divisor));
    return word;
}

ZYN_EXPORT void zyn_gmp___gmpz_gcdext(BigInteger* g, BigInteger* s, BigInteger* t, const BigInteger* x,
                                      const BigInteger* y)
{
    const Number a(*x), b(*y);
    Integer divisor, of_a, of_b;
    // Callers know one of the many pairs of cofactors. For single limbs it is the one that Euclid's algorithm leaves;
    // for longer numbers ±1 and 0 where a divides b, otherwise the one with 0 <= s < |b| / g.
    if (a.size == 1 && b.size == 1) {
        const bool exchanged = a.limbs[0] < b.limbs[0];
        const Integer larger((exchanged ? b : a).magnitude()), smaller((exchanged ? a : b).magnitude());
        divisor = gcd(larger, smaller, of_b);
        // The division is exact. For x = 3 and y = 7, of_b = -2 and of_a = (1 + 6) / 7 = 1;
        // exchanged back, s = -2 and t = 1.
        of_a = (divisor - of_b * smaller) / larger;
        if (exchanged) std::swap(of_a, of_b);
        // The cofactors belong to the magnitudes so far; a negative number turns the sign of its
        // own.
        if (a.negative) of_a.size = -of_a.size;
        if (b.negative) of_b.size = -of_b.size;
    } else if (a.size > 0 || b.size > 0) {
        divisor = b == 0 ? Integer(a.magnitude()) : gcd(b.magnitude(), modulo(a, b), of_a);
        if (divisor == a.magnitude()) {
            of_a = Integer(a.sign());
        } else {
            // Adding b / g to s changes a · s by a multiple of b, so s stays a cofactor and the
            // next division is exact.
            of_a = modulo(of_a, b / divisor);
            of_b = (divisor - a * of_a) / b;
        }
    }
    // Results are handed over only now, since g, s or t may be x or y.
    give(g, std::move(divisor));
    give(s, std::move(of_a));
    if (t) give(t, std::move(of_b));
}

ZYN_EXPORT void zyn_gmp___gmpz_lcm(BigInteger* r, const BigInteger* a, const BigInteger* b) { give(r, lcm(*a, *b)); }
ZYN_EXPORT void zyn_gmp___gmpz_lcm_ui(BigInteger* r, const BigInteger* a, std::uint32_t b) { give(r, lcm(*a, b)); }

ZYN_EXPORT std::int32_t zyn_gmp___gmpz_invert(BigInteger* r, const BigInteger* a, const BigInteger* m)
{
    Integer found = inverse(*a, *m);
    // Here r keeps its value. This includes the moduli 0, 1 and -1.
    if (found == 0) return 0;
    give(r, std::move(found));
    return 1;
}
