/*
 * Runs one-dimensional trigonometric transforms in place over a grid, one line after another. Rows
 * are handed to the transform where they lie, columns are gathered into contiguous lines in the
 * work space and copied back, and a ring is split into an even and an odd part for a cosine and a
 * sine transform. The first nonzero status stops the work and is returned, with the grid then
 * partly transformed.
 */
#include "pde/axes.h"

#include <algorithm>

#include "dft/lines/lines.h"

namespace zyn::pde {

using dft::Direction;

template <class R>
static int transform_line(Direction direction, Ends ends, const Transform<R>& transform, R* x)
{
    const Index n = transform.n;
    const bool reversed = !ends.low && ends.high;  // the transform has its slope at the low end
    if (direction == Direction::forward) {
        // Values at ends with a slope come halved but count in full in the transform, so they are
        // doubled, before the reversal moves them to the other end. The way back does not halve
        // them again.
        if (ends.low) x[0] *= 2;
        if (ends.high) x[n] *= 2;
        if (reversed) std::reverse(x, x + n + 1);
    }
    const int result = transform(direction, x);
    if (reversed && direction == Direction::backward) std::reverse(x, x + n + 1);
    return result;
}

template <class R>
int transform_rows(const Grid<R>& grid, Direction direction, Ends ends, const Transform<R>& transform)
{
    for (Index row = 0; row < grid.rows * grid.planes; ++row)
        if (int status = transform_line(direction, ends, transform, grid.values + row * grid.columns)) return status;
    return 0;
}

template <class R>
int transform_columns(const Grid<R>& grid, Direction direction, Ends across, Ends ends, const Transform<R>& transform,
                      void* work)
{
    constexpr Index most = 64 / sizeof(R);  // a cache line of columns goes together
    R* const bundle = static_cast<R*>(work);
    // The columns are modes of the rows' transform both times, so those without a mode are left
    // out: with values given at both ends of 9 points, columns 1 to 7 remain.
    const Index end = across.end_mode(grid.columns - 1);
    for (Index plane = 0; plane < grid.planes; ++plane)
        for (Index column = across.first_mode(); column < end; column += most) {
            const Index count = std::min(most, end - column);
            R* first = grid.values + plane * grid.rows * grid.columns + column;
            const dft::Lines<R> there{first, grid.rows, grid.columns, 0, 1}, here{bundle, grid.rows, 1, 0, grid.rows};
            copy_lines(as_input(there), here, count);
            for (Index k = 0; k < count; ++k)
                if (int status = transform_line(direction, ends, transform, here.line(k))) return status;
            copy_lines(as_input(here), there, count);
        }
    return 0;
}

template <class R>
int transform_rings(const Grid<R>& grid, Direction direction, const Transform<R>& cosines, const Transform<R>& sines,
                    void* work)
{
    const Index n = grid.columns - 1;
    // n must be even. With n = 8 both parts have 5 entries; the cosine modes end up in x[0] to
    // x[4], the sine modes 1, 2 and 3 in x[7], x[6] and x[5], and x[8] is 0.
    R *const even = static_cast<R*>(work), *const odd = even + n / 2 + 1;
    for (Index row = 0; row < grid.rows * grid.planes; ++row) {
        R* x = grid.values + row * grid.columns;
        if (direction == Direction::forward) {
            for (Index i = 0; i <= n / 2; ++i) {
                even[i] = (x[i] + x[n - i]) * R(0.5);
                odd[i] = (x[i] - x[n - i]) * R(0.5);
            }
        } else {
            odd[0] = 0;
            std::copy_n(x, n / 2 + 1, even);
            for (Index m = 1; m < n / 2; ++m) odd[m] = x[n - m];
        }
        if (int status = cosines(direction, even)) return status;
        if (int status = sines(direction, odd)) return status;
        if (direction == Direction::forward) {
            std::copy_n(even, n / 2 + 1, x);
            for (Index m = 1; m < n / 2; ++m) x[n - m] = odd[m];
            x[n] = 0;
        } else {
            // The middle point is its own mirror image and has no odd part. The copy above stops
            // short of this place, and x[n / 2] is computed from it.
            odd[n / 2] = 0;
            for (Index i = 0; i <= n / 2; ++i) {
                x[n - i] = even[i] - odd[i];
                x[i] = even[i] + odd[i];
            }
        }
    }
    return 0;
}

#define INSTANTIATE(R)                                                                                    \
    template int transform_rows<R>(const Grid<R>&, Direction, Ends, const Transform<R>&);                 \
    template int transform_columns<R>(const Grid<R>&, Direction, Ends, Ends, const Transform<R>&, void*); \
    template int transform_rings<R>(const Grid<R>&, Direction, const Transform<R>&, const Transform<R>&, void*);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace zyn::pde
