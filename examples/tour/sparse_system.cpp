// Sparse matrices in compressed-row storage: a product, and the system solved through the factors of its matrix.
#include <cstdio>

#include "tour.h"
#include "zyn/spblas.h"

void sparse_system()
{
    std::puts("Sparse matrices");
    // A = (2 -1 0; -1 2.5 -1; 0 -1 2.5) is L U. One array holds both factors row by row; L has ones on its diagonal,
    // which aren't stored.
    const double a[] = {2, -1, -1, 2.5, -1, -1, 2.5}, factors[] = {2, -1, -0.5, 2, -1, -0.5, 2};
    const int64_t columns[] = {1, 2, 1, 2, 3, 2, 3}, begin[] = {1, 3, 6}, end[] = {3, 6, 8};
    const int64_t first = 1, n = 3;
    const double one = 1, x[] = {1, 2, 3};
    double b[] = {0, 0, 0};
    zyn_spblas_dcsr1ng__f__mvout_par(&first, &n, &n, &one, a, columns, begin, end, x, b);
    expect(b[0] == 0 && b[1] == 1 && b[2] == 5.5, "A (1, 2, 3) is (0, 1, 5.5)");

    zyn_spblas_dcsr1ntluf__svout_seq(&n, nullptr, factors, columns, begin, end, b);
    zyn_spblas_dcsr1ntunf__svout_seq(&n, nullptr, factors, columns, begin, end, b);
    expect(b[0] == 1 && b[1] == 2 && b[2] == 3, "two triangular solves lead back");
}
