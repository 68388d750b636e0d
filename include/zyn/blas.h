/* All of BLAS. */
#ifndef ZYN_BLAS_H
#define ZYN_BLAS_H

#include "zyn/blas_level1.h"
#include "zyn/blas_level2.h"
#include "zyn/blas_level3.h"
#include "zyn/blas_multiply.h"

#endif
