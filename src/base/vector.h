// A vector as BLAS passes it: an address, a count and an increment. With a negative increment the address is the lowest
// one and the first element lies last.
#pragma once

#include "base/inline.h"
#include "base/scalar.h"

namespace zyn {

template <class T>
struct Vector {
    T* first;
    Index step;

    Vector(T* lowest, Index n, Index increment)
        : first(increment < 0 ? lowest - (n - 1) * increment : lowest), step(increment)
    {
    }
    T& operator[](Index i) const { return first[i * step]; }
};

/// Both without gaps, so that equal places are pairs. Both increments -1 pair the same elements as both 1.
inline bool both_contiguous(Index incx, Index incy) { return incx == incy && (incx == 1 || incx == -1); }

/// step(x_i, y_i) for each pair of elements in turn. Vectors without gaps have a loop that becomes vector instructions.
template <class X, class Y, class Step>
ALWAYS_INLINE inline void for_pairs(Index n, X* x, Index incx, Y* y, Index incy, Step step)
{
    if (n < 1) return;
    if (both_contiguous(incx, incy)) {
#pragma GCC unroll 4
        for (Index i = 0; i < n; ++i) step(x[i], y[i]);
    } else {
        const Vector a(x, n, incx);
        const Vector b(y, n, incy);
        for (Index i = 0; i < n; ++i) step(a[i], b[i]);
    }
}

}  // namespace zyn
