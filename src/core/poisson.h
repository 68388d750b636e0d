// What the solvers of Poisson's equation expect of the core module: transforms along all axes but the last, and the
// systems that remain along it, one for each mode.
//
// A grid is a stack of planes of rows; a rectangle has one row in each plane. Transforms are unscaled: there and back
// they multiply by 2n, and the systems take the factor that undoes it.
#pragma once

#include "pde/trigonometric.h"

namespace zyn::pde {

/// What is given at the ends of an axis: false the value, true the slope.
struct Ends {
    bool low, high;

    int kind() const { return low != high ? ZYN_PDETT_STAGGERED_COSINE : low ? ZYN_PDETT_COSINE : ZYN_PDETT_SINE; }
    /// The unknown nodes, or the modes, of n intervals.
    Index first_node() const { return !low; }
    Index end_node(Index n) const { return n + high; }
    Index first_mode() const { return !low && !high; }
    Index end_mode(Index n) const { return n + (low && high); }
};

template <class R>
struct Grid {
    R* values;
    Index columns, rows, planes;  // points along each axis
};

/// Bytes of work for each point of the longest axis.
constexpr Index work_for_a_point = 128;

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

/// Along the last axis, for every mode: -u[j-1] + λ u[j] - u[j+1] = scale · f[j], with half of λ at a slope.
template <class R>
struct Systems {
    Ends x, y, last;               // a rectangle's y: slopes, so that its one row is a mode
    const R *lambda_x, *lambda_y;  // λ is their sum; a rectangle has no lambda_y
    R scale;
    bool free;  // the first mode is known only up to a constant
};
/// False: one of the systems is singular.
template <class R>
bool solve(const Grid<R>& grid, const Systems<R>& systems, void* work);

/// The same on the sphere, over the angle from the pole.
template <class R>
struct SphereSystems {
    Index first_mode, end_mode;
    bool globe;  // the poles are unknown too; otherwise u is 0 at both ends
    bool free;
    const R *sines, *eigenvalues;
    R q, start, step;
    R scale;
};
template <class R>
bool solve(const Grid<R>& grid, const SphereSystems<R>& systems, void* work);

}  // namespace zyn::pde
