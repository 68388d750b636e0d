// Solvers against the difference equations: any u gives a right-hand side, from which u comes back.
#include <gtest/gtest.h>

#include <algorithm>
#include <array>
#include <cmath>
#include <limits>
#include <numbers>
#include <random>
#include <string>
#include <vector>

#include "zyn/pde.h"

namespace {

// Solves (-Δ + q)u = f on grids whose answer is known beforehand and compares what comes back with
// it. Box holds a rectangle or box, Sphere a part or the whole of a sphere; both pass the same
// ipar, dpar, status and handles through init, commit and solve, and free the handles in their
// destructors. The right-hand side comes from applying the difference equations to random numbers,
// or from a formula. commit and solve work in place, so the array that brings the right-hand side
// in carries the solution out. Entries of ipar and dpar that a test changes are set after init,
// which fills these arrays.
constexpr double pi = std::numbers::pi, pi_half = pi / 2;

// Declared but not defined, so a number type without a CALLS line below does not compile.
template <class R>
struct Calls;
// Pastes the letter k into the names of the library calls, so that the templates below reach the
// double or float version through the type R alone.
#define CALLS(k, R)                                                          \
    template <>                                                              \
    struct Calls<R> {                                                        \
        static constexpr auto init2 = zyn_pdepl_##k##_init_helmholtz_2d;     \
        static constexpr auto init3 = zyn_pdepl_##k##_init_helmholtz_3d;     \
        static constexpr auto commit2 = zyn_pdepl_##k##_commit_helmholtz_2d; \
        static constexpr auto commit3 = zyn_pdepl_##k##_commit_helmholtz_3d; \
        static constexpr auto solve2 = zyn_pdepl_##k##_helmholtz_2d;         \
        static constexpr auto solve3 = zyn_pdepl_##k##_helmholtz_3d;         \
    };
CALLS(d, double)
CALLS(s, float)

/// A box; with dims 2 a rectangle, whose third axis has one node.
template <class R>
struct Box {
    int dims;
    // Intervals along each axis, not nodes: an axis has n + 1 nodes, both ends included.
    std::array<int64_t, 3> n;
    // One letter per side, in the order low x, high x, low y, high y, low z, high z. D gives the
    // value on a side, N its slope.
    std::string types;
    R q;
    // Some tests below write the lengths 1 and 1.5 of the first two axes as plain numbers in
    // eigenvalue(), so these must change together.
    std::array<R, 3> length = {1, R(1.5), R(0.75)};

    // u is the answer to be found. f holds the right-hand side until solve() has overwritten it
    // with the solution.
    std::vector<R> u, f;
    std::array<std::vector<R>, 6> given;
    std::vector<int64_t> ipar = std::vector<int64_t>(ZYN_PDEPL_INTEGERS);
    std::vector<R> dpar;
    // The second handle is used by the calls in three dimensions only.
    zyn_dft_record *x = nullptr, *y = nullptr;
    int64_t status = 0;

    // Fills u with random numbers, then the sides, then f. The order matters, because right_side()
    // reads both u and the slopes in given.
    Box(int dims, std::array<int64_t, 3> n, std::string types, R q) : dims(dims), n(n), types(types), q(q)
    {
        // Seeded from the size, so a grid of given n gets the same numbers in each run.
        std::mt19937 random(static_cast<unsigned>(n[0] + 7 * n[1]));
        std::uniform_real_distribution<R> number(-1, 1);
        // Changes the member only, as the parameter hides it by name. With no intervals the loops
        // over the third axis run once.
        if (dims == 2) this->n[2] = 0;
        dpar.resize(5 * (n[0] + n[1]) + 20);
        // For n = {6, 5, 4} these are 7 · 6 · 5 = 210 nodes, and 7 · 6 = 42 with dims 2.
        u.resize((this->n[0] + 1) * (this->n[1] + 1) * (this->n[2] + 1));
        for (R& value : u) value = number(random);
        f.resize(u.size());
        // A side needs fewer numbers than u has nodes, so this length covers any index from
        // place().
        for (int side = 0; side < 2 * dims; ++side) given[side].resize(u.size());
        each([&](std::array<int64_t, 3> at) {
            // Even sides lie at index 0 of their axis, odd ones at index n. A node on an edge or
            // corner lies on several sides and is entered for each of them.
            for (int side = 0; side < 2 * dims; ++side)
                if (at[side / 2] == (side % 2 ? this->n[side / 2] : 0))
                    given[side][place(side, at)] =
                        types[side] == 'D' ? u[index(at)] : R(0.3) * static_cast<R>(side + 1);  // slopes: constant
        });
        each([&](std::array<int64_t, 3> at) { f[index(at)] = right_side(at); });
    }
    // Runs also when an ASSERT leaves a test early, so the handles are handed back from whatever
    // stage was reached.
    ~Box()
    {
        if (dims == 2)
            zyn_pdepl_free_helmholtz_2d(&x, ipar.data(), &status);
        else
            zyn_pdepl_free_helmholtz_3d(&x, &y, ipar.data(), &status);
    }

