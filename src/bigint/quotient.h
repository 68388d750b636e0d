// Division of signed numbers: n = q d + r, |r| < |d|.
#pragma once

#include "bigint/number.h"

namespace zyn::bigint {

/// Which way the quotient is rounded.
enum class Rounding { toward_zero, down, up };

/// q and r may be null. Gives back the lowest limb of |r|.
Limb divide(BigInteger* q, BigInteger* r, const Number& n, const Number& d, Rounding rounding = Rounding::toward_zero);
/// The same for d = 2^bits
void shift_right(BigInteger* q, BigInteger* r, const Number& n, Index bits, Rounding rounding = Rounding::toward_zero);

Integer operator/(const Number& n, const Number& d);
Integer operator%(const Number& n, const Number& d);
Integer operator>>(const Number& n, Index bits);

/// 0 <= r < |d|
Integer modulo(const Number& n, const Number& d);
Integer modulo_power(const Number& n, Index bits);

/// 1 / a modulo |m|, or 0 where there is none
Integer inverse(const Number& a, const Number& m);

}  // namespace zyn::bigint
