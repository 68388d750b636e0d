/*
 * Converts between the spectrum of h complex values and that of 2h real ones. Entries k and h-k
 * depend only on each other, so for_pairs walks inwards from both ends, and join and part hand it
 * the formula for one pair. The entries 0 and h/2 have no partner and are treated by join and part
 * themselves.
 */
#include "dft/engine/real_halves.h"

namespace zyn::dft {
namespace {

// As many neighbours as a register has lanes, the last one first.

template <class T>
inline Unit<T> load_backwards(const T* from)
{
    // Lane 0 receives the highest entry, so that it meets its partner from the front, which counts
    // upwards.
    const Lanes<T> a = load(from + lanes<T>), b = load(from);
    if constexpr (lanes<T> == 2)
        return parts_apart(a, b);
    else
        return {__builtin_shufflevector(a, b, 2, 0, 6, 4), __builtin_shufflevector(a, b, 3, 1, 7, 5)};
}
template <class T>
inline void store_backwards(T* to, Unit<T> x)
{
    if constexpr (lanes<T> == 2) {
        store(to, Lanes<T>(__builtin_shufflevector(x.re, x.im, 1, 3)));
        store(to + 2, Lanes<T>(__builtin_shufflevector(x.re, x.im, 0, 2)));
    } else {
        store(to, Lanes<T>(__builtin_shufflevector(x.re, x.im, 3, 7, 2, 6)));
        store(to + 4, Lanes<T>(__builtin_shufflevector(x.re, x.im, 1, 5, 0, 4)));
    }
}

}  // namespace

/// Replaces a = in[k] and b = in[h-k] for all k < h/2, as many pairs at once as a register has lanes.
template <class T>
template <class Pair>
void RealHalves<T>::for_pairs(const T* in, T* out, Pair pair) const
{
    const Index h = this->h;  // no store changes it
    const Unit<T>* root = roots.data();
    Index k = 1;
    // The last k of a batch must stay below h/2, or front and back would overlap. With h = 16 and
    // two lanes, batches start at 1, 3 and 5, and k = 7 is left for the loop below.
    for (; 2 * (k + lanes<T> - 1) < h; k += lanes<T>, ++root) {
        const Index front = 2 * k, back = 2 * (h - k - lanes<T> + 1);
        Unit<T> a = parts_apart(load(in + front), load(in + front + lanes<T>));
        Unit<T> b = load_backwards(in + back);
        pair(a, b, *root);
        store_interleaved(out + front, a);
        store_backwards(out + back, b);
    }
    // Fewer pairs than lanes remain, so their roots all lie in the one unit that root now points
    // to.
    for (int lane = 0; 2 * k < h; ++k, ++lane) {
        Split<T> a{in[2 * k], in[2 * k + 1]}, b{in[2 * (h - k)], in[2 * (h - k) + 1]};
        pair(a, b, Split<T>{root->re[lane], root->im[lane]});
        out[2 * k] = a.re;
        out[2 * k + 1] = a.im;
        out[2 * (h - k)] = b.re;
        out[2 * (h - k) + 1] = b.im;
    }
}

template <class T>
void RealHalves<T>::join(T* data) const
{
    for_pairs(data, data, [](auto& a, auto& b, const auto& root) {
        // The halves of the formula are folded into c and s: b.re + p/2 is the mean of a.re and
        // b.re.
        const auto c = T(0.5) * root.re, s = T(0.5) + T(0.5) * root.im;
        const auto p = a.re - b.re, r = a.im + b.im;
        const auto re = c * r + s * p, im = s * r - c * p;
        const auto first = a;
        a = {b.re + re, im - b.im};
        b = {first.re - re, im - first.im};
    });
    const T re = data[0], im = data[1];
    // X[0] and X[h] are both real and share the first two places.
    data[0] = re + im;
    data[1] = re - im;
    // At k = h/2 the root is -i, and the formula shrinks to X = conj(Z).
    if (h % 2 == 0) data[h + 1] = -data[h + 1];
}

template <class T>
void RealHalves<T>::part(const T* in, T* out) const
{
    // Both are read before any store, as out may be in.
    const T first = in[0], middle = in[1];
    out[0] = first + middle;
    out[1] = first - middle;
    if (h % 2 == 0) {
        out[h] = 2 * in[h];
        out[h + 1] = -2 * in[h + 1];
    }
    for_pairs(in, out, [](auto& a, auto& b, const auto& root) {
        const auto p = a.re - b.re, r = a.im + b.im, u = a.re + b.re, v = a.im - b.im;
        const auto re = root.im * p - root.re * r, im = root.im * r + root.re * p;
        a = {u + re, v + im};
        b = {u - re, im - v};
    });
}

// The member templates are defined here and not in the header, so other types would not link.
template class RealHalves<float>;
template class RealHalves<double>;

}  // namespace zyn::dft
