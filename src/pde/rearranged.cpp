// The staggered and the fourth transforms in single precision, without folding a line.
//
// What folding gives are sums or quotients of neighbours. Their errors grow with n, and in the fourth kinds with n²:
// to 0.2 % of the result for n = 1000 and 6 % for 4096. Here elements are put into another order, and pairs of numbers
// are turned, before or after the Fourier transform. Turning keeps a pair's length and the length of its error.
#include "pde/transform.h"

#include <algorithm>
#include <cmath>
#include <numbers>
#include <utility>

#include "base/inline.h"
#include "base/lanes.h"
#include "serv/work_buffer.h"
#include "zyn/pde.h"

namespace zyn::pde {
namespace {

using dft::Direction;
using V = Lanes<float>;

V reverse(V v) { return __builtin_shufflevector(v, v, 3, 2, 1, 0); }

/// From x through the work line v to x. A sine transform is the cosine transform of the reversed line with every other
/// result negated, or the other way round.
struct Rearranged {
    float* x;
    Line<float> v;
    Index n;
    const float *turns, *fourths, *halves;  // tables, see transform.h
    bool sines;
    float scale, odd_scale = sines ? -scale : scale;
    float* front = sines ? x + n - 1 : x;
    Index step = sines ? -1 : 1;

    /// visit(k, c, s) for k from 1 to (n-1)/2 with the cosine and the sine of πk/2n.
    template <class Visit>
    ALWAYS_INLINE void each_angle(Visit visit) const
    {
        const Index bins = (n - 1) / 2;
        const auto odd = [&](Index k) ALWAYS_INLINE {
            n % 2 ? visit(k, turns[n - k - 1], turns[n - k - 2]) : visit(k, halves[(n - k) / 2], halves[k / 2]);
        };
        for (Index k = 1; k < bins; k += 2) {
            odd(k);
            visit(k + 1, turns[k - 1], turns[k]);
        }
        if (bins % 2) odd(bins);
    }

    /// Σ 2 x_j cos(πk(2j+1)/2n). The even elements from the front and the odd ones from the end make the line v.
    int to_cosines() const
    {
        for (Index j = 0; j < n / 2; ++j) {
            v.x[j] = x[2 * j];
            v.x[n - 1 - j] = sines ? -x[2 * j + 1] : x[2 * j + 1];
        }
        if (v.odd()) v.x[n / 2] = x[n - 1];
        if (int status = v.transform(Direction::forward)) return status;
        front[0] = v.x[0] * 2 * scale;
        if (!v.odd()) front[n / 2 * step] = v.x[1] * std::numbers::sqrt2_v<float> * scale;
        each_angle([&](Index k, float c, float s) ALWAYS_INLINE {
            const float re = v.bin(k)[0], im = v.bin(k)[1];
            front[k * step] = (c * re + s * im) * (2 * scale);
            front[(n - k) * step] = (s * re - c * im) * (2 * scale);
        });
        return 0;
    }

    /// The way back, but for the factor 2n.
    int from_cosines() const
    {
        v.x[0] = front[0];
        if (!v.odd()) v.x[1] = front[n / 2 * step] * std::numbers::sqrt2_v<float>;
        each_angle([&](Index k, float c, float s) ALWAYS_INLINE {
            const float a = front[k * step], b = front[(n - k) * step];
            v.bin(k)[0] = c * a + s * b;
            v.bin(k)[1] = s * a - c * b;
        });
        if (int status = v.transform(Direction::backward)) return status;
        for (Index j = 0; j < n / 2; ++j) {
            x[2 * j] = v.x[j] * scale;
            x[2 * j + 1] = v.x[n - 1 - j] * odd_scale;
        }
        if (v.odd()) x[n - 1] = v.x[n / 2] * scale;
        return 0;
    }

    /// Σ 2 x_j cos(π(2j+1)(2k+1)/4n) for even n from 6 on. Elements from both ends are the parts of n/2 complex
    /// numbers; their spectrum, turned again, holds the results in the same way. The bins k and n/2 - k of the real
    /// transform make two numbers of it. Registers may meet or cross in the middle: they write the same there.
    int fourth_even() const
    {
        for (Index j = 0; j < n / 2; j += 4) {
            const Index mirrored = n - 4 - j;
            V a = load(x + j), b = reverse(load(x + mirrored));
            const V s = load(fourths + j), c = reverse(load(fourths + mirrored));
            if (sines) std::swap(a, b);
            const V re = a * c + b * s, im = b * c - a * s;
            store(v.x + j, __builtin_shufflevector(re, im, 0, 4, 2, 6));
            store(v.x + mirrored, __builtin_shufflevector(re, -im, 3, 7, 1, 5));
        }
        if (int status = v.transform(Direction::forward)) return status;

        const V scales{odd_scale, -scale, odd_scale, -scale}, conjugate{1, -1, 1, -1};
        x[0] = (v.x[0] + v.x[1]) * scale;
        x[n - 1] = (v.x[1] - v.x[0]) * odd_scale;
        for (Index k = 1; k <= n / 4; k += 2) {
            const V t = load(turns + 2 * k - 2), c = real_parts(t), s = imaginary_parts(t);
            const V low = load(v.x + 2 * k), high = load(v.x + n - 2 * k - 2);
            const V other = __builtin_shufflevector(high, high, 2, 3, 0, 1) * conjugate;
            const V even = low + other, odd = low - other;
            const V u = subtract_add(swap_parts(even) * c, even * s);  // turned back; imaginary parts first
            const V w = subtract_add(odd * c, swap_parts(odd) * s);
            const V sum = w + u, difference = w - u;
            store(x + 2 * k - 1, __builtin_shufflevector(sum, difference, 1, 5, 3, 7) * scales);
            store(x + n - 3 - 2 * k, __builtin_shufflevector(sum, difference, 2, 6, 0, 4) * -scales);
        }
        return 0;
    }

