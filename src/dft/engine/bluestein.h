// Transforms of any length n as a convolution. With the chirp c[k] = exp(-πi·k² / n),
//
//   X[k] = c[k] · Σ (c[j] · x[j]) · conj c[k-j]
//
// The convolution is cyclic in a length m >= 2n - 1 that has only the factors 2, 3 and 5.
//
// Where n is a prime and n - 1 has small factors, a shorter one does. The powers of some g are all of 1 to n - 1, so
//
//   X[1/g^p] = x[0] + Σ x[g^q] · exp(-2πi / n · g^(q-p)),  q < n - 1
//
// is cyclic in m = n - 1: 1009 doubles take 0.55 times as long.
//
// Input and output may be one array. Nothing is scaled.
#pragma once

#include <variant>

#include "dft/engine/mixed.h"
#include "dft/engine/power_of_two.h"

namespace zyn::dft {

template <class T>
class Bluestein {
public:
    static constexpr Index largest = PowerOfTwo<T>::largest / 2 - 1;

    /// `roots` are those of 2n. Throws std::bad_alloc without memory.
    Bluestein(Index n, const Table<ComplexOf<T>>& roots);

    /// The transforms expect an aligned workspace.
    Index work_bytes() const;

    /// Interleaved data.
    void complex(Direction direction, const T* in, T* out, T* work) const;
    /// Real and imaginary parts in two arrays.
    void split(Direction direction, const T* re, const T* im, T* out_re, T* out_im, T* work) const;
    /// Real data of odd length forward into R0, R1, I1, R2, I2, …, and back.
    void real(Direction direction, const T* in, T* out, T* work) const;

private:
    using Complex = ComplexOf<T>;

    void transform_padded(Direction direction, T* data, T* work) const;
    template <class Get, class Put>
    void transform(Get get, Put put, T* work) const;
    template <class Get, class Put>
    void transform_prime(Get get, Put put, T* work) const;
    template <class Get, class Put>
    void transform(Direction direction, Get get, Put put, T* work) const;

    Index n;
    Table<Index> powers;      // of g, for such a prime
    Table<Complex> chirp;     // for other lengths
    Table<Complex> spectrum;  // of the conjugate chirp, or of the roots; divided by m
    std::variant<PowerOfTwo<T>, MixedRadix<T>> padded;
};

}  // namespace zyn::dft
