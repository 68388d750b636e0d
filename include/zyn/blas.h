/* All of BLAS. Where a routine's usual name is missing, an x stands before it: zyn_blas_xdgemm. */
#ifndef ZYN_BLAS_H
#define ZYN_BLAS_H

#include "zyn/blas_level1.h"
#include "zyn/blas_level2.h"
#include "zyn/blas_level3.h"
#include "zyn/blas_multiply.h"

#endif
