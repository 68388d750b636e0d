// C := C - A B^H - B A^H in a panel of a symmetric or Hermitian matrix; A and B are n x k. The imaginary part of a
// diagonal element is updated like any other.
//
// An element takes A(i,l) conj(B(j,l)), then B(i,l) conj(A(j,l)), for l = 1 … k. Four columns by two registers of rows
// stay in registers for all l. Three groups of elements have orders of their own, which show in the last bits.
#include <algorithm>
#include <utility>

#include "base/export.h"
#include "base/option.h"
#include "blas/level2/pack.h"
#include "blas/level2/sweep.h"
#include "lapack/panel.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

using namespace level2;

/// Real and imaginary parts of neighbouring rows, each in a register of their own: no product has to swap them.
template <class R>
struct Parts {
    Lanes<R> re, im;

    friend Parts operator-(Parts a, Parts b) { return {a.re - b.re, a.im - b.im}; }
};

template <class V>
inline constexpr bool in_parts = false;
template <class R>
inline constexpr bool in_parts<Parts<R>> = true;

template <class V, class T>
ALWAYS_INLINE inline V load_rows(const T* from, Index i)
{
    if constexpr (in_parts<V>) {
        V v = {load_at<Pack<T>>(from, i).parts, load_at<Pack<T>>(from, i + elements<Pack<T>, T>).parts};
        deinterleave(v.re, v.im);
        return v;
    } else {
        return load_at<V>(from, i);
    }
}
template <class V, class T>
ALWAYS_INLINE inline void store_rows(T* to, Index i, V v)
{
    if constexpr (in_parts<V>) interleave(v.re, v.im);
    store_at(to, i, v);
}

/// conj(factor) x
template <class V, class T>
ALWAYS_INLINE inline V multiple(const T& factor, V x)
{
    if constexpr (in_parts<V>) {
        const auto re = fill(factor.re), im = fill(factor.im);
        return {re * x.re + im * x.im, re * x.im - im * x.re};
    } else {
        return product(fill_with<V>(conj(factor)), x);
    }
}

template <class T>
struct Update {
    Panel panel;
    Index k;
    const T* a;
    Index lda;
    const T* b;
    Index ldb;
    T* c;
    Index ldc;
    Alignment where;

    /// Rows i, i+1, … of columns j, j+1, …; by_fours: of every four l first the terms with A(i,l), then the others.
    template <int columns, int registers, bool by_fours, class V>
    ALWAYS_INLINE void subtract(Index i, Index j) const
    {
        constexpr Index length = elements<V, T>;
        V sum[columns][registers];
        const auto for_all = [&](auto body) ALWAYS_INLINE {
            each<columns>([&](auto q) ALWAYS_INLINE { each<registers>([&](auto r) ALWAYS_INLINE { body(q, r); }); });
        };
        for_all([&](auto q, auto r) ALWAYS_INLINE { sum[q][r] = load_rows<V>(c + (j + q) * ldc, i + r * length); });
        const auto half = [&](const T* of_row, const T* of_column) ALWAYS_INLINE {
            V row[registers];
            each<registers>([&](auto r) ALWAYS_INLINE { row[r] = load_rows<V>(of_row, i + r * length); });
            each<columns>([&](auto q) ALWAYS_INLINE {
                const T& factor = of_column[j + q];
                each<registers>([&](auto r) ALWAYS_INLINE { sum[q][r] = sum[q][r] - multiple(factor, row[r]); });
            });
        };
        Index l = 0;
        if constexpr (by_fours)
            for (; k - l >= 4; l += 4) {
                for (Index p = l; p < l + 4; ++p) half(a + p * lda, b + p * ldb);
                for (Index p = l; p < l + 4; ++p) half(b + p * ldb, a + p * lda);
            }
        // One half a round: the compiler mixes the two otherwise, and has too few registers for both.
        const T *of_row = a + l * lda, *of_column = b + l * ldb;
        Index row_step = lda, column_step = ldb;
        for (Index halves = 2 * (k - l); halves > 0; --halves) {
            half(of_row, of_column);
            if (halves % 2) of_row += row_step, of_column += column_step;
            std::swap(of_row, of_column);
            std::swap(row_step, column_step);
        }
        for_all([&](auto q, auto r) ALWAYS_INLINE { store_rows(c + (j + q) * ldc, i + r * length, sum[q][r]); });
    }

