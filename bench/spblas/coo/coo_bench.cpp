// Sparse products and solves in coordinate storage. The limit of a product is the memory stream over the matrix alone,
// that of a solve the same system in compressed rows.
#include "zyn/spblas_coo.h"

#include <algorithm>
#include <numeric>
#include <random>
#include <vector>

#include "spblas/grid.h"
#include "support/bench.h"
#include "zyn/spblas_csr.h"

using namespace bench;

namespace {

using Entries = Grid<std::int64_t>;

Entries shuffled(const Entries& a)
{
    // One order for all three arrays keeps value, row and column of an entry together. The
    // generator has its default seed, so the order is the same in each run. start is copied
    // unchanged and doesn't describe the new order.
    std::vector<std::size_t> order(a.val.size());
    std::iota(order.begin(), order.end(), 0);
    std::shuffle(order.begin(), order.end(), std::mt19937());
    Entries b = a;
    for (std::size_t e = 0; e < order.size(); ++e) {
        b.val[e] = a.val[order[e]];
        b.rowind[e] = a.rowind[order[e]];
        b.colind[e] = a.colind[order[e]];
    }
    return b;
}

/// Half of the entries, so that rows differ in length.
Entries thinned(const Entries& a)
{
    Entries b = a;
    std::mt19937 random;
    // count serves as the place for the next entry kept and never gets ahead of e.
    b.count = 0;
    for (std::size_t e = 0; e < a.val.size(); ++e) {
        if (random() % 2) continue;
        b.val[b.count] = a.val[e];
        b.rowind[b.count] = a.rowind[e];
        // count moves on only here, after the value and the row have used it.
        b.colind[b.count++] = a.colind[e];
    }
    // Only val is cut, since the limit is taken from its size; the index arrays keep their old
    // tails beyond count.
    b.val.resize(b.count);
    return b;
}

template <class Int, class Kernel>
void product(const char* name, const Grid<Int>& a, Kernel kernel)
{
    std::vector<double> x(a.m, 1), y(a.m);
    const Int first = 1;
    const double alpha = 1;
    // An entry takes 24 bytes, or 16 with 32-bit integers.
    bench::compare(name, bench::stream({.bytes = a.val.size() * (sizeof(double) + 2.0 * sizeof(Int))}), [&] {
        kernel(&first, &a.count, &a.m, &a.m, &alpha, a.val.data(), a.rowind.data(), a.colind.data(), &a.count, x.data(),
               y.data());
    });
}

/// b has the entries of a in any order.
template <class Kernel, class Rows>
void solve(const char* name, const Entries& a, const Entries& b, Kernel kernel, Rows compressed)
{
    // Both solve in place, each in a vector of its own, so neither changes what the other works
    // on.
    std::vector<double> y(a.m, 1), z = y;
    const auto rows = [&] {
        compressed(&a.m, nullptr, a.val.data(), a.colind.data(), a.start.data(), a.start.data() + 1, z.data());
    };
    // The limit solves with a in row order even when b is shuffled, so the cost of the disorder
    // shows.
    bench::compare(name, bench::time_of(rows), [&] {
        kernel(&b.m, nullptr, nullptr, b.val.data(), b.rowind.data(), b.colind.data(), &b.count, nullptr, y.data());
    });
}

template <class Kernel>
void columns(const char* name, const Entries& a, std::int64_t base, Kernel kernel)
{
    // Matrices counted from 1 come with vectors stored by columns, ld = 10000 for side 100, those
    // counted from 0 with vectors stored by rows, ld = 32.
    const std::int64_t first = 1, n = 32, ld = base ? a.m : n;
    std::vector<double> b(a.m * n, 1), c(a.m * n);
    const double alpha = 1;
    bench::compare(name, bench::multiply_adds<double>(2.0 * a.val.size() * n), [&] {
        kernel(&first, &n, &a.m, nullptr, &alpha, a.val.data(), a.rowind.data(), a.colind.data(), &a.count, b.data(),
               &ld, c.data(), &ld);
    });
}

}  // namespace

int main()
{
    // A side of 1000 gives a million rows, one of 100 gives 10000.
    const Entries large(1000, 1, all), small(100, 1, all), large_lower(1000, 1, lower), large_upper(1000, 1, upper),
        small_lower(100, 1, lower);
    product("dcoo1ng mv, 1 million rows", large, zyn_spblas_dcoo1ng__f__mvout_par);
    product("the same, 32-bit integers", Grid<std::int32_t>(1000, 1, all), zyn_spblas_lp64_dcoo1ng__f__mvout_par);
    product("the same, uneven rows", thinned(large), zyn_spblas_dcoo1ng__f__mvout_par);
    product("dcoo1ng mv, 10,000 rows", small, zyn_spblas_dcoo1ng__f__mvout_par);
    product("the same, shuffled", shuffled(small), zyn_spblas_dcoo1ng__f__mvout_par);
    product("dcoo1nsln mv, 1 million rows", large_lower, zyn_spblas_dcoo1nslnf__mvout_par);
    const auto solve_lower = [](const char* name, const Entries& a, const Entries& b) {
        solve(name, a, b, zyn_spblas_dcoo1ntlnf__svout_seq, zyn_spblas_dcsr1ntlnf__svout_seq);
    };
    solve_lower("dcoo1ntln sv, 1 million rows", large_lower, large_lower);
    solve("dcoo1ntun sv, 1 million rows", large_upper, large_upper, zyn_spblas_dcoo1ntunf__svout_seq,
          zyn_spblas_dcsr1ntunf__svout_seq);
    solve_lower("dcoo1ntln sv, 10,000 rows", small_lower, small_lower);
    solve_lower("the same, shuffled", small_lower, shuffled(small_lower));
    columns("dcoo0ng mm, 32 columns", Entries(100, 0, all), 0, zyn_spblas_dcoo0ng__c__mmout_par);
    columns("dcoo1ng mm, 32 columns", small, 1, zyn_spblas_dcoo1ng__f__mmout_par);
}
