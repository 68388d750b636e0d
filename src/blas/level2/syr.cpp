// A := alpha x x^H + A on one triangle, full or packed. A column whose element of x is 0 stays as it is, but for the
// imaginary part of its diagonal element, which becomes 0 in every column.
#include "base/export.h"
#include "base/option.h"
#include "blas/level2/update.h"
#include "zyn/blas_level2.h"

namespace zyn::level2 {

namespace {

/// The rows first … last-1 of column j
template <bool is_packed, class T, class X>
void add_to_column(Index first, Index last, Real<T> alpha, X x, Index j, T* column, T t)
{
    // Only an upper triangle gets in here, because the rows of a lower one start at j + 1. With
    // the column 8 bytes past a 16-byte boundary, taking row 0 alone leaves row 1 on the boundary.
    if constexpr (is_packed && std::is_same_v<T, double>)
        if (first == 0 && j >= 8 && reinterpret_cast<std::uintptr_t>(column) % 16 == 8) {
            // The order shows in the result: for x[0] = 1e-200 and alpha = x[j] = 1e200 this adds
            // 1e200, whereas t has already overflowed to infinity.
            column[0] += (x[0] * alpha) * x[j];  // the factors of this element meet in another order
            first = 1;
        }
    add_multiples<1>(first, last, {column}, x, {t});
}

// Works through groups of neighbouring columns: first the rows beside the whole group, then the
// rows between its columns, then each diagonal element. For a lower triangle with n = 6, j = 2 and
// count = 2, these are rows 4 and 5, row 3 of column 2, and the diagonal elements 2 and 3.
template <bool is_packed, class T, class X>
void add_to_triangle(bool upper, Index n, Real<T> alpha, X x, Columns<T> a)
{
    walk<is_packed ? 1 : columns_to_update<T>>(n, true, false, [&](auto count, Index j) {
        T *column[count] = {}, t[count] = {};
        bool changed[count], all = true;
        for (int c = 0; c < count; ++c) {
            column[c] = a[j + c];
            t[c] = alpha * conj(x[j + c]);
            // A nonzero x can still give t = 0 through underflow; where halves_of holds, such a
            // column is skipped too.
            changed[c] = x[j + c] != T() && !(halves_of<T, X> && t[c] == T());
            all = all && changed[c];
        }
        const Index first = upper ? 0 : j + count, last = upper ? j : n;
        // A single unchanged column rules out the shared pass, since 0 times an infinite x(i)
        // would put a NaN into it.
        if (count > 1 && all) add_multiples<count>(first, last, column, x, t);
        for (int c = 0; c < count; ++c) {
            const Index own = j + c;
            if (changed[c] && !(count > 1 && all))
                add_to_column<is_packed>(first, last, alpha, x, own, column[c], t[c]);
            if (changed[c]) add_multiples<1>(upper ? j : own + 1, upper ? own : j + count, {column[c]}, x, {t[c]});
            T& diagonal = column[c][own];
            // With x = 1+2i and alpha = 3, t is 3-6i and the real part grows by 1*3 - 2*(-6) = 15,
            // which is alpha |x|^2.
            if constexpr (Complex<T>)
                diagonal = {x[own] == T() ? diagonal.re : diagonal.re + (x[own].re * t[c].re - x[own].im * t[c].im), 0};
            else if (changed[c])
                diagonal += x[own] * t[c];
        }
    });
}

template <bool is_packed, class T>
void add_rank_1(bool upper, Index n, Real<T> alpha, const T* x, Index incx, Columns<T> a)
{
    if (incx == 1)
        add_to_triangle<is_packed>(upper, n, alpha, x, a);
    else
        add_to_triangle<is_packed>(upper, n, alpha, Vector<const T>(x, n, incx), a);
}

}  // namespace

}  // namespace zyn::level2

// A zero alpha returns before the triangle is touched, so here even the imaginary parts of the
// diagonal remain.
#define DEFINE(p, real, full_name, packed_name)                                                                 \
    ZYN_EXPORT void zyn_blas_##full_name(const char* uplo, const int64_t* n, const zyn_##real* alpha,           \
                                         const zyn_##p* x, const int64_t* incx, zyn_##p* a, const int64_t* lda) \
    {                                                                                                           \
        if (*n < 1 || *alpha == 0) return;                                                                      \
        using namespace zyn::level2;                                                                            \
        add_rank_1<false>(zyn::letter(uplo) == 'U', *n, *alpha, x, *incx, full(a, *lda));                       \
    }                                                                                                           \
    ZYN_EXPORT void zyn_blas_##packed_name(const char* uplo, const int64_t* n, const zyn_##real* alpha,         \
                                           const zyn_##p* x, const int64_t* incx, zyn_##p* ap)                  \
    {                                                                                                           \
        if (*n < 1 || *alpha == 0) return;                                                                      \
        using namespace zyn::level2;                                                                            \
        const bool upper = zyn::letter(uplo) == 'U';                                                            \
        add_rank_1<true>(upper, *n, *alpha, x, *incx, packed(ap, *n, upper));                                   \
    }
// The second argument is the type of alpha, which stays real for complex elements.
DEFINE(s, s, xssyr, sspr)
DEFINE(d, d, xdsyr, dspr)
DEFINE(c, s, cher, chpr)
DEFINE(z, d, zher, zhpr)
ZYN_SECOND_NAME(zyn_blas_ssyr, zyn_blas_xssyr)
ZYN_SECOND_NAME(zyn_blas_dsyr, zyn_blas_xdsyr)
