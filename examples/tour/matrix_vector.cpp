// A matrix and a vector: a product, and the way back.
#include <cstdio>

#include "tour.h"
#include "zyn/blas_level2.h"

void matrix_vector()
{
    std::puts("Matrices and vectors");
    // Column after column; of the triangle nothing but its upper half is read.
    const double a[] = {2, 0, 0, 1, 4, 0, 3, 5, 8};
    const int64_t n = 3, step = 1;
    double x[] = {1, 2, 3};

    zyn_blas_xdtrmv("Upper", "No transpose", "Non-unit", &n, a, &n, x, &step);
    std::printf("  A (1, 2, 3) = (%g, %g, %g)\n", x[0], x[1], x[2]);
    expect(x[0] == 13 && x[1] == 23 && x[2] == 24, "as by hand");

    zyn_blas_dtrsv("Upper", "No transpose", "Non-unit", &n, a, &n, x, &step);
    expect(x[0] == 1 && x[1] == 2 && x[2] == 3, "solving leads back to (1, 2, 3)");
}
