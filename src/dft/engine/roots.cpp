/*
 * Fills a table with the n-th roots of unity, computing sines and cosines for the first angles
 * only and copying the rest by symmetry.
 */
#include "dft/engine/roots.h"

#include <cmath>
#include <numbers>

namespace zyn::dft {

template <class T>
Table<ComplexOf<T>> roots_of_unity(Index n)
{
    Table<ComplexOf<T>> roots(n);
    const double step = 2 * std::numbers::pi / static_cast<double>(n);
    // Half a turn, a quarter or an eighth is computed, the rest mirrored.
    const Index computed = n % 4 == 0 ? n / 8 : n % 2 == 0 ? n / 4 : n / 2;
    for (Index k = 0; k <= computed; ++k) {
        const double angle = static_cast<double>(k) * step;
        roots[k] = {static_cast<T>(std::cos(angle)), static_cast<T>(0 - std::sin(angle))};
    }
    // Each loop reads entries filled before it, so their order matters. For n = 8, entries 0 and 1
    // are computed, 2 comes from 0, 3 from 1, 4 from 0, and 5 to 7 from 3 to 1.
    if (n % 4 == 0)
        for (Index k = n / 8 + 1; k <= n / 4; ++k) roots[k] = {-roots[n / 4 - k].im, -roots[n / 4 - k].re};
    if (n % 2 == 0)
        for (Index k = n / 4 + 1; k <= n / 2; ++k) roots[k] = {-roots[n / 2 - k].re, roots[n / 2 - k].im};
    for (Index k = n / 2 + 1; k < n; ++k) roots[k] = conj(roots[n - k]);
    return roots;
}

template Table<zyn_c> roots_of_unity<float>(Index);
template Table<zyn_z> roots_of_unity<double>(Index);

}  // namespace zyn::dft
