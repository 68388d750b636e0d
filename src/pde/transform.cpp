// Sine and cosine transforms of n numbers by one real Fourier transform of length n. A line is folded about its middle,
//
//     x_k, x_(n-1-k)  ->  even part ± sine_k · odd part
//
// so that half of the wanted sums stand in the spectrum, and the other half as differences of neighbours. For single
// precision this is good enough in the first two kinds only.
#include "pde/transform.h"

#include <type_traits>

#include "base/inline.h"
#include "base/lanes.h"
#include "zyn/pde.h"

namespace zyn::pde {
namespace {

using dft::Direction;

/// One number or a register of them, from a table.
template <class V, class R>
V take(const R* from)
{
    if constexpr (std::is_same_v<V, R>)
        return *from;
    else
        return load(from);
}

template <class R>
Lanes<R> reverse(Lanes<R> v)
{
    if constexpr (sizeof(R) == 8)
        return __builtin_shufflevector(v, v, 1, 0);
    else
        return __builtin_shufflevector(v, v, 3, 2, 1, 0);
}

/// step(a, b, k) changes the pairs a = low[k], b = high[-k], registers of them at once. The last pair may be an element
/// with itself.
template <class R, class Step>
ALWAYS_INLINE inline void fold(R* low, R* high, Index pairs, Step step)
{
    Index k = 0;
    for (; 2 * (k + lanes<R>) <= high - low + 1; k += lanes<R>) {
        R* const mirrored = high - k - (lanes<R> - 1);
        Lanes<R> a = load(low + k), b = reverse<R>(load(mirrored));
        step(a, b, k);
        store(low + k, a);
        store(mirrored, reverse<R>(b));
    }
    for (; k < pairs; ++k) {
        R a = low[k], b = high[-k];
        step(a, b, k);
        low[k] = a;
        high[-k] = b;
    }
}

/// x[0] is taken as 0.
template <class R>
int sine(Line<R> line, const R* sines, R scale)
{
    R* const x = line.x;
    const Index n = line.n, bins = (n - 1) / 2;
    x[0] = 0;
    fold(x + 1, x + n - 1, n / 2, [&]<class V>(V& a, V& b, Index k) ALWAYS_INLINE {
        const V even = 2 * take<V>(sines + k) * (a + b), odd = a - b;
        a = odd + even;
        b = even - odd;
    });
    if (int status = line.transform(Direction::forward)) return status;

    R sum = x[0] * R(0.5);
    x[0] = 0;
#pragma GCC unroll 4
    for (Index k = 1; k <= bins; ++k) {
        const R re = line.bin(k)[0], im = line.bin(k)[1];
        x[2 * k - 1] = sum * scale;
        x[2 * k] = -im * scale;
        sum += re;
    }
    if (!line.odd()) x[n - 1] = sum * scale;
    return 0;
}

/// x has n + 1 numbers. The table holds pairs of cosine and sine.
template <class R>
int cosine(Line<R> line, const R* table, R scale)
{
    R* const x = line.x;
    const Index n = line.n, bins = (n - 1) / 2;
    double first = static_cast<double>(x[0]) - x[n];  // result 1, in a laid down order; the other odd ones build on it
    x[0] += x[n];
#pragma GCC unroll 4
    for (Index k = n / 2 - 1; k >= 0; --k) {
        const R a = x[k + 1], b = x[n - 1 - k];
        const R even = a + b, odd = (a - b) * 2;
        first += static_cast<double>(table[2 * k]) * odd;
        x[k + 1] = even - odd * table[2 * k + 1];
        x[n - 1 - k] = even + odd * table[2 * k + 1];
    }
    if (int status = line.transform(Direction::forward)) return status;

    const R last = x[1];
    R sum = static_cast<R>(first);
#pragma GCC unroll 4
    for (Index k = 1; k <= bins; ++k) {
        const R re = line.bin(k)[0], im = line.bin(k)[1];
        x[2 * k - 1] = sum * scale;
        x[2 * k] = re * scale;
        sum -= im;
    }
    x[2 * bins + 1] = sum * scale;
    if (!line.odd()) x[n] = last * scale;
    x[0] *= scale;
    return 0;
}

/// The bin (a, b) turned by the angle of (c, s): a c + b s, a s - b c; back: a c + b s, b c - a s. Four bins a step of
/// a loop take up to 13 % less time than one.
template <bool back>
ALWAYS_INLINE inline void turn(double* bin, double a, double b, const double* turns)
{
    const Lanes<double> t = load(turns), crossed = swap_parts(t);
    store(bin, back ? subtract_add(fill(b) * crossed, fill(-a) * t) : subtract_add(fill(a) * t, fill(-b) * crossed));
}

/// A table of divisors. One that is 0 makes the results worthless, which the status tells in the end.
struct Divisors {
    const double* table;
    decltype(Lanes<double>() == Lanes<double>()) zeros = {};

