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
template <Index largest = 6, class Step>
void with_size(Index size, Step step)
{
    if constexpr (largest == 0)
        step(size);
    else if (size == largest)
        step(std::integral_constant<Index, largest>());
    else
        with_size<largest - 1>(size, step);
}

/// Has `count` numbers fetched that lie `ahead` bytes behind the first of these.
template <class T>
ALWAYS_INLINE inline void fetch(const T* first, Index count, Index ahead = 6144)
{
    for (Index byte = 0; byte < static_cast<Index>(count * sizeof(T)); byte += 64)
        __builtin_prefetch(reinterpret_cast<const char*>(first) + ahead + byte);
}

/// Block p, while one that comes soon is fetched. `size` may be a constant.
template <class T, class Size>
ALWAYS_INLINE inline const T* block(const T* values, Index p, Size size, Index ahead = 6144)
{
    const T* first = values + p * size * size;
    fetch(first, size * size, ahead);
    return first;
}

}  // namespace zyn::spblas
