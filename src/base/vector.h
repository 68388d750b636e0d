// A vector as BLAS passes it: an address, a count and an increment. With a negative increment the address is the lowest
// one and the first element lies last.
#pragma once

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

}  // namespace zyn
