// The digits of a product, before any carry, are the convolution of the operands' digits: transform both, multiply, and
// transform back. Digits of 16 bits from -2^15 to 2^15 keep the errors far below one half. How far the results lie from
// whole numbers is checked all the same.
#include "bigint/transform.h"

#include <cstring>

#include "base/lanes.h"
#include "bigint/long_transform.h"
#include "bigint/pieces.h"
#include "bigint/plans.h"

namespace zyn::bigint {

namespace {

using dft::Direction;
using dft::Plan;
using Complex = Lanes<double>;

constexpr Index digits_of_limb = 4;
constexpr Index block = 64;  // limbs that are cut and joined at once

constexpr Index transform_from = 190;  // limbs of the shorter operand: below, halves are faster
constexpr Index transform_to = 65536;  // limbs of both: their errors reach 0.07

void cut(double* digits, Index length, const Limb* u, Index n)
{
    // Add 2^15 to each digit, carry, and take it away again: what remains are the digits with a sign.
    constexpr Limb halves = 0x8000800080008000;
    unsigned char carry = 0;
    for (Index i = 0; i < n; i += block) {
        const Index limbs = std::min(block, n - i);
        unsigned long long sums[block];
        std::int16_t pieces[block * digits_of_limb];
        for (Index k = 0; k < limbs; ++k) {
            carry = _addcarry_u64(carry, u[i + k], halves, &sums[k]);
            sums[k] ^= halves;
        }
        std::memcpy(pieces, sums, limbs * sizeof(Limb));
        for (Index k = 0; k < limbs * digits_of_limb; ++k) digits[i * digits_of_limb + k] = pieces[k];
    }
    digits[n * digits_of_limb - 1] += carry * 0x1p16;
    std::fill(digits + n * digits_of_limb, digits + length, 0);
}

/// r := the number with these digits times `scale`, rounded. False if one of them is far from a whole number.
bool join(Limb* r, Index n, const double* digits, double scale)
{
    using Whole = Lanes<std::int64_t>;
    const Lanes<double> to_whole = fill(0x1.8p52);  // whoever adds it has the rounded number in the lowest bits
    __m128d near = _mm_cmpeq_pd(__m128d{}, __m128d{});
    std::int64_t carry = 0;
    for (Index i = 0; i < n; i += block) {
        const Index limbs = std::min(block, n - i);
        std::int64_t whole[block * digits_of_limb];
        for (Index k = 0; k < limbs * digits_of_limb; k += 2) {
            const Lanes<double> digit = fill(scale) * load(digits + i * digits_of_limb + k), rounded = digit + to_whole;
            const Lanes<double> error = digit - (rounded - to_whole);
            near = _mm_and_pd(near, _mm_cmplt_pd(error * error, fill(0.25 * 0.25)));
            store(whole + k, std::bit_cast<Whole>(rounded) - std::bit_cast<Whole>(to_whole));
        }
        for (Index k = 0; k < limbs; ++k) {
            Limb limb = 0;
#pragma GCC unroll 4
            for (Index j = 0; j < digits_of_limb; ++j) {
                carry += whole[k * digits_of_limb + j];
                limb |= static_cast<Limb>(carry & 0xFFFF) << 16 * j;
                carry >>= 16;
            }
            r[i + k] = limb;
        }
    }
    return _mm_movemask_pd(near) == 3;
}

/// Products of so many limbs by one transform of each factor
class OneTransform {
public:
    explicit OneTransform(Index limbs)
        : length(fast_length(limbs * digits_of_limb)),
          plan(plan_for(dft::Data::real, length)),
          work(plan ? plan->work_bytes() : 0)
    {
    }
    explicit operator bool() const { return plan && work; }
    Index size() const { return length / 2 + 1; }

    void cut(Complex* x, const Limb* u, Index n, Limb*) const
    {
        bigint::cut(reinterpret_cast<double*>(x), length, u, n);
        transform(Direction::forward, x);
    }
    void multiply(Complex* x, const Complex* y, bool) const
    {
        for (Index k = 0; k < size(); ++k) x[k] = complex_product(y[k], x[k]);
    }
    bool join(Limb* r, Index n, Complex* x) const
    {
        transform(Direction::backward, x);
        return bigint::join(r, n, reinterpret_cast<double*>(x), 1 / static_cast<double>(length));
    }

private:
    void transform(Direction direction, Complex* x) const
    {
        auto* const numbers = reinterpret_cast<double*>(x);
        plan->real(direction, dft::PackedOrder::ccs, numbers, numbers, work.get());
    }

    Index length;
    const Plan<double>* plan;
    WorkBuffer work;
};

}  // namespace

bool multiply_by_transform(Limb* r, const Limb* u, Index un, const Limb* v, Index vn)
{
    if (vn < transform_from) return false;
    // v is too long for pieces of u that fit one transform, or u too short for two of them.
    if (un + vn > transform_to && (vn > transform_to / 2 || 3 * un < 4 * vn))
        return multiply_by_short_transforms(r, u, un, v, vn);
    const Index most = transform_to - vn, pieces = (un + most - 1) / most, piece = (un + pieces - 1) / pieces;
    const OneTransform transforms(piece + vn);
    return transforms && multiply_pieces(transforms, r, u, un, piece, v, vn);
}

}  // namespace zyn::bigint
