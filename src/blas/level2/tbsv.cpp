// op(A) x = b for a triangular band with k diagonals beside the main one; x holds b before.
//
// When x is contiguous two unknowns are solved together. They share all rows of the band but one, which lies at its far
// end and belongs to the column whose diagonal element is nearer to it. Transposed, that holds for the columns that the
// matrix' edge does not cut short; the others are solved alone.
#include "base/export.h"
#include "base/inline.h"
#include "base/quotient.h"
#include "blas/level2/triangular.h"
#include "zyn/blas_level2.h"

namespace zyn::level2 {

namespace {

/// The products of zyn_z are subtracted in halves.
constexpr Pass onto_rows(Case c, int count)
{
    return {.rows = count == 1              ? "y0"
                    : c.upper && !c.is('z') ? "y10"
                                            : "y01",
            .minus = true,
            .row_halves = c.is('z') ? "xa" : "",
            .registers = 1};
}

constexpr Pass sums_of(Case c, int count)
{
    Pass pass = c.is('z') || c.unit ? sums_in_registers(c.kind, count == 2 && c.upper ? 0b10 : 0b01) : plain_sums;
    if (!c.unit && c.is('d')) pass = sums_in_registers('d', 1), pass.guide = 'a';
    if (!c.unit && (c.is('s') || (c.is('c') && c.op == 'T'))) pass = sums_by_turns;
    pass.downward = !c.upper && (c.is('z') || (!c.unit && !c.is('d')));
    pass.minus = true;
    if (c.is('z')) pass.halves = count == 1 && c.op == 'T' ? 'a' : 'x';
    return pass;
}

template <bool conjugated = false, class T>
T by_diagonal(const TriangularBand<T>& band, Index j, T sum)
{
    return band.unit_diagonal ? sum : divide(sum, conj_if<conjugated>(band.a[j][j]));
}

/// Solves for x(j) …, then takes A(i,j) x(j) from the rows that are left.
template <Case c, int count, class T, class X>
FLATTEN void solve_and_spread(const TriangularBand<T>& band, Index j, X x)
{
    constexpr char near_halves = !c.is('z') ? '\0' : c.upper ? 'a' : 'x';
    constexpr char far_halves = !c.is('z') ? '\0' : c.upper ? 'x' : 'a';
    const T* column[count];
    T t[count];
    take(band.a, j, x, column, t);
    constexpr int from = c.upper ? count - 1 : 0, to = count - 1 - from;  // solved first and last
    t[from] = by_diagonal(band, j + from, t[from]);
    if constexpr (count == 2) {
        if (band.k > 0) t[to] = join<true, near_halves>(t[to], column[from][j + to], t[from]);
        t[to] = by_diagonal(band, j + to, t[to]);
    }
    each<count>([&](auto i) { x[j + i] = t[i]; });
    update_rows<onto_rows(c, count), Step<c, T>>(band.first(c.upper, j, count), band.last(c.upper, j), column, x, t);
    if constexpr (count == 2) {
        const Index far = band.far(c.upper, j);
        if (band.k > 0 && far >= 0 && far < band.n) x[far] = join<true, far_halves>(x[far], column[to][far], t[to]);
    }
}

/// Takes the solved rows of the columns from x(j) …, then solves for them.
template <Case c, int count, class T, class X>
FLATTEN void sum_and_solve(const TriangularBand<T>& band, Index j, X x)
{
    constexpr Pass pass = sums_of(c, count);
    constexpr bool conjugated = c.op == 'C';
    const T* column[count];
    T s[count];
    take(band.a, j, x, column, s);
    constexpr int from = c.upper ? 0 : count - 1, to = count - 1 - from;  // solved first and last
    const Index far = band.far(c.upper, j);
    const auto take_far_row = [&] {
        if (count == 2 && band.k > 0) s[from] = join<true, pass.halves, conjugated>(s[from], column[from][far], x[far]);
    };
    if constexpr (!c.upper) take_far_row();
    add_products<pass, Step<c, T>, conjugated>(band.first(c.upper, j, count), band.last(c.upper, j), column, x, s);
    if constexpr (c.upper) take_far_row();
    x[j + from] = s[from] = by_diagonal<conjugated>(band, j + from, s[from]);
    if constexpr (count == 2) {
        constexpr char halves = c.is('z') ? 'a' : '\0';
        if (band.k > 0) s[to] = join<true, halves, conjugated>(s[to], column[to][j + from], s[from]);
        x[j + to] = by_diagonal<conjugated>(band, j + to, s[to]);
    }
}

template <class T>
void solve_band(char uplo, char trans, char diag, Index n, Index k, const T* a, Index lda, T* x, Index incx)
{
    if (k == 0 && diag != 'N') return;
    if (k == 0 && trans != 'C') trans = 'N';  // a diagonal is conjugated for this letter alone
    with_case<Storage::band>(uplo, trans, n, x, incx, [&]<Case c>(auto view) {
        const TriangularBand<T> matrix = {n, k, band(a, lda, c.upper ? k : 0), diag != 'N'};
        constexpr int together = c.unit ? 2 : 1;
        if constexpr (c.plain()) {
            walk<together>(n, !c.upper, false,
                           [&](auto count, Index j) { solve_and_spread<c, count>(matrix, j, view); });
        } else {
            const Index cut = std::min(n, k), whole = n - cut;
            walk<1>(cut, c.upper, false,
                    [&](auto count, Index j) { sum_and_solve<c, count>(matrix, c.upper ? j : whole + j, view); });
            walk<together>(whole, c.upper, false,
                           [&](auto count, Index j) { sum_and_solve<c, count>(matrix, c.upper ? cut + j : j, view); });
        }
    });
}

}  // namespace

}  // namespace zyn::level2

#define DEFINE(p)                                                                                                     \
    ZYN_EXPORT void zyn_blas_##p##tbsv(const char* uplo, const char* trans, const char* diag, const int64_t* n,       \
                                       const int64_t* k, const zyn_##p* a, const int64_t* lda, zyn_##p* x,            \
                                       const int64_t* incx)                                                           \
    {                                                                                                                 \
        if (*n < 1) return;                                                                                           \
        zyn::level2::solve_band(zyn::letter(uplo), zyn::letter(trans), zyn::letter(diag), *n, *k, a, *lda, x, *incx); \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
