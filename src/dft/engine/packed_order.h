// Half the spectrum of n real numbers, in three orders. With R and I the parts of X and m = n/2, for even and odd n:
//
//   native        R0, Rm, R1, I1, R2, …, I(m-1)           R0, R1, I1, R2, …, Im
//   nyquist_last  R0, R1, I1, R2, …, I(m-1), Rm           R0, R1, I1, R2, …, Im
//   ccs           R0, 0, R1, I1, R2, …, I(m-1), Rm, 0     R0, 0, R1, I1, R2, …, Im
//
// All transforms work in native order.
#pragma once

#include <cstring>

#include "base/scalar.h"

namespace zyn::dft {

enum class PackedOrder { native, nyquist_last, ccs };

/// Where the numbers stand, R0 aside.
struct PackedPlaces {
    Index middle;  // Rm of an even n
    Index others;  // R1, I1, R2, …
    Index count;   // of these

    PackedPlaces(PackedOrder order, Index n)
        : middle(order == PackedOrder::native ? 1
                 : order == PackedOrder::ccs  ? n
                                              : n - 1),
          others(order == PackedOrder::ccs || (order == PackedOrder::native && n % 2 == 0) ? 2 : 1),
          count(n % 2 ? n - 1 : n - 2)
    {
    }
};

/// From native order, in place.
template <class T>
void pack(PackedOrder order, T* x, Index n)
{
    const PackedPlaces from(PackedOrder::native, n), to(order, n);
    const T middle = n % 2 ? 0 : x[from.middle];
    std::memmove(x + to.others, x + from.others, to.count * sizeof(T));
    if (order == PackedOrder::ccs) x[1] = 0;
    if (n % 2) return;
    x[to.middle] = middle;
    if (order == PackedOrder::ccs) x[n + 1] = 0;
}

/// Into native order, from one array to another or in place. What is zero by definition is not read.
template <class T>
void unpack(PackedOrder order, const T* in, T* out, Index n)
{
    const PackedPlaces from(order, n), to(PackedOrder::native, n);
    const T middle = n % 2 ? 0 : in[from.middle];
    out[0] = in[0];
    std::memmove(out + to.others, in + from.others, to.count * sizeof(T));
    if (n % 2 == 0) out[to.middle] = middle;
}

}  // namespace zyn::dft
