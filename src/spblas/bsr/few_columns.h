// A few columns of a dense matrix side by side in registers, row by row.
#pragma once

#include "base/each.h"
#include "spblas/rows.h"

namespace zyn::spblas {

/// A dense matrix that lies row by row, or column by column.
template <bool by_columns, class T>
struct Operand {
    T* first;
    Index ld;

    T* row(Index i) const { return first + (by_columns ? i : i * ld); }
    Operand from_column(Index q) const { return {first + (by_columns ? q * ld : q), ld}; }
};

/// The first `count` columns of a matrix. Behind the last one a row holds zeros.
template <Index count, bool by_columns, class T>
struct FewColumns : Operand<by_columns, T> {
    using Number = std::remove_const_t<T>;
    static constexpr int full = count / per_register<T>, rest = count % per_register<T>;
    using Row = Block<Number, full + (rest > 0)>;

    ALWAYS_INLINE Row load(Index i) const
    {
        const T* p = this->row(i);
        const Index step = by_columns ? this->ld : 1;
        Row row;
        each<full>([&](auto r) ALWAYS_INLINE {
            const T* from = p + r * per_register<T> * step;
            row.part[r] = by_columns ? load_apart<typename Row::Register>(from, step) : load_neighbours(from);
        });
        p += full * per_register<T> * step;
        if constexpr (rest == 1)
            row.part[full] = load_rows<1>(p);
        else if constexpr (rest > 1)
            row.part[full] = Lanes<Number>{p[0], p[step], rest > 2 ? p[2 * step] : 0, 0};
        return row;
    }

    ALWAYS_INLINE void store(Index i, Row row) const
    {
        T* p = this->row(i);
        const Index step = by_columns ? this->ld : 1;
        each<full>([&](auto r) ALWAYS_INLINE {
            T* to = p + r * per_register<T> * step;
            if constexpr (by_columns)
                store_apart(to, step, row.part[r]);
            else
                store_rows<per_register<T>>(to, row.part[r]);
        });
        p += full * per_register<T> * step;
        if constexpr (rest == 1)
            store_rows<1>(p, row.part[full]);
        else
            each<rest>([&](auto k) ALWAYS_INLINE { p[k * step] = row.part[full][int(k)]; });
    }
};

/// Calls step<count>(first) for n columns: `most` at once, then 8, then all that are left. In smaller steps 7 columns
/// take longer than 8, and 15 twice as long as 16.
template <Index most, class Step>
ALWAYS_INLINE inline void for_few_columns(Index n, Step step)
{
    Index q = 0;
    for (; n - q >= most; q += most) step.template operator()<most>(q);
    if constexpr (most > 8)
        for (; n - q >= 8; q += 8) step.template operator()<8>(q);
    each<(most > 8 ? 8 : most) - 1>([&](auto k) ALWAYS_INLINE {
        if (n - q == k + 1) step.template operator()<k + 1>(q);
    });
}

}  // namespace zyn::spblas
