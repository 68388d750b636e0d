// Products in extended precision against the same product in double precision.
#include "zyn/xblas.h"

#include <vector>

#include "support/bench.h"
#include "zyn/blas_level2.h"

// Measures matrix-vector products from the extended precision interface, with another routine's
// time as the limit instead of the machine's. First dgemv in double and in pairs is set against
// xdgemv, then the symmetric and the banded product in pairs against dgemv in pairs. A printed 100
// % thus means as fast as the routine named in brackets.
int main()
{
    const int64_t n = 200, one = 1;
    const double alpha = 1.5, beta = 0.5;
    const std::vector<double> a(n * n, 1. / 3), x(n, 1. / 7);
    // The calls add to y again and again, but beta = 0.5 keeps it bounded: each adds 1.5 * 200 /
    // 21, about 14.3, so the elements approach 28.6.
    std::vector<double> y(n);
    for (const char* letter : {"N", "T"}) {
        // Made anew for each letter, so that a transposed product is measured against a transposed
        // one.
        const bench::Limit plain = bench::time_of(
            [&] { zyn_blas_xdgemv(letter, &n, &n, &alpha, a.data(), &n, x.data(), &one, &beta, y.data(), &one); });
        const int32_t trans = *letter == 'N' ? ZYN_XBLAS_PLAIN : ZYN_XBLAS_TRANSPOSED;
        for (const int32_t prec : {ZYN_XBLAS_DOUBLE, ZYN_XBLAS_EXTRA}) {
            const std::string name = std::string(letter) + (prec == ZYN_XBLAS_EXTRA ? ", pairs" : ", double");
            bench::compare("dgemv " + name + ", 200 (xdgemv)", plain, [&] {
                zyn_xblas_blas_dgemv_x(&trans, &n, &n, &alpha, a.data(), &n, x.data(), &one, &beta, y.data(), &one,
                                       &prec);
            });
        }
    }
    const bench::Limit general = bench::time_of([&] {
        const int32_t trans = ZYN_XBLAS_PLAIN, prec = ZYN_XBLAS_EXTRA;
        zyn_xblas_blas_dgemv_x(&trans, &n, &n, &alpha, a.data(), &n, x.data(), &one, &beta, y.data(), &one, &prec);
    });
    const int32_t upper = ZYN_XBLAS_UPPER, extra = ZYN_XBLAS_EXTRA;
    bench::compare("dsymv, pairs, 200 (dgemv, pairs)", general, [&] {
        zyn_xblas_blas_dsymv_x(&upper, &n, &alpha, a.data(), &n, x.data(), &one, &beta, y.data(), &one, &extra);
    });
    // The band has 19 + 20 + 1 = 40 diagonals, and 40 * 1000 elements are as many as the 200 * 200
    // of a. So a serves as band storage too, and the time of the general product remains a fair
    // measure.
    const int64_t rows = 1000, below = 19, above = 20, diagonals = 40;
    const std::vector<double> long_x(rows, 1. / 7);
    std::vector<double> long_y(rows);
    bench::compare("dgbmv, pairs, 40 diagonals of 1000 (dgemv, pairs)", general, [&] {
        const int32_t trans = ZYN_XBLAS_PLAIN;
        zyn_xblas_blas_dgbmv_x(&trans, &rows, &rows, &below, &above, &alpha, a.data(), &diagonals, long_x.data(), &one,
                               &beta, long_y.data(), &one, &extra);
    });
}
