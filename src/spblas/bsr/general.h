// y += alpha op(A) x with all blocks of a real matrix, whose blocks have up to 6 rows.
#pragma once

#include <algorithm>

#include "spblas/bsr/matrix.h"
#include "spblas/bsr/segment.h"
#include "spblas/bsr/stored_row.h"

namespace zyn::spblas {

template <bool by_columns, class T, class Int, Index size, class Factor>
struct GeneralProduct {
    using Rows = Segment<T, size>;

    Bsr<T, Int> a;
    Index rows;  // of blocks
    Factor alpha;
    const T* x;
    T* y;

    template <bool columns>
    ALWAYS_INLINE void add(Rows& sum, Index p, const T* from) const
    {
        const Index ahead = columns == by_columns ? 12288 : 6144;  // two rows at once are through with it sooner
        sum.template add_product<columns>(block(a.values, p, std::integral_constant<Index, size>(), ahead), from,
                                          alpha);
    }

    /// The additions to a row wait for each other, so two block rows go side by side.
    ALWAYS_INLINE void direct() const
    {
        for (Index i = 0; i < rows; i += 2) {
            const bool two = i + 1 < rows;
            T *const y_0 = y + i * size, *const y_1 = y_0 + size;
            Rows first = Rows::from(y_0), second;
            if (two) second = Rows::from(y_1);
            auto [p, p_end] = a(i);
            auto [q, q_end] = two ? a(i + 1) : Range{0, 0};
            for (; p < p_end && q < q_end; ++p, ++q) {
                add<by_columns>(first, p, x + a.column(p) * size);
                add<by_columns>(second, q, x + a.column(q) * size);
            }
            for (; p < p_end; ++p) add<by_columns>(first, p, x + a.column(p) * size);
            for (; q < q_end; ++q) add<by_columns>(second, q, x + a.column(q) * size);
            first.store_to(y_0);
            if (two) second.store_to(y_1);
        }
    }

    ALWAYS_INLINE void transposed() const
    {
        for (Index i = 0; i < rows; ++i) {
            const Range row = a(i);
            if (row.begin >= row.end) continue;  // x may end before empty rows
            T x_i[size];
            std::copy_n(x + i * size, size, x_i);
            for (Index p = row.begin; p < row.end; ++p) {
                T* const y_j = y + a.column(p) * size;
                Rows sum = Rows::from(y_j);
                add<!by_columns>(sum, p, x_i);
                sum.store_to(y_j);
            }
        }
    }
};

template <bool by_columns, class T, class Int, Index size>
void multiply_general(bool transposed, const Bsr<T, Int>& a, Index rows, std::integral_constant<Index, size>, T alpha,
                      const T* x, T* y)
{
    // In a function of its own: inlined among other sizes, a block of 4 rows takes 1.5 times as long.
    const auto run = [&]<class Factor>(Factor factor) __attribute__((noinline))
    {
        const GeneralProduct<by_columns, T, Int, size, Factor> product = {a, rows, factor, x, y};
        transposed ? product.transposed() : product.direct();
    };
    alpha == 1 ? run(NoFactor()) : run(alpha);
}

}  // namespace zyn::spblas
