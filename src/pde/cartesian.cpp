// -Δu + q·u = f on a rectangle or a box. Commit multiplies f by the last step squared and brings the given values over
// to its side of the equation; compute transforms along all axes but the last, solves along that, and transforms back.
#include <numbers>

#include "base/export.h"
#include "base/option.h"
#include "pde/solver.h"

namespace zyn::pde {
namespace {

using dft::Direction;

// Indexed by axis for sizes and lengths, by side for types. The numbers have to match the rows of
// the diagnostics, where each axis and each side has its own text.
constexpr int size_codes[] = {0, 1, 11}, length_codes[] = {3, 4, 18}, type_codes[] = {6, 7, 8, 9, 20, 21};

/// The nodes of a side in rows along the lower one of its axes; their given values follow each other in that order.
struct Face {
    Index length[2] = {1, 1}, step[2] = {0, 0};
    Index first, inward;  // in the grid
};

/// An init that refuses a letter leaves this status. The caller may not have filled the handles either.
template <std::size_t count>
void clear_after_refusal(const std::array<zyn_dft_record**, count>& handles, const int64_t* ipar)
{
    // Has to run before a new status is stored, since afterwards nothing tells that init stopped
    // halfway.
    if (ipar[ZYN_PDEPL_STATUS] == ZYN_PDE_IN_PROGRESS) clear(handles);
}

// The caller's pointers for one call. Nothing is kept here between calls: commit and compute share
// only grid, handles, ipar and dpar, and const methods write through them. Node (i, j, k) lies at
// i + (nx + 1)(j + (ny + 1)k). Side 2a is the lower and side 2a + 1 the upper end of axis a, an
// order that given, the types in ipar and the mask all follow.
template <class R, int dims>
struct Problem {
    R* grid;
    std::array<const R*, 2 * dims> given;
    std::array<zyn_dft_record**, dims - 1> handles;
    int64_t* ipar;
    // The first entries are the lengths of the axes after init, and the steps once set_up has
    // divided them.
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
        // The sizes follow from the intervals alone, so compute can build the same layout again
        // and compare it with the stored positions.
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
        // slope() takes any nonzero entry for a slope, even the -1 of a refused letter, so the
        // types have to pass here before it is relied on.
        for (int side = 0; side < sides; ++side)
            if (const int64_t type = ipar[ZYN_PDEPL_SIDES + side]; type != 0 && type != 1)
                return fail(ZYN_PDE_BAD_PARAMETER, type_codes[side]);
        return 0;
    }

    int64_t set_up() const
    {
        if (int64_t status = check_types()) return status;
        int64_t mask = 0;
        // The first side is the highest bit, as in init: a slope at the upper end of x alone gives
        // 0100, or 4, in a rectangle.
        for (int side = 0; side < sides; ++side) mask = 2 * mask + slope(side);
        if (ipar[ZYN_PDEPL_MASK] != mask) return fail(ZYN_PDE_BAD_PARAMETER, dims == 2 ? 10 : 22);
        for (int axis = 0; axis < dims; ++axis) {
            if (dpar[axis] <= 0) return fail(ZYN_PDE_BAD_PARAMETER, length_codes[axis]);
            // From here on the entry is a step: a length of 1 with 4 intervals becomes 0.25. The
            // length is gone, so another set-up needs a new init first.
            dpar[axis] /= static_cast<R>(intervals(axis));
        }

        layout().store(ipar);
        std::array<InnerTransform, dims - 1> transforms;
        for (int axis = 0; axis < last; ++axis) {
            const Table line = axis ? lambda_y : lambda_x;
            table(line, ipar, dpar)[0] = table(line, ipar, dpar)[intervals(axis)] = 0;
            transforms[axis] = {handles[axis], intervals(axis), ends(axis).kind(), line, axis ? 30 : 24};
        }
        if (dpar[ZYN_PDEPL_Q] < 0) report_solver(904, ipar, dpar);
        // The transforms have been given the same tables that the loop below fills, so they are
        // set up first and the eigenvalues then overwrite whatever is there.
        if (int64_t status = set_up_transforms(transforms, ipar, dpar)) return status;

        for (int axis = 0; axis < last; ++axis) {
            // A tiny positive length can underflow to a step of 0 when it is divided, and
            // eigenvalues() divides by the step.
            if (dpar[axis] == 0) return fail(ZYN_PDE_ZERO_STEP, 26);
            const Eigenvalues waves = eigenvalues(axis, ends(axis));
            R* const values = table(axis ? lambda_y : lambda_x, ipar, dpar);
            // Each of a box's two tables carries 1 of the diagonal's 2, while a rectangle's single
            // table carries all of it: with q = 0 its entry for a wave of 0 is 2.
            for (Index m = 0; m <= intervals(axis); ++m) values[m] = static_cast<R>(waves(m) + rest(axis));
        }
        return 0;
    }

