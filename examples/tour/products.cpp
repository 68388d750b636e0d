// A product of matrices, and how much of the processor it uses.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <ctime>
#include <limits>
#include <vector>

#include "support/multiply_adds.h"
#include "tour.h"
#include "zyn/blas_multiply.h"

/// Of the processor's time, so that others who use it don't count.
static double best_time(const std::function<void()>& work)
{
    std::clock_t best = std::numeric_limits<std::clock_t>::max();
    for (int i = 0; i < 10; ++i) {
        const std::clock_t start = std::clock();
        work();
        // The shortest of ten runs counts, since disturbances can only lengthen one.
        best = std::min(best, std::clock() - start);
    }
    return static_cast<double>(best);
}

// Runs the chains for about as many operations as the work has and compares the two times. For n =
// 500 these are 2.5e8 operations, at 48,000 a time 5208 repetitions.
double share_of_limit(double operations, const std::function<void()>& work)
{
    const long times = std::lround(operations / bench::multiply_add_chains_operations<double>);
    return 100 * best_time([times] { bench::multiply_add_chains<double>(times); }) / best_time(work);
}

void products()
{
    std::puts("Products of matrices");
    const int64_t n = 500;
    std::vector<double> a(n * n), b(n * n), c(n * n);
    for (int64_t j = 0; j < n; ++j) {
        for (int64_t i = 0; i < n; ++i) a[i + j * n] = i + j;
        b[j + j * n] = 2;  // twice the unit matrix
    }
    const double one = 1, zero = 0;
    // Each of the n^3 element products counts as a multiplication and an addition. The work runs
    // ten times, but with beta zero c doesn't accumulate.
    const double share = share_of_limit(2. * n * n * n, [&] {
        zyn_blas_xdgemm("N", "N", &n, &n, &n, &one, a.data(), &n, b.data(), &n, &zero, c.data(), &n);
    });
    // All values are small whole numbers, exact in doubles, so == will do. The last element is 2 *
    // (499 + 499) = 1996.
    expect(c[1] == 2 && c[n * n - 1] == 4 * (n - 1), "A times twice the unit matrix is 2 A");
    std::printf("     500 x 500 doubles take %.0f %% of the processor's limit for SSE\n", share);
}
