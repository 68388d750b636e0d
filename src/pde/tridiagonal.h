// Symmetric tridiagonal systems, one at a time and always in double precision.
#pragma once

#include "base/scalar.h"

namespace zyn::pde {

/// Row j is
///
///     coupling[j-1]·(u[j] - u[j-1]) + coupling[j]·(u[j] - u[j+1]) + excess[j]·u[j] = right[j],
///
/// with u = 0 beyond both ends; the first row's coupling to that is `below`. In a diagonal a small excess would lose
/// its digits beside the couplings, and u its constant part and long waves.
class Tridiagonal {
public:
    static constexpr int bytes = 6 * sizeof(double);  // of work for each row

    explicit Tridiagonal(void* work, Index rows) : rows(rows)
    {
        double** const arrays[] = {&coupling, &excess, &right, &inverse, &across, &probe};
        for (Index i = 0; i < 6; ++i) *arrays[i] = static_cast<double*>(work) + i * rows;
    }

    double below = 0, *coupling, *excess, *right;  // to be filled in

    /// Without excess right has to add up to 0, and u is known only up to a constant. This takes the sum out of right,
    /// from each row by its weight, and makes the last u 0.
    template <class Weight>
    void fix_constant(Weight weight)
    {
        double sum = 0, weights = 0;
        for (Index j = 0; j < rows; ++j) {
            sum += right[j];
            weights += weight(j);
        }
        for (Index j = 0; j < rows; ++j) right[j] -= sum / weights * weight(j);
        excess[rows - 1] = 1;
    }

    /// u takes the place of right. False: the system is singular, as only a q below 0 can make it.
    bool solve(double q);

private:
    bool eliminate();
    void substitute(double* x) const;

    double *inverse, *across, *probe;  // of the pivots, or of the matrix that two rows have for one
    Index rows;
};

}  // namespace zyn::pde
