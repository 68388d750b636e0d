// -Δu + q·u = f on the sphere, over longitude and the angle θ from the pole. Multiplied by sin θ and the step squared,
// each wave in longitude leaves a tridiagonal system in θ.
#include <numbers>

#include "base/export.h"
#include "pde/solver.h"

namespace zyn::pde {
namespace {

using dft::Direction;

/// On a patch one handle; all around two: sines, and cosines.
template <class R, bool ring>
struct Sphere {
    // Rows of longitudes() + 1 numbers, one row for each of the latitudes() + 1 values of θ. Holds
    // f before commit and u after a successful compute.
    R* grid;
    std::array<zyn_dft_record**, ring ? 2 : 1> handles;
    int64_t* ipar;
    R* dpar;

    // Intervals, not points: along the axis there is one point more.
    Index longitudes() const { return ipar[ZYN_PDEPL_INTERVALS]; }
    Index latitudes() const { return ipar[ZYN_PDEPL_INTERVALS + 1]; }
    int64_t fail(int64_t status, int64_t code) const { return pde::fail(status, code, ipar, dpar); }

    // Lengths depend on nothing but the two sizes, so compute can derive the places again and
    // compare. A ring's two transforms have half the length: for 8 longitudes and 4 latitudes the
    // tables take 10, 6, 7 and 7 numbers, while a patch needs 10, 6 and 13.
    Layout layout() const
    {
        const Index n = longitudes(), transform = 3 * n / (ring ? 4 : 2) + 1;
        return Layout({n + 2, latitudes() + 2, transform, ring ? transform : 0});
    }

    // Both commit and compute ask this, since the sizes lie in the caller's ipar and may change in
    // between. A size of 0 would end up as a divisor of the steps.
    int64_t check_sizes() const
    {
        if (longitudes() < 1) return fail(ZYN_PDE_BAD_PARAMETER, 10000);
        if (latitudes() < 1) return fail(ZYN_PDE_BAD_PARAMETER, 10001);
        return 0;
    }

    // The order matters, because later steps overwrite what earlier ones read: the transforms are
    // committed while the eigenvalue table has zeros at its ends, the sines are taken while
    // dpar[1] is still the whole range of θ, and the eigenvalues come last, from the finished
    // steps.
    int64_t set_up() const
    {
        const Index n = longitudes();
        if (ipar[ZYN_PDEPL_WARNINGS] != 0 && ipar[ZYN_PDEPL_WARNINGS] != 1) return fail(ZYN_PDE_BAD_PARAMETER, 10009);
        // Layout::store passes over tables that do not exist, so old places of a second transform
        // would otherwise stay in ipar.
        if (!ring) ipar[ZYN_PDEPL_POSITIONS + 6] = ipar[ZYN_PDEPL_POSITIONS + 7] = 0;
        layout().store(ipar);
        R *const eigenvalues = table(lambda, ipar, dpar), *const sines = table(sines_of_latitudes, ipar, dpar);
        const Index size = ring ? n / 2 : n;
        eigenvalues[0] = eigenvalues[size] = eigenvalues[size + 1] = 0;
        if (dpar[ZYN_PDEPL_Q] < 0) report_solver(10904, ipar, dpar);
        std::array<InnerTransform, ring ? 2 : 1> transforms;
        transforms[0] = {handles[0], size, ZYN_PDETT_SINE, lambda, 10024};
        if constexpr (ring) transforms[1] = {handles[1], size, ZYN_PDETT_COSINE, lambda, 10030};
        if (int64_t status = set_up_transforms(transforms, ipar, dpar)) return status;

        // From the last latitude back to the first one, as rounding leaves it: the sines' last bits hang on that.
        const double start = dpar[2], step = (start + dpar[1] - start) / static_cast<double>(latitudes());
        // For 4 intervals from 0 to π the sines are 0, 0.707, 1, 0.707 and, through rounding, a
        // tiny number instead of 0 at the far pole.
        for (Index j = 0; j <= latitudes(); ++j)
            sines[j] = static_cast<R>(std::sin(start + static_cast<double>(j) * step));
        // The ranges that init left in dpar become steps in place. Running the set-up again
        // therefore needs the ranges written anew, or they are divided twice.
        for (int axis = 0; axis < 2; ++axis) {
            if (dpar[axis] <= 0) return fail(ZYN_PDE_BAD_PARAMETER, 10003 + axis);
            dpar[axis] /= static_cast<R>(ipar[ZYN_PDEPL_INTERVALS + axis]);
        }
        // A range above 0 can still underflow to 0 in the division, and the ratio below divides by
        // it.
        if (dpar[0] == 0) return fail(ZYN_PDE_ZERO_STEP, 10026);
        // The ratio is the step in θ over that in longitude, which brings in the squared step of
        // the scaled equation. With equal steps and n = 4, a ring has 0, 2, 4, 2, 0 up to
        // rounding, and a patch has (2 sin(π/4))² = 2 for mode 2.
        const Eigenvalues exact{.ratio = static_cast<double>(dpar[1]) / dpar[0],
                                .angle = std::numbers::pi / (ring ? 1 : 2) / static_cast<double>(n)};
        for (Index m = 0; m <= n; ++m) eigenvalues[m] = static_cast<R>(exact(m));
        return 0;
    }

