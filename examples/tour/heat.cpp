// Heat in a rod whose ends are kept at 0: (1 + 2r) u_i - r u_(i-1) - r u_(i+1) = the temperature one step before.
#include <cmath>
#include <cstdio>
#include <vector>

#include "tour.h"
#include "zyn/spblas.h"

void heat()
{
    std::puts("Heat in a rod, on diagonals");
    // The matrix is L U. L has one diagonal below its ones, which aren't stored, and U two: together they take the
    // place of the matrix.
    const int64_t n = 99, steps = 200, distances[] = {-1, 0, 1}, count = 3;
    const double r = 5, pi = std::acos(-1.0);
    std::vector<double> factors(3 * n, -r), matrix(3 * n, -r), u(n), start(n);
    for (int64_t i = 0; i < n; ++i) {
        matrix[n + i] = 1 + 2 * r;
        factors[i] = i == 0 ? 0 : -r / factors[n + i - 1];
        factors[n + i] = 1 + 2 * r + (i == 0 ? 0 : r * factors[i]);
        u[i] = start[i] = std::sin(pi * double(i + 1) / double(n + 1));
    }

    int64_t lower[5], upper[5];  // where the triangles' diagonals lie
    zyn_spblas_find_diag_par_lu(distances, &count, lower, lower + 1, lower + 2, lower + 3, lower + 4);
    zyn_spblas_find_diag_par_un(distances, &count, upper, upper + 1, upper + 2, upper + 3, upper + 4);
    std::vector<double> before;
    for (int64_t step = 0; step < steps; ++step) {
        before = u;
        zyn_spblas_ddia1ntluf__svout_seq(&n, factors.data(), &n, distances, u.data(), lower, lower + 1);
        zyn_spblas_ddia1ntunf__svout_seq(&n, factors.data(), &n, distances, u.data(), upper, upper + 1, upper + 2);
    }

    // A half wave keeps its shape, and each step divides it by the same number.
    const double fade = std::pow(1 + 4 * r * std::pow(std::sin(pi / double(2 * (n + 1))), 2), -double(steps));
    double error = 0, rest = 0;
    for (int64_t i = 0; i < n; ++i) error = std::fmax(error, std::fabs(u[i] - fade * start[i]));
    std::printf("  after %d steps the middle has cooled from 1 to %.4f\n", int(steps), u[n / 2]);
    expect(error < 1e-12, "a half wave fades as the formula says");

    const double minus = -1;
    zyn_spblas_ddia1ng__f__mvout_par(nullptr, nullptr, &n, &n, &minus, matrix.data(), &n, distances, &count, u.data(),
                                     before.data());
    for (const double x : before) rest = std::fmax(rest, std::fabs(x));
    expect(rest < 1e-12, "the matrix leads one step back");
}
