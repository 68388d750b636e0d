// y := A x over a range of block rows, without alpha. Blocks lie by columns: zyn_spblas_?bsr1ng__f__gemvout_par.
//
// The order of additions depends on the kind of numbers, the size of the blocks and the width of the integers.
#include <algorithm>
#include <array>

#include "base/export.h"
#include "spblas/bsr/matrix.h"
#include "spblas/bsr/segment.h"
#include "spblas/bsr/stored_row.h"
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
template <bool wide, class T, std::size_t size>
ALWAYS_INLINE inline void add_small(std::array<T, size>& sums, const T* a, const T* x)
{
#pragma GCC unroll 6
    for (Index r = 0; r < Index(size); ++r) {
        const Index first = first_column(size, r);
        T sum = a[first * size + r] * x[first];
#pragma GCC unroll 6
        for (Index k = 1; k < Index(size); ++k) {
            const Index c = (first + k) % size;
            sum = add_singly(sum, x[c], a[c * size + r]);
        }
        sums[r] += sum;
    }
}

/// Of the products of column c those left of the block's diagonal, from row 2 on, or the others. In place of the rest
/// stands -0, which changes no sum.
template <bool left, class T, Index size>
ALWAYS_INLINE inline Segment<T, size> beside_diagonal(Segment<T, size> products, Index c)
{
#pragma GCC unroll 3
    for (Index r = 0; r < products.count; ++r)
        products.part[r] = collect<T>([&](Index k) {
            const Index row = r * lanes<T> + k;
            return (row > 1 && c < row) == left ? products.part[r][k] : T(-0.0);
        });
    return products;
}

/// The same for real numbers. With 64-bit integers and 3 to 5 rows, the products left of the block's diagonal meet
/// first; in registers a block of 4 rows takes three quarters of the time that it takes row by row.
template <bool wide, class T, Index size>
ALWAYS_INLINE inline void add_small(Segment<T, size>& sums, const T* a, const T* x)
{
    if constexpr (wide && size >= 3 && size <= 5) {
        Segment<T, size> left(-0.0), products[size];
#pragma GCC unroll 5
        for (Index c = 0; c < size; ++c) {
            products[c] = x[c] * Segment<T, size>::from(a + c * size);
            left += beside_diagonal<true>(products[c], c);
        }
        sums += left;
#pragma GCC unroll 5
        for (Index c = 0; c < size; ++c) sums += beside_diagonal<false>(products[c], c);
    } else {
        sums.template add_product<true>(a, x, NoFactor());
    }
}

/// The same for any size, straight in y. From registers, complex numbers take half the time in single precision.
template <bool wide, class T>
void add_large(Index size, const T* a, const T* x, T* y)
{
    for (Index c = 0; c < size; ++c)
        if constexpr (Complex<T> && wide)
            in_steps<T>(size, [&]<Index rows>(Index r) {
                const auto sum = load_rows<rows>(y + r), a_c = load_rows<rows>(a + c * size + r), x_c = fill(x[c]);
                const auto first = real_parts(a_c) * x_c, second = imaginary_parts(a_c) * swap_parts(x_c);
                store_rows<rows>(y + r, c % 2 ? sum + subtract_add(first, second) : subtract_add(sum + first, second));
            });
        else
            for (Index r = 0; r < size; ++r) y[r] += a[c * size + r] * x[c];
}

template <class T, class Int>
void gemv(const Int* first, const Int* last, const void*, const Int* lb, const T*, const T* val, const Int* indx,
          const Int* pntrb, const Int* pntre, const T* x, T* y)
{
    constexpr bool wide = sizeof(Int) == 8;
    if (*last < *first || *lb < 1) return;
    with_size(*lb, [&]<class Size>(Size size) {
        constexpr bool small = !std::is_same_v<Size, Index> && !std::is_same_v<Size, std::integral_constant<Index, 1>>;
        // Blocks of 2 to 6 rows don't read pntre: a row ends where the next one begins.
        const CompressedRows<Int> a(indx, pntrb, small ? pntrb + 1 : pntre, 1);
        for (Index i = *first - Index(1); i < *last; ++i) {
            const Range row = a(i);
            T* y_i = y + i * size;
            if constexpr (small) {
                std::conditional_t<Complex<T>, std::array<T, Size::value>, Segment<T, Size::value>> sums = {};
                for (Index p = row.begin; p < row.end; ++p)
                    add_small<wide>(sums, block(val, p, size), x + a.column(p) * size);
                if constexpr (Complex<T>)
                    std::copy(sums.begin(), sums.end(), y_i);
                else
                    sums.store_to(y_i);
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

#define ROUTINES(p, Int, width)                                                          \
    ZYN_EXPORT void zyn_spblas_##width##p##bsr1ng__f__gemvout_par(ZYN_BSR_RANGE(p, Int)) \
    {                                                                                    \
        gemv(first, last, unused, lb, alpha, val, indx, pntrb, pntre, x, y);             \
    }
ZYN_ALL_TYPES(ROUTINES)
