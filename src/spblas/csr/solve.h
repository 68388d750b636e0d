// Triangular and diagonal systems, solved in place for one vector or for many columns. Each row is split where its
// diagonal entry lies or would lie; a row without one divides by 0. The values of entries outside the triangle are
// never used.
//
//     rows         y_i := (y_i - Σ a_ij y_j) / a_ii
//     transposed   y_i := y_i / a_ii, then y_j -= a_ij y_i
#pragma once

#include "base/inline.h"
#include "base/quotient.h"
#include "spblas/csr/matrix.h"
#include "spblas/dense.h"

namespace zyn::spblas {

template <class T, class Int>
Index first_not_left(const Csr<T, Int>& a, typename Csr<T, Int>::Row row, Index i)
{
    Index p = row.begin;
    while (p < row.end && a.column(p) < i) ++p;
    return p;
}

template <class T, class Int>
Index last_not_right(const Csr<T, Int>& a, typename Csr<T, Int>::Row row, Index i)
{
    Index p = row.end - 1;
    while (p >= row.begin && a.column(p) > i) --p;
    return p;
}

template <class T, class Int>
bool is_diagonal(const Csr<T, Int>& a, typename Csr<T, Int>::Row row, Index p, Index i)
{
    return p >= row.begin && p < row.end && a.column(p) == i;
}

/// What p holds if it is the diagonal entry of row i, otherwise 0.
template <bool conjugate, class T, class Int>
T diagonal(const Csr<T, Int>& a, typename Csr<T, Int>::Row row, Index p, Index i)
{
    return is_diagonal(a, row, p, i) ? a.template value<conjugate>(p) : T{};
}

/// operation(element) for each column
template <class T, class Operation>
T each(T x, Operation operation)
{
    return operation(x);
}
template <class T, int registers, class Operation>
Block<T, registers> each(Block<T, registers> block, Operation operation)
{
    T elements[width<decltype(block)>];
    std::memcpy(elements, &block, sizeof block);
    for (T& x : elements) x = operation(x);
    std::memcpy(&block, elements, sizeof block);
    return block;
}

/// 1/d as the lower solves take it; its zeros and last bits may differ from those of a quotient.
inline zyn_c reciprocal(zyn_c d)
{
    const double re = d.re, im = d.im, inverse = 1 / (re * re + im * im);
    return {static_cast<float>(re * inverse), static_cast<float>(0 - im * inverse)};
}

/// Divides by d. With many columns they all take the same 1/d.
template <class T, bool many>
struct Divisor {
    T d, inverse;

    explicit Divisor(T d, bool lower = false) : d(d)
    {
        if constexpr (!many)
            inverse = {};
        else if constexpr (std::is_same_v<T, zyn_c>)
            inverse = lower ? reciprocal(d) : quotient(T{1, 0}, d);
        else if constexpr (Complex<T>)
            inverse = quotient(T{1, 0}, d);
        else
            inverse = 1 / d;
    }

    template <bool lower, class V>
    V divide(V x) const
    {
        if constexpr (!many)
            return each(x, [this](T x) { return quotient(x, d); });
        else if constexpr (lower && std::is_same_v<T, zyn_z>)  // 1/d may leave the range where x/d doesn't
            return each(x, [this](T x) { return moderate(x) && moderate(d) ? inverse * x : quotient(x, d); });
        else
            return inverse * x;
    }
};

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
        const auto factor = x.each([a](int) {
            if constexpr (sizeof(T) == 16)
                return Lanes<Real<T>>{a.re, a.im};
            else
                return Lanes<Real<T>>{a.re, a.im, a.re, a.im};
        });
        // one factor's real part times both parts of the other, then its imaginary part
        const auto &left = real_first ? factor : x, &right = real_first ? x : factor;
        return x.each([&](int r) {
            return subtract_add(real_parts(left.part[r]) * right.part[r] + sum.part[r],
                                imaginary_parts(left.part[r]) * swap_parts(right.part[r]));
        });
    }
}

/// A row as the solves use it.
template <class T, class Int, bool many>
struct Equation {
    Index i;
    typename Csr<T, Int>::Row others;  // the entries of the triangle beside the diagonal
    Divisor<T, many> divisor;
};

