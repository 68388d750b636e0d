// Products of matrices against the multiply-add limit: small, square, odd, thin and transposed ones.
//
//     bench-blas-multiply [KINDS]      KINDS: say "dz" for double and complex double
#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "base/scalar.h"
#include "support/bench.h"
#include "zyn/blas_multiply.h"

struct Product {
    int64_t m, n, k;
    char transa = 'N', transb = 'N';
};

constexpr Product products[] = {
    {4, 4, 4},
    {8, 8, 8},
    {16, 16, 16},
    {32, 32, 32},
    {64, 64, 64},
    {256, 256, 256},
    {1000, 1000, 1000},
    {7, 7, 7},
    {17, 17, 17},
    {65, 65, 65},
    {1007, 1007, 1007},
    {1000, 2, 1000},
    {1000, 8, 1000},
    {8, 1000, 1000},
    {1000, 1000, 8},
    {64, 64, 64, 'T', 'N'},
    {64, 64, 64, 'N', 'T'},
    {1000, 1000, 1000, 'T', 'T'},
    {1000, 2, 1000, 'T', 'N'},
};

template <class T, class Gemm>
void run(const char* name, Gemm gemm, T one)
{
    constexpr int parts = zyn::Parts<T>::count;
    for (const auto& [m, n, k, transa, transb] : products) {
        const int64_t ld = std::max({m, n, k}) + 1;
        const std::vector<T> a(ld * ld, one), b = a;
        std::vector<T> c = a;
        const T beta{};
        const auto what = std::string(name) + " " + transa + transb + " " + std::to_string(m) + " x " +
                          std::to_string(n) + " x " + std::to_string(k);
        bench::compare(what, bench::multiply_adds<zyn::Real<T>>(2.0 * parts * parts * m * n * k), [&] {
            gemm(&transa, &transb, &m, &n, &k, &one, a.data(), &ld, b.data(), &ld, &beta, c.data(), &ld);
        });
    }
}

int main(int argc, char** argv)
{
    const char* kinds = argc > 1 ? argv[1] : "sdcz";
    if (std::strchr(kinds, 's')) run<float>("sgemm", zyn_blas_xsgemm, 1);
    if (std::strchr(kinds, 'd')) run<double>("dgemm", zyn_blas_xdgemm, 1);
    if (std::strchr(kinds, 'c')) run<zyn_c>("cgemm", zyn_blas_xcgemm, {1, 0});
    if (std::strchr(kinds, 'z')) run<zyn_z>("zgemm", zyn_blas_xzgemm, {1, 0});
}
