// x := op(A) x for a triangular A, full or packed.
//
// Columns are visited in such an order that every element of x is read before its own product overwrites it. Some
// columns go together: what lies beside them is one pass, and the small triangle between them is written out.
#include "base/export.h"
#include "base/inline.h"
#include "blas/level2/triangular.h"
#include "zyn/blas_level2.h"

namespace zyn::level2 {

namespace {

struct Scheme {
    Where where;
    int columns;
    Order own[4];        // the columns' own elements of x: a column's number for its product, 's' for the pass' sum
    Order rows = {};     // without transposition: the terms onto a row beside the columns, 'y' itself and the products
    Order head = {};     // instead of `rows`: before the first boundary,
    Order aligned = {};  // in the steps where the column `tested` starts them on a boundary
    char tested = '0';
    unsigned twofold = 0;  // transposed: the columns whose sums grow in two by turns
};

constexpr Scheme schemes[] = {
    {{Storage::full, "sdz", "U", "1n", "N"}, 4, {"0123", "123", "23", "3"}, "y0123"},
    {{Storage::full, "c", "U", "n", "N"}, 4, {"0123", "123", "23", "3"}, "y0123"},
    {{Storage::full, "c", "U", "1", "N"}, 4, {"0123", "123", "23", "3"}, "y0123", "", "0123y", '0'},
    {{Storage::full, "sdz", "L", "1n", "N"}, 4, {"0", "10", "210", "3210"}, "y3210"},
    {{Storage::full, "c", "L", "n", "N"}, 4, {"0", "10", "210", "3210"}, "y3210"},
    {{Storage::full, "c", "L", "1", "N"}, 4, {"0", "10", "210", "3210"}, "y3210", "", "3210y", '3'},

    {{Storage::packed, "s", "U", "1", "N"}, 4, {"0123", "123", "23", "3"}, "y0123"},
    {{Storage::packed, "d", "U", "1", "N"}, 4, {"0123", "123", "23", "3"}, "y0123", "y1230"},
    {{Storage::packed, "c", "U", "1", "N"}, 4, {"0123", "123", "23", "3"}, "y0123", "y1230", "0123y", '0'},
    {{Storage::packed, "c", "U", "n", "N"}, 2, {"01", "1"}, "01y"},
    {{Storage::packed, "sd", "U", "n", "N"}, 4, {"0123", "123", "23", "3"}, "0123y"},
    {{Storage::packed, "z", "U", "1n", "N"}, 4, {"0123", "123", "23", "3"}, "0123y"},
    {{Storage::packed, "sd", "L", "1", "N"}, 4, {"0", "01", "012", "0123"}, "y0123"},
    {{Storage::packed, "c", "L", "1", "N"}, 4, {"0", "01", "012", "0123"}, "y0123", "", "0123y", '0'},
    {{Storage::packed, "sdc", "L", "n", "N"}, 4, {"0", "01", "012", "0123"}, "0123y"},
    {{Storage::packed, "z", "L", "1n", "N"}, 4, {"0", "01", "012", "0123"}, "0123y"},

    {{Storage::full, "sd", "U", "1", "TC"}, 4, {"0", "10", "210", "3210"}, "", "", "", '0', 0b0001},
    {{Storage::full, "cz", "U", "1n", "TC"}, 4, {"0", "10", "210", "3210"}},
    {{Storage::full, "sd", "L", "1", "TC"}, 4, {"0123", "123", "23", "3"}, "", "", "", '0', 0b1000},
    {{Storage::full, "cz", "L", "1n", "TC"}, 4, {"0123", "123", "23", "3"}},

    {{Storage::packed, "sd", "U", "1n", "TC"}, 4, {"0", "01", "012", "0123"}, "", "", "", '0', 0b1000},
    {{Storage::packed, "c", "U", "1", "T"}, 4, {"0s", "01s", "012s", "s0123"}},
    {{Storage::packed, "c", "U", "1", "C"}, 4, {"0s", "01s", "012s", "0123s"}},
    {{Storage::packed, "c", "U", "n", "TC"}, 4, {"0", "01", "012", "0123"}},
    {{Storage::packed, "z", "U", "1n", "TC"}, 4, {"0", "01", "012", "0123"}},
    {{Storage::packed, "sd", "L", "1n", "TC"}, 4, {"0123", "123", "23", "3"}, "", "", "", '0', 0b1000},
    {{Storage::packed, "cz", "L", "1n", "TC"}, 4, {"0123", "123", "23", "3"}},

    {{Storage::full, "sdcz", "UL", "1n"}, 1, {"0"}, "y0", "", "", '0', 1},
    {{Storage::packed, "sdcz", "UL", "1n"}, 1, {"0"}, "y0", "", "", '0', 1},
};

/// Down the rows beside some columns.
constexpr Pass pass_of(Case c, int columns)
{
    const Scheme scheme = find(schemes, c, columns);
    Pass pass = c.unit || c.is('z') || (c.is('d') && !c.plain()) ? sums_in_registers(c.kind, scheme.twofold)
                : c.is('s') && columns == 1                      ? sums_by_turns
                                                                 : plain_sums;
    if (c.plain()) {
        pass.sums = false;
        pass.rows = scheme.rows;
        pass.head = scheme.head;
        pass.aligned = scheme.aligned;
        pass.tested = scheme.tested;
    } else {
        // Strided vectors of doubles are gathered: then the column guides, and so it does in packed lower triangles.
        if ((c.is('d') && !c.unit) || (c.packed() && !c.upper && !c.is('z'))) pass.guide = 'a';
        pass.downward = c.packed() && c.is('c') && c.upper && !c.unit;
    }
    pass.next = c.upper == c.plain() ? 1 : -1;
    return pass;
}

/// With a diagonal of ones the lower-numbered terms of packed triangles follow the element itself.
constexpr Order own_element(Case c, int columns, int column, bool unit_diagonal)
{
    const Order order = find(schemes, c, columns).own[column];
    if (!unit_diagonal || !c.packed() || (c.is('z') && c.upper && c.unit)) return order;
    const char own = static_cast<char>('0' + column);
    Order moved;
    moved.terms[moved.count++] = own;
    for (const bool sum : {false, true})
        for (int i = 0; i < order.count; ++i)
            if (order.terms[i] != own && (order.terms[i] == 's') == sum) moved.terms[moved.count++] = order.terms[i];
    return moved;
}

/// Columns j, j+1, … of the triangle from row `low` to row high-1.
template <Case c, int count, class T, class X>
FLATTEN void multiply_columns(Columns<const T> a, Index j, Index low, Index high, bool unit_diagonal, X x)
{
    constexpr Pass pass = pass_of(c, count);
    constexpr bool conjugated = c.op == 'C', sums_apart = own_element(c, count, 0, false).has('s');
    using V = std::conditional_t<c.unit || c.is('z') || (c.is('d') && !c.plain()), Pack<T>, T>;
    const auto [column, t] = Group<count, T>(a, j, x);
    T s[count] = {};
    const Index first = c.upper ? low : j + count, last = c.upper ? j : high;
    const auto between = [&](auto r) {
        const auto term = [&](auto character) {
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
        update_rows<pass, V>(first, last, column, x, t);
        each<count>([&](auto r) { x[j + r] = between(r); });
    } else {
        if constexpr (!sums_apart) each<count>([&](auto r) { s[r] = between(r); });
        add_products<pass, V, conjugated>(first, last, column, x, s);
        each<count>([&](auto r) { x[j + r] = sums_apart ? between(r) : s[r]; });
    }
}

/// Rows and columns low … high-1.
template <Case c, class T, class X>
void multiply_triangle(Columns<const T> a, Index low, Index high, bool unit_diagonal, X x)
{
    constexpr int together = columns_together(schemes, c);
    const bool singles_first = !c.packed() && c.plain();
    walk<together == 2 ? 4 : together>(high - low, c.upper == c.plain(), singles_first, [&](auto count, Index j) {
        constexpr int each_time = std::min<int>(count, together);  // pairs go by twos, what they leave by ones
        for (int k = 0; k < count; k += each_time)
            multiply_columns<c, each_time>(a, low + j + k, low, high, unit_diagonal, x);
    });
}

constexpr Index block_size(char kind) { return kind == 'd' ? 64 : kind == 'c' ? 1024 : 32; }

template <class T>
void multiply_full(char uplo, char trans, char diag, Index n, const T* a, Index lda, T* x, Index incx)
{
    with_case<Storage::full>(uplo, trans, n, x, incx, [&]<Case c>(auto view) {
        by_blocks<c>(
            n, block_size(c.kind), c.upper == c.plain(), !c.plain(), 1, a, lda, view, incx,
            [&](Index first, Index last) { multiply_triangle<c>(full(a, lda), first, last, diag != 'N', view); });
    });
}

template <class T>
void multiply_packed(char uplo, char trans, char diag, Index n, const T* a, T* x, Index incx)
{
    with_case<Storage::packed>(uplo, trans, n, x, incx, [&]<Case c>(auto view) {
        multiply_triangle<c>(packed(a, n, c.upper), 0, n, diag != 'N', view);
    });
}

}  // namespace

}  // namespace zyn::level2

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
