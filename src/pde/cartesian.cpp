// -Δu + q·u = f on a rectangle or a box. Commit multiplies f by the last step squared and brings the given values over
// to its side of the equation; compute transforms along all axes but the last, solves along that, and transforms back.
#include <numbers>

#include "base/export.h"
#include "base/option.h"
#include "pde/solver.h"

namespace zyn::pde {
namespace {

using dft::Direction;

constexpr int size_codes[] = {0, 1, 11}, length_codes[] = {3, 4, 18}, type_codes[] = {6, 7, 8, 9, 20, 21};

/// The nodes of a side, and where their given values lie: node (u, v) has value u + v·length[0].
struct Face {
    Index length[2] = {1, 1}, step[2] = {0, 0};
    Index first, inward;  // in the grid
    int ends = -1;        // the direction along which a slope's first and last value are means of two
};

template <class R, int dims>
struct Problem {
    R* grid;
    std::array<const R*, 2 * dims> given;
    std::array<zyn_dft_record**, dims - 1> handles;
    int64_t* ipar;
    R* dpar;

    static constexpr int last = dims - 1;
    static constexpr int sides = 2 * dims;
    Index intervals(int axis) const { return ipar[ZYN_PDEPL_INTERVALS + axis]; }
    bool slope(int side) const { return ipar[ZYN_PDEPL_SIDES + side]; }
    Ends ends(int axis) const { return {slope(2 * axis), slope(2 * axis + 1)}; }
    int64_t fail(int64_t status, int64_t code) const { return pde::fail(status, code, ipar, dpar); }

    Index nodes() const
    {
        Index count = 1;
        for (int axis = 0; axis < dims; ++axis) count *= intervals(axis) + 1;
        return count;
    }

    Layout layout() const
    {
        const Index x = intervals(0), y = intervals(1);
        return Layout({x + 1, dims == 3 ? y + 1 : 0, 3 * x / 2 + 1, dims == 3 ? 3 * y / 2 + 1 : 0});
    }

    int64_t check_sizes() const
    {
        for (int axis = 0; axis < dims; ++axis)
            if (intervals(axis) < 1) return fail(ZYN_PDE_BAD_PARAMETER, size_codes[axis]);
        return 0;
    }

    int64_t check_types() const
    {
        const int64_t mask = ipar[ZYN_PDEPL_MASK];
        if (mask < 0 || mask >> sides) return fail(ZYN_PDE_BAD_PARAMETER, dims == 2 ? 5 : 19);
        for (int side = 0; side < sides; ++side)
            if (const int64_t type = ipar[ZYN_PDEPL_SIDES + side]; type != 0 && type != 1)
                return fail(ZYN_PDE_BAD_PARAMETER, type_codes[side]);
        return 0;
    }

    int64_t set_up() const
    {
        if (int64_t status = check_types()) return status;
        int64_t mask = 0;
        for (int side = 0; side < sides; ++side) mask = 2 * mask + slope(side);
        if (ipar[ZYN_PDEPL_MASK] != mask) return fail(ZYN_PDE_BAD_PARAMETER, dims == 2 ? 10 : 22);
        for (int axis = 0; axis < dims; ++axis) {
            if (dpar[axis] <= 0) return fail(ZYN_PDE_BAD_PARAMETER, length_codes[axis]);
            dpar[axis] /= static_cast<R>(intervals(axis));
        }

        layout().store(ipar);
        std::array<InnerTransform<R>, dims - 1> transforms;
        for (int axis = 0; axis < last; ++axis) {
            const Table samples = axis ? lambda_y : lambda_x;
            table(samples, ipar, dpar)[0] = table(samples, ipar, dpar)[intervals(axis)] = 0;
            transforms[axis] = {handles[axis], intervals(axis), ends(axis).kind(), samples, axis ? 30 : 24};
        }
        if (dpar[ZYN_PDEPL_Q] < 0) report_solver(904, ipar, dpar);
        if (int64_t status = set_up_transforms(transforms, ipar, dpar)) return status;

        const R h = dpar[last];
        for (int axis = 0; axis < last; ++axis) {
            if (dpar[axis] == 0) return fail(ZYN_PDE_ZERO_STEP, 26);
            const Index n = intervals(axis);
            const bool mixed = ends(axis).low != ends(axis).high;
            const R part = static_cast<R>(std::numbers::pi / (mixed ? 4 : 2)) / static_cast<R>(n);
            const R constant = (axis ? 0 : dpar[ZYN_PDEPL_Q] * h * h) + R(dims == 2 ? 2 : 1);
            fill_eigenvalues(table(axis ? lambda_y : lambda_x, ipar, dpar), n, h / dpar[axis], constant,
                             [=](R m) { return (mixed ? 2 * m + 1 : m) * part; });
        }
        return 0;
    }

