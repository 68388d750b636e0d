// A matrix of square blocks in compressed rows, as the kernels read it.
#pragma once

#include <type_traits>

#include "base/inline.h"
#include "spblas/compressed_rows.h"

namespace zyn::spblas {

template <class T, class Int>
struct Bsr : CompressedRows<Int> {
    const T* values;
    Index size;  // rows and columns of a block

    Bsr(Index size, const T* values, const Int* indx, const Int* pntrb, const Int* pntre, Index base)
        : CompressedRows<Int>(indx, pntrb, pntre, base), values(values), size(size)
    {
    }
};

/// Calls step(size), for 1 to 6 rows with the size as a constant.
template <class Step>
void with_size(Index size, Step step)
{
    switch (size) {
        case 1:
            return step(std::integral_constant<Index, 1>());
        case 2:
            return step(std::integral_constant<Index, 2>());
        case 3:
            return step(std::integral_constant<Index, 3>());
        case 4:
            return step(std::integral_constant<Index, 4>());
        case 5:
            return step(std::integral_constant<Index, 5>());
        case 6:
            return step(std::integral_constant<Index, 6>());
        default:
            return step(size);
    }
}

/// Block p, while one that comes soon is fetched. `size` may be a constant.
template <class T, class Size>
ALWAYS_INLINE inline const T* block(const T* values, Index p, Size size, Index ahead = 6144)
{
    const T* first = values + p * size * size;
    for (Index byte = 0; byte < static_cast<Index>(size * size * sizeof(T)); byte += 64)
        __builtin_prefetch(reinterpret_cast<const char*>(first) + ahead + byte);
    return first;
}

/// Calls step(row, column, block) for the blocks of some rows.
template <class T, class Int, class Size, class Step>
ALWAYS_INLINE inline void for_blocks(const Bsr<T, Int>& a, Index rows, Size size, Step step)
{
    for (Index i = 0; i < rows; ++i) {
        const Range row = a(i);
        for (Index p = row.begin; p < row.end; ++p) step(i, a.column(p), block(a.values, p, size));
    }
}

}  // namespace zyn::spblas
