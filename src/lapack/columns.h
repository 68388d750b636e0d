// Columns of a matrix that are worked on side by side. What runs down a column, a solve or a sequence of rotations, is
// a chain of dependent operations: a column alone waits for each of them.
#pragma once

#include <type_traits>

#include "base/each.h"
#include "base/inline.h"
#include "base/scalar.h"
#include "blas/level2/pack.h"

namespace zyn::lapack {

/// Real columns share registers.
template <class T, int count>
struct ColumnsOf {
    T* start;
    Index ld;

    static constexpr int length = Complex<T> || count < 4 ? 1 : lanes<Real<T>>, registers = count / length;
    using V = std::conditional_t<length == 1, T, level2::Pack<T>>;

    /// Row i in the columns of register c.
    ALWAYS_INLINE V row(Index i, int c) const
    {
        const T* const x = start + i + c * length * ld;
        if constexpr (length == 1)
            return *x;
        else if constexpr (length == 2)
            return V{x[0], x[ld]};
        else
            return V{x[0], x[ld], x[2 * ld], x[3 * ld]};
    }
    ALWAYS_INLINE void set_row(Index i, int c, V v) const
    {
        T* const x = start + i + c * length * ld;
        if constexpr (length == 1)
            *x = v;
        else
            for (int l = 0; l < length; ++l) x[l * ld] = v[l];
    }

    /// The rows after `first` until `last`, upwards or downwards: row(i) := step(i, row(i), the row before).
    template <class Step>
    ALWAYS_INLINE void follow(Index first, Index last, Step step) const
    {
        const Index direction = first < last ? 1 : -1;
        V before[registers];
        each<registers>([&](auto c) ALWAYS_INLINE { before[c] = row(first, c); });
        for (Index i = first; i != last;) {
            i += direction;
            V own[registers];  // all are read before any is written, so that no load waits for a store
            each<registers>([&](auto c) ALWAYS_INLINE { own[c] = row(i, c); });
            each<registers>([&](auto c) ALWAYS_INLINE { before[c] = step(i, own[c], before[c]); });
            each<registers>([&](auto c) ALWAYS_INLINE { set_row(i, c, before[c]); });
        }
    }
    template <class Step>
    ALWAYS_INLINE void change(Index i, Step step) const
    {
        for (int c = 0; c < registers; ++c) set_row(i, c, step(row(i, c)));
    }
};

}  // namespace zyn::lapack
