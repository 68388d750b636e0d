// One trigonometric transform of a line. Forward and then backward multiplies the line by 2n and both scales.
#pragma once

#include "base/scalar.h"
#include "dft/descriptor/descriptor.h"

namespace zyn::pde {

/// The table, all angles in parts of π and k from 0 on:
///   sine              sines at (k+1)/n
///   cosine            pairs of cosine and sine at (k+1)/n
///   staggered kinds   such pairs; sines at (2k+1)/2n from place n on
///   fourth kinds      such pairs; sines at (2k+1)/4n from place n on; sines at (2k+1)/2n from place 2n on
template <class R>
struct Transform {
    int kind;  // zyn_pdett_kind
    Index n;
    const R* table;
    zyn_dft_record* fourier;  // real, of length n, packed with the last cosine in second place

    /// 0, the status of the Fourier transform, or ZYN_PDE_ZERO_DIVISOR.
    int operator()(dft::Direction direction, R* x, R scale = 1) const;
};

/// A line and the Fourier transform of its length.
template <class R>
struct Line {
    R* x;
    Index n;
    zyn_dft_record* fourier;

    bool odd() const { return n & 1; }
    R* bin(Index k) const { return x + 2 * k - (n & 1); }  // its real part, then its imaginary part
    int transform(dft::Direction direction) const { return dft::compute(fourier, direction, x); }
};

/// The staggered and the fourth kinds, as exact as the Fourier transform. Long lines need memory.
template <class R>
int transform_rearranged(const Transform<R>& transform, dft::Direction direction, R* x, R scale);

}  // namespace zyn::pde
