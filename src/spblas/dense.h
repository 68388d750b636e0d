// Dense operands of the sparse kernels, a few neighbouring columns at a time.
//
// One reading of a sparse row serves all columns of a block, and each column keeps its own order of operations. What
// computes a row is written once over V, one number or a block of them: y[i] + alpha * sum.
#pragma once

#include <algorithm>

#include "base/inline.h"
#include "base/pack.h"
#include "base/scalar.h"

namespace zyn::spblas {

/// Neighbouring columns of one row, side by side in registers.
template <class T, int registers>
struct Block {
    static constexpr Index columns = registers * per_register<T>;
    using Register = Lanes<Real<T>>;
    Register part[registers];

    /// The block whose register r is operation(r).
    template <class Operation>
    ALWAYS_INLINE static Block by_registers(Operation operation)
    {
        Block result;
#pragma GCC unroll 8
        for (int r = 0; r < registers; ++r) result.part[r] = operation(r);
        return result;
    }

    friend Block operator+(Block a, Block b)
    {
        return by_registers([&](int r) { return a.part[r] + b.part[r]; });
    }
    friend Block operator-(Block a, Block b)
    {
        return by_registers([&](int r) { return a.part[r] - b.part[r]; });
    }
    friend Block operator*(T a, Block b)
    {
        return by_registers([&](int r) {
            if constexpr (Complex<T>)
                return subtract_add(fill(a.re) * b.part[r], fill(a.im) * swap_parts(b.part[r]));
            else
                return fill(a) * b.part[r];
        });
    }
};

template <class V>
inline constexpr Index width = 1;
template <class T, int registers>
inline constexpr Index width<Block<T, registers>> = Block<T, registers>::columns;

/// One column: the number itself, or the register that it fills.
template <class T>
using Single = std::conditional_t<sizeof(T) == 16, Block<T, 1>, T>;

/// A register of neighbouring elements, at any address.
template <class T>
Lanes<Real<T>> load_neighbours(const T* p)
{
    return load(reinterpret_cast<const Real<T>*>(p));
}

struct Range {
    Index begin, end;
};
/// The column of a vector.
struct One {
    operator Range() const { return {0, 1}; }
};

/// Neighbouring columns that a V holds: as many as it has places, or at least half as many. Then its halves overlap,
/// and what both have is computed and stored twice. `whole`: registers are copied in one piece.
template <class V, bool whole>
struct Few : Range {
};

/// Columns of a dense matrix, T or a block of them. Rows count from 0. A block is copied register by register: all at
/// once it would go by way of the stack, and symmetric products take twice as long.
template <class V, bool whole, bool row_major, class T>
struct Columns {
    T* first;
    Index ld;
    Index second;  // where a block's second half begins, behind the first column

    V operator[](Index row) const
    {
        const T* p = first + row * (row_major ? ld : 1);
        if constexpr (std::is_same_v<V, std::remove_const_t<T>>)
            return *p;
        else
            return V::by_registers([&](int r) {
                if constexpr (whole)
                    return load_neighbours(p + place(r, 0));
                else
                    return typename V::Register(collect<Piece>([&](int k) { return load_at<Piece>(p, place(r, k)); }));
            });
    }

    void set(Index row, V v) const
    {
        T* p = first + row * (row_major ? ld : 1);
        if constexpr (std::is_same_v<V, T>)
            *p = v;
        else
            each<sizeof(V) / 16>([&](auto r) ALWAYS_INLINE {
                if constexpr (whole)
                    store_at(p, place(r, 0), v.part[r]);
                else
                    each<lanes<Piece>>([&](auto k) ALWAYS_INLINE {
                        const Piece piece = Lanes<Piece>(v.part[r])[int(k)];
                        if constexpr (std::is_same_v<Piece, T>)
                            p[place(r, k)] = piece;  // gcc takes memcpy by way of the stack
                        else
                            store_at(p, place(r, k), piece);
                    });
            });
    }

