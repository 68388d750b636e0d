// Modular products and powers without a division: t / R = (t + q m) / R, with q = -t/m modulo R.
#include "bigint/montgomery.h"

#include "bigint/multiply.h"
#include "bigint/quotient.h"
#include "bigint/rows.h"

namespace zyn::bigint {

namespace {

constexpr int window = 4;  // bits of the exponent for each product
constexpr int rows_at_once = 8;
// From this length on two long products are faster than clearing limb after limb.
constexpr Index whole_from = 240;

Index inverse_limbs(Index n) { return n < whole_from ? std::min<Index>(n, rows_at_once) : n; }

void copy_to(Limb* r, Index n, const Number& a)
{
    std::copy_n(a.limbs, a.size, r);
    std::fill(r + a.size, r + n, 0);
}

/// r := entry `index` of the table, without a trace of the index in the addresses that are read.
void select(Limb* r, const Limb* table, Index n, Limb index)
{
    constexpr int entries = 1 << window;
    Limb masks[entries];
    for (int entry = 0; entry < entries; ++entry) masks[entry] = -Limb(static_cast<Limb>(entry) == index);
    for (Index i = 0; i < n; ++i) {
        Limb limb = 0;
#pragma GCC unroll 16
        for (int entry = 0; entry < entries; ++entry) limb |= table[entry * n + i] & masks[entry];
        r[i] = limb;
    }
}

}  // namespace

Integer inverse_modulo_power(const Number& a, Index bits)
{
    // Each step x := x (2 - a x) doubles the number of right bits, from five on.
    Limb x = 3 * a.low() ^ 2;
    for (int right = 5; right < 64; right *= 2) x *= 2 - a.low() * x;
    Integer inverse(x);
    for (Index right = 64; right < bits;) {
        right = std::min(2 * right, bits);
        inverse = modulo_power(inverse * (2 - modulo_power(a, right) * inverse), right);
    }
    return modulo_power(inverse, bits);
}

Montgomery::Montgomery(const Number& modulus)
    : m(modulus), n(m.size), minus_inverse(inverse_limbs(n)), product(2 * n), multiple(n < whole_from ? 0 : 4 * n)
{
    const Index limbs = inverse_limbs(n);
    copy_to(minus_inverse, limbs, modulo_power(-Number(inverse_modulo_power(m, 64 * limbs)), 64 * limbs));
}

/// The lowest limbs of t become 0, and make room for the carries of this step.
template <int rows>
void Montgomery::clear_lowest(Limb* t) const
{
    Limb factor[rows];
    Column column;
#pragma GCC unroll 8
    for (int k = 0; k < rows; ++k) {
#pragma GCC unroll 8
        for (int i = 0; i <= k; ++i) column.add_product(t[i], minus_inverse[k - i]);
        factor[k] = column.next();
    }
    multiply_rows<rows>(t, m.limbs, n, factor, t);
}

void Montgomery::reduce(Limb* r, Limb* t)
{
    Limb carry;
    if (n < whole_from) {
        Index i = 0;
        for (; i + rows_at_once <= n; i += rows_at_once) clear_lowest<rows_at_once>(t + i);
        for (; i + 4 <= n; i += 4) clear_lowest<4>(t + i);
        for (; i < n; ++i) clear_lowest<1>(t + i);
        carry = add(r, t + n, t, n);
    } else {
        Limb* factor = multiple;
        Limb* all = factor + 2 * n;
        multiply_limbs(factor, t, n, minus_inverse, n);
        multiply_limbs(all, factor, n, m.limbs, n);
        const Limb low_carry = add(t, t, all, n);
        carry = add(r, t + n, all + n, n, static_cast<unsigned char>(low_carry));
    }
    // Less m once, if that leaves nothing negative
    const Limb borrow = subtract(t, r, m.limbs, n);
    const Limb keep = -Limb(carry < borrow);
    for (Index i = 0; i < n; ++i) r[i] = (r[i] & keep) | (t[i] & ~keep);
}

void Montgomery::multiply(Limb* r, const Limb* a, const Limb* b)
{
    multiply_limbs(product, a, n, b, n);
    reduce(r, product);
}

void Montgomery::square(Limb* r, const Limb* a)
{
    square_limbs(product, a, n);
    reduce(r, product);
}

Integer Montgomery::power(const Number& base, const Number& exponent)
{
    const WorkLimbs table(n << window), factor(n);
    copy_to(table, n, modulo(Integer(1) << 64 * n, m));
    copy_to(table + n, n, modulo(base << 64 * n, m));
    for (int i = 2; i < 1 << window; ++i) multiply(table + i * n, table + (i - 1) * n, table + n);

    Integer power(Room{n});
    Limb* r = power.limbs;
    const auto digit = [&](Index at) { return exponent.limbs[at / 64] >> at % 64 & ((1 << window) - 1); };
    Index at = (exponent.bits() - 1) / window * window;
    select(r, table, n, digit(at));
    while (at > 0) {
        at -= window;
        for (int i = 0; i < window; ++i) square(r, r);
        select(factor, table, n, digit(at));
        multiply(r, r, factor);
    }

    copy_to(product, 2 * n, Number(r, n, false));
    reduce(r, product);
    power.size = static_cast<std::int32_t>(trimmed(r, n));
    return power;
}

}  // namespace zyn::bigint
