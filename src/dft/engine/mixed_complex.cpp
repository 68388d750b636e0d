// Natural order, for interleaved and split data. Every stage combines its parts in place:
//
//   Z[k·m + c] = Σ exp(-2πi·jk / r) · exp(-2πi·jc / (r·m)) · Y_j[c],  columns c < m
//
// Between the stages, as many columns as a register has lanes lie together, their real parts before their imaginary
// ones, if that number divides the length; otherwise values are interleaved. Only the ports know how the caller keeps
// the data. They also settle the direction: a backward transform is a forward one with the parts exchanged on the way
// in and on the way out.

#include <memory>

#include "dft/engine/mixed.h"
#include "dft/engine/radix.h"
#include "dft/engine/units.h"

namespace zyn::dft {
namespace {

/// One column, or two of floats. Units have as many columns as a register has lanes.
template <class T, int count>
using Together = Interleaved<T, Direction::forward, count>;

/// How columns lie between the stages, and their product with a rotation from the table.
template <class Value>
struct Column;
template <class V>
struct Column<Split<V>> {
    using T = Scalar<V>;
    static constexpr int count = lanes<T>;
    static Unit<T> load(const T* from) { return {fetch(from), fetch(from + lanes<T>)}; }
    static void store(T* to, Unit<T> x)
    {
        zyn::store(to, x.re);
        zyn::store(to + lanes<T>, x.im);
    }
    static Unit<T> rotate(Unit<T> x, const T* root)
    {
        root = std::assume_aligned<16>(root);
        return x * Unit<T>{zyn::load(root), zyn::load(root + lanes<T>)};
    }
};
template <class T, int n>
struct Column<Interleaved<T, Direction::forward, n>> {
    static constexpr int count = n;
    static Together<T, n> load(const T* from) { return Together<T, n>::load(from); }
    static void store(T* to, Together<T, n> x) { x.store(to); }
    static Together<T, n> rotate(Together<T, n> x, const T* root)
    {
        const Lanes<T> w = zyn::load(std::assume_aligned<16>(root));
        return {complex_product(w, x.v)};
    }
};

/// The i-th complex numbers of as many values as a register has lanes.
template <Direction d>
inline Unit<double> gather_unit(const Interleaved<double, d, 1>* x, int)
{
    return parts_apart(x[0].v, x[1].v);
}
template <Direction d, int n>
inline Unit<float> gather_unit(const Interleaved<float, d, n>* x, int i)
{
    const auto pair = [=](int at) -> Lanes<float> {
        const Lanes<float> a = x[at].v, b = x[at + 1].v;
        return i ? __builtin_shufflevector(a, b, 2, 3, 6, 7) : __builtin_shufflevector(a, b, 0, 1, 4, 5);
    };
    return parts_apart(pair(0), pair(2));
}

/// Where results go: the workspace, or the caller's arrays, which are also where the transform begins.
template <class T>
struct Workspace {
    T* data;

    template <class Value>
    void put(Index at, Value x) const
    {
        Column<Value>::store(data + 2 * at, x);
    }
};

template <class T, Direction d>
struct InterleavedPorts {
    using Value = Interleaved<T, d, lanes<T> / 2>;
    using Single = Interleaved<T, d, 1>;
    static constexpr Direction direction = d;

    const T* in;
    T* out;

    Single get(Index at) const { return Single::load(in + 2 * at); }
    void put(Index at, Unit<T> x) const { store_interleaved(out + 2 * at, exchange<direction>(x)); }
    template <int count>
    void put(Index at, Together<T, count> x) const
    {
        exchange<direction>(x).store(out + 2 * at);
    }
};

template <class T>
struct SplitPorts {
    using Value = Together<T, lanes<T> / 2>;
    using Single = Together<T, 1>;
    static constexpr Direction direction = Direction::forward;

    const T *re, *im;
    T *out_re, *out_im;

