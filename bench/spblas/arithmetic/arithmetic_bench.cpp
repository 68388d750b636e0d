// A product of two sparse matrices. Its limit is the time in which the products alone could be added up, each in its
// own place of a dense row.
#include "zyn/spblas_arithmetic.h"

#include <random>

#include "support/bench.h"

namespace {

using Int = std::int64_t;

struct Matrix {
    Int n;
    std::vector<double> values;
    std::vector<Int> columns, starts = {1};

    /// Rows of equal length whose columns lie up to `reach` around the diagonal.
    Matrix(Int n, Int length, Int reach) : n(n), values(n * length, 0.5)
    {
        std::mt19937 random(1);
        for (Int i = 0; i < n; ++i) {
            for (Int k = 0; k < length; ++k) columns.push_back((i + n + Int(random() % (2 * reach)) - reach) % n + 1);
            starts.push_back(static_cast<Int>(columns.size()) + 1);
        }
    }
};

void multiply(const char* name, const Matrix& a)
{
    const Int first = 1, n = a.n, zero = 0;
    Int info, nzmax = 0;
    for (const Int k : a.columns) nzmax += a.starts[k] - a.starts[k - 1];
    std::vector<double> c(nzmax), row(n);
    std::vector<Int> jc(nzmax), ic(n + 1);
    const auto add_up = [&] {
        for (Int i = 0; i < n; ++i)
            for (Int s = a.starts[i]; s < a.starts[i + 1]; ++s) {
                const Int k = a.columns[s - 1];
                for (Int t = a.starts[k - 1]; t < a.starts[k]; ++t)
                    row[a.columns[t - 1] - 1] += a.values[s - 1] * a.values[t - 1];
            }
    };
    bench::compare(name, bench::time_of(add_up), [&] {
        zyn_spblas_dmcsr_notr(&first, &n, &n, &n, &zero, a.values.data(), a.columns.data(), a.starts.data(),
                              a.values.data(), a.columns.data(), a.starts.data(), c.data(), jc.data(), ic.data(),
                              &nzmax, &info);
    });
}

}  // namespace

int main()
{
    multiply("dmcsr_notr, 2000 rows of 8, near the diagonal", {2000, 8, 50});
    multiply("dmcsr_notr, 20000 rows of 8, near the diagonal", {20000, 8, 50});
    multiply("dmcsr_notr, 20000 rows of 8, anywhere", {20000, 8, 10000});
    multiply("dmcsr_notr, 2000 rows of 60, anywhere", {2000, 60, 1000});
}
