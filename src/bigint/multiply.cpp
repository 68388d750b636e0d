// Products: limb by limb, about n² steps; by halves, n^1.6; by a transform, n log n.
#include "bigint/multiply.h"

#include "base/export.h"
#include "bigint/rows.h"
#include "bigint/transform.h"

namespace zyn::bigint {

namespace {

// From these lengths on three products of halves are faster than all products of limbs.
constexpr Index halve_products_from = 48, halve_squares_from = 96;

/// r := u², column by column: twice the products of different limbs, and the square in the middle.
template <int n>
void square_columns(Limb* r, const Limb* u)
{
    Column column;
#pragma GCC unroll 16
    for (int k = 0; k < 2 * n - 1; ++k) {
        const Column carries = std::exchange(column, Column());
#pragma GCC unroll 8
        for (int i = k < n ? 0 : k - n + 1; i < k - i; ++i) column.add_product(u[i], u[k - i]);
        column.add(column);
        if (k % 2 == 0) column.add_product(u[k / 2], u[k / 2]);
        column.add(carries);
        r[k] = column.next();
    }
    r[2 * n - 1] = column.next();
}

constexpr Index block = 8;

/// multiply_rows for 1 to 8 rows
template <bool adds>
constexpr void (*multiply_block[])(Limb*, const Limb*, Index, const Limb*, Limb*) = {
    multiply_rows<1, adds>, multiply_rows<2, adds>, multiply_rows<3, adds>, multiply_rows<4, adds>,
    multiply_rows<5, adds>, multiply_rows<6, adds>, multiply_rows<7, adds>, multiply_rows<8, adds>};

/// r := u²: each block of limbs by itself and by twice the limbs above it
void square_plainly(Limb* r, const Limb* u, Index n)
{
    static constexpr void (*square_block[])(Limb*, const Limb*) = {
        square_columns<1>, square_columns<2>, square_columns<3>, square_columns<4>,
        square_columns<5>, square_columns<6>, square_columns<7>, square_columns<8>};
    if (n <= block) return square_block[n - 1](r, u);

    Limb factor[halve_squares_from];
    factor[n] = shift_left(factor, u, n, 1);
    Index i = 0;
    for (; i + block < n; i += block) {
        std::copy_n(u + i, block, factor + i);
        factor[i + block] &= ~Limb(1);  // the bit that came from the block itself
        const auto multiply = i > 0 ? multiply_rows<block> : multiply_rows<block, false>;
        multiply(r + 2 * i, factor + i, n + 1 - i, u + i, r + n + 1 + i);
    }
    // The last block overwrites a limb that may hold a carry.
    const Limb carry = r[n + i];
    multiply_block<true>[n - i - 1](r + 2 * i, u + i, n - i, u + i, r + n + i);
    add(r + n + i, r + n + i, n - i, carry);
}

/// r := u - v or u + v, as the mask is all ones or 0. Gives back what stands above r: -1, 0 or 1.
Limb combine(Limb subtracts, Limb* r, const Limb* u, const Limb* v, Index n)
{
    unsigned char carry = subtracts & 1;
#pragma GCC unroll 4
    for (Index i = 0; i < n; ++i) {
        unsigned long long sum;
        carry = _addcarry_u64(carry, u[i], v[i] ^ subtracts, &sum);
        r[i] = sum;
    }
    return carry + subtracts;
}

constexpr Index work_for_halves(Index n) { return 2 * n + 128; }

/// With u = a + bB and v = c + dB:  uv = ac + (ac + bd - (a - b)(c - d))B + bd B².
template <bool squares>
void multiply_halves(Limb* r, const Limb* u, const Limb* v, Index n, Limb* work)
{
    if (n < (squares ? halve_squares_from : halve_products_from))
        return squares ? square_plainly(r, u, n) : multiply_plainly(r, u, n, v, n);
    if (multiply_by_transform(r, u, n, squares ? u : v, n)) return;

    const Index high = n / 2, low = n - high;
    const auto difference = [=](Limb* to, const Limb* from) {
        const Limb negative = -subtract(to, from, low, from + low, high);
        negate_if(negative, to, to, low);
        return negative;
    };
    Limb* middle = work;
    work += 2 * low;
    const Limb sign_of_u = difference(r, u);
    const Limb product_is_negative = squares ? 0 : sign_of_u ^ difference(r + low, v);
    multiply_halves<squares>(middle, r, r + low, low, work);
    multiply_halves<squares>(r, u, v, low, work);
    multiply_halves<squares>(r + 2 * low, u + low, v + low, high, work);

    Limb top = combine(~product_is_negative, middle, r, middle, 2 * low);
    top += add(middle, middle, 2 * low, r + 2 * low, 2 * high);
    top += add(r + low, r + low, middle, 2 * low);
    add(r + 3 * low, r + 3 * low, 2 * n - 3 * low, top);
}

}  // namespace

void multiply_plainly(Limb* r, const Limb* u, Index un, const Limb* v, Index vn)
{
    if (un < vn) std::swap(u, v), std::swap(un, vn);
    if (vn < 1) std::fill_n(r, un, 0);
    for (Index at = 0; at < vn; at += block) {
        const auto& multiply = at > 0 ? multiply_block<true> : multiply_block<false>;
        multiply[std::min(block, vn - at) - 1](r + at, u, un, v + at, r + at + un);
    }
}

void square_limbs(Limb* r, const Limb* u, Index n)
{
    if (n < 1) return;
    if (n < halve_squares_from) return square_plainly(r, u, n);
    if (multiply_by_transform(r, u, n, u, n)) return;
    const WorkLimbs work(work_for_halves(n), std::nothrow);
    if (!work) return multiply_plainly(r, u, n, u, n);
    multiply_halves<true>(r, u, u, n, work);
}

void multiply_limbs(Limb* r, const Limb* u, Index un, const Limb* v, Index vn)
{
    if (un < vn) std::swap(u, v), std::swap(un, vn);
    if (u == v && un == vn) return square_limbs(r, u, un);
    if (vn < halve_products_from) return multiply_plainly(r, u, un, v, vn);
    if (multiply_by_transform(r, u, un, v, vn)) return;

    const WorkLimbs work(work_for_halves(vn), std::nothrow);
    if (!work) return multiply_plainly(r, u, un, v, vn);
    multiply_halves<false>(r, u, v, vn, work);
    if (un == vn) return;

    // The longer operand in pieces as long as the shorter one
    const WorkLimbs product(2 * vn, std::nothrow);
    if (!product) return multiply_plainly(r, u, un, v, vn);
    for (Index at = vn; at < un; at += vn) {
        const Index piece = std::min(vn, un - at);
        if (piece == vn)
            multiply_halves<false>(product, u + at, v, vn, work);
        else
            multiply_limbs(product, v, vn, u + at, piece);
        const Limb carry = add(r + at, r + at, product, vn);
        add(r + at + vn, product + vn, piece, carry);
    }
}

}  // namespace zyn::bigint

using namespace zyn::bigint;

ZYN_EXPORT void zyn_gmp___gmpn_mul_n(Limb* r, const Limb* u, const Limb* v, std::int32_t n)
{
    multiply_limbs(r, u, n, v, n);
}
ZYN_EXPORT void zyn_gmp___gmpn_mul(Limb* r, const Limb* u, std::int32_t un, const Limb* v, std::int32_t vn)
{
    multiply_limbs(r, u, un, v, vn);
}
ZYN_EXPORT Limb zyn_gmp_mpn_mul_basecase(Limb* r, const Limb* u, std::int32_t un, const Limb* v, std::int32_t vn)
{
    multiply_plainly(r, u, un, v, vn);
    return std::min(un, vn) < 1 ? 0 : r[un + vn - 1];
}
