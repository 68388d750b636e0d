// One column of a product, where each entry in turn adds to memory. A sum in a register grows faster, but only as long
// as the processor foresees where rows end.
#pragma once

#include <algorithm>

#include "base/inline.h"
#include "spblas/coo/entries.h"
#include "spblas/dense.h"
#include "spblas/kernel.h"

namespace zyn::spblas {

/// Whether row ends are foreseen, as far as the first entries tell: most rows are as long as the one before, and longer
/// than 1.
template <class T, class Int>
bool has_even_rows(const Coo<T, Int>& a, Range entries)
{
    const Index end = std::min(entries.begin + 64, entries.end);
    Index surprises = 0, length = 0, begin = entries.begin;
    for (Index e = begin + 1; e < end; ++e) {
        if (a.row(e) == a.row(begin)) continue;
        surprises += e - begin != length || length == 1;
        length = e - begin;
        begin = e;
    }
    return surprises <= 3;
}

/// What an entry adds to the row of its column.
template <class T, class X, class Y>
ALWAYS_INLINE inline void add_mirrored(Mirror mirror, T value, T alpha, T scaled, Index i, Index j, X x, Y y)
{
    if (mirror == Mirror::negative)
        y.subtract(j, scaled * x[i]);
    else
        y.add(j, (mirror == Mirror::conjugate ? conj(value) * alpha : scaled) * x[i]);
}

enum class Used { all, diagonal, lower, upper };

/// A function of its own that takes bare pointers: that way all that the loop uses stays in registers.
template <Used used, bool mirrored, class T, class Int>
[[gnu::noinline]] void add_in_turn(Kernel k, Index count, T alpha, const T* values, const Int* rows, const Int* columns,
                                   const T* x_first, T* y_first)
{
    const auto x = vector(x_first).template columns<Single<T>>(0);
    const auto y = vector(y_first).template columns<Single<T>>(0);
    const Index nearest = k.unit() || k.kind == 'a';  // to the diagonal
    const Mirror mirror = k.mirror();
    const bool conjugate = k.conjugate();
    for (Index e = 0; e < count; ++e) {
        const Index i = rows[e], j = columns[e];
        if (used == Used::diagonal && i != j) continue;
        if (used == Used::lower && i - j < nearest) continue;
        if (used == Used::upper && j - i < nearest) continue;
        const T value = conjugate ? conj(values[e]) : values[e], scaled = value * alpha;
        y.add(i, scaled * x[j]);
        if (mirrored && i != j) add_mirrored(mirror, value, alpha, scaled, i, j, x, y);
    }
}

}  // namespace zyn::spblas
