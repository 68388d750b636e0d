// The kernels of complex doubles, a pair for each length. Their code is spread over several sources: some lengths take
// the compiler seconds.
#pragma once

#include "dft/kernels/kernels.h"

namespace zyn::dft {

/// For first <= n <= last. The sources are named after the ranges that they instantiate.
///
/// Any address will do for powers of two. For other lengths, data beside 16-byte boundaries are left to the dimension's
/// plan, so their results differ in the last bits.
template <int first, int last>
KernelPair complex_lines(Index n);

}  // namespace zyn::dft
