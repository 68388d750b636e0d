// Quotients by one number, the diagonal entry of a row: for a single column, or for a block of them that may share 1/d.
#pragma once

#include <bit>
#include <cmath>

#include "base/quotient.h"
#include "spblas/dense.h"

namespace zyn::spblas {

/// quotient(a, d) for each number of a register
inline Lanes<float> quotients(Lanes<float> a, float d) { return a / fill(d); }
inline Lanes<double> quotients(Lanes<double> a, double d) { return a / fill(d); }
inline Lanes<float> quotients(Lanes<float> a, zyn_c d)
{
    const auto re = fill<double>(d.re), im = fill<double>(d.im), square = re * re + im * im;
    const auto divide = [&](Lanes<double> x) {
        return _mm_cvtpd_ps(subtract_add(re * x, -im * swap_parts(x)) / square);
    };
    return _mm_movelh_ps(divide(_mm_cvtps_pd(a)), divide(_mm_cvtps_pd(_mm_movehl_ps(a, a))));
}

/// operation(number of each operand) in a loop: four copies of a quotient would be too much code.
template <class Operation, int registers, class... More>
Block<zyn_z, registers> one_by_one(Operation operation, Block<zyn_z, registers> x, More... more)
{
    for (int r = 0; r < registers; ++r)
        x.part[r] = std::bit_cast<Lanes<double>>(
            operation(std::bit_cast<zyn_z>(x.part[r]), std::bit_cast<zyn_z>(more.part[r])...));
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
        else if constexpr (std::is_same_v<V, T>)
            return quotient(x, d);
        else if constexpr (std::is_same_v<T, zyn_z>)
            return one_by_one([this](T x) { return quotient(x, d); }, x);
        else
            return V::by_registers([&](int r) { return quotients(x.part[r], d); });
    }

    /// (y - sum) / d as the lower solves take it: 1/d and the difference may leave the range where the quotient
    /// doesn't.
    template <class V>
    V divide_difference(V y, V sum) const
    {
        if constexpr (!shared || !std::is_same_v<T, zyn_z>)
            return divide(y - sum);
        else
            return one_by_one(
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
