// Euclid's algorithm for long numbers.
//
// The quotients of a and b are mostly small and follow from the leading digits alone. Some thirty bits' worth of steps
// become one matrix, which is then applied to the long numbers at once (D. H. Lehmer). Longer numbers do the same with
// their leading halves, whose matrix comes from their own leading halves (A. Schönhage): n log² n steps.
//
// Which steps are certain: let a have n bits, and let b and a - b still be 2^k or more after some steps. The numbers in
// their matrix are then below 2^(n - k), and digits that follow a and b change neither b nor a - b by more than that.
// With k > n / 2 this is at most half of 2^k: the same steps are right for all longer numbers that begin with a and b.
#pragma once

#include "bigint/quotient.h"

namespace zyn::bigint {

/// (a, b) becomes (aa a - ab b, bb b - ba a), or the opposite of both where the number of steps is odd.
struct Steps {
    Limb aa = 1, ab = 0, ba = 0, bb = 1;
    bool odd = false;
};

inline constexpr int leading_bits = 63;             // leaves room for the sum of two products in 128 bits
inline constexpr Index halve_steps_from = 64 * 32;  // bits to take off: below, steps from words are faster

/// The steps from x and y that leave y and x - y at `least` or above
template <class V>
Steps steps_from(Limb x, Limb y, Limb least, V& visitor)
{
    Steps s;
    while (y >= least) {
        const Limb quotient = x / y, rest = x % y;
        if (rest < least || y - rest < least) break;
        x = std::exchange(y, rest);
        s.aa = std::exchange(s.ba, s.aa + quotient * s.ba);
        s.ab = std::exchange(s.bb, s.ab + quotient * s.bb);
        s.odd = !s.odd;
        visitor.step(quotient);
    }
    return s;
}

/// Does the steps, or follows them with two numbers that are kept without their signs, which differ.
template <bool follows = false>
void apply(const Steps& s, Integer& a, Integer& b)
{
    const Index n = std::max(a.size, b.size) + 1;
    Result new_a(a, n), new_b(b, n);
    const Number old_a(a), old_b(b);
    const bool opposite = s.odd && !follows;  // -u = ~(u - 1)
    const Limb flip = -Limb(opposite);
    __int128 carry_a = -__int128(opposite), carry_b = carry_a;
    for (Index i = 0; i < n; ++i) {
        const Wide x = i < old_a.size ? old_a.limbs[i] : 0, y = i < old_b.size ? old_b.limbs[i] : 0;
        carry_a += follows ? s.aa * x + s.ab * y : s.aa * x - s.ab * y;
        carry_b += follows ? s.bb * y + s.ba * x : s.bb * y - s.ba * x;
        new_a[i] = static_cast<Limb>(carry_a) ^ flip;
        new_b[i] = static_cast<Limb>(carry_b) ^ flip;
        carry_a >>= 64;
        carry_b >>= 64;
    }
    new_a.finish(n, false);
    new_b.finish(n, false);
}

/// Hears what happens on the way. Those derived from it replace what they want to know.
struct Visitor {
    void step(Limb) {}              // the low limb of every quotient in turn
    void apply(const auto&) {}      // many steps are done, as Steps or a Matrix,
    void divide(const Integer&) {}  // or one, with this quotient
};

struct Matrix;

/// How often one of the two numbers at the start counts in the present a and b. The signs differ and turn round at
/// every step: they are kept without them.
struct Cofactors : Visitor {
    Integer a, b;
    bool odd = false;

    Cofactors(Limb a, Limb b) : a(a), b(b) {}
    void apply(const Steps& s)
    {
        bigint::apply<true>(s, a, b);
        odd ^= s.odd;
    }
    void apply(const Matrix& m);
    void divide(const Integer& quotient)
    {
        a = std::exchange(b, a + quotient * b);
        odd = !odd;
    }
};

/// Many steps, by the cofactors that they lead to
struct Matrix {
    Cofactors of_a{1, 0}, of_b{0, 1};

