// Columns of a matrix that are worked on side by side. What runs down a column, a solve or a sequence of rotations, is
// a chain of dependent operations: a column alone waits for each of them.
#pragma once

#include <type_traits>

#include "base/each.h"
#include "base/inline.h"
#include "base/pack.h"
#include "base/scalar.h"

namespace zyn::lapack {

/// Columns that share registers, or a column alone. Sharing halves the time of eight columns of zyn_c.
template <class T, int count>
struct ColumnsOf {
    using V = std::conditional_t<count == 1, T, Pack<T>>;
    static constexpr int length = elements<V, T>, registers = count / length;
    static constexpr bool alone = count == 1;

    T* start;
    Index ld;

    /// Row i in the columns of register c.
    ALWAYS_INLINE V row(Index i, int c) const { return load_apart<V>(start + i + c * length * ld, ld); }
    ALWAYS_INLINE void set_row(Index i, int c, V v) const { store_apart(start + i + c * length * ld, ld, v); }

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

/// body(columns) for eight columns at a time, of zyn_z four, then for four and for single ones.
template <class T, class Body>
ALWAYS_INLINE inline void for_columns(Index count, T* start, Index ld, Body body)
{
    Index j = 0;
    const auto take = [&]<int size>() ALWAYS_INLINE {
        for (; count - j >= size; j += size) body(ColumnsOf<T, size>{start + j * ld, ld});
    };
    if constexpr (sizeof(T) < 16) take.template operator()<8>();
    take.template operator()<4>();
    take.template operator()<1>();
}

}  // namespace zyn::lapack
