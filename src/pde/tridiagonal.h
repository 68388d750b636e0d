// Symmetric tridiagonal systems, one at a time and always in double precision.
#pragma once

#include <algorithm>
#include <cmath>
#include <numeric>
#include <utility>

#include "base/scalar.h"

namespace zyn::pde {

/// Rows are exchanged where a pivot is small.
class Tridiagonal {
public:
    static constexpr int bytes = 7 * sizeof(double);  // of work for each row

    explicit Tridiagonal(void* work, Index rows) : rows(rows)
    {
        double** const arrays[] = {&diagonal, &coupling, &right, &upper, &second, &lower, &probe};
        for (Index i = 0; i < 7; ++i) *arrays[i] = static_cast<double*>(work) + i * rows;
    }

    /// To be filled in: row j is diagonal[j]·u[j] - coupling[j-1]·u[j-1] - coupling[j]·u[j+1] = right[j].
    double *diagonal, *coupling, *right;

    /// u takes the place of right. False: the system is singular. Its solution for a right-hand side that has a part
    /// in every direction then grows without bounds.
    bool solve()
    {
        for (Index j = 0; j < rows; ++j) {
            lower[j] = upper[j] = j + 1 < rows ? -coupling[j] : 0;
            second[j] = 0;
            const double turn = 0.6180339887498949 * static_cast<double>(j + 1);
            probe[j] = 0.5 + (turn - std::floor(turn));
        }
        for (Index j = 0; j + 1 < rows; ++j) {
            if (std::fabs(diagonal[j]) < std::fabs(lower[j])) {
                std::swap(diagonal[j], lower[j]);
                std::swap(upper[j], diagonal[j + 1]);
                std::swap(second[j], upper[j + 1]);
                std::swap(right[j], right[j + 1]);
                std::swap(probe[j], probe[j + 1]);
            }
            const double factor = lower[j] / diagonal[j];
            diagonal[j + 1] -= factor * upper[j];
            upper[j + 1] -= factor * second[j];
            right[j + 1] -= factor * right[j];
            probe[j + 1] -= factor * probe[j];
        }
        substitute(right);
        substitute(probe);
        return std::all_of(probe, probe + rows, [](double x) { return std::fabs(x) < 1e12; });
    }

private:
    void substitute(double* x) const
    {
        for (Index j = rows - 1; j >= 0; --j) {
            if (j + 1 < rows) x[j] -= upper[j] * x[j + 1];
            if (j + 2 < rows) x[j] -= second[j] * x[j + 2];
            x[j] /= diagonal[j];
        }
    }

    double *upper, *second, *lower, *probe;
    Index rows;
};

/// A system that constants would solve, were there no q: row j is
///
///     coupling[j-1]·(u[j] - u[j-1]) + coupling[j]·(u[j] - u[j+1]) + q·weight[j]·u[j] = right[j].
///
/// It is solved for the fluxes coupling[j]·(u[j] - u[j+1]), in which constants vanish, and the sum of all rows tells
/// the mean of u: so it keeps its digits however small q is.
class FluxSystem {
public:
    static constexpr int bytes = 3 * sizeof(double) + Tridiagonal::bytes;  // of work for each row

    explicit FluxSystem(void* work, Index rows)
        : coupling(static_cast<double*>(work)), weight(coupling + rows), right(weight + rows), rows(rows)
    {
    }

    double *coupling, *weight, *right;  // to be filled in

    /// u takes the place of right; for q = 0 it is the one whose mean is 0. False: the system is singular.
    bool solve(double q)
    {
        Tridiagonal fluxes(right + rows, rows - 1);
        for (Index j = 0; j + 1 < rows; ++j) {
            fluxes.diagonal[j] = 1 / weight[j] + 1 / weight[j + 1] + q / coupling[j];
            fluxes.coupling[j] = 1 / weight[j + 1];
            fluxes.right[j] = right[j] / weight[j] - right[j + 1] / weight[j + 1];
        }
        if (!fluxes.solve() && !(q >= 0)) return false;  // for q ≥ 0 it is regular, however long

        double sum = q == 0 ? 0 : std::accumulate(right, right + rows, 0.) / q;
        right[0] = 0;
        for (Index j = 0; j + 1 < rows; ++j) right[j + 1] = right[j] - fluxes.right[j] / coupling[j];
        sum -= std::inner_product(right, right + rows, weight, 0.);
        const double mean = sum / std::accumulate(weight, weight + rows, 0.);
        for (Index j = 0; j < rows; ++j) right[j] += mean;
        return true;
    }

private:
    Index rows;
};

}  // namespace zyn::pde
