// The staggered and the fourth transforms, without folding a line.
//
// What folding gives are sums or quotients of neighbours. Their errors grow with n, and in the fourth kinds with n²: to
// 6 % of the result for n = 4096 in single precision. Here elements are put into another order, and pairs of numbers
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

/// (a0, b0), or (a0, b0, a2, b2)
template <class V>
V even_lanes(V a, V b)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return __builtin_shufflevector(a, b, 0, 2);
    else
        return __builtin_shufflevector(a, b, 0, 4, 2, 6);
}

/// (a1, b1), or (a1, b1, a3, b3)
template <class V>
V odd_lanes(V a, V b)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return __builtin_shufflevector(a, b, 1, 3);
    else
        return __builtin_shufflevector(a, b, 1, 5, 3, 7);
}

/// From x through the work line v to x. A sine transform is the cosine transform of the reversed line with every other
/// result negated, or the other way round.
template <class R>
struct Rearranged {
    using V = Lanes<R>;
    static constexpr Index width = lanes<R>;

    R* x;
    Line<R> v;
    Index n;
    const R *turns, *fourths, *halves;  // tables, see transform.h
    bool sines;
    R scale, odd_scale = sines ? -scale : scale;
    R* front = sines ? x + n - 1 : x;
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
    ALWAYS_INLINE int to_cosines() const
    {
        const R sign = sines ? -1 : 1;
        Index j = 0;
        for (; j + width <= n / 2; j += width) {
            V even = load(x + 2 * j), odd = load(x + 2 * j + width);
            deinterleave(even, odd);
            store(v.x + j, even);
            store(v.x + n - width - j, reverse(odd) * sign);
        }
        for (; j < n / 2; ++j) {
            v.x[j] = x[2 * j];
            v.x[n - 1 - j] = x[2 * j + 1] * sign;
        }
        if (v.odd()) v.x[n / 2] = x[n - 1];
        if (int status = v.transform(Direction::forward)) return status;
        front[0] = v.x[0] * 2 * scale;
        if (!v.odd()) front[n / 2 * step] = v.x[1] * std::numbers::sqrt2_v<R> * scale;
        each_angle([&](Index k, R c, R s) ALWAYS_INLINE {
            const R re = v.bin(k)[0], im = v.bin(k)[1];
            front[k * step] = (c * re + s * im) * (2 * scale);
            front[(n - k) * step] = (s * re - c * im) * (2 * scale);
        });
        return 0;
    }

    /// The way back, but for the factor 2n.
    int from_cosines() const
    {
        v.x[0] = front[0];
        if (!v.odd()) v.x[1] = front[n / 2 * step] * std::numbers::sqrt2_v<R>;
        each_angle([&](Index k, R c, R s) ALWAYS_INLINE {
            const R a = front[k * step], b = front[(n - k) * step];
            v.bin(k)[0] = c * a + s * b;
            v.bin(k)[1] = s * a - c * b;
        });
        if (int status = v.transform(Direction::backward)) return status;
        Index j = 0;
        for (; j + width <= n / 2; j += width) {
            V even = load(v.x + j) * scale, odd = reverse(load(v.x + n - width - j)) * odd_scale;
            interleave(even, odd);
            store(x + 2 * j, even);
            store(x + 2 * j + width, odd);
        }
        for (; j < n / 2; ++j) {
            x[2 * j] = v.x[j] * scale;
            x[2 * j + 1] = v.x[n - 1 - j] * odd_scale;
        }
        if (v.odd()) x[n - 1] = v.x[n / 2] * scale;
        return 0;
    }

