// Turns networks into straight-line code. Which ones: sums, for transforms, and the way back from them.
#pragma once

#include <array>

#include "base/inline.h"
#include "base/lanes.h"
#include "dft/kernels/sums.h"

namespace zyn::dft::network {

/// A network in arrays, as templates take it.
template <int results>
struct Program {
    struct Result {
        int at, sign;  // sign 0: zero by definition
    };
    int size = 0;
    std::array<Operation, 2600> operations{};
    std::array<Result, results> result{};
};

template <int results>
constexpr Program<results> program(Operations list, const Values& y)
{
    merge_products(list, y);
    Program<results> all;
    std::vector<int> place;
    for (Operation operation : list) {
        place.push_back(all.size);
        if (operation.kind == Operation::none) continue;
        if (operation.kind != Operation::input) {
            operation.a = place[operation.a];
            operation.b = place[operation.b];
        }
        all.operations[all.size++] = operation;
    }
    for (int k = 0; k < results; ++k)
        if (y[k].sign != 0) all.result[k] = {place[y[k].at], y[k].sign < 0 ? -1 : 1};
    return all;
}

/// C[0] to C[n/2], then S[0] to S[n/2].
template <int n>
inline constexpr auto sums_program = [] {
    Operations list;
    const Values y = sums(inputs(list, n)).all();
    return program<2 * (n / 2 + 1)>(list, y);
}();

/// x[j] = Σ C[k] · cos(2πjk / n) + S[k] · sin(2πjk / n), from the same values in the same order.
template <int n>
inline constexpr auto inverse_program = [] {
    Operations list;
    const auto all_sums = [](const Values& x) { return sums(x).all(); };
    const Values x = transposed(n, all_sums, inputs(list, 2 * (n / 2 + 1)));
    return program<n>(list, x);
}();

template <const auto& program, int i, class V, class Get>
ALWAYS_INLINE inline void step(V* values, Get get)
{
    if constexpr (i < program.size) {
        constexpr Operation o = program.operations[i];
        if constexpr (o.kind == Operation::input)
            values[i] = get(o.a);
        else if constexpr (o.kind == Operation::add)
            values[i] = values[o.a] + values[o.b];
        else if constexpr (o.kind == Operation::subtract)
            values[i] = values[o.a] - values[o.b];
        else
            values[i] = fill(static_cast<Lane<V>>(o.factor)) * values[o.a];
    }
}

// Two levels, since thousands of steps in a single one take the compiler minutes. Functions instead of lambdas, since
// captured variables take the sanitizers ten times as long.
inline constexpr int at_once = 64;
template <const auto& program, int first, class V, class Get, int... i>
ALWAYS_INLINE inline void steps(V* values, Get get, std::integer_sequence<int, i...>)
{
    (step<program, first + i>(values, get), ...);
}
template <const auto& program, class V, class Get, int... i>
ALWAYS_INLINE inline void run(V* values, Get get, std::integer_sequence<int, i...>)
{
    (steps<program, at_once * i>(values, get, std::make_integer_sequence<int, at_once>()), ...);
}
template <const auto& program, class V, class Get>
ALWAYS_INLINE inline void run(V* values, Get get)
{
    run<program>(values, get, std::make_integer_sequence<int, (program.size + at_once - 1) / at_once>());
}

template <int n, class V, class Put, int... k>
ALWAYS_INLINE inline void put_sums(const V* values, Put put, std::integer_sequence<int, k...>)
{
    constexpr auto& y = sums_program<n>.result;
    constexpr int sines = n / 2 + 1;
    (put(y[sines + k].sign < 0 ? n - k : k, values[y[k].at], values[y[sines + k].at]), ...);
}

/// The sums of x[j] = get(j). Calls put(k, c, s) with X[k] = c - i·s and X[n-k] = c + i·s, once for each such pair. If
/// both are one, s means nothing.
template <int n, class V, class Get, class Put>
ALWAYS_INLINE inline void transform_pairs(Get get, Put put)
{
    V values[sums_program<n>.size];
    run<sums_program<n>>(values, get);
    put_sums<n>(values, put, std::make_integer_sequence<int, n / 2 + 1>());
}

template <int n, class V, class Put, int... j>
ALWAYS_INLINE inline void put_inverse(const V* values, Put put, std::integer_sequence<int, j...>)
{
    constexpr auto& x = inverse_program<n>.result;
    (put(j, x[j].sign < 0 ? V{} - values[x[j].at] : values[x[j].at]), ...);
}

/// The way back: get(k) for C[0] to C[n/2], then for S[0] to S[n/2]. Calls put(j, x[j]).
template <int n, class V, class Get, class Put>
ALWAYS_INLINE inline void inverse_sums(Get get, Put put)
{
    V values[inverse_program<n>.size];
    run<inverse_program<n>>(values, get);
    put_inverse<n>(values, put, std::make_integer_sequence<int, n>());
}

}  // namespace zyn::dft::network
