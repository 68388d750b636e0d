// The heart of this folder: one pass down some rows of neighbouring columns, which may do one or both of
//
//     y(i) += Σ A(i,c) t(c)            and            s(c) += Σ op(A(i,c)) x(i).
//
// Every element of A is read once. Sums are split in the same way everywhere: single rows up to a 16-byte boundary of
// the array that guides the pass, then steps of registers, whose lanes meet at the end, then the rows that are left.
#pragma once

#include <algorithm>

#include "base/inline.h"
#include "base/pack.h"
#include "base/sum.h"
#include "blas/level2/order.h"

namespace zyn::level2 {

/// What decides the last bits of a pass.
struct Pass {
    Order rows = {};     // the terms onto a row: 'y' itself and the columns' products. None: no row is changed
    Order head = {};     // before the first boundary, if it differs
    Order inside = {};   // in the steps, if it differs
    Order aligned = {};  // in the steps, if it differs where `tested` starts them on a 16-byte boundary
    char tested = 'x';   // x or a column
    bool sums = false;
    bool minus = false;  // the terms are subtracted
    // The halves of a complex product may be added one after the other, first that with the real part of A ('a') or of
    // the vector ('x').
    char halves = 0;        // onto a sum
    Order row_halves = {};  // onto a row: a letter for each product in turn
    bool downward = false;  // from the last row to the first; only element by element
    int minimum = 0;        // fewer rows go one by one
    int registers = 0;      // for each step; 0: all rows go one by one
    unsigned twofold = 0;   // the columns (a bit for each) whose sums grow in two registers by turns
    char guide = 'v';       // the vector, or the first column
    int boundary = 16;
    int shift = 0;  // column c meets x(i + c shift)
    int next = 1;   // the next columns stand to the right (1) or to the left (-1)
};

/// The steps that most passes over one kind of number take. Complex sums are never twofold.
constexpr Pass in_registers(char kind, Pass pass)
{
    pass.minimum = kind == 's' ? 11 : kind == 'd' ? 9 : kind == 'c' ? 3 : 0;
    pass.registers = kind == 's' ? 2 : kind == 'd' ? 4 : 1;
    if (kind == 'c' || kind == 'z') pass.twofold = 0;
    return pass;
}
constexpr Pass sums_in_registers(char kind, unsigned twofold)
{
    return in_registers(kind, {.sums = true, .twofold = twofold});
}

/// Every other row's term goes to a second sum.
constexpr Pass by_turns(Pass pass)
{
    pass.minimum = pass.registers = 2;
    pass.twofold = ~0u;
    return pass;
}
constexpr Pass plain_sums = {.sums = true}, sums_by_turns = by_turns(plain_sums);

/// The letter that names a kind of number.
template <class T>
inline constexpr char kind_of = sizeof(T) == 4    ? 's'
                                : sizeof(T) == 16 ? 'z'
                                : Complex<T>      ? 'c'
                                                  : 'd';

/// y + a x or y + conj(a) x, where a complex product's halves are added one after the other: first those with the real
/// part of a, or of x.
template <bool by_x = false, bool conjugated = false, class V>
ALWAYS_INLINE inline V add_product(V y, V a, V x)
{
    if constexpr (requires { a.parts; }) {
        if constexpr (by_x) {
            const auto b = conjugated ? subtract_add(-decltype(a.parts){}, -a.parts) : a.parts;
            const auto im = subtract_add(-decltype(x.parts){}, imaginary_parts(x.parts));
            return {(y.parts + real_parts(x.parts) * b) + im * swap_parts(b)};
        } else {
            const auto turned = subtract_add(-decltype(x.parts){}, swap_parts(x.parts));
            return {(y.parts + real_parts(a.parts) * x.parts) +
                    imaginary_parts(a.parts) * (conjugated ? -turned : turned)};
        }
    } else if constexpr (requires { a.re; }) {
        const V b = conj_if<conjugated>(a), p = by_x ? x : b, q = by_x ? b : x;
        return {(y.re + p.re * q.re) - p.im * q.im, (y.im + p.re * q.im) + p.im * q.re};
    } else {
        return y + a * x;
    }
}

/// One element and zeros.
template <class V, class T>
ALWAYS_INLINE inline V first_of(T x)
{
    if constexpr (std::is_same_v<V, T>)
        return x;
    else if constexpr (Complex<T>)
        return {Lanes<Real<T>>{x.re, x.im}};
    else
        return V{x};
}

/// The sum of the elements.
template <class T, class V>
ALWAYS_INLINE inline T sum_of(V v)
{
    if constexpr (std::is_same_v<V, T>)
        return v;
    else if constexpr (std::is_same_v<T, zyn_c>)
        return {v.parts[0] + v.parts[2], v.parts[1] + v.parts[3]};
    else if constexpr (std::is_same_v<T, zyn_z>)
        return {v.parts[0], v.parts[1]};
    else
        return total(v);
}

/// sum ± op(a) x
template <bool minus, char halves, bool conjugated = false, class V>
ALWAYS_INLINE inline V join(V sum, V a, V x)
{
    if constexpr (halves == 0)
        return plus_or_minus<minus>(sum, product<conjugated>(a, x));
    else if constexpr (minus)
        return join<false, halves, conjugated>(sum, a, -x);
    else
        return add_product<halves == 'x', conjugated>(sum, a, x);
}

/// Asks for row i of the next columns, once for each line of the cache; the rows go by in steps of `step`. Left to
/// itself the processor foresees a few columns too late: dsymv, n = 3000, takes 1.6 ms without this and 1.0 ms with it.
/// 12 columns and more don't need it.
template <int columns, int step, int direction = 1, class Pointers>
ALWAYS_INLINE inline void fetch_next(Index i, const Pointers& a)
{
    constexpr Index line = 64 / sizeof *a[0];
    if constexpr (columns > 1 && columns < 12)
        if ((i & (line - 1)) < step) {
            const Index next = i + direction * columns * (a[1] - a[0]);
            each<columns>([&](auto c) ALWAYS_INLINE { __builtin_prefetch(a[c] + next); });
        }
}

namespace detail {

template <Pass pass, Order order, bool conjugated, class V, class T, int columns, class Y, class X, class Sum>
ALWAYS_INLINE inline void step(Index i, const T* const (&a)[columns], Y y, const V (&t)[columns], X x, Sum&& sum)
{
    V column[columns];
    each<columns>([&](auto c) ALWAYS_INLINE { column[c] = load_at<V>(a[c], i); });
    if constexpr (pass.sums)
        each<columns>([&](auto c) ALWAYS_INLINE {
            sum(c) = join<pass.minus, pass.halves, conjugated>(sum(c), column[c], load_at<V>(x, i + c * pass.shift));
        });
    if constexpr (order.count > 0 && pass.row_halves.count > 0) {
        V row = load_at<V>(y, i);
        each<columns>([&](auto c) ALWAYS_INLINE {
            constexpr int next = order.terms[c + 1] - '0';
            row = join<pass.minus, pass.row_halves.terms[c]>(row, column[next], t[next]);
        });
        store_at(y, i, row);
    } else if constexpr (order.count > 0) {
        store_at(y, i, add_up<order, pass.minus>([&](auto term) ALWAYS_INLINE {
                     if constexpr (term == 'y')
                         return load_at<V>(y, i);
                     else
                         return product(column[term - '0'], t[term - '0']);
                 }));
    }
}

}  // namespace detail

/// Rows first … last-1; A(i,c) is a[c][i]. V is what a register holds: a Pack or a single element.
template <Pass pass, class V, bool conjugated = false, class T, int columns, class Y, class X>
ALWAYS_INLINE inline void sweep(Index first, Index last, const T* const (&a)[columns], Y y, const T (&t)[columns], X x,
                                T (&s)[columns])
{
    const auto at = [=](Index i) ALWAYS_INLINE { return pass.downward ? first + last - 1 - i : i; };
    const auto single = [&]<Order order>(Index i) ALWAYS_INLINE {
        detail::step<pass, order, conjugated, T>(at(i), a, y, t, x, [&](auto c) ALWAYS_INLINE -> T& { return s[c]; });
    };
    Index i = first;
    if constexpr (pass.registers > 0) {
        constexpr int length = elements<V, T>;
        const auto* guide = pass.guide != 'v' ? a[0] + first : pass.rows.count ? &y[first] : &x[first];
        const bool unaligned = length > 1 && reinterpret_cast<std::uintptr_t>(guide) % sizeof(T) != 0;
        if (last - first >= pass.minimum && !unaligned) {
            if constexpr (length > 1)
                for (const Index head = std::min(last, first + elements_to_boundary(guide, pass.boundary)); i < head;
                     ++i)
                    single.template operator()<pass.head.or_else(pass.rows)>(i);

            V factor[columns], sum[2][columns];
            each<columns>([&](auto c) ALWAYS_INLINE {
                factor[c] = fill_with<V>(t[c]);
                sum[0][c] = first_of<V>(s[c]);
                sum[1][c] = first_of<V>(T());
            });
            const auto steps = [&]<Order order>() ALWAYS_INLINE {
                for (; last - i >= pass.registers * length; i += pass.registers * length) {
                    fetch_next<columns, pass.registers * length, pass.next>(at(i), a);
                    each<pass.registers>([&](auto r) ALWAYS_INLINE {
                        detail::step<pass, order, conjugated, V>(
                            at(i + r * length), a, y, factor, x,
                            [&](auto c) ALWAYS_INLINE -> V& { return sum[pass.twofold >> c & r & 1][c]; });
                    });
                }
            };
            const auto* tested = pass.tested == 'x' ? &x[i] : a[(pass.tested - '0') % columns] + i;
            if (pass.aligned.count && reinterpret_cast<std::uintptr_t>(tested) % 16 == 0)
                steps.template operator()<pass.aligned.or_else(pass.rows)>();
            else
                steps.template operator()<pass.inside.or_else(pass.rows)>();
            each<columns>([&](auto c) ALWAYS_INLINE {
                s[c] = sum_of<T>(pass.twofold >> c & 1 ? sum[0][c] + sum[1][c] : sum[0][c]);
            });
        }
    }
    for (; i < last; ++i) single.template operator()<pass.rows>(i);
}

/// y(i) += Σ A(i,c) t(c) alone.
template <Pass pass, class V, class T, int columns, class Y>
ALWAYS_INLINE inline void update_rows(Index first, Index last, const T* const (&a)[columns], Y y, const T (&t)[columns])
{
    T none[columns] = {};
    sweep<pass, V>(first, last, a, y, t, y, none);
}

/// s(c) += Σ op(A(i,c)) x(i) alone.
template <Pass pass, class V, bool conjugated, class T, int columns, class X>
ALWAYS_INLINE inline void add_products(Index first, Index last, const T* const (&a)[columns], X x, T (&s)[columns])
{
    const T none[columns] = {};
    sweep<pass, V, conjugated>(first, last, a, x, none, x, s);
}

}  // namespace zyn::level2
