/*
 * Compiles the kernel table for lengths 2 to 43, which complex_kernels<double> links to.
 */
#include "dft/kernels/complex_lines_code.h"

template zyn::dft::KernelPair zyn::dft::complex_lines<2, 43>(Index);
