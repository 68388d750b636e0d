// Real data of odd length. All transforms between the stages keep half their spectrum: R0, R1, I1, R2, I2, …
//
// A stage of radix r combines column 0 of its parts, which is real, with a real transform, and each column c up to m/2
// with a complex one. Of its results, the frequencies k·m + c above half the length are stored as their conjugates, at
// (r-k)·m - c. Stages read one array and write another.

#include <algorithm>

#include "dft/engine/mixed.h"
#include "dft/engine/radix.h"

namespace zyn::dft {
namespace {

/// Mirrored columns run backwards and are conjugate.
template <class Value>
inline Value mirror(Value x)
{
    // Two columns in one register have mirror images in falling order, so they change places
    // before being conjugated.
    if constexpr (Value::count == 2) x.v = __builtin_shufflevector(x.v, x.v, 2, 3, 0, 1);
    return conj(x);
}
// Frequency j > 0 of a half spectrum has its real part at 2j - 1. Columns c, c + 1, … mirror to
// frequencies that end at km - c, and the register is stored at the lowest of them: km = 10, c = 1
// and two columns give 2·8 - 1 = 15, where 8 stands with 9 behind it.
template <class Value>
constexpr Index mirrored_place(Index km, Index c)
{
    return 2 * (km - c - (Value::count - 1)) - 1;
}

// Each column has its own root here. Both directions read the same table, and the direction comes
// in with the type of x alone.
template <class Value, class T>
inline Value rotate(Value x, const T* root)
{
    const Lanes<T> w = zyn::load(root);
    return {real_parts(w) * x.v - imaginary_parts(w) * turn(x).v};
}

// Rotates the legs, then transforms. For r = 3, m = 5 and columns 1 and 2, k = 0 gives the
// frequencies 1 and 2, k = 1 gives 6 and 7, and k = 2 gives 11 and 12, which go conjugated to 4
// and 3. With 0 and 5 from column 0, that fills 0 to 7 once each.
template <class Value, class T, class Radix>
inline void combine_columns(const Radix& radix, Index m, const T* from, const T* rotations, T* to, Index c)
{
    constexpr int together = lanes<T> / 2;
    const int n = radix.size();
    radix.template transform<Value>(
        [=](int leg) {
            const Value x = Value::load(from + leg * m + 2 * c - 1);
            // Leg 0 has the factor 1 and no place in the table, hence leg - 1. The spacing is that
            // of full registers even for a single last column.
            return leg ? rotate(x, rotations + 2 * together * (leg - 1)) : x;
        },
        [=](int k, Value y) {
            if (2 * k < n)
                y.store(to + 2 * (k * m + c) - 1);
            else
                mirror(y).store(to + mirrored_place<Value>((n - k) * m, c));
        });
}

// Goes the way of combine_columns backwards: it gathers the r frequencies of each column, undoing
// the mirroring, and rotates after the transform instead of before.
template <class Value, class T, class Radix>
inline void part_columns(const Radix& radix, Index m, const T* from, const T* rotations, T* to, Index c)
{
    constexpr int together = lanes<T> / 2;
    const int n = radix.size();
    radix.template transform<Value>(
        [=](int k) {
            return 2 * k < n ? Value::load(from + 2 * (k * m + c) - 1)
                             : mirror(Value::load(from + mirrored_place<Value>((n - k) * m, c)));
        },
        [=](int leg, Value y) {
            (leg ? rotate(y, rotations + 2 * together * (leg - 1)) : y).store(to + leg * m + 2 * c - 1);
        });
}

/// Calls run(value, column, rotations) for all columns but the real one.
template <Direction direction, class T, class Run>
inline void each_column(const Stage<T>& stage, Run run)
{
    constexpr int together = lanes<T> / 2;
    const T* rotations = stage.rotations.data();
    Index c = 1;
    // Runs while the register's last column, c + together - 1, is at most m/2. With m = 15 and two
    // columns at a time it takes 1 to 6 and leaves 7 to the single run below.
    for (; c + together <= stage.columns / 2 + 1; c += together, rotations += 2 * together * (stage.radix - 1))
        run(Interleaved<T, direction>(), c, rotations);
    if (c <= stage.columns / 2) run(Interleaved<T, direction, 1>(), c, rotations);
}

template <class T, class Radix>
[[gnu::flatten, gnu::noinline]] void combine(const Radix& radix, const Stage<T>& stage, const T* from, T* to,
                                             Index blocks)
{
    const Index m = stage.columns;
    for (; blocks > 0; --blocks, from += stage.length(), to += stage.length()) {
        radix.template real_transform<T>([=](int leg) { return from[leg * m]; },
                                         [=](int k, Split<T> y) { put_halfcomplex(to, k, y, m); });
        each_column<Direction::forward>(stage, [=]<class Value>(Value, Index c, const T* rotations) {
            combine_columns<Value>(radix, m, from, rotations, to, c);
        });
    }
}

template <class T, class Radix>
[[gnu::flatten, gnu::noinline]] void take_apart(const Radix& radix, const Stage<T>& stage, const T* from, T* to,
                                                Index blocks)
{
    const Index m = stage.columns;
    for (; blocks > 0; --blocks, from += stage.length(), to += stage.length()) {
        radix.template real_inverse<T>([=](int k) { return get_halfcomplex(from, k, m); },
                                       [=](int leg, T y) { to[leg * m] = y; });
        each_column<Direction::backward>(stage, [=]<class Value>(Value, Index c, const T* rotations) {
            part_columns<Value>(radix, m, from, rotations, to, c);
        });
    }
}

// The last stage meets single numbers, so it has only column 0 and no rotations. It gathers them
// from scattered starts and lays the short half spectra down in a row for combine.
template <class T, class Radix>
[[gnu::flatten, gnu::noinline]] void begin(const Radix& radix, const Stages<T>& stages, const T* in, T* to)
{
    const Index stride = stages.last().stride;
    for (const Index start : stages.starts) {
        radix.template real_transform<T>([=](int leg) { return in[start + leg * stride]; },
                                         [=](int k, Split<T> y) { put_halfcomplex(to, k, y); });
        to += radix.size();
    }
}

template <class T, class Radix>
[[gnu::flatten, gnu::noinline]] void end(const Radix& radix, const Stages<T>& stages, const T* from, T* out)
{
    const Index stride = stages.last().stride;
    for (const Index start : stages.starts) {
        radix.template real_inverse<T>([=](int k) { return get_halfcomplex(from, k); },
                                       [=](int leg, T y) { out[start + leg * stride] = y; });
        from += radix.size();
    }
}

template <class T, class Run>
void with_odd_radix(const Stage<T>& stage, Run run)
{
    with_radix<3, 5, 7, 11, 13, 15>(stage, run);
}

/// From places `stride` apart in the input into `out`, with a second array of the same length.
template <class T>
void forward(const Stages<T>& stages, const T* in, T* out, T* spare, std::size_t level)
{
    const Stage<T>& stage = stages[level];
    if (stages.sweeps(level)) {
        const std::size_t last = stages.stages.size() - 1;
        // Each of the last - level combines changes arrays, and the final one must write `out`.
        // With one to go, begin fills `spare`; with two it fills `out`, and the data return there
        // through `spare`.
        T *from = (last - level) % 2 ? spare : out, *to = from == out ? spare : out;
        with_odd_radix(stages.last(), [&](auto radix) { begin(radix, stages, in, from); });
        for (std::size_t i = last; i-- > level; std::swap(from, to))
            with_odd_radix(stages[i], [&](auto radix) { combine<T>(radix, stages[i], from, to, stages[i].blocks); });
    } else {
        for (int j = 0; j < stage.radix; ++j) {
            const Index part = j * stage.columns;
            // Each part arrives in `spare` with its stretch of `out` as scratch, so the arrays
            // trade roles at every level.
            forward(stages, in + j * stage.stride, spare + part, out + part, level + 1);
        }
        with_odd_radix(stage, [&](auto radix) { combine<T>(radix, stage, spare, out, 1); });
    }
}

/// `from` may be `second`: it is read once, into `first`.
template <class T>
void backward(const Stages<T>& stages, const T* from, T* first, T* second, T* out, std::size_t level)
{
    const Stage<T>& stage = stages[level];
    // Stage `level` is undone here and the last stage in end(), so a level that sweeps must come
    // before the last.
    with_odd_radix(stage, [&](auto radix) { take_apart<T>(radix, stage, from, first, 1); });
    if (stages.sweeps(level)) {
        for (std::size_t i = level + 1; i + 1 < stages.stages.size(); ++i, std::swap(first, second))
            with_odd_radix(stages[i],
                           [&](auto radix) { take_apart<T>(radix, stages[i], first, second, stages[i].blocks); });
        with_odd_radix(stages.last(), [&](auto radix) { end(radix, stages, first, out); });
    } else {
        for (int j = 0; j < stage.radix; ++j) {
            const Index part = j * stage.columns;
            backward(stages, first + part, second + part, first + part, out + j * stage.stride, level + 1);
        }
    }
}

}  // namespace

// Takes 2n values of `work` backward, and forward in place; otherwise n are enough.
template <class T>
void MixedRadix<T>::real(Direction direction, const T* in, T* out, T* work) const
{
    T* const second = work + stages.n;
    // The first stage reads all of `in` into `work` before `out` is written, so one array for both
    // needs no copy.
    if (direction == Direction::backward) return backward(stages, in, work, second, out, 0);
    // Going forward, `out` may be written before all input is read, hence the copy. copy_n returns
    // its end, so n is subtracted to get its start.
    if (in == out) in = std::copy_n(in, stages.n, second) - stages.n;
    forward(stages, in, out, work, 0);
}

template void MixedRadix<float>::real(Direction, const float*, float*, float*) const;
template void MixedRadix<double>::real(Direction, const double*, double*, double*) const;

}  // namespace zyn::dft