    template <class V>
    V at(Index k)
    {
        const V divisor = take<V>(table + k);
        zeros |= Lanes<double>() + divisor == Lanes<double>();
        return divisor;
    }
    int status() const { return _mm_movemask_epi8(reinterpret_cast<__m128i>(zeros)) ? ZYN_PDE_ZERO_DIVISOR : 0; }
};

/// 2 Σ x_j cos(πk(2j+1)/2n). sines: at (2k+1)/2n; turns: pairs of cosine and sine at k/n.
int cosine_at_halves(Line<double> line, const double* turns, const double* sines, double scale)
{
    double* const x = line.x;
    const Index n = line.n, bins = (n - 1) / 2;
    const double middle = x[n / 2];
    fold(x, x + n - 1, n / 2, [&]<class V>(V& a, V& b, Index k) ALWAYS_INLINE {
        const V even = a + b, odd = 2 * take<V>(sines + k) * (a - b);
        a = even + odd;
        b = even - odd;
    });
    if (line.odd()) x[n / 2] = 2 * middle;
    if (int status = line.transform(Direction::forward)) return status;

    double sum = line.odd() ? 0 : x[1] * 0.5;
    for (Index k = bins; k > 0; --k) {
        double* bin = line.bin(k);
        turn<false>(bin, bin[0], bin[1], turns + 2 * k - 2);
        const double re = bin[0], before = sum;
        sum += bin[1];
        if (line.odd()) {
            bin[0] = sum * scale;
            bin[1] = re * scale;
        } else {
            bin[0] = re * scale;
            bin[1] = before * scale;
        }
    }
    if (!line.odd()) x[1] = sum * scale;
    x[0] *= scale;
    return 0;
}

/// 2 Σ x_j sin(π(k+1)(2j+1)/2n)
int sine_at_halves(Line<double> line, const double* turns, const double* sines, double scale)
{
    double* const x = line.x;
    const Index n = line.n, bins = (n - 1) / 2;
    const double middle = x[n / 2];
    fold(x, x + n - 1, n / 2, [&]<class V>(V& a, V& b, Index k) ALWAYS_INLINE {
        const V even = 2 * take<V>(sines + k) * (a + b), odd = a - b;
        a = odd + even;
        b = even - odd;
    });
    if (line.odd()) x[n / 2] = 4 * middle;
    if (int status = line.transform(Direction::forward)) return status;

    double sum = x[0] * 0.5;
    const double last = x[1];
    x[0] = sum * scale;
    for (Index k = 1; k <= bins; ++k) {
        const double a = line.bin(k)[0], b = line.bin(k)[1], c = turns[2 * k - 2], s = turns[2 * k - 1];
        sum += c * a + b * s;
        x[2 * k - 1] = (s * a - b * c) * scale;
        x[2 * k] = sum * scale;
    }
    if (!line.odd()) x[n - 1] = last * scale;
    return 0;
}

/// The way back from cosine_at_halves; weight 1/2 undoes it but for the factor 2n.
int from_cosines(Line<double> line, const double* turns, const double* sines, double weight, double scale)
{
    double* const x = line.x;
    const Index n = line.n, bins = (n - 1) / 2;
    const double last = x[n - 1];
    // In the order that leaves the neighbours of the next bin untouched
    if (line.odd()) {
        for (Index k = 1; k < bins; ++k)
            turn<true>(x + 2 * k - 1, x[2 * k], x[2 * k - 1] - x[2 * k + 1], turns + 2 * k - 2);
        turn<true>(x + n - 2, last, x[n - 2], turns + n - 3);
    } else {
#pragma GCC unroll 4
        for (Index k = bins; k > 0; --k)
            turn<true>(x + 2 * k, x[2 * k], x[2 * k - 1] - x[2 * k + 1], turns + 2 * k - 2);
        x[1] = last + last;
    }
    if (int status = line.transform(Direction::backward)) return status;

    Divisors divisors = {sines};
    // Element n - k meets k + 1, and they go to n - 1 - k and k: elements are read before their places are taken.
    const auto unfold = [&]<class V>(V& a, V& b, Index k) ALWAYS_INLINE {
        const V even = (a + b) * weight, odd = (a - b) * (weight * 0.5) / divisors.at<V>(k);
        a = (even + odd) * scale;
        b = (even - odd) * scale;
    };
    double a = x[0];
    Index k = 0;
    const auto one = [&] {
        double b = x[k + 1];
        const double next = x[n - 1 - k];
        unfold(a, b, k);
        x[k] = a;
        x[n - 1 - k] = b;
        a = next;
        ++k;
    };
    one();
    constexpr Index w = lanes<double>;
    if (n > 4 * w) {
        Lanes<double> next = load(x + n - w);
        next[w - 1] = a;
        for (; 2 * (k + w) < n - w; k += w) {
            Lanes<double> high = reverse<double>(next), low = load(x + k + 1);
            next = load(x + n - k - 2 * w + 1);
            unfold(high, low, k);
            store(x + k, high);
            store(x + n - k - w, reverse<double>(low));
        }
        a = next[w - 1];
    }
    while (k < n / 2) one();
    if (line.odd()) x[n / 2] = a * (2 * weight) * scale;
    return divisors.status();
}

/// The way back from sine_at_halves.
int from_sines(Line<double> line, const double* turns, const double* sines, double weight, double scale)
{
    double* const x = line.x;
    const Index n = line.n, bins = (n - 1) / 2;
    const double last = x[n - 1];
#pragma GCC unroll 4
    for (Index k = bins; k > 0; --k) turn<false>(line.bin(k), x[2 * k] - x[2 * k - 2], x[2 * k - 1], turns + 2 * k - 2);
    x[0] += x[0];
    if (!line.odd()) x[1] = last;
    if (int status = line.transform(Direction::backward)) return status;

    Divisors divisors = {sines};
    const double middle = x[n / 2];
    fold(x, x + n - 1, n / 2, [&]<class V>(V& a, V& b, Index k) ALWAYS_INLINE {
        const V odd = (a - b) * weight, even = (a + b) * (weight * 0.5) / divisors.at<V>(k);
        a = (odd + even) * scale;
        b = (even - odd) * scale;
    });
    if (line.odd()) x[n / 2] = middle * weight * scale;
    return divisors.status();
}

/// Each of n elements from x[0] on, `step` apart, less the next one.
template <int step>
void subtract_neighbours(double* x, Index n)
{
    for (Index k = 0; k < n - 1; ++k) x[k * step] -= x[(k + 1) * step];
    x[(n - 1) * step] *= 2;
}

/// The way back.
template <int step>
void add_up(double* x, Index n, double scale)
{
    double sum = x[0];
    x[0] = sum * scale;
    for (Index k = 1; k < n; ++k) {
        sum += x[k * step] * 2;
        x[k * step] = sum * scale;
    }
}

/// The staggered and the fourth kinds in double precision.
int transform_folded(const Transform<double>& transform, Direction direction, double* x, double scale)
{
    const auto [kind, n, table, fourier] = transform;
    const Line<double> line{x, n, fourier};
    const double *turns = table, *quarters = table + n, *halves = table + (kind < 4 ? n : 2 * n);
    const bool forward = direction == Direction::forward;
    if (kind == ZYN_PDETT_STAGGERED_COSINE)
        return forward ? from_cosines(line, turns, halves, 0.5, scale) : cosine_at_halves(line, turns, halves, scale);
    if (kind == ZYN_PDETT_STAGGERED_SINE)
        return forward ? from_sines(line, turns, halves, 0.5, scale) : sine_at_halves(line, turns, halves, scale);

    // The fourth kinds are sums or differences of neighbours in the staggered ones of the other function.
    const bool cosines = kind == ZYN_PDETT_COSINE_4;
    if (forward) {
        cosines ? subtract_neighbours<1>(x, n) : subtract_neighbours<-1>(x + n - 1, n);
        if (int status = cosines ? from_sines(line, turns, halves, 1, 1) : from_cosines(line, turns, halves, 1, 1))
            return status;
        for (Index k = 0; k < n; ++k) x[k] = x[k] / (quarters[k] * 4) * scale;
    } else {
        for (Index k = 0; k < n; ++k) x[k] *= quarters[k];
        if (int status = cosines ? sine_at_halves(line, turns, halves, 1) : cosine_at_halves(line, turns, halves, 1))
            return status;
        cosines ? add_up<-1>(x + n - 1, n, scale) : add_up<1>(x, n, scale);
    }
    return 0;
}

}  // namespace

template <class R>
int Transform<R>::operator()(Direction direction, R* x, R scale) const
{
    if (kind == ZYN_PDETT_SINE) return sine<R>({x, n, fourier}, table, scale);
    if (kind == ZYN_PDETT_COSINE) return cosine<R>({x, n, fourier}, table, scale);
    if constexpr (sizeof(R) == 8)
        return transform_folded(*this, direction, x, scale);
    else
        return transform_rearranged(*this, direction, x, scale);
}

template struct Transform<double>;
template struct Transform<float>;

}  // namespace zyn::pde
