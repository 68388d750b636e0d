// C := beta C, which comes before anything is added.
#pragma once

#include <algorithm>

#include "base/scalar.h"

namespace zyn {

/// beta may be a real number for complex ones. With 0 the old numbers are not read.
template <class T, class Factor>
inline void scale(Index n, Factor beta, T* x)
{
    if (beta == Factor())
        std::fill_n(x, std::max<Index>(n, 0), T());
    else
        for (Index i = 0; i < n; ++i) x[i] = beta * x[i];
}

template <class T>
void scale(Index m, Index n, T beta, T* c, Index ldc)
{
    for (Index j = 0; j < n; ++j) scale(m, beta, c + j * ldc);
}

}  // namespace zyn
