// The loop of all tridiagonal solves: a row of each right-hand side follows from the row before it.
//
// One right-hand side is a chain of dependent operations, so several go side by side.
#pragma once

#include <type_traits>

#include "base/inline.h"
#include "base/scalar.h"
#include "blas/level2/order.h"
#include "blas/level2/pack.h"

namespace zyn::lapack {

/// Columns of a matrix, as many as go side by side. Real ones share registers.
template <class T, int count>
struct ColumnsOf {
    T* b;
    Index ldb;

    static constexpr int length = Complex<T> || count < 4 ? 1 : lanes<Real<T>>, registers = count / length;
    using V = std::conditional_t<length == 1, T, level2::Pack<T>>;

    /// The rows after `first` until `last`, upwards or downwards: b(i) := step(i, b(i), the row before).
    template <class Step>
    ALWAYS_INLINE void follow(Index first, Index last, Step step) const
    {
        const Index direction = first < last ? 1 : -1;
        V before[registers];
        level2::each<registers>([&](auto c) ALWAYS_INLINE { before[c] = row(first, c); });
        for (Index i = first; i != last;) {
            i += direction;
            V own[registers];  // all are read before any is written, so that no load waits for a store
            level2::each<registers>([&](auto c) ALWAYS_INLINE { own[c] = row(i, c); });
            level2::each<registers>([&](auto c) ALWAYS_INLINE { before[c] = step(i, own[c], before[c]); });
            level2::each<registers>([&](auto c) ALWAYS_INLINE { set_row(i, c, before[c]); });
        }
    }
    template <class Step>
    ALWAYS_INLINE void change(Index i, Step step) const
    {
        for (int c = 0; c < registers; ++c) set_row(i, c, step(row(i, c)));
    }

private:
    ALWAYS_INLINE V row(Index i, int c) const
    {
        const T* const x = b + i + c * length * ldb;
        if constexpr (length == 1)
            return *x;
        else if constexpr (length == 2)
            return V{x[0], x[ldb]};
        else
            return V{x[0], x[ldb], x[2 * ldb], x[3 * ldb]};
    }
    ALWAYS_INLINE void set_row(Index i, int c, V v) const
    {
        T* const x = b + i + c * length * ldb;
        if constexpr (length == 1)
            *x = v;
        else
            for (int l = 0; l < length; ++l) x[l * ldb] = v[l];
    }
};

}  // namespace zyn::lapack
