// Roots of unity, the source of every table that a plan holds.
#pragma once

#include "base/scalar.h"
#include "dft/engine/table.h"

namespace zyn::dft {

/// exp(-2πi·k / n) for k = 0 to n-1. Entries that mirror each other agree to the bit, quarter turns are exact.
template <class T>
Table<ComplexOf<T>> roots_of_unity(Index n);

/// The n-th roots out of those of a multiple of n.
template <class Root>
Table<Root> every_root(const Table<Root>& roots, Index n)
{
    Table<Root> chosen(n);
    for (Index k = 0; k < n; ++k) chosen[k] = roots[k * (roots.size() / n)];
    return chosen;
}

}  // namespace zyn::dft
