// Many small triangular systems side by side: the columns of B for a triangle on the left, its rows for one on the
// right. Each lane of a register works for one system, so that all of them take the same steps in the same order, and
// a sum's order can be as the callers know it without a price. Dot products over whole registers, the other way, reach
// 25 % of the limit for 64 rows of floats in place of 38.
#pragma once

#include <algorithm>
#include <concepts>
#include <functional>

#include "base/inline.h"
#include "base/lanes.h"
#include "base/scalar.h"

namespace zyn {

/// How a complex product joins a sum: complete, or part by part with the one or the other imaginary product first.
enum class Joining { complete, real_imaginary, imaginary_real };

/// A long sum's terms are dealt out to `chains` sums, in whole steps; what comes before and after joins one by one.
struct Dealing {
    int chains = 1, step = 1;
    Index least = 0;  // with fewer terms there is one sum
    Index lead = 0;
};

/// One unknown of all systems.
template <class T, int registers>
struct Unknown {
    using V = Lanes<Real<T>>;
    static constexpr int parts = Parts<T>::count, width = registers / parts;
    static constexpr int systems = width * lanes<Real<T>>;
    V part[parts][width];

    static Unknown all(Real<T> x)
    {
        Unknown u;
        for (auto& p : u.part) std::fill_n(p, width, fill(x));
        return u;
    }
};

template <class U>
inline constexpr U zeros = {};

template <class U, class Step>
ALWAYS_INLINE inline void each_part(U& to, const U& from, Step step)
{
#pragma GCC unroll 2
    for (int p = 0; p < U::parts; ++p)
#pragma GCC unroll 8
        for (int i = 0; i < U::width; ++i) to.part[p][i] = step(to.part[p][i], from.part[p][i]);
}

/// to := to * factor, a complete product.
template <class T, int registers>
ALWAYS_INLINE inline void multiply_by(Unknown<T, registers>& to, T factor)
{
    const auto re = fill(real(factor));
#pragma GCC unroll 8
    for (int i = 0; i < to.width; ++i)
        if constexpr (Complex<T>) {
            const auto im = fill(imag(factor)), x = to.part[0][i], y = to.part[1][i];
            to.part[0][i] = x * re - y * im;
            to.part[1][i] = x * im + y * re;
        } else {
            to.part[0][i] *= re;
        }
}

/// to := start + f(0) x(0) + f(1) x(1) + ..., then + *met[0] + *met[1] + ..., one after the other.
template <Joining joining, class T, int registers>
[[gnu::noinline]] void add_chain(Unknown<T, registers>& to, const Unknown<T, registers>& start, const T* f,
                                 Index f_step, const Unknown<T, registers>* x, Index x_step, Index count,
                                 const Unknown<T, registers>* const* met = nullptr, int meetings = 0)
{
    using U = Unknown<T, registers>;
    U s = start;
#pragma GCC unroll 2
    for (; count > 0; --count, f += f_step, x += x_step) {
        const auto re = fill(real(*f));
        [[maybe_unused]] const auto im = fill(imag(*f));
#pragma GCC unroll 8
        for (int i = 0; i < U::width; ++i) {
            const auto xr = x->part[0][i];
            if constexpr (!Complex<T>) {
                s.part[0][i] += xr * re;
            } else {
                const auto xi = x->part[1][i];
                auto &r = s.part[0][i], &t = s.part[1][i];
                if constexpr (joining == Joining::complete) {
                    r += xr * re - xi * im;
                    t += xi * re + xr * im;
                } else {
                    r = r + xr * re - xi * im;
                    t = joining == Joining::real_imaginary ? t + xi * re + xr * im : t + xr * im + xi * re;
                }
            }
        }
    }
    for (; meetings > 0; --meetings, ++met) each_part(s, **met, std::plus());
    to = s;
}

/// sum += f(0) x(0) + f(1) x(1) + ... as `dealing` says. Chains run one after the other: side by side their registers
/// would not do. They meet like the lanes of registers: register with register, then (0 + 1) + (2 + 3).
template <Joining joining, class T, int registers>
[[gnu::noinline]] void add_dealt(Unknown<T, registers>& sum, const T* f, Index f_step, const Unknown<T, registers>* x,
                                 Index x_step, Index count, const Dealing& dealing)
{
    using U = Unknown<T, registers>;
    const Index first = std::min(dealing.lead, count), last = first + (count - first) / dealing.step * dealing.step;
    const auto add = [&](U& to, const U& start, Index k, Index step, Index count, const U* const* met, int meetings) {
        add_chain<joining>(to, start, f + k * f_step, step * f_step, x + k * x_step, step * x_step, count, met,
                           meetings);
    };
    if (first > 0) add(sum, sum, 0, 1, first, nullptr, 0);
    const int chains = dealing.chains, size = std::min(chains, lanes<Real<T>>);
    U chain[8];
    for (int c = chains - 1; c >= 0 && first < last; --c) {
        const U* met[3];
        int meetings = 0;
        if (c + size < chains) met[meetings++] = &chain[c + size];
        for (int apart = 1; c + apart < size && c % (2 * apart) == 0; apart *= 2) met[meetings++] = &chain[c + apart];
        add(c > 0 ? chain[c] : sum, c > 0 ? zeros<U> : sum, first + c, chains, (last - first) / chains, met, meetings);
    }
    if (last < count) add(sum, sum, last, 1, count - last, nullptr, 0);
}

/// Only single precision knows sums that products join part by part.
template <class T, int registers>
inline void add_terms(Unknown<T, registers>& sum, const T* f, Index f_step, const Unknown<T, registers>* x,
                      Index x_step, Index count, const Dealing& dealing = {}, Joining joining = Joining::complete)
{
    const auto add = [&]<Joining joining> {
        if (dealing.chains > 1 && count >= dealing.least)
            add_dealt<joining>(sum, f, f_step, x, x_step, count, dealing);
        else if (count > 0)
            add_chain<joining>(sum, sum, f, f_step, x, x_step, count);
    };
    if (!std::is_same_v<T, zyn_c> || joining == Joining::complete) return add.template operator()<Joining::complete>();
    if constexpr (std::is_same_v<T, zyn_c>) {
        if (joining == Joining::real_imaginary)
            add.template operator()<Joining::real_imaginary>();
        else
            add.template operator()<Joining::imaginary_real>();
    }
}

// A real system alone: its unknowns are plain numbers, and the lanes work for the chains of a sum.

template <std::floating_point T, class Step>
ALWAYS_INLINE inline void each_part(T& to, const T& from, Step step)
{
    to = step(to, from);
}

template <std::floating_point T>
inline void multiply_by(T& to, T factor)
{
    to *= factor;
}

template <std::floating_point T>
[[gnu::noinline]] void add_dealt(T& sum, const T* f, Index f_step, const T* x, Index count, const Dealing& dealing)
{
    constexpr int size = lanes<T>;
    T s = sum;
    Index k = 0;
    const auto add_singles = [&](Index end) {
        for (; k < end; ++k) s += f[k * f_step] * x[k];
    };
    const auto add_chains = [&](auto product) {
        const Index last = k + (count - k) / dealing.step * dealing.step;
        if (k == last) return;
        Lanes<T> some{s};
        if (dealing.chains > size) {
            Lanes<T> others{};
            for (; k < last; k += 2 * size) {
                some += product(k);
                others += product(k + size);
            }
            some += others;
        } else {
            for (; k < last; k += dealing.chains) some += product(k);
        }
        s = total(some);
    };
    add_singles(std::min(dealing.lead, count));
    if (dealing.chains < size)
        add_chains([=](Index k) { return Lanes<T>{f[k * f_step] * x[k], f[(k + 1) * f_step] * x[k + 1]}; });
    else if (f_step == 1)
        add_chains([=](Index k) { return load(f + k) * load(x + k); });
    else
        add_chains([=](Index k) { return collect<T>([=](Index l) { return f[(k + l) * f_step]; }) * load(x + k); });
    add_singles(count);
    sum = s;
}

template <std::floating_point T>
inline void add_terms(T& sum, const T* f, Index f_step, const T* x, Index x_step, Index count,
                      const Dealing& dealing = {}, Joining = Joining::complete)
{
    if (dealing.chains > 1 && count >= dealing.least) return add_dealt(sum, f, f_step, x, count, dealing);
    for (; count > 0; --count, f += f_step, x += x_step) sum += *f * *x;
}

/// A step that meets two neighbours of every four columns: number j lies at j * step.
struct EveryOtherPair {
    Index column;
    friend Index operator*(Index j, EveryOtherPair step) { return (j + j / 2 * 2) * step.column; }
};

/// Copies systems of `order` unknowns between B and registers. Element i of system j lies at b + i * element +
/// j * system, and one of both steps is 1. Lanes without a system hold zeros.
template <bool back, class T, int registers, class Step>
void copy_systems(Unknown<T, registers>* to, Index order, Index count, std::conditional_t<back, T, const T>* b,
                  Index element, Step system)
{
    using U = Unknown<T, registers>;
    using R = Real<T>;
    using Numbers = std::conditional_t<back, R, const R>;
    constexpr int size = lanes<R>;
    R* const w = reinterpret_cast<R*>(to);
    const int full = static_cast<int>(count / size);  // registers without a gap
    Index done = 0;                                   // unknowns that are complete in these
    if (element == 1) {
        // The parts of complex numbers are rows of their own. A few of B's columns at a time go from top to bottom: all
        // at once they may compete for the same places in the cache.
        const Index squares = order * U::parts / size;
        for (int v = 0; v < full; ++v)
            for (Index i = 0; i < squares; ++i) {
                const auto outside = [&](int l) {
                    return reinterpret_cast<Numbers*>(b + (v * size + l) * system) + i * size;
                };
                const auto inside = [&](int l) { return w + ((i * size + l) * U::width + v) * size; };
                Lanes<R> square[size];
#pragma GCC unroll 4
                for (int l = 0; l < size; ++l) square[l] = back ? load(inside(l)) : load(outside(l));
                transpose(square);
#pragma GCC unroll 4
                for (int l = 0; l < size; ++l)
                    if constexpr (back)
                        store(outside(l), square[l]);
                    else
                        store(inside(l), square[l]);
            }
        done = squares * size / U::parts;
    } else {
        for (Index i = 0; i < order; ++i)
            for (int v = 0; v < full; ++v) {
                Numbers* const outside = reinterpret_cast<Numbers*>(b + i * element) + v * U::parts * size;
                if constexpr (back) {
                    auto x = to[i].part[0][v], y = to[i].part[U::parts - 1][v];
                    if constexpr (Complex<T>) interleave(x, y);
                    store(outside, x);
                    if constexpr (Complex<T>) store(outside + size, y);
                } else {
                    auto x = load(outside);
                    if constexpr (Complex<T>) {
                        auto y = load(outside + size);
                        deinterleave(x, y);
                        to[i].part[1][v] = y;
                    }
                    to[i].part[0][v] = x;
                }
            }
        done = order;
    }
    if (done == order && count == U::systems) return;
    for (Index i = 0; i < order; ++i) {
        const int ready = i < done ? full : 0;
        if constexpr (!back)
            for (auto& part : to[i].part) std::fill(part + ready, part + U::width, Lanes<R>{});
        for (Index j = ready * size; j < count; ++j) {
            auto& outside = b[i * element + j * system];
            R* const inside = w + i * U::parts * U::systems + j;
            if constexpr (back) {
                if constexpr (Complex<T>)
                    outside = {inside[0], inside[U::systems]};
                else
                    outside = *inside;
            } else {
                if constexpr (Complex<T>) inside[U::systems] = outside.im;
                *inside = real(outside);
            }
        }
    }
}

}  // namespace zyn
