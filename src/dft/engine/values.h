// Complex values as the butterflies see them: with +, -, real · value and turn(value).
//
// Split keeps the parts in registers of their own, Interleaved side by side in one register.
#pragma once

#include "base/lanes.h"
#include "base/scalar.h"
#include "dft/engine/direction.h"

namespace zyn::dft {

using zyn::conj;  // those below don't hide it

template <class V>
struct ScalarOf {
    using type = V;
};
template <>
struct ScalarOf<Lanes<float>> {
    using type = float;
};
template <>
struct ScalarOf<Lanes<double>> {
    using type = double;
};

/// The float or double inside a value.
template <class V>
using Scalar = typename ScalarOf<V>::type;

/// V is a number, or a register with as many complex values as it has lanes.
template <class V>
struct Split {
    V re, im;
};
template <class V>
struct ScalarOf<Split<V>> : ScalarOf<V> {
};

template <class V>
constexpr Split<V> operator+(Split<V> a, Split<V> b)
{
    return {a.re + b.re, a.im + b.im};
}
template <class V>
constexpr Split<V> operator-(Split<V> a, Split<V> b)
{
    return {a.re - b.re, a.im - b.im};
}
template <class V>
constexpr Split<V> operator*(Scalar<V> c, Split<V> a)
{
    return {c * a.re, c * a.im};
}
/// -i·a
template <class V>
constexpr Split<V> turn(Split<V> a)
{
    return {a.im, -a.re};
}
template <class V>
constexpr Split<V> conj(Split<V> a)
{
    return {a.re, -a.im};
}

/// `n` complex values: one double, one float in the lower half of the register, or two floats. A transform of
/// values that turn backward is a backward transform.
template <class T, Direction d, int n = lanes<T> / 2>
struct Interleaved {
    static constexpr Direction direction = d;
    static constexpr int count = n;
    static constexpr bool full = 2 * count == lanes<T>;

    Lanes<T> v;

    static Interleaved load(const T* from)
    {
        if constexpr (full)
            return {zyn::load(from)};
        else
            return {reinterpret_cast<Lanes<T>>(Lanes<double>{half(from), 0})};
    }
    void store(T* to) const
    {
        if constexpr (full)
            zyn::store(to, v);
        else
            store_half(to, 0);
    }
    /// The first or the second float value of the register.
    void store_half(T* to, int which) const
    {
        const double value = reinterpret_cast<Lanes<double>>(v)[which];
        std::memcpy(to, &value, sizeof value);
    }

private:
    static double half(const T* from)
    {
        double value;
        std::memcpy(&value, from, sizeof value);
        return value;
    }
};
template <class T, Direction direction, int count>
struct ScalarOf<Interleaved<T, direction, count>> {
    using type = T;
};

template <class T, Direction d, int count>
inline Interleaved<T, d, count> operator+(Interleaved<T, d, count> a, Interleaved<T, d, count> b)
{
    return {a.v + b.v};
}
template <class T, Direction d, int count>
inline Interleaved<T, d, count> operator-(Interleaved<T, d, count> a, Interleaved<T, d, count> b)
{
    return {a.v - b.v};
}
template <class T, Direction d, int count>
inline Interleaved<T, d, count> operator*(std::type_identity_t<T> c, Interleaved<T, d, count> a)
{
    return {fill(c) * a.v};
}

/// Flips the signs of the real or of the imaginary parts.
template <class T>
inline Lanes<T> flip(Lanes<T> v, bool imaginary)
{
    return turn_signs(v, fill(imaginary ? ComplexOf<T>{0, -0.0} : ComplexOf<T>{-0.0, 0}));
}

/// -i·a forward, +i·a backward
template <class T, Direction d, int count>
inline Interleaved<T, d, count> turn(Interleaved<T, d, count> a)
{
    return {swap_parts(flip<T>(a.v, d == Direction::backward))};
}
template <class T, Direction d, int count>
inline Interleaved<T, d, count> conj(Interleaved<T, d, count> a)
{
    return {flip<T>(a.v, true)};
}

/// The parts change places where the direction is backward: on the way in and on the way out, and a forward transform
/// becomes a backward one.
template <Direction direction, class V>
constexpr Split<V> exchange(Split<V> x)
{
    return direction == Direction::forward ? x : Split<V>{x.im, x.re};
}
template <Direction direction, class T, Direction d, int count>
inline Interleaved<T, d, count> exchange(Interleaved<T, d, count> x)
{
    return direction == Direction::forward ? x : Interleaved<T, d, count>{swap_parts(x.v)};
}

/// Two complex floats share a register: (a, b), and back.
template <Direction d>
inline Interleaved<float, d, 2> side_by_side(Interleaved<float, d, 1> a, Interleaved<float, d, 1> b)
{
    return {__builtin_shufflevector(a.v, b.v, 0, 1, 4, 5)};
}
template <Direction d>
inline Interleaved<float, d, 1> lower(Interleaved<float, d, 2> a)
{
    return {a.v};
}
template <Direction d>
inline Interleaved<float, d, 1> upper(Interleaved<float, d, 2> a)
{
    return {__builtin_shufflevector(a.v, a.v, 2, 3, 2, 3)};
}

}  // namespace zyn::dft