    template <class Visit>
    void each(Visit visit) const
    {
        // The first axis runs fastest, so nodes are visited in the order in which index() stores
        // them.
        for (int64_t k = 0; k <= n[2]; ++k)
            for (int64_t j = 0; j <= n[1]; ++j)
                for (int64_t i = 0; i <= n[0]; ++i) visit({i, j, k});
    }
    // With n = {6, 5, 4} the node {1, 2, 3} has index 1 + 7 · (2 + 6 · 3) = 141.
    std::size_t index(std::array<int64_t, 3> at) const { return at[0] + (n[0] + 1) * (at[1] + (n[1] + 1) * at[2]); }
    std::size_t place(int side, std::array<int64_t, 3> at) const
    {
        // a and b are the two axes that lie in the side, the lower one first. For side 3, along y,
        // they are 0 and 2: with n = {6, 5, 4} the node {4, 5, 2} has place 4 + 7 · 2 = 18.
        const int a = side / 2 == 0 ? 1 : 0, b = side / 2 == 2 ? 1 : 2;
        return at[a] + (n[a] + 1) * at[b];
    }

    /// -Δu + q·u. Beyond a side with a slope the values mirror those inside, plus the slope.
    R right_side(std::array<int64_t, 3> at) const
    {
        // Summed in double for float boxes too, so that f is rounded to R only once, at the end.
        double sum = static_cast<double>(q) * u[index(at)];
        for (int axis = 0; axis < dims; ++axis) {
            const double h = length[axis] / static_cast<double>(n[axis]);
            for (int high = 0; high < 2; ++high) {
                auto next = at, mirrored = at;
                next[axis] += high ? 1 : -1;
                mirrored[axis] -= high ? 1 : -1;
                const bool beyond = next[axis] < 0 || next[axis] > n[axis];
                const int side = 2 * axis + high;
                if (beyond && types[side] == 'D') continue;  // given, and not asked for
                // From the central difference (beyond - inside) / 2h = slope, so a slope counts
                // outwards on low and high sides alike. With h = 0.5, a slope of 0.3 and 2 inside,
                // the value beyond is 2 + 2 · 0.5 · 0.3 = 2.3.
                const double value =
                    beyond ? u[index(mirrored)] + 2 * h * given[side][place(side, at)] : u[index(next)];
                // The two neighbours of an axis together give (2u - left - right) / h², the second
                // difference with its sign turned.
                sum += (u[index(at)] - value) / (h * h);
            }
        }
        return static_cast<R>(sum);
    }

