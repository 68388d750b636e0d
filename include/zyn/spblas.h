/* Sparse matrices: products with dense and sparse matrices, triangular systems, conversions between storages. */
#ifndef ZYN_SPBLAS_H
#define ZYN_SPBLAS_H

#include "zyn/spblas_arithmetic.h"
#include "zyn/spblas_bsr.h"
#include "zyn/spblas_convert.h"
#include "zyn/spblas_coo.h"
#include "zyn/spblas_csr.h"
#include "zyn/spblas_dia.h"
#include "zyn/spblas_skyline.h"
#include "zyn/spblas_tools.h"

#endif
