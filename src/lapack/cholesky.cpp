// A = L L^H for a small positive definite matrix, four columns at a time. The upper triangle's U = L^H follows row by
// row, or from a copy with rows and columns exchanged.
#include <cmath>

#include "base/export.h"
#include "blas/level2/update.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

using namespace level2;

/// The diagonal element, less what the others of its row take, becomes its root, unless it is not positive.
template <class T>
bool take_root(T& diagonal, Real<T> square, Real<T>& reciprocal)
{
    const Real<T> rest = real(diagonal) - square;
    const bool positive = rest > 0;
    const Real<T> root = positive ? std::sqrt(rest) : rest;
    diagonal = number<T>(root);
    if (positive) reciprocal = 1 / root;  // a program may trap divisions by zero
    return positive;
}

template <class V>
ALWAYS_INLINE inline V square_of(V x)
{
    if constexpr (requires { x.parts; }) {
        const auto squares = x.parts * x.parts;
        return {squares + swap_parts(squares)};
    } else if constexpr (requires { x.re; }) {
        return {x.re * x.re + x.im * x.im, 0};
    } else {
        return x * x;
    }
}

/// x conj(factor). What has to be done to x alone is done once for several factors.
template <class V, class T>
ALWAYS_INLINE inline V by_conj(V x, const T& factor)
{
    if constexpr (requires { x.parts; }) {
        const auto turned = -subtract_add(decltype(x.parts){}, swap_parts(x.parts));  // -i x
        return {fill(factor.re) * x.parts + fill(factor.im) * turned};
    } else {
        return product(x, fill_with<V>(conj(factor)));
    }
}

/// Columns j, j+1, … of L, `size` of them, which share each pass over the columns before them.
template <class T, int size>
struct ColumnBlock {
    T* a;
    Index lda, j;
    Real<T> reciprocal[size] = {};  // of the diagonal elements

    /// body(c, r) for each register r of each column c.
    template <int registers, class Body>
    ALWAYS_INLINE static void for_registers(Body body)
    {
        each<size>([&](auto c) ALWAYS_INLINE { each<registers>([&](auto r) ALWAYS_INLINE { body(c, r); }); });
    }

    /// The square on the diagonal. Returns how many columns have a positive diagonal element; those after the first
    /// that has none stay as they are. Unrolled, x keeps to registers: order 32 takes a fifth less time.
    FLATTEN int finish_square()
    {
        using V = std::conditional_t<size == 1, T, Pack<T>>;
        constexpr int length = elements<V, T>, registers = size / length;
        T x[size][size] = {}, squares[size];
#pragma GCC unroll 4
        for (int c = 0; c < size; ++c)
#pragma GCC unroll 4
            for (int r = c; r < size; ++r) x[c][r] = a[j + r + (j + c) * lda];
        V sum[size][registers], square[registers] = {};
        for_registers<registers>([&](auto c, auto r) ALWAYS_INLINE { sum[c][r] = load_at<V>(x[c], r * length); });
        for (const T *row = a + j, *end = row + j * lda; row != end; row += lda) {
            for_registers<registers>([&](auto c, auto r) ALWAYS_INLINE {
                sum[c][r] = sum[c][r] - by_conj(load_at<V>(row, r * length), row[c]);
            });
            each<registers>([&](auto r)
                                ALWAYS_INLINE { square[r] = square[r] + square_of(load_at<V>(row, r * length)); });
        }
        for_registers<registers>([&](auto c, auto r) ALWAYS_INLINE { store_at(x[c], r * length, sum[c][r]); });
        each<registers>([&](auto r) ALWAYS_INLINE { store_at(squares, r * length, square[r]); });

#pragma GCC unroll 4
        for (int c = 0; c < size; ++c) {
            T* const column = a + j + (j + c) * lda;
            if (!take_root(column[c], real(squares[c]), reciprocal[c])) return c;
#pragma GCC unroll 4
            for (int r = c + 1; r < size; ++r) {
#pragma GCC unroll 4
                for (int l = 0; l < c; ++l) x[c][r] = x[c][r] - x[l][r] * conj(x[l][c]);
                column[r] = x[c][r] = reciprocal[c] * x[c][r];
                squares[r] = squares[r] + square_of(x[c][r]);
            }
        }
        return size;
    }

    /// Rows i, i+1, … below the square.
    template <class V, int registers>
    ALWAYS_INLINE void finish(Index i) const
    {
        constexpr Index length = elements<V, T>;
        V sum[size][registers];
        for_registers<registers>([&](auto c, auto r)
                                     ALWAYS_INLINE { sum[c][r] = load_at<V>(a + (j + c) * lda, i + r * length); });
        for (const T *column = a, *end = a + j * lda; column != end; column += lda)
            for_registers<registers>([&](auto c, auto r) ALWAYS_INLINE {
                sum[c][r] = sum[c][r] - by_conj(load_at<V>(column, i + r * length), column[j + c]);
            });
        for_registers<registers>([&](auto c, auto r) ALWAYS_INLINE {
            each<c>([&](auto l)
                        ALWAYS_INLINE { sum[c][r] = sum[c][r] - by_conj(sum[l][r], a[j + c + (j + l) * lda]); });
            sum[c][r] = reciprocal[c] * sum[c][r];
            store_at(a + (j + c) * lda, i + r * length, sum[c][r]);
        });
    }
    FLATTEN void finish_rows(Index i, Index n) const
    {
        constexpr Index length = elements<Pack<T>, T>, registers = Complex<T> ? 1 : 2;
        for (; n - i >= registers * length; i += registers * length) finish<Pack<T>, registers>(i);
        for (; n - i >= length; i += length) finish<Pack<T>, 1>(i);
        for (; i < n; ++i) finish<T, 1>(i);
    }
};

