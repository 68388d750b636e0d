/*
 * Checks triangular and diagonal solves with a matrix in diagonal storage. Triangular kernels
 * don't search for their diagonals: a finder first reports the places of the triangle, and these
 * are handed on to the kernel, so the finders are tested on their own and then used in every
 * triangular check of the name lists. Systems come from a few schemes of distances, and solutions
 * are judged by the shared check_solution. The remaining tests use tiny systems to pin the order
 * of subtractions, quotients near the limits of the number range and repeated main diagonals.
 */
#include <array>
#include <cmath>
#include <tuple>

#include "spblas/checks.h"
#include "spblas/dia/matrix.h"
#include "zyn/spblas_dia.h"

using namespace testing_support;

namespace {

/// Where the finder of a kernel sees its diagonals: dfirst, dlast, tfirst, tlast, missing.
template <class Int>
std::array<Int, 5> find(Letters k, const std::vector<Int>& distances)
{
    const Int n = distances.size();
    std::array<Int, 5> found;
    const auto call = [&](auto lower_stored, auto lower_unit, auto upper_stored, auto upper_unit) {
        // Only the triangle and diagonal letters pick a finder; the other letters of the name play
        // no part.
        const bool lower = k.triangle == 'l', unit = k.diagonal == 'u';
        (lower  ? unit ? lower_unit : lower_stored
         : unit ? upper_unit
                : upper_stored)(distances.data(), &n, &found[0], &found[1], &found[2], &found[3], &found[4]);
    };
    // 64-bit and 32-bit integers have finders of their own, and only the branch that fits Int can
    // compile.
    if constexpr (sizeof(Int) == 8)
        call(zyn_spblas_find_diag_par_ln, zyn_spblas_find_diag_par_lu, zyn_spblas_find_diag_par_un,
             zyn_spblas_find_diag_par_uu);
    else
        call(zyn_spblas_lp64_find_diag_par_ln, zyn_spblas_lp64_find_diag_par_lu, zyn_spblas_lp64_find_diag_par_un,
             zyn_spblas_lp64_find_diag_par_uu);
    return found;
}

TEST(DiaSolves, FindersSeeTheTriangle)
{
    using Found = std::array<std::int64_t, 5>;
    // Places count from 1 and distances ascend, so each triangle is one range. In the first case
    // the lower one has its off-diagonals at places 1 to 2 and reaches the main diagonal at 3. A
    // first place behind the last, as in 1, 0, means no off-diagonals. Missing is -1 where
    // distance 0 is needed but not stored; with ones on the diagonal it stays 0.
    const std::tuple<std::vector<std::int64_t>, Found, Found, Found, Found> cases[] = {
        {{-3, -1, 0, 2}, {1, 2, 1, 3, 0}, {1, 2, 1, 3, 0}, {4, 4, 3, 4, 0}, {4, 4, 3, 4, 0}},
        {{-2, 1, 3}, {1, 1, 1, 2, -1}, {1, 1, 1, 2, 0}, {3, 3, 2, 3, -1}, {2, 3, 2, 3, 0}},
        {{-4, -1}, {1, 2, 1, 3, -1}, {1, 2, 1, 3, 0}, {2, 2, 3, 2, -1}, {3, 2, 3, 2, 0}},
        {{0, 2, 5}, {1, 0, 1, 1, 0}, {1, 0, 1, 1, 0}, {2, 3, 1, 3, 0}, {2, 3, 1, 3, 0}},
        {{-1, 0}, {1, 1, 1, 2, 0}, {1, 1, 1, 2, 0}, {2, 2, 2, 2, 0}, {3, 2, 2, 2, 0}},
        {{}, {1, 0, 1, 1, -1}, {1, 0, 1, 1, 0}, {0, 0, 1, 0, -1}, {1, 0, 1, 0, 0}},
    };
    for (const auto& [distances, ln, lu, un, uu] : cases) {
        EXPECT_EQ(find(Letters("ddia1ntlnf"), distances), ln);
        EXPECT_EQ(find(Letters("ddia1ntluf"), distances), lu);
        EXPECT_EQ(find(Letters("ddia1ntunf"), distances), un);
        EXPECT_EQ(find(Letters("ddia1ntuuf"), distances), uu);
    }
}

/// Both triangles, with the nearest diagonals at every kind of distance: next to the main one, with others in between,
/// a few rows away, so far that blocks are as high, and none.
const std::vector<std::vector<int>> schemes = {
    {-150, -9, -2, -1, 0, 1, 2, 9, 150}, {-5, -3, 0, 3, 5}, {-90, -70, 0, 70, 90}, {0}, {-200, 0, 200}};
// With 170 rows, a diagonal at distance 150 keeps 20 entries, while those at 200 lie wholly
// outside and hold nothing but NaNs.
constexpr Index m = 170;

/// A system whose divisors divide without rounding. Everything that must not be used is a NaN.
template <class T, class Int>
DiaMatrix<T, Int> random_system(Letters k, const std::vector<int>& distances)
{
    // The squared magnitudes 1, 4, 8, 2 and 0.5 are powers of two, so dividing by them only shifts
    // exponents.
    const zyn_z divisors[] = {{1, 0}, {-2, 0}, {2, -2}, {1, 1}, {0.5, -0.5}};
    return {m, m, {distances.begin(), distances.end()}, [&](Index i, Index j) {
                // A NaN that enters a solution spreads to all rows that depend on it, so a wrong
                // read can't go unnoticed.
                if (!k.keeps(i, j)) return number<T>({std::nan(""), std::nan("")});
                return i == j ? number<T>(divisors[random_number(0, 4)]) : random_whole<T>();
            }};
}

/// solve(a, y, ldy) for every scheme
template <class T, class Int, class Solve>
void check_systems(const std::string& name, Index first, Index last, Solve solve)
{
    // One more than the rows, so that columns have a gap between them.
    const Int ld = m + 1;
    for (const auto& distances : schemes) {
        const auto a = random_system<T, Int>(Letters(name), distances);
        check_solution<T>(name, a, 1, first, last, {false, ld}, [&](T* y) { solve(a, y, &ld); });
    }
}

/// Kernels take the first `places` of what the finder saw; lower ones don't use the third.
template <int places, class Int, class Call>
void pass_places(const std::array<Int, 5>& found, Call call)
{
    // Two places suffice when ones are on the diagonal. Otherwise the main diagonal's place is
    // needed too: upper triangles begin with it (the third value), lower ones end with it (the
    // fourth).
    if constexpr (places == 2)
        call(&found[0], &found[1]);
    else if constexpr (places == 3)
        call(&found[0], &found[1], &found[2]);
    else
        call(&found[0], &found[1], static_cast<const Int*>(nullptr), &found[3]);
}

template <class T, class Int, int places, class One, class Many>
void check_triangle(const std::string& name, One one, Many many)
{
    const Letters k(name);
    const Int rows = m;
    check_systems<T, Int>(name, 1, 1, [&](const auto& a, T* y, const Int*) {
        // The kernel gets pointers into the array that find returns. This temporary lives until
        // the whole call has ended, so nothing may keep them longer.
        pass_places<places>(find(k, a.idiag),
                            [&](auto... found) { one(&rows, a.val.data(), &a.lval, a.idiag.data(), y, found...); });
    });
    // Many columns, two in the middle, and an empty range, for which the number of rows is null
    // and must not be read.
    for (const auto& [first, last] : {std::pair<Int, Int>(1, 11), {3, 4}, {2, 1}})
        check_systems<T, Int>(name, first, last, [&, first = first, last = last](const auto& a, T* y, const Int* ld) {
            pass_places<places>(find(k, a.idiag), [&](auto... found) {
                many(&first, &last, first > last ? nullptr : &rows, a.val.data(), &a.lval, a.idiag.data(), nullptr, y,
                     ld, found...);
            });
        });
}

template <class T, class Int, class Kernel>
void check_diagonal(const std::string& name, Kernel kernel)
{
    // Diagonal kernels get the number of stored diagonals instead of places from a finder, and
    // have to pick out distance 0 themselves.
    check_systems<T, Int>(name, 1, 3, [&](const auto& a, T* y, const Int* ld) {
        const Int rows = m, columns = 3;
        // A kernel for one vector is called once per column, so both forms solve the same three
        // columns and share one check.
        if constexpr (std::is_invocable_v<Kernel, const Int*, const T*, const Int*, const Int*, const Int*, T*>)
            for (Int j = 0; j < columns; ++j)
                kernel(&rows, a.val.data(), &a.lval, a.idiag.data(), &a.ndiag, y + j * *ld);
        else
            kernel(&rows, &columns, a.val.data(), &a.lval, a.idiag.data(), &a.ndiag, y, ld);
    });
}

TEST(DiaSolves, EachNameSolvesWhatItSpells)
{
// The name passed on has no suffix, because the vector and the column kernel solve the same
// system. Each use covers both of them with both integer widths.
#define CHECK(places, p, code)                                                                      \
    check_triangle<zyn_##p, std::int64_t, places>(#p #code, zyn_spblas_##p##code##__svout_seq,      \
                                                  zyn_spblas_##p##code##__smout_par);               \
    check_triangle<zyn_##p, std::int32_t, places>(#p #code, zyn_spblas_lp64_##p##code##__svout_seq, \
                                                  zyn_spblas_lp64_##p##code##__smout_par);
// The number is how many places the kernels of the next list take: 2 with ones on the diagonal, 3
// for upper and 4 for lower triangles.
#define ZYN_KERNEL(p, code) CHECK(2, p, code)
    ZYN_DIA_UNIT_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK(3, p, code)
    ZYN_DIA_UPPER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK(4, p, code)
    ZYN_DIA_LOWER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_diagonal, p, code)
    ZYN_DIA_DIAGONAL_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, svout_seq)
    ZYN_DIA_DIAGONAL_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS, smout_seq)
