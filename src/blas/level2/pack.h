// Neighbouring elements of a column in one register: two doubles, four floats, two zyn_c or one zyn_z, with the
// arithmetic of their kind. The loops of this folder take a single element in their place just as well.
#pragma once

#include "base/inline.h"
#include "base/lanes.h"
#include "base/scalar.h"
#include "base/vector.h"

namespace zyn::level2 {

template <class R>
struct ComplexPack {
    Lanes<R> parts;

    friend ComplexPack operator+(ComplexPack a, ComplexPack b) { return {a.parts + b.parts}; }
    friend ComplexPack operator-(ComplexPack a, ComplexPack b) { return {a.parts - b.parts}; }
    friend ComplexPack operator-(ComplexPack a) { return {-a.parts}; }
};

template <class T>
struct PackOf {
    using Type = Lanes<T>;
};
template <Complex T>
struct PackOf<T> {
    using Type = ComplexPack<Real<T>>;
};
template <class T>
using Pack = typename PackOf<T>::Type;

template <class V, class T>
inline constexpr int elements = sizeof(V) / sizeof(T);

/// a x or conj(a) x. The parts of x change places once for all the columns that meet it.
template <bool conjugated = false, class V>
ALWAYS_INLINE inline V product(V a, V x)
{
    if constexpr (requires { a.parts; }) {
        const auto swapped = swap_parts(x.parts);
        return {
            subtract_add(real_parts(a.parts) * x.parts, imaginary_parts(a.parts) * (conjugated ? -swapped : swapped))};
    } else if constexpr (requires { a.re; }) {
        return conj_if<conjugated>(a) * x;
    } else {
        return a * x;
    }
}

/// y + a x or y + conj(a) x, where a complex product's halves are added one after the other: first those with the real
/// part of a, or of x.
template <bool by_x = false, bool conjugated = false, class V>
ALWAYS_INLINE inline V add_product(V y, V a, V x)
{
    if constexpr (requires { a.parts; }) {
        if constexpr (by_x) {
            const auto b = conjugated ? subtract_add(-decltype(a.parts){}, -a.parts) : a.parts;
            const auto im = subtract_add(-decltype(x.parts){}, imaginary_parts(x.parts));
            return {(y.parts + real_parts(x.parts) * b) + im * swap_parts(b)};
        } else {
            const auto turned = subtract_add(-decltype(x.parts){}, swap_parts(x.parts));
            return {(y.parts + real_parts(a.parts) * x.parts) +
                    imaginary_parts(a.parts) * (conjugated ? -turned : turned)};
        }
    } else if constexpr (requires { a.re; }) {
        const V b = conj_if<conjugated>(a), p = by_x ? x : b, q = by_x ? b : x;
        return {(y.re + p.re * q.re) - p.im * q.im, (y.im + p.re * q.im) + p.im * q.re};
    } else {
        return y + a * x;
    }
}

/// The elements from i on, of an array or of a vector with any increment.
template <class V, class T>
ALWAYS_INLINE inline V load_at(const T* from, Index i)
{
    V v;
    std::memcpy(&v, from + i, sizeof v);
    return v;
}
template <class V, class T>
ALWAYS_INLINE inline V load_at(Vector<T> from, Index i)
{
    if constexpr (elements<V, T> == 1)
        return load_at<V>(&from[i], 0);
    else if constexpr (requires { from[i].re; })
        return {Lanes<float>{from[i].re, from[i].im, from[i + 1].re, from[i + 1].im}};
    else
        return V{from[i], from[i + 1]};
}

template <class V, class T>
ALWAYS_INLINE inline void store_at(T* to, Index i, V v)
{
    std::memcpy(to + i, &v, sizeof v);
}
template <class V, class T>
ALWAYS_INLINE inline void store_at(Vector<T> to, Index i, V v)
{
    static_assert(elements<V, T> == 1);
    store_at(&to[i], 0, v);
}

/// One element and zeros.
template <class V, class T>
ALWAYS_INLINE inline V first_of(T x)
{
    if constexpr (std::is_same_v<V, T>)
        return x;
    else if constexpr (Complex<T>)
        return {Lanes<Real<T>>{x.re, x.im}};
    else
        return V{x};
}

/// One element in every place.
template <class V, class T>
ALWAYS_INLINE inline V fill_with(T x)
{
    if constexpr (std::is_same_v<V, T>)
        return x;
    else if constexpr (std::is_same_v<T, zyn_c>)
        return {Lanes<float>{x.re, x.im, x.re, x.im}};
    else if constexpr (std::is_same_v<T, zyn_z>)
        return {Lanes<Real<T>>{x.re, x.im}};
    else
        return fill(x);
}

/// Each element times one number, as the real kinds have it.
template <class R>
ALWAYS_INLINE inline ComplexPack<R> operator*(R a, ComplexPack<R> x)
{
    return {fill(a) * x.parts};
}
template <class R>
ALWAYS_INLINE inline ComplexPack<R> operator*(ComplexOf<R> a, ComplexPack<R> x)
{
    return product(fill_with<ComplexPack<R>>(a), x);
}

/// The sum of the elements.
template <class T, class V>
ALWAYS_INLINE inline T sum_of(V v)
{
    if constexpr (std::is_same_v<V, T>)
        return v;
    else if constexpr (std::is_same_v<T, zyn_c>)
        return {v.parts[0] + v.parts[2], v.parts[1] + v.parts[3]};
    else if constexpr (std::is_same_v<T, zyn_z>)
        return {v.parts[0], v.parts[1]};
    else
        return total(v);
}

}  // namespace zyn::level2
