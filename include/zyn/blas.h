/* All of BLAS. */
#ifndef ZYN_BLAS_H
#define ZYN_BLAS_H

#include "zyn/blas_level1.h"

#endif
