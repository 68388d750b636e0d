// Transforms of short odd lengths by their definition, in O(n²), where passes don't help:
//
//   X[k] = Σ x[j] · exp(∓2πi·jk / n)
//
// Input and output may be one array. Nothing is scaled.
#pragma once

#include "dft/engine/direction.h"
#include "dft/engine/roots.h"

namespace zyn::dft {

template <class T>
class DirectTransform {
public:
    /// For odd n from 5 to 149. `roots` are those of n or of a multiple of n. Throws std::bad_alloc without memory.
    DirectTransform(Index n, const Table<ComplexOf<T>>& roots);

    /// Interleaved data.
    void complex(Direction direction, const T* in, T* out) const;
    /// Forward. Exchange the two arrays of each pair for the backward transform.
    void split(const T* re, const T* im, T* out_re, T* out_im) const;
    /// Forward into R0, R1, I1, R2, I2, …, and back.
    void real(Direction direction, const T* in, T* out) const;

private:
    Table<ComplexOf<T>> roots;  // of n
};

}  // namespace zyn::dft
