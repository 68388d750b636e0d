// Dense operands of the sparse kernels, a few neighbouring columns at a time.
//
// One reading of a sparse row serves all columns of a block, and each column keeps its own order of operations. What
// computes a row is written once over V, one number or a block of them: y[i] + alpha * sum.
#pragma once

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

/// Columns of a dense matrix, T or a block of them. Rows count from 0. A block is copied register by register: all at
/// once it would go by way of the stack, and symmetric products take twice as long.
template <class V, bool row_major, class T>
struct Columns {
    T* first;
    Index ld;

    V operator[](Index row) const
    {
        const T* p = place(row);
        if constexpr (std::is_same_v<V, std::remove_const_t<T>>) {
            return *p;
        } else if constexpr (row_major) {
            return V::by_registers([&](int r) { return load_neighbours(p + r * per_register<T>); });
        } else {
            return V::by_registers(
                [&](int r) { return load_apart<typename V::Register>(p + r * per_register<T> * ld, ld); });
        }
    }

    void set(Index row, V v) const
    {
        T* p = place(row);
        if constexpr (std::is_same_v<V, std::remove_const_t<T>>)
            *p = v;
        else
#pragma GCC unroll 4
            for (int r = 0; r < width<V> / per_register<T>; ++r)
                if constexpr (row_major)
                    store_at(p, r * per_register<T>, v.part[r]);
                else
                    store_apart(p + r * per_register<T> * ld, ld, v.part[r]);
    }

    void add(Index row, V v) const { set(row, (*this)[row] + v); }
    void subtract(Index row, V v) const { set(row, (*this)[row] - v); }

private:
    T* place(Index row) const { return first + (row_major ? row * ld : row); }
};

template <bool row_major, class T>
struct Dense {
    T* first;
    Index ld;

    template <class V>
    Columns<V, row_major, T> columns(Index j) const
    {
        return {first + (row_major ? j : j * ld), ld};
    }
};

/// A vector is a matrix of one column.
template <class T>
Dense<false, T> vector(T* first)
{
    return {first, 0};
}

struct Range {
    Index begin, end;
};
/// The column of a vector.
struct One {
    operator Range() const { return {0, 1}; }
};

/// Calls step<V>(j) for all columns: V takes four registers, then one, then a single number. Symmetric products with 32
/// columns take 0.4 ns an entry and column that way, 0.5 with two registers and 0.7 with eight.
template <class T, class Step>
void for_columns(Range columns, Step step)
{
    Index j = columns.begin;
    const auto take = [&]<class V>(V) {
        for (; columns.end - j >= width<V>; j += width<V>) step.template operator()<V>(j);
    };
    take(Block<T, 4>());
    take(Block<T, 1>());
    if constexpr (sizeof(T) < 16) take(T());
}

/// Calls step(i, row(i), columns of each operand) for every row and column. In row-major storage all columns take their
/// turn at a row, so that the sparse row is prepared once and stays in the cache. Callers are FLATTEN: a step
/// that isn't inlined takes twice as long.
template <bool row_major, class Row, class Step, class... T>
void for_rows(Range rows, Range columns, Row row, Step step, Dense<row_major, T>... operands)
{
    using Number = std::common_type_t<std::remove_const_t<T>...>;
    if constexpr (row_major) {
        for (Index i = rows.begin; i < rows.end; ++i) {
            const auto prepared = row(i);
            for_columns<Number>(columns,
                                [&]<class V>(Index j) { step(i, prepared, operands.template columns<V>(j)...); });
        }
    } else {
        for_columns<Number>(columns, [&]<class V>(Index j) {
            for (Index i = rows.begin; i < rows.end; ++i) step(i, row(i), operands.template columns<V>(j)...);
        });
    }
}
template <class Row, class Step, class... T>
void for_rows(Range rows, One, Row row, Step step, Dense<false, T>... vectors)
{
    for (Index i = rows.begin; i < rows.end; ++i)
        step(i, row(i), vectors.template columns<Single<std::remove_const_t<T>>>(0)...);
}

}  // namespace zyn::spblas
