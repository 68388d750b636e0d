// The systems of rectangles and boxes. Neighbouring modes are solved side by side where λ is above 0.
#include "pde/systems.h"

#include <algorithm>

#include "base/lanes.h"
#include "pde/tridiagonal.h"

namespace zyn::pde {
namespace {

using V = Lanes<double>;
constexpr int width = lanes<double>;
constexpr Index together = 4;  // registers of modes: as many rows' sums as hide their latency
static_assert(2 * sizeof(double) + std::max<Index>(together * sizeof(V), Tridiagonal::bytes) <= work_for_a_point);

V load_doubles(const double* from) { return load(from); }
V load_doubles(const float* from)
{
    return _mm_cvtps_pd(_mm_castsi128_ps(_mm_loadl_epi64(reinterpret_cast<const __m128i*>(from))));
}
void store_doubles(double* to, V v) { store(to, v); }
void store_doubles(float* to, V v) { _mm_storel_pi(reinterpret_cast<__m64*>(to), _mm_cvtpd_ps(v)); }

/// `registers` of neighbouring modes over `rows` unknown nodes; λ, waves + rest, is above 0. What a pivot has beyond 1
/// is kept apart, so that long waves keep their digits. It soon stays the same, and is then computed no more. All in
/// double precision: a long wave's errors add up over many rows.
template <int registers, class R>
void solve_side_by_side(R* u, Index step, Index rows, const double* waves, double rest, Ends ends, double scale,
                        V* inverses)
{
    const V one = fill(1.), half = fill(0.5), factor = fill(scale);
    V lambda[registers], excess[registers], pivot[registers], x[registers] = {};
    for (int r = 0; r < registers; ++r) {
        lambda[r] = load(waves + r * width) + fill(rest);
        excess[r] = ends.low ? lambda[r] * half : lambda[r] + one;
        pivot[r] = one + excess[r];
    }
    const auto eliminate = [&](Index j, const V* inverse) {
#pragma GCC unroll 8
        for (int r = 0; r < registers; ++r) {
            R* at = u + j * step + r * width;
            store_doubles(at, x[r] = (load_doubles(at) * factor + x[r]) * inverse[r]);
        }
    };

    const Index inner = rows - ends.high;
    V* inverse = inverses;
    Index j = 0;
    for (bool changing = true; changing && j < inner; ++j) {
        inverse = inverses + j * registers;
        __m128i changes = _mm_setzero_si128();
#pragma GCC unroll 8
        for (int r = 0; r < registers; ++r) {
            inverse[r] = one / pivot[r];
            const V carried = excess[r] * inverse[r], next = lambda[r] + carried;
            pivot[r] = (one + lambda[r]) + carried;  // not 1 + next, for which the division would wait
            changes = _mm_or_si128(changes, reinterpret_cast<__m128i>(next != excess[r]));
            excess[r] = next;
        }
        eliminate(j, inverse);
        changing = _mm_movemask_epi8(changes);
    }
    const Index settled = j - 1;
    for (; j < inner; ++j) eliminate(j, inverse);
    if (ends.high) {
        V last[registers];
        for (int r = 0; r < registers; ++r) last[r] = one / (excess[r] - lambda[r] * half);
        eliminate(j++, last);
    }
    for (j -= 2; j >= 0; --j) {
        const V* const p = inverses + std::min(j, settled) * registers;
#pragma GCC unroll 8
        for (int r = 0; r < registers; ++r) {
            R* at = u + j * step + r * width;
            store_doubles(at, x[r] = load_doubles(at) + p[r] * x[r]);
        }
    }
}

/// One mode, whatever its λ.
template <class R>
bool solve_alone(R* u, Index step, Index rows, double lambda, const Systems& s, void* work)
{
    Tridiagonal system(work, rows);
    const Ends ends = s.last;
    const auto weight = [&](Index j) { return (j == 0 && ends.low) || (j == rows - 1 && ends.high) ? 0.5 : 1; };
    for (Index j = 0; j < rows; ++j) {
        system.coupling[j] = 1;
        system.excess[j] = weight(j) * lambda;
        system.right[j] = s.scale * u[j * step];
    }
    system.below = !ends.low;
    system.coupling[rows - 1] = !ends.high;
    if (lambda == 0 && s.free()) system.fix_constant(weight);
    const bool solved = system.solve(s.q);
    for (Index j = 0; j < rows; ++j) u[j * step] = static_cast<R>(system.right[j]);
    return solved;
}

}  // namespace

template <class R>
bool solve(const Grid<R>& grid, const Systems& s, void* work)
{
    const Index step = grid.columns * grid.rows, n = grid.planes - 1;
    const Index rows = s.last.end_node(n) - s.last.first_node();
    const Index end = s.x.end_mode(grid.columns - 1);
    if (rows < 1) return true;
    for (Index row = s.y.first_mode(); row < s.y.end_mode(grid.rows - 1); ++row) {
        R* const first = grid.values + s.last.first_node() * step + row * grid.columns;
        const double rest = s.q + (s.waves_y ? s.waves_y[row] : 0);
        for (Index m = s.x.first_mode(); m < end;) {
            Index positive = 0;  // λ of the next modes
            while (positive < together * width && m + positive < end && s.lambda(m + positive, row) > 0) ++positive;
            V* const inverses = static_cast<V*>(work);
            if (positive == together * width) {
                solve_side_by_side<together>(first + m, step, rows, s.waves_x + m, rest, s.last, s.scale, inverses);
                m += together * width;
            } else if (positive >= width) {
                solve_side_by_side<1>(first + m, step, rows, s.waves_x + m, rest, s.last, s.scale, inverses);
                m += width;
            } else {
                if (!solve_alone(first + m, step, rows, s.lambda(m, row), s, work)) return false;
                ++m;
            }
        }
    }
    return true;
}

template bool solve<double>(const Grid<double>&, const Systems&, void*);
template bool solve<float>(const Grid<float>&, const Systems&, void*);

}  // namespace zyn::pde