    // Lower bounds are 0 on all axes. It may be called again after types has changed, as the test
    // of refusals does.
    void init()
    {
        const R zero = 0;
        if (dims == 2)
            Calls<R>::init2(&zero, &length[0], &zero, &length[1], &n[0], &n[1], types.c_str(), &q, ipar.data(),
                            dpar.data(), &status);
        else
            Calls<R>::init3(&zero, &length[0], &zero, &length[1], &zero, &length[2], &n[0], &n[1], &n[2], types.c_str(),
                            &q, ipar.data(), dpar.data(), &status);
        // Only after init, because init writes to ipar itself.
        ipar[ZYN_PDEPL_ERRORS] = ipar[ZYN_PDEPL_WARNINGS] = 0;
    }
    // Returns the status, which is 1 and not 0 for a negative q even when all is well. f must hold
    // the right-hand side again if a solve has replaced it.
    int64_t commit()
    {
        const auto g = [&](int side) { return given[side].data(); };
        if (dims == 2)
            Calls<R>::commit2(f.data(), g(0), g(1), g(2), g(3), &x, ipar.data(), dpar.data(), &status);
        else
            Calls<R>::commit3(f.data(), g(0), g(1), g(2), g(3), g(4), g(5), &x, &y, ipar.data(), dpar.data(), &status);
        return status;
    }
    // Needs a commit before it. The nodes on the sides are part of the result, and error()
    // compares them too.
    int64_t solve()
    {
        const auto g = [&](int side) { return given[side].data(); };
        if (dims == 2)
            Calls<R>::solve2(f.data(), g(0), g(1), g(2), g(3), &x, ipar.data(), dpar.data(), &status);
        else
            Calls<R>::solve3(f.data(), g(0), g(1), g(2), g(3), g(4), g(5), &x, &y, ipar.data(), dpar.data(), &status);
        return status;
    }
    // The largest distance between f and u after shift has been added to f. A shift is needed
    // where the solution is fixed only up to a constant.
    double error(double shift = 0) const
    {
        double most = 0;
        for (std::size_t i = 0; i < u.size(); ++i) {
            const double off = std::fabs(f[i] - u[i] + shift);
            if (!(off <= most)) most = off;
        }
        return most;
    }
    // A plain average, in which nodes on the sides weigh as much as those inside.
    double mean() const
    {
        double sum = 0;
        for (const R value : u) sum += value;
        return sum / static_cast<double>(u.size());
    }
};

std::string sides(int dims, int mask)
{
    // Bit number side of mask chooses N, so mask 5 with dims 2 gives NDND. Higher bits are
    // ignored: 63 gives slopes on all sides in both two and three dimensions.
    std::string types;
    for (int side = 0; side < 2 * dims; ++side) types += mask >> side & 1 ? 'N' : 'D';
    return types;
}

template <class R>
void check_all_sides(double tolerance)
{
    // Covers 16 kinds of rectangle and 64 of box; less the skipped ones, that makes 188 + 573 =
    // 761 problems per number type.
    for (int dims : {2, 3})
        for (int mask = 0; mask < 1 << 2 * dims; ++mask)
            for (const std::array<int64_t, 3> n : {std::array<int64_t, 3>{6, 5, 4}, {5, 8, 7}, {37, 3, 2}, {4, 1, 1}})
                for (const R q : {R(0), R(0.7), R(-61.7)}) {
                    if (dims == 3 && n[1] == 1) continue;
                    // With slopes alone and q = 0 any constant may be added to u, so it would not
                    // come back as it was. SlopesAloneAndAnyOtherQFixTheConstant and its neighbour
                    // take up that case.
                    if (q == 0 && mask == (1 << 2 * dims) - 1) continue;
                    Box<R> box(dims, n, sides(dims, mask), q);
                    SCOPED_TRACE(box.types + " " + std::to_string(n[0]) + " " + std::to_string(q));
                    box.init();
                    ASSERT_EQ(box.commit(), q < 0);
                    ASSERT_EQ(box.solve(), 0);
                    // A negative q can lie near minus an eigenvalue of the differences, where
                    // rounding errors grow with the solution, hence the wider bound.
                    ASSERT_LT(box.error(), tolerance * (q < 0 ? 100 : 1));
                }
}

TEST(PoissonSolver, SolvesTheDifferenceEquationsForEverySides)
{
    check_all_sides<double>(1e-11);
    // A failing ASSERT leaves only the helper that it stands in, so the float problems run even
    // after a failure in double.
    check_all_sides<float>(5e-5);
}

// The solution for f = 1, homogeneous sides and q = 10. The box's own random u no longer belongs
// to f here, so error() would mean nothing.
template <class R>
std::vector<R> solved_for_ones(const std::string& types)
{
    Box<R> box(2, {300, 200, 0}, types, 10);
    std::fill(box.f.begin(), box.f.end(), R(1));
    for (std::vector<R>& side : box.given) std::fill(side.begin(), side.end(), R(0));
    box.init();
    EXPECT_EQ(box.commit(), 0);
    EXPECT_EQ(box.solve(), 0);
    return box.f;
}

TEST(PoissonSolver, SinglePrecisionKeepsItsDigitsOnFineGrids)
{
    for (const char* types : {"DDDD", "NNNN", "DNND"}) {
        const std::vector<double> expected = solved_for_ones<double>(types);
        const std::vector<float> u = solved_for_ones<float>(types);
        // Compares float with double from the same solver. As -Δu + 10u = 1, u stays at or below
        // about 0.1, so the bound allows about 1e-5 of the largest value.
        for (std::size_t i = 0; i < u.size(); ++i) ASSERT_NEAR(u[i], expected[i], 1e-6) << types << " " << i;
    }
}

TEST(PoissonSolver, SlopesAloneLeaveAConstantFree)
{
    for (int dims : {2, 3}) {
        Box<double> box(dims, {9, 6, 5}, sides(dims, 63), 0);
        box.init();
        ASSERT_EQ(box.commit(), 0);
        ASSERT_EQ(box.solve(), 0);
        // Passing means that the solver returned u less its mean: of all the solutions, the one
        // whose plain average is 0.
        EXPECT_LT(box.error(box.mean()), 1e-12);

        // The same solvable problem with tolerances that no mismatch can meet: no magnitude is
        // below -1, and comparing with NaN yields false.
        for (const double tolerance : {-1., std::numeric_limits<double>::quiet_NaN()}) {
            Box<double> singular(dims, {9, 6, 5}, sides(dims, 63), 0);
            singular.init();
            // Between init, which fills dpar, and commit. commit still succeeds; only solve
            // reports the problem.
            singular.dpar[ZYN_PDEPL_TOLERANCE] = tolerance;
            ASSERT_EQ(singular.commit(), 0);
            EXPECT_EQ(singular.solve(), ZYN_PDE_SINGULAR);
            EXPECT_EQ(singular.ipar[ZYN_PDEPL_STATUS], ZYN_PDE_SINGULAR);
        }
    }
}

template <class R>
void solve_for_a_constant(double tolerance)
{
    // A constant has no differences, so -Δu + qu = 3q with zero slopes has the solution u = 3.
    // With q at 1e-20 the constant hangs on 3e-20 / 1e-20 alone and must not be mistaken for the
    // free one of q = 0.
    for (int dims : {2, 3})
        for (const R q : {R(1e-3), R(1e-20), R(-1e-20), R(-3)}) {
            SCOPED_TRACE(testing::Message() << dims << " dimensions, q " << q);
            // The 50 applies to three dimensions only; the constructor replaces it by 0 for a
            // rectangle.
            Box<R> box(dims, {9, 6, 50}, sides(dims, 63), q);
            std::fill(box.f.begin(), box.f.end(), 3 * q);
            for (std::vector<R>& side : box.given) std::fill(side.begin(), side.end(), R(0));
            box.init();
            // The sign of q decides, not its size: -1e-20 already gives status 1.
            ASSERT_EQ(box.commit(), q < 0);
            ASSERT_EQ(box.solve(), 0);
            for (const R u : box.f) ASSERT_NEAR(u, 3, tolerance);
        }
}

TEST(PoissonSolver, SlopesAloneAndAnyOtherQFixTheConstant)
{
    solve_for_a_constant<double>(1e-13);
    solve_for_a_constant<float>(1e-6);
}

/// Of the longest wave that is not constant.
double eigenvalue(double length, int64_t n)
{
    const double h = length / static_cast<double>(n);
    // For length 1 and n = 64 this is (128 · sin(π / 128))² ≈ 9.868, just below the π² ≈ 9.870 of
    // the continuous wave. It holds for cosines between two slopes and sines between two values
    // alike.
    return std::pow(2 / h * std::sin(pi / static_cast<double>(2 * n)), 2);
}

TEST(PoissonSolver, KeepsTheDigitsOfLongWavesOnFineGrids)
{
    const int64_t n = 50000;
    for (const double q : {1., -3.}) {  // a negative one takes another way
        Box<double> box(2, {3, n, 0}, "NNNN", q);
        // Half a wave along y and constant along x, so its slopes at all four sides are 0.
        const auto wave = [&](std::array<int64_t, 3> at) { return std::cos(pi / n * static_cast<double>(at[1])); };
        for (std::vector<double>& side : box.given) std::fill(side.begin(), side.end(), 0);
        box.each([&](std::array<int64_t, 3> at) {
            box.u[box.index(at)] = 3 + wave(at);
            // From the formula, not from differences of u: with h = 3e-5 the division by h² would
            // raise rounding errors of 1e-16 to about 1e-7. The eigenvalue is about 4.39, so q =
            // -3 keeps clear of it.
            box.f[box.index(at)] = 3 * q + (eigenvalue(1.5, n) + q) * wave(at);
        });
        box.init();
        ASSERT_EQ(box.commit(), q < 0);
        ASSERT_EQ(box.solve(), 0);
        EXPECT_LT(box.error(), 2e-10) << "q " << q;
    }
}

TEST(PoissonSolver, TellsThatAnEigenvalueHasNoSolution)
{
    // The right-hand side comes from random numbers. Each q passed in is negative, hence the 1
    // from commit.
    const auto solve = [](int64_t nx, int64_t ny, const char* types, double q) {
        Box<double> box(2, {nx, ny, 0}, types, q);
        box.init();
        EXPECT_EQ(box.commit(), 1);
        return box.solve();
    };
    // On a rectangle the eigenvalues of both axes add up, so minus their sum makes the equations
    // singular.
    for (const int64_t n : {50, 3})
        EXPECT_EQ(solve(64, n, "DDDD", -eigenvalue(1, 64) - eigenvalue(1.5, n)), ZYN_PDE_SINGULAR) << n;
    // Wave 500 of the 1000 intervals: 4 / h² · sin²(500π / 2000) = 4e6 · 0.5 = 2e6.
    EXPECT_EQ(solve(1000, 10, "DDDD", -2e6 - eigenvalue(1.5, 10)), ZYN_PDE_SINGULAR);  // of a short wave along x
    // Between a slope and a value the longest wave is that of twice the length. Near it u grows much, but exists.
    const double longest = eigenvalue(2 * 1.5, 2 * 1000000);
    for (const double part : {0.9, 0.999, 1.})
        EXPECT_EQ(solve(2, 1000000, "NNND", -part * longest), part < 1 ? 0 : ZYN_PDE_SINGULAR) << part;
}

TEST(PoissonSolver, RepeatsStagesAndRefuses)
{
    Box<double> box(2, {8, 9, 0}, "DNND", 0.5);
    // Kept because solve writes the solution over f.
    const std::vector<double> right = box.f;
    box.init();
    ASSERT_EQ(box.commit(), 0);
    ASSERT_EQ(box.solve(), 0);
    box.f = right;
    box.ipar[ZYN_PDEPL_STATUS] = 9;  // a new right-hand side
    ASSERT_EQ(box.commit(), 0);
    // solve notices the change and returns 1, yet the solution must still be right.
    box.ipar[ZYN_PDEPL_POSITIONS + 1] += 1;  // looked at, but not used
    ASSERT_EQ(box.solve(), 1);
    EXPECT_LT(box.error(), 1e-12);
    box.ipar[ZYN_PDEPL_STATUS] = 2;
    EXPECT_EQ(box.commit(), ZYN_PDE_OUT_OF_TURN);
    EXPECT_EQ(box.solve(), ZYN_PDE_OUT_OF_TURN);
    // Reset before each further case, so that the refusal comes from the entry changed next and
    // not from the stage left behind.
    box.ipar[ZYN_PDEPL_STATUS] = 0;
    box.ipar[ZYN_PDEPL_THREADS] = int64_t{1} << 60;  // a size that wraps
    EXPECT_EQ(box.solve(), ZYN_PDE_NO_MEMORY);
    box.ipar[ZYN_PDEPL_STATUS] = 0;
    box.ipar[ZYN_PDEPL_MASK] = 16;
    EXPECT_EQ(box.solve(), ZYN_PDE_BAD_PARAMETER);

    // The constructor takes any letter but D for a slope, so the box can be built; the refusal is
    // left to the library. A bad first letter shows at commit only, a bad last one already in the
    // status of init.
    Box<double> letter(2, {8, 9, 0}, "XDDD", 0);
    letter.init();
    EXPECT_EQ(letter.status, 0);
    EXPECT_EQ(letter.ipar[ZYN_PDEPL_MASK], -100);
    EXPECT_EQ(letter.commit(), ZYN_PDE_BAD_PARAMETER);
    letter.types = "DDNX";
    for (const bool with_commit : {true, false}) {
        letter.init();
        EXPECT_EQ(letter.status, ZYN_PDE_IN_PROGRESS);
        EXPECT_EQ(letter.ipar[ZYN_PDEPL_MASK], -98);
        // An address that is not null but cannot be read, so a call that followed it would crash
        // instead of returning its code.
        letter.x = reinterpret_cast<zyn_dft_record*>(8);  // nothing has filled the handle yet
        if (with_commit) {
            EXPECT_EQ(letter.commit(), ZYN_PDE_OUT_OF_TURN);
        }
        zyn_pdepl_free_helmholtz_2d(&letter.x, letter.ipar.data(), &letter.status);
        EXPECT_EQ(letter.status, ZYN_PDE_TRANSFORM_FAILED);
    }
}

/// A problem on the sphere; ring: all around.
struct Sphere {
    bool ring;
    int64_t n_lon, n_lat, status = 0;
    double lon_b, lat_a, lat_b, q;
    std::vector<int64_t> ipar = std::vector<int64_t>(ZYN_PDEPL_INTEGERS);
    // Built from n_lon and n_lat, which must stay declared above it, since members are initialized
    // in the order of their declaration. For 24 by 20 intervals it has 60 + 20 + 12 = 92 numbers.
    std::vector<double> dpar = std::vector<double>(5 * n_lon / 2 + n_lat + 12);
    zyn_dft_record *first = nullptr, *second = nullptr;

