// The profiles of a skyline, each a stretch of neighbouring numbers, and the vector routines that work on them.
#pragma once

#include "base/scalar.h"
#include "zyn/blas_level1.h"

namespace zyn::spblas {

template <class T>
struct Profile {
    const T* entries;     // the last one lies on the diagonal
    Index length, start;  // start: the row, or column, of the first entry

    T diagonal() const { return entries[length - 1]; }
};

template <class T, class Int>
Profile<T> profile(const T* val, const Int* pntr, Index i)
{
    const Index length = Index(pntr[i + 1]) - pntr[i];
    return {val + (Index(pntr[i]) - pntr[0]), length, i + 1 - length};
}

inline constexpr Index one = 1;

inline float dot(Index n, const float* x, const float* y) { return zyn_blas_sdot(&n, x, &one, y, &one); }
inline double dot(Index n, const double* x, const double* y) { return zyn_blas_ddot(&n, x, &one, y, &one); }
inline zyn_c dot(Index n, const zyn_c* x, const zyn_c* y)
{
    zyn_c result;
    return *zyn_blas_cdotu(&result, &n, x, &one, y, &one);
}
inline zyn_z dot(Index n, const zyn_z* x, const zyn_z* y)
{
    zyn_z result;
    return *zyn_blas_zdotu(&result, &n, x, &one, y, &one);
}

/// y += a x
inline void axpy(Index n, float a, const float* x, float* y) { zyn_blas_saxpy(&n, &a, x, &one, y, &one); }
inline void axpy(Index n, double a, const double* x, double* y) { zyn_blas_daxpy(&n, &a, x, &one, y, &one); }
inline void axpy(Index n, zyn_c a, const zyn_c* x, zyn_c* y) { zyn_blas_caxpy(&n, &a, x, &one, y, &one); }
inline void axpy(Index n, zyn_z a, const zyn_z* x, zyn_z* y) { zyn_blas_zaxpy(&n, &a, x, &one, y, &one); }

}  // namespace zyn::spblas
