// Sparse products and solves in compressed-row storage. The limit is the memory stream over the matrix alone; what lies
// in x and y comes on top. Solves that divide take no less than the chain in which each row waits for the last.
#include "zyn/spblas_csr.h"

#include <vector>

#include "spblas/chain.h"
#include "spblas/grid.h"
#include "support/bench.h"

using namespace bench;

namespace {

template <class Int, class Kernel>
void product(const char* name, Int side, Stored stored, Kernel kernel)
{
    const Grid<Int> a(side, 1, stored);
    std::vector<double> x(a.m, 1), y(a.m);
    const Int first = 1;
    const double alpha = 1;
    // An entry takes 16 bytes, or 12 with 32-bit integers. Adding 0.0 makes the number a double,
    // as braces don't allow an integer to be narrowed to one.
    bench::compare(name, bench::stream({.bytes = a.val.size() * (sizeof(double) + sizeof(Int) + 0.0)}), [&] {
        kernel(&first, &a.m, &a.m, &alpha, a.val.data(), a.colind.data(), a.start.data(), a.start.data() + 1, x.data(),
               y.data());
    });
}

template <class Int, class Kernel>
void solve(const char* name, Int side, Stored stored, bool divides, Kernel kernel)
{
    const Grid<Int> a(side, 1, stored);
    std::vector<double> y(a.m, 1);
    const Limit stream = bench::stream({.bytes = a.val.size() * (sizeof(double) + sizeof(Int) + 0.0)});
    // Where rows divide by the diagonal, the chain of a.m dependent quotients may take longer than
    // reading the matrix, and the slower of the two is the limit.
    bench::compare(name, divides ? slower_of(stream, chain(a.m)) : stream, [&] {
        // y is solved in place and not reset, so a run starts from the last result.
        kernel(&a.m, nullptr, a.val.data(), a.colind.data(), a.start.data(), a.start.data() + 1, y.data());
    });
}

/// Symmetric matrices act with all entries, whatever is stored.
template <class Int, class Kernel>
void columns(const char* name, Int side, Int base, Stored stored, Stored acting, Kernel kernel)
{
    const Grid<Int> a(side, base, stored);
    // A second matrix is built only to count entries: with one triangle stored, an entry off the
    // diagonal acts twice if the matrix is symmetric.
    const double entries = Grid<Int>(side, base, acting).val.size();
    const Int first = 1, n = 32, ld = base ? a.m : n;
    std::vector<double> b(a.m * n, 1), c(a.m * n);
    const double alpha = 1;
    // A product and a sum for each acting entry and column.
    bench::compare(name, bench::multiply_adds<double>(2 * entries * n), [&] {
        kernel(&first, &n, &a.m, nullptr, &alpha, a.val.data(), a.colind.data(), a.start.data(), a.start.data() + 1,
               b.data(), &ld, c.data(), &ld);
    });
}

}  // namespace

int main()
{
    const std::int64_t large = 1000, small = 100, c = 0, f = 1;
    product("dcsr1ng mv, 1 million rows", large, all, zyn_spblas_dcsr1ng__f__mvout_par);
    // The literal 1000 is an int, from which Int is deduced as 32 bits wide, to match the kernel;
    // large would give 64 bits.
    product("the same, 32-bit integers", 1000, all, zyn_spblas_lp64_dcsr1ng__f__mvout_par);
    product("dcsr1ng mv, 10,000 rows", small, all, zyn_spblas_dcsr1ng__f__mvout_par);
    product("dcsr1nsln mv, 1 million rows", large, lower, zyn_spblas_dcsr1nslnf__mvout_par);
    product("dcsr1nsun mv, 1 million rows", large, upper, zyn_spblas_dcsr1nsunf__mvout_par);
    product("dcsr1ntln mv, 1 million rows", large, lower, zyn_spblas_dcsr1ntlnf__mvout_par);
    // This kernel takes the diagonal as 1 and so doesn't divide; reading the matrix is its only
    // limit.
    solve("dcsr1ntlu sv, 1 million rows", large, lower, false, zyn_spblas_dcsr1ntluf__svout_seq);
    solve("dcsr1ntun sv, 1 million rows", large, upper, true, zyn_spblas_dcsr1ntunf__svout_seq);
    solve("dcsr1ttln sv, 1 million rows", large, lower, true, zyn_spblas_dcsr1ttlnf__svout_seq);
    columns("dcsr0ng mm, 32 columns", small, c, all, all, zyn_spblas_dcsr0ng__c__mmout_par);
    columns("dcsr1ng mm, 32 columns", small, f, all, all, zyn_spblas_dcsr1ng__f__mmout_par);
    columns("dcsr0tg mm, 32 columns", small, c, all, all, zyn_spblas_dcsr0tg__c__mmout_par);
    // Here a triangle is stored but the whole matrix acts, so the limit counts about twice the
    // stored entries; the triangular product at the end counts only those stored.
    columns("dcsr0nsln mm, 32 columns", small, c, lower, all, zyn_spblas_dcsr0nslnc__mmout_par);
    columns("dcsr1nsln mm, 32 columns", small, f, lower, all, zyn_spblas_dcsr1nslnf__mmout_par);
    columns("dcsr0ntln mm, 32 columns", small, c, lower, lower, zyn_spblas_dcsr0ntlnc__mmout_par);
}
