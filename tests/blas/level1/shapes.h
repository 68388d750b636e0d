// Lengths, increments and places against 16-byte boundaries that between them take every path of a vector routine.
#pragma once

#include <ostream>

#include "blas/strided.h"

namespace testing_support {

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