#undef ZYN_KERNEL
}

const std::int64_t one = 1, two = 2, zero = 0;

TEST(DiaSolves, KeepTheOrderOfTheirSubtractions)
{
    // Row `row` begins with -2^54 and loses 1 to the near diagonal and -2^54 to the far one, both times a row of ones.
    // The far term first leaves -1, the near one first 0.
    const auto remainder = [](auto kernel, std::vector<std::int64_t> distances, std::size_t near, std::int64_t row) {
        // Apart from the two entries all values are 0, and the kernels take the diagonal as ones.
        // The other rows thus stay 1, and the terms are exactly 1 and -2^54.
        const std::int64_t n = 9;
        std::vector<double> val(2 * n, 0), y(n, 1);
        val[near * n + row] = 1;
        val[(1 - near) * n + row] = -0x1p54;
        y[row] = -0x1p54;
        // The last two arguments say that the off-diagonals are at places 1 to 2, which is why no
        // finder is needed.
        kernel(&n, val.data(), &n, distances.data(), y.data(), &one, &two);
        return y[row];
    };
    // Far first: -2^54 + 2^54 = 0, then 0 - 1 = -1. Near first: -2^54 - 1 rounds to -2^54, and
    // adding 2^54 leaves 0.
    EXPECT_EQ(remainder(zyn_spblas_ddia1ntluf__svout_seq, {-3, -2}, 1, 4), -1);
    // Rows 6 and 7 are one block, and there the near diagonal comes first; with blocks of single rows the far one.
    EXPECT_EQ(remainder(zyn_spblas_ddia1ntuuf__svout_seq, {2, 3}, 0, 3), 0);
    // Counted from 0, row 3 needs rows 4 and 6 here. Upper systems are solved from the bottom, so
    // row 6 is finished and subtracted first. With distances 2 and 3 it needs rows 5 and 6, which
    // belong to one block.
    EXPECT_EQ(remainder(zyn_spblas_ddia1ntuuf__svout_seq, {1, 3}, 0, 3), -1);
}

