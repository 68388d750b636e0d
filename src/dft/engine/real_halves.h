// A real transform of even length n = 2h through a complex one of length h. z[j] = x[2j] + i·x[2j+1] has the spectrum
// Z, and
//
//   X[k] = (Z[k] + conj Z[h-k]) / 2 - i·exp(-2πi·k / n) · (Z[k] - conj Z[h-k]) / 2
#pragma once

#include "base/scalar.h"
#include "dft/engine/table.h"
#include "dft/engine/units.h"

namespace zyn::dft {

template <class T>
class RealHalves {
public:
    /// root(k) is exp(-2πi·k / n).
    template <class Root>
    RealHalves(Index n, Root root) : h(n / 2), roots((h / 2 + lanes<T>) / lanes<T>)
    {
        for (Index k = 1; k <= h / 2; ++k) {
            roots[(k - 1) / lanes<T>].re[(k - 1) % lanes<T>] = root(k).re;
            roots[(k - 1) / lanes<T>].im[(k - 1) % lanes<T>] = root(k).im;
        }
    }

    /// Makes X out of Z, in place. X is in native order.
    void join(T* data) const;

    /// Makes 2·Z out of X, so that the backward transform returns n·x. Works in place as well.
    void part(const T* in, T* out) const;

private:
    template <class Pair>
    void for_pairs(const T* in, T* out, Pair pair) const;

    Index h;
    Table<Unit<T>> roots;  // from k = 1 on
};

}  // namespace zyn::dft