    Eigenvalues eigenvalues(int axis, Ends ends) const
    {
        // A second difference over n intervals has the eigenvalues 4 sin²(πm / 2n), hence π / 2n
        // for whole modes. With a value at one end and a slope at the other the modes lie halfway
        // between, and (m + 1/2)π / 2n = (2m + 1)π / 4n, hence π / 4n. The ratio of the steps is
        // there because the equation is multiplied by the last step squared.
        const bool staggered = ends.low != ends.high;
        return {.ratio = static_cast<double>(dpar[last]) / dpar[axis],
                .angle = std::numbers::pi / (staggered ? 4 : 2) / static_cast<double>(intervals(axis)),
                .staggered = staggered};
    }
    /// What a table has beside the eigenvalues: its share of the 2 on the diagonals of the systems along the last axis,
    /// and the first one q times the step squared.
    double rest(int axis) const { return (axis ? 0 : scaled_q()) + 2. / last; }
    double scaled_q() const
    {
        const double h = dpar[last];
        return dpar[ZYN_PDEPL_Q] * h * h;
    }

    /// The table's eigenvalues. Beside the 2 a long wave's has lost digits: it is computed anew, unless the table holds
    /// something else.
    void load_eigenvalues(int axis, double* values) const
    {
        // An example in float with q = 0 on a rectangle: floats just above 2 are 2.4e-7 apart, so
        // a wave of 1e-6 comes back as 9.5e-7. The double computed anew is taken only if it rounds
        // to the very entry stored; an entry that the caller has changed keeps its own value.
        const R* const stored = table(axis ? lambda_y : lambda_x, ipar, dpar);
        const Eigenvalues waves = eigenvalues(axis, masked_ends(axis));
        const double others = rest(axis);
        for (Index m = 0; m <= intervals(axis); ++m) {
            values[m] = stored[m] - others;
            if (values[m] > 2) continue;
            if (const double wave = waves(m); static_cast<R>(wave + others) == stored[m]) values[m] = wave;
        }
    }

    Face face(int side) const
    {
        // With 4 by 3 intervals the upper side of x starts at node 4, goes inward by -1 and has 4
        // nodes that lie 5 apart. The upper side of y starts at node 15, goes inward by -5 and has
        // 5 nodes next to each other.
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
        return f;
    }

    /// change(node, i) for each node of a side, where i is the place of its given value.
    template <class Change>
    void change_side(int side, Change change) const
    {
        const Face f = face(side);
        Index i = 0;
        for (Index v = 0; v < f.length[1]; ++v)
            for (Index u = 0; u < f.length[0]; ++u) change(grid[f.first + u * f.step[0] + v * f.step[1]], i++);
    }

    void fold_slope(int side) const
    {
        const int axis = side / 2;
        const Face f = face(side);
        // Eliminating the node beyond the side through the outward slope leaves 2 · slope / step
        // on the right. Multiplied by h² this gives h² / step as the weight, which is just h along
        // the last axis.
        const R *value = given[side], h = dpar[last], weight = axis == last ? h : h * h / dpar[axis];
        // Twice the slope. In the first and the last row of nodes it is the mean with the row beside them.
        const Index row = dims == 2 ? 1 : f.length[0], last_row = f.length[0] * f.length[1] - row;
        change_side(side, [&](R& node, Index i) {
            // Before the weight, a rectangle's side with five given values g adds g[0] + g[1] to
            // its first node, 2g[i] to the middle ones and g[4] + g[3] to the last. In a box the z
            // sides take no mean, and on the x and y sides the row beside is the one at the
            // neighbouring z.
            const Index other = dims == 3 && axis == last ? i : i < row ? i + row : i >= last_row ? i - row : i;
            node += weight * (value[i] + value[other]);
        });
    }

