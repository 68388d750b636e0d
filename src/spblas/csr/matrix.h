// A matrix in compressed-row storage as the kernels read it. Rows, columns and positions count from 0 and have 64 bits.
#pragma once

#include <type_traits>

#include "base/inline.h"
#include "spblas/dense.h"

namespace zyn::spblas {

template <class T, class Int>
struct Csr {
    const T* values;
    const Int* column_numbers;
    const Int* starts;
    const Int* ends;
    Index base;         // the number of the first column
    Index origin;       // the position of the first entry
    Index ahead = 256;  // how far entries are fetched before their use; negative where the rows go backwards

    struct Row {
        Index begin, end;
    };

    /// Reads starts[0]: only for a matrix with rows.
    Csr(const T* values, const Int* column_numbers, const Int* starts, const Int* ends, Index base)
        : values(values), column_numbers(column_numbers), starts(starts), ends(ends), base(base), origin(starts[0])
    {
    }

    /// The same matrix with rows and columns counted from row i on.
    Csr from(Index i) const
    {
        Csr shifted = *this;
        shifted.starts += i;
        shifted.ends += i;
        shifted.base += i;
        return shifted;
    }

    /// Row i: where its entries lie. Meanwhile the entries that come soon are fetched: with a million rows of ten
    /// entries, a product takes 8.4 instead of 10.6 ms, and 128 or 512 entries ahead it takes longer.
    Row operator()(Index i) const
    {
        const Row row = {starts[i] - origin, ends[i] - origin};
        __builtin_prefetch(values + row.begin + ahead);
        __builtin_prefetch(column_numbers + row.begin + ahead);
        return row;
    }
    Index column(Index p) const { return column_numbers[p] - base; }

    template <bool conjugate>
    T value(Index p) const
    {
        return conj_if<conjugate>(values[p]);
    }
};

/// The sum of a_ij x_j over the entries of a row, for a column of x or a block of them. Four partial sums take the
/// entries in turn and meet as ((0 + 1) + 2) + 3; up to three entries that are left over come on top, one by one.
template <bool conjugate, class T, class Int, class X>
ALWAYS_INLINE inline auto row_sum(const Csr<T, Int>& a, typename Csr<T, Int>::Row row, X x)
{
    using V = std::remove_cvref_t<decltype(x[0])>;
    V partial[4] = {};
    Index p = row.begin;
    if constexpr (std::is_floating_point_v<V>) {
        constexpr int registers = 4 / lanes<T>;
        Lanes<T> sum[registers] = {};
        for (; row.end - p >= 4; p += 4)
#pragma GCC unroll 2
            for (int r = 0; r < registers; ++r)
                sum[r] += load(a.values + p + r * lanes<T>) *
                          collect<T>([&](int k) { return x[a.column(p + r * lanes<T> + k)]; });
#pragma GCC unroll 4
        for (int k = 0; k < 4; ++k) partial[k] = sum[k / lanes<T>][k % lanes<T>];
    } else {
        for (; row.end - p >= 4; p += 4)
#pragma GCC unroll 4
            for (int k = 0; k < 4; ++k)
                partial[k] = partial[k] + a.template value<conjugate>(p + k) * x[a.column(p + k)];
    }
    V sum = ((partial[0] + partial[1]) + partial[2]) + partial[3];
    for (; p < row.end; ++p) sum = sum + a.template value<conjugate>(p) * x[a.column(p)];
    return sum;
}

}  // namespace zyn::spblas
