// A matrix in compressed-row storage as the kernels read it.
#pragma once

#include <type_traits>

#include "base/inline.h"
#include "spblas/compressed_rows.h"

namespace zyn::spblas {

/// With `conjugate` all values act conjugated.
template <class T, class Int, bool conjugate = false>
struct Csr : CompressedRows<Int> {
    const T* values;

    Csr(const T* values, const Int* column_numbers, const Int* starts, const Int* ends, Index base)
        : CompressedRows<Int>(column_numbers, starts, ends, base), values(values)
    {
    }

    /// Fetching ahead: with a million rows of ten entries, a product takes 8.4 instead of 10.6 ms, and with 128 or 512
    /// entries ahead it takes longer.
    Range operator()(Index i) const
    {
        const Range row = CompressedRows<Int>::operator()(i);
        __builtin_prefetch(values + row.begin + this->ahead);
        return row;
    }

    T value(Index p) const { return conj_if<conjugate>(values[p]); }
    /// As many values of a real matrix as fill a register.
    auto values_from(Index p) const { return load(values + p); }
};

/// The sum of a_ij x_j over the entries of a row, for a column of x or a block of them. Four partial sums take the
/// entries in turn and meet as ((0 + 1) + 2) + 3; up to three entries that are left over come on top, one by one.
template <class Matrix, class X>
ALWAYS_INLINE inline auto row_sum(const Matrix& a, Range row, X x)
{
    using V = std::remove_cvref_t<decltype(x[0])>;
    V partial[4] = {};
    Index p = row.begin;
    if constexpr (std::is_floating_point_v<V>) {
        constexpr int registers = 4 / lanes<V>;
        Lanes<V> sum[registers] = {};
        for (; row.end - p >= 4; p += 4)
#pragma GCC unroll 2
            for (int r = 0; r < registers; ++r)
                sum[r] += a.values_from(p + r * lanes<V>) *
                          collect<V>([&](int k) { return x[a.column(p + r * lanes<V> + k)]; });
#pragma GCC unroll 4
        for (int k = 0; k < 4; ++k) partial[k] = sum[k / lanes<V>][k % lanes<V>];
    } else {
        for (; row.end - p >= 4; p += 4)
#pragma GCC unroll 4
            for (int k = 0; k < 4; ++k) partial[k] = partial[k] + a.value(p + k) * x[a.column(p + k)];
    }
    V sum = ((partial[0] + partial[1]) + partial[2]) + partial[3];
    for (; p < row.end; ++p) sum = sum + a.value(p) * x[a.column(p)];
    return sum;
}

}  // namespace zyn::spblas
