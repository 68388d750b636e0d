// A row of a sparse result while it grows: a sum for each column, and a list of the columns that it has.
#pragma once

#include <algorithm>
#include <bit>
#include <utility>

#include "base/scalar.h"
#include "core/core.h"
#include "serv/work_buffer.h"

namespace zyn::spblas {

template <class T, class Int>
class DenseRow {
public:
    T* sums;       // by column, counted from 1
    Int* columns;  // the list

    /// For columns 1..n, whose sums begin at `start`. False where there is no memory.
    DenseRow(Index n, T start)
        : start(start),
          size(std::max<Index>(n, 0) / 2 * 2 + 2),
          buffer((words() + tops()) * 8 + size * (sizeof(T) + 2 * sizeof(Int)))
    {
        if (!*this) return;
        word = static_cast<std::uint64_t*>(buffer.get());
        top = word + words();
        sums = reinterpret_cast<T*>(top + tops());
        columns = reinterpret_cast<Int*>(sums + size);
        last_row = columns + size;
        std::fill_n(word, words() + tops(), 0);
        std::fill_n(sums, size, start);
        std::fill_n(last_row, size, Int(0));
    }
    explicit operator bool() const { return zyn_serv_check_ptr(buffer.get(), "mcsr") == 0; }

    /// Puts a column at the list's end, unless row i has it already.
    void list(Int column, Index i, Index& count)
    {
        const Int row = static_cast<Int>(i + 1);
        columns[count] = column;
        count += last_row[column] != row;
        last_row[column] = row;
    }

    /// Calls visit(column, sum) for the listed columns in their order, and makes way for the next row. The order comes
    /// from a set of bits and a smaller one that tells where its bits are. With std::sort a whole product takes 3 to 6
    /// times as long.
    template <class Visit>
    void take(Index count, Visit visit)
    {
        for (Index k = 0; k < count; ++k) {
            const std::uint64_t column = columns[k];  // shifts in place of divisions
            std::uint64_t& bits = word[column / 64];
            if (bits == 0) top[column / 4096] |= std::uint64_t(1) << (column / 64 % 64);
            bits |= std::uint64_t(1) << (column % 64);
        }
        for (Index t = 0; count > 0; ++t)
            for (std::uint64_t in_use = std::exchange(top[t], 0); in_use != 0; in_use &= in_use - 1) {
                const Index w = t * 64 + std::countr_zero(in_use);
                for (std::uint64_t bits = std::exchange(word[w], 0); bits != 0; bits &= bits - 1, --count) {
                    const Index column = w * 64 + std::countr_zero(bits);
                    visit(static_cast<Int>(column), std::exchange(sums[column], start));
                }
            }
    }

private:
    Index words() const { return size / 64 + 1; }
    Index tops() const { return size / 4096 + 1; }

    const T start;
    const Index size;  // even, so that what follows an array is aligned
    const WorkBuffer buffer;
    std::uint64_t *word, *top;
    Int* last_row;  // that had the column, counted from 1
};

}  // namespace zyn::spblas
