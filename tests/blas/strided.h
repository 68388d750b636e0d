// A vector as BLAS passes it, in guarded memory. It holds small whole numbers, on which every order of additions gives
// the same, and NaN in the gaps between its elements.
#pragma once

#include <cstdlib>
#include <limits>
#include <vector>

#include "base/scalar.h"
#include "support/guarded.h"

namespace testing_support {

template <class T>
T nan()
{
    constexpr auto value = std::numeric_limits<zyn::Real<T>>::quiet_NaN();
    return zyn::number<T>(value, value);
}

template <class T>
T number(int64_t i)
{
    return zyn::number<T>(i * 7 % 5 - 2, i * 5 % 7 % 4 - 1);
}

template <class T>
struct Strided {
    int64_t n, step;
    Guarded<T> memory;

    /// `offset` counts elements from a 64-byte boundary.
    Strided(int64_t n, int64_t step, int64_t first_number, int64_t offset = 0)
        : n(n), step(step), memory(n < 1 ? 0 : (n - 1) * std::abs(step) + 1, offset)
    {
        for (T& x : memory) x = nan<T>();
        for (int64_t i = 0; i < n; ++i) (*this)[i] = number<T>(first_number + i);
    }
    T* data() { return memory.data(); }
    T& operator[](int64_t i) { return memory[step < 0 ? (n - 1 - i) * -step : i * step]; }
    std::vector<T> values()
    {
        std::vector<T> all;
        for (int64_t i = 0; i < n; ++i) all.push_back((*this)[i]);
        return all;
    }
    /// The gaps count, too.
    friend bool operator==(Strided& a, Strided& b)
    {
        return std::equal(a.memory.begin(), a.memory.end(), b.memory.begin(),
                          [](T p, T q) { return p == q || (p != p && q != q); });
    }
};

}  // namespace testing_support
