// The kernels for real data. The n = 2h numbers go through the network of length h two by two, (x[2j], x[2j+1]) in a
// register, so it yields the sums of the even and of the odd ones side by side. With E and O, the spectra behind them:
//
//   X[k] = E[k] + w·O[k]      E[k] = (X[k] + conj X[h-k]) / 2
//   X[h-k] = conj(E[k] - w·O[k])      O[k] = (X[k] - conj X[h-k]) / 2w      w = exp(-2πi·k / n)
//
// Twice as fast as one number after the other.
#include "base/inline.h"
#include "dft/engine/values.h"
#include "dft/kernels/kernels.h"
#include "dft/kernels/planned_line.h"
#include "dft/kernels/straight_line.h"

namespace zyn::dft {
namespace {

/// Two numbers side by side; floats leave half of the register alone.
template <class T>
struct Pair {
    using V = Lanes<T>;

    static V load(const T* from) { return Interleaved<T, Direction::forward, 1>::load(from).v; }
    static void store(T* to, V x) { Interleaved<T, Direction::forward, 1>{x}.store(to); }
    static V of(T a, T b)
    {
        if constexpr (lanes<T> == 2)
            return V{a, b};
        else
            return V{a, b, 0, 0};
    }
    /// (a[which], b[which])
    template <int which>
    static V of(V a, V b)
    {
        if constexpr (lanes<T> == 2)
            return __builtin_shufflevector(a, b, which, 2 + which);
        else
            return __builtin_shufflevector(a, b, which, 4 + which, which, 4 + which);
    }
    static V conj(V x) { return flip<T>(x, true); }
};

/// Half a spectrum in memory, in any order. Numbers that are zero by definition are neither read nor written.
template <class T, int n>
struct HalfSpectrumPort {
    T* first;
    Index middle, others;

    HalfSpectrumPort(T* data, PackedOrder order)
        : first(data), middle(PackedPlaces(order, n).middle), others(PackedPlaces(order, n).others - 2)
    {
    }
    T& real_one(int k) const { return first[k ? middle : 0]; }  // 0 or n/2
    T* at(int k) const { return first + others + 2 * k; }
};

template <class T, int n>
FLATTEN void forward(const T* in, T* to, PackedOrder order)
{
    const HalfSpectrumPort<T, n> out(to, order);
    constexpr int h = n / 2;
    using P = Pair<T>;
    using V = Lanes<T>;
    network::transform_pairs<h, V>([=](int j) { return P::load(in + 2 * j); },
                                   [=](int k, V c, V s) ALWAYS_INLINE {
                                       if (k == 0) {
                                           out.real_one(0) = c[0] + c[1];
                                           out.real_one(h) = c[0] - c[1];
                                       } else if (2 * k == h) {
                                           P::store(out.at(k), P::of(c[0], 0 - c[1]));
                                       } else {
                                           const auto [cos, sin] = rotations<n, T>[k];
                                           const V odd = imaginary_parts(c) * P::of(cos, sin) +
                                                         imaginary_parts(s) * P::of(-sin, cos);
                                           const V even = P::template of<0>(c, s);
                                           P::store(out.at(k), P::conj(even + odd) + V{});  // no -0
                                           P::store(out.at(h - k), even - odd);
                                       }
                                   });
}

template <class T, int n>
FLATTEN void backward(const T* from, T* out, PackedOrder order)
{
    const HalfSpectrumPort<const T, n> in(from, order);
    constexpr int h = n / 2;
    using P = Pair<T>;
    using V = Lanes<T>;
    V c[h / 2 + 1], s[h / 2 + 1] = {};
    const T first = in.real_one(0), middle = in.real_one(h);
    c[0] = P::of(first + middle, first - middle);
    if constexpr (h % 2 == 0) {
        const V x = P::conj(P::load(in.at(h / 2)));
        c[h / 2] = x + x;
    }
#pragma GCC unroll 16
    for (int k = 1; 2 * k < h; ++k) {
        const V x = P::conj(P::load(in.at(k))), y = P::load(in.at(h - k));
        const T cos = 2 * rotations<n, T>[k].cos, sin = 2 * rotations<n, T>[k].sin;
        const V even = (x + y) + (x + y), odd = P::of(cos, cos) * (x - y) + P::of(sin, -sin) * swap_parts(x - y);
        c[k] = P::template of<0>(even, odd);
        s[k] = P::template of<1>(even, odd);
    }
    network::inverse_sums<h, V>([&](int k) { return k <= h / 2 ? c[k] : s[k - h / 2 - 1]; },
                                [=](int j, V x) { P::store(out + 2 * j, x); });
}

template <class T, int n>
int32_t forward_line(const void* in, void* out, const zyn_dft_record* dimension, void*)
{
    const PackedOrder order = stored_order(dimension);
    const auto to = static_cast<T*>(out);
    forward<T, n>(static_cast<const T*>(in), to, order);
    if (order == PackedOrder::ccs) to[1] = to[n + 1] = 0;
    scale(to, packed_size(order, n), dimension->*Fields<T>::scale[0]);
    return ZYN_DFT_SUCCESS;
}

template <class T, int n>
int32_t backward_line(const void* in, void* out, const zyn_dft_record* dimension, void*)
{
    const auto to = static_cast<T*>(out);
    backward<T, n>(static_cast<const T*>(in), to, read_order(dimension));
    scale<T>(to, n, dimension->*Fields<T>::scale[1]);
    return ZYN_DFT_SUCCESS;
}

}  // namespace

template <class T>
KernelPair real_kernels(Index n)
{
    const auto pair = []<int length>() { return KernelPair{forward_line<T, length>, backward_line<T, length>}; };
    switch (n) {
        case 2:
            return pair.template operator()<2>();
        case 4:
            return pair.template operator()<4>();
        case 8:
            return pair.template operator()<8>();
        case 16:
            return pair.template operator()<16>();
        case 32:
            return pair.template operator()<32>();
        case 64:
            return pair.template operator()<64>();
    }
    return {};
}

template KernelPair real_kernels<float>(Index);
template KernelPair real_kernels<double>(Index);

}  // namespace zyn::dft
