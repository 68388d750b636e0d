// Gauss's elimination without exchanges: a row whose pivot is small goes together with the next one.
#include "pde/tridiagonal.h"

#include <algorithm>
#include <cmath>

namespace zyn::pde {

/// True: the pivots' parts had one sign and cancelled nothing, so the system is regular.
bool Tridiagonal::eliminate()
{
    bool regular = true;
    double rest = below;  // of the pivot, beyond the coupling to the next row
    for (Index j = 0; j < rows; ++j) {
        const bool last = j + 1 == rows;
        regular &= rest * excess[j] >= 0;
        rest += excess[j];
        const double pivot = coupling[j] + rest, square = coupling[j] * coupling[j];
        const double next = last ? 0 : coupling[j] + coupling[j + 1] + excess[j + 1];
        if (!last && std::fabs(pivot) * std::max(std::fabs(coupling[j]), std::fabs(next)) < 0.3 * square) {
            const double determinant = pivot * next - square;
            across[j] = across[j + 1] = coupling[j] / determinant;
            inverse[j] = next / determinant;
            inverse[++j] = pivot / determinant;
            rest = coupling[j] - coupling[j] * coupling[j] * inverse[j];
            regular = false;
        } else {
            across[j] = 0;
            inverse[j] = 1 / pivot;
            regular &= pivot != 0 && (!last || coupling[j] * rest >= 0);
            rest *= coupling[j] * inverse[j];
        }
    }
    return regular;
}

void Tridiagonal::substitute(double* x) const
{
    double before = 0, next = 0;  // what the neighbours add to a row
    for (Index j = 0; j < rows; ++j) {
        x[j] += before;
        double u = inverse[j] * x[j];
        if (across[j] != 0) {
            ++j;
            u = across[j] * x[j - 1] + inverse[j] * x[j];
        }
        before = coupling[j] * u;
    }
    for (Index j = rows - 1; j >= 0; --j) {
        const double sum = x[j] + next;
        x[j] = inverse[j] * sum;
        if (across[j] != 0) {
            x[j] += across[j] * x[j - 1];
            --j;
            x[j] = inverse[j] * x[j] + across[j] * sum;
        }
        next = j > 0 ? coupling[j - 1] * x[j] : 0;
    }
}

/// The probe has a part along every eigenvector, so its solution grows as q comes near one that makes the system
/// singular. At a singular q, as it is rounded, the length is above 1e9 / |q|; elsewhere only within 1e-9 of such a q.
bool Tridiagonal::solve(double q)
{
    const bool regular = eliminate();
    substitute(right);
    if (regular) return true;
    for (Index j = 0; j < rows; ++j) {
        const double turn = 0.6180339887498949 * static_cast<double>((j + 1) * (j + 1));
        probe[j] = turn - std::round(turn);
    }
    substitute(probe);
    double square = 0;
    for (Index j = 0; j < rows; ++j) square += q * probe[j] * (q * probe[j]);
    return square < 1e18;
}

}  // namespace zyn::pde
