// Short transforms of values in registers, the butterflies of every pass and codelet:
//
//   X[k] = Σ x[j] · exp(-2πi·jk / n)
//
// Plain loops over arrays, unrolled by the pragma: without it the arrays stay in memory. The order of all additions is
// fixed, since callers compare bits.
#pragma once

#include <array>

#include "dft/engine/angles.h"
#include "dft/engine/values.h"

namespace zyn::dft {

template <class V, int n>
using Values = std::array<V, n>;

/// What kinds of data and precisions do in an order of their own.
struct Order {
    bool x0_first = false;        // x[0] starts the sums of an odd length; otherwise it ends them
    bool small_steps = false;     // 8 = 2·4 and 16 = 4·4; otherwise with the fewest multiplications
    bool negative_sines = false;  // odd_sums gives -e; where all d are zero, the sign of a zero tells
};

/// From get(j) to put(k, value), both on one memory if need be: all values are taken before the first result is given.
template <int n, Order order, class V, class Get, class Put>
inline void transform(Get get, Put put);

/// The sums behind an odd length n, from s and d with indices 1 to n/2. Calls put(k, c, e) for k = 0 to n/2 with
/// c = x0 + Σ cos(2πjk / n) · s[j] and e = Σ sin(2πjk / n) · d[j].
template <int n, Order order, class V, class Put>
inline void odd_sums(V x0, const V* s, const V* d, Put put)
{
    constexpr auto& w = angles<n, Scalar<V>>;
    const auto sine = [](int i) { return order.negative_sines ? -w[i].sin : w[i].sin; };
#pragma GCC unroll 8
    for (int k = 0; k <= n / 2; ++k) {
        V c = k ? w[k].cos * s[1] : s[1];
        V e = sine(k) * d[1];
        if (order.x0_first) c = x0 + c;
#pragma GCC unroll 8
        for (int j = 2; j <= n / 2; ++j) {
            c = c + (k ? w[j * k % n].cos * s[j] : s[j]);
            e = e + sine(j * k % n) * d[j];
        }
        if (!order.x0_first) c = c + x0;
        put(k, c, e);
    }
}

/// Odd lengths without factors. Results go out as they come, for half the stack accesses in lengths 11 and 13.
template <int n, Order order, class V, class Get, class Put>
inline void odd_transform(Get get, Put put)
{
    V s[n / 2 + 1], d[n / 2 + 1];
    const V x0 = get(0);
#pragma GCC unroll 8
    for (int j = 1; j <= n / 2; ++j) {
        const V a = get(j), b = get(n - j);
        s[j] = a + b;
        d[j] = turn(a - b);
    }
    odd_sums<n, order>(x0, s, d, [&](int k, V c, V e) {
        if (!k) return put(0, c);
        put(k, c + e);
        put(n - k, c - e);
    });
}

template <class V>
inline Values<V, 4> transform_4(const Values<V, 4>& x)
{
    const V a = x[0] + x[2], b = x[0] - x[2], c = x[1] + x[3], d = turn(x[1] - x[3]);
    return {a + c, b + d, a - c, b - d};
}

template <class V>
inline Values<V, 8> transform_8(const Values<V, 8>& x)
{
    constexpr Scalar<V> r = angle(1, 8).cos;
    const auto even = transform_4<V>({x[0] + x[4], x[1] + x[5], x[2] + x[6], x[3] + x[7]});
    const V a0 = x[0] - x[4], a1 = r * (x[1] - x[5]), a2 = x[2] - x[6], a3 = r * (x[3] - x[7]);
    const V p = a0 + (a1 - a3), q = a0 - (a1 - a3);
    const V u = turn(a2 + (a1 + a3)), v = turn(a2 - (a1 + a3));
    return {even[0], p + u, even[1], q - v, even[2], q + v, even[3], p - u};
}

/// The same for passes over registers with the parts apart, from get(j) to put(k, value). Inputs with odd j come first,
/// so that fewer values are alive at a time: a pass takes 0.72 times as long as with transform_8.
template <class V, class Get, class Put>
inline void transform_eight(Get get, Put put, Scalar<V> r = angle(1, 8).cos)
{
    auto odd = transform_4<V>({get(1), get(3), get(5), get(7)});
    odd[1] = r * (odd[1] + turn(odd[1]));
    odd[2] = turn(odd[2]);
    odd[3] = -r * (odd[3] - turn(odd[3]));
    const auto even = transform_4<V>({get(0), get(2), get(4), get(6)});
#pragma GCC unroll 4
    for (int k = 0; k < 4; ++k) {
        put(k, even[k] + odd[k]);
        put(k + 4, even[k] - odd[k]);
    }
}

template <class V>
inline Values<V, 16> transform_16(const Values<V, 16>& x)
{
    constexpr Scalar<V> c = angle(1, 16).cos, s = angle(1, 16).sin, r = angle(2, 16).cos;
    Values<V, 16> y;
    const auto put = [&y](int k, V u, V v) {
        v = turn(v);
        y[k] = u + v;
        y[16 - k] = u - v;
    };
    V a[8], b[8], p[4], q[4];
#pragma GCC unroll 8
    for (int j = 0; j < 8; ++j) {
        a[j] = x[j] + x[j + 8];
        b[j] = x[j] - x[j + 8];
    }
#pragma GCC unroll 8
    for (int j = 0; j < 4; ++j) {
        p[j] = a[j] + a[j + 4];
        q[j] = a[j] - a[j + 4];
    }
    y[0] = (p[0] + p[2]) + (p[1] + p[3]);
    y[8] = (p[0] + p[2]) - (p[1] + p[3]);
    put(4, p[0] - p[2], p[1] - p[3]);

    const V m = r * q[1] - r * q[3], n = r * q[1] + r * q[3];
    put(2, q[0] + m, q[2] + n);
    put(10, q[0] - m, q[2] - n);

    const V g = r * b[2] - r * b[6], h = r * b[2] + r * b[6];
    const V h1 = c * b[1] - s * b[5], h2 = s * b[1] + c * b[5], h3 = s * b[3] - c * b[7], h4 = c * b[3] + s * b[7];
    put(1, (b[0] + g) + (h1 + h3), (b[4] + h) + (h2 + h4));
    put(9, (b[0] + g) - (h1 + h3), (b[4] + h) - (h2 + h4));
    put(13, (b[0] - g) + (h2 - h4), (b[4] - h) + (h3 - h1));
    put(5, (b[0] - g) - (h2 - h4), (b[4] - h) - (h3 - h1));
    return y;
}

/// x · exp(-2πi·e / n)
template <int n, class V>
inline V rotate(V x, unsigned e)
{
    const auto& w = angles<n, Scalar<V>>[e % n];
    if (e % n == 0) return x;
    if (4 * e == n) return turn(x);
    if (n == 8) return w.cos * (e == 1 ? x + turn(x) : x - turn(x));
    return w.cos * x + w.sin * turn(x);
}

constexpr bool coprime(int a, int b) { return b ? coprime(b, a % b) : a == 1; }

// Length a·b as a transforms of length b, rotations, then b transforms of length a. Coprime lengths need no rotations,
// if x[b·i + a·j] goes to row i, and X[k] comes from column k mod b, place k mod a.

template <int a, int b>
constexpr int input_index(int i, int j)
{
    return coprime(a, b) ? (b * i + a * j) % (a * b) : i + a * j;
}
/// The k below a·b with k mod a = i and k mod b = j.
constexpr int with_remainders(int a, int b, int i, int j)
{
    while (j % a != i) j += b;
    return j;
}
template <int a, int b>
constexpr int output_index(int i, int j)
{
    if constexpr (coprime(a, b)) {
        constexpr int of_i = with_remainders(a, b, 1, 0), of_j = with_remainders(a, b, 0, 1);
        return (of_i * i + of_j * j) % (a * b);
    } else {
        return j + b * i;
    }
}
template <int a, int b, class V>
inline V rotate_between(V x, int i, int j)
{
    if constexpr (coprime(a, b))
        return x;
    else
        return rotate<a * b>(x, i * j);
}

/// `rows` transforms of length n, from get(row, j) to put(row, k, value). Single complex floats go two to a
/// register: 1.6 times faster for lengths 14 and 15.
template <int rows, int n, Order order, class V, class Get, class Put>
inline void transform_rows(Get get, Put put)
{
    constexpr bool pairs = requires(V half) { side_by_side(half, half); };
    constexpr int alone = pairs ? rows % 2 : rows;
#pragma GCC unroll 16
    for (int i = 0; i < alone; ++i)
        transform<n, order, V>([&](int j) { return get(i, j); }, [&](int k, V value) { put(i, k, value); });
    if constexpr (pairs) {
        using Pair = decltype(side_by_side(V(), V()));
#pragma GCC unroll 16
        for (int pair = 0; pair < rows / 2; ++pair) {
            const int i = alone + 2 * pair;
            transform<n, order, Pair>([&](int j) { return side_by_side(get(i, j), get(i + 1, j)); },
                                      [&](int k, Pair value) {
                                          put(i, k, lower(value));
                                          put(i + 1, k, upper(value));
                                      });
        }
    }
}

/// `between` sees every value after the first step.
template <int a, int b, Order order, class V, class Get, class Put, class Between>
inline void compose(Get get, Put put, Between between)
{
    V rows[a][b];
    transform_rows<a, b, order, V>(
        [&](int i, int j) { return get(input_index<a, b>(i, j)); },
        [&](int i, int j, V value) { rows[i][j] = between(rotate_between<a, b>(value, i, j)); });
    transform_rows<b, a, order, V>([&](int j, int i) { return rows[i][j]; },
                                   [&](int j, int i, V value) { put(output_index<a, b>(i, j), value); });
}

template <int n, Order order, class V, class Get, class Put>
inline void transform(Get get, Put put)
{
    // Lambdas for run: gcc inlines a pointer to the function only after the arrays went to memory.
    const auto whole = [&](auto run) {
        Values<V, n> x;
#pragma GCC unroll 32
        for (int j = 0; j < n; ++j) x[j] = get(j);
        const Values<V, n> y = run(x);
#pragma GCC unroll 32
        for (int k = 0; k < n; ++k) put(k, y[k]);
    };
    const auto as_it_is = [](V value) { return value; };
    if constexpr (n == 1)
        put(0, get(0));
    else if constexpr (n == 2)
        whole([](const Values<V, 2>& x) { return Values<V, 2>{x[0] + x[1], x[0] - x[1]}; });
    else if constexpr (n == 4)
        whole([](const auto& x) { return transform_4(x); });
    else if constexpr (n == 8 && !order.small_steps)
        whole([](const auto& x) { return transform_8(x); });
    else if constexpr (n == 16 && !order.small_steps)
        whole([](const auto& x) { return transform_16(x); });
    else if constexpr (n == 6 || n == 8 || n == 10 || n == 14)
        compose<2, n / 2, order, V>(get, put, as_it_is);
    else if constexpr (n == 12 || n == 16)
        compose<4, n / 4, order, V>(get, put, as_it_is);
    else if constexpr (n == 9 || n == 15)
        compose<3, n / 3, order, V>(get, put, as_it_is);
    else if constexpr (n == 32)
        compose<8, 4, order, V>(get, put, as_it_is);
    else
        odd_transform<n, order, V>(get, put);
}

template <int n, Order order = Order{}, class V>
inline Values<V, n> transform(const Values<V, n>& x)
{
    Values<V, n> y;
    transform<n, order, V>([&x](int j) { return x[j]; }, [&y](int k, V value) { y[k] = value; });
    return y;
}

}  // namespace zyn::dft
