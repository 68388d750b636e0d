// x := op(A) x for a triangular band with k diagonals beside the main one.
//
// A column is whole where the matrix' edge does not cut its band short. Whole columns go by pairs when x is contiguous.
// Without transposition the two share all rows but one; transposed, their sums meet x one row apart.
#include "base/export.h"
#include "base/inline.h"
#include "blas/level2/triangular.h"
#include "zyn/blas_level2.h"

namespace zyn::level2 {

namespace {

constexpr Pass onto_pair(Case c)
{
    Pass pass = in_registers(c.kind, {.rows = "y01"});
    if (c.is('c') && c.upper) pass.aligned = "01y", pass.tested = '1';
    return pass;
}

constexpr Pass sums_of(Case c, int count)
{
    Pass pass = c.is('z') ? sums_in_registers('z', 0) : plain_sums;
    if (count == 2 && !c.is('z'))
        return {.sums = true,
                .minimum = c.is('s') ? 31 : 15,
                .registers = 4,
                .twofold = 0b10,
                .boundary = 64,
                .shift = c.upper ? -1 : 1};
    if (count == 2)
        pass.shift = c.upper ? -1 : 1;
    else if (c.is('d') || (c.unit && !c.is('z')))
        pass = sums_in_registers(c.kind, 1), pass.guide = 'a';
    else if (c.is('s') || (c.is('z') && c.unit && c.op == 'T'))
        pass = sums_by_turns;
    pass.downward = c.upper && (c.is('z') || (!c.unit && !c.is('d')));
    return pass;
}

/// A(j,j) x(j)
template <bool conjugated = false, class T>
T own_term(const TriangularBand<T>& band, Index j, T x)
{
    return band.unit_diagonal ? x : product<conjugated>(band.a[j][j], x);
}

/// x(i) += A(i,j) x(j) for the columns' rows, then their own elements.
template <Case c, int count, class T, class X>
FLATTEN void spread_columns(const TriangularBand<T>& band, Index j, X x)
{
    const T* column[count];
    T t[count];
    take(band.a, j, x, column, t);
    const Index first = band.first(c.upper, j, count), last = band.last(c.upper, j);
    if constexpr (count == 1) {
        constexpr Pass pass = {.rows = "y0", .registers = 1};
        update_rows<pass, Step<c, T>>(first, last, column, x, t);
        x[j] = own_term(band, j, t[0]);
    } else {
        update_rows<onto_pair(c), Pack<T>>(first, last, column, x, t);
        constexpr int outer = c.upper ? 0 : 1, inner = 1 - outer;  // the column with a row of its own at its far end
        const Index far = band.far(c.upper, j);
        if (band.k > 0 && far >= 0 && far < band.n) x[far] += column[outer][far] * t[outer];
        each<2>([&](auto i) { x[j + i] = own_term(band, j + i, t[i]); });
        if (band.k > 0) x[j + outer] += column[inner][j + outer] * t[inner];
    }
}

/// x(j) := the sum over column j. The rows of a pair's second column lie one place further on; its address is moved, so
/// that both count alike.
template <Case c, int count, class T, class X>
FLATTEN void sum_columns(const TriangularBand<T>& band, Index j, X x)
{
    constexpr bool conjugated = c.op == 'C';
    const auto own = [=](int i) { return c.upper ? j + count - 1 - i : j + i; };
    const T* column[count];
    T s[count];
    each<count>([&](auto i) {
        column[i] = band.a[own(i)] + (c.upper ? -i : i);
        s[i] = own_term<conjugated>(band, own(i), x[own(i)]);
    });
    add_products<sums_of(c, count), Step<c, T>, conjugated>(band.first(c.upper, own(0), 1), band.last(c.upper, own(0)),
                                                            column, x, s);
    each<count>([&](auto i) { x[own(i)] = s[i]; });
}

template <class T>
void multiply_band(char uplo, char trans, char diag, Index n, Index k, const T* a, Index lda, T* x, Index incx)
{
    with_case<Storage::band>(uplo, trans, n, x, incx, [&]<Case c>(auto view) {
        const TriangularBand<T> matrix = {n, k, band(a, lda, c.upper ? k : 0), diag != 'N'};
        const Index cut = std::min(n, k), whole = n - cut;
        const auto columns = [&](auto count, Index j) {
            if constexpr (c.plain())
                spread_columns<c, count>(matrix, j, view);
            else
                sum_columns<c, count>(matrix, j, view);
        };
        constexpr bool forward = c.upper == c.plain();
        for (const bool now_cut : {c.plain(), !c.plain()})
            if (now_cut)
                walk<c.unit && c.plain() && c.upper ? 2 : 1>(
                    cut, forward, false, [&](auto count, Index j) { columns(count, c.upper ? j : whole + j); });
            else
                walk<c.unit ? 2 : 1>(whole, forward, false,
                                     [&](auto count, Index j) { columns(count, c.upper ? cut + j : j); });
    });
}

}  // namespace

}  // namespace zyn::level2

#define DEFINE(p)                                                                                                \
    ZYN_EXPORT void zyn_blas_##p##tbmv(const char* uplo, const char* trans, const char* diag, const int64_t* n,  \
                                       const int64_t* k, const zyn_##p* a, const int64_t* lda, zyn_##p* x,       \
                                       const int64_t* incx)                                                      \
    {                                                                                                            \
        if (*n < 1) return;                                                                                      \
        zyn::level2::multiply_band(zyn::letter(uplo), zyn::letter(trans), zyn::letter(diag), *n, *k, a, *lda, x, \
                                   *incx);                                                                       \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
