// Sums, products and comparisons, as callers know them.
#include <limits>

#include "base/export.h"
#include "bigint/number.h"

using namespace zyn::bigint;

// Turns C calls on pointers into sums, products, shifts and comparisons of signed numbers.
// Differences and subtracted products become sums with one operand negated, so that a single add
// serves them all. The accumulating routines hand their product to add as an argument, together
// with the old value of r. Pointers are dereferenced without a test and have to be valid.
ZYN_EXPORT void zyn_gmp___gmpz_add(BigInteger* r, const BigInteger* a, const BigInteger* b) { add(*r, *a, *b); }
ZYN_EXPORT void zyn_gmp___gmpz_sub(BigInteger* r, const BigInteger* a, const BigInteger* b)
{
    add(*r, *a, -Number(*b));
}
ZYN_EXPORT void zyn_gmp___gmpz_mul(BigInteger* r, const BigInteger* a, const BigInteger* b) { multiply(*r, *a, *b); }
ZYN_EXPORT void zyn_gmp___gmpz_addmul(BigInteger* r, const BigInteger* a, const BigInteger* b)
{
    add(*r, *r, Number(*a) * *b);
}
ZYN_EXPORT void zyn_gmp___gmpz_submul(BigInteger* r, const BigInteger* a, const BigInteger* b)
{
    // The minus binds tighter than the *, so a is negated and then multiplied: r = 10, a = 3, b =
    // 4 adds -12 and leaves -2.
    add(*r, *r, -Number(*a) * *b);
}

ZYN_EXPORT void zyn_gmp___gmpz_add_ui(BigInteger* r, const BigInteger* a, std::uint32_t word) { add(*r, *a, word); }
ZYN_EXPORT void zyn_gmp___gmpz_sub_ui(BigInteger* r, const BigInteger* a, std::uint32_t word)
{
    // The word becomes a Number before the minus. Negated as a std::uint32_t, 1 would wrap round
    // to 4294967295.
    add(*r, *a, -Number(word));
}
ZYN_EXPORT void zyn_gmp___gmpz_ui_sub(BigInteger* r, std::uint32_t word, const BigInteger* a)
{
    add(*r, word, -Number(*a));
}
ZYN_EXPORT void zyn_gmp___gmpz_mul_ui(BigInteger* r, const BigInteger* a, std::uint32_t word)
{
    multiply(*r, *a, word);
}
ZYN_EXPORT void zyn_gmp___gmpz_mul_si(BigInteger* r, const BigInteger* a, std::int32_t word) { multiply(*r, *a, word); }
ZYN_EXPORT void zyn_gmp___gmpz_addmul_ui(BigInteger* r, const BigInteger* a, std::uint32_t word)
{
    add(*r, *r, *a * Number(word));
}
ZYN_EXPORT void zyn_gmp___gmpz_submul_ui(BigInteger* r, const BigInteger* a, std::uint32_t word)
{
    add(*r, *r, *a * -Number(word));
}
ZYN_EXPORT void zyn_gmp___gmpz_mul_2exp(BigInteger* r, const BigInteger* a, std::uint32_t bits)
{
    shift_left(*r, *a, bits);
    clear_unused(*r);
}

ZYN_EXPORT std::int32_t zyn_gmp___gmpz_cmp(const BigInteger* a, const BigInteger* b) { return compare(*a, *b); }
// The parameter's type decides how the word counts: the bits 0xFFFFFFFF are 4294967295 here and -1
// in zyn_gmp___gmpz_cmp_si.
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_cmp_ui(const BigInteger* a, std::uint32_t word) { return compare(*a, word); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_cmp_si(const BigInteger* a, std::int32_t word) { return compare(*a, word); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_cmpabs(const BigInteger* a, const BigInteger* b)
{
    return compare(Number(*a).magnitude(), Number(*b).magnitude());
}
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_cmpabs_ui(const BigInteger* a, std::uint32_t word)
{
    return compare(Number(*a).magnitude(), word);
}

namespace {

// 1 if a lies in T's range, both ends included, else 0. Unsigned types begin at 0, so negative
// numbers fail: 40000 fits std::uint16_t but not std::int16_t, -1 the other way round.
template <class T>
std::int32_t fits(const BigInteger* a)
{
    return compare(*a, std::numeric_limits<T>::min()) >= 0 && compare(*a, std::numeric_limits<T>::max()) <= 0;
}

}  // namespace

ZYN_EXPORT std::int32_t zyn_gmp___gmpz_fits_sint_p(const BigInteger* a) { return fits<std::int32_t>(a); }
// A long counts as 32 bits here, whatever the platform's own has: 2147483648 gives 0.
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_fits_slong_p(const BigInteger* a) { return fits<std::int32_t>(a); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_fits_sshort_p(const BigInteger* a) { return fits<std::int16_t>(a); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_fits_uint_p(const BigInteger* a) { return fits<std::uint32_t>(a); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_fits_ulong_p(const BigInteger* a) { return fits<std::uint32_t>(a); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_fits_ushort_p(const BigInteger* a) { return fits<std::uint16_t>(a); }
