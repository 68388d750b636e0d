// Scrambled order, all in place on the output. Stage after stage, the forward transform splits each group of r·m values
// into r groups of m that hold every r-th frequency:
//
//   Y_k[c] = Σ exp(-2πi·jk / r) · w^j · x[j·m + c],  w the rotation of the group
//
// and the backward transform goes the same way back.

#include "dft/engine/mixed.h"
#include "dft/engine/radix.h"

namespace zyn::dft {
namespace {

// A group has one rotation w for all its columns, so the factors are single numbers and not
// registers. They go onto the inputs forward and onto the results backward. As `from` may be `to`,
// the transform has to load all legs before it stores a result.
template <class Value, class T, class Radix>
inline void pass_columns(const Radix& radix, Index columns, const T* from, T* to, const T* rotations)
{
    constexpr bool forward = Value::direction == Direction::forward;
    const auto rotate = [=](int leg, Value x) {
        if (!leg || !rotations) return x;
        const T* root = rotations + 2 * (leg - 1);
        return root[0] * x - root[1] * turn(x);
    };
    radix.template transform<Value>(
        [=](int leg) {
            const Value x = Value::load(from + 2 * leg * columns);
            return forward ? rotate(leg, x) : x;
        },
        [=](int k, Value y) { (forward ? y : rotate(k, y)).store(to + 2 * k * columns); });
}

/// Neighbouring groups of one stage.
template <Direction direction, class T, class Radix>
[[gnu::flatten, gnu::noinline]] void pass(const Radix& radix, const Stage<T>& stage, const T* from, T* to, Index group,
                                          Index count)
{
    using Value = Interleaved<T, direction>;
    const Index m = stage.columns;
    for (Index end = group + count; group < end; ++group, from += 2 * stage.length(), to += 2 * stage.length()) {
        // The table is indexed by the group's number in the whole stage, with r - 1 roots for
        // each, while `from` and `to` already point at the first group. Group 0 has w = 1 and
        // skips the multiplications.
        const T* rotations = group ? stage.rotations.data() + 2 * (stage.radix - 1) * group : nullptr;
        Index c = 0;
        for (; c + Value::count <= m; c += Value::count)
            pass_columns<Value>(radix, m, from + 2 * c, to + 2 * c, rotations);
        if (c < m) pass_columns<Interleaved<T, direction, 1>>(radix, m, from + 2 * c, to + 2 * c, rotations);
    }
}

template <Direction direction, class T>
void pass(const Stage<T>& stage, const T* from, T* to, Index group, Index count)
{
    with_radix<2, 3, 4, 5, 7, 11, 13>(stage,
                                      [&](auto radix) { pass<direction>(radix, stage, from, to, group, count); });
}

template <class T>
void forward(const Stages<T>& stages, const T* in, T* out, std::size_t level, Index group)
{
    const Stage<T>& stage = stages[level];
    if (stages.sweeps(level)) {
        // Group g of one stage becomes the groups g·r to g·r + r - 1 of the next. Starting at
        // group 2 with radices 4 and 3, the first pass takes group 2, the second 8 to 11, and a
        // third would take 12 groups from 24 on.
        for (Index count = 1; level < stages.stages.size(); ++level) {
            pass<Direction::forward>(stages[level], in, out, group, count);
            in = out;
            group *= stages[level].radix;
            count *= stages[level].radix;
        }
    } else {
        pass<Direction::forward>(stage, in, out, group, 1);
        for (int i = 0; i < stage.radix; ++i, out += 2 * stage.columns)
            forward<T>(stages, out, out, level + 1, group * stage.radix + i);
    }
}

template <class T>
void backward(const Stages<T>& stages, const T* in, T* out, std::size_t level, Index group)
{
    const Stage<T>& stage = stages[level];
    if (stages.sweeps(level)) {
        Index count = 1;
        // Counts the groups of the last stage, where the way back begins: radices 4, 3 and 5 give
        // 12, and the loop below then goes on to 4 and 1.
        for (std::size_t i = level; i + 1 < stages.stages.size(); ++i) count *= stages[i].radix;
        for (std::size_t i = stages.stages.size(); i-- > level;) {
            pass<Direction::backward>(stages[i], in, out, group * count, count);
            in = out;
            // At `level` the count is 1 already, and the stage before it belongs to an enclosing
            // call or does not exist.
            if (i > level) count /= stages[i - 1].radix;
        }
    } else {
        for (int i = 0; i < stage.radix; ++i) {
            const Index part = 2 * i * stage.columns;
            backward(stages, in + part, out + part, level + 1, group * stage.radix + i);
        }
        pass<Direction::backward>(stage, out, out, group, 1);
    }
}

}  // namespace

// Needs no workspace. With radices 2 and 3, six values end up as the frequencies 0, 2, 4, 1, 3, 5,
// and the backward transform expects them in that order.
template <class T>
void MixedRadix<T>::scrambled_complex(Direction direction, const T* in, T* out) const
{
    if (direction == Direction::forward)
        forward(stages, in, out, 0, 0);
    else
        backward(stages, in, out, 0, 0);
}

template void MixedRadix<float>::scrambled_complex(Direction, const float*, float*) const;
template void MixedRadix<double>::scrambled_complex(Direction, const double*, double*) const;

}  // namespace zyn::dft
