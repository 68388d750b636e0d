// Walks over the elements of matrices that are read along their rows and written across them, or the other way round.
#pragma once

#include <algorithm>
#include <type_traits>

#include "base/inline.h"
#include "base/scalar.h"

namespace zyn::trans {

/// A step that the compiler knows.
using One = std::integral_constant<Index, 1>;

template <class T, class Row, class Column>
struct View {
    T* first;
    Row row;  // steps to the next row and to the next column
    Column column;

    T& operator()(Index i, Index j) const { return first[i * row + j * column]; }
    View<T, Column, Row> transposed() const { return {first, column, row}; }

    /// Fetches the k-th cache line of the block at (i, j). Unless it is inlined, gcc 12 drops it as a function without
    /// effect.
    ALWAYS_INLINE void fetch(Index i, Index j, Index k) const
    {
        if constexpr (std::is_same_v<Row, One>)
            j += k;
        else
            i += k;
        __builtin_prefetch(&(*this)(i, j), !std::is_const_v<T>, 2);
    }
};

template <class T>
View<T, Index, One> rows_of(T* first, Index ld)
{
    return {first, ld, One()};
}

/// Calls element(i, j) for each element: in small blocks within tiles. Meanwhile the views' cache lines of the next
/// tile are fetched: at n = 2000 that takes the transposition of doubles from 23 to 65 % of a plain copy's speed. Tiles
/// of 32 and 128 do as well.
template <class Element, class... Views>
void for_each_in_blocks(Index rows, Index columns, Element element, Views... views)
{
    using T = std::common_type_t<std::remove_cvref_t<decltype(views(0, 0))>...>;
    constexpr Index tile = 64, block = std::min<Index>(8, 64 / sizeof(T));
    for (Index i0 = 0; i0 < rows; i0 += tile)
        for (Index j0 = 0; j0 < columns; j0 += tile)
            for (Index i = i0; i < std::min(i0 + tile, rows); i += block)
                for (Index j = j0; j < std::min(j0 + tile, columns); j += block) {
#pragma GCC unroll 16
                    for (Index k = 0; k < block; ++k) (views.fetch(i, j + tile, k), ...);
                    if (i + block <= rows && j + block <= columns) {
#pragma GCC unroll 8
                        for (Index q = 0; q < block; ++q)
#pragma GCC unroll 8
                            for (Index p = 0; p < block; ++p) element(i + p, j + q);
                    } else {
                        for (Index p = i; p < std::min(i + block, rows); ++p)
                            for (Index q = j; q < std::min(j + block, columns); ++q) element(p, q);
                    }
                }
}

}  // namespace zyn::trans
