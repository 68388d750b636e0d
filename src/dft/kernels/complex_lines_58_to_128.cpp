/*
 * Compiles two kernel tables: lengths 58 to 64, and 128 alone.
 */
#include "dft/kernels/complex_lines_code.h"

template zyn::dft::KernelPair zyn::dft::complex_lines<58, 64>(Index);
template zyn::dft::KernelPair zyn::dft::complex_lines<128, 128>(Index);
