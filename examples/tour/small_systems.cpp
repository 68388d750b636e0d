// A tridiagonal system, as every spline and every heat equation in one dimension has one, and a small factorization.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "tour.h"
#include "zyn/lapack.h"

void small_systems()
{
    std::puts("Tridiagonal systems and small matrices");
    // 4 on the diagonal and 1 beside it: an x of ones gives 6, and 5 at both ends.
    const int64_t n = 100000, one = 1;
    std::vector<double> below(n, 1), diagonal(n, 4), above(n, 1), x(n, 6);
    x.front() = x.back() = 5;
    int64_t info;
    zyn_lapack_ps_ddtsvb(&n, &one, below.data(), diagonal.data(), above.data(), x.data(), &n, &info);
    double error = 0;
    for (const double xi : x) error = std::max(error, std::abs(xi - 1));
    expect(info == 0 && error < 1e-15 * 4, "100,000 equations with three unknowns each");

    // The lower triangle of L L^T; what lies above it is not read.
    const int64_t three = 3;
    double a[] = {4, 2, 6, NAN, 10, 9, NAN, NAN, 26};
    int64_t failed = 0;
    zyn_lapack_ps_dpotrf_l_small("L", &three, a, &three, &failed);
    expect(failed == 0 && a[0] == 2 && a[1] == 1 && a[2] == 3 && a[4] == 3 && a[5] == 2 && a[8] == std::sqrt(13),
           "a positive definite matrix is the square of a triangle");
}