    /// For odd n. Continued beyond its ends as its cosines are, x[-1-j] = x[j] and x[2n-1-j] = -x[j], the line is read
    /// from the middle on in steps of four: with 2j+1 = n + 8p and 2k+1 = n + 8q the angle is πn/4 + 2π(p + q + 8pq/n).
    int fourth_odd() const
    {
        Index j = n / 2;
        for (Index p = 0, pass = 0; p < n; ++pass) {
            const Index leap = pass % 2 ? -4 : 4;
            const float sign = pass % 4 == 1 || pass % 4 == 2 ? -1 : 1;
            for (; p < n && 0 <= j && j < n; j += leap) v.x[p++] = sign * front[j * step];
            j = (leap < 0 ? -1 : 2 * n - 1) - j;
        }
        if (int status = v.transform(Direction::forward)) return status;

        const float c = n % 8 == 1 || n % 8 == 7 ? 1 : -1, s = n % 8 < 4 ? 1 : -1;  // √2 times those of πn/4
        x[n / 2] = c * v.x[0] * std::numbers::sqrt2_v<float> * (n / 2 % 2 ? odd_scale : scale);
        for (Index k = 0; k < n / 2; ++k) {  // bin 2k+1, or its mirror image, has two results
            const Index odd = 2 * k + 1, bin = std::min(odd, n - odd);
            const bool ahead = (n - odd) % 4 == 0;  // so that n + 8q is 2k+1 itself, or else its negative, but for 4n
            const bool negative = (n - (ahead ? odd : -odd)) % 8 != 0;
            const float root = (negative ? -1 : 1) * std::numbers::sqrt2_v<float> * (k % 2 ? odd_scale : scale);
            const float re = root * c * v.bin(bin)[0], im = (bin == odd ? root : -root) * s * v.bin(bin)[1];
            x[k] = ahead ? re + im : re - im;
            x[n - 1 - k] = ahead ? re - im : -re - im;
        }
        return 0;
    }

    /// For n = 2 and 4, term by term.
    int fourth_short() const
    {
        std::copy_n(x, n, v.x);
        for (Index k = 0; k < n; ++k) {
            double sum = 0;
            for (Index j = 0; j < n; ++j) {
                const double angle = std::numbers::pi / 4 * static_cast<double>((2 * j + 1) * (2 * k + 1)) / n;
                sum += v.x[j] * (sines ? std::sin(angle) : std::cos(angle));
            }
            x[k] = static_cast<float>(2 * sum) * scale;
        }
        return 0;
    }
};

}  // namespace

int transform_rearranged(const Transform<float>& transform, Direction direction, float* x, float scale)
{
    constexpr Index most = 4096;
    const auto [kind, n, table, fourier] = transform;
    const bool fourth = kind >= ZYN_PDETT_COSINE_4, forward = direction == Direction::forward;
    const float* const halves = table + (fourth ? 2 * n : n);
    int zeros = 0;  // then the table was never filled
    for (Index k = 0; forward && k < n / 2; ++k) zeros |= halves[k] == 0;
    if (zeros) return ZYN_PDE_ZERO_DIVISOR;
    alignas(64) float on_stack[most];
    const WorkBuffer pooled(n > most ? n * sizeof(float) : 0);
    float* const work = n > most ? static_cast<float*>(pooled.get()) : on_stack;
    if (!work) return ZYN_DFT_NO_MEMORY;

    const bool sines = kind == ZYN_PDETT_STAGGERED_SINE || kind == ZYN_PDETT_SINE_4;
    const Rearranged line{x, {work, n, fourier}, n, table, table + n, halves, sines, scale};
    if (!fourth) return forward ? line.from_cosines() : line.to_cosines();
    return n % 2 ? line.fourth_odd() : n < 6 ? line.fourth_short() : line.fourth_even();
}

}  // namespace zyn::pde
