// Where the columns of a stored matrix lie, and in which order a routine visits them.
#pragma once

#include <initializer_list>
#include <type_traits>

#include "base/inline.h"
#include "base/scalar.h"

namespace zyn::level2 {

/// Element (i, j) is columns[j][i]. Column j starts a quadratic polynomial of j behind the first one, whatever the
/// storage: columns of equal or of steadily changing lengths. `columns[j]` itself may point to rows that are not
/// stored.
template <class T>
struct Columns {
    T* a;
    Index start, slope, curve;

    T* operator[](Index j) const { return a + start + j * (slope + j * curve) / 2; }
};

template <class T>
Columns<T> full(T* a, Index lda)
{
    return {a, 0, 2 * lda, 0};
}

/// The triangle's columns without gaps.
template <class T>
Columns<T> packed(T* a, Index n, bool upper)
{
    return upper ? Columns<T>{a, 0, 1, 1} : Columns<T>{a, 0, 2 * n - 1, -1};
}

/// The diagonals as rows, the main one in row `above`.
template <class T>
Columns<T> band(T* a, Index lda, Index above)
{
    return {a, above, 2 * (lda - 1), 0};
}

/// Visits columns 0 … n-1 in groups of `size`, and the n mod size others one by one, before or after the groups.
/// body(count, j): `count` columns from j on, the count a constant.
template <int size, class Body>
ALWAYS_INLINE inline void walk(Index n, bool forward, bool singles_first, Body&& body)
{
    const Index singles = n % size, groups = n / size;
    const bool singles_lowest = forward == singles_first;
    const auto nth = [=](Index k, Index count) { return forward ? k : count - 1 - k; };
    for (const bool now_singles : {singles_first, !singles_first})
        if (now_singles)
            for (Index k = 0; k < singles; ++k)
                body(std::integral_constant<int, 1>(), (singles_lowest ? 0 : groups * size) + nth(k, singles));
        else
            for (Index k = 0; k < groups; ++k)
                body(std::integral_constant<int, size>(), (singles_lowest ? singles : 0) + nth(k, groups) * size);
}

}  // namespace zyn::level2
