// The panel of a symmetric matrix: k columns from one edge, the left one where the lower triangle is stored, the right
// one where it is the upper. The reduction to a tridiagonal matrix works on it.
#pragma once

#include <algorithm>
#include <cstdint>
#include <initializer_list>

#include "blas/level2/columns.h"

namespace zyn::lapack {

/// Where the arrays lie decides the last bits of some results.
enum class Alignment {
    none,
    same,      // all at the same distance from a 16-byte boundary, in every column
    boundary,  // all on one
};

template <class T>
Alignment alignment(std::initializer_list<Index> leading_dimensions, std::initializer_list<const T*> arrays)
{
    const auto distance = [](const T* p) { return reinterpret_cast<std::uintptr_t>(p) % 16; };
    const auto first = distance(*arrays.begin());
    bool same = first % std::min<std::size_t>(sizeof(T), 8) == 0;
    for (const Index ld : leading_dimensions) same = same && ld * sizeof(T) % 16 == 0;
    for (const T* array : arrays) same = same && distance(array) == first;
    return !same ? Alignment::none : first ? Alignment::same : Alignment::boundary;
}

struct Panel {
    bool upper;
    Index n, columns;

    Panel(bool upper, Index n, Index k) : upper(upper), n(n), columns(k < n ? k : n) {}

    /// From the edge on: body(count, j) for `size` columns at a time, then for single ones.
    template <int size, class Body>
    ALWAYS_INLINE void walk(Body body) const
    {
        const Index first = upper ? n - columns : 0;
        level2::walk<size>(columns, !upper, false, [&](auto count, Index j) { body(count, first + j); });
    }
    /// Counted from the edge, columns go in pairs. The diagonal element of the first one stands apart from the rows
    /// that the two share.
    bool in_pair(Index j) const { return from_edge(j) < columns / 2 * 2; }
    bool is_corner(Index j) const { return in_pair(j) && from_edge(j) % 2 == 0; }

private:
    Index from_edge(Index j) const { return upper ? n - 1 - j : j; }
};

}  // namespace zyn::lapack