    Single get(Index at) const { return {Lanes<T>{re[at], im[at]}}; }
    void put(Index at, Unit<T> x) const
    {
        zyn::store(out_re + at, x.re);
        zyn::store(out_im + at, x.im);
    }
    template <int count>
    void put(Index at, Together<T, count> x) const
    {
#pragma GCC unroll 2
        for (int i = 0; i < count; ++i) {
            out_re[at + i] = x.v[2 * i];
            out_im[at + i] = x.v[2 * i + 1];
        }
    }
};

/// One column, or as many as a value holds. rotated(leg, x) is the product with the leg's rotation.
template <class Value, class T, class Radix, class Output, class Rotated>
inline void combine_columns(const Radix& radix, Index columns, const T* from, const Output& out, Index at,
                            Rotated rotated)
{
    radix.template transform<Value>(
        [=](int leg) {
            const Value x = Column<Value>::load(from + 2 * (leg * columns + at));
            return leg ? rotated(leg, x) : x;
        },
        [=](int k, Value y) { out.put(k * columns + at, y); });
}

template <class T, class Radix, class Output>
[[gnu::flatten, gnu::noinline]] void combine(const Radix& radix, const Stage<T>& stage, const T* from,
                                             const Output& out)
{
    const Index m = stage.columns;
    const T* rotations = stage.rotations.data();
    const auto next_columns = [&]<class Value>(Value, Index at) {
        combine_columns<Value>(radix, m, from, out, at, [=](int leg, Value x) {
            return Column<Value>::rotate(x, rotations + 2 * Column<Value>::count * (leg - 1));
        });
        rotations += 2 * Column<Value>::count * (radix.size() - 1);
    };
    if (m % lanes<T> == 0) {
        for (Index at = 0; at < m; at += lanes<T>) next_columns(Unit<T>(), at);
    } else {
        using Single = Together<T, 1>;
        using Several = Together<T, lanes<T> / 2>;
        if (m % 2) combine_columns<Single>(radix, m, from, out, 0, [](int, Single x) { return x; });
        for (Index at = m % 2; at < m; at += Several::count) next_columns(Several(), at);
    }
}

/// Transforms of the last stage, from places far apart in the input to neighbouring ones in the workspace: as many at
/// once as a value has complex numbers.
template <class Value, class T, class Radix, class Ports>
inline void begin_transforms(const Radix& radix, const Ports& ports, Index first, const Index* starts, Index stride,
                             T* to)
{
    const auto get = [=](int leg) {
        const Index at = first + leg * stride;
        if constexpr (Value::count == 2)
            return side_by_side(ports.get(at + starts[0]), ports.get(at + starts[1]));
        else
            return ports.get(at + starts[0]);
    };
    if constexpr (Radix::fixed && Radix::fixed % lanes<T> == 0) {
        Value y[Radix::fixed];
        radix.template transform<Value>(get, [&y](int k, Value x) { y[k] = x; });
#pragma GCC unroll 2
        for (int i = 0; i < Value::count; ++i)
#pragma GCC unroll 16
            for (int block = 0; block < Radix::fixed / lanes<T>; ++block) {
                const int k = block * lanes<T>;
                const Unit<T> x = gather_unit(y + k, i);
                Column<Unit<T>>::store(to + 2 * (i * Radix::fixed + k), exchange<Ports::direction>(x));
            }
    } else {
        radix.template transform<Value>(get, [=](int k, Value y) {
            y = exchange<Ports::direction>(y);
            if constexpr (Value::count == 2) {
                y.store_half(to + 2 * k, 0);
                y.store_half(to + 2 * (radix.size() + k), 1);
            } else {
                y.store(to + 2 * k);
            }
        });
    }
}

template <class T, class Run>
inline void with_natural_radix(const Stage<T>& stage, Run run)
{
    with_radix<2, 3, 4, 5, 6, 7, 8, 10, 11, 12, 13, 15>(stage, run);
}

/// Part by part until a sub-problem is short enough for one sweep of all its stages.
///
/// Parts that begin at neighbouring places of the input share its cache lines and pages. Long transforms solve these
/// parts together, step by step, and the outer stages combine them in the end: 3·2^20 doubles take half the time.
template <class T, class Ports>
class Transform {
public:
    Transform(const Stages<T>& stages, const Ports& ports) : stages(stages), ports(ports) {}

