// y := A x over a range of block rows, whose blocks lie by columns: zyn_spblas_?bsr1ng__f__gemvout_par.
//
// The order of additions depends on the kind of numbers, the size of the blocks and the width of the integers.
#include <algorithm>

#include "base/export.h"
#include "spblas/bsr/matrix.h"
#include "zyn/spblas_bsr.h"

namespace zyn::spblas {
namespace {

/// sum + a x, the products of the parts added one by one.
template <class T>
T add_singly(T sum, T a, T x)
{
    return {(sum.re + a.re * x.re) - a.im * x.im, (sum.im + a.re * x.im) + a.im * x.re};
}

/// The column with which a row of a block begins its sum; it goes round from there.
constexpr Index first_column(Index size, Index row)
{
    constexpr Index three[] = {1, 0, 1}, four[] = {0, 1, 3, 0};
    return size == 3 ? three[row] : size == 4 ? four[row] : size == 5 ? row : 0;
}

/// sums += M x for a block of 2 to 6 rows.
template <bool wide, Index size, class T>
ALWAYS_INLINE inline void add_small(T (&sums)[size], const T* a, const T* x)
{
    if constexpr (Complex<T>) {
#pragma GCC unroll 6
        for (Index r = 0; r < size; ++r) {
            const Index first = first_column(size, r);
            T sum = a[first * size + r] * x[first];
#pragma GCC unroll 6
            for (Index k = 1; k < size; ++k) {
                const Index c = (first + k) % size;
                sum = add_singly(sum, x[c], a[c * size + r]);
            }
            sums[r] += sum;
        }
    } else {
        // With 64-bit integers and 3 to 5 rows, the products left of the block's diagonal meet first.
        constexpr bool left_first = wide && size >= 3 && size <= 5;
#pragma GCC unroll 6
        for (Index r = 0; r < size; ++r) {
            T sum = sums[r];
            Index c = 0;
            if (left_first && r > 1) {
                T left = a[r] * x[0];
#pragma GCC unroll 6
                for (c = 1; c < r; ++c) left += a[c * size + r] * x[c];
                sum += left;
            }
#pragma GCC unroll 6
            for (; c < size; ++c) sum += a[c * size + r] * x[c];
            sums[r] = sum;
        }
    }
}

/// The same for any size, straight in y.
template <bool wide, class T>
void add_large(Index size, const T* a, const T* x, T* y)
{
    for (Index c = 0; c < size; ++c)
        for (Index r = 0; r < size; ++r) {
            if constexpr (Complex<T> && wide)
                y[r] = c % 2 == 0 ? add_singly(y[r], a[c * size + r], x[c]) : y[r] + a[c * size + r] * x[c];
            else
                y[r] += a[c * size + r] * x[c];
        }
}

template <class T, class Int>
void multiply_general(const Int* first, const Int* last, const void*, const Int* lb, const T*, const T* val,
                      const Int* indx, const Int* pntrb, const Int* pntre, const T* x, T* y)
{
    constexpr bool wide = sizeof(Int) == 8;
    if (*last < *first || *lb < 1) return;
    with_size(*lb, [&]<class Size>(Size size) {
        constexpr bool small = !std::is_same_v<Size, Index>;
        // Small blocks don't read pntre: a row ends where the next one begins.
        const CompressedRows<Int> a(indx, pntrb, small ? pntrb + 1 : pntre, 1);
        for (Index i = *first - Index(1); i < *last; ++i) {
            const Range row = a(i);
            T* y_i = y + i * size;
            if constexpr (small) {
                T sums[Size::value] = {};
                for (Index p = row.begin; p < row.end; ++p)
                    add_small<wide>(sums, block(val, p, size), x + a.column(p) * size);
                std::copy_n(sums, Size::value, y_i);
            } else {
                std::fill_n(y_i, size, T{});
                for (Index p = row.begin; p < row.end; ++p)
                    add_large<wide>(size, block(val, p, size), x + a.column(p) * size, y_i);
            }
        }
    });
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define ZYN_GENERAL(p, Int, width)                                                       \
    ZYN_EXPORT void zyn_spblas_##width##p##bsr1ng__f__gemvout_par ZYN_BSR_MV(p, Int)     \
    {                                                                                    \
        multiply_general(first, last, unused, lb, alpha, val, indx, pntrb, pntre, x, y); \
    }

ZYN_GENERAL(s, int64_t, )
ZYN_GENERAL(d, int64_t, )
ZYN_GENERAL(c, int64_t, )
ZYN_GENERAL(z, int64_t, )
ZYN_GENERAL(s, int32_t, lp64_)
ZYN_GENERAL(d, int32_t, lp64_)
ZYN_GENERAL(c, int32_t, lp64_)
ZYN_GENERAL(z, int32_t, lp64_)
