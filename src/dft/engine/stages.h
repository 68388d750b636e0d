// The factors of a length, their order and their tables: what the passes of MixedRadix read.
#pragma once

#include "dft/engine/roots.h"

namespace zyn::dft {

/// One factor. Its pass makes one transform of length radix · columns out of `radix` transforms of length `columns`; in
/// scrambled order it is the other way round.
template <class T>
struct Stage {
    int radix = 0;
    Index columns = 0;
    Index stride = 0;           // between neighbouring values of the sub-problem in the input
    Index blocks = 0;           // sub-problems that one sweep of this stage meets
    Table<T> rotations;         // in the order of use
    Table<ComplexOf<T>> roots;  // of a radix without a pass of its own

    Index length() const { return radix * columns; }
};

template <class T>
struct Stages {
    Index n = 0;
    Index work_bytes = 0;
    Table<Stage<T>> stages;
    // Natural order only
    Table<Index> starts;            // where the last stage's transforms begin in the input of one sweep
    std::size_t outer = 0;          // stages above the parts that are solved together
    Table<Index> neighbours = {0};  // where the results of these parts, neighbours in the input, begin

    const Stage<T>& operator[](std::size_t level) const { return stages[level]; }
    const Stage<T>& last() const { return stages.back(); }
    /// Whether the sub-problem is short enough for one sweep of all stages: longer ones are solved part by part, so
    /// that a sweep stays in the first-level cache. If their input lies a multiple of 2048 places apart, it competes
    /// for few places in the caches: 3·2^20 doubles take 0.87 times as long with parts of 96 as with 768. The last
    /// stage has no rotations, the one before it no parts worth a visit each.
    bool sweeps(std::size_t level) const
    {
        const Index stride = stages[level].stride, longest = stride && stride % 2048 == 0 ? 300 : 1000;
        return stages[level].length() <= longest || level + 2 >= stages.size();
    }
};

/// Whether the length, no power of two, has factors that make passes worth while.
template <class T>
bool has_stages(Index n);

/// The first stage combines the parts of the whole, the last one transforms neighbouring places of the input's columns.
template <class T>
Stages<T> natural_stages(Index n, const Table<ComplexOf<T>>& roots);

/// The first stage splits the whole, the last one neighbouring values.
template <class T>
Stages<T> scrambled_stages(Index n, const Table<ComplexOf<T>>& roots);

}  // namespace zyn::dft