    Face face(int side) const
    {
        const int axis = side / 2;
        Face f;
        Index step = 1;
        for (int other = 0, k = 0; other < dims; ++other) {
            if (other == axis) {
                f.first = side % 2 ? intervals(axis) * step : 0;
                f.inward = side % 2 ? -step : step;
            } else {
                f.length[k] = intervals(other) + 1;
                f.step[k++] = step;
            }
            step *= intervals(other) + 1;
        }
        if (axis < 2) f.ends = dims - 2;
        return f;
    }

    template <class Visit>
    void visit(const Face& f, Visit visit) const
    {
        for (Index v = 0; v < f.length[1]; ++v)
            for (Index u = 0; u < f.length[0]; ++u)
                visit(grid[f.first + u * f.step[0] + v * f.step[1]], u + v * f.length[0], f.ends ? v : u);
    }

    void fold_side(int side) const
    {
        const int axis = side / 2;
        const Face f = face(side);
        const R *value = given[side], h = dpar[last], step = dpar[axis];
        if (slope(side)) {
            const R weight = axis == last ? h : h * h / step;
            const Index next = f.ends == 1 ? f.length[0] : 1, end = f.ends < 0 ? 0 : f.length[f.ends] - 1;
            visit(f, [&](R& node, Index i, Index along) {
                const Index other = f.ends < 0 ? i : along == 0 ? i + next : along == end ? i - next : i;
                node += weight * (value[i] + value[other]);
            });
        } else {
            // A single interval's other end is halved with what it gets here.
            const bool halved = intervals(axis) == 1 && slope(side ^ 1);
            const R weight = (halved ? 2 : 1) * (h / step) * (h / step);
            visit(f, [&](R& node, Index i, Index) {
                (&node)[f.inward] += weight * value[i];
                node = 0;
            });
        }
    }

    void fold() const
    {
        for (int side = 0; side < sides; ++side)
            if (!slope(side)) visit(face(side), [](R& node, Index, Index) { node = 0; });
        for (int k = 0; k < dims; ++k) {
            const int axis = dims == 2 ? 1 - k : k;
            fold_side(2 * axis);
            fold_side(2 * axis + 1);
        }
        for (int side = 0; side < sides; ++side)
            if (slope(side)) visit(face(side), [](R& node, Index, Index) { node *= R(0.5); });
    }

    int64_t commit() const
    {
        const Stages stages(ipar[ZYN_PDEPL_STATUS]);
        if (!stages.known) return fail(ZYN_PDE_OUT_OF_TURN, 12);
        if (stages.none()) return 0;
        if (stages.set_up) clear(handles);
        if (int64_t status = check_sizes()) return status;
        if (stages.set_up)
            if (int64_t status = set_up()) return status;
        if (stages.scale) {
            const R h = dpar[last];
            if (!stages.set_up && h <= 0) return fail(ZYN_PDE_BAD_PARAMETER, dims == 2 ? 15 : 33);
            const R square = h * h;
            std::for_each(grid, grid + nodes(), [square](R& f) { f *= square; });
        }
        if (stages.fold) {
            if (!stages.set_up)
                if (int64_t status = check_types()) return status;
            fold();
        }
        return stages.set_up && dpar[ZYN_PDEPL_Q] < 0 ? ZYN_PDE_WARNING : 0;
    }

