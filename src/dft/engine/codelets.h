// Transforms of the fixed lengths 1 to 16 and 32 as straight-line code:
//
//   X[k] = scale · Σ x[j] · exp(∓2πi·jk / n)
//
// Input and output may be one array, at any address.
#pragma once

#include "dft/engine/direction.h"

namespace zyn::dft {

/// Only scaled codelets read `scale`.
template <class T>
using Codelet = void (*)(const T* in, T* out, T scale);
template <class T>
using SplitCodelet = void (*)(const T* re, const T* im, T* out_re, T* out_im, T scale);

/// Interleaved complex data. Null for other lengths, here and below.
template <class T>
Codelet<T> complex_codelet(int n, Direction direction, bool scaled);

/// Real and imaginary parts in two arrays. This is the forward transform; with the two arrays of each pair exchanged it
/// is the backward one.
template <class T>
SplitCodelet<T> split_codelet(int n, bool scaled);

/// Real data forward into half a spectrum, and back from it. R and I are the parts of X, n real numbers in all:
/// R0, R1, I1, R2, I2, … for odd n, R0, R(n/2), R1, I1, … for even n.
template <class T>
Codelet<T> real_codelet(int n, Direction direction, bool scaled);

}  // namespace zyn::dft
