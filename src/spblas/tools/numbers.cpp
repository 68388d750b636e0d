// Single numbers and vectors for callers that don't know the kind of number.
#include <algorithm>

#include "spblas/kernel.h"
#include "zyn/spblas_tools.h"

#define ZYN_KERNEL(p, code) ZYN_DEFINE_KERNEL(p, code, ZYN_ONES_ARGUMENTS, *x = zyn::number<zyn_##p>(1))
ZYN_ALL_KINDS(ones)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DEFINE_KERNEL(p, code, ZYN_NEONES_ARGUMENTS, *x = zyn_##p() - *x)
ZYN_ALL_KINDS(neones)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ZYN_DEFINE_KERNEL(p, code, ZYN_ZEROCHECK_ARGUMENTS, *nonzero = !(*x == zyn_##p()))
ZYN_ALL_KINDS(zerocheck)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) \
    ZYN_DEFINE_KERNEL(p, code, ZYN_ZEROS_ARGUMENTS, std::fill_n(x, std::max<zyn::Index>(*n, 0), zyn_##p()))
ZYN_ALL_KINDS(zeros)
