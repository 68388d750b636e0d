// The radices of the passes: fixed ones as straight-line code, any other odd one by its roots. Both take their values
// from get(j) and give their results to put(k, value). All values are taken before the first result is given, so both
// may work on the same memory.
#pragma once

#include "dft/engine/real_butterflies.h"
#include "dft/engine/stages.h"
#include "dft/engine/units.h"

namespace zyn::dft {

/// Half the spectrum of an odd number of real values in memory: R0, R1, I1, R2, I2, … With a step, every step-th
/// frequency of it.
template <class T>
inline Split<T> get_halfcomplex(const T* from, int k, Index step = 1)
{
    return k ? Split<T>{from[2 * k * step - 1], from[2 * k * step]} : Split<T>{from[0], 0};
}
template <class T>
inline void put_halfcomplex(T* to, int k, Split<T> value, Index step = 1)
{
    if (k) {
        to[2 * k * step - 1] = value.re;
        to[2 * k * step] = value.im;
    } else {
        to[0] = value.re;
    }
}

template <int n>
struct FixedRadix {
    static constexpr int fixed = n;
    static constexpr int size() { return n; }

    template <class V, class Get, class Put>
    void transform(Get get, Put put) const
    {
        if constexpr (n == 8 && std::is_same_v<V, Unit<Scalar<V>>>)
            transform_eight<V>(get, put);
        else
            dft::transform<n, Order{}, V>(get, put);
    }
    /// Half a spectrum is given, k = 0 to n/2.
    template <class T, class Get, class Put>
    void real_transform(Get get, Put put) const
    {
        Values<T, n> x;
#pragma GCC unroll 16
        for (int j = 0; j < n; ++j) x[j] = get(j);
        const auto y = dft::real_transform<n>(x);
#pragma GCC unroll 16
        for (int k = 0; k <= n / 2; ++k) put(k, y[k]);
    }
    /// Half a spectrum is taken.
    template <class T, class Get, class Put>
    void real_inverse(Get get, Put put) const
    {
        HalfSpectrum<T, n> x;
#pragma GCC unroll 16
        for (int k = 0; k <= n / 2; ++k) x[k] = get(k);
        const auto y = dft::real_inverse<n>(x);
#pragma GCC unroll 16
        for (int j = 0; j < n; ++j) put(j, y[j]);
    }
};

/// From 5 on.
template <class T>
class OddRadix {
public:
    static constexpr int fixed = 0;
    static constexpr int largest = 149;
    int size() const { return n; }

    /// `roots` are those of the radix.
    explicit OddRadix(const Table<ComplexOf<T>>& roots) : n(static_cast<int>(roots.size())), roots(roots.data()) {}

    template <class V, class Get, class Put>
    void transform(Get get, Put put) const
    {
        V s[largest / 2 + 1], d[largest / 2 + 1];
        const V x0 = get(0);
        put(0, pair_up(x0, get, s, d));
        sums(x0, s, d, [&](int k, V c, V e) {
            put(k, c + turn(e));
            put(n - k, c - turn(e));
        });
    }
    template <class, class Get, class Put>
    void real_transform(Get get, Put put) const
    {
        T s[largest / 2 + 1], d[largest / 2 + 1];
        const T x0 = get(0);
        put(0, Split<T>{pair_up(x0, get, s, d), 0});
        sums(x0, s, d, [&](int k, T c, T e) { put(k, Split<T>{c, -e}); });
    }
    template <class, class Get, class Put>
    void real_inverse(Get get, Put put) const
    {
        T s[largest / 2 + 1], d[largest / 2 + 1];
        const T x0 = get(0).re;
        T sum = x0;
        for (int k = 1; k <= n / 2; ++k) {
            const Split<T> x = get(k);
            s[k] = twice(x.re);
            d[k] = twice(x.im);
            sum = sum + s[k];
        }
        put(0, sum);
        sums(x0, s, d, [&](int j, T c, T e) {
            put(j, c - e);
            put(n - j, c + e);
        });
    }

private:
    /// Sums and differences of the values that mirror each other. Returns the sum of all.
    template <class V, class Get>
    V pair_up(V sum, Get get, V* s, V* d) const
    {
        for (int j = 1; j <= n / 2; ++j) {
            const V a = get(j), b = get(n - j);
            s[j] = a + b;
            d[j] = a - b;
            sum = sum + s[j];
        }
        return sum;
    }

    /// As odd_sums for fixed lengths; x[0] starts the sums. Several k side by side hide the time that an addition
    /// takes: one at a time needs up to twice as long. Rows beyond n/2 are computed in vain; they stay below n.
    template <class V, class Put>
    void sums(V x0, const V* s, const V* d, Put put) const
    {
        constexpr int rows = sizeof(V) > 16 ? 2 : 4;
        for (int k = 1; k <= n / 2; k += rows) {
            V c[rows], e[rows] = {};
            int at[rows];
#pragma GCC unroll 4
            for (int i = 0; i < rows; ++i) {
                c[i] = x0;
                at[i] = k + i;
            }
            for (int j = 1; j <= n / 2; ++j)
#pragma GCC unroll 4
                for (int i = 0; i < rows; ++i) {
                    c[i] = c[i] + roots[at[i]].re * s[j];
                    e[i] = e[i] - roots[at[i]].im * d[j];
                    at[i] += k + i;
                    if (at[i] >= n) at[i] -= n;
                }
#pragma GCC unroll 4
            for (int i = 0; i < rows; ++i)
                if (k + i <= n / 2) put(k + i, c[i], e[i]);
        }
    }

    int n;
    const ComplexOf<T>* roots;
};

/// Calls run(radix) with the stage's radix, as a constant if it is among the fixed ones.
template <int... fixed, class T, class Run>
inline void with_radix(const Stage<T>& stage, Run run)
{
    if (!((stage.radix == fixed && (run(FixedRadix<fixed>{}), true)) || ...)) run(OddRadix<T>(stage.roots));
}

}  // namespace zyn::dft
