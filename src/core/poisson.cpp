// Transforms along the axes of a grid, and the tridiagonal systems along its last one.
//
// Neighbouring modes are solved side by side. Their pivots 1/(λ - pivot before) soon stay the same, and are then
// computed no more.
#include "core/poisson.h"

#include <algorithm>
#include <cmath>

#include "base/lanes.h"
#include "core/tridiagonal.h"
#include "dft/lines/lines.h"

namespace zyn::pde {
namespace {

// solve_alone lays a whole Tridiagonal over the caller's work, with Tridiagonal::bytes for each
// unknown, so that share must not outgrow what callers are told to allocate for a point.
static_assert(Tridiagonal::bytes <= work_for_a_point);

using dft::Direction;

// Transforms the n + 1 values of one line in place. Forward, the values at slope ends arrive
// halved and are doubled first, while x[0] and x[n] still lie at the ends that `ends` names; only
// then is a line with its slope at the high end turned round. Backward turns it after the
// transform, so nodes run from low to high for the caller.
template <class R>
int transform_line(Direction direction, Ends ends, const Transform<R>& transform, R* x)
{
    const Index n = transform.n;
    const bool reversed = !ends.low && ends.high;  // the transform has its slope at the low end
    if (direction == Direction::forward) {
        if (ends.low) x[0] *= 2;
        if (ends.high) x[n] *= 2;
        if (reversed) std::reverse(x, x + n + 1);
    }
    const int result = transform(direction, x);
    if (reversed && direction == Direction::backward) std::reverse(x, x + n + 1);
    return result;
}

/// `registers` of neighbouring modes, over `rows` unknown nodes.
template <class R, int registers>
void solve_side_by_side(R* u, Index step, Index rows, const R* lambda_x, R lambda_y, Ends ends, R scale,
                        Lanes<R>* pivots)
{
    using V = Lanes<R>;
    const V one = fill(R(1)), half = fill(R(0.5)), factor = fill(scale);
    // With pivot and x at zero, row 0 goes through the same formulas as the others, as if nothing
    // came before it.
    V lambda[registers], pivot[registers] = {}, x[registers] = {};
    for (int r = 0; r < registers; ++r) lambda[r] = load(lambda_x + r * lanes<R>) + fill(lambda_y);
    // Adds the result of the row before to the scaled right side and multiplies by the pivot. The
    // outcome stays in u for the way back and in x for the next row.
    const auto eliminate = [&](Index j) {
#pragma GCC unroll 8
        for (int r = 0; r < registers; ++r) {
            R* at = u + j * step + r * lanes<R>;
            store(at, x[r] = (load(at) * factor + x[r]) * pivot[r]);
        }
    };

    const Index inner = rows - ends.high;
    Index j = 0;
    // Stores a row's pivots until no lane of any register differs from the row before; from there
    // the recurrence would only repeat itself. With λ = 4 it runs 0.25, 0.2667, 0.2679 and settles
    // near 0.26795. Half of λ enters in row 0 alone, whose pivots are compared with 0 and so count
    // as changed.
    for (bool changing = true; changing && j < inner; ++j) {
        __m128i changes = _mm_setzero_si128();
#pragma GCC unroll 8
        for (int r = 0; r < registers; ++r) {
            const V next = one / ((j == 0 && ends.low ? lambda[r] * half : lambda[r]) - pivot[r]);
            changes = _mm_or_si128(changes, reinterpret_cast<__m128i>(next != pivot[r]));
            pivots[j * registers + r] = pivot[r] = next;
        }
        eliminate(j);
        changing = _mm_movemask_epi8(changes);
    }
    // The last row with pivots in the table. If they were still changing at the end this is inner
    // - 1, and the minimum on the way back then picks each row's own.
    const Index settled = j - 1;
    for (; j < inner; ++j) eliminate(j);
    // Half of λ gives the last row a pivot of its own. It is used at once and not stored, because
    // the way back starts one row earlier.
    if (ends.high) {
        for (int r = 0; r < registers; ++r) pivot[r] = one / (lambda[r] * half - pivot[r]);
        eliminate(j++);
    }
    // j stands one past the last row, whose x is already its solution, so substitution begins at
    // rows - 2. A single row leaves nothing to do.
    for (j -= 2; j >= 0; --j) {
        const V* const p = pivots + std::min(j, settled) * registers;
#pragma GCC unroll 8
        for (int r = 0; r < registers; ++r) {
            R* at = u + j * step + r * lanes<R>;
            store(at, x[r] = load(at) + p[r] * x[r]);
        }
    }
}

/// One mode, whatever its λ.
template <class R>
bool solve_alone(R* u, Index step, Index rows, double lambda, Ends ends, double scale, bool free, void* work)
{
    Tridiagonal system(work, rows);
    double defect = 0;
    for (Index j = 0; j < rows; ++j) {
        const bool at_slope = (j == 0 && ends.low) || (j == rows - 1 && ends.high);
        system.diagonal[j] = at_slope ? lambda / 2 : lambda;
        system.coupling[j] = 1;
        system.right[j] = scale * u[j * step];
        defect += system.right[j];
    }
    // With λ = 2 and slopes at both ends the left sides add up to zero, so the right sides must
    // too. Their sum is taken off with weight 1 inside and 0.5 at the ends, rows - 1 in total:
    // five rows give 0.5 + 1 + 1 + 1 + 0.5 = 4. The last equation then becomes u = 0 with its
    // coupling cut, which picks one of the many solutions.
    if (free) {  // what no solution can have goes, and the last value becomes 0
        for (Index j = 0; j < rows; ++j)
            system.right[j] -= defect / static_cast<double>(rows - 1) * (j == 0 || j == rows - 1 ? 0.5 : 1);
        system.diagonal[rows - 1] = 1;
        system.coupling[rows - 2] = system.right[rows - 1] = 0;
    }
    const bool solved = system.solve();
    for (Index j = 0; j < rows; ++j) u[j * step] = static_cast<R>(system.right[j]);
    return solved;
}

}  // namespace

// Rows follow one another through all planes, so one count covers them. The first failure ends the
// loop and leaves earlier rows transformed.
template <class R>
int transform_rows(const Grid<R>& grid, Direction direction, Ends ends, const Transform<R>& transform)
{
    for (Index row = 0; row < grid.rows * grid.planes; ++row)
        if (int status = transform_line(direction, ends, transform, grid.values + row * grid.columns)) return status;
    return 0;
}

// Gathers columns into contiguous lines, transforms them and scatters them back. Only columns that
// are modes of the axis across take part: with values at both ends of n intervals, 1 to n - 1. A
// bundle is 8 columns of doubles or 16 of floats, so work needs 64 bytes for each row.
template <class R>
int transform_columns(const Grid<R>& grid, Direction direction, Ends across, Ends ends, const Transform<R>& transform,
                      void* work)
{
    constexpr Index most = 64 / sizeof(R);  // a cache line of columns goes together
    R* const bundle = static_cast<R*>(work);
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

// Splits a ring of n intervals, n even, into its even and odd parts about point 0 and transforms
// each over half the ring. For n = 8 the cosine modes 0 to 4 land in x[0] to x[4] and the sine
// modes 1 to 3 in x[7], x[6] and x[5]. Backward unpacks this order and adds the parts.
template <class R>
int transform_rings(const Grid<R>& grid, Direction direction, const Transform<R>& cosines, const Transform<R>& sines,
                    void* work)
{
    const Index n = grid.columns - 1;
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
            // The n modes fill x[0] to x[n - 1]. Backward does not read this place and writes the
            // repeated point anew.
            x[n] = 0;
        } else {
            // Point n/2 is its own mirror: both writes below hit the same element there, so the
            // odd part must be 0.
            odd[n / 2] = 0;
            for (Index i = 0; i <= n / 2; ++i) {
                x[n - i] = even[i] - odd[i];
                x[i] = even[i] + odd[i];
            }
        }
    }
    return 0;
}

