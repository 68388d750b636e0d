// C := alpha op(A) op(B) + beta C, for calls inside the library: arguments by value, one name for all kinds.
//
//     multiply<double>('N', 'T', m, n, k, -1, a, lda, b, ldb, 1, c, ldc);
#pragma once

#include "base/scalar.h"

namespace zyn {

/// op(A) is m x k, op(B) k x n. The letters are N, T and C, in either case.
template <class T>
void multiply(char transa, char transb, Index m, Index n, Index k, T alpha, const T* a, Index lda, const T* b,
              Index ldb, T beta, T* c, Index ldc);

extern template void multiply(char, char, Index, Index, Index, float, const float*, Index, const float*, Index, float,
                              float*, Index);
extern template void multiply(char, char, Index, Index, Index, double, const double*, Index, const double*, Index,
                              double, double*, Index);
extern template void multiply(char, char, Index, Index, Index, zyn_c, const zyn_c*, Index, const zyn_c*, Index, zyn_c,
                              zyn_c*, Index);
extern template void multiply(char, char, Index, Index, Index, zyn_z, const zyn_z*, Index, const zyn_z*, Index, zyn_z,
                              zyn_z*, Index);

}  // namespace zyn
