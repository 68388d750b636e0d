// A triangular system with many right-hand sides: the heart of every factorization of a matrix.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "tour.h"
#include "zyn/blas_level3.h"

void triangular_solve()
{
    std::puts("Triangular solve");
    // A has n on the diagonal and ones below it. What lies above is not read.
    const int64_t n = 500;
    std::vector<double> a(n * n, NAN), b(n * n);
    for (int64_t j = 0; j < n; ++j) {
        std::fill(&a[j * (n + 1)], &a[j * n] + n, 1);
        a[j * (n + 1)] = n;
    }
    // For X full of ones, row i of A X is n + i.
    const auto solve = [&] {
        for (int64_t i = 0; i < n * n; ++i) b[i] = n + i % n;
        const double alpha = 1;
        zyn_blas_xdtrsm("Left", "Lower", "No transpose", "Non-unit", &n, &n, &alpha, a.data(), &n, b.data(), &n);
    };
    const double share = share_of_limit(1. * n * n * n, solve);
    double error = 0;
    for (double x : b) error = std::max(error, std::abs(x - 1));
    expect(error < 1e-13, "A X = B gives back an X of ones");
    std::printf("     500 right-hand sides of 500 doubles take %.0f %% of the processor's limit for SSE\n", share);
}