// Takes the modes of each row in the widest group that qualifies: 13 modes in double go as 8, 2, 2
// and 1 if λ is above 2 for all. Every group uses work afresh. A singular system ends it, with
// earlier modes already overwritten by their solutions.
template <class R>
bool solve(const Grid<R>& grid, const Systems<R>& systems, void* work)
{
    constexpr Index together = 4;  // registers: as many rows' sums as hide their latency
    const Index step = grid.columns * grid.rows, n = grid.planes - 1;
    const Index rows = systems.last.end_node(n) - systems.last.first_node();
    const Index end = systems.x.end_mode(grid.columns - 1);
    if (rows < 1) return true;
    for (Index row = systems.y.first_mode(); row < systems.y.end_mode(grid.rows - 1); ++row) {
        const R lambda_y = systems.lambda_y ? systems.lambda_y[row] : 0;
        R* const first = grid.values + systems.last.first_node() * step + row * grid.columns;
        for (Index m = systems.x.first_mode(); m < end;) {
            const R* lambda = systems.lambda_x + m;
            const bool free = systems.free && row == 0 && m == 0;
            // The bound is tested first, so lambda is not read past the last mode. λ above 2 keeps
            // every pivot between 0 and 1, since 1/(λ - p) < 1 for p < 1, and no division meets
            // zero. Other modes go to solve_alone in double.
            const auto dominant = [&](Index modes) {
                return m + modes <= end && !free &&
                       std::none_of(lambda, lambda + modes, [&](R x) { return x + lambda_y <= 2; });
            };
            Lanes<R>* const pivots = static_cast<Lanes<R>*>(work);
            if (dominant(together * lanes<R>)) {
                solve_side_by_side<R, together>(first + m, step, rows, lambda, lambda_y, systems.last, systems.scale,
                                                pivots);
                m += together * lanes<R>;
            } else if (dominant(lanes<R>)) {
                solve_side_by_side<R, 1>(first + m, step, rows, lambda, lambda_y, systems.last, systems.scale, pivots);
                m += lanes<R>;
            } else {
                if (!solve_alone(first + m, step, rows, *lambda + lambda_y, systems.last, systems.scale, free, work))
                    return false;
                ++m;
            }
        }
    }
    return true;
}

