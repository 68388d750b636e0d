// What all products y := alpha A x + beta y begin with.
#pragma once

#include "base/vector.h"

namespace zyn::level2 {

/// y := beta y, and whether there is anything to add. beta = 0 leaves y unread, and with alpha = 0 nobody may read what
/// belongs to A and x, nor incy if beta = 1.
template <class T>
inline bool scale_and_go_on(Index n, T alpha, T beta, T* y, const Index* incy)
{
    const T zero = {};
    if (is_one(beta)) return alpha != zero;
    const auto pass = [&](auto to) {
        if (beta == zero)
            for (Index i = 0; i < n; ++i) to[i] = zero;
        else
            for (Index i = 0; i < n; ++i) to[i] = beta * to[i];
    };
    if (*incy == 1)
        pass(y);
    else
        pass(Vector<T>(y, n, *incy));
    return alpha != zero;
}

}  // namespace zyn::level2
