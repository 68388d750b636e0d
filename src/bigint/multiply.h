// Products and squares of limb vectors.
#pragma once

#include "bigint/limbs.h"

namespace zyn::bigint {

/// r := u v, of un + vn limbs, apart from both operands
void multiply_limbs(Limb* r, const Limb* u, Index un, const Limb* v, Index vn);
void square_limbs(Limb* r, const Limb* u, Index n);

/// Every limb of the one times every limb of the other: needs no work memory.
void multiply_plainly(Limb* r, const Limb* u, Index un, const Limb* v, Index vn);

}  // namespace zyn::bigint
