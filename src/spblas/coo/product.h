// C += alpha op(A) B with a matrix in coordinate storage. Entry after entry acts in its own place and, where the matrix
// has a mirrored triangle, once more in the row of its column:
//
//     C_i += (a_ij alpha) · B_j        C_j += (m_ij alpha) · B_i,   m = a, its conjugate or -a
//
// A row's sum may grow in a register as long as entries of that row follow each other: the bits are the same.
#pragma once

#include <algorithm>
#include <limits>
#include <utility>

#include "base/inline.h"
#include "spblas/coo/entries.h"
#include "spblas/dense.h"
#include "spblas/kernel.h"

namespace zyn::spblas {

/// The diagonals whose entries count. Others are passed over: B and C may lack their rows.
struct Band {
    Index lowest, highest;  // distances from the main diagonal

    explicit Band(Kernel k)
    {
        constexpr Index far = std::numeric_limits<Index>::max();
        const Index nearest = k.unit() || k.kind == 'a';
        const bool general = k.kind == 'g', lower = k.stored().lower, upper = !lower && k.kind != 'd';
        lowest = general || lower ? -far : nearest;
        highest = general || upper ? far : -nearest;
    }
    bool has(Index i, Index j) const { return j - i >= lowest && j - i <= highest; }
};

/// What an entry adds to the row of its column.
template <class T, class X, class Y>
ALWAYS_INLINE inline void add_mirrored(Mirror mirror, T value, T alpha, T scaled, Index i, Index j, X x, Y y)
{
    if (mirror == Mirror::negative)
        y.subtract(j, scaled * x[i]);
    else
        y.add(j, (mirror == Mirror::conjugate ? conj(value) * alpha : scaled) * x[i]);
}

/// One column, where each entry in turn adds to memory. x and y begin where the numbers of rows and columns do. Not
/// inlined, so that all that the loop uses stays in registers.
template <bool general, bool mirrored, class T, class Int>
[[gnu::noinline]] void add_in_turn(Kernel k, Coo<T, Int> a, Range entries, T alpha, const T* x_first, T* y_first)
{
    const auto x = vector(x_first).column(0);
    const auto y = vector(y_first).column(0);
    const Band band(k);
    const Mirror mirror = k.mirror();
    const bool conjugate = k.conjugate();
    for (Index e = entries.begin; e < entries.end; ++e) {
        const Index i = a.row_numbers[e], j = a.column_numbers[e];
        if (!general && !band.has(i, j)) continue;
        const T value = conjugate ? conj(a.values[e]) : a.values[e], scaled = value * alpha;
        y.add(i, scaled * x[j]);
        if (mirrored && i != j) add_mirrored(mirror, value, alpha, scaled, i, j, x, y);
    }
}

/// The same for a general matrix, with each row's sum in a register. That takes half the time where the processor
/// foresees where rows end, that is, where they are as long as the one before. Others take up to four times as long,
/// and rows of a single entry twice. So each entry earns a credit, of which a row costs 2, or 16 where its length is
/// new. Gives back the entry at which it is used up.
template <class T, class Int>
[[gnu::noinline]] Index add_even_rows(bool conjugate, Coo<T, Int> a, Range entries, T alpha, const T* x_first,
                                      T* y_first)
{
    const auto x = vector(x_first).column(0);
    const auto y = vector(y_first).column(0);
    Index e = entries.begin, length = 0;
    for (Index credit = 48; e < entries.end && credit > 0;) {
        const Index begin = e, i = a.row_numbers[e];
        auto sum = y[i];
        do {
            const T value = conjugate ? conj(a.values[e]) : a.values[e];
            sum = sum + (value * alpha) * x[a.column_numbers[e]];
            ++e;
        } while (e < entries.end && a.row_numbers[e] == i);
        y.set(i, sum);
        const Index last = std::exchange(length, e - begin);
        credit += length - (length == last ? 2 : 16);
    }
    return e;
}

template <class T, class Int>
void add_entries(Kernel k, Coo<T, Int> a, Range entries, T alpha, Dense<false, const T> x, Dense<false, T> y)
{
    const auto add = k.kind == 'g'                ? add_in_turn<true, false, T, Int>
                     : k.mirror() == Mirror::none ? add_in_turn<false, false, T, Int>
                                                  : add_in_turn<false, true, T, Int>;
    constexpr Index piece = 1024;  // then even rows get another chance
    for (Index e = entries.begin; e < entries.end;) {
        const Index end = std::min(e + piece, entries.end);
        if (k.kind == 'g') e = add_even_rows(k.conjugate(), a, {e, end}, alpha, x.first - a.base, y.first - a.base);
        add(k, a, {e, end}, alpha, x.first - a.base, y.first - a.base);
        e = end;
    }
}

/// Many columns: neighbouring entries of a row share its sum in registers. Where a column is left over in column-major
/// storage, it goes alone: with uneven rows that takes a third of the time.
template <bool general, bool row_major, class T, class Int>
FLATTEN void add_entries(Kernel k, Coo<T, Int> a, Range entries, T alpha, Range columns, Dense<row_major, const T> b,
                         Dense<row_major, T> c)
{
    const Band band(k);
    const Mirror mirror = k.mirror();
    const bool conjugate = k.conjugate();
    const auto counts = [&](Index e) { return general || band.has(a.row(e), a.column(e)); };
    // The next entry from e on that counts.
    const auto next = [&](Index e) {
        while (e < entries.end && !counts(e)) ++e;
        return e;
    };
    // Adds the entries of one row from e on; gives back the one behind them.
    const auto add_row = [&](Index e, auto x, auto y) {
        const Index i = a.row(e);
        auto sum = y[i];
        do {
            const Index j = a.column(e);
            const T value = a.value(e, conjugate), scaled = value * alpha;
            sum = sum + scaled * x[j];
            if (!general && mirror != Mirror::none && i != j) add_mirrored(mirror, value, alpha, scaled, i, j, x, y);
        } while (++e < entries.end && a.row(e) == i && counts(e));
        y.set(i, sum);
        return e;
    };
    if constexpr (row_major) {
        for (Index e = next(entries.begin); e < entries.end; e = next(e)) {
            const Index first = e;
            const auto add = [&](auto x, auto y) { e = add_row(first, x, y); };
            for_columns(columns, add, b, c);
        }
    } else {
        const auto add_all = [&](auto x, auto y) {
            if constexpr (x.count == 1)
                add_entries(k, a, entries, alpha, vector(x.first), vector(y.first));
            else
                for (Index e = next(entries.begin); e < entries.end; e = next(e)) e = add_row(e, x, y);
        };
        for_columns(columns, add_all, b, c);
    }
}

}  // namespace zyn::spblas
