// What the conversions have in common.
#pragma once

#include <limits>

#include "base/export.h"
#include "base/scalar.h"
#include "spblas/counting_sort.h"
#include "zyn/spblas_convert.h"

namespace zyn::spblas {

inline constexpr int outside = -2;  // status: entries outside the matrix were left out

inline bool is_inside(Index i, Index size) { return i >= 0 && i < size; }

/// Whether an Int can tell where so many entries end.
template <class Int>
bool has_positions(Index entries, Index base)
{
    return entries + base <= std::numeric_limits<Int>::max();
}

}  // namespace zyn::spblas