    // The status slot of ipar serves as the stage code on entry: 0 runs everything, 990 the set-up
    // alone, 99 the scaling alone, 999 nothing. Folding has no work of its own on the sphere.
    int64_t commit() const
    {
        const Stages stages(ipar[ZYN_PDEPL_STATUS]);
        if (!stages.known) return fail(ZYN_PDE_OUT_OF_TURN, 10012);
        if (stages.none()) return 0;
        // Comes before the checks of the sizes, so a set-up refused there has already done this.
        // Without the set-up stage the handles of the earlier commit stay in use.
        if (stages.set_up) clear(handles);
        if (int64_t status = check_sizes()) return status;
        // A ring's transforms have n/2 intervals, which an odd n would cut short.
        if (ring && longitudes() % 2) return fail(ZYN_PDE_BAD_PARAMETER, 10202);
        // Tied to the set-up: a later commit that merely scales returns 0 for a negative q too.
        const bool negative = stages.set_up && dpar[ZYN_PDEPL_Q] < 0;
        if (stages.set_up)
            if (int64_t status = set_up()) return status;
        if (stages.scale) {
            // Without the set-up nothing in this call has looked at the steps yet.
            if (!stages.set_up && dpar[1] <= 0) return fail(ZYN_PDE_BAD_PARAMETER, 10015);
            if (dpar[0] == 0) return fail(ZYN_PDE_ZERO_STEP, 10016);
            const R square = dpar[1] * dpar[1], *sines = table(sines_of_latitudes, ipar, dpar);
            // Scaling multiplies in place, so it expects an unscaled q and f: with a step of 0.1,
            // q = 2 becomes 0.02, and a second run would make it 0.0002.
            dpar[ZYN_PDEPL_Q] *= square;
            const Index columns = longitudes() + 1;
            // At a pole the sine wipes out f, or nearly so; the solver for the whole sphere
            // estimates it there from the neighbouring latitudes.
            for (Index j = 0; j <= latitudes(); ++j)
                for (Index i = 0; i < columns; ++i) grid[j * columns + i] *= sines[j] * square;
        }
        return negative ? ZYN_PDE_WARNING : 0;
    }

