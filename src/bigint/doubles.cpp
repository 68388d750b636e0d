// To and from doubles.
#include <cmath>

#include "base/export.h"
#include "bigint/number.h"

using namespace zyn::bigint;
using zyn::Index;

namespace {

/// d without its fraction, exactly
struct Whole {
    // A finite double is below 2^1024, so `end` is 16 at the most and the array needs one limb
    // more.
    static constexpr Index longest = 16;
    Limb limbs[longest + 1] = {};
    bool negative;

    explicit Whole(double d) : negative(d < 0)
    {
        int exponent;
        // |d| = leading 2^(exponent - 64)
        const auto leading = static_cast<Limb>(std::ldexp(std::frexp(std::fabs(d), &exponent), 64));
        if (exponent <= 0) return;
        const int end = exponent / 64, shift = exponent % 64;
        // For d = 2^64, leading = 2^63 and exponent = 65: end = 1 and shift = 1 make limbs[1] = 1
        // and limbs[0] = 0. With end = 0 the fraction's bits drop out here.
        limbs[end] = bits_between(0, leading, shift);
        if (end > 0) limbs[end - 1] = leading << shift;
    }
    operator Number() const { return {limbs, longest + 1, negative}; }
};

int compare_to_double(const Number& a, double d)
{
    // A NaN counts as 0. Infinities must be gone before Whole, which can't cast them to a limb.
    if (std::isnan(d)) return a.sign();
    if (std::isinf(d)) return d > 0 ? -1 : 1;
    if (const int whole = compare(a, Whole(d))) return whole;
    // For a = -2 and d = -2.5 the whole parts are equal; the fraction -0.5 gives 1.
    const double fraction = d - std::trunc(d);
    return fraction > 0 ? -1 : fraction < 0;
}

}  // namespace

ZYN_EXPORT void zyn_gmp___gmpz_set_d(BigInteger* r, double d)
{
    if (!std::isfinite(d)) return;
    const Whole whole(d);
    const double fraction = std::fabs(d - std::trunc(d));
    // Halves go to the even neighbour: 2.5 becomes 2, 3.5 becomes 4.
    const bool away = fraction > 0.5 || (fraction == 0.5 && whole.limbs[0] % 2 == 1);
    add(*r, whole, away ? (d < 0 ? -1 : 1) : 0);
}
ZYN_EXPORT void zyn_gmp___gmpz_init_set_d(BigInteger* r, double d)
{
    zyn_gmp___gmpz_init(r);
    zyn_gmp___gmpz_set_d(r, d);
}

ZYN_EXPORT double zyn_gmp___gmpz_get_d_2exp(std::int32_t* exponent, const BigInteger* x)
{
    const Number a(*x);
    *exponent = static_cast<std::int32_t>(a.bits());
    if (a.size == 0) return 0;
    // The shift brings the highest set bit to the top; 53 bits are kept and the rest is cut off,
    // not rounded. 5 gives 0.625 and exponent 3.
    const Limb leading = bits_between(a.limbs[a.size - 1], a.size > 1 ? a.limbs[a.size - 2] : 0, -a.bits() & 63);
    const double m = std::ldexp(static_cast<double>(leading >> 11), -53);
    return a.negative ? -m : m;
}
ZYN_EXPORT double zyn_gmp___gmpz_get_d(const BigInteger* a)
{
    std::int32_t exponent;
    const double m = zyn_gmp___gmpz_get_d_2exp(&exponent, a);
    // From 0.5 on, m times 2^1025 overflows to infinity, whatever the narrowed exponent has
    // become.
    return std::ldexp(m, Number(*a).bits() > 1024 ? 1025 : exponent);
}

ZYN_EXPORT std::int32_t zyn_gmp___gmpz_cmp_d(const BigInteger* a, double d) { return compare_to_double(*a, d); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_cmpabs_d(const BigInteger* a, double d)
{
    return compare_to_double(Number(*a).magnitude(), std::fabs(d));
}