template <class T>
void factorize_lower(Index n, T* a, Index lda, Index* info)
{
    Index j = 0;
    const auto advance = [&]<int size>(std::integral_constant<int, size>) {
        ColumnBlock<T, size> columns = {a, lda, j};
        const int finished = columns.finish_square();
        if (finished == size) {
            columns.finish_rows(j + size, n);
            j += size;
            return true;
        }
        for (int c = 0; c < finished; ++c)
            ColumnBlock<T, 1>{a, lda, j + c, {columns.reciprocal[c]}}.finish_rows(j + size, n);
        *info = j + finished + 1;
        return false;
    };
    while (n - j >= 4)
        if (!advance(std::integral_constant<int, 4>())) return;
    while (j < n)
        if (!advance(std::integral_constant<int, 1>())) return;
}

/// The transpose of one triangle, in squares that fit into registers.
template <bool lower, class R>
FLATTEN void copy_transposed(Index n, const R* from, Index ld_from, R* to, Index ld_to)
{
    constexpr Index size = lanes<R>;
    for (Index p = 0; p < n; p += size)
        for (Index q = p; q < n; q += size) {
            const Index i = lower ? q : p, j = lower ? p : q;
            const R* const x = from + i + j * ld_from;
            R* const y = to + j + i * ld_to;
            if (p < q && q + size <= n) {
                Lanes<R> square[size];
#pragma GCC unroll 4
                for (int c = 0; c < size; ++c) square[c] = load(x + c * ld_from);
                transpose(square);
#pragma GCC unroll 4
                for (int r = 0; r < size; ++r) store(y + r * ld_to, square[r]);
            } else {
                for (Index c = 0; c < std::min(size, n - j); ++c)
                    for (Index r = 0; r < std::min(size, n - i); ++r)
                        if (lower ? i + r >= j + c : i + r <= j + c) y[c + r * ld_to] = x[r + c * ld_from];
            }
        }
}

/// U's rows follow from sums down its columns, of which some share a pass, that of the diagonal element with them.
template <class T>
void factorize_upper_by_rows(Index n, T* a, Index lda, Index* info)
{
    for (Index j = 0; j < n; ++j) {
        Real<T> reciprocal = 0;
        Index i = j;
        const auto finish = [&]<int count>(std::integral_constant<int, count>) {
            const T* column[count];
            for (int c = 0; c < count; ++c) column[c] = a + (i + c) * lda;
            T sum[count] = {};
            add_products<sums_in_registers(kind_of<T>, 0), Pack<T>, true>(0, j, column, a + j * lda, sum);
            const bool diagonal = i == j;
            if (diagonal && !take_root(a[j + j * lda], real(sum[0]), reciprocal)) return false;
            for (int c = diagonal; c < count; ++c) {
                T& x = a[j + (i + c) * lda];
                x = reciprocal * (x - conj(sum[c]));
            }
            i += count;
            return true;
        };
        bool positive = true;
        while (positive && n - i >= 6) positive = finish(std::integral_constant<int, 6>());
        while (positive && n - i >= 2) positive = finish(std::integral_constant<int, 2>());
        if (positive && i < n) positive = finish(std::integral_constant<int, 1>());
        if (!positive) {
            *info = j + 1;
            return;
        }
    }
}

template <class T>
void factorize_upper(Index n, T* a, Index lda, Index* info)
{
    // Order 32 takes three quarters of the time that way in double precision, half of it in single.
    constexpr Index most = 64;
    if constexpr (!Complex<T>)
        if (n > 4 && n <= most) {
            T copy[most * most];
            copy_transposed<false>(n, a, lda, copy, most);
            factorize_lower(n, copy, most, info);
            copy_transposed<true>(n, copy, most, a, lda);
            return;
        }
    factorize_upper_by_rows(n, a, lda, info);
}

}  // namespace

}  // namespace zyn::lapack

#define DEFINE(p)                                                                                                   \
    ZYN_EXPORT void zyn_lapack_ps_##p##potrf_l_small(const char*, const int64_t* n, zyn_##p* a, const int64_t* lda, \
                                                     int64_t* info)                                                 \
    {                                                                                                               \
        if (*n < 1) return;                                                                                         \
        zyn::lapack::factorize_lower(*n, a, *lda, info);                                                            \
    }                                                                                                               \
    ZYN_EXPORT void zyn_lapack_ps_##p##potrf_u_small(const char*, const int64_t* n, zyn_##p* a, const int64_t* lda, \
                                                     int64_t* info)                                                 \
    {                                                                                                               \
        if (*n < 1) return;                                                                                         \
        zyn::lapack::factorize_upper(*n, a, *lda, info);                                                            \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
