// Vectors: sums, lengths and turns. Every argument goes by address, sizes and increments as 64-bit integers.
#include <cstdio>

#include "tour.h"
#include "zyn/blas_level1.h"

void vectors()
{
    std::puts("Vectors");
    double x[] = {3, 0, 4}, y[] = {1, 1, 1};
    const int64_t n = 3, one = 1;
    expect(zyn_blas_dnrm2(&n, x, &one) == 5, "the length of (3, 0, 4) is 5");
    expect(zyn_blas_xddot(&n, x, &one, y, &one) == 7, "its product with (1, 1, 1) is 7");

    const double alpha = 2;
    zyn_blas_xdaxpy(&n, &alpha, x, &one, y, &one);
    expect(y[0] == 7 && y[1] == 1 && y[2] == 9, "twice the one added to the other is (7, 1, 9)");

    // A negative increment reads a vector from its end.
    const int64_t back = -1;
    zyn_blas_xdcopy(&n, y, &back, x, &one);
    expect(x[0] == 9 && x[1] == 1 && x[2] == 7, "backwards it reads (9, 1, 7)");
    expect(zyn_blas_idamax(&n, x, &one) == 1, "its largest element comes first");

    // A rotation that takes (a, b) to (r, 0) turns a whole row of pairs with it.
    double a = 0, b = 2, c, s, u[] = {0, 1}, v[] = {2, 5};
    const int64_t two = 2;
    zyn_blas_drotg(&a, &b, &c, &s);
    zyn_blas_xdrot(&two, u, &one, v, &one, &c, &s);
    expect(a == 2 && u[0] == 2 && v[0] == 0 && u[1] == 5 && v[1] == -1, "a quarter turn takes (0, 2) to (2, 0)");
}