    // Calls init at once, so a test changes ipar and dpar after construction and before commit.
    // Longitudes run from 0 to 2π for a ring and to π otherwise.
    Sphere(bool ring, int64_t n_lon, int64_t n_lat, double lat_a, double lat_b, double q)
        : ring(ring), n_lon(n_lon), n_lat(n_lat), lon_b(ring ? 2 * pi : pi), lat_a(lat_a), lat_b(lat_b), q(q)
    {
        const double lon_a = 0;
        (ring ? zyn_pdepl_d_init_sph_p : zyn_pdepl_d_init_sph_np)(&lon_a, &lon_b, &lat_a, &lat_b, &n_lon, &n_lat, &q,
                                                                  ipar.data(), dpar.data(), &status);
    }
    ~Sphere()
    {
        if (ring)
            zyn_pdepl_free_sph_p(&first, &second, ipar.data(), &status);
        else
            zyn_pdepl_free_sph_np(&first, ipar.data(), &status);
        // EXPECT, because the ASSERT macros cannot stand in a destructor. It applies after refused
        // calls too.
        EXPECT_EQ(status, 0);
    }
    std::size_t nodes() const { return (n_lon + 1) * (n_lat + 1); }
    // An angle from the pole, 0 to π over the globe. j may be fractional, which gives the angles
    // halfway between two rows.
    double lat(double j) const { return lat_a + (lat_b - lat_a) * j / static_cast<double>(n_lat); }
    // Scales f in place; solve() expects the array as this call left it.
    int64_t commit(std::vector<double>& f)
    {
        if (ring)
            zyn_pdepl_d_commit_sph_p(f.data(), &first, &second, ipar.data(), dpar.data(), &status);
        else
            zyn_pdepl_d_commit_sph_np(f.data(), &first, ipar.data(), dpar.data(), &status);
        return status;
    }
    int64_t solve(std::vector<double>& f)
    {
        if (ring)
            zyn_pdepl_d_sph_p(f.data(), &first, &second, ipar.data(), dpar.data(), &status);
        else
            zyn_pdepl_d_sph_np(f.data(), &first, ipar.data(), dpar.data(), &status);
        return status;
    }
};

/// A known solution.
struct SphereCase {
    const char* what;
    bool ring;
    double lat_a, lat_b, q;
    // Plain function pointers, which only lambdas without captures convert to.
    double (*u)(double lon, double lat);
    double (*laplacian)(double lon, double lat);  // -Δu
    // What solve must return; anything but 0 also tells solve_sphere that the constant is free.
    int64_t status;
};

/// The largest error. again: with a second commit for a new right-hand side.
double solve_sphere(const SphereCase& c, int64_t n_lon, int64_t n_lat, bool again)
{
    Sphere sphere(c.ring, n_lon, n_lat, c.lat_a, c.lat_b, c.q);
    std::vector<double> f(sphere.nodes()), u(f.size());
    for (int64_t j = 0, at = 0; j <= n_lat; ++j)
        for (int64_t i = 0; i <= n_lon; ++i, ++at) {
            const double lon = sphere.lon_b * static_cast<double>(i) / static_cast<double>(n_lon);
            const double lat = sphere.lat(static_cast<double>(j));
            u[at] = c.u(lon, lat);
            f[at] = c.laplacian(lon, lat) + c.q * u[at];
        }
    // commit changes f, so a second round needs the untouched numbers.
    const std::vector<double> right = f;
    sphere.ipar[ZYN_PDEPL_PRINTER] = 0;
    EXPECT_EQ(sphere.commit(f), 0);
    if (again) {
        f = right;
        sphere.dpar[ZYN_PDEPL_Q] = c.q;
        sphere.ipar[ZYN_PDEPL_STATUS] = 9;
        EXPECT_EQ(sphere.commit(f), 0);
    }
    // Started after commit, so it catches the output of solve alone: a message must appear exactly
    // when the status is not 0.
    testing::internal::CaptureStdout();
    EXPECT_EQ(sphere.solve(f), c.status);
    EXPECT_EQ(testing::internal::GetCapturedStdout().empty(), c.status == 0);
    EXPECT_EQ(sphere.ipar[ZYN_PDEPL_STATUS], c.status);
    double shift = 0, most = 0;
    // With a free constant, f is lifted by the mean of u before the two are compared.
    if (c.status)
        for (const double value : u) shift += value / static_cast<double>(u.size());
    for (std::size_t i = 0; i < u.size(); ++i) most = std::max(most, std::fabs(f[i] + shift - u[i]));
    return most;
}

TEST(PoissonSolver, ConvergesOnTheSphere)
{
    // cos t is an eigenfunction of -Δ on the sphere with eigenvalue 1 · 2 = 2, and sin p sin t cos
    // t one with 2 · 3 = 6, hence the factors below.
    const auto zonal = [](double, double t) { return std::cos(t); };
    const auto zonal2 = [](double, double t) { return 2 * std::cos(t); };
    const auto tesseral = [](double p, double t) { return std::sin(p) * std::sin(t) * std::cos(t); };
    const auto tesseral6 = [](double p, double t) { return 6 * std::sin(p) * std::sin(t) * std::cos(t); };
    // In the band and the patch u is 0 at each edge. f holds the right-hand side there as well, so
    // no edge values are handed over.
    const SphereCase cases[] = {
        {"globe, free constant", true, 0, pi, 0, zonal, zonal2, 1},
        {"globe, a small q", true, 0, pi, 1e-9, [](double, double t) { return 3 + std::cos(t); }, zonal2, 0},
        {"globe, all waves", true, 0, pi, 3, tesseral, tesseral6, 0},
        {"band, no constant taken out", true, 0.5, pi / 2, 0,
         [](double, double t) { return (t - 0.5) * (pi_half - t); },
         [](double, double t) { return 2 - std::cos(t) / std::sin(t) * (pi_half + 0.5 - 2 * t); }, 0},
        {"patch", false, 0, pi / 2, 1, tesseral, tesseral6, 0},
    };
    for (const SphereCase& c : cases) {
        SCOPED_TRACE(c.what);
        // Halving both steps divides an error of second order by about 4; the check below asks for
        // 3. The fine grid also takes the way through a second commit.
        const double coarse = solve_sphere(c, 24, 20, false), fine = solve_sphere(c, 48, 40, true);
        EXPECT_LT(coarse, 0.02);
        EXPECT_LT(fine, coarse / 3);
    }
}

TEST(PoissonSolver, SolvesTheDifferenceEquationsOnTheSphere)
{
    const int64_t n = 30, rows = 12;
    std::mt19937 random(1);
    std::uniform_real_distribution<double> number(-1, 1);
    for (const bool ring : {false, true})
        for (const double q : {0., 1., -0.7}) {  // a negative one takes another way
            SCOPED_TRACE(testing::Message() << "ring " << ring << ", q " << q);
            Sphere sphere(ring, n, rows, 0.3, 1.9, q);
            sphere.ipar[ZYN_PDEPL_WARNINGS] = 0;
            std::vector<double> u(sphere.nodes());
            for (double& f : u) f = number(random);
            // On a ring the first and last longitude are the same meridian, so both columns need
            // the same numbers.
            for (int64_t j = 0; j <= rows; ++j) u[j * (n + 1) + n] = u[j * (n + 1)];
            sphere.commit(u);
            const std::vector<double> right = u;  // times h² sin θ
            ASSERT_EQ(sphere.solve(u), 0);

            // ratio is the latitude step over the longitude step: 4 / 2π ≈ 0.64 for the ring and 4
            // / π ≈ 1.27 otherwise.
            const double h = sphere.lat(1) - sphere.lat(0), ratio = h * n / sphere.lon_b;
            const auto sine = [&](double row) { return std::sin(sphere.lat(row)); };
            for (int64_t j = 1; j < rows; ++j)
                for (int64_t i = 1; i < n; ++i) {
                    const double *at = &u[j * (n + 1) + i], y = static_cast<double>(j);
                    // The equation times h² sin θ, the scale that commit gave the right-hand side.
                    // The flow between rows takes the sine halfway between them, and the stride of
                    // a row is n + 1.
                    const double left = ratio * ratio / sine(y) * (2 * at[0] - at[-1] - at[1]) +
                                        sine(y - 0.5) * (at[0] - at[-n - 1]) + sine(y + 0.5) * (at[0] - at[n + 1]) +
                                        q * h * h * sine(y) * at[0];
                    ASSERT_NEAR(left, right[j * (n + 1) + i], 1e-12) << i << ", " << j;
                }
        }
}

TEST(PoissonSolver, RefusesAnOddNumberOfLongitudesAtEveryStage)
{
    Sphere sphere(true, 6, 4, 1, 2, 0);
    std::vector<double> f(sphere.nodes());
    ASSERT_EQ(sphere.commit(f), 0);
    sphere.ipar[ZYN_PDEPL_ERRORS] = 0;
    // Set behind the back of init, which saw an even 6, so commit has to check the number itself.
    sphere.ipar[ZYN_PDEPL_INTERVALS] = 5;
    for (const int64_t stages : {9, 99, 909}) {
        // Set anew in each round, as the refused commit before it ended with another status.
        sphere.ipar[ZYN_PDEPL_STATUS] = stages;
        EXPECT_EQ(sphere.commit(f), ZYN_PDE_BAD_PARAMETER) << stages;
    }
}

TEST(PoissonSolver, PrintsWhatACodeMeans)
{
    // All ones, so an entry that shows up in a message without having been set reads 1.
    std::vector<int64_t> ipar(ZYN_PDEPL_INTEGERS, 1);
    const double dpar[5] = {-2.5};
    const auto printed = [&](int64_t code) {
        testing::internal::CaptureStdout();
        zyn_pdepl_d_pl_print_diagnostics_c(&code, ipar.data(), dpar, "");
        return testing::internal::GetCapturedStdout();
    };
    // The lambda holds ipar by reference, so the change reaches the calls below.
    ipar[10] = -7;
    EXPECT_EQ(printed(0),
              " Poisson library\nError:\nthe number of intervals in x, nx, must be above 0, but is -7\n\n\n\n\n");
    EXPECT_NE(printed(3).find("but is -2.5\n"), std::string::npos);
    EXPECT_NE(printed(22).find("disagree: 1 1 1 1 1 1 1\n"), std::string::npos);
    EXPECT_EQ(printed(33), " Poisson library\nWarning:\nunknown code\n\n\n\n");
}

}  // namespace
