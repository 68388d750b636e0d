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

/// Neighbouring modes whose rows need no exchange, with u = 0 at both ends. u: row 0 of the first one.
template <class R>
void solve_side_by_side(R* u, Index step, Index n, const SphereSystems<R>& s, const R* eigenvalues, const double* c,
                        double* pivots)
{
    double x[together] = {}, pivot[together] = {};
    for (Index j = 1; j < n; ++j) {
        const double sine = s.sines[j], inverse = 1 / sine, fixed = c[j - 1] + c[j] + s.q * sine;
        for (int m = 0; m < together; ++m) {
            pivot[m] = 1 / (fixed + eigenvalues[m] * inverse - c[j - 1] * c[j - 1] * pivot[m]);
            x[m] = (s.scale * u[j * step + m] + c[j - 1] * x[m]) * pivot[m];
            pivots[j * together + m] = pivot[m];
            u[j * step + m] = static_cast<R>(x[m]);
        }
    }
    for (Index j = n - 2; j > 0; --j)
        for (int m = 0; m < together; ++m) {
            x[m] = u[j * step + m] + pivots[j * together + m] * c[j] * x[m];
            u[j * step + m] = static_cast<R>(x[m]);
        }
}

/// One mode, whatever its eigenvalue. poles: they are unknown too.
template <class R>
bool solve_alone(R* u, Index step, Index n, const SphereSystems<R>& s, double eigenvalue, bool poles, const double* c,
                 void* work)
{
    const double kappa = (1 - std::cos(s.step / 2.0)) / s.step;
    const Index first = poles ? 0 : 1, rows = n + 1 - 2 * first;
    Tridiagonal system(work, rows);
    double defect = 0, weights = 0;
    const auto weight = [&](Index j) { return j == 0 || j == n ? kappa : static_cast<double>(s.sines[j]); };
    for (Index i = 0; i < rows; ++i) {
        const Index j = first + i;
        system.coupling[i] = c[j];
        if (j == 0 || j == n) {  // f is lost there: its neighbours tell it
            const Index next = j ? n - 1 : 1, after = j ? n - 2 : 2;
            const double f1 = n > 1 ? u[next * step] / s.sines[next] : 0;
            const double f = n > 2 ? (4 * f1 - u[after * step] / s.sines[after]) / 3 : f1;
            system.diagonal[i] = c[j ? n - 1 : 0] + s.q * kappa;
            system.right[i] = s.scale * kappa * f;
        } else {
            system.diagonal[i] = c[j - 1] + c[j] + eigenvalue / s.sines[j] + s.q * s.sines[j];
            system.right[i] = static_cast<double>(s.scale) * u[j * step];
        }
        defect += system.right[i];
        weights += weight(j);
    }
    if (poles && s.free) {
        for (Index j = 0; j <= n; ++j) system.right[j] -= defect / weights * weight(j);
        system.diagonal[n] = 1;
        system.coupling[n - 1] = system.right[n] = 0;
    }
    if (!system.solve()) return false;
    for (Index i = 0; i < rows; ++i) u[(first + i) * step] = static_cast<R>(system.right[i]);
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

    for (Index m = s.first_mode; m < s.end_mode;) {
        R* const u = grid.values + m;
        const bool poles = s.globe && m == 0;
        const Index modes = dominant && !poles && m + together <= s.end_mode ? together : 1;
        if (!poles)
            for (R* const end : {u, u + n * step}) std::fill_n(end, modes, 0);
        if (modes == together)
            solve_side_by_side(u, step, n, s, s.eigenvalues + m, c, rest);
        else if ((poles || n > 1) && !solve_alone(u, step, n, s, s.eigenvalues[m], poles, c, rest))
            return false;
        m += modes;
    }
    return true;
}

template bool solve<double>(const Grid<double>&, const SphereSystems<double>&, void*);
template bool solve<float>(const Grid<float>&, const SphereSystems<float>&, void*);

}  // namespace zyn::pde
