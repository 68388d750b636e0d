// Products of very long numbers by a Fourier transform: n log n steps.
#pragma once

#include "bigint/limbs.h"

namespace zyn::bigint {

/// r := u v, un >= vn; u and v may be the same. False where halves are faster, or the transform can't be had or was not
/// exact enough: r holds no result then.
bool multiply_by_transform(Limb* r, const Limb* u, Index un, const Limb* v, Index vn);

}  // namespace zyn::bigint
