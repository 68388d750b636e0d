// The limb vectors' sums, scans and comparisons, as callers know them.
#include "base/export.h"
#include "bigint/limbs.h"

using namespace zyn::bigint;
using zyn::Index;

ZYN_EXPORT Limb zyn_gmp___gmpn_add_n(Limb* r, const Limb* u, const Limb* v, std::int32_t n) { return add(r, u, v, n); }
ZYN_EXPORT Limb zyn_gmp___gmpn_sub_n(Limb* r, const Limb* u, const Limb* v, std::int32_t n)
{
    return subtract(r, u, v, n);
}
ZYN_EXPORT Limb zyn_gmp___gmpn_add_1(Limb* r, const Limb* u, std::int32_t n, Limb v) { return add(r, u, n, v); }
ZYN_EXPORT Limb zyn_gmp___gmpn_sub_1(Limb* r, const Limb* u, std::int32_t n, Limb v) { return subtract(r, u, n, v); }
// r[n] is not touched: the carry that belongs there is given back for the caller to add. With n =
// 0 that is 0.
ZYN_EXPORT Limb zyn_gmp___gmpn_addmul_1(Limb* r, const Limb* u, std::int32_t n, Limb v)
{
    Limb carry = 0;
    for (Index i = 0; i < n; ++i) {
        // This can't overflow: at most it is (2^64 - 1)^2 + 2 (2^64 - 1) = 2^128 - 1. u[i] is read
        // before r[i] is written, so r may be u.
        const Wide sum = static_cast<Wide>(u[i]) * v + r[i] + carry;
        r[i] = static_cast<Limb>(sum);
        carry = static_cast<Limb>(sum >> 64);
    }
    return carry;
}
ZYN_EXPORT Limb zyn_gmp___gmpn_submul_1(Limb* r, const Limb* u, std::int32_t n, Limb v)
{
    return subtract_product(r, u, n, v);
}
ZYN_EXPORT std::int32_t zyn_gmp___gmpn_cmp(const Limb* u, const Limb* v, std::int32_t n) { return compare(u, v, n); }

// No length bounds the loop, so the caller must have a limb that absorbs the carry. Limbs {2^64 -
// 1, 5} plus 3 become {2, 6}: past the first limb only a carry of 1 goes on.
ZYN_EXPORT Limb zyn_gmp_mpn_incr_u(Limb* p, Limb increment)
{
    while (__builtin_add_overflow(*p, increment, p)) ++p, increment = 1;
    return 1;
}

ZYN_EXPORT Limb zyn_gmp_mpl_umul_ppmm(Limb* high, Limb a, Limb b)
{
    const Wide product = static_cast<Wide>(a) * b;
    *high = static_cast<Limb>(product >> 64);
    return static_cast<Limb>(product);
}
// Sums modulo 2^128: a carry out of the high limb is lost. The low limbs 2^64 - 1 and 1 give 0 and
// add 1 to the high sum.
ZYN_EXPORT void zyn_gmp_mpl_add_ssaaaa(Limb* sum_high, Limb* sum_low, Limb a_high, Limb a_low, Limb b_high, Limb b_low)
{
    *sum_high = a_high + b_high + __builtin_add_overflow(a_low, b_low, sum_low);
}

ZYN_EXPORT std::uint32_t zyn_gmp_zyn_gmp_scan0(const Limb* u, std::int32_t n, std::uint32_t start)
{
    return static_cast<std::uint32_t>(find_bit(u, n, start, false));
}
ZYN_EXPORT std::uint32_t zyn_gmp_zyn_gmp_scan1(const Limb* u, std::int32_t n, std::uint32_t start)
{
    return static_cast<std::uint32_t>(find_bit(u, n, start, true));
}
