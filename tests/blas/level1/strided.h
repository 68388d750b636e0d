// A vector as BLAS passes it, in guarded memory. The gaps between its elements hold NaN.
#pragma once

#include <cstdlib>
#include <limits>
#include <ostream>

#include "base/scalar.h"
#include "support/guarded.h"

namespace testing_support {

/// Small whole numbers, on which every order of additions gives the same.
template <class T>
T number(int64_t i)
{
    const auto re = static_cast<zyn::Real<T>>(i * 5 % 17 - 8), im = static_cast<zyn::Real<T>>(i * 3 % 7 - 2);
    if constexpr (zyn::Complex<T>)
        return {re, im};
    else
        return re;
}

template <class T>
struct Strided {
    int64_t n, step;
    Guarded<T> memory;

    /// `offset` counts elements from a 64-byte boundary.
    Strided(int64_t n, int64_t step, int64_t offset, int64_t first_number)
        : n(n), step(step), memory(n < 1 ? 0 : (n - 1) * std::abs(step) + 1, offset)
    {
        std::fill_n(parts(), part_count(), std::numeric_limits<zyn::Real<T>>::quiet_NaN());
        for (int64_t i = 0; i < n; ++i) (*this)[i] = number<T>(first_number + i);
    }
    T* data() { return memory.data(); }
    T& operator[](int64_t i) { return memory[step < 0 ? (n - 1 - i) * -step : i * step]; }

    friend bool operator==(Strided& a, Strided& b)
    {
        return std::equal(a.parts(), a.parts() + a.part_count(), b.parts(),
                          [](auto p, auto q) { return p == q || (p != p && q != q); });
    }

private:
    zyn::Real<T>* parts() { return reinterpret_cast<zyn::Real<T>*>(memory.data()); }
    int64_t part_count() const { return memory.size() * zyn::Parts<T>::count; }
};

/// Lengths, increments and places against 16-byte boundaries that between them take every path of a vector routine.
struct Shape {
    int64_t n, incx, incy, offset_x, offset_y;

    friend std::ostream& operator<<(std::ostream& to, const Shape& s)
    {
        return to << "n " << s.n << ", increments " << s.incx << " " << s.incy << ", offsets " << s.offset_x << " "
                  << s.offset_y;
    }
};

template <class Check>
void for_shapes(Check check)
{
    constexpr int64_t increments[][2] = {{1, 1}, {-1, -1}, {1, -1}, {2, 3}, {-3, 1}, {0, 1}, {1, 0}};
    for (const int64_t n : {-1, 0, 1, 2, 3, 4, 5, 7, 8, 9, 16, 31, 70, 133})
        for (const auto& [incx, incy] : increments)
            for (const int64_t offset_x : {0, 1, 2, 3})
                for (const int64_t offset_y : {0, 1}) check(Shape{n, incx, incy, offset_x, offset_y});
}

}  // namespace testing_support
