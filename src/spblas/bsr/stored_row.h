// One stored row of a block (with base 1 it is a column) against the segment of a vector that it runs along:
//
//     add_products:  y + Σ alpha a_e x_e        add_multiple:  y_e := y_e + alpha a_e x
//
// Where a segment is long enough, registers take it from its first 16-byte boundary on. That fixes the order of a sum
// and how the three factors of a term are grouped, so the last bits depend on the segment's address.
#pragma once

#include <cstdint>
#include <type_traits>

#include "base/inline.h"
#include "base/sum.h"
#include "spblas/rows.h"

namespace zyn::spblas {

enum class Order {
    usual,
    entry_first,  // alpha goes to the matrix entry also in front of the boundary
    plain         // term by term, whatever the address
};

/// The elements in front of the boundary, and those behind it that fill whole steps.
struct Split {
    Index head, body;
};

template <class T>
inline constexpr Index batch = std::is_same_v<T, zyn_c> ? 2 : 8;

template <class T>
ALWAYS_INLINE inline Split split(const T* segment, Index n)
{
    if constexpr (sizeof(T) < 16) {
        if (n >= batch<T> + static_cast<Index>(16 / sizeof(T)) - 1 &&
            reinterpret_cast<std::uintptr_t>(segment) % sizeof(T) == 0) {
            const Index head = elements_to_boundary(segment);
            return {head, (n - head) / batch<T> * batch<T>};
        }
    }
    return {0, 0};
}

/// For alpha where there is none: products with it are no products.
struct NoFactor {};
template <class T>
constexpr T operator*(NoFactor, T x)
{
    return x;
}

/// alpha a_i for each element of a register
template <class T, class V>
V scale(T alpha, V a)
{
    return times<T>(fill(alpha), a);
}
template <class V>
V scale(NoFactor, V a)
{
    return a;
}

/// sum + Σ (alpha a_e) x_e over the partial sums of a register or two
template <class T, class Factor>
ALWAYS_INLINE inline T sum_in_lanes(T sum, const T* a, const T* x, Index n, Factor alpha)
{
    constexpr int count = Complex<T> ? 1 : 2;
    Lanes<Real<T>> partial[count] = {{real(sum), imag(sum)}};
    for (Index e = 0; e < n;)
        for (int r = 0; r < count; ++r, e += per_register<T>)
            partial[r] += times<T>(scale(alpha, load_rows<per_register<T>>(a + e)), load_rows<per_register<T>>(x + e));
    if constexpr (Complex<T>)
        return {partial[0][0] + partial[0][2], partial[0][1] + partial[0][3]};
    else
        return total(partial[0] + partial[1]);
}

template <class T, class Factor>
ALWAYS_INLINE inline T add_products(T y, const T* a, const T* x, Index n, Factor alpha, Order order)
{
    Index e = 0;
    if constexpr (std::is_same_v<T, zyn_z>) {
        if (order == Order::usual)
            for (; e + 2 <= n; e += 2) y += alpha * (a[e] * x[e] + a[e + 1] * x[e + 1]);
    } else if (order != Order::plain) {
        if (const auto [head, body] = split(x, n); body > 0) {
            const bool entry_first = std::is_same_v<T, float> || order == Order::entry_first;
            for (; e < head; ++e) y += entry_first ? (alpha * a[e]) * x[e] : a[e] * (alpha * x[e]);
            y = sum_in_lanes(y, a + head, x + head, body, alpha);
            e += body;
        }
    }
    for (; e < n; ++e) y += (alpha * a[e]) * x[e];
    return y;
}

template <bool subtract = false, class T>
ALWAYS_INLINE inline void add_multiple(T* y, const T* a, T x, Index n, T alpha, Order order)
{
    const auto add = [](T& to, T term) { to = subtract ? to - term : to + term; };
    Index e = 0;
    if constexpr (std::is_same_v<T, double> || std::is_same_v<T, zyn_c>) {
        const auto [head, body] = order == Order::plain ? Split{0, 0} : split(y, n);
        const auto factor = fill(x);
        const auto add_rows = [&]<Index rows>(Index i) ALWAYS_INLINE {
            const auto old = load_rows<rows>(y + i), term = times<T>(scale(alpha, load_rows<rows>(a + i)), factor);
            store_rows<rows>(y + i, subtract ? old - term : old + term);
        };
        e = Complex<T> ? head + body : head;
        in_steps<T>(e, add_rows);
    }
    const T multiple = alpha * x;
    for (; e < n; ++e) add(y[e], a[e] * multiple);
}

}  // namespace zyn::spblas