template <class R>
bool solve(const Grid<R>& grid, const SphereSystems<R>& s, void* work)
{
    const Index n = grid.planes - 1, step = grid.columns;
    // kappa is the integral of the sine from a pole to h/2, divided by h. It weighs a polar cap as
    // sines[j] weighs an inner node, where the sine itself would give 0; for h = 0.1 it is about
    // 0.0125.
    const double h = s.step, kappa = (1 - std::cos(h / 2)) / h;
    const auto sine = [&](double t) { return std::sin(s.start + t * h); };
    for (Index m = s.first_mode; m < s.end_mode; ++m) {
        R* const u = grid.values + m;
        const bool poles = s.globe && m == 0;
        const Index first = poles ? 0 : 1, rows = poles ? n + 1 : n - 1;
        // Modes without unknown poles get zeros at both ends, even if no inner node is left to
        // solve for.
        u[0] = poles ? u[0] : 0;
        u[n * step] = poles ? u[n * step] : 0;
        if (rows < 1) continue;

        Tridiagonal system(work, rows);
        double defect = 0, weights = 0;
        const auto weight = [&](Index j) { return j == 0 || j == n ? kappa : static_cast<double>(s.sines[j]); };
        for (Index i = 0; i < rows; ++i) {
            const Index j = first + i;
            const double above = sine(static_cast<double>(j) - 0.5), below = sine(static_cast<double>(j) + 0.5);
            system.coupling[i] = below;
            if (j == 0 || j == n) {  // f is lost there: its neighbours tell it
                const Index next = j ? n - 1 : 1, after = j ? n - 2 : 2;
                // Inner values come multiplied by their sine, hence the division. A parabola that
                // is flat at the pole passes through the two nearest nodes: for f = 7 + 2t², 9 and
                // 15 give (36 - 15) / 3 = 7. With one inner node its value is taken, with none 0.
                const double f1 = n > 1 ? u[next * step] / s.sines[next] : 0;
                const double f = n > 2 ? (4 * f1 - u[after * step] / s.sines[after]) / 3 : f1;
                system.diagonal[i] = (j ? above : below) + s.q * kappa;
                system.right[i] = s.scale * kappa * f;
            } else {
                system.diagonal[i] = above + below + s.eigenvalues[m] / s.sines[j] + s.q * s.sines[j];
                system.right[i] = static_cast<double>(s.scale) * u[j * step];
            }
            defect += system.right[i];
            weights += weight(j);
        }
        // The same remedy as in solve_alone, with the weights of the sphere. Poles being unknown
        // means first is 0, so j indexes the system directly.
        if (poles && s.free) {
            for (Index j = 0; j <= n; ++j) system.right[j] -= defect / weights * weight(j);
            system.diagonal[n] = 1;
            system.coupling[n - 1] = system.right[n] = 0;
        }
        if (!system.solve()) return false;
        // Written back only now, since the equation at the far pole still reads right sides from
        // u.
        for (Index i = 0; i < rows; ++i) u[(first + i) * step] = static_cast<R>(system.right[i]);
    }
    return true;
}

// The templates are defined in a source file, so other sources can link only to the types
// instantiated here.
#define INSTANTIATE(R)                                                                                           \
    template int transform_rows<R>(const Grid<R>&, Direction, Ends, const Transform<R>&);                        \
    template int transform_columns<R>(const Grid<R>&, Direction, Ends, Ends, const Transform<R>&, void*);        \
    template int transform_rings<R>(const Grid<R>&, Direction, const Transform<R>&, const Transform<R>&, void*); \
    template bool solve<R>(const Grid<R>&, const Systems<R>&, void*);                                            \
    template bool solve<R>(const Grid<R>&, const SphereSystems<R>&, void*);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace zyn::pde