    // Transforms along the longitude, solves one system in θ for each mode, and transforms back,
    // all within the grid. A failure after the first transform leaves no usable f behind.
    int64_t solve() const
    {
        const Index n = longitudes();
        // One block, used in turn by the transforms and the systems, hence the longer of the two
        // axes.
        const SolverWork work(std::max(n, latitudes()) + 1, ipar[ZYN_PDEPL_THREADS]);
        if (!work.get()) return fail(ZYN_PDE_NO_MEMORY, 10027);
        const Grid<R> lines{grid, n + 1, 1, latitudes() + 1};
        const bool globe = ring && ipar[ZYN_PDEPL_MASK] == 0;
        const R q = dpar[ZYN_PDEPL_Q];
        // Over the whole sphere with q = 0, any constant can be added to u, so the solution is not
        // unique.
        const bool free = globe && q == 0;
        // Written as a negation so that NaN is refused like a negative tolerance. Beyond its sign,
        // the value has no say here.
        if (free && !(dpar[ZYN_PDEPL_TOLERANCE] >= 0)) return ZYN_PDE_SINGULAR;
        // A patch starts at mode 1, since its sines have no mode 0; end_mode itself is left out.
        // The scale makes up for the growth over both transforms, 2n for a patch and n for a ring
        // of half the length: 1/16 and 1/8 for n = 8.
        const SphereSystems<R> systems{.first_mode = !ring,
                                       .end_mode = n,
                                       .globe = globe,
                                       .sines = table(sines_of_latitudes, ipar, dpar),
                                       .eigenvalues = table(lambda, ipar, dpar),
                                       .q = q,
                                       .start = dpar[2],
                                       .step = dpar[1],
                                       .scale = R(1) / static_cast<R>(ring ? n : 2 * n)};

        const auto transform = [&](Direction direction) {
            const Transform<R> sines = inner_transform(false, handles[0], ipar, dpar);
            int result;
            if constexpr (ring) {
                const Transform<R> cosines = inner_transform(true, handles[1], ipar, dpar);
                result = transform_rings(lines, direction, cosines, sines, work.get());
            } else {
                result = transform_rows(lines, direction, Ends{false, false}, sines);
            }
            return transform_status(result, ipar + ZYN_PDEPL_TRANSFORM_1);
        };
        if (int64_t status = transform(Direction::forward)) return status;
        if (!pde::solve(lines, systems, work.get())) return ZYN_PDE_SINGULAR;
        if (int64_t status = transform(Direction::backward)) return status;
        // The systems run over modes 1 to n - 1 and set the first and last latitudes to 0; the two
        // outer meridians get their boundary value here.
        if (!ring)
            for (Index j = 0; j <= latitudes(); ++j) grid[j * (n + 1)] = grid[j * (n + 1) + n] = 0;
        if (!free) return 0;
        report_solver(10900, ipar, dpar);
        // A plain mean over all points of the grid, without weights for area; the closing meridian
        // and the rows at the poles count in full.
        take_out_mean(grid, (n + 1) * (latitudes() + 1));
        return ipar[ZYN_PDEPL_WARNINGS] != 0;  // a warning
    }

    // Needs a commit that ended with 0 or with a warning, 1; other states are refused before the
    // grid is touched.
    int64_t compute(int64_t* status) const
    {
        const int64_t before = ipar[ZYN_PDEPL_STATUS];
        if (before != 0 && before != 1) return fail(ZYN_PDE_OUT_OF_TURN, 10012);
        // Replaces the old outcome while the work goes on; the exported function stores the final
        // one.
        store(ZYN_PDE_IN_PROGRESS, ipar, status);
        if (int64_t refused = check_sizes()) return refused;
        // Differing places do not stop the solver, which goes on reading the tables where ipar
        // says they are. A failure or a warning from solve takes precedence over this warning.
        const bool moved = !layout().is_stored(ipar);
        if (moved) report_solver(10903, ipar, dpar);
        const int64_t result = solve();
        return moved && !result ? int64_t{ZYN_PDE_WARNING} : result;
    }
};

template <class R>
void init(bool ring, const R* lon_a, const R* lon_b, const R* lat_a, const R* lat_b, const int64_t* n_lon,
          const int64_t* n_lat, const R* q, int64_t* ipar, R* dpar, int64_t* status)
{
    // How far the ends may lie from 0 and π and still count as poles. An end at 3.14159 is off by
    // about 2.7e-6: a pole in single precision, but not in double.
    constexpr R near = R(sizeof(R) == 8 ? 1e-10 : 1e-4);
    const bool globe = ring && std::abs(*lat_a) <= near && std::abs(std::numbers::pi_v<R> - *lat_b) <= near;
    ipar[ZYN_PDEPL_ERRORS] = ipar[ZYN_PDEPL_WARNINGS] = 1;
    ipar[ZYN_PDEPL_MASK] = !globe;
    ipar[ZYN_PDEPL_INTERVALS] = *n_lon;
    ipar[ZYN_PDEPL_INTERVALS + 1] = *n_lat;
    // Ranges for now; commit checks them and turns them into steps. Nothing is refused here, so
    // wrong sizes come to light there.
    dpar[0] = *lon_b - *lon_a;
    dpar[1] = *lat_b - *lat_a;
    dpar[2] = *lat_a;
    dpar[ZYN_PDEPL_Q] = *q;
    dpar[ZYN_PDEPL_TOLERANCE] = near;
    ipar[ZYN_PDEPL_PRINTER] = ipar[ZYN_PDEPL_THREADS] = 1;
    store(0, ipar, status);
}

int64_t free_one(zyn_dft_record** handle, int64_t section, int64_t code, int64_t* ipar)
{
    // The free functions get no dpar, so a single zero takes its place for the message.
    const double none = 0;
    return free_transform(handle, ipar + section) ? fail(ZYN_PDE_TRANSFORM_FAILED, code, ipar, &none) : 0;
}

}  // namespace
}  // namespace zyn::pde

