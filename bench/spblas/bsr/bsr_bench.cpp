// Products and sweeps with blocks of 4 rows. The limit is the memory stream over the matrix alone, or with several
// columns the arithmetic; what lies in the vectors comes on top.
#include "zyn/spblas_bsr.h"

#include <string>
#include <vector>

#include "support/bench.h"

namespace {

using Int = std::int64_t;

enum Stored { all, lower, upper };

/// Finite elements on a cube: each block row has the 27 blocks of its neighbours, or those in one triangle.
struct Matrix {
    Int rows, size = 4;
    std::vector<double> val;
    std::vector<Int> indx, start;

    Matrix(Int side, Int base, Stored stored) : rows(side * side * side), start(1, base)
    {
        for (Int i = 0; i < rows; ++i) {
            for (Int neighbour = 0; neighbour < 27; ++neighbour) {
                // The digits of neighbour to base 3, less 1, are the steps in the three
                // directions: 13 gives 0, 14 gives 1 and 26 gives side² + side + 1. Offsets rise
                // with neighbour, so the columns of a row are sorted.
                const Int offset = ((neighbour / 9 - 1) * side + neighbour / 3 % 3 - 1) * side + neighbour % 3 - 1;
                // Neighbours before the first or after the last block row are dropped: row 0 keeps
                // 14 of its 27.
                if (i + offset < 0 || i + offset >= rows) continue;
                if ((stored == lower && offset > 0) || (stored == upper && offset < 0)) continue;
                indx.push_back(i + offset + base);
                // Multiples of 5 are the diagonal of a 4 x 4 block. The 2 there outweighs the rest
                // of its row, at most 3 · 0.1 + 26 · 4 · 0.01 = 1.34, so the matrix is diagonally
                // dominant.
                for (Int e = 0; e < size * size; ++e)
                    val.push_back(offset != 0 ? -0.01 : e % (size + 1) == 0 ? 2 : 0.1);
            }
            start.push_back(static_cast<Int>(indx.size()) + base);
        }
    }
};

/// Calls kernel(a, x, y) with a matrix of this base, and vectors or several columns.
template <class Kernel>
void compare(const std::string& name, Int side, Int base, Stored stored, Kernel kernel, Int columns = 1)
{
    const Matrix a(side, base, stored);
    std::vector<double> x(a.rows * a.size * columns, 1), y(x);
    // A block brings 16 values and one index, 136 bytes in all; the row starts are left out.
    const auto entries = static_cast<double>(a.val.size()), blocks = static_cast<double>(a.indx.size());
    bench::compare(name,
                   bench::slower_of(bench::stream({.bytes = 8 * (entries + blocks)}),
                                    bench::multiply_adds<double>(2 * entries * static_cast<double>(columns))),
                   [&] { kernel(a, x.data(), y.data()); });
}

}  // namespace

int main()
{
    const Int one = 1, zero = 0;
    const double alpha = 1;
// The macro takes whatever is called a where it is used, so the lambdas have to name their matrix
// so. A row ends where the next one starts, hence start twice, the second time one further.
#define ARRAYS a.val.data(), a.indx.data(), a.start.data(), a.start.data() + 1
    // 27000 block rows with up to 27 blocks come to at most about 99 MB, 216 to less than 0.8 MB,
    // so both a large and a small matrix are timed.
    for (const Int side : {30, 6}) {
        const std::string rows = ", " + std::to_string(side * side * side) + " block rows";
        compare("dbsr1ng gemv" + rows, side, 1, all, [&](const Matrix& a, const double* x, double* y) {
            zyn_spblas_dbsr1ng__f__gemvout_par(&one, &a.rows, nullptr, &a.size, nullptr, ARRAYS, x, y);
        });
        compare("dbsr1nsln mv" + rows, side, 1, lower, [&](const Matrix& a, const double* x, double* y) {
            zyn_spblas_dbsr1nslnf__mvout_par(&one, &a.rows, nullptr, &a.size, &alpha, ARRAYS, x, y);
        });
        for (const Int& op : {one, zero}) {
            const std::string which = (op ? "" : ", transposed") + rows;
            compare("dbsrmmgen" + which, side, 1, all, [&](const Matrix& a, const double* x, double* y) {
                zyn_spblas_dbsrmmgen(&op, &a.rows, nullptr, &a.size, &alpha, ARRAYS, x, nullptr, y);
            });
            compare("cspblas_dbsrmmgen" + which, side, 0, all, [&](const Matrix& a, const double* x, double* y) {
                zyn_spblas_cspblas_dbsrmmgen(&op, &a.rows, &one, &a.size, &alpha, ARRAYS, x, nullptr, y, nullptr);
            });
        }
        for (const Int& forward : {one, zero}) {
            const std::string which = (forward ? " forward" : " backward") + rows;
            // A forward sweep uses the rows already done, so it gets the lower triangle, a
            // backward one the upper.
            compare("dbsr_gauss" + which, side, 1, forward ? lower : upper,
                    [&](const Matrix& a, const double*, double* y) {
                        zyn_spblas_dbsr_gauss(&forward, &one, &a.rows, &one, &a.size, ARRAYS, y, nullptr);
                    });
            compare("dbsr_cspblas_gauss" + which, side, 0, forward ? lower : upper,
                    [&](const Matrix& a, const double*, double* y) {
                        zyn_spblas_dbsr_cspblas_gauss(&forward, &one, &a.rows, &one, &a.size, ARRAYS, y, nullptr);
                    });
        }
        for (const Int& n : {Int(2), Int(8)}) {
            const std::string which = ", " + std::to_string(n) + " columns" + rows;
            const auto product = [&](const Matrix& a, const double* x, double* y) {
                // Counted from 0 the vectors are stored by rows, n values of one row side by side,
                // so their leading dimension is n.
                zyn_spblas_cspblas_dbsrmmgen(&one, &a.rows, &n, &a.size, &alpha, ARRAYS, x, &n, y, &n);
            };
            const auto sweep = [&](const Matrix& a, const double*, double* y) {
                // Counted from 1 they are stored by columns, so it is the number of rows: 864 for
                // side 6.
                const Int ld = a.rows * a.size;
                zyn_spblas_dbsr_gauss(&one, &one, &a.rows, &n, &a.size, ARRAYS, y, &ld);
            };
            compare("cspblas_dbsrmmgen" + which, side, 0, all, product, n);
            compare("dbsr_gauss" + which, side, 1, lower, sweep, n);
        }
    }
}