    void fold_value(int side) const
    {
        // The term of the known node moves to the right-hand side of its neighbour: steps of 0.1
        // along the last axis and 0.2 along this one add 0.25 times the value. The node itself is
        // no unknown and becomes 0.
        const int axis = side / 2;
        const Index inward = face(side).inward;
        const R *value = given[side], ratio = dpar[last] / dpar[axis];
        // A single interval's other end is halved with what it gets here.
        const bool halved = intervals(axis) == 1 && slope(side ^ 1);
        // At an end with a slope the only neighbour counts twice, for itself and for its mirror
        // image beyond the side. The doubled weight is right only together with the halving at the
        // end of fold.
        const R weight = (halved ? 2 : 1) * ratio * ratio;
        change_side(side, [&](R& node, Index i) {
            (&node)[inward] += weight * value[i];
            node = 0;
        });
    }

    void fold() const
    {
        for (int side = 0; side < sides; ++side)
            if (!slope(side)) change_side(side, [](R& node, Index) { node = 0; });
        for (int k = 0; k < sides; ++k) {
            const int side = dims == 2 ? k ^ 2 : k;  // a rectangle's y comes first
            slope(side) ? fold_slope(side) : fold_value(side);
        }
        // Comes after everything that adds to these nodes, since the weights above count on being
        // halved. A node on two slope sides is halved twice, to a quarter; transform_line doubles
        // it again along each transformed axis.
        for (int side = 0; side < sides; ++side)
            if (slope(side)) change_side(side, [](R& node, Index) { node *= R(0.5); });
    }

