// The tridiagonal systems that transforms leave along the last axis, one for each mode.
#pragma once

#include "pde/axes.h"

namespace zyn::pde {

/// For every mode: -u[j-1] + (2 + λ) u[j] - u[j+1] = scale · f[j], with half of 2 + λ at a slope.
struct Systems {
    Ends x, y, last;                    // a rectangle's y: slopes, so that its one row is a mode
    const double *lambda_x, *lambda_y;  // λ is their sum; a rectangle has no lambda_y
    double scale;

    bool only_slopes() const { return x.both() && y.both() && last.both(); }
    double first_lambda() const { return lambda_x[0] + (lambda_y ? lambda_y[0] : 0); }
    /// The first mode is known only up to a constant.
    bool free() const { return only_slopes() && first_lambda() == 0; }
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
