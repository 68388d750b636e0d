// Triangular and diagonal systems, solved in place for one vector or for many columns. Each row is split where its
// diagonal entry lies or would lie; a row without one divides by 0. The values of entries outside the triangle are
// never used.
//
//     rows         y_i := (y_i - Σ a_ij y_j) / a_ii
//     transposed   y_i := y_i / a_ii, then y_j -= a_ij y_i
#pragma once

#include "base/inline.h"
#include "spblas/csr/matrix.h"
#include "spblas/divisor.h"

namespace zyn::spblas {

/// What p holds if it is the diagonal entry of row i, otherwise 0.
template <class T, class Int, bool conjugate>
T diagonal(const Csr<T, Int, conjugate>& a, Range row, Index p, Index i)
{
    return a.is_in_column(row, p, i) ? a.value(p) : T{};
}

/// sum + a x, where complex numbers add one real product after the other. In the imaginary part a.re x.im comes first,
/// or last.
template <bool real_first, class T>
T add_product(T sum, T a, T x)
{
    if constexpr (!Complex<T>)
        return sum + a * x;
    else if constexpr (real_first)
        return {(a.re * x.re + sum.re) - a.im * x.im, (a.re * x.im + sum.im) + a.im * x.re};
    else
        return {(a.re * x.re + sum.re) - a.im * x.im, (a.im * x.re + sum.im) + a.re * x.im};
}
template <bool real_first, class T, int registers>
Block<T, registers> add_product(Block<T, registers> sum, T a, Block<T, registers> x)
{
    if constexpr (!Complex<T>) {
        return sum + a * x;
    } else {
        const auto factor = x.by_registers([a](int) { return fill(a); });
        // one factor's real part times both parts of the other, then its imaginary part
        const auto &left = real_first ? factor : x, &right = real_first ? x : factor;
        return x.by_registers([&](int r) {
            return subtract_add(real_parts(left.part[r]) * right.part[r] + sum.part[r],
                                imaginary_parts(left.part[r]) * swap_parts(right.part[r]));
        });
    }
}

/// A row as the solves use it. Where ones take the diagonal's place, nothing is divided.
template <class T, bool many>
struct Equation {
    Index i;
    Range others;  // the entries of the triangle beside the diagonal
    Divisor<T, many> divisor;
};

/// Row i, whose diagonal entry lies at p, an end of `others`, if it is stored. A flag in place of the branch takes a
/// tenth longer.
template <bool many, class T, class Int, bool conjugate>
Equation<T, many> equation_at(const Csr<T, Int, conjugate>& a, bool unit, Index i, Index p, Range others)
{
    T divisor = number<T>(unit ? 1 : 0);
    if (a.is_in_column(others, p, i)) {
        if (!unit) divisor = a.value(p);
        p == others.begin ? ++others.begin : --others.end;
    }
    return {i, others, Divisor<T, many>(divisor)};
}

template <bool unit, bool row_major, class Span, class T, class Int, bool conjugate>
FLATTEN void solve_lower(Csr<T, Int, conjugate> a, Index m, Span columns, Dense<row_major, T> y)
{
    constexpr bool many = std::is_same_v<Span, Range>;
    const auto equation = [&](Index i) {
        const Range row = a(i);
        const Index p = a.first_not_left(row, i);
        const T divisor = unit ? number<T>(1) : diagonal(a, row, p, i);
        return Equation<T, many>{i, {row.begin, p}, Divisor<T, many>(divisor, true)};
    };
    const auto step = [&](Index i, auto equation, auto y) {
        std::remove_cvref_t<decltype(y[i])> sum = {};
        for (Index p = equation.others.begin; p < equation.others.end; ++p) {
            const T value = a.value(p);
            if constexpr (many)
                sum = add_product<!unit>(sum, value, y[a.column(p)]);
            else
                sum = sum + value * y[a.column(p)];
        }
        y.set(i, unit ? y[i] - sum : equation.divisor.divide_difference(y[i], sum));
    };
    for_rows({0, m}, columns, equation, step, y);
}

/// Solves m rows one after the other, in the order in which equation(0), equation(1), ... give them.
template <class Matrix, bool row_major, class Span, class T, class Equations>
FLATTEN void solve_in_order(const Matrix& a, bool unit, Index m, Equations equation, Span columns,
                            Dense<row_major, T> y)
{
    const auto step = [&](Index, auto equation, auto y) {
        const auto rest = y[equation.i] - row_sum(a, equation.others, y);
        y.set(equation.i, unit ? rest : equation.divisor.divide(rest));
    };
    for_rows({0, m}, columns, equation, step, y);
}

template <bool row_major, class Span, class T, class Int, bool conjugate>
void solve_upper(Csr<T, Int, conjugate> a, bool unit, Index m, Span columns, Dense<row_major, T> y)
{
    constexpr bool many = std::is_same_v<Span, Range>;
    a.ahead = -a.ahead;
    const auto equation = [&](Index k) {
        const Index i = m - 1 - k;
        const Range row = a(i);
        const Index p = a.first_not_left(row, i);
        return equation_at<many>(a, unit, i, p, {p, row.end});
    };
    solve_in_order(a, unit, m, equation, columns, y);
}

template <bool row_major, class Span, class T, class Int, bool conjugate>
FLATTEN void solve_transposed(Csr<T, Int, conjugate> a, bool lower, bool unit, Index m, Span columns,
                              Dense<row_major, T> y)
{
    if (lower) a.ahead = -a.ahead;
    const auto equation = [&](Index k) {
        const Index i = lower ? m - 1 - k : k;
        const Range row = a(i);
        const Index p = lower ? a.last_not_right(row, i) : a.first_not_left(row, i);
        return equation_at<false>(a, unit, i, p, lower ? Range{row.begin, p + 1} : Range{p, row.end});
    };
    const auto step = [&](Index, auto equation, auto y) {
        const auto [i, others, divisor] = equation;
        auto x = y[i];
        if (!unit) y.set(i, x = divisor.divide(x));
        x = decltype(x){} - x;
        // away from the diagonal
        if (lower)
            for (Index p = others.end; p-- > others.begin;) y.add(a.column(p), a.value(p) * x);
        else
            for (Index p = others.begin; p < others.end; ++p) y.add(a.column(p), a.value(p) * x);
    };
    for_rows({0, m}, columns, equation, step, y);
}

/// y_i := (alpha / a_ii) y_i
template <bool row_major, class Span, class T, class Int, bool conjugate>
FLATTEN void solve_diagonal(Csr<T, Int, conjugate> a, T alpha, Index m, Span columns, Dense<row_major, T> y)
{
    const auto factor = [&](Index i) {
        const Range row = a(i);
        return quotient(alpha, diagonal(a, row, a.first_not_left(row, i), i));
    };
    const auto step = [](Index i, T factor, auto y) { y.set(i, factor * y[i]); };
    for_rows({0, m}, columns, factor, step, y);
}

}  // namespace zyn::spblas
