// Euclid's algorithm for long numbers.
//
// The quotients of a and b are mostly small and follow from the leading bits alone. Some thirty bits' worth of steps
// become one matrix, which is then applied to the long numbers at once (D. H. Lehmer).
#pragma once

#include "bigint/quotient.h"

namespace zyn::bigint {

/// (a, b) becomes (aa a + ab b, ba a + bb b). The signs in a row differ, and turn round at every step.
struct Steps {
    std::int64_t aa = 1, ab = 0, ba = 0, bb = 1;
    bool odd = false;

    /// The same for numbers that are kept without their signs
    Steps magnitudes() const { return {std::abs(aa), std::abs(ab), std::abs(ba), std::abs(bb), odd}; }
};

inline constexpr int leading_bits = 60;  // leaves room for the sum of two products in 128 bits

/// As many steps as are certain from the leading bits x of a and y of b; all of them when nothing follows these bits.
template <class V>
Steps steps_from(std::int64_t x, std::int64_t y, bool exact, V& visitor)
{
    Steps s;
    while (y != 0) {
        std::int64_t quotient = x / y;
        if (!exact) {
            // Whatever follows, a / b lies between these two.
            if (y + s.ba == 0 || y + s.bb == 0) break;
            quotient = (x + s.aa) / (y + s.ba);
            if (quotient != (x + s.ab) / (y + s.bb)) break;
        }
        x = std::exchange(y, x - quotient * y);
        s.aa = std::exchange(s.ba, s.aa - quotient * s.ba);
        s.ab = std::exchange(s.bb, s.ab - quotient * s.bb);
        s.odd = !s.odd;
        visitor.step(quotient);
    }
    return s;
}

inline void apply(const Steps& s, Integer& a, Integer& b)
{
    using Signed = __int128;
    const Index n = std::max(a.size, b.size) + 1;
    Result new_a(a, n), new_b(b, n);
    const Number old_a(a), old_b(b);
    Signed carry_a = 0, carry_b = 0;
    for (Index i = 0; i < n; ++i) {
        const Signed x = i < old_a.size ? old_a.limbs[i] : 0, y = i < old_b.size ? old_b.limbs[i] : 0;
        carry_a += s.aa * x + s.ab * y;
        carry_b += s.ba * x + s.bb * y;
        new_a[i] = static_cast<Limb>(carry_a);
        new_b[i] = static_cast<Limb>(carry_b);
        carry_a >>= 64;
        carry_b >>= 64;
    }
    new_a.finish(n, false);
    new_b.finish(n, false);
}

/// What happens on the way; a visitor hides what it wants to know.
struct Visitor {
    void step(Limb) {}              // the low limb of every quotient in turn
    void apply(const Steps&) {}     // many steps are done,
    void divide(const Integer&) {}  // or one, with this quotient
};

/// gcd(a, b), a >= b >= 0
template <class V>
Integer euclid(Integer a, Integer b, V& visitor)
{
    while (b != 0) {
        const Index skipped = std::max<Index>(Number(a).bits() - leading_bits, 0);
        const Steps steps = steps_from(Number(a >> skipped).low(), Number(b >> skipped).low(), skipped == 0, visitor);
        if (steps.ab != 0) {
            apply(steps, a, b);
            visitor.apply(steps);
        } else {
            Integer quotient, rest;
            divide(&quotient, &rest, a, b);
            a = std::exchange(b, std::move(rest));
            visitor.step(Number(quotient).low());
            visitor.divide(quotient);
        }
    }
    return a;
}

}  // namespace zyn::bigint
