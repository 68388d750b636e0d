// Numbers that cancel: a sum in double precision and in pairs of doubles.
#include <cstdio>

#include "tour.h"
#include "zyn/xblas.h"

// Multiplies a matrix of one row by a column of ones, which adds up the row, once in each
// precision. Doubles next above 1e16 are 2 apart, so 1e16 + 1 rounds back to 1e16 and the 1 is
// lost; a pair of doubles holds it in its second half.
void extended_precision()
{
    std::puts("Extended precision");
    const double numbers[] = {1e16, 1, -1e16}, ones[] = {1, 1, 1}, one = 1, zero = 0;
    const int64_t rows = 1, columns = 3, step = 1;
    const int32_t plain = ZYN_XBLAS_PLAIN, precisions[] = {ZYN_XBLAS_DOUBLE, ZYN_XBLAS_EXTRA};
    double sums[2];
    for (int i = 0; i < 2; ++i)
        zyn_xblas_blas_dgemv_x(&plain, &rows, &columns, &one, numbers, &rows, ones, &step, &zero, &sums[i], &step,
                               &precisions[i]);
    std::printf("  1e16 + 1 - 1e16 = %g in double, %g in extended precision\n", sums[0], sums[1]);
    expect(sums[0] == 0 && sums[1] == 1, "the second one is right");
}
