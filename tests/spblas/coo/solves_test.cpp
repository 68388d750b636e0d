/*
 * Tests triangular and diagonal solves on coordinate storage, where y holds the right side on
 * entry and the solution on return. check_sv, check_sm and check_unsorted wrap their way of
 * solving in a lambda, which check_systems runs on random systems in row order and shuffled. The
 * solve helper takes small systems written out by hand instead, whose exact results show the order
 * of summation and the treatment of diagonal entries.
 */
#include <cmath>

#include "spblas/checks.h"
#include "spblas/coo/solve.h"
#include "spblas/coo/stored_matrix.h"
#include "zyn/spblas_coo.h"

using namespace testing_support;

namespace {

constexpr Index m = 13;

/// A system whose divisors divide without rounding, its entries in row order or shuffled.
template <class T, class Int>
CooMatrix<T, Int> random_system(Letters k, bool shuffled)
{
    // The reciprocals are short binary fractions, such as 1 / (1 + i) = 0.5 - 0.5i, and the real
    // parts alone are powers of two up to sign.
    const zyn_z divisors[] = {{1, 0}, {-2, 0}, {2, -2}, {1, 1}, {0.5, -0.5}};
    CooMatrix<T, Int> a = {m, k.base - '0', {}, {}, {}};
    for (Index i = 0; i < m; ++i)
        for (Index j = 0; j < m; ++j) {
            // A diagonal entry that counts is stored exactly once, so no row divides by 0. One
            // that the kernel must ignore is either left out or stored as NaN.
            if (i == j && k.keeps(i, i))
                a.add(k, i, i, number<T>(divisors[random_number(0, 4)]));
            else if (random_number(0, 2))
                a.add(k, i, j, random_whole<T>());
        }
    if (shuffled) a.shuffle();
    return a;
}

/// solve(a, number of entries, y) for entries in row order and shuffled ones
template <class T, class Int, class Solve>
void check_systems(const std::string& name, Index first, Index last, Place place, Solve solve)
{
    for (const bool shuffled : {false, true}) {
        const auto a = random_system<T, Int>(Letters(name), shuffled);
        const Int entries = static_cast<Int>(a.val.size());
        check_solution<T>(name, a.rows(0, entries), 1, first, last, place, [&](T* y) { solve(a, &entries, y); });
    }
}

template <class T, class Int, class Kernel>
void check_sv(const std::string& name, Kernel kernel)
{
    const Int rows = m;
    check_systems<T, Int>(name, 1, 1, {false, m}, [&](const auto& a, const Int* entries, T* y) {
        // Diagonal solves go by their entries alone and get no row count.
        kernel(name[6] == 'd' ? nullptr : &rows, nullptr, nullptr, a.val.data(), a.rowind.data(), a.colind.data(),
               entries, nullptr, y);
    });
}

template <class T, class Int, class Kernel>
void check_sm(const std::string& name, Kernel kernel)
{
    // The leading dimension has to suit both layouts: rows of up to 19 columns and columns of 13
    // rows.
    const Int rows = m, ld = 21;
    for (const auto& range : {std::pair<Int, Int>(1, 19), {1, 15}, {2, 7}, {3, 5}, {2, 1}})
        check_systems<T, Int>(name, range.first, range.second, {name[4] == '0', ld},
                              [&](const auto& a, const Int* entries, T* y) {
                                  kernel(&range.first, &range.second, &rows, nullptr, nullptr, a.val.data(),
                                         a.rowind.data(), a.colind.data(), entries, y, &ld);
                              });
}

TEST(CooSolves, EachNameSolvesWhatItSpells)
{
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_sv, p, code)
    ZYN_COO_SV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_sm, p, code)
    ZYN_COO_SM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
}

/// The way that needs no memory, reached from inside.
template <class T, class Int>
void check_unsorted(const std::string& name)
{
    if (name[6] == 'd') return;
    const zyn::spblas::Kernel k = name.c_str();
    // Columns 1 to 19 here are the half-open range 0 to 19 below.
    check_systems<T, Int>(name, 1, 19, {k.row_major(), 21}, [&](const auto& a, const Int* entries, T* y) {
        const zyn::spblas::Coo<T, Int> coo = {a.val.data(), a.rowind.data(), a.colind.data(), a.base};
        // The layout is known only at run time but is a template argument of Dense, so both
        // versions are instantiated and one is called.
        const auto solve = [&]<bool row_major>() {
            solve_unsorted(k, coo, *entries, m, zyn::spblas::Range{0, 19}, zyn::spblas::Dense<row_major, T>{y, 21});
        };
        k.row_major() ? solve.template operator()<true>() : solve.template operator()<false>();
    });
}

