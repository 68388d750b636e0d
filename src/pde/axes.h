// Transforms of all lines along an axis of a grid.
//
// A grid is a stack of planes of rows; a rectangle has one row in each plane. Transforms are unscaled: there and back
// they multiply by 2n.
#pragma once

#include "pde/trigonometric.h"

namespace zyn::pde {

/// What is given at the ends of an axis: false the value, true the slope.
struct Ends {
    bool low, high;

    bool both() const { return low && high; }
    int kind() const { return low != high ? ZYN_PDETT_STAGGERED_COSINE : low ? ZYN_PDETT_COSINE : ZYN_PDETT_SINE; }
    /// The unknown nodes, or the modes, of n intervals.
    Index first_node() const { return !low; }
    Index end_node(Index n) const { return n + high; }
    Index first_mode() const { return !low && !high; }
    Index end_mode(Index n) const { return n + both(); }
};

template <class R>
struct Grid {
    R* values;
    Index columns, rows, planes;  // points along each axis
};

/// Bytes of work for each point of the longest axis, here and for the systems along the last axis.
constexpr Index work_for_a_point = 80;

/// 0 or what a transform has returned. Values at ends with a slope come halved.
template <class R>
int transform_rows(const Grid<R>& grid, dft::Direction direction, Ends ends, const Transform<R>& transform);
template <class R>
int transform_columns(const Grid<R>& grid, dft::Direction direction, Ends across, Ends ends,
                      const Transform<R>& transform, void* work);
/// Rows that close to a ring; their last value repeats the first one.
template <class R>
int transform_rings(const Grid<R>& grid, dft::Direction direction, const Transform<R>& cosines,
                    const Transform<R>& sines, void* work);

}  // namespace zyn::pde
