/* The four kinds of numbers. Their letters lead the routines' names: zyn_blas_xdgemm multiplies zyn_d. */
#ifndef ZYN_TYPES_H
#define ZYN_TYPES_H

#include <stdint.h>

typedef float zyn_s;
typedef double zyn_d;
typedef struct {
    float re, im;
} zyn_c;
typedef struct {
    double re, im;
} zyn_z;

#endif
