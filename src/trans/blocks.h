// Walks over matrices of which one is read along its rows and another one across them. B := A^T for m rows of B:
//
//     for_each_square<SquareAt<>>(m, n, [=](auto at) { at.put(b, at.get(a.transposed())); }, b, a.transposed());
//
// The body runs for squares of elements in registers, and for single elements along the edges.
#pragma once

#include <algorithm>
#include <type_traits>

#include "base/inline.h"
#include "base/lanes.h"
#include "base/scalar.h"

namespace zyn::trans {

// The step from an element of a row to the next one, in the matrix as it is stored: 1, or any other one.
using One = std::integral_constant<Index, 1>;
struct Stride {
    Index value;
    operator Index() const { return value; }
};

/// A matrix, or its transpose, which is read across the rows that are stored.
template <class T, class Row, class Column>
struct View {
    T* first;
    Row row;  // steps to the next row and to the next column
    Column column;

    static constexpr bool across = std::is_same_v<Column, Index>;

    T& operator()(Index i, Index j) const { return first[i * row + j * column]; }
    View<T, Column, Row> transposed() const { return {first, column, row}; }

    /// The place of the first element in its cache line, if all rows lie alike between lines, otherwise 0.
    Index place_in_line() const
    {
        const Index ld = across ? column : row;
        return ld * sizeof(T) % 64 == 0 ? reinterpret_cast<std::uintptr_t>(first) % 64 / sizeof(T) : 0;
    }
    /// Fetches the k-th cache line of the block at (i, j).
    ALWAYS_INLINE void fetch(Index i, Index j, Index k) const
    {
        __builtin_prefetch(across ? &(*this)(i, j + k) : &(*this)(i + k, j), !std::is_const_v<T>, 2);
    }
};

template <class T>
View<T, Index, One> rows_of(T* first, Index ld)
{
    return {first, ld, One()};
}

/// A square of elements, with a register for each row.
template <class T>
struct Square {
    static constexpr Index order = 16 / sizeof(T);
    Lanes<Real<T>> row[order];

    void transpose()
    {
        if constexpr (order == 4) {
            zyn::transpose(row);
        } else if constexpr (order == 2) {
            const auto a = reinterpret_cast<__m128i>(row[0]), b = reinterpret_cast<__m128i>(row[1]);
            row[0] = reinterpret_cast<Lanes<Real<T>>>(_mm_unpacklo_epi64(a, b));
            row[1] = reinterpret_cast<Lanes<Real<T>>>(_mm_unpackhi_epi64(a, b));
        }
    }
};

template <class T>
ALWAYS_INLINE inline Square<T> operator+(Square<T> a, const Square<T>& b)
{
#pragma GCC unroll 4
    for (Index k = 0; k < a.order; ++k) a.row[k] += b.row[k];
    return a;
}

/// Reads and writes the square that begins at row i and column j of a view. Past the caches no line is read only to be
/// overwritten.
template <bool past_caches = false>
struct SquareAt {
    Index i, j;

    template <class V>
    ALWAYS_INLINE auto get(V from) const
    {
        using T = std::remove_cvref_t<decltype(from(i, j))>;
        Square<T> x;
#pragma GCC unroll 4
        for (Index k = 0; k < x.order; ++k)
            x.row[k] = load(reinterpret_cast<const Real<T>*>(V::across ? &from(i, j + k) : &from(i + k, j)));
        if constexpr (V::across) x.transpose();
        return x;
    }
    template <class V, class T>
    ALWAYS_INLINE void put(V to, Square<T> x) const
    {
        if constexpr (V::across) x.transpose();
#pragma GCC unroll 4
        for (Index k = 0; k < x.order; ++k) {
            T* const place = V::across ? &to(i, j + k) : &to(i + k, j);
            if constexpr (past_caches)
                _mm_stream_si128(reinterpret_cast<__m128i*>(place), reinterpret_cast<__m128i>(x.row[k]));
            else
                store(reinterpret_cast<Real<T>*>(place), x.row[k]);
        }
    }
};

/// The same for a single element.
struct ElementAt {
    Index i, j;

    template <class V>
    auto get(V from) const
    {
        return from(i, j);
    }
    template <class V, class T>
    void put(V to, T x) const
    {
        to(i, j) = x;
    }
};

/// Runs step(at) from (i, j) to before (i_end, j_end): for squares, and for single elements where none fits.
template <class T, class Step>
void for_each_within(Index i, Index j, Index i_end, Index j_end, Step step)
{
    constexpr Index order = Square<T>::order;
    for (Index p = i; p < i_end; p += order)
        for (Index q = j; q < j_end; q += order)
            if (p + order <= i_end && q + order <= j_end)
                step(SquareAt<>{p, q});
            else
                for (Index k = p; k < std::min(p + order, i_end); ++k)
                    for (Index l = q; l < std::min(q + order, j_end); ++l) step(ElementAt{k, l});
}

/// Runs step(at) everywhere. Past the caches, whole lines of all views are done at once: with rows a multiple of 4096
/// bytes apart, the next line of a row drives out the one before. There, exchanges take half the time by columns; what
/// goes past the caches has to fill whole lines, row by row.
template <class At, bool exchanges = false, class Step, class Along, class... Others>
void for_each_square(Index rows, Index columns, Step step, Along along, Others... others)
{
    using T = std::remove_cvref_t<decltype(along(0, 0))>;
    constexpr Index line = 64 / sizeof(T), order = Square<T>::order, side = line / order, wide = 512;
    // Large matrices go from line to line: the first blocks begin before them where their first lines are torn, and the
    // next line of each row is asked for early. Within the caches either costs more than it saves.
    const bool large = rows * along.row * Index(sizeof(T)) >= 1 << 20;
    Index left = 0, above = 0;
    if (large) {
        left = along.place_in_line();
        ((above = Others::across ? others.place_in_line() : above), ...);
    }
    for (Index j0 = -left; j0 < columns; j0 += wide)
        for (Index i = -above; i < rows; i += line)
            for (Index j = j0; j < std::min(j0 + wide, columns); j += line)
                if (i >= 0 && j >= 0 && i + line <= rows && j + line <= columns) {
                    if (large)
#pragma GCC unroll 16
                        for (Index k = 0; k < line; ++k) (others.fetch(i + line, j, k), ...);
#pragma GCC unroll 16
                    for (Index k = 0; k < side * side; ++k) {
                        const Index p = k / side * order, q = k % side * order;
                        step(exchanges ? At{i + q, j + p} : At{i + p, j + q});
                    }
                } else {
                    for_each_within<T>(std::max<Index>(i, 0), std::max<Index>(j, 0), std::min(i + line, rows),
                                       std::min(j + line, columns), step);
                }
}

}  // namespace zyn::trans
