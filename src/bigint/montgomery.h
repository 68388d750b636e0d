// Products modulo an odd m without a division (P. L. Montgomery).
//
// x stands for x R modulo m, with R = B^n for a modulus of n limbs. A product of two such numbers has one R too many.
// To divide it by R, add the multiple of m that makes its low n limbs 0, and leave them out.
#pragma once

#include "bigint/number.h"

namespace zyn::bigint {

class Montgomery {
public:
    explicit Montgomery(const Number& modulus);

    /// base^exponent, in a time that depends on the lengths alone. 0 <= base < modulus, exponent > 0.
    Integer power(const Number& base, const Number& exponent);

private:
    /// r := t / R, from 2n limbs that it overwrites
    void reduce(Limb* r, Limb* t);
    template <int rows>
    void clear_lowest(Limb* t) const;
    void multiply(Limb* r, const Limb* a, const Limb* b);
    void square(Limb* r, const Limb* a);

    Integer m;
    Index n;
    WorkLimbs minus_inverse;  // -1/m modulo a power of B
    WorkLimbs product, multiple;
};

/// 1 / a modulo 2^bits for odd a
Integer inverse_modulo_power(const Number& a, Index bits);

}  // namespace zyn::bigint
