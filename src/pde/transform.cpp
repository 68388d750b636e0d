// Sine and cosine transforms of n numbers by one real Fourier transform of length n. A line is folded about its middle,
//
//     x_k, x_(n-k)  ->  even part ± sine_k · odd part
//
// so that half of the wanted sums stand in the spectrum, and the other half as differences of neighbours. The staggered
// and the fourth kinds would lose digits so: they go another way.
#include "pde/transform.h"

#include "base/lanes.h"
#include "zyn/pde.h"

namespace zyn::pde {
namespace {

using dft::Direction;

/// x[0] is taken as 0.
template <class R>
int sine(Line<R> line, const R* sines, R scale)
{
    R* const x = line.x;
    const Index n = line.n, bins = (n - 1) / 2;
    x[0] = 0;
    const auto fold = [](auto& a, auto& b, auto sine) {
        const auto even = 2 * sine * (a + b), odd = a - b;
        a = odd + even;
        b = even - odd;
    };
    Index k = 0;
    for (; 2 * (k + lanes<R>) < n; k += lanes<R>) {
        R *const low = x + 1 + k, *const high = x + n - k - lanes<R>;
        Lanes<R> a = load(low), b = reverse(load(high));
        fold(a, b, load(sines + k));
        store(low, a);
        store(high, reverse(b));
    }
    for (; k < n / 2; ++k) {  // the last pair may be an element with itself
        R a = x[k + 1], b = x[n - 1 - k];
        fold(a, b, sines[k]);
        x[k + 1] = a;
        x[n - 1 - k] = b;
    }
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

}  // namespace

template <class R>
int Transform<R>::operator()(Direction direction, R* x, R scale) const
{
    if (kind == ZYN_PDETT_SINE) return sine<R>({x, n, fourier}, table, scale);
    if (kind == ZYN_PDETT_COSINE) return cosine<R>({x, n, fourier}, table, scale);
    return transform_rearranged(*this, direction, x, scale);
}

template struct Transform<double>;
template struct Transform<float>;

}  // namespace zyn::pde
