// Columns of a matrix that are worked on side by side. What runs down a column, a solve or a sequence of rotations, is
// a chain of dependent operations: a column alone waits for each of them.
#pragma once

#include <type_traits>

#include "base/each.h"
#include "base/inline.h"
#include "base/scalar.h"
#include "blas/level2/pack.h"

namespace zyn::lapack {

using level2::elements;

/// Elements `step` apart. Floats that go through memory one by one take three times as long.
template <class V, class T>
ALWAYS_INLINE inline V load_apart(const T* from, Index step)
{
    if constexpr (std::is_same_v<V, T>) return *from;
    if constexpr (elements<V, T> == 4) return V{from[0], from[step], from[2 * step], from[3 * step]};
    V v;
    for (int i = 0; i < elements<V, T>; ++i) std::memcpy(reinterpret_cast<T*>(&v) + i, from + i * step, sizeof(T));
    return v;
}
template <class V, class T>
ALWAYS_INLINE inline void store_apart(T* to, Index step, V v)
{
    for (int i = 0; i < elements<V, T>; ++i)
        if constexpr (std::is_same_v<V, T>)
            *to = v;
        else if constexpr (elements<V, T> == 4)
            to[i * step] = v[i];
        else
            std::memcpy(to + i * step, reinterpret_cast<T*>(&v) + i, sizeof(T));
}

/// Columns that share registers, or a column alone. Sharing halves the time of eight columns of zyn_c.
template <class T, int count>
struct ColumnsOf {
    using V = std::conditional_t<count == 1, T, level2::Pack<T>>;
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
