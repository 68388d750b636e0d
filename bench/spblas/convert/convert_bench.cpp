// Conversions of a sparse matrix. Their limit is a copy of as many bytes as they read and write.
#include "zyn/spblas_convert.h"

#include <random>

#include "support/bench.h"

int main()
{
    using Int = std::int64_t;
    constexpr Int m = 100000, length = 10, entries = m * length;
    std::mt19937 random(1);
    std::vector<double> a(entries, 1), to(entries);
    std::vector<Int> ja, ia = {0}, index(entries), index2(entries), starts(m + 1);
    for (Int i = 0; i < m; ++i) {
        // Entry k takes its column from its own tenth of the matrix, 30000 to 39999 for k = 3, so
        // the columns of a row are distinct and sorted.
        for (Int k = 0; k < length; ++k) ja.push_back(k * (m / length) + random() % (m / length));
        ia.push_back(static_cast<Int>(ja.size()));
    }
    Int info, nnz;
    const Int job[] = {0, 0, 0, 2, entries, 3};
    // Value and index of an entry take 16 bytes, a row start 8: 16.8 MB each way.
    const double bytes = 16.0 * entries + 8.0 * m;
    bench::compare("dcsrcsc, 100000 rows of 10", bench::stream({.bytes = bytes, .kind = bench::Traffic::copies}), [&] {
        zyn_spblas_zyn_dcsrcsc(job, &m, a.data(), ja.data(), ia.data(), to.data(), index.data(), starts.data());
    });
    // An entry has 16 bytes to read and 24 to write, as its row index is added; half of these 40
    // are the 20 here.
    bench::compare("dcsrcoo, the same matrix", bench::stream({.bytes = 20.0 * entries, .kind = bench::Traffic::copies}),
                   [&] {
                       zyn_spblas_zyn_dcsrcoo(job, &m, a.data(), ja.data(), ia.data(), &nnz, to.data(), index.data(),
                                              index2.data(), &info);
                   });
    constexpr Int n = 1000;
    for (const int share : {10, 100}) {
        std::vector<double> dense(n * n);
        // About 100000 or 10000 elements become 1, well within the room of to and index. The limit
        // is the same for both, since all elements must be read.
        for (double& x : dense) x = random() % share == 0;
        const std::string name = "ddnscsr, 1000 x 1000, one in " + std::to_string(share) + " not 0";
        bench::compare(name, bench::stream({.bytes = 8.0 * n * n, .kind = bench::Traffic::copies}), [&] {
            zyn_spblas_zyn_ddnscsr(job, &n, &n, dense.data(), &n, to.data(), index.data(), starts.data(), &info);
        });
    }
}
