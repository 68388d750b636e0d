/* Sparse matrices: products with dense vectors and matrices, and triangular systems. */
#ifndef ZYN_SPBLAS_H
#define ZYN_SPBLAS_H

#include "zyn/spblas_csr.h"
#include "zyn/spblas_dia.h"

#endif
