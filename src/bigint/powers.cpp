// Powers, roots, and the tests and quotients that rest on them.
#include "base/export.h"
#include "bigint/divide.h"
#include "bigint/quotient.h"

namespace zyn::bigint {

namespace {

Integer power(const Number& base, std::uint32_t exponent)
{
    Integer result(1);
    for (int bit = std::bit_width(exponent) - 1; bit >= 0; --bit) {
        result = result * result;
        if (exponent >> bit & 1) result = result * base;
    }
    return result;
}

/// The n-th root of a > 0, rounded down, by Newton's method. It starts above the root and falls until it is there.
Integer root_of(const Number& a, std::uint32_t n)
{
    if (n == 1) return Integer(a);
    if (a.bits() <= n) return Integer(1);
    // The upper half of the root's bits first: each step doubles the number of right ones.
    const Index half = a.bits() / (2 * Index(n));
    Integer x = half > 0 ? (root_of(a >> half * n, n) + 1) << half : Integer(4);
    while (true) {
        Integer next = (x * (n - 1) + a / power(x, n - 1)) / n;
        if (next >= x) return x;
        x = std::move(next);
    }
}

/// Rounded down; tells whether it is exact.
bool root(BigInteger* r, const Number& a, std::uint32_t n)
{
    if (n == 0) divide_by_zero();
    if (a == 0 || (a.negative && n % 2 == 0)) {
        set(*r, 0);
        return !a.negative;
    }
    Integer x = root_of(a.magnitude(), n);
    const bool exact = power(x, n) == a.magnitude();
    if (a.negative) x = -Number(x) - (exact ? 0 : 1);
    give(r, std::move(x));
    return exact;
}

bool is_square(const Number& a)
{
    Integer ignored;
    return root(&ignored, a, 2);
}

bool is_prime(Index n)
{
    for (Index factor = 2; factor * factor <= n; ++factor)
        if (n % factor == 0) return false;
    return true;
}

/// False for nearly all numbers but the n-th powers: modulo a prime p = kn + 1 the k-th power of these is 0 or 1. With
/// it is_power takes 40 ms for 1000 limbs, without it 2 s.
bool may_be_power(const Number& a, Index n)
{
    Index p = 2 * n + 1;
    while (!is_prime(p)) p += 2 * n;
    const Limb rest = divide_by_limb(nullptr, a.limbs, a.size, p);
    Limb kth = 1;
    for (Index k = p / n; k > 0; --k) kth = static_cast<Wide>(kth) * rest % p;
    return kth <= 1;
}

bool is_power(const Number& a)
{
    if (a.magnitude() <= 1) return true;
    Integer ignored;
    for (Index n = 2; n < a.bits(); ++n)
        if (is_prime(n) && may_be_power(a, n) && root(&ignored, a, static_cast<std::uint32_t>(n))) return true;
    return false;
}

/// Divides a by f as often as it goes, and tells how often: once, then by f² as often as it goes, then perhaps once
/// more.
std::uint32_t take_out(Integer& a, const Number& f)
{
    const auto once = [&] {
        Integer quotient, remainder;
        divide(&quotient, &remainder, a, f);
        if (remainder != 0) return false;
        a = std::move(quotient);
        return true;
    };
    if (!once()) return 0;
    const std::uint32_t times = 1 + 2 * take_out(a, f * f);
    return times + once();
}

}  // namespace

}  // namespace zyn::bigint

using namespace zyn::bigint;

ZYN_EXPORT void zyn_gmp___gmpz_pow_ui(BigInteger* r, const BigInteger* b, std::uint32_t e) { give(r, power(*b, e)); }
ZYN_EXPORT void zyn_gmp___gmpz_ui_pow_ui(BigInteger* r, std::uint32_t b, std::uint32_t e) { give(r, power(b, e)); }

ZYN_EXPORT std::int32_t zyn_gmp___gmpz_root(BigInteger* r, const BigInteger* a, std::uint32_t n)
{
    return root(r, *a, n);
}
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_sqrt(BigInteger* r, const BigInteger* a) { return root(r, *a, 2); }
ZYN_EXPORT void zyn_gmp___gmpz_sqrtrem(BigInteger* s, BigInteger* remainder, const BigInteger* a)
{
    Integer x;
    root(&x, *a, 2);
    give(remainder, *a - x * x);
    give(s, std::move(x));
}
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_perfect_square_p(const BigInteger* a) { return is_square(*a); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_perfect_power_p(const BigInteger* a) { return is_power(*a); }

ZYN_EXPORT std::uint32_t zyn_gmp___gmpz_remove(BigInteger* r, const BigInteger* a, const BigInteger* f)
{
    Integer rest(*a);
    // 0 and ±1 could be taken out for ever.
    const bool ends = rest != 0 && Number(*f).magnitude() != 1;
    const std::uint32_t times = ends ? take_out(rest, *f) : 0;
    give(r, std::move(rest));
    return times;
}
