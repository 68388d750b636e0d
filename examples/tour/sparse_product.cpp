// Walks on a ring: a sparse matrix tells the ways of one step, its square those of two.
#include <cstdio>
#include <string>
#include <vector>

#include "tour.h"
#include "zyn/spblas.h"

void sparse_product()
{
    std::puts("A sparse matrix times a sparse matrix");
    // From each of 12 places a step leads to the next one or to the one 4 places on.
    const int64_t n = 12;
    std::vector<double> ways;
    std::vector<int64_t> places, begin = {1};
    for (int64_t i = 0; i < n; ++i) {
        for (const int64_t step : {1, 4}) {
            places.push_back((i + step) % n + 1);
            ways.push_back(1);
        }
        begin.push_back(begin.back() + 2);
    }

    // One call counts the entries of each row, the next one fills them in.
    const int64_t first = 1, count = 1, fill = 2;
    int64_t info;
    std::vector<int64_t> begin2(n + 1, 1);
    zyn_spblas_dmcsr_notr(&first, &n, &n, &n, &count, nullptr, places.data(), begin.data(), nullptr, places.data(),
                          begin.data(), nullptr, nullptr, begin2.data(), nullptr, &info);
    for (int64_t i = 0; i < n; ++i) begin2[i + 1] += begin2[i];
    std::vector<double> ways2(begin2[n] - 1);
    std::vector<int64_t> places2(ways2.size());
    zyn_spblas_dmcsr_notr(&first, &n, &n, &n, &fill, ways.data(), places.data(), begin.data(), ways.data(),
                          places.data(), begin.data(), ways2.data(), places2.data(), begin2.data(), nullptr, &info);

    bool right = ways2.size() == 3 * n;
    for (int64_t i = 0; i < n; ++i) {
        std::string row(n, '.');
        for (int64_t p = begin2[i] - 1; p < begin2[i + 1] - 1; ++p) {
            row[places2[p] - 1] = static_cast<char>('0' + int(ways2[p]));
            const int64_t steps = (places2[p] - 1 - i + n) % n;
            right = right && ways2[p] == (steps == 5 ? 2 : 1) && (steps == 2 || steps == 5 || steps == 8);
        }
        std::printf("  %s\n", row.c_str());
    }
    expect(right, "two steps lead 2, 5 or 8 places on, and two ways lead 5 places on");
}
