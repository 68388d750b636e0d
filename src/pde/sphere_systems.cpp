// The systems on the sphere. With c[j] = sin θ at j + 1/2 and s[j] at j, and e the mode's eigenvalue, row j is
//
//     -c[j-1] u[j-1] + (c[j-1] + c[j] + q s[j] + e/s[j]) u[j] - c[j] u[j+1] = scale · f[j]
#include <algorithm>
#include <cmath>

#include "pde/systems.h"
#include "pde/tridiagonal.h"

namespace zyn::pde {
namespace {

constexpr int together = 8;  // modes: enough to keep the divider busy
static_assert(sizeof(double) + std::max<Index>(together * sizeof(double), Tridiagonal::bytes) <= work_for_a_point);

/// Neighbouring modes whose pivots are all above 0, with u = 0 at both ends. u: row 0 of the first one.
template <class R>
void solve_side_by_side(R* u, Index step, Index n, const SphereSystems<R>& s, const R* eigenvalues, const double* c,
                        double* pivots)
{
    double x[together] = {}, share[together];  // the part of a pivot beyond the next coupling
    std::fill_n(share, together, 1);
    for (Index j = 1; j < n; ++j) {
        const double sine = s.sines[j], inverse = 1 / sine, fixed = s.q * sine;
        for (int m = 0; m < together; ++m) {
            const double rest = fixed + eigenvalues[m] * inverse + c[j - 1] * share[m], pivot = 1 / (c[j] + rest);
            share[m] = rest * pivot;
            x[m] = (s.scale * u[j * step + m] + c[j - 1] * x[m]) * pivot;
            pivots[j * together + m] = pivot;
            u[j * step + m] = static_cast<R>(x[m]);
        }
    }
    for (Index j = n - 2; j > 0; --j)
        for (int m = 0; m < together; ++m) {
            x[m] = u[j * step + m] + pivots[j * together + m] * c[j] * x[m];
            u[j * step + m] = static_cast<R>(x[m]);
        }
}

/// One mode, whatever its eigenvalue, with u = 0 at both ends.
template <class R>
bool solve_alone(R* u, Index step, Index n, const SphereSystems<R>& s, double eigenvalue, const double* c, void* work)
{
    Tridiagonal system(work, n - 1);
    for (Index j = 1; j < n; ++j) {
        const double sine = s.sines[j];
        system.coupling[j - 1] = c[j];
        system.excess[j - 1] = eigenvalue / sine + s.q * sine;
        system.right[j - 1] = static_cast<double>(s.scale) * u[j * step];
    }
    system.below = c[0];
    if (!system.solve(s.q)) return false;
    for (Index j = 1; j < n; ++j) u[j * step] = static_cast<R>(system.right[j - 1]);
    return true;
}

/// The first mode of the whole sphere: the poles are unknown too. f is lost there, and its neighbours tell it.
template <class R>
bool solve_from_pole_to_pole(R* u, Index step, Index n, const SphereSystems<R>& s, const double* c, void* work)
{
    const double kappa = (1 - std::cos(s.step / 2.0)) / s.step;
    const auto weight = [&](Index j) { return j % n ? s.sines[j] : kappa; };
    Tridiagonal system(work, n + 1);
    for (Index j = 0; j <= n; ++j) {
        system.coupling[j] = c[j];
        system.excess[j] = s.q * weight(j);
        system.right[j] = static_cast<double>(s.scale) * u[j * step];
    }
    system.coupling[n] = 0;
    for (const Index pole : {Index{0}, n}) {
        const Index next = pole ? n - 1 : 1, after = pole ? n - 2 : 2;
        const double f1 = n > 1 ? system.right[next] / s.sines[next] : 0;
        const double f = n > 2 ? (4 * f1 - system.right[after] / s.sines[after]) / 3 : f1;
        system.right[pole] = kappa * f;
    }
    if (s.q == 0) system.fix_constant(weight);
    if (!system.solve(s.q)) return false;
    for (Index j = 0; j <= n; ++j) u[j * step] = static_cast<R>(system.right[j]);
    return true;
}

}  // namespace

template <class R>
bool solve(const Grid<R>& grid, const SphereSystems<R>& s, void* work)
{
    const Index n = grid.planes - 1, step = grid.columns;
    double *const c = static_cast<double*>(work), *const rest = c + n + 1;
    for (Index j = 0; j <= n; ++j) c[j] = std::sin(s.start + (static_cast<double>(j) + 0.5) * s.step);
    const auto positive = [](double x) { return x > 0; };
    const bool dominant =
        s.q >= 0 && std::all_of(c, c + n, positive) && std::all_of(s.sines + 1, s.sines + n, positive);

    if (s.globe && !solve_from_pole_to_pole(grid.values, step, n, s, c, rest)) return false;
    for (Index m = s.first_mode + s.globe; m < s.end_mode;) {
        R* const u = grid.values + m;
        const Index modes = dominant && m + together <= s.end_mode ? together : 1;
        for (R* const end : {u, u + n * step}) std::fill_n(end, modes, 0);
        if (modes == together)
            solve_side_by_side(u, step, n, s, s.eigenvalues + m, c, rest);
        else if (n > 1 && !solve_alone(u, step, n, s, s.eigenvalues[m], c, rest))
            return false;
        m += modes;
    }
    return true;
}

template bool solve<double>(const Grid<double>&, const SphereSystems<double>&, void*);
template bool solve<float>(const Grid<float>&, const SphereSystems<float>&, void*);

}  // namespace zyn::pde
