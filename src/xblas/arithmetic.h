// The arithmetic of the extended-precision products: plain floats or doubles, or pairs of doubles.
//
// Everything works on V, a register with a number for each of some rows. Each operation is rounded on its own and
// stands in the order in which it has to be done: the errors that it leaves are what the next ones pick up.
#pragma once

#include <type_traits>

#include "base/scalar.h"

namespace zyn::xblas {

/// The sum of two doubles that is never carried out: about 106 bits.
template <class V>
struct DoubleDouble {
    V head{}, tail{};
};

/// a + b without an error, for |a| >= |b|
template <class V>
DoubleDouble<V> sum_with_smaller(V a, V b)
{
    const V sum = a + b;
    return {sum, b - (sum - a)};
}

/// a + b without an error
template <class V>
DoubleDouble<V> exact_sum(V a, V b)
{
    const V sum = a + b, from_b = sum - a;
    return {sum, (b - from_b) + (a - (sum - from_b))};
}

/// The upper and the lower 26 bits: products of such halves fit a double.
template <class V>
DoubleDouble<V> halves(V a)
{
    const V c = 134217729.0 * a, upper = c - (c - a);  // 2^27 + 1
    return {upper, a - upper};
}

/// a b without an error
template <class V>
DoubleDouble<V> exact_product(V a, V b)
{
    const V product = a * b;
    const auto [a1, a2] = halves(a);
    const auto [b1, b2] = halves(b);
    return {product, (((a1 * b1 - product) + a1 * b2) + a2 * b1) + a2 * b2};
}

template <class V>
DoubleDouble<V> operator+(DoubleDouble<V> a, DoubleDouble<V> b)
{
    const auto heads = exact_sum(a.head, b.head), tails = exact_sum(a.tail, b.tail);
    const auto sum = sum_with_smaller(heads.head, heads.tail + tails.head);
    return sum_with_smaller(sum.head, tails.tail + sum.tail);
}

template <class V>
DoubleDouble<V> operator-(DoubleDouble<V> a)
{
    return {-a.head, -a.tail};
}

template <class V>
DoubleDouble<V> operator*(DoubleDouble<V> a, V b)
{
    const auto product = exact_product(a.head, b);
    const auto sum = sum_with_smaller(product.head, a.tail * b);
    return sum_with_smaller(sum.head, sum.tail + product.tail);
}

/// A double that has no tail, which makes sums shorter.
template <class V>
struct Tailless {
    V head;
    operator DoubleDouble<V>() const { return {head, V{}}; }
};

template <class V>
DoubleDouble<V> operator+(DoubleDouble<V> a, Tailless<V> b)
{
    const auto heads = exact_sum(a.head, b.head);
    return sum_with_smaller(heads.head, heads.tail + a.tail);
}

template <class V>
DoubleDouble<V> operator+(Tailless<V> a, Tailless<V> b)
{
    const auto sum = exact_sum(a.head, b.head);  // + its tail: -0 becomes 0 and infinity NaN, as in longer sums
    return sum_with_smaller(sum.head, sum.tail);
}

template <class V>
Tailless<V> operator-(Tailless<V> a)
{
    return {-a.head};
}

/// Plain numbers of type R.
template <class R>
struct Plain {
    using Number = R;
    template <class V>
    using Sum = V;
    template <class V>
    static V product(V a, V b)
    {
        return a * b;
    }
    template <class V>
    static V rounded(V a)
    {
        return a;
    }
};

/// Pairs of doubles, for data of type R. Products of floats fit a double as they are.
template <class R>
struct Pairs {
    using Number = double;
    template <class V>
    using Sum = DoubleDouble<V>;
    template <class V>
    static auto product(V a, V b)
    {
        if constexpr (sizeof(R) == 4)
            return Tailless<V>{a * b};
        else
            return exact_product(a, b);
    }
    template <class V>
    static V rounded(DoubleDouble<V> a)
    {
        return a.head;
    }
};

/// One part, or the real and the imaginary one.
template <class Value, int parts>
struct RealOrComplex {
    Value part[parts]{};

    template <class Wider>
    operator RealOrComplex<Wider, parts>() const
    {
        if constexpr (parts == 1)
            return {{part[0]}};
        else
            return {{part[0], part[1]}};
    }
};

template <class A, class B, int parts>
auto operator+(const RealOrComplex<A, parts>& a, const RealOrComplex<B, parts>& b)
{
    using Value = decltype(a.part[0] + b.part[0]);
    if constexpr (parts == 1)
        return RealOrComplex<Value, 1>{{a.part[0] + b.part[0]}};
    else
        return RealOrComplex<Value, 2>{{a.part[0] + b.part[0], a.part[1] + b.part[1]}};
}

/// The product of a and b, where `times` multiplies two parts.
template <class A, class B, int parts, class Times>
auto product(const RealOrComplex<A, parts>& a, const RealOrComplex<B, parts>& b, Times times)
{
    if constexpr (parts == 1) {
        return RealOrComplex<decltype(times(a.part[0], b.part[0])), 1>{{times(a.part[0], b.part[0])}};
    } else {
        const auto re = times(a.part[0], b.part[0]) + -times(a.part[1], b.part[1]);
        return RealOrComplex<std::remove_const_t<decltype(re)>, 2>{
            {re, times(a.part[1], b.part[0]) + times(a.part[0], b.part[1])}};
    }
}

}  // namespace zyn::xblas