using namespace zyn::pde;

// A Sphere lasts for one call; what must survive lies in ipar, dpar and the handles. Since the
// outcome goes to the slot of the stage code, a further commit after 0 runs every stage unless the
// caller writes another code first.
#define DEFINE(k, R)                                                                                                \
    ZYN_EXPORT void zyn_pdepl_##k##_init_sph_np(const R* lon_a, const R* lon_b, const R* lat_a, const R* lat_b,     \
                                                const int64_t* n_lon, const int64_t* n_lat, const R* q,             \
                                                ZYN_PDEPL_STATE(R))                                                 \
    {                                                                                                               \
        init(false, lon_a, lon_b, lat_a, lat_b, n_lon, n_lat, q, ipar, dpar, status);                               \
    }                                                                                                               \
    ZYN_EXPORT void zyn_pdepl_##k##_init_sph_p(const R* lon_a, const R* lon_b, const R* lat_a, const R* lat_b,      \
                                               const int64_t* n_lon, const int64_t* n_lat, const R* q,              \
                                               ZYN_PDEPL_STATE(R))                                                  \
    {                                                                                                               \
        init(true, lon_a, lon_b, lat_a, lat_b, n_lon, n_lat, q, ipar, dpar, status);                                \
    }                                                                                                               \
    ZYN_EXPORT void zyn_pdepl_##k##_commit_sph_np(R* grid, zyn_dft_record** transform, ZYN_PDEPL_STATE(R))          \
    {                                                                                                               \
        store(Sphere<R, false>{grid, {transform}, ipar, dpar}.commit(), ipar, status);                              \
    }                                                                                                               \
    ZYN_EXPORT void zyn_pdepl_##k##_commit_sph_p(R* grid, zyn_dft_record** transform1, zyn_dft_record** transform2, \
                                                 ZYN_PDEPL_STATE(R))                                                \
    {                                                                                                               \
        store(Sphere<R, true>{grid, {transform1, transform2}, ipar, dpar}.commit(), ipar, status);                  \
    }                                                                                                               \
    ZYN_EXPORT void zyn_pdepl_##k##_sph_np(R* grid, zyn_dft_record** transform, ZYN_PDEPL_STATE(R))                 \
    {                                                                                                               \
        store(Sphere<R, false>{grid, {transform}, ipar, dpar}.compute(status), ipar, status);                       \
    }                                                                                                               \
    ZYN_EXPORT void zyn_pdepl_##k##_sph_p(R* grid, zyn_dft_record** transform1, zyn_dft_record** transform2,        \
                                          ZYN_PDEPL_STATE(R))                                                       \
    {                                                                                                               \
        store(Sphere<R, true>{grid, {transform1, transform2}, ipar, dpar}.compute(status), ipar, status);           \
    }
DEFINE(d, double)
DEFINE(s, float)

ZYN_EXPORT void zyn_pdepl_free_sph_np(zyn_dft_record** transform, int64_t* ipar, int64_t* status)
{
    store(free_one(transform, ZYN_PDEPL_TRANSFORM_1, 10014, ipar), ipar, status);
}
ZYN_EXPORT void zyn_pdepl_free_sph_p(zyn_dft_record** transform1, zyn_dft_record** transform2, int64_t* ipar,
                                     int64_t* status)
{
    int64_t result = free_one(transform1, ZYN_PDEPL_TRANSFORM_1, 10014, ipar);
    // After a failure the second handle is left alone, and the status is that of the first.
    if (!result) result = free_one(transform2, ZYN_PDEPL_TRANSFORM_2, 10032, ipar);
    store(result, ipar, status);
}