    /// A status. What it leaves in ipar differs from it after a warning.
    int64_t solve() const
    {
        const int64_t mask = ipar[ZYN_PDEPL_MASK];
        if (mask < 0 || mask >> sides) return fail(ZYN_PDE_BAD_PARAMETER, 13);
        const auto given_slope = [mask](int side) { return (mask >> (sides - 1 - side) & 1) != 0; };
        const auto axis_ends = [&](int axis) { return Ends{given_slope(2 * axis), given_slope(2 * axis + 1)}; };

        Index longest = 0;
        for (int axis = 0; axis < dims; ++axis) longest = std::max(longest, intervals(axis));
        const SolverWork work(longest + 1, ipar[ZYN_PDEPL_THREADS]);
        if (!work.get()) return fail(ZYN_PDE_NO_MEMORY, 27);

        const Grid<R> lines{grid, intervals(0) + 1, dims == 3 ? intervals(1) + 1 : 1, intervals(last) + 1};
        Systems<R> systems{axis_ends(0),
                           dims == 3 ? axis_ends(1) : Ends{true, true},
                           axis_ends(last),
                           table(lambda_x, ipar, dpar),
                           nullptr,
                           1,
                           false};
        R scale = 1;
        for (int axis = 0; axis < last; ++axis) scale /= static_cast<R>(2 * intervals(axis));
        systems.scale = scale;
        R first = systems.lambda_x[0] - 2;
        if constexpr (dims == 3) first += (systems.lambda_y = table(lambda_y, ipar, dpar))[0];
        systems.free = mask == (1 << sides) - 1 && dpar[ZYN_PDEPL_TOLERANCE] >= std::abs(first);

        const Transform<R> x = inner_transform(0, handles[0], ipar, dpar);
        const auto transform = [&](Direction direction) {
            int result = 0;
            const auto along_y = [&] {
                if constexpr (dims == 3)
                    result = transform_columns(lines, direction, systems.x, systems.y,
                                               inner_transform(1, handles[1], ipar, dpar), work.get());
            };
            if (direction == Direction::backward) along_y();
            if (!result) result = transform_rows(lines, direction, systems.x, x);
            if (direction == Direction::forward && !result) along_y();
            return transform_status(result, ipar + ZYN_PDEPL_TRANSFORM_1, dpar);
        };
        if (int64_t status = transform(Direction::forward)) return status;
        if (!pde::solve(lines, systems, work.get())) return ZYN_PDE_SINGULAR;
        if (int64_t status = transform(Direction::backward)) return status;
        if (!systems.free) return 0;
        report_solver(900, ipar, dpar);
        take_out_mean(grid, nodes());
        return dims == 2 && ipar[ZYN_PDEPL_WARNINGS] ? ZYN_PDE_WARNING : 0;
    }

    void compute(int64_t* status) const
    {
        const int64_t before = ipar[ZYN_PDEPL_STATUS];
        if (before != 0 && before != 1) return store(fail(ZYN_PDE_OUT_OF_TURN, 12), ipar, status);
        store(ZYN_PDE_IN_PROGRESS, ipar, status);
        if (int64_t refused = check_sizes()) return store(refused, ipar, status);
        const bool moved = !layout().is_stored(ipar);
        if (moved) report_solver(903, ipar, dpar);
        *status = solve();
        if (*status < 0) return store(*status, ipar, status);

        for (int side = 0; side < sides; ++side)
            if (!slope(side)) visit(face(side), [&](R& node, Index i, Index) { node = given[side][i]; });
        if (moved) *status = ZYN_PDE_WARNING;
        ipar[ZYN_PDEPL_STATUS] = moved;
    }
};

template <class R, int dims>
void init(const std::array<const R*, 2 * dims>& bounds, const std::array<const int64_t*, dims>& intervals,
          const char* types, R q, int64_t* ipar, R* dpar, int64_t* status)
{
    store(ZYN_PDE_IN_PROGRESS, ipar, status);
    ipar[ZYN_PDEPL_ERRORS] = ipar[ZYN_PDEPL_WARNINGS] = 1;
    for (int axis = 0; axis < dims; ++axis) ipar[ZYN_PDEPL_INTERVALS + axis] = *intervals[axis];
    for (int side = 0; side < 2 * dims; ++side) {
        const char type = letter(types + side);
        ipar[ZYN_PDEPL_SIDES + side] = type == 'D' ? 0 : type == 'N' ? 1 : -1;
    }
    int64_t mask = 0;
    for (int side = 0; side < 2 * dims; ++side) {
        const int64_t type = ipar[ZYN_PDEPL_SIDES + side];
        mask += type < 0 ? -100 : type << (2 * dims - 1 - side);
        ipar[ZYN_PDEPL_MASK] = mask;
        if (type < 0 && (side == 3 || side == 5)) return;  // and commit refuses it
    }
    for (int axis = 0; axis < dims; ++axis) dpar[axis] = *bounds[2 * axis + 1] - *bounds[2 * axis];
    dpar[ZYN_PDEPL_Q] = q;
    dpar[ZYN_PDEPL_TOLERANCE] = R(sizeof(R) == 4 && dims == 2 ? 1e-4 : 1e-10);
    ipar[ZYN_PDEPL_PRINTER] = ipar[ZYN_PDEPL_THREADS] = 1;
    store(0, ipar, status);
}

}  // namespace
}  // namespace zyn::pde

