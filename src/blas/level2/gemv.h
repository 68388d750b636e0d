// The general product for the routines that leave their large rectangles to it.
#pragma once

#include "base/scalar.h"

namespace zyn::level2 {

/// y := alpha op(A) x + beta y. trans is a capital letter: 'N' or 'T', anything else is the conjugate transpose.
template <class T>
void gemv(char trans, Index m, Index n, T alpha, const T* a, Index lda, const T* x, Index incx, T beta, T* y,
          Index incy);

}  // namespace zyn::level2
