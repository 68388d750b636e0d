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

struct Range {
    Index begin, end;
};
/// The column of a vector.
struct One {
    operator Range() const { return {0, 1}; }
};

/// How a register gets its columns: in one piece, piece by piece, or so that only its first half is used.
enum class Filled { at_once, in_pieces, half };

/// Neighbouring columns that a V holds: as many as it has places, or at least half as many. Then its halves overlap,
/// and what both have is computed and stored twice.
template <class V, Filled filled>
struct Few : Range {
};

/// A few columns of a dense matrix: T or a block of them for each row. A block is copied register by register: all at
/// once it would go by way of the stack, and symmetric products take twice as long.
template <class V, Filled filled, bool row_major, class T>
struct Columns {
    static constexpr Index count = width<V>;

    T* first;
    Index ld;
    Index second;  // where a block's second half begins, behind the first column

    T* at(Index row) const { return first + row * (row_major ? ld : 1); }

    V operator[](Index row) const
    {
        const T* p = at(row);
        if constexpr (std::is_same_v<V, std::remove_const_t<T>>)
            return *p;
        else
            return V::by_registers([&](int r) {
                using Register = typename V::Register;
                if constexpr (filled == Filled::at_once)
                    return load_at<Register>(p, place(r, 0));
                else
                    return Register(
                        collect<Piece>([&](int k) { return k < pieces ? load_at<Piece>(p, place(r, k)) : 0; }));
            });
    }

    void set(Index row, V v) const
    {
        T* p = at(row);
        if constexpr (std::is_same_v<V, T>)
            *p = v;
        else
            each<sizeof(V) / 16>([&](auto r) ALWAYS_INLINE {
                if constexpr (filled == Filled::at_once)
                    store_at(p, place(r, 0), v.part[r]);
                else
                    each<pieces>([&](auto k) ALWAYS_INLINE {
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
    static constexpr int pieces = lanes<Piece> / (filled == Filled::half ? 2 : 1);

    /// Where piece k of register r lies.
    Index place(int r, int k) const
    {
        constexpr Index half = (count + 1) / 2;
        const Index column = r * per_register<T> + k * Index(sizeof(Piece) / sizeof(T)), step = row_major ? 1 : ld;
        return column < half ? column * step : second + (column - half) * step;
    }
};

/// A dense matrix that lies row by row, or column by column.
template <bool row_major, class T>
struct Dense {
    T* first;
    Index ld;

    T* at(Index row, Index column) const { return first + (row_major ? row * ld + column : row + column * ld); }

    template <class V, Filled filled>
    Columns<V, filled, row_major, T> columns(Few<V, filled> few) const
    {
        return {at(0, few.begin), ld, (few.end - few.begin - width<V> / 2) * (row_major ? 1 : ld)};
    }
    auto column(Index j) const { return columns(Few<Single<std::remove_const_t<T>>, Filled::at_once>{j, j + 1}); }
};

/// A vector is a matrix of one column.
template <class T>
Dense<false, T> vector(T* first)
{
    return {first, 0};
}

/// Calls step(a few columns of each operand) for all columns: for as many as fill four registers, then for fewer.
/// Symmetric products with 32 columns take 0.4 ns an entry and column that way, 0.5 with two registers and 0.7 with
/// eight.
///
/// One pass in which halves overlap takes less time than two passes. Only where a product gathers each column's
/// elements one by one, no more than one column may be missing; the rows of a solve wait for each other anyway.
template <bool row_major, class Step, class... T>
void for_columns(Range columns, Step step, Dense<row_major, T>... operands)
{
    using Number = std::common_type_t<std::remove_const_t<T>...>;
    constexpr bool solving = sizeof...(T) == 1;
    constexpr Index one = per_register<Number>;
    const auto take = [&]<class V, Filled filled>(Few<V, filled>, Index least) {
        while (columns.end - columns.begin >= least) {
            const Few<V, filled> few = {columns.begin, std::min(columns.begin + width<V>, columns.end)};
            step(operands.columns(few)...);
            columns.begin = few.end;
        }
    };
    if constexpr (row_major) {
        take(Few<Block<Number, 4>, Filled::at_once>(), 3 * one + 1);
        take(Few<Block<Number, 3>, Filled::at_once>(), 2 * one + 1);
        take(Few<Block<Number, 2>, Filled::at_once>(), one + 1);
        if constexpr (one > 1) take(Few<Block<Number, 1>, Filled::at_once>(), one);
        if constexpr (one > 2) take(Few<Block<Number, 1>, Filled::in_pieces>(), 3);
    } else {
        constexpr Filled apart = one == 1 ? Filled::at_once : Filled::in_pieces;
        // Columns a multiple of 4 KB apart share a set of the cache, with room for 8 or 12 lines. Where a row has more,
        // half as many columns at once take down to a sixth of the time.
        constexpr Index lines = sizeof...(T) * width<Block<Number, 4>>;
        const bool crowded = lines > 8 && ((operands.ld * sizeof(Number) % 4096 == 0) || ...);
        if (!crowded) take(Few<Block<Number, 4>, apart>(), solving ? 2 * one + 1 : 4 * one - 1);
        take(Few<Block<Number, 2>, apart>(), std::max<Index>(2 * one - 1, 2));
        if constexpr (one > 1) take(Few<Block<Number, 1>, apart>(), std::max<Index>(one - 1, 2));
    }
    if constexpr (one > 2) take(Few<Block<Number, 1>, Filled::half>(), 2);
    take(Few<Single<Number>, Filled::at_once>(), 1);
}
template <class Step, class... T>
void for_columns(One, Step step, Dense<false, T>... vectors)
{
    step(vectors.column(0)...);
}

/// Calls step(i, row(i), a few columns of each operand) for every row and column. In row-major storage all columns take
/// their turn at a row, so that the sparse row is prepared once and stays in the cache. Callers are FLATTEN: a step
/// that isn't inlined takes twice as long.
template <bool row_major, class Span, class Row, class Step, class... T>
void for_rows(Range rows, Span columns, Row row, Step step, Dense<row_major, T>... operands)
{
    if constexpr (row_major) {
        for (Index i = rows.begin; i < rows.end; ++i) {
            const auto prepared = row(i);
            const auto step_in_row = [&](auto... few) { step(i, prepared, few...); };
            for_columns(columns, step_in_row, operands...);
        }
    } else {
        const auto all_rows = [&](auto... few) {
            for (Index i = rows.begin; i < rows.end; ++i) step(i, row(i), few...);
        };
        for_columns(columns, all_rows, operands...);
    }
}

}  // namespace zyn::spblas
