// Columns that receive multiples of vectors: the loops of the rank-1 and rank-2 updates.
//
// Some columns share a pass, so that the vectors are read once for all of them. Beyond the cache, n = 3000: one column
// at a time reaches 57 % of the memory stream, 4 reach 78 %, 12 all of it.
#pragma once

#include <array>

#include "base/inline.h"
#include "blas/level2/columns.h"
#include "blas/level2/sweep.h"

namespace zyn::level2 {

/// Columns that go together. Complex factors fill more registers.
template <class T>
inline constexpr int columns_to_update = Complex<T> ? 4 : 12;

/// Products of zyn_z with a contiguous vector are added in halves.
template <class T, class X>
inline constexpr char halves_of = sizeof(T) == 16 && std::is_pointer_v<X> ? 'a' : '\0';

/// change(i, V()) for the rows first … last-1, V being a pack where the vectors are contiguous, else one element.
template <class T, class X, class Change>
ALWAYS_INLINE inline void for_rows(Index first, Index last, Change&& change)
{
    using V = std::conditional_t<std::is_pointer_v<X>, Pack<T>, T>;
    constexpr Index length = elements<V, T>;
    Index i = first;
    for (; last - i >= length; i += length) change(i, V());
    for (; i < last; ++i) change(i, T());
}

/// A(i,c) += x(i) t(c) for the rows first … last-1.
template <int count, class T, class X>
FLATTEN void add_multiples(Index first, Index last, T* const (&columns)[count], X x, const T (&factors)[count])
{
    const std::array column = std::to_array(columns);  // copies that no store can reach
    const std::array t = std::to_array(factors);
    for_rows<T, X>(first, last, [&]<class V>(Index i, V) {
        constexpr char halves = halves_of<T, X>;
        fetch_next<count, elements<V, T>>(i, column);
        const V of_x = load_at<V>(x, i);
        each<count>([&](auto c) {
            const V sum = join<false, halves>(load_at<V>(column[c], i), of_x, fill_with<V>(t[c]));
            store_at(column[c], i, sum);
        });
    });
}

/// A(i,c) += x(i) t(c) + y(i) u(c). "a01" adds one product after the other, "01a" their sum.
template <Order order, int count, class T, class X>
FLATTEN void add_two_multiples(Index first, Index last, T* const (&columns)[count], X x, X y,
                               const T (&x_factors)[count], const T (&y_factors)[count])
{
    const std::array column = std::to_array(columns);
    const std::array t = std::to_array(x_factors), u = std::to_array(y_factors);
    for_rows<T, X>(first, last, [&]<class V>(Index i, V) {
        const V of_x = load_at<V>(x, i), of_y = load_at<V>(y, i);
        each<count>([&](auto c) {
            const V sum = add_up<order>([&](auto term) {
                if constexpr (term == 'a')
                    return load_at<V>(column[c], i);
                else if constexpr (term == '0')
                    return product(of_x, fill_with<V>(t[c]));
                else
                    return product(of_y, fill_with<V>(u[c]));
            });
            store_at(column[c], i, sum);
        });
    });
}

}  // namespace zyn::level2
