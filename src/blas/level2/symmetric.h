// y := alpha A x + beta y for a symmetric or Hermitian A, of which one triangle is stored.
//
// The columns are taken some at a time. A stored element beside the diagonal serves twice, for its row and, conjugated,
// for its column's sum; the tables tell the order in which a row receives its terms.
#pragma once

#include <array>

#include "base/inline.h"
#include "blas/level2/cases.h"
#include "blas/level2/columns.h"
#include "blas/scale.h"

namespace zyn::level2 {

struct Scheme {
    Where where;
    int columns;
    std::array<Order, 4> own;  // the columns' own rows: 'y' itself, the columns' products, 's' for alpha times the sum
    Pass orders;               // the rows beside the columns, and the sums
};

constexpr Scheme for_full[] = {
    {{"d", "U", "1"}, 4, {"y2310s", "y231s", "y23s", "y3s"}, {.rows = "y2301", .head = "y2310", .twofold = 0b1000}},
    {{"s", "U", "1"}, 4, {"y1230s", "y123s", "y23s", "y3s"}, {.rows = "y0123", .twofold = 0b1000}},
    {{"c", "U", "1"}, 4, {"y1230s", "y123s", "y23s", "y3s"}, {.rows = "y0123", .head = "y1230", .aligned = "0123y"}},
    {{"z", "U", "1"}, 4, {"y0123s", "y123s", "y23s", "y3s"}, {.rows = "y3210"}},
    {{"sdcz", "U", "n"}, 4, {"y0123s", "y123s", "y23s", "y3s"}, {.rows = "y3210"}},
    {{"sd", "L", "1"}, 4, {"y0s", "y01s", "y012s", "y0123s"}, {.rows = "y0123", .twofold = 0b1000}},
    {{"c", "L", "1"}, 4, {"y0s", "y01s", "y012s", "y0123s"}, {.rows = "y0123", .aligned = "0123y"}},
    {{"z", "L", "1"}, 4, {"y0s", "y10s", "y210s", "y3210s"}, {.rows = "y3210"}},
    {{"sd", "L", "n"}, 4, {"y0s", "y10s", "y210s", "y3210s"}, {.rows = "y3210"}},
    {{"cz", "L", "n"}, 4, {"y0s", "y01s", "y012s", "y0123s"}, {.rows = "y3210"}},
    {{"sd", "UL", "1n"}, 1, {"y0s"}, {.rows = "y0", .twofold = 1}},
    {{"cz", "UL", "1n"}, 1, {"y0s"}, {.rows = "y0"}},
};

constexpr Scheme for_packed[] = {
    {{"d", "U", "1"}, 2, {"y10s", "y1s"}, {.rows = "y10", .twofold = 0b01}},
    {{"s", "U", "1"}, 2, {"y01s", "y1s"}, {.rows = "y10"}},
    {{"d", "L", "1"}, 2, {"y0s", "y10s"}, {.rows = "y10", .twofold = 0b01}},
    {{"s", "L", "1"}, 2, {"y0s", "10ys"}, {.rows = "y10", .inside = "y01", .twofold = 0b11}},
    {{"c", "U", "1"}, 4, {"y123s0", "y1s23", "y23s", "y3s"}, {.rows = "y0123", .head = "y1230", .aligned = "0123y"}},
    {{"z", "U", "1"}, 4, {"y123s0", "y1s23", "y23s", "y3s"}, {.rows = "y3210"}},
    {{"z", "U", "n"}, 4, {"y1s023", "y1s23", "y23s", "y3s"}, {.rows = "y3210"}},
    {{"c", "U", "n"}, 2, {"y1s0", "y1s"}, {.rows = "y01"}},
    {{"c", "L", "1"}, 4, {"y0s", "y10s", "y102s", "y1023s"}, {.rows = "y0123", .head = "y1023", .aligned = "0123y"}},
    {{"z", "L", "1"}, 4, {"y0s", "10ys", "102ys", "1023ys"}, {.rows = "y0321"}},
    {{"cz", "L", "n"}, 2, {"y0s", "10ys"}, {.rows = "y01"}},
    {{"sd", "U", "1n"}, 1, {"y0s"}, {.rows = "y0", .twofold = 1}},
    {{"sd", "L", "n"}, 1, {"y0s"}, {.rows = "y0", .twofold = 1}},
    {{"sd", "L", "1"}, 1, {"y0"}, {.rows = "y0", .twofold = 1}},
    {{"cz", "U", "1n"}, 1, {"ys0"}, {.rows = "y0"}},
    {{"cz", "L", "1"}, 1, {"y0s"}, {.rows = "y0"}},
    {{"cz", "L", "n"}, 1, {"y0"}, {.rows = "y0"}},
};

constexpr Scheme for_band[] = {
    {{"sd", "UL", "1n"}, 1, {"y0s"}, {.rows = "y0", .twofold = 1}},
    {{"cz", "UL", "1n"}, 1, {"y0s"}, {.rows = "y0"}},
};

constexpr std::span<const Scheme> schemes[] = {for_full, for_packed, for_band};

constexpr bool by_element(Case c) { return (!c.unit && !c.is('z')) || (c.packed() && c.is('s') && !c.upper); }

constexpr Pass pass_of(Case c, int columns)
{
    Pass pass = find(schemes, c, columns).orders;
    pass.sums = true;
    if (!by_element(c))
        pass = in_registers(c.kind, pass);
    else if (pass.twofold != 0)
        pass = by_turns(pass);
    if (c.packed() && c.is('s') && c.unit) {  // sums of any length use registers, those of pairs take shorter steps
        pass.minimum = 0;
        if (c.upper && columns == 2) pass.registers = 1;
    }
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
FLATTEN void add_columns(const Columns<const T>& a, Index j, Index first, Index last, T alpha, X x, Y y)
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
template <Storage storage, bool upper, class T>
void add_symmetric(Index n, Index beside, T alpha, Columns<const T> a, const T* x, Index incx, T* y, Index incy)
{
    const auto add = [&]<bool unit>(auto from, auto to) {
        constexpr Case p = {kind_of<T>, storage, upper, unit};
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
template <Storage storage, class T>
void multiply_symmetric(bool upper, Index n, Index beside, T alpha, Columns<const T> a, const T* x, Index incx, T* y,
                        Index incy)
{
    if (upper)
        add_symmetric<storage, true>(n, beside, alpha, a, x, incx, y, incy);
    else
        add_symmetric<storage, false>(n, beside, alpha, a, x, incx, y, incy);
}

}  // namespace zyn::level2
