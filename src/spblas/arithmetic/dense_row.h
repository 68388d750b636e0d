// A row of a sparse result while it grows: a sum for each column, and a list of the columns that it has.
#pragma once

#include <algorithm>
#include <bit>
#include <utility>

#include "base/inline.h"
#include "base/scalar.h"
#include "serv/work_buffer.h"

namespace zyn::spblas {

template <class T, class Int>
class DenseRow {
public:
    T* sums;       // by column, counted from 1
    Int* columns;  // the list

    /// For columns 1..n, whose sums begin at `start`; a row that is only counted has none. False where there is no
    /// memory.
    DenseRow(Index n, T start, bool has_sums)
        : start(start),
          size(std::max<Index>(n, 0) / 2 * 2 + 2),
          buffer((size / 63 + levels) * 8 + size * (sizeof(T) + 2 * sizeof(Int)))
    {
        if (!*this) return;
        auto* words = static_cast<std::uint64_t*>(buffer.get());
        std::fill_n(words, size / 63 + levels, 0);  // 1/64 + 1/64² + … < 1/63
        for (Index count = size; auto& set : sets) {
            set = words;
            words += (count /= 64) + 1;
        }
        sums = reinterpret_cast<T*>(words);
        columns = reinterpret_cast<Int*>(sums + size);
        last_row = columns + size;
        if (has_sums) std::fill_n(sums, size, start);
        std::fill_n(last_row, size, Int(0));
    }
    explicit operator bool() const { return static_cast<bool>(buffer); }

    /// Puts a column at the list's end, unless row i has it already.
    void list(Int column, Index i, Index& count)
    {
        const Int row = static_cast<Int>(i + 1);
        columns[count] = column;
        count += last_row[column] != row;
        last_row[column] = row;
    }

    /// Calls visit(column, sum) for the listed columns in their order, and makes way for the next row. Inlined it takes
    /// up to a quarter longer, for want of registers.
    template <class Visit>
    [[gnu::noinline]] void take(Index count, Visit visit)
    {
        for (Index k = 0; k < count; ++k) mark<0>(columns[k]);
        Index w = 0;
        while (count > 0)
            take_word<levels - 1>(w++, [&](Index column) {
                visit(static_cast<Int>(column), std::exchange(sums[column], start));
                --count;
            });
    }

private:
    /// The order comes from sets of bits: one for the columns, and above each set one that tells which of its words
    /// have bits. A word of the last one stands for 16 million columns, so that no row walks over those that it lacks.
    /// With std::sort a whole product takes 3 to 6 times as long.
    static constexpr int levels = 4;

    template <int level>
    ALWAYS_INLINE inline void mark(std::uint64_t place)  // unsigned: shifts in place of divisions
    {
        std::uint64_t& bits = sets[level][place / 64];
        if constexpr (level + 1 < levels)
            if (bits == 0) mark<level + 1>(place / 64);
        bits |= std::uint64_t(1) << (place % 64);
    }

    template <int level, class Visit>
    ALWAYS_INLINE inline void take_word(Index w, Visit visit)
    {
        for (std::uint64_t bits = std::exchange(sets[level][w], 0); bits != 0; bits &= bits - 1) {
            const Index place = w * 64 + std::countr_zero(bits);
            if constexpr (level == 0)
                visit(place);
            else
                take_word<level - 1>(place, visit);
        }
    }

    const T start;
    const Index size;  // even, so that what follows an array is aligned
    const WorkBuffer buffer;
    std::uint64_t* sets[levels];
    Int* last_row;  // that had the column, counted from 1
};

}  // namespace zyn::spblas
