// Products of very long numbers by many short Fourier transforms.
#pragma once

#include "bigint/limbs.h"

namespace zyn::bigint {

/// r := u v, un >= vn, more than 65,536 limbs; u and v may be the same. False without memory: up to 16 times that of r
/// is taken, half as much for a square.
bool multiply_by_short_transforms(Limb* r, const Limb* u, Index un, const Limb* v, Index vn);

}  // namespace zyn::bigint