TEST(DiaSolves, DivideWhereSquaresLeaveTheRange)
{
    const auto solve = [](auto kernel, auto d, auto y) {
        // One row with only a main diagonal: the range 1 to 0 of off-diagonals is empty, the third
        // place is null as for other lower kernels, and the main diagonal is at place 1.
        kernel(&one, &d, &one, &zero, &y, &one, &zero, nullptr, &one);
        return y;
    };
    const auto diagonal = [](auto kernel, auto d, auto y) {
        kernel(&one, &d, &one, &zero, &one, &y);
        return y;
    };
    // The square of 2e38 exceeds the largest float, about 3.4e38.
    EXPECT_EQ(solve(zyn_spblas_sdia1ntlnf__svout_seq, 2e38f, 2e38f), 1);
    // 1 / 1e-40 is beyond the range of floats, so multiplying by the reciprocal would give
    // infinity instead of 1.
    EXPECT_EQ(diagonal(zyn_spblas_sdia1nd_nf__svout_seq, 1e-40f, 1e-40f), 1);
    const zyn_c wide = {3e20f, 4e20f};
    EXPECT_TRUE(solve(zyn_spblas_cdia1ntlnf__svout_seq, wide, wide) == (zyn_c{1, 0}));
    const zyn_z huge = {0x1p600, 0x1p600}, half = {0.5, -0.5};
    // With h = 2^600, h / (h + hi) = (1 - i) / 2, but the squared magnitude 2^1201 is too large
    // for a double.
    EXPECT_TRUE(solve(zyn_spblas_zdia1ntlnf__svout_seq, huge, zyn_z{0x1p600, 0}) == half);
    EXPECT_TRUE(diagonal(zyn_spblas_zdia1nd_nf__svout_seq, huge, zyn_z{0x1p600, 0}) == half);
}

TEST(DiaSolves, DiagonalSystemsDivideByEveryStoredDiagonal)
{
    const double val[] = {2, 4};
    const std::int64_t twice[] = {0, 0}, none[] = {1, -1};
    double y = 8;
    // Neither stored distance is 0, so nothing divides and y keeps its value.
    zyn_spblas_ddia1nd_nf__svout_seq(&one, val, &one, none, &two, &y);
    EXPECT_EQ(y, 8);
    // Both diagonals have distance 0 and act one after the other: 8 / 2 / 4 = 1.
    zyn_spblas_ddia1nd_nf__svout_seq(&one, val, &one, twice, &two, &y);
    EXPECT_EQ(y, 1);
}

}  // namespace
