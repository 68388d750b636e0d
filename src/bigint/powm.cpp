// Modular powers.
#include "base/export.h"
#include "bigint/montgomery.h"
#include "bigint/quotient.h"

namespace zyn::bigint {

namespace {

/// base^exponent modulo 2^bits
Integer power_modulo_power(const Number& base, const Number& exponent, Index bits)
{
    Integer power(1);
    for (Index i = exponent.bits() - 1; i >= 0; --i) {
        // Exponent 5 = 101b gives base, base², base⁵. Each product is cut at once, so the factors
        // never outgrow `bits` bits.
        power = modulo_power(power * power, bits);
        if (exponent.limbs[i / 64] >> i % 64 & 1) power = modulo_power(power * base, bits);
    }
    return power;
}

/// 0 <= base < m, exponent > 0
Integer modular_power(const Number& base, const Number& exponent, const Number& m)
{
    // Montgomery's method needs an odd modulus, so m is split into odd * 2^twos.
    const Index twos = find_bit(m.limbs, m.size, 0, true);
    const Integer odd = m >> twos;
    Integer result = Montgomery(odd).power(base % odd, exponent);
    if (twos == 0) return result;
    // The one number below m that has both remainders
    const Integer even = power_modulo_power(modulo_power(base, twos), exponent, twos);
    // The multiple of odd is chosen so that the sum also leaves even modulo 2^twos. For 2^3 modulo
    // 12: odd = 3, result = 2, even = 0, (0 - 2) * 3 modulo 4 = 2, and 2 + 3 * 2 = 8. The sum is
    // at most odd - 1 + odd (2^twos - 1) = m - 1.
    return result + odd * modulo_power((even - result) * inverse_modulo_power(odd, twos), twos);
}

void modular_power(BigInteger* r, const Number& b, const Number& e, const Number& m)
{
    Integer base = modulo(b, m);
    if (e.negative) {
        // The inverse takes care of the exponent's sign; from here on its magnitude counts.
        // Without an inverse r stays as it was.
        base = inverse(base, m);
        if (base == 0) return;
    }
    give(r, e == 0 ? Integer(m == 1 ? 0 : 1) : modular_power(base, e, m.magnitude()));
}

}  // namespace

}  // namespace zyn::bigint

using namespace zyn::bigint;

ZYN_EXPORT void zyn_gmp___gmpz_powm(BigInteger* r, const BigInteger* b, const BigInteger* e, const BigInteger* m)
{
    modular_power(r, *b, *e, *m);
}
ZYN_EXPORT void zyn_gmp___gmpz_powm_ui(BigInteger* r, const BigInteger* b, std::uint32_t e, const BigInteger* m)
{
    modular_power(r, *b, e, *m);
}
ZYN_EXPORT void zyn_gmp_mpz_powm_mary(BigInteger* r, const BigInteger* b, const BigInteger* e, const BigInteger* m)
{
    modular_power(r, *b, *e, *m);
}
