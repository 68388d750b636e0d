// Plans of Fourier transforms for products, made once and kept: making one takes longer than using it.
#pragma once

#include "dft/engine/plan.h"

namespace zyn::bigint {

/// 9, 10, 12, 15 or 16 times a power of two, from 64 on: lengths for which transforms are fast
Index fast_length(Index at_least);

/// The plan for one of these lengths, without a scale; null if it can't be had.
const dft::Plan<double>* plan_for(dft::Data data, Index length);

}  // namespace zyn::bigint
