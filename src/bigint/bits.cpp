// Bit operations on numbers as if they stood in two's complement without end.
//
// -x is ~x + 1: the lowest 1 and the zeros below it stay, all bits above turn round.
#include "base/export.h"
#include "bigint/number.h"

using namespace zyn::bigint;
using zyn::Index;

namespace {

// Numbers are stored as a magnitude and a sign, and the routines work out the two's complement
// bits from these. The binary operations translate limb by limb on the way in and out, while tests
// and scans read the magnitude and turn round what lies above its lowest 1. Changing a bit is a
// sum or difference on the magnitude. Counts that would be infinite come back as this constant.
constexpr std::uint32_t without_end = 0xFFFFFFFF;

/// Takes the limbs of a number from the lowest one on and gives those of its negative, if asked to.
class Negation {
public:
    // A negative number gets a mask of all ones and a first carry of 1, which makes ~x + 1;
    // otherwise both are 0 and limbs pass unchanged. The carry lives on between calls, so each
    // number needs its own object.
    explicit Negation(bool negative) : mask(-Limb(negative)), carry(negative) {}
    Limb operator()(Limb limb)
    {
        limb ^= mask;
        carry = __builtin_add_overflow(limb, carry, &limb);
        return limb;
    }

private:
    Limb mask, carry;
};

template <class Operation>
void combine(BigInteger* r, const Number& a, const Number& b, Operation operation)
{
    // One limb more than the longer operand, as the magnitude can grow: -(2^64 - 1) & -2 is -2^64,
    // which takes two limbs.
    const Index n = std::max(a.size, b.size) + 1;
    // The operation on the sign bits gives the sign of the result, since they repeat without end
    // above the top limb.
    const bool negative = operation(Limb(a.negative), Limb(b.negative));
    Negation from_a(a.negative), from_b(b.negative), to_result(negative);
    Result result(*r, n);
    for (Index i = 0; i < n; ++i) {
        const Limb limb_of_a = from_a(i < a.size ? a.limbs[i] : 0);
        const Limb limb_of_b = from_b(i < b.size ? b.limbs[i] : 0);
        // Both operands' limbs are read before this write, so the result may lie in the memory of
        // one of them.
        result[i] = to_result(operation(limb_of_a, limb_of_b));
    }
    result.finish(n, negative);
}

Index lowest_one(const Number& a) { return find_bit(a.limbs, a.size, 0, true); }

/// Sets or clears a bit, which adds 2^bit or takes it away.
void change_bit(BigInteger* r, Index bit, bool value)
{
    if (zyn_gmp___gmpz_tstbit(r, static_cast<std::uint32_t>(bit)) == value) return;
    const Number a(*r);
    // Clearing a bit of a negative number lowers it, so its magnitude grows; setting one makes the
    // magnitude shrink.
    const bool grows = value != a.negative;
    const Index limb = bit / 64;
    // Only a negative number can carry out of the top limb: clearing bit 0 of -(2^64 - 1) gives
    // -2^64.
    const Index n = std::max(a.size, limb + 1) + a.negative;
    Result result(*r, n);
    if (result != a.limbs) std::copy_n(a.limbs, a.size, +result);
    std::fill(result + a.size, result + n, 0);

    Limb* at = result + limb;
    // A carry or borrow goes on into the next limb as 1. It ends within n limbs, because the early
    // return leaves only changes that are really due.
    Limb change = Limb(1) << bit % 64;
    while (grows ? __builtin_add_overflow(*at, change, at) : __builtin_sub_overflow(*at, change, at)) ++at, change = 1;
    // The sign can't change: setting a bit of a negative number gives at most -1, clearing one of
    // the others at least 0.
    result.finish(n, a.negative);
}

}  // namespace

ZYN_EXPORT void zyn_gmp___gmpz_and(BigInteger* r, const BigInteger* a, const BigInteger* b)
{
    combine(r, *a, *b, [](Limb x, Limb y) { return x & y; });
}
ZYN_EXPORT void zyn_gmp___gmpz_ior(BigInteger* r, const BigInteger* a, const BigInteger* b)
{
    combine(r, *a, *b, [](Limb x, Limb y) { return x | y; });
}
ZYN_EXPORT void zyn_gmp___gmpz_xor(BigInteger* r, const BigInteger* a, const BigInteger* b)
{
    combine(r, *a, *b, [](Limb x, Limb y) { return x ^ y; });
}
ZYN_EXPORT void zyn_gmp___gmpz_com(BigInteger* r, const BigInteger* a)
{
    // ~a is -a - 1: 5 becomes -6.
    add(*r, -Number(*a), -1);
    if (r->size == 0) clear_unused(*r);
}

ZYN_EXPORT void zyn_gmp___gmpz_setbit(BigInteger* r, std::uint32_t bit) { change_bit(r, bit, true); }
ZYN_EXPORT void zyn_gmp___gmpz_clrbit(BigInteger* r, std::uint32_t bit) { change_bit(r, bit, false); }

ZYN_EXPORT std::int32_t zyn_gmp___gmpz_tstbit(const BigInteger* x, std::uint32_t bit)
{
    const Number a(*x);
    const bool set = bit / 64 < a.size && a.limbs[bit / 64] >> bit % 64 & 1;
    // For -6 the magnitude is 110 and its lowest 1 is bit 1. Bit 2 turns from 1 to 0, bit 3 from 0
    // to 1.
    return set != (a.negative && bit > lowest_one(a));
}

ZYN_EXPORT std::uint32_t zyn_gmp___gmpz_scan1(const BigInteger* x, std::uint32_t start)
{
    const Number a(*x);
    const Index first = lowest_one(a);
    if (start <= first) return static_cast<std::uint32_t>(first);
    // Above the lowest 1 a negative number has a 1 where its magnitude has a 0: -6 from bit 2 on
    // gives 3.
    return static_cast<std::uint32_t>(find_bit(a.limbs, a.size, start, !a.negative));
}

ZYN_EXPORT std::uint32_t zyn_gmp___gmpz_scan0(const BigInteger* x, std::uint32_t start)
{
    const Number a(*x);
    const Index first = lowest_one(a);
    if (a.negative && start < first) return start;
    if (!a.negative) return static_cast<std::uint32_t>(find_bit(a.limbs, a.size, start, false));
    // The lowest 1 itself is no 0, so the search starts after it: -6 from bit 1 on gives 2.
    return static_cast<std::uint32_t>(find_bit(a.limbs, a.size, std::max<Index>(first + 1, start), true));
}

ZYN_EXPORT std::uint32_t zyn_gmp___gmpz_popcount(const BigInteger* x)
{
    const Number a(*x);
    if (a.negative) return without_end;
    std::uint32_t ones = 0;
    for (Index i = 0; i < a.size; ++i) ones += std::popcount(a.limbs[i]);
    return ones;
}

ZYN_EXPORT std::uint32_t zyn_gmp___gmpz_hamdist(const BigInteger* a, const BigInteger* b)
{
    // Equal signs make the difference non-negative, so its ones can be counted: 5 and 3 differ in
    // 110, two bits.
    if (Number(*a).negative != Number(*b).negative) return without_end;
    Integer difference;
    zyn_gmp___gmpz_xor(&difference, a, b);
    return zyn_gmp___gmpz_popcount(&difference);
}
