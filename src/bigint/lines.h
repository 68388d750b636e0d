// The transforms that long products consist of, kept from one product to the next.
#pragma once

#include <memory>

#include "base/lanes.h"
#include "dft/engine/plan.h"

namespace zyn::bigint {

/// A transform of n complex numbers, and exp(πi/2 · k/n) for k < n
struct Line {
    std::unique_ptr<dft::Plan<double>> plan;
    dft::Table<Lanes<double>> quarter_turn;
};

/// The next length with a fast transform: 8, 9, 10 or 12 times a power of two
Index fast_length(Index at_least);

/// The line of a fast length, or null without memory
const Line* line_of(Index length);

}  // namespace zyn::bigint
