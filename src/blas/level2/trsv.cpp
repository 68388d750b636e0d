// op(A) x = b for a triangular A, full or packed; x holds b before.
//
// Without transposition a solved element takes its column away from the rows that are left. Transposed, an element
// first loses the sum over the solved rows of its column. Some columns go together; the small triangle between them is
// solved one after the other.
#include "base/export.h"
#include "base/inline.h"
#include "base/quotient.h"
#include "blas/level2/triangular.h"
#include "zyn/blas_level2.h"

namespace zyn::level2 {

namespace {

struct Scheme {
    Where where;
    int columns;
    Pass orders;  // onto the rows beside the columns or, transposed, onto the columns' sums
};

constexpr Scheme for_full[] = {
    {{"sdc", "U", "1n", "N"}, 4, {.rows = "y3210"}},
    {{"sdc", "L", "1n", "N"}, 4, {.rows = "y0123"}},
    {{"z", "UL", "1n", "N"}, 4, {.rows = "y0123"}},  // the same for "U", where column 3 is solved first
    {{"sdc", "U", "1", "TC"}, 2, {.twofold = 0b10}},
    {{"sdc", "L", "1", "TC"}, 2, {.twofold = 0b01}},
    {{"z", "UL", "1n", "TC"}, 4, {}},
    {{"sdcz", "UL", "1n", "N"}, 1, {.rows = "y0"}},
    {{"sdcz", "UL", "1n", "TC"}, 1, {.twofold = 1}},
};

constexpr Scheme for_packed[] = {
    {{"s", "UL", "1", "N"}, 4, {.rows = "y0123"}},
    {{"dc", "U", "1", "N"}, 4, {.rows = "y0123", .head = "y3210"}},
    {{"dc", "L", "1", "N"}, 4, {.rows = "y0123", .head = "y0321"}},
    {{"sdc", "UL", "n", "N"}, 4, {.rows = "y0321"}},
    {{"z", "UL", "1", "N"}, 4, {.rows = "y0321"}},
    {{"z", "U", "n", "N"}, 4, {.rows = "y3210"}},
    {{"z", "L", "n", "N"}, 4, {.rows = "y0123"}},
    {{"sdcz", "UL", "1n", "TC"}, 4, {.twofold = 0b1000}},
    {{"sdcz", "UL", "1n", "N"}, 1, {.rows = "y0"}},
    {{"sdcz", "UL", "1n", "TC"}, 1, {.twofold = 1}},
};

constexpr std::span<const Scheme> schemes[] = {for_full, for_packed};

/// Down the rows beside some columns. `halves`: see below.
constexpr Pass pass_of(Case c, int columns, bool halves)
{
    Pass pass = find(schemes, c, columns).orders;
    pass.sums = !c.plain();
    pass.minus = true;
    pass.next = c.upper != c.plain() ? 1 : -1;
    if (halves) pass.halves = 'a', pass.row_halves = "xaaa";
    if (!triangle_by_element(c))
        pass = in_registers(c.kind, pass);
    else if (!c.packed() && c.op == 'T')
        pass = by_turns(pass);
    if (c.plain()) return pass;
    if (c.is('d') && !c.unit) pass.guide = 'a';  // the vector is gathered
    pass.downward = !c.upper && (c.is('z') || (!c.unit && !c.is('d')));
    return pass;
}

template <Case c, bool halves, int count, class T, class X>
FLATTEN void solve_columns(const Columns<const T>& a, Index j, Index low, Index high, bool unit_diagonal, X x)
{
    constexpr Pass pass = pass_of(c, count, halves);
    constexpr bool conjugated = c.op == 'C', forward = c.upper != c.plain();
    const T* column[count];
    T s[count];
    take(a, j, x, column, s);
    const Index first = c.upper ? low : j + count, last = c.upper ? j : high;
    if constexpr (!c.plain()) add_products<pass, Step<c, T>, conjugated>(first, last, column, x, s);
    each<count>([&](auto turn) {
        constexpr int own = forward ? turn : count - 1 - turn;
        each<turn>([&](auto earlier) {
            constexpr int other = forward ? earlier : count - 1 - earlier;
            const T element = c.plain() ? column[other][j + own] : column[own][j + other];
            s[own] = join<true, pass.halves, conjugated>(s[own], element, s[other]);
        });
        if (!unit_diagonal) s[own] = divide(s[own], conj_if<conjugated>(column[own][j + own]));
        x[j + own] = s[own];
    });
    if constexpr (c.plain()) update_rows<pass, Step<c, T>>(first, last, column, x, s);
}

/// Rows and columns low … high-1.
template <Case c, class T, class X>
void solve_triangle(Columns<const T> a, Index low, Index high, bool unit_diagonal, X x)
{
    const bool singles_first = !c.plain() && (c.packed() || c.is('z'));
    const auto solve = [&]<bool halves>() {
        walk<columns_together(schemes, c)>(high - low, c.upper != c.plain(), singles_first, [&](auto count, Index j) {
            solve_columns<c, halves, count>(a, low + j, low, high, unit_diagonal, x);
        });
    };
    // With a diagonal that is read, the products of zyn_z in full storage are subtracted in halves.
    if constexpr (c.is('z') && !c.packed())
        if (!unit_diagonal) return solve.template operator()<true>();
    solve.template operator()<false>();
}

/// Here alone an unknown `diag` stands for the diagonal as it is stored.
template <class T>
void solve_full(char uplo, char trans, char diag, Index n, const T* a, Index lda, T* x, Index incx)
{
    with_case<Storage::full>(uplo, trans, n, x, incx, [&]<Case c>(auto view) {
        by_blocks<c>(n, 32, c.upper != c.plain(), c.plain(), -1, a, lda, view, incx,
                     [&](Index first, Index last) { solve_triangle<c>(full(a, lda), first, last, diag == 'U', view); });
    });
}

template <class T>
void solve_packed(char uplo, char trans, char diag, Index n, const T* a, T* x, Index incx)
{
    with_case<Storage::packed>(uplo, trans, n, x, incx, [&]<Case c>(auto view) {
        solve_triangle<c>(packed(a, n, c.upper), 0, n, diag != 'N', view);
    });
}

}  // namespace

}  // namespace zyn::level2

#define DEFINE(p)                                                                                                 \
    ZYN_EXPORT void zyn_blas_##p##trsv(const char* uplo, const char* trans, const char* diag, const int64_t* n,   \
                                       const zyn_##p* a, const int64_t* lda, zyn_##p* x, const int64_t* incx)     \
    {                                                                                                             \
        if (*n < 1) return;                                                                                       \
        zyn::level2::solve_full(zyn::letter(uplo), zyn::letter(trans), zyn::letter(diag), *n, a, *lda, x, *incx); \
    }                                                                                                             \
    ZYN_EXPORT void zyn_blas_##p##tpsv(const char* uplo, const char* trans, const char* diag, const int64_t* n,   \
                                       const zyn_##p* ap, zyn_##p* x, const int64_t* incx)                        \
    {                                                                                                             \
        if (*n < 1) return;                                                                                       \
        zyn::level2::solve_packed(zyn::letter(uplo), zyn::letter(trans), zyn::letter(diag), *n, ap, x, *incx);    \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
