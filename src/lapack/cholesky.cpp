// A = L L^H for a small positive definite matrix, a column at a time. The upper triangle's U = L^H is the same
// computation with rows and columns exchanged.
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
    reciprocal = 1 / root;
    return positive;
}

/// Rows first … last-1 of column j, less the columns before it times their elements of row j, and divided by the
/// diagonal element. Four registers go side by side, so that their differences need not wait for each other.
template <class T>
struct Column {
    T* a;
    Index lda, j;

    template <class V, int registers>
    ALWAYS_INLINE void finish(Index i, Real<T> reciprocal) const
    {
        constexpr Index length = elements<V, T>;
        V sum[registers];
        each<registers>([&](auto r) ALWAYS_INLINE { sum[r] = load_at<V>(a + j * lda, i + r * length); });
        for (const T *column = a, *end = a + j * lda; column != end; column += lda) {
            const V factor = fill_with<V>(conj(column[j]));
            each<registers>(
                [&](auto r) ALWAYS_INLINE { sum[r] = sum[r] - product(load_at<V>(column, i + r * length), factor); });
        }
        each<registers>([&](auto r)
                            ALWAYS_INLINE { store_at(a + j * lda, i + r * length, times(reciprocal, sum[r])); });
    }
    template <class V>
    static V times(Real<T> factor, V x)
    {
        if constexpr (requires { x.parts; })
            return {fill(factor) * x.parts};
        else if constexpr (std::is_same_v<V, T>)
            return factor * x;
        else
            return fill(factor) * x;
    }
};

template <class T>
void factorize_lower(Index n, T* a, Index lda, Index* info)
{
    for (Index j = 0; j < n; ++j) {
        Real<T> square = 0;
        for (Index l = 0; l < j; ++l) square += real(conj(a[j + l * lda]) * a[j + l * lda]);
        Real<T> reciprocal;
        if (!take_root(a[j + j * lda], square, reciprocal)) {
            *info = j + 1;
            return;
        }
        const Column<T> column = {a, lda, j};
        constexpr Index length = elements<Pack<T>, T>;
        Index i = j + 1;
        for (; n - i >= 4 * length; i += 4 * length) column.template finish<Pack<T>, 4>(i, reciprocal);
        for (; n - i >= length; i += length) column.template finish<Pack<T>, 1>(i, reciprocal);
        for (; i < n; ++i) column.template finish<T, 1>(i, reciprocal);
    }
}

/// U's rows follow from sums down its columns, of which four share a pass.
template <class T>
void factorize_upper(Index n, T* a, Index lda, Index* info)
{
    for (Index j = 0; j < n; ++j) {
        const T* const own = a + j * lda;
        const auto sums = [&]<int count>(Index i, T(&sum)[count]) {
            const T* column[count];
            for (int c = 0; c < count; ++c) column[c] = a + (i + c) * lda;
            add_products<sums_in_registers(kind_of<T>, 0), Pack<T>, true>(0, j, column, own, sum);
        };
        T square[1] = {};
        sums(j, square);
        Real<T> reciprocal;
        if (!take_root(a[j + j * lda], real(square[0]), reciprocal)) {
            *info = j + 1;
            return;
        }
        const auto finish = [&]<int count>(Index i, std::integral_constant<int, count>) {
            T sum[count] = {};
            sums(i, sum);
            for (int c = 0; c < count; ++c) {
                T& x = a[j + (i + c) * lda];
                x = reciprocal * (x - conj(sum[c]));
            }
        };
        Index i = j + 1;
        for (; n - i >= 4; i += 4) finish(i, std::integral_constant<int, 4>());
        for (; i < n; ++i) finish(i, std::integral_constant<int, 1>());
    }
}

}  // namespace

}  // namespace zyn::lapack

#define DEFINE(p)                                                                                                   \
    ZYN_EXPORT void zyn_lapack_ps_##p##potrf_l_small(const char*, const int64_t* n, zyn_##p* a, const int64_t* lda, \
                                                     int64_t* info)                                                 \
    {                                                                                                               \
        zyn::lapack::factorize_lower(*n, a, *lda, info);                                                            \
    }                                                                                                               \
    ZYN_EXPORT void zyn_lapack_ps_##p##potrf_u_small(const char*, const int64_t* n, zyn_##p* a, const int64_t* lda, \
                                                     int64_t* info)                                                 \
    {                                                                                                               \
        zyn::lapack::factorize_upper(*n, a, *lda, info);                                                            \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