    void apply(const auto& steps) { of_a.apply(steps), of_b.apply(steps); }
    void divide(const Integer& quotient) { of_a.divide(quotient), of_b.divide(quotient); }
};

inline void Cofactors::apply(const Matrix& m)
{
    Integer next = m.of_a.a * a + m.of_b.a * b;
    b = m.of_a.b * a + m.of_b.b * b;
    a = std::move(next);
    odd ^= m.of_a.odd;
}

/// The steps that the leading digits of a and b tell
template <class V>
Steps leading_steps(const Integer& a, const Integer& b, Index least, V& visitor)
{
    const Index low = std::max<Index>(Number(a).bits() - leading_bits, 0);
    const Index kept = low == 0 ? least : std::max<Index>(leading_bits / 2, least - low) + 1;
    const auto leading = [=](const Integer& u) {
        const Index i = low / 64;
        const Wide upper = i + 1 < u.size ? u.limbs[i + 1] : 0;
        return static_cast<Limb>((upper << 64 | (i < u.size ? u.limbs[i] : 0)) >> low % 64);
    };
    return steps_from(leading(a), leading(b), Limb(1) << kept, visitor);
}

template <class Each, class All>
void reduce(Integer& a, Integer& b, Index least, Each& each, All& all);

/// The steps that take so many bits off: twice as many leading bits tell them. False if there are none.
template <class Each, class All>
bool reduce_by_leading_half(Integer& a, Integer& b, Index taken, Index least, Each& each, All& all)
{
    const Index low = (Number(a).bits() - 2 * taken) / 64;
    Integer x = a >> 64 * low, y = b >> 64 * low;
    const Index kept = std::max(Number(x).bits() / 2, least - 64 * low) + 1;
    Matrix m;
    if (Number(y).bits() > kept) reduce(x, y, kept, each, m);
    if (m.of_b.a == 0) return false;

    const auto lower = [=](const Integer& u) { return Number(u.limbs, std::min<Index>(u.size, low), false); };
    const Integer rest_a = m.of_a.a * lower(a) - m.of_b.a * lower(b);
    const Integer rest_b = m.of_b.b * lower(b) - m.of_a.b * lower(a);
    a = (x << 64 * low) + (m.of_a.odd ? -Number(rest_a) : Number(rest_a));
    b = (y << 64 * low) + (m.of_a.odd ? -Number(rest_b) : Number(rest_b));
    all.apply(m);
    return true;
}

/// The steps from a >= b > 0 that leave b and a - b at 2^least or above; with least = 0 all but the last one, whose
/// rest is 0. `each` hears of the single steps, `all` of many at once.
template <class Each, class All>
void reduce(Integer& a, Integer& b, Index least, Each& each, All& all)
{
    for (;;) {
        const Index bits = Number(a).bits(), over = bits - least;
        const Index taken = 5 * over > 2 * bits ? bits / 4 : over;  // from n bits to n / 2: a quarter, twice
        if (taken >= halve_steps_from) {
            if (reduce_by_leading_half(a, b, taken, least, each, all)) continue;
        } else if (const Steps steps = leading_steps(a, b, least, each); steps.ab != 0) {
            apply(steps, a, b);
            all.apply(steps);
            if (bits <= leading_bits) return;  // all digits were leading ones
            continue;
        }
        // A quotient that the leading digits don't tell
        Integer quotient, rest;
        divide(&quotient, &rest, a, b);
        if (Number(rest).bits() <= least || Number(b - rest).bits() <= least) return;
        a = std::exchange(b, std::move(rest));
        each.step(Number(quotient).low());
        all.divide(quotient);
    }
}

/// gcd(a, b), a >= b >= 0. The last step, whose rest is 0, is left out.
template <class V>
Integer euclid(Integer a, Integer b, V& visitor)
{
    if (b == 0) return a;
    reduce(a, b, 0, visitor, visitor);
    return b;
}

}  // namespace zyn::bigint
