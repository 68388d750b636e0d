// The digits of a product, before any carry, are the convolution of the operands' digits: transform both, multiply, and
// transform back. Digits of 16 bits from -2^15 to 2^15 keep the errors far below one half. How far the results lie from
// whole numbers is checked all the same.
#include "bigint/transform.h"

#include <atomic>
#include <cstring>

#include "base/lanes.h"
#include "dft/engine/plan.h"
#include "serv/work_buffer.h"

namespace zyn::bigint {

namespace {

using dft::Direction;
using dft::Plan;

constexpr Index digits_of_limb = 4;
constexpr Index block = 64;  // limbs that are cut and joined at once

constexpr Index transform_from = 190;  // limbs of the shorter operand: below, halves are faster
constexpr Index transform_to = 65536;  // limbs of both: their errors reach 0.07

/// 9, 10, 12, 15 or 16 times a power of two: lengths for which transforms are fast
Index transform_length(Index digits)
{
    const Index sixteenth = static_cast<Index>(std::bit_ceil(static_cast<std::uint64_t>(digits))) / 16;
    for (const int times : {9, 10, 12, 15})
        if (digits <= times * sixteenth) return times * sixteenth;
    return 16 * sixteenth;
}

/// Making a plan takes as long as two transforms. There are few lengths, so each plan is made once and kept: 25 MB for
/// all of them.
const Plan<double>* plan_for(Index length)
{
    // Every length is a number of four bits times a power of two.
    static std::atomic<const Plan<double>*> plans[20][8];
    const int bits = std::bit_width(static_cast<std::uint64_t>(length));
    std::atomic<const Plan<double>*>& kept = plans[bits][length >> (bits - 4) & 7];
    const Plan<double>* plan = kept;
    if (plan) return plan;

    std::unique_ptr<Plan<double>> made;
    if (Plan<double>::commit(made, dft::Data::real, length, dft::ScaleKind::backward) != dft::success) return nullptr;
    // Another thread may have been faster.
    return kept.compare_exchange_strong(plan, made.get()) ? made.release() : plan;
}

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

/// r := the number with these digits, rounded. False if one of them is far from a whole number.
bool join(Limb* r, Index n, const double* digits)
{
    using Whole = Lanes<std::int64_t>;
    const Lanes<double> to_whole = fill(0x1.8p52);  // whoever adds it has the rounded number in the lowest bits
    __m128d near = _mm_cmpeq_pd(__m128d{}, __m128d{});
    std::int64_t carry = 0;
    for (Index i = 0; i < n; i += block) {
        const Index limbs = std::min(block, n - i);
        std::int64_t whole[block * digits_of_limb];
        for (Index k = 0; k < limbs * digits_of_limb; k += 2) {
            const Lanes<double> digit = load(digits + i * digits_of_limb + k), rounded = digit + to_whole;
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

/// a := a b, complex
void multiply_parts(double* a, const double* b, Index parts)
{
    for (Index i = 0; i < parts; i += 2) {
        const Lanes<double> x = load(a + i), y = load(b + i);
        store(a + i, complex_product(y, x));
    }
}

}  // namespace

bool multiply_by_transform(Limb* r, const Limb* u, Index un, const Limb* v, Index vn)
{
    const Index n = un + vn;
    if (std::min(un, vn) < transform_from || n > transform_to) return false;

    const Index length = transform_length(n * digits_of_limb), room = length + 2;
    const Plan<double>* const plan = plan_for(length);
    if (!plan) return false;
    const bool is_square = u == v && un == vn;
    const WorkBuffer digits((is_square ? 1 : 2) * room * sizeof(double)), work(plan->work_bytes());
    if (!digits) return false;
    const auto transform = [&](Direction direction, double* x) {
        return plan->real(direction, dft::PackedOrder::ccs, x, x, work.get()) == dft::success;
    };

    double* x = static_cast<double*>(digits.get());
    double* y = is_square ? x : x + room;
    cut(x, length, u, un);
    if (!transform(Direction::forward, x)) return false;
    if (!is_square) {
        cut(y, length, v, vn);
        if (!transform(Direction::forward, y)) return false;
    }
    multiply_parts(x, y, room);
    return transform(Direction::backward, x) && join(r, n, x);
}

}  // namespace zyn::bigint