    /// On its own: inlined into the walk over the columns it is 7 % slower.
    template <int columns, bool by_fours>
    FLATTEN __attribute__((noinline)) void subtract_rows(Index first, Index last, Index j) const
    {
        using V = std::conditional_t<Complex<T>, Parts<Real<T>>, Pack<T>>;
        constexpr Index length = elements<V, T>, registers = Complex<T> ? 1 : 2;
        Index i = first;
        for (; last - i >= registers * length; i += registers * length) subtract<columns, registers, by_fours, V>(i, j);
        for (; i < last; ++i) subtract<columns, 1, by_fours, T>(i, j);
    }

    /// A diagonal element that takes of every four l the last one first; a real one takes its two equal terms at once.
    void subtract_backwards(Index j) const
    {
        T& element = c[j + j * ldc];
        const auto term = [&](Index l) {
            const T of_a = a[j + l * lda], of_b = b[j + l * ldb];
            if constexpr (Complex<T>)
                element = (element - of_a * conj(of_b)) - of_b * conj(of_a);
            else
                element += ((0 - of_b) - of_b) * of_a;
        };
        Index l = 0;
        for (; k - l >= 4; l += 4)
            for (Index p = l + 3; p >= l; --p) term(p);
        for (; l < k; ++l) term(l);
    }
    bool is_backwards(Index j) const
    {
        if (std::is_same_v<T, zyn_c>) return false;
        if (std::is_same_v<T, zyn_z>) return !panel.upper && where == Alignment::boundary && panel.is_corner(j);
        if (where != Alignment::none) return panel.is_corner(j);
        return std::is_same_v<T, double> && !panel.upper && panel.n - j >= 9 &&
               reinterpret_cast<std::uintptr_t>(c + j + j * ldc) % 16 == 8;
    }

    /// Columns without a partner keep to the plain order.
    template <int columns, bool by_fours>
    void choose_order(Index first, Index last, Index j) const
    {
        if (by_fours && panel.in_pair(j))
            subtract_rows<columns, by_fours>(first, last, j);
        else
            subtract_rows<columns, false>(first, last, j);
    }

    template <bool by_fours>
    void run() const
    {
        // Of A and B, 32 rows stay in the nearest cache for all columns.
        for (Index block = 0; block < panel.n; block += 32)
            panel.walk<4>([&](auto count, Index j) {
                const Index first = panel.upper ? 0 : j + count, last = panel.upper ? j : panel.n;
                choose_order<count, by_fours>(std::max(first, block), std::min(last, block + 32), j);
            });
        panel.walk<4>([&](auto count, Index j) {
            for (Index q = j; q < j + count; ++q) {
                choose_order<1, by_fours>(panel.upper ? j : q + 1, panel.upper ? q : j + count, q);
                if (is_backwards(q))
                    subtract_backwards(q);
                else if (panel.is_corner(q))
                    subtract_rows<1, false>(q, q + 1, q);
                else
                    choose_order<1, by_fours>(q, q + 1, q);
            }
        });
    }
};

template <class T>
void update(bool upper, Index n, Index k, Index m, const T* a, Index lda, const T* b, Index ldb, T* c, Index ldc)
{
    if (n < 1 || k < 1 || m < 1) return;
    const Alignment where = alignment<T>({lda, ldb, ldc}, {a, b, c});
    const Update<T> all = {Panel(upper, n, m), k, a, lda, b, ldb, c, ldc, where};
    if constexpr (std::is_same_v<T, zyn_z>)
        if (upper && where == Alignment::boundary) return all.template run<true>();
    all.template run<false>();
}

}  // namespace

}  // namespace zyn::lapack

#define DEFINE(p, name)                                                                                          \
    ZYN_EXPORT void zyn_lapack_ps_##name(const char* uplo, const char*, const int64_t* n, const int64_t* k,      \
                                         const int64_t* m, const zyn_##p*, const zyn_##p* a, const int64_t* lda, \
                                         const zyn_##p* b, const int64_t* ldb, const zyn_##p*, zyn_##p* c,       \
                                         const int64_t* ldc)                                                     \
    {                                                                                                            \
        zyn::lapack::update(zyn::letter(uplo) == 'U', *n, *k, *m, a, *lda, b, *ldb, c, *ldc);                    \
    }
DEFINE(s, ssyr2k_nb)
DEFINE(d, dsyr2k_nb)
DEFINE(c, cher2k_nb)
DEFINE(z, zher2k_nb)