TEST(CooSolves, MemoryIsNotNeeded)
{
#define ZYN_KERNEL(p, code) check_unsorted<zyn_##p, std::int64_t>(#p #code);
    ZYN_COO_SM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
}

/// Solves a system of rows with the entries (row, column, value), counted from 0, with a kernel of base 0.
template <class Kernel>
std::vector<double> solve(Kernel kernel, const std::vector<std::tuple<Index, Index, double>>& entries,
                          std::vector<double> y)
{
    std::vector<double> val;
    std::vector<std::int64_t> rowind, colind;
    for (const auto& [i, j, value] : entries) rowind.push_back(i), colind.push_back(j), val.push_back(value);
    // The right side fixes the number of rows, so entries must name rows and columns below
    // y.size(). y is a copy that the kernel overwrites.
    const std::int64_t rows = y.size(), count = val.size();
    kernel(&rows, nullptr, nullptr, val.data(), rowind.data(), colind.data(), &count, nullptr, y.data());
    return y;
}

TEST(CooSolves, SumsBeginAtTheTrianglesFarEnd)
{
    // Five terms: four sums take one each, the last one comes on top. 2^53 + 1 + 0 - 2^53 loses the 1, which is kept
    // where it comes last.
    const double big = 0x1p53;
    // Rows 0 to 4 have no entries and keep their 1, so row 5 comes out as minus the sum of its
    // values; places gives the order in which they are stored.
    const auto lower = [&](std::vector<double> values, const std::vector<Index>& places) {
        std::vector<std::tuple<Index, Index, double>> entries;
        for (const Index j : places) entries.push_back({5, j, values[j]});
        return solve(zyn_spblas_dcoo0ntluc__svout_seq, entries, {1, 1, 1, 1, 1, 0})[5];
    };
    EXPECT_EQ(lower({big, 1, 0, -big, 0}, {0, 1, 2, 3, 4}), 0);
    // The first four terms cancel to 0 and the 1 added last survives.
    EXPECT_EQ(lower({big, 0, 0, -big, 1}, {0, 1, 2, 3, 4}), -1);
    EXPECT_EQ(lower({big, 0, 0, -big, 1}, {4, 0, 1, 2, 3}), 0);  // in stored order, whatever the columns

    // Here the sum runs back from the last stored entry: {1, -big, 0, 0, big} adds big, 0, 0, -big
    // and then 1, which is kept.
    const auto upper = [&](std::vector<double> values, const std::vector<Index>& places) {
        std::vector<std::tuple<Index, Index, double>> entries;
        for (const Index j : places) entries.push_back({0, j + 1, values[j]});
        return solve(zyn_spblas_dcoo0ntuuc__svout_seq, entries, {0, 1, 1, 1, 1, 1})[0];
    };
    EXPECT_EQ(upper({1, -big, 0, 0, big}, {0, 1, 2, 3, 4}), -1);
    EXPECT_EQ(upper({0, -big, 0, 1, big}, {0, 1, 2, 3, 4}), 0);
    EXPECT_EQ(upper({1, -big, 0, 0, big}, {1, 2, 3, 4, 0}), 0);
}

TEST(CooSolves, DiagonalEntriesMayComeTwiceOrNever)
{
    // In a triangle the last one counts, and a row without one divides by 0; diagonal solves take each as it comes.
    EXPECT_EQ(solve(zyn_spblas_dcoo0ntlnc__svout_seq, {{0, 0, 2}, {0, 0, 4}}, {8})[0], 2);
    // Both entries divide in turn: 8 / 2 / 4 = 1.
    EXPECT_EQ(solve(zyn_spblas_dcoo0nd_nc__svout_seq, {{0, 0, 2}, {0, 0, 4}}, {8})[0], 1);
    // Row 0 gives 8 / 2 = 4, then row 1 gives (1 - 3 · 4) / 0, minus infinity.
    EXPECT_EQ(solve(zyn_spblas_dcoo0ntlnc__svout_seq, {{0, 0, 2}, {1, 0, 3}}, {8, 1})[1], -HUGE_VAL);
    EXPECT_EQ(solve(zyn_spblas_dcoo0ntunc__svout_seq, {}, {1, 1}), std::vector<double>(2, HUGE_VAL));
    EXPECT_EQ(solve(zyn_spblas_dcoo0ntuuc__svout_seq, {}, {1, 1}), std::vector<double>(2, 1));
    // The entry (1, 0) is off the diagonal, so nothing divides row 1 and it keeps its 1.
    EXPECT_EQ(solve(zyn_spblas_dcoo0nd_nc__svout_seq, {{0, 0, 2}, {1, 0, 3}}, {8, 1})[1], 1);
}

}  // namespace
