// Quotients by one number, the diagonal entry of a row: for a single column, or for a block of them that may share 1/d.
#pragma once

#include <array>
#include <cmath>

#include "base/quotient.h"
#include "spblas/dense.h"

namespace zyn::spblas {

/// operation(element of each operand) for every column
template <class Operation, class T, class... More>
T elementwise(Operation operation, T x, More... more)
{
    return operation(x, more...);
}
template <class Operation, class T, int registers, class... More>
Block<T, registers> elementwise(Operation operation, Block<T, registers> x, More... more)
{
    constexpr Index columns = width<Block<T, registers>>;
    const auto elements = [](const auto& block) {
        std::array<T, columns> result;
        std::memcpy(&result, &block, sizeof block);
        return result;
    };
    auto result = elements(x);
    [&](const auto&... others) {
        for (Index j = 0; j < columns; ++j) result[j] = operation(result[j], others[j]...);
    }(elements(more)...);
    std::memcpy(&x, &result, sizeof x);
    return x;
}

/// 1/d as the lower solves take it; its zeros and last bits may differ from those of a quotient.
inline zyn_c reciprocal(zyn_c d)
{
    const double re = d.re, im = d.im, inverse = 1 / (re * re + im * im);
    return {static_cast<float>(re * inverse), static_cast<float>(0 - im * inverse)};
}

/// Divides by d. With `shared` all columns take the same 1/d.
template <class T, bool shared>
struct Divisor {
    T d, inverse;

    explicit Divisor(T d, bool lower = false) : d(d)
    {
        if constexpr (!shared)
            inverse = {};
        else if constexpr (std::is_same_v<T, zyn_c>)
            inverse = lower ? reciprocal(d) : quotient(T{1, 0}, d);
        else if constexpr (Complex<T>)
            inverse = quotient(T{1, 0}, d);
        else
            inverse = 1 / d;
    }

    template <class V>
    V divide(V x) const
    {
        if constexpr (shared)
            return inverse * x;
        else if constexpr (!Complex<T> && width<V> > 1)  // in registers: solves take up to 2.4 times as long without
            return V::by_registers([&](int r) { return x.part[r] / fill(d); });
        else
            return elementwise([this](T x) { return quotient(x, d); }, x);
    }

    /// (y - sum) / d as the lower solves take it: 1/d and the difference may leave the range where the quotient
    /// doesn't.
    template <class V>
    V divide_difference(V y, V sum) const
    {
        if constexpr (!shared || !std::is_same_v<T, zyn_z>)
            return divide(y - sum);
        else
            return elementwise(
                [this](T y, T sum) {
                    const T x = y - sum;
                    if (moderate(x) && moderate(d)) return inverse * x;
                    if (std::isfinite(x.re) && std::isfinite(x.im)) return quotient(x, d);
                    return 2.0 * quotient(0.5 * y - 0.5 * sum, d);
                },
                y, sum);
    }
};

}  // namespace zyn::spblas
