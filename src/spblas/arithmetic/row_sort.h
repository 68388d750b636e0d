// Rows sorted by column in place, without further memory. Entries in the same column keep their order.
#pragma once

#include <algorithm>

#include "spblas/arithmetic/operands.h"

namespace zyn::spblas {

/// Merges two sorted runs that lie side by side: what belongs before the middle changes places with what belongs behind
/// it, then both halves are done the same way.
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

template <class T, class Int>
void sort_row(const Rows<T, Int>& a, Index i)
{
    const Range row = a(i);
    sort_entries(a.columns + row.begin, a.values + row.begin, row.end - row.begin);
}

template <class T, class Int>
void sort_rows(const Rows<T, Int>& a, Range rows)
{
    for (Index i = rows.begin; i < rows.end; ++i) sort_row(a, i);
}

}  // namespace zyn::spblas
