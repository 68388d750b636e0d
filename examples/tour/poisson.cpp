// A membrane under a load that is known to bend it into u = sin(πx) sin(2πy).
#include <cmath>
#include <cstdio>
#include <vector>

#include "tour.h"
#include "zyn/pde.h"

namespace {

const double pi = std::acos(-1.0);

// Zero on all four edges of the unit square, which is why solve can pass one array of zeros for
// every edge.
double bend(double x, double y) { return std::sin(pi * x) * std::sin(2 * pi * y); }

/// The solution at the (n + 1) x (n + 1) nodes of the unit square.
std::vector<double> solve(int64_t n)
{
    // With q = 0 the Helmholtz equation becomes Poisson's.
    const double low = 0, high = 1, q = 0, h = 1 / double(n);
    std::vector<double> u((n + 1) * (n + 1)), edge(n + 1), dpar(5 * n + 20);
    // u goes in as the load and comes back as the solution. The second derivatives of the bend
    // give -pi^2 and -4 pi^2 times itself, so the load is 5 pi^2 times the bend.
    for (int64_t j = 0; j <= n; ++j)
        for (int64_t i = 0; i <= n; ++i) u[i + j * (n + 1)] = 5 * pi * pi * bend(double(i) * h, double(j) * h);

    int64_t ipar[ZYN_PDEPL_INTEGERS], status;
    zyn_dft_record* transform;
    const double* e = edge.data();
    // The order is fixed: init fills ipar and dpar, commit prepares the transform from them, and
    // the solver uses all three. The transform is freed only after that.
    zyn_pdepl_d_init_helmholtz_2d(&low, &high, &low, &high, &n, &n, "DDDD", &q, ipar, dpar.data(), &status);
    zyn_pdepl_d_commit_helmholtz_2d(u.data(), e, e, e, e, &transform, ipar, dpar.data(), &status);
    zyn_pdepl_d_helmholtz_2d(u.data(), e, e, e, e, &transform, ipar, dpar.data(), &status);
    expect(status == 0, "solved");
    zyn_pdepl_free_helmholtz_2d(&transform, ipar, &status);
    return u;
}

// The largest deviation from the exact solution over all nodes, edges included.
double error(const std::vector<double>& u, int64_t n)
{
    double most = 0;
    for (int64_t j = 0; j <= n; ++j)
        for (int64_t i = 0; i <= n; ++i)
            most = std::fmax(most, std::fabs(u[i + j * (n + 1)] - bend(double(i) / double(n), double(j) / double(n))));
    return most;
}

}  // namespace

void poisson()
{
    std::puts("A bent membrane, by Poisson's equation");
    const int64_t n = 48;
    const std::vector<double> u = solve(n);
    // Every fourth row is enough, as characters are taller than wide: 13 lines of 49.
    for (int64_t j = 0; j <= n; j += 4) {
        std::fputs("    ", stdout);
        // A u of -1 gives -0.49, cut to 0; 0 gives 4, and 1 gives 9.49, cut to 9. The factor 4.99
        // keeps the index within the ten shades.
        for (int64_t i = 0; i <= n; ++i) std::putchar(" .:-=+*#%@"[int(4.5 + 4.99 * u[i + j * (n + 1)])]);
        std::putchar('\n');
    }
    const double coarse = error(u, n), fine = error(solve(2 * n), 2 * n);
    std::printf("  error: %.1e, with half the step %.1e\n", coarse, fine);
    // The error of a second-order scheme goes with the square of the step, so halving it should
    // give a ratio near 4.
    expect(std::fabs(coarse / fine - 4) < 0.1, "half the step, a quarter of the error");
}
