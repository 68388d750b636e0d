// Quotients and remainders of limb vectors. The top limb of a divisor is not 0; a divisor 0 raises the arithmetic
// exception.
#pragma once

#include "bigint/limbs.h"

namespace zyn::bigint {

/// Raises the arithmetic exception.
[[noreturn]] void divide_by_zero();

/// Divides by one limb: q := u / d of n limbs, unless q is null. Gives back the remainder.
Limb divide_by_limb(Limb* q, const Limb* u, Index n, Limb d);

/// q := u / d of un - dn + 1 limbs, r := the remainder of dn limbs, both apart from u and d. un >= dn.
void divide_limbs(Limb* q, Limb* r, const Limb* u, Index un, const Limb* d, Index dn);

}  // namespace zyn::bigint
