// Numbers as digits of a few bits with a sign, the least significant one first.
#pragma once

#include <cstring>
#include <type_traits>

#include "bigint/limbs.h"

namespace zyn::bigint {

/// run(bits), where 16 bits are a constant: 7 % of a product
template <class Run>
auto with_bits(int bits, Run run)
{
    return bits == 16 ? run(std::integral_constant<int, 16>()) : run(bits);
}

/// The digits of a number: so many bits with a sign, and one more where the bit below them is set. The last one has no
/// sign.
class DigitReader {
public:
    /// room: n + 2 limbs
    DigitReader(const Limb* u, Index n, int bits, Limb* room) : limbs(room), last((64 * n - 1) / bits)
    {
        std::copy_n(u, n, room + 1);
        room[0] = room[n + 1] = 0;
        last_digit = static_cast<double>(((from_below(last, bits) >> below(last, bits) % 8) + 1) >> 1);
    }
    double get(Index k, int bits) const
    {
        if (k >= last) return k > last ? 0 : last_digit;
        const int spare = 63 - bits;
        return static_cast<double>(((from_below(k, bits) << (spare - below(k, bits) % 8) >> spare) + 1) >> 1);
    }

private:
    /// The place of the bit below a digit
    static std::uint64_t below(Index k, int bits) { return 63 + k * bits; }
    std::int64_t from_below(Index k, int bits) const
    {
        std::int64_t window;
        std::memcpy(&window, reinterpret_cast<const char*>(limbs) + below(k, bits) / 8, sizeof window);
        return window;
    }

    const Limb* limbs;
    Index last;
    double last_digit;
};

/// Makes limbs of digits, which come in pairs of so many bits.
struct DigitWriter {
    Limb *r, *end;
    std::int64_t carry = 0;
    Limb limb = 0;
    int filled = 0;

    void put(std::int64_t pair, int bits)
    {
        carry += pair;
        const Limb low = carry & ((Limb(1) << bits) - 1);
        carry >>= bits;
        limb |= low << filled;
        filled += bits;
        if (filled < 64) return;
        filled -= 64;
        if (r < end) *r++ = limb;
        limb = low >> (bits - filled);
    }
};

}  // namespace zyn::bigint
