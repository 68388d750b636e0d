// The systems of rectangles and boxes. Neighbouring modes are solved side by side, unless rows have to be exchanged.
#include "pde/systems.h"

#include <algorithm>

#include "base/lanes.h"
#include "pde/tridiagonal.h"

namespace zyn::pde {
namespace {

using V = Lanes<double>;
constexpr int width = lanes<double>;

V load_doubles(const double* from) { return load(from); }
V load_doubles(const float* from)
{
    return _mm_cvtps_pd(_mm_castsi128_ps(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(from))));
}
void store_doubles(double* to, V v) { store(to, v); }
void store_doubles(float* to, V v) { _mm_storel_pi(reinterpret_cast<__m64*>(to), _mm_cvtpd_ps(v)); }

/// `registers` of neighbouring modes, over `rows` unknown nodes. The pivots 1/(λ - pivot before) soon stay the same,
/// and are then computed no more. All in double precision: a long wave's errors add up over many rows.
template <int registers, class R>
void solve_side_by_side(R* u, Index step, Index rows, const double* lambda_x, double lambda_y, Ends ends, double scale,
                        V* pivots)
{
    const V one = fill(1.), half = fill(0.5), two = fill(2.), factor = fill(scale);
    V lambda[registers], pivot[registers] = {}, x[registers] = {};
    for (int r = 0; r < registers; ++r) lambda[r] = two + (load(lambda_x + r * width) + fill(lambda_y));
    const auto eliminate = [&](Index j) {
#pragma GCC unroll 8
        for (int r = 0; r < registers; ++r) {
            R* at = u + j * step + r * width;
            store_doubles(at, x[r] = (load_doubles(at) * factor + x[r]) * pivot[r]);
        }
    };

    const Index inner = rows - ends.high;
    Index j = 0;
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
    const Index settled = j - 1;
    for (; j < inner; ++j) eliminate(j);
    if (ends.high) {
        for (int r = 0; r < registers; ++r) pivot[r] = one / (lambda[r] * half - pivot[r]);
        eliminate(j++);
    }
    for (j -= 2; j >= 0; --j) {
        const V* const p = pivots + std::min(j, settled) * registers;
#pragma GCC unroll 8
        for (int r = 0; r < registers; ++r) {
            R* at = u + j * step + r * width;
            store_doubles(at, x[r] = load_doubles(at) + p[r] * x[r]);
        }
    }
}

/// One mode, whatever its λ.
template <class R>
bool solve_alone(R* u, Index step, Index rows, double lambda, Ends ends, double scale, void* work)
{
    Tridiagonal system(work, rows);
    for (Index j = 0; j < rows; ++j) {
        const bool at_slope = (j == 0 && ends.low) || (j == rows - 1 && ends.high);
        system.diagonal[j] = at_slope ? (2 + lambda) / 2 : 2 + lambda;
        system.coupling[j] = 1;
        system.right[j] = scale * u[j * step];
    }
    const bool solved = system.solve();
    for (Index j = 0; j < rows; ++j) u[j * step] = static_cast<R>(system.right[j]);
    return solved;
}

/// The first mode between slopes alone, where λ may be small or 0.
template <class R>
bool solve_between_slopes(R* u, Index step, Index rows, const Systems& s, void* work)
{
    FluxSystem system(work, rows);
    for (Index j = 0; j < rows; ++j) {
        system.coupling[j] = 1;
        system.weight[j] = j == 0 || j == rows - 1 ? 0.5 : 1;
        system.right[j] = s.scale * u[j * step];
    }
    const bool solved = system.solve(s.first_lambda());
    for (Index j = 0; j < rows; ++j) u[j * step] = static_cast<R>(system.right[j]);
    return solved;
}

}  // namespace

template <class R>
bool solve(const Grid<R>& grid, const Systems& systems, void* work)
{
    constexpr Index together = 4;  // registers: as many rows' sums as hide their latency
    const Index step = grid.columns * grid.rows, n = grid.planes - 1;
    const Index rows = systems.last.end_node(n) - systems.last.first_node();
    const Index end = systems.x.end_mode(grid.columns - 1);
    if (rows < 1) return true;
    const bool only_slopes = systems.only_slopes();
    if (only_slopes && !solve_between_slopes(grid.values, step, rows, systems, work)) return false;
    for (Index row = systems.y.first_mode(); row < systems.y.end_mode(grid.rows - 1); ++row) {
        const double lambda_y = systems.lambda_y ? systems.lambda_y[row] : 0;
        R* const first = grid.values + systems.last.first_node() * step + row * grid.columns;
        for (Index m = systems.x.first_mode() + (only_slopes && row == 0); m < end;) {
            const double* lambda = systems.lambda_x + m;
            const auto dominant = [&](Index modes) {
                return m + modes <= end &&
                       std::none_of(lambda, lambda + modes, [&](double x) { return 2 + (x + lambda_y) <= 2; });
            };
            V* const pivots = static_cast<V*>(work);
            if (dominant(together * width)) {
                solve_side_by_side<together>(first + m, step, rows, lambda, lambda_y, systems.last, systems.scale,
                                             pivots);
                m += together * width;
            } else if (dominant(width)) {
                solve_side_by_side<1>(first + m, step, rows, lambda, lambda_y, systems.last, systems.scale, pivots);
                m += width;
            } else {
                if (!solve_alone(first + m, step, rows, *lambda + lambda_y, systems.last, systems.scale, work))
                    return false;
                ++m;
            }
        }
    }
    return true;
}

template bool solve<double>(const Grid<double>&, const Systems&, void*);
template bool solve<float>(const Grid<float>&, const Systems&, void*);

}  // namespace zyn::pde
