// y := beta y and C := beta C, which come before anything is added.
#pragma once

#include "base/vector.h"

namespace zyn {

/// x is an array or a Vector. beta may be a real number for complex ones. With 0 the old numbers are not read.
template <class X, class Factor>
inline void scale(Index n, Factor beta, X x)
{
    if (beta == Factor())
        for (Index i = 0; i < n; ++i) x[i] = {};
    else
        for (Index i = 0; i < n; ++i) x[i] = beta * x[i];
}

template <class T>
void scale(Index m, Index n, T beta, T* c, Index ldc)
{
    for (Index j = 0; j < n; ++j) scale(m, beta, c + j * ldc);
}

/// y := beta y, and whether there is anything to add. With alpha = 0 nobody may read what belongs to A and x, nor incy
/// if beta = 1.
template <class T>
inline bool scale_and_go_on(Index n, T alpha, T beta, T* y, const Index* incy)
{
    if (is_one(beta)) return alpha != T();
    if (*incy == 1)
        scale(n, beta, y);
    else
        scale(n, beta, Vector<T>(y, n, *incy));
    return alpha != T();
}

}  // namespace zyn
