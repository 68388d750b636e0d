// An operand of the sparse arithmetic: compressed rows that count from 1, sorted in place or transposed into a buffer.
#pragma once

#include "core/core.h"
#include "serv/work_buffer.h"
#include "spblas/counting_sort.h"
#include "spblas/dense.h"

namespace zyn::spblas {

inline constexpr int no_memory = -1;  // what a routine reports then, without doing anything

/// How each product enters a sum. Callers compare bits.
struct PartByPart {  // a complex product's two terms are added one after the other; the first product stands alone
    template <class T>
    static constexpr T start = number<T>(Real<T>(-0.0), Real<T>(-0.0));
    template <class T>
    static T add(T sum, T a, T b)
    {
        if constexpr (Complex<T>)
            return {a.re * b.re + sum.re - a.im * b.im, a.im * b.re + sum.im + a.re * b.im};
        else
            return sum + a * b;
    }
};
struct Whole {  // from +0
    template <class T>
    static constexpr T start = T();
    template <class T>
    static T add(T sum, T a, T b)
    {
        return sum + a * b;
    }
};

template <class T, class Int>
struct Rows {
    T* values;
    Int* columns;
    const Int* starts;

    /// Where the entries of row i lie; both count from 0.
    Range operator()(Index i) const { return {starts[i] - Index(1), starts[i + 1] - Index(1)}; }
};

/// Merges two sorted runs that lie side by side, without further memory: what belongs before the middle changes places
/// with what belongs behind it, then both halves are done the same way.
template <class T, class Int>
void merge_neighbours(Int* columns, T* values, Index begin, Index middle, Index end)
{
    while (begin < middle && middle < end && columns[middle - 1] > columns[middle]) {
        Index left, right;  // where the two runs are cut
        if (middle - begin > end - middle) {
            left = begin + (middle - begin) / 2;
            right = std::lower_bound(columns + middle, columns + end, columns[left]) - columns;
        } else {
            right = middle + (end - middle - 1) / 2;
            left = std::upper_bound(columns + begin, columns + middle, columns[right]) - columns;
            ++right;
        }
        std::rotate(columns + left, columns + middle, columns + right);
        std::rotate(values + left, values + middle, values + right);
        const Index cut = left + (right - middle);
        merge_neighbours(columns, values, begin, left, cut);
        begin = cut;
        middle = right;
    }
}

/// Sorts entries by column; those in the same column keep their order.
template <class T, class Int>
void sort_entries(Int* columns, T* values, Index count)
{
    constexpr Index run = 32;  // runs of so many are sorted by insertion, then merged two by two
    for (Index begin = 0; begin < count; begin += run)
        for (Index p = begin + 1; p < std::min(begin + run, count); ++p) {
            const Int column = columns[p];
            const T value = values[p];
            Index q = p;
            for (; q > begin && columns[q - 1] > column; --q) {
                columns[q] = columns[q - 1];
                values[q] = values[q - 1];
            }
            columns[q] = column;
            values[q] = value;
        }
    for (Index size = run; size < count; size *= 2)
        for (Index begin = 0; begin + size < count; begin += 2 * size)
            merge_neighbours(columns, values, begin, begin + size, std::min(begin + 2 * size, count));
}

/// Only complex routines read their argument conj.
template <class T, class Int>
bool wants_conjugate(const Int* conj)
{
    return Complex<T> && *conj != 0;
}

template <class T, class Int>
void sort_row(const Rows<T, Int>& a, Index i)
{
    const Range row = a(i);
    sort_entries(a.columns + row.begin, a.values + row.begin, row.end - row.begin);
}

/// Room for the transpose of a matrix with m rows and n columns, false where there is no memory.
template <class T, class Int>
class Transposed {
public:
    Transposed(Index m, Index n, const Int* starts)
        : m(m), n(n), entries(count(m, starts)), buffer(entries * (sizeof(T) + sizeof(Int)) + (n + 1) * sizeof(Int))
    {
    }
    explicit operator bool() const { return zyn_serv_check_ptr(buffer.get(), "csr_tr") == 0; }

    /// Entries outside the columns are left out. Without values only the pattern counts.
    Rows<const T, const Int> of(const T* values, const Int* columns, const Int* starts, bool conjugate)
    {
        T* const to = static_cast<T*>(buffer.get());
        Int* const to_columns = reinterpret_cast<Int*>(to + entries);
        Int* const to_starts = to_columns + entries;
        transpose<T, Int>(m, n, {values, columns, starts, 1}, {values ? to : nullptr, to_columns, to_starts, 1});
        if constexpr (Complex<T>)
            for (T* x = to; values && conjugate && x < to + to_starts[n] - 1; ++x) x->im = 0 - x->im;
        return {to, to_columns, to_starts};
    }

private:
    /// Rounded up, so that the arrays that follow are aligned.
    static Index count(Index m, const Int* starts)
    {
        Index sum = 0;
        for (Index i = 0; i < m; ++i) sum += std::max<Index>(Index(starts[i + 1]) - starts[i], 0);
        return (sum + 3) / 4 * 4;
    }

    const Index m, n, entries;
    const WorkBuffer buffer;
};

}  // namespace zyn::spblas
