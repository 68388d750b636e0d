// A := alpha x y^H + conj(alpha) y x^H + A on one triangle, full or packed. Where both elements of x and y are 0 a
// column stays as it is, but for the imaginary part of its diagonal element, which becomes 0 in every column.
//
// An element takes its two products one after the other ("a01") or their sum ("01a").
#include <cmath>

#include "base/export.h"
#include "base/option.h"
#include "blas/level2/update.h"
#include "zyn/blas_level2.h"

namespace zyn::level2 {

namespace {

template <class T, class X>
void add_to_column(bool upper, Index first, Index last, T* column, X x, X y, T t, T u)
{
    const auto add = [&]<Order order>(Index from, Index to) {
        add_two_multiples<order, 1>(from, to, {column}, x, y, {t}, {u});
    };
    Index i = first;
    if constexpr (std::is_same_v<T, double> && !std::is_pointer_v<X>) {
        // Strided vectors in double precision: six of the eight elements of each step take the sum.
        if (last - first >= 9 && reinterpret_cast<std::uintptr_t>(column + first) % 8 == 0) {
            i += elements_to_boundary(column + first);
            add.template operator()<"a01">(first, i);
            for (; last - i >= 8; i += 8) {
                add.template operator()<"a01">(i, i + 2);
                add.template operator()<"01a">(i + 2, i + 8);
            }
        }
    } else if constexpr (std::is_same_v<T, zyn_z> && !std::is_pointer_v<X>) {
        if (upper) return add.template operator()<"01a">(first, last);
    }
    add.template operator()<"a01">(i, last);
}

template <class T, class X>
void add_to_triangle(bool upper, Index n, T alpha, X x, X y, Columns<T> a)
{
    for (Index j = 0; j < n; ++j) {
        T* const column = a[j];
        const bool changes = x[j] != T() || y[j] != T();
        const T t = alpha * conj(y[j]), u = conj(alpha * x[j]);
        if constexpr (Complex<T>) {
            if (changes) add_to_column(upper, upper ? 0 : j + 1, upper ? j : n, column, x, y, t, u);
            const auto re = [](T p, T q) { return p.re * q.re - p.im * q.im; };
            column[j] = {changes ? (column[j].re + re(x[j], t)) + re(y[j], u) : column[j].re, 0};
        } else if (changes) {
            add_to_column(upper, upper ? 0 : j, upper ? j + 1 : n, column, x, y, t, u);
        }
    }
}

/// Contiguous real vectors, full storage: two columns that both change take the sums of their products, except for the
/// diagonal element at the pair's outer corner. Some pairs share a pass over the rows beside them all.
template <class T>
void add_by_pairs(bool upper, Index n, T alpha, const T* x, const T* y, Columns<T> a)
{
    constexpr int many = columns_to_update<T>;
    const auto changes = [&](Index j) { return x[j] != 0 || y[j] != 0; };
    const auto add = [&]<Order order, int count>(Index j, Index first, Index last) {
        T *column[count], t[count], u[count];
        for (int c = 0; c < count; ++c) {
            column[c] = a[j + c];
            t[c] = alpha * y[j + c];
            u[c] = alpha * x[j + c];
        }
        add_two_multiples<order, count>(first, last, column, x, y, t, u);
    };
    const auto add_alone = [&](Index j, Index first, Index last) { add.template operator()<"a01", 1>(j, first, last); };
    Index j = 0, low = 0, high = n;  // the rows that are left to the pairs
    for (; j + 1 < n; j += 2) {
        if (j % many == 0) {
            Index changing = j;
            while (changing < std::min(j + many, n) && changes(changing)) ++changing;
            const bool all = changing == j + many;
            low = all && upper ? j : 0;
            high = all && !upper ? j + many : n;
            if (all) add.template operator()<"01a", many>(j, upper ? 0 : high, upper ? low : n);
        }
        if (changes(j) && changes(j + 1)) {
            add.template operator()<"01a", 2>(j, upper ? low : j + 1, upper ? j + 1 : high);
            const Index corner = upper ? j + 1 : j;
            add_alone(corner, corner, corner + 1);
        } else if (changes(j) || changes(j + 1)) {
            const Index one = changes(j) ? j : j + 1;
            add_alone(one, upper ? 0 : one, upper ? one + 1 : n);
        }
    }
    if (j == n || !changes(j)) return;
    // The last element of a lower triangle takes one doubled product, as long as that stays in range without alpha.
    const T doubled = (x[j] * 2) * y[j];
    if (!upper && std::isnormal(doubled))
        a[j][j] += doubled * alpha;
    else
        add_alone(j, upper ? 0 : j, j + 1);
}

template <bool by_pairs, class T>
void add_rank_2(bool upper, Index n, T alpha, const T* x, Index incx, const T* y, Index incy, Columns<T> a)
{
    if constexpr (by_pairs)
        if (incx == 1 && incy == 1) return add_by_pairs(upper, n, alpha, x, y, a);
    if (incx == 1 && incy == 1)
        add_to_triangle(upper, n, alpha, x, y, a);
    else
        add_to_triangle(upper, n, alpha, Vector<const T>(x, n, incx), Vector<const T>(y, n, incy), a);
}

}  // namespace

}  // namespace zyn::level2

#define DEFINE(p, by_pairs, full_name, packed_name)                                                                    \
    ZYN_EXPORT void zyn_blas_##full_name(const char* uplo, const int64_t* n, const zyn_##p* alpha, const zyn_##p* x,   \
                                         const int64_t* incx, const zyn_##p* y, const int64_t* incy, zyn_##p* a,       \
                                         const int64_t* lda)                                                           \
    {                                                                                                                  \
        if (*n < 1 || *alpha == zyn_##p()) return;                                                                     \
        using namespace zyn::level2;                                                                                   \
        add_rank_2<by_pairs>(zyn::letter(uplo) == 'U', *n, *alpha, x, *incx, y, *incy, full(a, *lda));                 \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_blas_##packed_name(const char* uplo, const int64_t* n, const zyn_##p* alpha, const zyn_##p* x, \
                                           const int64_t* incx, const zyn_##p* y, const int64_t* incy, zyn_##p* ap)    \
    {                                                                                                                  \
        if (*n < 1 || *alpha == zyn_##p()) return;                                                                     \
        using namespace zyn::level2;                                                                                   \
        const bool upper = zyn::letter(uplo) == 'U';                                                                   \
        add_rank_2<false>(upper, *n, *alpha, x, *incx, y, *incy, packed(ap, *n, upper));                               \
    }
DEFINE(s, true, xssyr2, sspr2)
DEFINE(d, true, xdsyr2, dspr2)
DEFINE(c, false, cher2, chpr2)
DEFINE(z, false, zher2, zhpr2)
