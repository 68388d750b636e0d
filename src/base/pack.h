// Neighbouring elements of a column in one register: two doubles, four floats, two zyn_c or one zyn_z, with the
// arithmetic of their kind. A loop is written once over V, which is a Pack<T> or, for the rows that are left, T itself:
//
//     for (; n - i >= elements<V, T>; i += elements<V, T>) store_at(y, i, load_at<V>(y, i) + t * load_at<V>(x, i));
#pragma once

#include <bit>

#include "base/each.h"
#include "base/inline.h"
#include "base/lanes.h"
#include "base/scalar.h"
#include "base/vector.h"

namespace zyn {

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

/// How many elements of type T a V holds.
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

/// Elements that lie `step` apart.
template <class V, class T>
ALWAYS_INLINE inline V load_apart(const T* from, Index step)
{
    if constexpr (elements<V, T> == 1)
        return load_at<V>(from, 0);
    else
        return std::bit_cast<V>(
            collect<Carrier<T>>([&](int k) ALWAYS_INLINE { return load_at<Carrier<T>>(from, k * step); }));
}
template <class V, class T>
ALWAYS_INLINE inline void store_apart(T* to, Index step, V v)
{
    if constexpr (elements<V, T> == 1)
        return store_at(to, 0, v);
    else
        each<elements<V, T>>([&](auto k) ALWAYS_INLINE {
            store_at(to, k * step, Carrier<T>(std::bit_cast<Lanes<Carrier<T>>>(v)[int(k)]));
        });
}

/// One element in every place: fill(x) as a V.
template <class V, class T>
ALWAYS_INLINE inline V fill_with(T x)
{
    if constexpr (std::is_same_v<V, T>)
        return x;
    else if constexpr (Complex<T>)
        return {fill(x)};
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

}  // namespace zyn
