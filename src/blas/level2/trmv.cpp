// x := op(A) x for a triangular A, full or packed.
//
// Columns are visited in such an order that every element of x is read before its own product overwrites it. Some
// columns go together: what lies beside them is one pass, and the small triangle between them is written out.
#include <array>

#include "base/export.h"
#include "base/inline.h"
#include "blas/level2/triangular.h"
#include "zyn/blas_level2.h"

namespace zyn::level2 {

namespace {

/// What becomes of the columns' own elements of x: a column's number stands for its product, 's' for the pass' sum.
using Own = std::array<Order, 4>;
// In `rightwards` an element takes its own and later columns, as upper triangles need untransposed
// and lower ones transposed; the other two take its own and earlier ones, in opposite orders. For
// row 1, "123" means x[j+1] = a11 t1 + a12 t2 + a13 t3. Terms are added as they are written, so
// swapping letters changes the rounding.
constexpr Own rightwards = {"0123", "123", "23", "3"}, leftwards = {"0", "10", "210", "3210"},
              up_to_own = {"0", "01", "012", "0123"};

// One way to handle a group of columns, and the cases it serves: kind of number, stored triangle,
// x contiguous (1) or strided (n), and operation.
struct Scheme {
    Where where;
    int columns;
    // One order for each column of the group. Each must name the column itself, since that term
    // brings in the diagonal.
    Own own;
    Pass orders = {};  // onto the rows beside the columns or, transposed, onto the columns' sums
};

// Strided s and d have no group when transposed, so they go column by column. The two entries for
// one column match every case, because columns left over from the groups need them too.
constexpr Scheme for_full[] = {
    {{"sdz", "U", "1n", "N"}, 4, rightwards, {.rows = "y0123"}},
    {{"c", "U", "n", "N"}, 4, rightwards, {.rows = "y0123"}},
    {{"c", "U", "1", "N"}, 4, rightwards, {.rows = "y0123", .aligned = "0123y", .tested = '0'}},
    {{"sdz", "L", "1n", "N"}, 4, leftwards, {.rows = "y3210"}},
    {{"c", "L", "n", "N"}, 4, leftwards, {.rows = "y3210"}},
    {{"c", "L", "1", "N"}, 4, leftwards, {.rows = "y3210", .aligned = "3210y", .tested = '3'}},
    {{"sd", "U", "1", "TC"}, 4, leftwards, {.twofold = 0b0001}},
    {{"cz", "U", "1n", "TC"}, 4, leftwards},
    {{"sd", "L", "1", "TC"}, 4, rightwards, {.twofold = 0b1000}},
    {{"cz", "L", "1n", "TC"}, 4, rightwards},
    {{"sdcz", "UL", "1n", "N"}, 1, {"0"}, {.rows = "y0"}},
    {{"sdcz", "UL", "1n", "TC"}, 1, {"0"}, {.twofold = 1}},
};

// Only contiguous, transposed upper c uses 's': the sum over the rows above is kept apart and
// joins the triangle's terms at that place, for column 3 first with T but last with C.
constexpr Scheme for_packed[] = {
    {{"s", "U", "1", "N"}, 4, rightwards, {.rows = "y0123"}},
    {{"d", "U", "1", "N"}, 4, rightwards, {.rows = "y0123", .head = "y1230"}},
    {{"c", "U", "1", "N"}, 4, rightwards, {.rows = "y0123", .head = "y1230", .aligned = "0123y", .tested = '0'}},
    {{"c", "U", "n", "N"}, 2, {"01", "1"}, {.rows = "01y"}},
    {{"sd", "U", "n", "N"}, 4, rightwards, {.rows = "0123y"}},
    {{"z", "U", "1n", "N"}, 4, rightwards, {.rows = "0123y"}},
    {{"sd", "L", "1", "N"}, 4, up_to_own, {.rows = "y0123"}},
    {{"c", "L", "1", "N"}, 4, up_to_own, {.rows = "y0123", .aligned = "0123y", .tested = '0'}},
    {{"sdc", "L", "n", "N"}, 4, up_to_own, {.rows = "0123y"}},
    {{"z", "L", "1n", "N"}, 4, up_to_own, {.rows = "0123y"}},
    {{"sd", "U", "1n", "TC"}, 4, up_to_own, {.twofold = 0b1000}},
    {{"c", "U", "1", "T"}, 4, {"0s", "01s", "012s", "s0123"}},
    {{"c", "U", "1", "C"}, 4, {"0s", "01s", "012s", "0123s"}},
    {{"c", "U", "n", "TC"}, 4, up_to_own},
    {{"z", "U", "1n", "TC"}, 4, up_to_own},
    {{"sd", "L", "1n", "TC"}, 4, rightwards, {.twofold = 0b1000}},
    {{"cz", "L", "1n", "TC"}, 4, rightwards},
    {{"sdcz", "UL", "1n", "N"}, 1, {"0"}, {.rows = "y0"}},
    {{"sdcz", "UL", "1n", "TC"}, 1, {"0"}, {.twofold = 1}},
};

// Full storage first, then packed. Position alone tells the tables apart, so the order must stay.
constexpr std::span<const Scheme> schemes[] = {for_full, for_packed};

/// Down the rows beside some columns.
constexpr Pass pass_of(Case c, int columns)
{
    Pass pass = find(schemes, c, columns).orders;
    pass.sums = !c.plain();
    // Matches the direction of the walk in multiply_triangle: rising for upper untransposed and
    // lower transposed triangles, falling for the others.
    pass.next = c.upper == c.plain() ? 1 : -1;
    if (!triangle_by_element(c))
        pass = in_registers(c.kind, pass);
    else if (c.is('s') && columns == 1)
        pass = by_turns(pass);
    // What follows concerns transposed cases only, where the pass gathers sums.
    if (c.plain()) return pass;
    // Strided vectors of doubles are gathered: then the column guides, and so it does in packed lower triangles.
    if ((c.is('d') && !c.unit) || (c.packed() && !c.upper && !c.is('z'))) pass.guide = 'a';
    pass.downward = c.packed() && c.is('c') && c.upper && !c.unit;
    return pass;
}

/// With a diagonal of ones the lower-numbered terms of packed triangles follow the element itself.
constexpr Order own_element(Case c, int columns, int column, bool unit_diagonal)
{
    const Order order = find(schemes, c, columns).own[column];
    if (!unit_diagonal || !c.packed() || (c.is('z') && c.upper && c.unit)) return order;
    const char own = static_cast<char>('0' + column);
    // The element itself, then the other numbers in their old order, then 's': for column 3,
    // "s0123" becomes "3012s". No term is lost or doubled.
    Order moved;
    moved.terms[moved.count++] = own;
    for (const bool sum : {false, true})
        for (int i = 0; i < order.count; ++i)
            if (order.terms[i] != own && (order.terms[i] == 's') == sum) moved.terms[moved.count++] = order.terms[i];
    return moved;
}

/// Columns j, j+1, … of the triangle from row `low` to row high-1.
template <Case c, int count, class T, class X>
FLATTEN void multiply_columns(const Columns<const T>& a, Index j, Index low, Index high, bool unit_diagonal, X x)
{
    constexpr Pass pass = pass_of(c, count);
    constexpr bool conjugated = c.op == 'C', sums_apart = own_element(c, count, 0, false).has('s');
    // Only column 0 is asked, so a scheme with 's' there must have it in all its columns; one
    // without it would lose its sum over the rows beside the group.
    const T* column[count];
    T t[count];
    // From here on t holds the old elements of x. The small triangle reads them from t alone, so
    // storing x[j] cannot spoil x[j+1].
    take(a, j, x, column, t);
    T s[count] = {};
    // The stored rows outside the small triangle. With low = 0, j = 4, count = 4 and high = 12
    // these are rows 0 to 3 for upper and 8 to 11 for lower.
    const Index first = c.upper ? low : j + count, last = c.upper ? j : high;
    // New element r of the group, from the small triangle and, where the order has 's', the pass'
    // sum. With a unit diagonal the stored diagonal is never read.
    const auto between = [&](auto r) {
        const auto term = [&](auto character) {
            // Columns are indexed by the row of the whole matrix. Untransposed, the factor lies in
            // row r of the other column; transposed, in the other's row of column r.
            constexpr int other = character == 's' ? 0 : character - '0';
            if constexpr (character == 's')
                return s[r];
            else if constexpr (other == r)
                return unit_diagonal ? t[r] : product<conjugated>(column[r][j + r], t[r]);
            else if constexpr (c.plain())
                return product(column[other][j + r], t[other]);
            else
                return product<conjugated>(column[r][j + other], t[other]);
        };
        return unit_diagonal ? add_up<own_element(c, count, r, true)>(term)
                             : add_up<own_element(c, count, r, false)>(term);
    };
    if constexpr (c.plain()) {
        update_rows<pass, Step<c, T>>(first, last, column, x, t);
        each<count>([&](auto r) { x[j + r] = between(r); });
    } else {
        // Either the triangle's terms come first and the pass adds onto them, or s starts at zero
        // and `between` merges it afterwards. Both give the same terms, added in a different
        // order.
        if constexpr (!sums_apart) each<count>([&](auto r) { s[r] = between(r); });
        add_products<pass, Step<c, T>, conjugated>(first, last, column, x, s);
        each<count>([&](auto r) { x[j + r] = sums_apart ? between(r) : s[r]; });
    }
}

/// Rows and columns low … high-1.
template <Case c, class T, class X>
void multiply_triangle(Columns<const T> a, Index low, Index high, bool unit_diagonal, X x)
{
    constexpr int together = columns_together(schemes, c);
    const bool singles_first = !c.packed() && c.plain();
    // An untransposed upper triangle must go forward: column j changes the rows above it, which
    // are finished except for later columns, while x[j] itself must still be old.
    walk<together == 2 ? 4 : together>(high - low, c.upper == c.plain(), singles_first, [&](auto count, Index j) {
        constexpr int each_time = std::min<int>(count, together);  // pairs go by twos, what they leave by ones
        // k only rises, so pairs are right only for a forward walk. The one scheme of two columns,
        // packed upper untransposed, is such a case: a four at j = 4 becomes columns 4 and 5, then
        // 6 and 7.
        for (int k = 0; k < count; k += each_time)
            multiply_columns<c, each_time>(a, low + j + k, low, high, unit_diagonal, x);
    });
}

// Used for full storage only; s and z get 32.
constexpr Index block_size(char kind) { return kind == 'd' ? 64 : kind == 'c' ? 1024 : 32; }

template <class T>
void multiply_full(char uplo, char trans, char diag, Index n, const T* a, Index lda, T* x, Index incx)
{
    // The letters become a compile-time Case here, so schemes and orders are settled during
    // compilation.
    with_case<Storage::full>(uplo, trans, n, x, incx, [&]<Case c>(auto view) {
        // Untransposed, the rectangle beside a block needs the block's old x and must come before
        // its triangle. Transposed, its product is added to the block, so it must come after, or
        // the triangle would multiply it too. Any `diag` but N means a diagonal of ones.
        by_blocks<c>(
            n, block_size(c.kind), c.upper == c.plain(), !c.plain(), 1, a, lda, view, incx,
            [&](Index first, Index last) { multiply_triangle<c>(full(a, lda), first, last, diag != 'N', view); });
    });
}

template <class T>
void multiply_packed(char uplo, char trans, char diag, Index n, const T* a, T* x, Index incx)
{
    with_case<Storage::packed>(uplo, trans, n, x, incx, [&]<Case c>(auto view) {
        // Packed columns differ in length and have no common lda, so the triangle is walked as a
        // whole, without blocks.
        multiply_triangle<c>(packed(a, n, c.upper), 0, n, diag != 'N', view);
    });
}

}  // namespace

}  // namespace zyn::level2

// n is read first; below 1 no other argument is touched. Of the two names only the one for full
// storage has an x before the letter: zyn_blas_xstrmv, but zyn_blas_stpmv.
#define DEFINE(p)                                                                                                    \
    ZYN_EXPORT void zyn_blas_x##p##trmv(const char* uplo, const char* trans, const char* diag, const int64_t* n,     \
                                        const zyn_##p* a, const int64_t* lda, zyn_##p* x, const int64_t* incx)       \
    {                                                                                                                \
        if (*n < 1) return;                                                                                          \
        zyn::level2::multiply_full(zyn::letter(uplo), zyn::letter(trans), zyn::letter(diag), *n, a, *lda, x, *incx); \
    }                                                                                                                \
    ZYN_EXPORT void zyn_blas_##p##tpmv(const char* uplo, const char* trans, const char* diag, const int64_t* n,      \
                                       const zyn_##p* ap, zyn_##p* x, const int64_t* incx)                           \
    {                                                                                                                \
        if (*n < 1) return;                                                                                          \
        zyn::level2::multiply_packed(zyn::letter(uplo), zyn::letter(trans), zyn::letter(diag), *n, ap, x, *incx);    \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
