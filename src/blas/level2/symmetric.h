// y := alpha A x + beta y for a symmetric or Hermitian A, of which one triangle is stored.
//
// The columns are taken some at a time. A stored element beside the diagonal serves twice, for its row and, conjugated,
// for its column's sum; the tables tell the order in which a row receives its terms.
#pragma once

#include "base/inline.h"
#include "blas/level2/cases.h"
#include "blas/level2/columns.h"
#include "blas/level2/scale.h"

namespace zyn::level2 {

struct Scheme {
    Where where;
    int columns;
    Order rows;          // the terms onto a row beside the columns: 'y' itself and the columns' products
    Order own[4];        // onto the columns' own rows, with 's' for alpha times the sum
    unsigned twofold;    // the columns whose sums grow in two by turns
    Order head = {};     // instead of `rows`: before the first boundary,
    Order inside = {};   // in the steps,
    Order aligned = {};  // in the steps where x starts them on a boundary
};

constexpr Scheme schemes[] = {
    {{Storage::full, "d", "U", "1"}, 4, "y2301", {"y2310s", "y231s", "y23s", "y3s"}, 0b1000, "y2310"},
    {{Storage::full, "s", "U", "1"}, 4, "y0123", {"y1230s", "y123s", "y23s", "y3s"}, 0b1000},
    {{Storage::full, "c", "U", "1"}, 4, "y0123", {"y1230s", "y123s", "y23s", "y3s"}, 0, "y1230", "", "0123y"},
    {{Storage::full, "z", "U", "1"}, 4, "y3210", {"y0123s", "y123s", "y23s", "y3s"}, 0},
    {{Storage::full, "sdcz", "U", "n"}, 4, "y3210", {"y0123s", "y123s", "y23s", "y3s"}, 0},
    {{Storage::full, "sd", "L", "1"}, 4, "y0123", {"y0s", "y01s", "y012s", "y0123s"}, 0b1000},
    {{Storage::full, "c", "L", "1"}, 4, "y0123", {"y0s", "y01s", "y012s", "y0123s"}, 0, "", "", "0123y"},
    {{Storage::full, "z", "L", "1"}, 4, "y3210", {"y0s", "y10s", "y210s", "y3210s"}, 0},
    {{Storage::full, "sd", "L", "n"}, 4, "y3210", {"y0s", "y10s", "y210s", "y3210s"}, 0},
    {{Storage::full, "cz", "L", "n"}, 4, "y3210", {"y0s", "y01s", "y012s", "y0123s"}, 0},
    {{Storage::full, "sd", "UL", "1n"}, 1, "y0", {"y0s"}, 1},
    {{Storage::full, "cz", "UL", "1n"}, 1, "y0", {"y0s"}, 0},

    {{Storage::band, "sd", "UL", "1n"}, 1, "y0", {"y0s"}, 1},
    {{Storage::band, "cz", "UL", "1n"}, 1, "y0", {"y0s"}, 0},

    {{Storage::packed, "d", "U", "1"}, 2, "y10", {"y10s", "y1s"}, 0b01},
    {{Storage::packed, "s", "U", "1"}, 2, "y10", {"y01s", "y1s"}, 0},
    {{Storage::packed, "d", "L", "1"}, 2, "y10", {"y0s", "y10s"}, 0b01},
    {{Storage::packed, "s", "L", "1"}, 2, "y10", {"y0s", "10ys"}, 0b11, "", "y01"},
    {{Storage::packed, "c", "U", "1"}, 4, "y0123", {"y123s0", "y1s23", "y23s", "y3s"}, 0, "y1230", "", "0123y"},
    {{Storage::packed, "z", "U", "1"}, 4, "y3210", {"y123s0", "y1s23", "y23s", "y3s"}, 0},
    {{Storage::packed, "z", "U", "n"}, 4, "y3210", {"y1s023", "y1s23", "y23s", "y3s"}, 0},
    {{Storage::packed, "c", "U", "n"}, 2, "y01", {"y1s0", "y1s"}, 0},
    {{Storage::packed, "c", "L", "1"}, 4, "y0123", {"y0s", "y10s", "y102s", "y1023s"}, 0, "y1023", "", "0123y"},
    {{Storage::packed, "z", "L", "1"}, 4, "y0321", {"y0s", "10ys", "102ys", "1023ys"}, 0},
    {{Storage::packed, "cz", "L", "n"}, 2, "y01", {"y0s", "10ys"}, 0},
    {{Storage::packed, "sd", "U", "1n"}, 1, "y0", {"y0s"}, 1},
    {{Storage::packed, "sd", "L", "n"}, 1, "y0", {"y0s"}, 1},
    {{Storage::packed, "sd", "L", "1"}, 1, "y0", {"y0"}, 1},
    {{Storage::packed, "cz", "U", "1n"}, 1, "y0", {"ys0"}, 0},
    {{Storage::packed, "cz", "L", "1"}, 1, "y0", {"y0s"}, 0},
    {{Storage::packed, "cz", "L", "n"}, 1, "y0", {"y0"}, 0},
};

constexpr bool by_element(Case c) { return (!c.unit && !c.is('z')) || (c.packed() && c.is('s') && !c.upper); }

constexpr Pass pass_of(Case c, int columns)
{
    const Scheme scheme = find(schemes, c, columns);
    Pass pass = !by_element(c)   ? sums_in_registers(c.kind, scheme.twofold)
                : scheme.twofold ? sums_by_turns
                                 : plain_sums;
    if (c.packed() && c.is('s') && c.unit) {  // sums of any length use registers, those of pairs take shorter steps
        pass.minimum = 0;
        if (c.upper && columns == 2) pass.registers = 1;
    }
    pass.rows = scheme.rows;
    pass.head = scheme.head;
    pass.inside = scheme.inside;
    pass.aligned = scheme.aligned;
    return pass;
}

constexpr Order own_row(Case c, int columns, int row) { return find(schemes, c, columns).own[row]; }

/// t A(j,j), of which only the real part is read. zyn_c takes it as a complex number, so that infinities give NaNs.
template <class T>
T diagonal_term(T stored, T t)
{
    if constexpr (std::is_same_v<T, zyn_c>)
        return zyn_c{stored.re, 0} * t;
    else
        return real(stored) * t;
}

/// Columns j, j+1, … with the stored rows first … last-1 beside them.
template <Case p, int count, class T, class X, class Y>
FLATTEN void add_columns(Columns<const T> a, Index j, Index first, Index last, T alpha, X x, Y y)
{
    // Packed Hermitian sums take the elements between the columns last, the others start with them.
    constexpr bool between_last = p.packed() && !p.real() && p.upper;
    const T* column[count];
    T t[count], between[count] = {}, s[count] = {};
    each<count>([&](auto c) {
        column[c] = a[j + c];
        t[c] = alpha * x[j + c];
        each<count>([&](auto r) {
            if constexpr (p.upper ? r < c : r > c) between[c] += conj(column[c][j + r]) * x[j + r];
        });
        if constexpr (!between_last) s[c] = between[c];
    });
    sweep<pass_of(p, count), std::conditional_t<by_element(p), T, Pack<T>>, true>(first, last, column, y, t, x, s);
    each<count>([&](auto r) {
        if constexpr (between_last) s[r] += between[r];
        y[j + r] = add_up<own_row(p, count, r)>([&](auto term) {
            if constexpr (term == 'y')
                return y[j + r];
            else if constexpr (term == 's')
                return alpha * s[r];
            else if constexpr (term - '0' == r)
                return diagonal_term(column[r][j + r], t[r]);
            else
                return column[term - '0'][j + r] * t[term - '0'];
        });
    });
}

/// `beside` diagonals are stored beside the main one.
template <char kind, Storage storage, bool upper, class T>
void add_symmetric(Index n, Index beside, T alpha, Columns<const T> a, const T* x, Index incx, T* y, Index incy)
{
    const auto add = [&]<bool unit>(auto from, auto to) {
        constexpr Case p = {kind, storage, upper, unit};
        walk<columns_together(schemes, p)>(n, true, false, [&](auto count, Index j) {
            const Index first = upper ? std::max<Index>(j - beside, 0) : j + count;
            const Index last = upper ? j : std::min(n, j + count + beside);
            add_columns<p, count>(a, j, first, last, alpha, from, to);
        });
    };
    if (incx == 1 && incy == 1)
        add.template operator()<true>(x, y);
    else
        add.template operator()<false>(Vector<const T>(x, n, incx), Vector<T>(y, n, incy));
}

/// y := y + alpha A x
template <char kind, Storage storage, class T>
void multiply_symmetric(bool upper, Index n, Index beside, T alpha, Columns<const T> a, const T* x, Index incx, T* y,
                        Index incy)
{
    if (upper)
        add_symmetric<kind, storage, true>(n, beside, alpha, a, x, incx, y, incy);
    else
        add_symmetric<kind, storage, false>(n, beside, alpha, a, x, incx, y, incy);
}

}  // namespace zyn::level2
