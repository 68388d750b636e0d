// The Kronecker symbol (a/b), which extends the Jacobi symbol to even, negative and zero b.
//
// For odd b:  (2/b) = -1 where b is 3 or 5 modulo 8,  and (a/b) = (b/a), or -(b/a) where both are 3 modulo 4.
#include "base/export.h"
#include "bigint/euclid.h"

namespace zyn::bigint {

namespace {

bool two_changes_sign(Index times, Limb b) { return times % 2 == 1 && (b % 8 == 3 || b % 8 == 5); }
bool exchange_changes_sign(Limb a, Limb b) { return a % 4 == 3 && b % 4 == 3; }

/// b odd
int symbol(Limb a, Limb b)
{
    bool minus = false;
    while (a != 0) {
        const int twos = std::countr_zero(a);
        a >>= twos;
        minus ^= two_changes_sign(twos, b) ^ exchange_changes_sign(a, b);
        a = std::exchange(b, a) % a;
    }
    return b != 1 ? 0 : minus ? -1 : 1;
}

/// Follows Euclid's algorithm from (x, y) to (y, r), x = qy + r, for the symbol (y/x) of the first two numbers. That of
/// the present ones is (x/y), or (y/x) where y is even; `minus` tells whether it is the opposite. The three lowest bits
/// of the numbers are enough.
class Signs : public Visitor {
public:
    Signs(Limb x, Limb y) : minus(exchange_changes_sign(x, y)), x(x), y(y) {}

    void step(Limb quotient)
    {
        const Limb r = x - quotient * y;
        if (y % 2 == 1)
            minus ^= exchange_changes_sign(y, r);
        else if (y % 4 == 2)  // (y/x) = (y/r) for multiples of 4
            minus ^= two_changes_sign(1, x) ^ two_changes_sign(1, r) ^ (y % 8 == 6 && (x ^ r) & 2);
        x = std::exchange(y, r);
    }
    bool minus;

private:
    Limb x, y;
};

int symbol(const Number& a, const Number& b)
{
    if (b == 0) return a.magnitude() == 1;
    if (a.low() % 2 == 0 && b.low() % 2 == 0) return 0;
    const Index twos = find_bit(b.limbs, b.size, 0, true);
    Integer y = b.magnitude() >> twos;
    bool minus = two_changes_sign(twos, a.low()) ^ (a.negative && (b.negative ^ (y.limbs[0] % 4 == 3)));
    Integer x = a.magnitude() % y;

    int rest;
    if (y.size == 1) {
        rest = symbol(Number(x).low(), y.limbs[0]);
    } else {
        Signs signs(y.limbs[0], Number(x).low());
        rest = euclid(std::move(y), std::move(x), signs) != 1 ? 0 : signs.minus ? -1 : 1;
    }
    return minus ? -rest : rest;
}

}  // namespace

}  // namespace zyn::bigint

using namespace zyn::bigint;

ZYN_EXPORT std::int32_t zyn_gmp___gmpz_jacobi(const BigInteger* a, const BigInteger* b) { return symbol(*a, *b); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_kronecker_si(const BigInteger* a, std::int32_t b) { return symbol(*a, b); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_kronecker_ui(const BigInteger* a, std::uint32_t b) { return symbol(*a, b); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_si_kronecker(std::int32_t a, const BigInteger* b) { return symbol(a, *b); }
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_ui_kronecker(std::uint32_t a, const BigInteger* b) { return symbol(a, *b); }
ZYN_EXPORT std::int32_t zyn_gmp_mpn_jacobi_base(Limb a, Limb b) { return symbol(a, b); }
