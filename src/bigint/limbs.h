// Vectors of limbs, digits of 64 bits, the least significant one first: a result r, operands u and v, n limbs each, or
// un and vn. A result may be an operand. Sums, differences and products run over all n limbs, so that their time does
// not depend on the values.
//
// Long products and quotients: multiply.h, divide.h. Numbers with a sign: number.h.
#pragma once

#include <immintrin.h>

#include <algorithm>
#include <bit>

#include "bigint/memory.h"

namespace zyn::bigint {

/// r := u + v, gives back the carry. The intrinsics keep it in the flag within four limbs: 1.9 cycles a limb, against
/// 2.3 with 128-bit sums.
inline Limb add(Limb* r, const Limb* u, const Limb* v, Index n, unsigned char carry = 0)
{
#pragma GCC unroll 4
    for (Index i = 0; i < n; ++i) {
        unsigned long long sum;
        carry = _addcarry_u64(carry, u[i], v[i], &sum);
        r[i] = sum;
    }
    return carry;
}

inline Limb subtract(Limb* r, const Limb* u, const Limb* v, Index n)
{
    unsigned char borrow = 0;
#pragma GCC unroll 4
    for (Index i = 0; i < n; ++i) {
        unsigned long long difference;
        borrow = _subborrow_u64(borrow, u[i], v[i], &difference);
        r[i] = difference;
    }
    return borrow;
}

/// r := u + word
inline Limb add(Limb* r, const Limb* u, Index n, Limb word)
{
    for (Index i = 0; i < n; ++i) word = __builtin_add_overflow(u[i], word, &r[i]);
    return word;
}

inline Limb subtract(Limb* r, const Limb* u, Index n, Limb word)
{
    for (Index i = 0; i < n; ++i) word = __builtin_sub_overflow(u[i], word, &r[i]);
    return word;
}

/// The shorter v is added to the low end of u.
inline Limb add(Limb* r, const Limb* u, Index un, const Limb* v, Index vn)
{
    return add(r + vn, u + vn, un - vn, add(r, u, v, vn));
}

inline Limb subtract(Limb* r, const Limb* u, Index un, const Limb* v, Index vn)
{
    return subtract(r + vn, u + vn, un - vn, subtract(r, u, v, vn));
}

/// r := -u where the mask is all ones, u where it is 0.
inline void negate_if(Limb mask, Limb* r, const Limb* u, Index n)
{
    Limb carry = mask & 1;
    for (Index i = 0; i < n; ++i) carry = __builtin_add_overflow(u[i] ^ mask, carry, &r[i]);
}

/// r := r - u v, gives back the limb that is still to be taken away.
inline Limb subtract_product(Limb* r, const Limb* u, Index n, Limb v)
{
    Limb carry = 0;
#pragma GCC unroll 4
    for (Index i = 0; i < n; ++i) {
        const Wide product = static_cast<Wide>(u[i]) * v + carry;
        carry = static_cast<Limb>(product >> 64);
        carry += __builtin_sub_overflow(r[i], static_cast<Limb>(product), &r[i]);
    }
    return carry;
}

/// The sign of u - v
inline int compare(const Limb* u, const Limb* v, Index n)
{
    while (n > 0 && u[n - 1] == v[n - 1]) --n;
    return n < 1 ? 0 : u[n - 1] < v[n - 1] ? -1 : 1;
}

/// The length without zero limbs at the top
inline Index trimmed(const Limb* u, Index n)
{
    while (n > 0 && u[n - 1] == 0) --n;
    return n;
}

/// 64 bits of two limbs that follow each other, `shift` bits below the top of the higher one
inline Limb bits_between(Limb high, Limb low, int shift) { return shift ? high << shift | low >> (64 - shift) : high; }

/// r := u 2^shift, 0 <= shift < 64, gives back the bits that left. r may lie above u.
inline Limb shift_left(Limb* r, const Limb* u, Index n, int shift)
{
    if (n == 0) return 0;
    const Limb out = bits_between(0, u[n - 1], shift);
    for (Index i = n - 1; i > 0; --i) r[i] = bits_between(u[i], u[i - 1], shift);
    r[0] = u[0] << shift;
    return out;
}

/// r := u / 2^shift, 0 <= shift < 64. r may lie below u.
inline void shift_right(Limb* r, const Limb* u, Index n, int shift)
{
    for (Index i = 0; i + 1 < n; ++i) r[i] = shift ? u[i] >> shift | u[i + 1] << (64 - shift) : u[i];
    if (n > 0) r[n - 1] = u[n - 1] >> shift;
}

/// The first bit with this value at or above start. Above the limbs all bits are 0; -1 where no 1 is left.
inline Index find_bit(const Limb* u, Index n, Index start, bool value)
{
    const Limb flip = value ? 0 : ~Limb(0);
    Limb kept = ~Limb(0) << start % 64;
    for (Index i = start / 64; i < n; ++i, kept = ~Limb(0))
        if (const Limb found = (u[i] ^ flip) & kept) return 64 * i + std::countr_zero(found);
    return value ? -1 : std::max(start, 64 * n);
}

inline Index bit_length(const Limb* u, Index n) { return n == 0 ? 0 : 64 * n - std::countl_zero(u[n - 1]); }

}  // namespace zyn::bigint
