// Roots of unity for powers of two, from a quarter of the sine. All angles that are computed lie below π/4.
#pragma once

#include <cmath>
#include <numbers>

#include "base/scalar.h"
#include "dft/engine/table.h"

namespace zyn::dft {

template <class T>
class QuarterWave {
public:
    explicit QuarterWave(Index n) : n(n), sine(n / 4 + 1)
    {
        const double step = 2 * std::numbers::pi / static_cast<double>(n);
        for (Index i = 0; i <= n / 4; ++i)
            sine[i] = static_cast<T>(i <= n / 8 ? std::sin(i * step) : std::cos((n / 4 - i) * step));
    }

    Index length() const { return n; }

    /// exp(-2πi·k / n) for 0 <= k < n
    ComplexOf<T> root(Index k) const { return {sine_at((k + n / 4) % n), 0 - sine_at(k)}; }

private:
    T sine_at(Index k) const
    {
        if (k > n / 2) return 0 - sine_at(k - n / 2);
        return sine[k <= n / 4 ? k : n / 2 - k];
    }

    Index n;
    Table<T> sine;
};

}  // namespace zyn::dft
