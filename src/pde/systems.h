// The tridiagonal systems that transforms leave along the last axis, one for each mode.
#pragma once

#include "pde/axes.h"

namespace zyn::pde {

/// For every mode: -u[j-1] + λ u[j] - u[j+1] = scale · f[j], with half of λ at a slope.
struct Systems {
    Ends x, y, last;                    // a rectangle's y: slopes, so that its one row is a mode
    const double *lambda_x, *lambda_y;  // λ is their sum; a rectangle has no lambda_y
    double scale;
    bool free;  // the first mode is known only up to a constant
};
/// False: one of the systems is singular.
template <class R>
bool solve(const Grid<R>& grid, const Systems& systems, void* work);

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