    void add(Index row, V v) const { set(row, (*this)[row] + v); }
    void subtract(Index row, V v) const { set(row, (*this)[row] - v); }

private:
    /// What a register is put together from: numbers, or in row-major storage its halves.
    using Piece = std::conditional_t<row_major, double, Carrier<T>>;

    /// Where piece k of register r lies.
    Index place(int r, int k) const
    {
        constexpr Index half = (width<V> + 1) / 2;
        const Index column = r * per_register<T> + k * Index(sizeof(Piece) / sizeof(T)), step = row_major ? 1 : ld;
        return column < half ? column * step : second + (column - half) * step;
    }
};

template <bool row_major, class T>
struct Dense {
    T* first;
    Index ld;

    template <class V, bool whole>
    Columns<V, whole, row_major, T> columns(Few<V, whole> few) const
    {
        const Index step = row_major ? 1 : ld;
        return {first + few.begin * step, ld, (few.end - few.begin - width<V> / 2) * step};
    }
    auto column(Index j) const { return columns(Few<Single<std::remove_const_t<T>>, true>{j, j + 1}); }
};

/// A vector is a matrix of one column.
template <class T>
Dense<false, T> vector(T* first)
{
    return {first, 0};
}

/// Calls step(few) for all columns: for as many as fill four registers, then for fewer. Symmetric products with 32
/// columns take 0.4 ns an entry and column that way, 0.5 with two registers and 0.7 with eight.
///
/// One pass in which halves overlap takes less time than two passes. Only where a product gathers each column's
/// elements one by one, no more than one column may be missing.
template <bool row_major, bool solving, class T, class Step>
void for_columns(Range columns, Step step)
{
    constexpr Index one = per_register<T>;
    const auto take = [&]<class V, bool whole>(Few<V, whole>, Index least) {
        while (columns.end - columns.begin >= least) {
            const Index end = std::min(columns.begin + width<V>, columns.end);
            step(Few<V, whole>{columns.begin, end});
            columns.begin = end;
        }
    };
    if constexpr (row_major) {
        take(Few<Block<T, 4>, true>(), 2 * one + 1);
        take(Few<Block<T, 2>, true>(), one + 1);
        if constexpr (one > 1) take(Few<Block<T, 1>, true>(), one);
        if constexpr (one > 2) take(Few<Block<T, 1>, false>(), 2);
    } else {
        // Half a block is enough for four columns; eight floats fill two registers that take their turns.
        take(Few<Block<T, 4>, one == 1>(), solving ? 2 * one + (one != 2) : 4 * one - 1);
        if constexpr (one > 1) take(Few<Block<T, 1>, false>(), solving ? 2 : std::max<Index>(one - 1, 2));
    }
    for (Index j = columns.begin; j < columns.end; ++j) step(Few<Single<T>, true>{j, j + 1});
}

/// Calls step(i, row(i), columns of each operand) for every row and column. In row-major storage all columns take their
/// turn at a row, so that the sparse row is prepared once and stays in the cache. Callers are FLATTEN: a step
/// that isn't inlined takes twice as long.
template <bool row_major, class Row, class Step, class... T>
void for_rows(Range rows, Range columns, Row row, Step step, Dense<row_major, T>... operands)
{
    using Number = std::common_type_t<std::remove_const_t<T>...>;
    constexpr bool solving = sizeof...(T) == 1;
    if constexpr (row_major) {
        for (Index i = rows.begin; i < rows.end; ++i) {
            const auto prepared = row(i);
            for_columns<row_major, solving, Number>(columns,
                                                    [&](auto few) { step(i, prepared, operands.columns(few)...); });
        }
    } else {
        for_columns<row_major, solving, Number>(columns, [&](auto few) {
            for (Index i = rows.begin; i < rows.end; ++i) step(i, row(i), operands.columns(few)...);
        });
    }
}
template <class Row, class Step, class... T>
void for_rows(Range rows, One, Row row, Step step, Dense<false, T>... vectors)
{
    for (Index i = rows.begin; i < rows.end; ++i) step(i, row(i), vectors.column(0)...);
}

}  // namespace zyn::spblas
