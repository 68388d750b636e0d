// The kernels of complex doubles, one pair for each length. The code of the lengths is spread over several sources:
// some take the compiler seconds.
#pragma once

#include "zyn/dft.h"

namespace zyn::dft {

/// Any address will do for powers of two. For other lengths, data beside 16-byte boundaries are left to the dimension's
/// plan, so their results differ in the last bits.
template <int n>
struct ComplexLine {
    static int32_t forward(const void* in, void* out, const zyn_dft_record* dimension, void* work);
    static int32_t backward(const void* in, void* out, const zyn_dft_record* dimension, void* work);
};

/// By the dimension's plan.
int32_t planned_forward(const void* in, void* out, const zyn_dft_record* dimension, void* work);
int32_t planned_backward(const void* in, void* out, const zyn_dft_record* dimension, void* work);

}  // namespace zyn::dft