using namespace zyn::pde;

#define DEFINE(k, R)                                                                                                  \
    ZYN_EXPORT void zyn_pdepl_##k##_init_helmholtz_2d(const R* ax, const R* bx, const R* ay, const R* by,             \
                                                      const int64_t* nx, const int64_t* ny, const char* types,        \
                                                      const R* q, ZYN_PDEPL_STATE(R))                                 \
    {                                                                                                                 \
        init<R, 2>({ax, bx, ay, by}, {nx, ny}, types, *q, ipar, dpar, status);                                        \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_pdepl_##k##_init_helmholtz_3d(                                                                \
        const R* ax, const R* bx, const R* ay, const R* by, const R* az, const R* bz, const int64_t* nx,              \
        const int64_t* ny, const int64_t* nz, const char* types, const R* q, ZYN_PDEPL_STATE(R))                      \
    {                                                                                                                 \
        init<R, 3>({ax, bx, ay, by, az, bz}, {nx, ny, nz}, types, *q, ipar, dpar, status);                            \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_pdepl_##k##_commit_helmholtz_2d(R* grid, ZYN_PDEPL_SIDES_2D(R), zyn_dft_record** x_transform, \
                                                        ZYN_PDEPL_STATE(R))                                           \
    {                                                                                                                 \
        const Problem<R, 2> problem{grid, {x_low, x_high, y_low, y_high}, {x_transform}, ipar, dpar};                 \
        store(problem.commit(), ipar, status);                                                                        \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_pdepl_##k##_commit_helmholtz_3d(R* grid, ZYN_PDEPL_SIDES_3D(R), zyn_dft_record** x_transform, \
                                                        zyn_dft_record** y_transform, ZYN_PDEPL_STATE(R))             \
    {                                                                                                                 \
        const Problem<R, 3> problem{                                                                                  \
            grid, {x_low, x_high, y_low, y_high, z_low, z_high}, {x_transform, y_transform}, ipar, dpar};             \
        store(problem.commit(), ipar, status);                                                                        \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_pdepl_##k##_helmholtz_2d(R* grid, ZYN_PDEPL_SIDES_2D(R), zyn_dft_record** x_transform,        \
                                                 ZYN_PDEPL_STATE(R))                                                  \
    {                                                                                                                 \
        Problem<R, 2>{grid, {x_low, x_high, y_low, y_high}, {x_transform}, ipar, dpar}.compute(status);               \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_pdepl_##k##_helmholtz_3d(R* grid, ZYN_PDEPL_SIDES_3D(R), zyn_dft_record** x_transform,        \
                                                 zyn_dft_record** y_transform, ZYN_PDEPL_STATE(R))                    \
    {                                                                                                                 \
        Problem<R, 3>{grid, {x_low, x_high, y_low, y_high, z_low, z_high}, {x_transform, y_transform}, ipar, dpar}    \
            .compute(status);                                                                                         \
    }
DEFINE(d, double)
DEFINE(s, float)

ZYN_EXPORT void zyn_pdepl_free_helmholtz_2d(zyn_dft_record** x_transform, int64_t* ipar, int64_t* status)
{
    const double none = 0;
    const int64_t failed = free_transform(x_transform, ipar + ZYN_PDEPL_TRANSFORM_1);
    store(failed ? fail(ZYN_PDE_TRANSFORM_FAILED, 14, ipar, &none) : 0, ipar, status);
}
ZYN_EXPORT void zyn_pdepl_free_helmholtz_3d(zyn_dft_record** x_transform, zyn_dft_record** y_transform, int64_t* ipar,
                                            int64_t* status)
{
    const double none = 0;
    const int64_t x = free_transform(x_transform, ipar + ZYN_PDEPL_TRANSFORM_1);
    const int64_t y = free_transform(y_transform, ipar + ZYN_PDEPL_TRANSFORM_2);
    store(x || y ? fail(ZYN_PDE_TRANSFORM_FAILED, 32, ipar, &none) : 0, ipar, status);
}
