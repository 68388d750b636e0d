// Transforms by their definition, to compare with.
#pragma once

#include <cmath>
#include <complex>
#include <cstdint>
#include <numbers>
#include <random>
#include <vector>

namespace testing_support {

using Exact = std::complex<long double>;

/// Complex numbers with parts between -1 and 1, the same for each seed.
inline std::vector<Exact> random_values(std::int64_t n, unsigned seed = 1)
{
    std::mt19937 generator(seed);
    std::vector<Exact> x(n);
    for (Exact& value : x) {
        const auto part = [&] { return static_cast<float>(static_cast<std::int32_t>(generator())) / (1L << 31); };
        value.real(part());
        value.imag(part());
    }
    return x;
}

/// X[k] = Σ x[j] · exp(∓2πi·jk / n), minus for forward
class PlainSum {
public:
    PlainSum(std::vector<Exact> x, bool forward) : x(std::move(x)), roots(this->x.size())
    {
        const long double step = (forward ? -2 : 2) * std::numbers::pi_v<long double> / roots.size();
        for (std::size_t k = 0; k < roots.size(); ++k) roots[k] = std::polar(1.0L, step * k);
    }
    Exact operator()(std::size_t k) const
    {
        Exact sum = 0;
        for (std::size_t j = 0, at = 0; j < x.size(); ++j, at = (at + k) % x.size()) sum += x[j] * roots[at];
        return sum;
    }

private:
    std::vector<Exact> x;
    std::vector<Exact> roots;
};

}  // namespace testing_support
