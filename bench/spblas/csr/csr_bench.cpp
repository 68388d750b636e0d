// Sparse products and solves in compressed-row storage. The limit is the memory stream over the matrix alone; what lies
// in x and y comes on top.
#include "zyn/spblas_csr.h"

#include <cstdlib>
#include <vector>

#include "support/bench.h"

namespace {

enum Stored { all, lower, upper };

/// A difference scheme on a square grid, ten entries a row: the neighbours in a row and in the rows above and below.
/// Or one of its triangles, with the diagonal.
template <class Int>
struct Matrix {
    std::vector<double> val;
    std::vector<Int> indx, start;
    Int m;

    Matrix(Int side, Int base, Stored stored) : start(1, base), m(side * side)
    {
        const std::int64_t offsets[] = {-side - 1, -side, -side + 1, -2, -1, 0, 1, side - 1, side, side + 1};
        for (std::int64_t i = 0; i < m; ++i) {
            for (const auto offset : offsets)
                if (i + offset >= 0 && i + offset < m && (stored != lower || offset <= 0) &&
                    (stored != upper || offset >= 0)) {
                    indx.push_back(static_cast<Int>(i + offset + base));
                    val.push_back(offset == 0 ? 16 : -1);
                }
            start.push_back(static_cast<Int>(val.size() + base));
        }
    }
    double bytes() const { return val.size() * (sizeof(double) + sizeof(Int)); }
};

template <class Int, class Kernel>
void product(const char* name, Int side, Stored stored, Kernel kernel)
{
    const Matrix<Int> a(side, 1, stored);
    std::vector<double> x(a.m, 1), y(a.m);
    const Int first = 1;
    const double alpha = 1;
    bench::compare(name, bench::stream({.bytes = a.bytes()}), [&] {
        kernel(&first, &a.m, &a.m, &alpha, a.val.data(), a.indx.data(), a.start.data(), a.start.data() + 1, x.data(),
               y.data());
    });
}

template <class Int, class Kernel>
void solve(const char* name, Int side, Stored stored, Kernel kernel)
{
    const Matrix<Int> a(side, 1, stored);
    std::vector<double> y(a.m, 1);
    bench::compare(name, bench::stream({.bytes = a.bytes()}), [&] {
        kernel(&a.m, nullptr, a.val.data(), a.indx.data(), a.start.data(), a.start.data() + 1, y.data());
    });
}

template <class Int, class Kernel>
void columns(const char* name, Int side, Int base, Stored stored, Kernel kernel)
{
    const Matrix<Int> a(side, base, stored);
    const Int first = 1, n = 32, ld = base ? a.m : n;
    std::vector<double> b(a.m * n, 1), c(a.m * n);
    const double alpha = 1;
    bench::compare(name, bench::multiply_adds<double>(2.0 * a.val.size() * n), [&] {
        kernel(&first, &n, &a.m, nullptr, &alpha, a.val.data(), a.indx.data(), a.start.data(), a.start.data() + 1,
               b.data(), &ld, c.data(), &ld);
    });
}

}  // namespace

int main()
{
    const std::int64_t large = 1000, small = 100, c = 0, f = 1;
    product("dcsr1ng mv, 1 million rows", large, all, zyn_spblas_dcsr1ng__f__mvout_par);
    product("the same, 32-bit integers", 1000, all, zyn_spblas_lp64_dcsr1ng__f__mvout_par);
    product("dcsr1ng mv, 10,000 rows", small, all, zyn_spblas_dcsr1ng__f__mvout_par);
    product("dcsr1nsln mv, 1 million rows", large, lower, zyn_spblas_dcsr1nslnf__mvout_par);
    product("dcsr1nsun mv, 1 million rows", large, upper, zyn_spblas_dcsr1nsunf__mvout_par);
    product("dcsr1ntln mv, 1 million rows", large, lower, zyn_spblas_dcsr1ntlnf__mvout_par);
    solve("dcsr1ntlu sv, 1 million rows", large, lower, zyn_spblas_dcsr1ntluf__svout_seq);
    solve("dcsr1ntun sv, 1 million rows", large, upper, zyn_spblas_dcsr1ntunf__svout_seq);
    solve("dcsr1ttln sv, 1 million rows", large, lower, zyn_spblas_dcsr1ttlnf__svout_seq);
    columns("dcsr0ng mm, 32 columns", small, c, all, zyn_spblas_dcsr0ng__c__mmout_par);
    columns("dcsr1ng mm, 32 columns", small, f, all, zyn_spblas_dcsr1ng__f__mmout_par);
    columns("dcsr0tg mm, 32 columns", small, c, all, zyn_spblas_dcsr0tg__c__mmout_par);
    columns("dcsr0nsln mm, 32 columns", small, c, lower, zyn_spblas_dcsr0nslnc__mmout_par);
    columns("dcsr1nsln mm, 32 columns", small, f, lower, zyn_spblas_dcsr1nslnf__mmout_par);
    columns("dcsr0ntln mm, 32 columns", small, c, lower, zyn_spblas_dcsr0ntlnc__mmout_par);
}
