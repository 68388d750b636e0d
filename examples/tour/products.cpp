// A product of matrices, and how much of the processor it uses.
#include <algorithm>
#include <chrono>
#include <cstdio>
#include <vector>

#include "tour.h"
#include "zyn/blas_multiply.h"

static double best_seconds(const std::function<void()>& work)
{
    double best = 1;
    for (int i = 0; i < 20; ++i) {
        const auto start = std::chrono::steady_clock::now();
        work();
        best = std::min(best, std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count());
    }
    return best;
}

double share_of_limit(double multiply_adds, const std::function<void()>& work)
{
    // Chains of multiplications and of additions, two doubles at a time, that don't wait for one another.
    typedef double Pair __attribute__((vector_size(16)));
    constexpr int steps = 100000, chains = 6;
    const double limit = best_seconds([] {
        Pair one = {1, 1}, sum[chains] = {}, product[chains] = {};
        asm volatile("" : "+x"(one));
        for (int i = 0; i < steps; ++i)
#pragma GCC unroll 6
            for (int c = 0; c < chains; ++c) {
                sum[c] += one;
                product[c] *= one;
                asm volatile("" : "+x"(sum[c]), "+x"(product[c]));
            }
    });
    return 100 * multiply_adds / (2 * steps * chains) * limit / best_seconds(work);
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
    const double share = share_of_limit(1. * n * n * n, [&] {
        zyn_blas_xdgemm("N", "N", &n, &n, &n, &one, a.data(), &n, b.data(), &n, &zero, c.data(), &n);
    });
    expect(c[1] == 2 && c[n * n - 1] == 4 * (n - 1), "A times twice the unit matrix is 2 A");
    std::printf("     500 x 500 doubles take %.0f %% of the processor's limit for SSE\n", share);
}