    int64_t commit() const
    {
        // The status selects which of three stages run: set_up, scaling and folding. Their order
        // is fixed: scaling needs the step that set_up computes, and the weights in fold already
        // contain its square, so what they add must not be scaled again.
        const Stages stages(ipar[ZYN_PDEPL_STATUS]);
        clear_after_refusal(handles, ipar);
        if (!stages.known) return fail(ZYN_PDE_OUT_OF_TURN, 12);
        if (stages.none()) return 0;
        if (stages.set_up) clear(handles);
        if (int64_t status = check_sizes()) return status;
        if (stages.set_up)
            if (int64_t status = set_up()) return status;
        if (stages.scale) {
            const R h = dpar[last];
            // Without set_up in this call the step is whatever the caller has in dpar, and nothing
            // has checked it yet.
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

    /// Here the mask tells the ends of an axis, whatever the sides say.
    Ends masked_ends(int axis) const
    {
        // In a rectangle the mask 4, or 0100, gives (4 >> 2) & 1 = 1 for side 1: a slope at the
        // upper end of x.
        const auto slope = [this](int side) { return (ipar[ZYN_PDEPL_MASK] >> (sides - 1 - side) & 1) != 0; };
        return {slope(2 * axis), slope(2 * axis + 1)};
    }

    Systems systems(double* eigenvalues) const
    {
        double* const x = eigenvalues;
        double* const y = dims == 3 ? x + intervals(0) + 1 : nullptr;
        load_eigenvalues(0, x);
        if (dims == 3) load_eigenvalues(1, y);
        double scale = 1;
        // Makes up for the factor 2n of each pair of transforms: 8 by 4 intervals across a box
        // give 1 / 16 / 8 = 1/128.
        for (int axis = 0; axis < last; ++axis) scale /= static_cast<double>(2 * intervals(axis));
        // A rectangle has one row in each plane, thus 0 intervals there. Slopes at both ends make
        // first_mode 0 and end_mode(0) 1, so exactly that row counts.
        return {.x = masked_ends(0),
                .y = dims == 3 ? masked_ends(1) : Ends{true, true},
                .last = masked_ends(last),
                .waves_x = x,
                .waves_y = y,
                .q = scaled_q(),
                .scale = scale};
    }

    /// All lines along the axes but the last; on the way back in the other order.
    int64_t transform(Direction direction, const Grid<R>& lines, const Systems& s, void* work) const
    {
        for (int k = 0; k < last; ++k) {
            // The way back undoes y before x, so that transform_columns meets modes of x both
            // times and can leave out the columns that hold none.
            const int axis = direction == Direction::forward ? k : last - 1 - k;
            const Transform<R> line = inner_transform(axis, handles[axis], ipar, dpar);
            const int result = axis == 0 ? transform_rows(lines, direction, s.x, line)
                                         : transform_columns(lines, direction, s.x, s.y, line, work);
            if (result) return transform_status(result, ipar + ZYN_PDEPL_TRANSFORM_1);
        }
        return 0;
    }

    /// A status. What it leaves in ipar differs from it after a warning.
    int64_t solve() const
    {
        const int64_t mask = ipar[ZYN_PDEPL_MASK];
        if (mask < 0 || mask >> sides) return fail(ZYN_PDE_BAD_PARAMETER, 13);
        Index longest = 0;
        for (int axis = 0; axis < dims; ++axis) longest = std::max(longest, intervals(axis));
        // The longest axis decides the size. Of the 80 bytes for a point, 16 go to the two tables
        // of eigenvalues, and 64, a cache line, are left for the bundle in transform_columns.
        const SolverWork memory(longest + 1, ipar[ZYN_PDEPL_THREADS]);
        if (!memory.get()) return fail(ZYN_PDE_NO_MEMORY, 27);

        const Grid<R> lines{grid, intervals(0) + 1, dims == 3 ? intervals(1) + 1 : 1, intervals(last) + 1};
        double* const eigenvalues = static_cast<double*>(memory.get());
        void* const work = eigenvalues + 2 * (longest + 1);
        const Systems s = systems(eigenvalues);
        // Written this way round so that a tolerance that is not a number is refused too. This
        // comes before the first transform, while the grid still holds the right-hand side.
        if (s.free() && !(dpar[ZYN_PDEPL_TOLERANCE] >= 0)) return ZYN_PDE_SINGULAR;
        if (int64_t status = transform(Direction::forward, lines, s, work)) return status;
        if (!pde::solve(lines, s, work)) return ZYN_PDE_SINGULAR;
        if (int64_t status = transform(Direction::backward, lines, s, work)) return status;
        if (!s.free()) return 0;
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

        // fold had set these nodes to 0. At a shared corner the later side wins: if x_low and
        // y_low both have values, node (0, 0) of a rectangle ends up with the first one of y_low.
        for (int side = 0; side < sides; ++side)
            if (!slope(side)) change_side(side, [&](R& node, Index i) { node = given[side][i]; });
        if (moved) *status = ZYN_PDE_WARNING;
        ipar[ZYN_PDEPL_STATUS] = moved;
    }
};

template <class R, int dims>
void init(const std::array<const R*, 2 * dims>& bounds, const std::array<const int64_t*, dims>& intervals,
          const char* types, R q, int64_t* ipar, R* dpar, int64_t* status)
{
    // Stays in place when init returns early, and so tells commit and free that the remaining
    // parameters were not filled in.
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
        // -100 outweighs all bits together, at most 15 or 63, so one refused letter keeps the mask
        // negative and check_types fails whatever the other sides are.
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

// The exported functions for one precision. Commit and compute build a Problem for the one call,
// and the order of the sides in its braces is the numbering that the types and the mask go by.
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
    clear_after_refusal(std::array{x_transform}, ipar);
    // fail takes a dpar and free is given none; the texts for 14 and 32 draw their values from
    // ipar alone.
    const double none = 0;
    const int64_t failed = free_transform(x_transform, ipar + ZYN_PDEPL_TRANSFORM_1);
    store(failed ? fail(ZYN_PDE_TRANSFORM_FAILED, 14, ipar, &none) : 0, ipar, status);
}
ZYN_EXPORT void zyn_pdepl_free_helmholtz_3d(zyn_dft_record** x_transform, zyn_dft_record** y_transform, int64_t* ipar,
                                            int64_t* status)
{
    clear_after_refusal(std::array{x_transform, y_transform}, ipar);
    const double none = 0;
    // Both are released before either result is looked at, so a failure with x does not keep y
    // from being released.
    const int64_t x = free_transform(x_transform, ipar + ZYN_PDEPL_TRANSFORM_1);
    const int64_t y = free_transform(y_transform, ipar + ZYN_PDEPL_TRANSFORM_2);
    store(x || y ? fail(ZYN_PDE_TRANSFORM_FAILED, 32, ipar, &none) : 0, ipar, status);
}