    void run(T* workspace) const
    {
        parts(stages.outer, 0, workspace);
        for (std::size_t level = stages.outer; level > 0; --level)
            combine_in_place(stages[level], workspace, stages.n / stages[level].length());
        with_natural_radix(stages[0], [&](auto radix) { combine<T>(radix, stages[0], workspace, ports); });
    }

private:
    /// Leaves the transforms that the stage combines side by side, for each of the neighbours. `first` is the first
    /// one's first place in the input.
    void parts(std::size_t level, Index first, T* to) const
    {
        const Stage<T>& stage = stages[level];
        if (stages.sweeps(level)) {
            for (const Index neighbour : stages.neighbours) {
                T* const data = to + 2 * neighbour;
                begin(first++, data);
                for (std::size_t i = stages.stages.size() - 2; i > level; --i)
                    combine_in_place(stages[i], data, stages[i].blocks);
            }
        } else {
            for (int j = 0; j < stage.radix; ++j, to += 2 * stage.columns) {
                parts(level + 1, first + j * stage.stride, to);
                for (const Index neighbour : stages.neighbours)
                    combine_in_place(stages[level + 1], to + 2 * neighbour, 1);
            }
        }
    }

    void begin(Index first, T* to) const
    {
        const Stage<T>& last = stages.last();
        with_natural_radix(last, [&](auto radix) { begin_all(radix, ports, first, stages.starts, last.stride, to); });
    }

    template <class Radix>
    [[gnu::flatten, gnu::noinline]] static void begin_all(const Radix& radix, const Ports& ports, Index first,
                                                          const Table<Index>& starts, Index stride, T* to)
    {
        using Value = typename Ports::Value;
        const Index *start = starts.data(), *end = start + starts.size();
        for (; end - start >= Value::count; start += Value::count, to += 2 * Value::count * radix.size())
            begin_transforms<Value>(radix, ports, first, start, stride, to);
        if constexpr (Value::count > 1)
            if (start < end) begin_transforms<typename Ports::Single>(radix, ports, first, start, stride, to);
    }

    static void combine_in_place(const Stage<T>& stage, T* data, Index blocks)
    {
        with_natural_radix(stage, [&](auto radix) {
            for (Index b = 0; b < blocks; ++b, data += 2 * stage.length())
                combine<T>(radix, stage, data, Workspace<T>{data});
        });
    }

    const Stages<T>& stages;
    const Ports ports;
};

}  // namespace

template <class T>
void MixedRadix<T>::complex(Direction direction, const T* in, T* out, T* work) const
{
    if (scrambled) return scrambled_complex(direction, in, out);
    T* const workspace = in == out ? work : out;
    if (direction == Direction::forward)
        Transform(stages, InterleavedPorts<T, Direction::forward>{in, out}).run(workspace);
    else
        Transform(stages, InterleavedPorts<T, Direction::backward>{in, out}).run(workspace);
}

template <class T>
void MixedRadix<T>::split(const T* re, const T* im, T* out_re, T* out_im, T* work) const
{
    Transform(stages, SplitPorts<T>{re, im, out_re, out_im}).run(work);
}

#define INSTANTIATE(T)                                                       \
    template void MixedRadix<T>::complex(Direction, const T*, T*, T*) const; \
    template void MixedRadix<T>::split(const T*, const T*, T*, T*, T*) const;
INSTANTIATE(float)
INSTANTIATE(double)

}  // namespace zyn::dft
