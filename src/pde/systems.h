// The tridiagonal systems that transforms leave along the last axis, one for each mode.
#pragma once

#include <cmath>

#include "pde/axes.h"

namespace zyn::pde {

/// For every mode: -u[j-1] + (2 + λ) u[j] - u[j+1] = scale · f[j], with half of 2 + λ at a slope.
struct Systems {
    Ends x, y, last;                  // a rectangle's y: slopes, so that its one row is a mode
    const double *waves_x, *waves_y;  // eigenvalues; a rectangle has no waves_y
    double q, scale;

    /// Where a q below 0 takes away all but rounding, none is left.
    double lambda(Index m, Index row) const
    {
        const double waves = waves_x[m] + (waves_y ? waves_y[row] : 0), sum = waves + q;
        return std::fabs(sum) < 1e-12 * waves ? 0 : sum;
    }
    /// The first mode is known only up to a constant.
    bool free() const { return x.both() && y.both() && last.both() && lambda(0, 0) == 0; }
};
/// False: one of the systems is singular.
template <class R>
bool solve(const Grid<R>& grid, const Systems& systems, void* work);

/// The same on the sphere, over the angle from the pole.
template <class R>
struct SphereSystems {
    Index first_mode, end_mode;
    bool globe;  // the poles are unknown too; otherwise u is 0 at both ends
    const R *sines, *eigenvalues;
    R q, start, step;
    R scale;
};
template <class R>
bool solve(const Grid<R>& grid, const SphereSystems<R>& systems, void* work);

}  // namespace zyn::pde