template <bool conjugate, bool unit, bool row_major, class Span, class T, class Int>
FLATTEN void solve_lower(Csr<T, Int> a, Index m, Span columns, Dense<row_major, T> y)
{
    constexpr bool many = std::is_same_v<Span, Range>;
    const auto equation = [&](Index i) {
        auto row = a(i);
        const Index p = first_not_left(a, row, i);
        const T divisor = unit ? T{} : diagonal<conjugate>(a, row, p, i);
        row.end = p;
        return Equation<T, Int, many>{i, row, Divisor<T, many>(divisor, true)};
    };
    const auto step = [&](Index i, auto equation, auto y) {
        std::remove_cvref_t<decltype(y[i])> sum = {};
        for (Index p = equation.others.begin; p < equation.others.end; ++p) {
            const T value = a.template value<conjugate>(p);
            if constexpr (many)
                sum = add_product<!unit>(sum, value, y[a.column(p)]);
            else
                sum = sum + value * y[a.column(p)];
        }
        y.set(i, unit ? y[i] - sum : equation.divisor.template divide<true>(y[i] - sum));
    };
    for_rows({0, m}, columns, equation, step, y);
}

template <bool conjugate, bool row_major, class Span, class T, class Int>
FLATTEN void solve_upper(Csr<T, Int> a, bool unit, Index m, Span columns, Dense<row_major, T> y)
{
    constexpr bool many = std::is_same_v<Span, Range>;
    a.ahead = -a.ahead;
    const auto equation = [&](Index k) {
        const Index i = m - 1 - k;
        auto row = a(i);
        const Index p = first_not_left(a, row, i);
        const T divisor = unit ? T{} : diagonal<conjugate>(a, row, p, i);
        row.begin = p + is_diagonal(a, row, p, i);
        return Equation<T, Int, many>{i, row, Divisor<T, many>(divisor)};
    };
    const auto step = [&](Index, auto equation, auto y) {
        const auto rest = y[equation.i] - row_sum<conjugate>(a, equation.others, y);
        y.set(equation.i, unit ? rest : equation.divisor.template divide<false>(rest));
    };
    for_rows({0, m}, columns, equation, step, y);
}

template <bool conjugate, bool row_major, class Span, class T, class Int>
FLATTEN void solve_transposed(Csr<T, Int> a, bool lower, bool unit, Index m, Span columns, Dense<row_major, T> y)
{
    if (lower) a.ahead = -a.ahead;
    const auto equation = [&](Index k) {
        const Index i = lower ? m - 1 - k : k;
        auto row = a(i);
        const Index p = lower ? last_not_right(a, row, i) : first_not_left(a, row, i);
        const T divisor = unit ? T{} : diagonal<conjugate>(a, row, p, i);
        const bool skip = is_diagonal(a, row, p, i);
        if (lower)
            row.end = p + !skip;
        else
            row.begin = p + skip;
        return Equation<T, Int, false>{i, row, Divisor<T, false>(divisor)};
    };
    const auto step = [&](Index, auto equation, auto y) {
        const auto [i, others, divisor] = equation;
        auto x = y[i];
        if (!unit) y.set(i, x = divisor.template divide<false>(x));
        x = decltype(x){} - x;
        // away from the diagonal
        if (lower)
            for (Index p = others.end; p-- > others.begin;) y.add(a.column(p), a.template value<conjugate>(p) * x);
        else
            for (Index p = others.begin; p < others.end; ++p) y.add(a.column(p), a.template value<conjugate>(p) * x);
    };
    for_rows({0, m}, columns, equation, step, y);
}

/// y_i := (alpha / a_ii) y_i
template <bool conjugate, bool row_major, class Span, class T, class Int>
FLATTEN void solve_diagonal(Csr<T, Int> a, T alpha, Index m, Span columns, Dense<row_major, T> y)
{
    const auto factor = [&](Index i) {
        const auto row = a(i);
        return quotient(alpha, diagonal<conjugate>(a, row, first_not_left(a, row, i), i));
    };
    const auto step = [](Index i, T factor, auto y) { y.set(i, factor * y[i]); };
    for_rows({0, m}, columns, factor, step, y);
}

}  // namespace zyn::spblas
