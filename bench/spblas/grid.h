// The matrix that the sparse benches take: a difference scheme on a square grid.
#pragma once

#include <cstdint>
#include <vector>

namespace bench {

enum Stored { all, lower, upper };

/// Ten entries a row: the neighbours in a row and in the rows above and below. Or one of its triangles, with the
/// diagonal. Entries lie by rows; start tells where each row begins, and where the last one ends.
template <class Int>
struct Grid {
    std::vector<double> val;
    std::vector<Int> rowind, colind, start;
    Int m, count;

    Grid(Int side, Int base, Stored stored) : start(1, base), m(side * side)
    {
        const std::int64_t offsets[] = {-side - 1, -side, -side + 1, -2, -1, 0, 1, side - 1, side, side + 1};
        for (std::int64_t i = 0; i < m; ++i) {
            for (const auto offset : offsets)
                if (i + offset >= 0 && i + offset < m && (stored != lower || offset <= 0) &&
                    (stored != upper || offset >= 0)) {
                    rowind.push_back(static_cast<Int>(i + base));
                    colind.push_back(static_cast<Int>(i + offset + base));
                    val.push_back(offset == 0 ? 16 : -1);
                }
            start.push_back(static_cast<Int>(val.size() + base));
        }
        count = static_cast<Int>(val.size());
    }
};

}  // namespace bench