    /// Σ 2 x_j cos(π(2j+1)(2k+1)/4n) for even n above a register's width. Elements from both ends are the parts of n/2
    /// complex numbers; their spectrum, turned again, holds the results in the same way. The bins k and n/2 - k of the
    /// real transform make two numbers of it. Registers may meet or cross in the middle: they write the same there.
    int fourth_even() const
    {
        for (Index j = 0; j < n / 2; j += width) {
            const Index mirrored = n - width - j;
            V a = load(x + j), b = reverse(load(x + mirrored));
            const V s = load(fourths + j), c = reverse(load(fourths + mirrored));
            if (sines) std::swap(a, b);
            const V re = a * c + b * s, im = b * c - a * s;
            store(v.x + j, even_lanes(re, im));
            store(v.x + mirrored, reverse_numbers(odd_lanes(re, -im)));
        }
        if (int status = v.transform(Direction::forward)) return status;

        const V scales = even_lanes(fill(odd_scale), fill(-scale)), conjugate = even_lanes(fill(R(1)), fill(R(-1)));
        x[0] = (v.x[0] + v.x[1]) * scale;
        x[n - 1] = (v.x[1] - v.x[0]) * odd_scale;
        for (Index k = 1; k <= n / 4; k += width / 2) {
            const V t = load(turns + 2 * k - 2), c = real_parts(t), s = imaginary_parts(t);
            const V low = load(v.x + 2 * k), high = load(v.x + n + 2 - 2 * k - width);
            const V other = reverse_numbers(high) * conjugate;
            const V even = low + other, odd = low - other;
            const V u = subtract_add(swap_parts(even) * c, even * s);  // turned back; imaginary parts first
            const V w = subtract_add(odd * c, swap_parts(odd) * s);
            const V sum = w + u, difference = w - u;
            store(x + 2 * k - 1, odd_lanes(sum, difference) * scales);
            store(x + n + 1 - 2 * k - width, reverse_numbers(even_lanes(sum, difference)) * -scales);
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
            const R sign = pass % 4 == 1 || pass % 4 == 2 ? -1 : 1;
            for (; p < n && 0 <= j && j < n; j += leap) v.x[p++] = sign * front[j * step];
            j = (leap < 0 ? -1 : 2 * n - 1) - j;
        }
        if (int status = v.transform(Direction::forward)) return status;

        const R c = n % 8 == 1 || n % 8 == 7 ? 1 : -1, s = n % 8 < 4 ? 1 : -1;  // √2 times those of πn/4
        x[n / 2] = c * v.x[0] * std::numbers::sqrt2_v<R> * (n / 2 % 2 ? odd_scale : scale);
        R re_factor[4], im_factor[4], signs[4];  // four neighbouring k take turns
        for (Index k = 0; k < 4; ++k) {
            const Index odd = 2 * k + 1, sign = (n - odd) % 4 ? -1 : 1;  // n + 8q is sign · (2k+1), but for 4n
            const R root = ((n - sign * odd) % 8 ? -1 : 1) * std::numbers::sqrt2_v<R> * (k % 2 ? odd_scale : scale);
            re_factor[k] = root * c;
            im_factor[k] = root * s;
            signs[k] = static_cast<R>(sign);
        }
        for (Index k = 0; k < n / 2; ++k) {  // bin 2k+1, or its mirror image, has two results
            const Index odd = 2 * k + 1, bin = std::min(odd, n - odd);
            const R re = re_factor[k % 4] * v.bin(bin)[0];
            const R im = (bin == odd ? im_factor[k % 4] : -im_factor[k % 4]) * v.bin(bin)[1];
            x[k] = re + signs[k % 4] * im;
            x[n - 1 - k] = signs[k % 4] * re - im;
        }
        return 0;
    }

    /// For even n up to a register's width: each result and the one before it add up to one of the staggered kind.
    int fourth_short() const
    {
        for (Index j = 0; j < n; ++j) x[j] *= 2 * fourths[n - 1 - j];
        if (int status = to_cosines()) return status;
        front[0] *= R(0.5);
        for (Index k = 1; k < n; ++k) front[k * step] -= front[(k - 1) * step];
        return 0;
    }
};

}  // namespace

template <class R>
int transform_rearranged(const Transform<R>& transform, Direction direction, R* x, R scale)
{
    constexpr Index most = 16384 / sizeof(R);
    const auto [kind, n, table, fourier] = transform;
    const bool fourth = kind >= ZYN_PDETT_COSINE_4, forward = direction == Direction::forward;
    const R* const halves = table + (fourth ? 2 * n : n);
    int zeros = 0;  // then the table was never filled
    for (Index k = 0; forward && k < n / 2; ++k) zeros |= halves[k] == 0;
    if (zeros) return ZYN_PDE_ZERO_DIVISOR;
    alignas(64) R on_stack[most];
    const WorkBuffer pooled(n > most ? n * sizeof(R) : 0);
    R* const work = n > most ? static_cast<R*>(pooled.get()) : on_stack;
    if (!work) return ZYN_DFT_NO_MEMORY;

    const bool sines = kind == ZYN_PDETT_STAGGERED_SINE || kind == ZYN_PDETT_SINE_4;
    const Rearranged<R> line{x, {work, n, fourier}, n, table, table + n, halves, sines, scale};
    if (!fourth) return forward ? line.from_cosines() : line.to_cosines();
    return n % 2 ? line.fourth_odd() : n <= lanes<R> ? line.fourth_short() : line.fourth_even();
}

template int transform_rearranged<double>(const Transform<double>&, Direction, double*, double);
template int transform_rearranged<float>(const Transform<float>&, Direction, float*, float);

}  // namespace zyn::pde
