// Vector routines with their sizes and factors by value and one name for all kinds of numbers, for callers inside.
#pragma once

#include "base/scalar.h"
#include "zyn/blas_level1.h"

namespace zyn {

// Wraps the exported routines, which want pointers even to sizes and factors, in inline overloads
// that pass the addresses of their own parameters. The element type of the vectors picks the
// overload, so templates can call one name for any of the four kinds. Nothing is checked here:
// what happens for n below 1 or a zero alpha is decided in the routine called. Index has to be
// int64_t itself, as a pointer to another integer type would not convert.
#define ZYN_BY_VALUE(p)                                                                                            \
    inline void copy(Index n, const zyn_##p* x, Index incx, zyn_##p* y, Index incy)                                \
    {                                                                                                              \
        zyn_blas_x##p##copy(&n, x, &incx, y, &incy);                                                               \
    }                                                                                                              \
    inline void swap(Index n, zyn_##p* x, Index incx, zyn_##p* y, Index incy)                                      \
    {                                                                                                              \
        zyn_blas_x##p##swap(&n, x, &incx, y, &incy);                                                               \
    }                                                                                                              \
    inline void scal(Index n, zyn_##p alpha, zyn_##p* x, Index incx) { zyn_blas_##p##scal(&n, &alpha, x, &incx); } \
    inline void axpy(Index n, zyn_##p alpha, const zyn_##p* x, Index incx, zyn_##p* y, Index incy)                 \
    {                                                                                                              \
        zyn_blas_x##p##axpy(&n, &alpha, x, &incx, y, &incy);                                                       \
    }
// For example, axpy(3, 2, x, 1, y, 1) with double vectors turns the 2 into a double and ends in
// zyn_blas_xdaxpy.
ZYN_BY_VALUE(s)
ZYN_BY_VALUE(d)
ZYN_BY_VALUE(c)
ZYN_BY_VALUE(z)
#undef ZYN_BY_VALUE

}  // namespace zyn
