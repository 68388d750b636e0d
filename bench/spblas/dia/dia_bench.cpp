// Sparse products and solves in diagonal storage. The limit of a product is the memory stream over the matrix alone,
// that of a solve the chain in which each row waits for the last. Where a matrix meets many columns, it is the
// arithmetic.
#include "zyn/spblas_dia.h"

#include <vector>

#include "spblas/chain.h"
#include "support/bench.h"

namespace {

using Int = std::int64_t;

/// Difference schemes on a grid: these diagonals and the main one, or only one triangle of them.
struct Matrix {
    Int m, diagonals;
    std::vector<Int> distances;
    std::vector<double> val;

    Matrix(Int m, std::vector<Int> distances)
        : m(m), diagonals(distances.size()), distances(distances), val(m * diagonals, -1)
    {
        for (Int d = 0; d < diagonals; ++d)
            if (distances[d] == 0) std::fill_n(val.begin() + d * m, m, 16);
    }
    double bytes() const { return val.size() * sizeof(double); }
};

template <class Kernel>
void product(const char* name, const Matrix& a, Kernel kernel)
{
    std::vector<double> x(a.m, 1), y(a.m);
    const double alpha = 1;
    bench::compare(name, bench::stream({.bytes = a.bytes()}), [&] {
        kernel(nullptr, nullptr, &a.m, &a.m, &alpha, a.val.data(), &a.m, a.distances.data(), &a.diagonals, x.data(),
               y.data());
    });
}

/// `diagonals` counts those that act: of a symmetric matrix the stored ones and their mirror images.
template <class Kernel>
void columns(const char* name, const Matrix& a, Int diagonals, Kernel kernel)
{
    const Int first = 1, n = 32;
    std::vector<double> b(a.m * n, 1), c(a.m * n);
    const double alpha = 1;
    bench::compare(name, bench::multiply_adds<double>(2.0 * a.m * diagonals * n), [&] {
        kernel(&first, &n, &a.m, &a.m, &alpha, a.val.data(), &a.m, a.distances.data(), &a.diagonals, b.data(), &a.m,
               nullptr, c.data(), &a.m);
    });
}

/// The solves take different numbers of arguments: `places` is what the finder says of the diagonals.
template <class Kernel, class... Places>
void solve(const char* name, const Matrix& a, Kernel kernel, Places... places)
{
    std::vector<double> y(a.m, 1);
    bench::compare(name, bench::chain(a.m),
                   [&] { kernel(&a.m, a.val.data(), &a.m, a.distances.data(), y.data(), &places...); });
}

std::vector<Int> cube(Int side)
{
    std::vector<Int> distances;
    for (const Int plane : {-side * side, Int(0), side * side})
        for (const Int row : {-side, Int(0), side})
            for (const Int column : {-1, 0, 1}) distances.push_back(plane + row + column);
    return distances;
}

}  // namespace

int main()
{
    const Matrix five(1000000, {-1000, -1, 0, 1, 1000}), many(1000000, cube(100)), half(1000000, {-1000, -1, 0});
    const Matrix upper(1000000, {0, 1, 1000}), small(10000, {-100, -1, 0, 1, 100}), small_half(10000, {-100, -1, 0});
    product("ddia1ng mv, 5 diagonals of 1 million rows", five, zyn_spblas_ddia1ng__f__mvout_par);
    product("ddia1ng mv, 27 diagonals of 1 million rows", many, zyn_spblas_ddia1ng__f__mvout_par);
    product("ddia1ng mv, 5 diagonals of 10,000 rows", small, zyn_spblas_ddia1ng__f__mvout_par);
    product("ddia1nsln mv, 3 diagonals of 1 million rows", half, zyn_spblas_ddia1nslnf__mvout_par);
    product("ddia1nsun mv, 3 diagonals of 1 million rows", upper, zyn_spblas_ddia1nsunf__mvout_par);
    columns("ddia1ng mm, 5 diagonals, 32 columns", small, 5, zyn_spblas_ddia1ng__f__mmout_par);
    columns("ddia1nsln mm, 3 diagonals, 32 columns", small_half, 5, zyn_spblas_ddia1nslnf__mmout_par);

    const Int one = 1, two = 2, three = 3;
    solve("ddia1ntln sv, 3 diagonals of 1 million rows", half, zyn_spblas_ddia1ntlnf__svout_seq, one, two, one, three);
    solve("ddia1ntun sv, 3 diagonals of 1 million rows", upper, zyn_spblas_ddia1ntunf__svout_seq, two, three, one);
    solve("ddia1ntln sv, 3 diagonals of 10,000 rows", small_half, zyn_spblas_ddia1ntlnf__svout_seq, one, two, one,
          three);
    solve("ddia1ttln sv, 3 diagonals of 10,000 rows", small_half, zyn_spblas_ddia1ttlnf__svout_seq, one, two, one,
          three);
    std::vector<double> y(small_half.m * 32, 1);
    const Int last = 32;
    bench::compare("ddia1ntln sm, 3 diagonals, 32 columns", bench::multiply_adds<double>(2.0 * y.size() * 3), [&] {
        zyn_spblas_ddia1ntlnf__smout_par(&one, &last, &small_half.m, small_half.val.data(), &small_half.m,
                                         small_half.distances.data(), nullptr, y.data(), &small_half.m, &one, &two,
                                         nullptr, &three);
    });
}
