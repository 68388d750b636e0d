// One trigonometric transform of a line. Forward and then backward multiplies the line by 2n and both scales.
#pragma once

#include "base/scalar.h"
#include "dft/descriptor/descriptor.h"

namespace zyn::pde {

template <class R>
struct Transform {
    int kind;  // zyn_pdett_kind
    Index n;
    const R* table;
    zyn_dft_record* fourier;  // real, of length n, packed with the last cosine in second place

    /// 0, the status of the Fourier transform, or ZYN_PDE_ZERO_DIVISOR.
    int operator()(dft::Direction direction, R* x, R scale = 1) const;
};

}  // namespace zyn::pde
