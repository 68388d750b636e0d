// Kernels of fixed length: straight-line code for short lines, which a commit prefers to a plan. The codelets of plans
// add up in another order, and callers know the last bits of both.
//
//     if (const KernelPair kernels = complex_kernels<double>(n)) …   // after the dimension's plan is committed
//
// Lines are contiguous. Each kernel applies the dimension's scale; in may be out, and work may be null.
#pragma once

#include <span>

#include "base/scalar.h"
#include "zyn/dft.h"

namespace zyn::dft {

struct KernelPair {
    zyn_dft_kernel* forward = nullptr;
    zyn_dft_kernel* backward = nullptr;

    explicit operator bool() const { return forward; }
};

/// For interleaved data in natural order. Doubles: 2 to 64, 128, 256, 512 and 1024; floats: 2 and 4. Kernels of 256
/// and more, and those whose length is no power of two, also use the dimension's plan for complex data.
template <class T>
KernelPair complex_kernels(Index n);

/// Real data into half a spectrum in the dimension's order, and back. Powers of two from 2 to 64; no plan is used.
template <class T>
KernelPair real_kernels(Index n);

/// The breakdowns for one complex transform of one dimension, the preferred one first.
template <class T>
std::span<const zyn_dft_breakdown* const> complex_breakdowns();

}  // namespace zyn::dft
