// Copies and transpositions against a plain copy of as much memory. With 2048 all rows lie alike in the caches.
#include <vector>

#include "support/bench.h"
#include "zyn/trans.h"

// Prints for each copy, sum and transposition of an n by n matrix what share it reaches of a
// stream that reads one array and writes another. Each stream gets the bytes that the matrix
// takes: 8 an element for doubles, 4 for floats, 16 for complex numbers. The cases in place come
// last and work on a and x over and over. Their factor is 1, so the values stay as they are
// however often a slice repeats them.
int main()
{
    using bench::Traffic;
    // A row of 2048 doubles takes 16384 bytes, a multiple of 4096, so the elements of a column
    // agree in their low address bits and compete for the same few cache sets.
    for (const int64_t n : {200, 2000, 2048}) {
        const std::string size = ", " + std::to_string(n);
        std::vector<double> a(n * n, 1.5), b(n * n);
        std::vector<float> u(n * n, 1.5), v(n * n);
        std::vector<zyn_z> x(n * n, {1, 2}), y(n * n);
        const auto copies = [&](double bytes) {
            return bench::stream({.inputs = 1, .bytes = bytes, .kind = Traffic::copies});
        };
        const double count = 1.0 * n * n;
        bench::compare("domatcopy N" + size, copies(8 * count),
                       [&] { zyn_trans_zyn_domatcopy('R', 'N', n, n, 2, a.data(), n, b.data(), n); });
        bench::compare("domatcopy T" + size, copies(8 * count),
                       [&] { zyn_trans_zyn_domatcopy('R', 'T', n, n, 2, a.data(), n, b.data(), n); });
        bench::compare("somatcopy T" + size, copies(4 * count),
                       [&] { zyn_trans_zyn_somatcopy('R', 'T', n, n, 2, u.data(), n, v.data(), n); });
        bench::compare("zomatcopy C" + size, copies(16 * count), [&] {
            zyn_trans_zyn_zomatcopy('R', 'C', n, n, {0, 1}, x.data(), n, y.data(), n);
        });
        // Both operands are a, read once by rows and once by columns, so a stream with a single
        // input is the measure here too.
        bench::compare("domatadd N, T" + size, copies(8 * count), [&] {
            zyn_trans_zyn_domatadd('R', 'N', 'T', n, n, 2, a.data(), n, 3, a.data(), n, b.data(), n);
        });
        bench::compare("dimatcopy T, square" + size, copies(8 * count),
                       [&] { zyn_trans_zyn_dimatcopy('R', 'T', n, n, 1, a.data(), n, n); });
        bench::compare("zimatcopy T, square" + size, copies(16 * count), [&] {
            zyn_trans_zyn_zimatcopy('R', 'T', n, n, {1, 0}, x.data(), n, n);
        });
        // n / 2 rows of n elements turn into n rows of n / 2, hence the new row distance and half
        // the bytes.
        bench::compare("dimatcopy T, half as many rows" + size, copies(4 * count),
                       [&] { zyn_trans_zyn_dimatcopy('R', 'T', n / 2, n, 1, a.data(), n, n / 2); });
        bench::compare("dimatcopy T, one row less" + size, copies(8 * count),
                       [&] { zyn_trans_zyn_dimatcopy('R', 'T', n - 1, n, 1, a.data(), n, n - 1); });
        // With n = 200, 191 rows of 197 elements, 200 apart, become 197 rows of 191, 195 apart.
        // Both layouts fit into the n * n elements of a.
        bench::compare("dimatcopy T, gaps between the rows" + size, copies(8 * count),
                       [&] { zyn_trans_zyn_dimatcopy('R', 'T', n - 9, n - 3, 1, a.data(), n, n - 5); });
    }
}
