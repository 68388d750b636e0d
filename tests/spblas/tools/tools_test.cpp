/*
 * Checks the helpers of the sparse routines against sums and systems worked out beside them. Two
 * summing routines add partial results from one work array to a vector, and differ in where they
 * expect the parts and in the order of their additions. Others set numbers to 1, -1 or zero, or
 * tell whether a number is zero. The last test multiplies a known solution by L D Lt and expects
 * the solver to return that solution together with the vector halfway to it.
 */
#include "zyn/spblas_tools.h"

#include <cmath>
#include <vector>

#include "spblas/matrix.h"
#include "support/guarded.h"

using namespace testing_support;

namespace {

/// Whole numbers tell which elements are added to which.
template <class T, class Int, class Pairs, class Turns>
void add_partial_results(Pairs pairs, Turns turns)
{
    constexpr Index n = 2500;
    for (const Int k : {-1, 0, 1, 4, 5}) {
        // Rows count from 1 for pairs, so 3 and 2499 mean the elements 2 to 2498; y must stay zero
        // around them.
        const Int first = 3, last = n - 1, ld = n + 1, ld1 = 2, ld2 = n + 8, length = n;
        std::vector<T> work(5 * ld2 + 20);
        for (T& x : work) x = random_whole<T>();
        Guarded<T> y(n, 1), z(n, 1);
        pairs(&first, &last, &k, &ld, work.data(), y.data());
        turns(&length, &ld1, &k, &ld2, work.data(), z.data());
        for (Index i = 0; i < n; ++i) {
            T in_pairs = T(), in_turn = T();
            for (Index t = 0; t < k; ++t) {
                if (i >= first - 1 && i < last) in_pairs += work[t * ld + i];
                // The parts draw closer by ld1 more at each step. For k = 4 they start at 6, 2510,
                // 5012 and 7512, which is 2504, 2502 and 2500 apart.
                in_turn += work[t * ld2 + (k - (t + 1) * (t + 2) / 2) * ld1 + i];
            }
            ASSERT_TRUE(y[i] == in_pairs && z[i] == in_turn) << k << " partial results, element " << i;
        }
    }
}

template <class T, class Int, class Ones, class Neones, class Zerocheck, class Zeros>
void handle_numbers(Ones ones, Neones neones, Zerocheck zerocheck, Zeros zeros)
{
    const auto nonzero = [&](zyn_z z) {
        const T x = number<T>(z);
        // Neither 0 nor 1, so that a flag left alone fails the checks.
        Int flag = -1;
        zerocheck(&x, &flag);
        return flag;
    };
    T x = number<T>({5, 5});
    ones(&x);
    EXPECT_TRUE(x == number<T>({1, 0}));
    neones(&x);
    EXPECT_TRUE(x == number<T>({-1, 0}));
    // Negating 1 + 0i would give an imaginary part of -0, which == can't tell from 0.
    EXPECT_FALSE(std::signbit(zyn::imag(x)));
    EXPECT_EQ(nonzero({-0.0, 0}), 0);
    // As a float this rounds to the smallest denormal number, about 1.4e-45, which mustn't pass
    // for zero.
    EXPECT_EQ(nonzero({1e-45, 0}), 1);
    EXPECT_EQ(nonzero({std::nan(""), 0}), 1);
    // number drops the imaginary part for real types, so that i becomes 0 there.
    EXPECT_EQ(nonzero({0, 1}), zyn::Complex<T>);
    Guarded<T> y(3);
    for (const Int n : {-1, 0, 2}) {
        // x is -1 by now. Filling y anew shows which elements zeros has touched: two for n = 2,
        // none for -1 and 0.
        std::fill(y.begin(), y.end(), x);
        zeros(y.data(), &n);
        for (Index i = 0; i < 3; ++i) EXPECT_TRUE(y[i] == (i < n ? T() : x));
    }
}

}  // namespace

#define CHECK(p, Int, width) \
    add_partial_results<zyn_##p, std::Int>(zyn_spblas_##width##p##split_par, zyn_spblas_##width##p##split_sym_par);
TEST(SparseTools, PartialResults){ZYN_ALL_TYPES(CHECK)}
#undef CHECK
#define CHECK(p, Int, width)                                                                      \
    handle_numbers<zyn_##p, std::Int>(zyn_spblas_##width##p##ones, zyn_spblas_##width##p##neones, \
                                      zyn_spblas_##width##p##zerocheck, zyn_spblas_##width##p##zeros);
TEST(SparseTools, Numbers){ZYN_ALL_TYPES(CHECK)}

TEST(SparseTools, OrderOfPartialResults)
{
    // Pairs first: 2^53 - 2^53 = 0, then 1 + 0 = 1. In turn: 1 + 2^53 rounds to 2^53, and taking
    // 2^53 away leaves 0.
    const double work[] = {0x1p53, -0x1p53};
    const std::int64_t one = 1, two = 2, zero = 0;
    double pairs = 1, turns = 1;
    zyn_spblas_dsplit_par(&one, &one, &two, &one, work, &pairs);
    zyn_spblas_dsplit_sym_par(&one, &zero, &two, &one, work, &turns);
    EXPECT_EQ(pairs, 1);
    EXPECT_EQ(turns, 0);
}

TEST(SparseTools, NoPartialResults)
{
    // An empty range must be noticed before the number of parts is read, and a number of zero
    // before the distances and arrays, as those are null.
    const std::int64_t zero = 0, one = 1;
    zyn_spblas_dsplit_par(&one, &zero, nullptr, nullptr, nullptr, nullptr);
    zyn_spblas_dsplit_par(&one, &one, &zero, nullptr, nullptr, nullptr);
    zyn_spblas_dsplit_sym_par(&zero, nullptr, nullptr, nullptr, nullptr, nullptr);
    zyn_spblas_dsplit_sym_par(&one, nullptr, &zero, nullptr, nullptr, nullptr);
}

TEST(SparseTools, IncompleteSolve)
{
    // L D Lt times a known solution, with columns of up to 20 entries, and blocks of order 2 or none.
    for (const bool blocks : {false, true})
        for (const int n : {0, 1, 2, 40}) {
            std::vector<double> l(n * n), diagonal(n), beside(n);
            std::vector<std::uint32_t> mask(2);
            std::vector<int> block_begins;
            for (int i = 0; i < n; ++i) {
                l[i * n + i] = 1;
                // With 2 beside diagonals of 3 to 6, a block's determinant is at least 3 * 4 - 2 *
                // 2 = 8, so D can be inverted.
                diagonal[i] = 3 + i % 4;
                const bool begins = blocks && i % 5 == 0 && i + 1 < n;
                if (begins) {
                    beside[i] = 2;
                    // Both rows of a block are marked, one bit each: row 35 is bit 3 of the second
                    // word.
                    for (const int row : {i, i + 1}) mask[row / 32] |= 1u << (row % 32);
                    block_begins.push_back(i);
                }
            }
            std::vector<double> val;
            std::vector<std::int32_t> ia = {0}, ja;
            for (int j = 0; j < n; ++j) {
                // The first column of a block stores the entries of both, two values for each row,
                // and the second has an empty range in ia. Rows start below the block, since its
                // inner entry belongs to D. Column 0 of 40 then has the rows 2, 3, 5, … 19 twice
                // each, so ia begins 0, 20, 20.
                const bool begins = beside[j] != 0, continues = j > 0 && beside[j - 1] != 0;
                for (int i = j + 1 + begins; i < std::min(n, j + 21) && !continues; i += 1 + (i + j) % 2)
                    for (int k = 0; k <= begins; ++k) {
                        l[i * n + j + k] = double(random_number(-4, 4)) / 16;
                        val.push_back(l[i * n + j + k]);
                        ja.push_back(i);
                    }
                ia.push_back(static_cast<std::int32_t>(val.size()));
            }
            std::vector<double> solution(n), half(n), scaled(n), right(n);
            for (int i = 0; i < n; ++i) solution[i] = double(random_number(-4, 4));
            // half = Lt solution, scaled = D half and right = L scaled. The solver goes back the
            // same way, leaving scaled in x and the solution in y.
            for (int i = 0; i < n; ++i)
                for (int j = 0; j < n; ++j) half[i] += l[j * n + i] * solution[j];
            for (int i = 0; i < n; ++i) scaled[i] = diagonal[i] * half[i];
            for (const int i : block_begins) {
                scaled[i] += beside[i] * half[i + 1];
                scaled[i + 1] += beside[i] * half[i];
            }
            for (int i = 0; i < n; ++i)
                for (int j = 0; j < n; ++j) right[i] += l[i * n + j] * scaled[j];

            // Outside the loop, since the second call must see what the first one has left in it.
            std::int64_t stage = 0;
            for (int call = 0; call < 2; ++call) {  // without blocks the second call takes the shorter way
                std::vector<double> x = right, y(n);
                zyn_spblas_zyn_ildlt_sv(&n, val.data(), ia.data(), ja.data(), diagonal.data(), beside.data(), nullptr,
                                        mask.data(), x.data(), y.data(), &stage);
                EXPECT_EQ(stage, block_begins.empty() ? 2 : 0);
                for (int i = 0; i < n; ++i) {
                    EXPECT_NEAR(y[i], solution[i], 1e-9) << n << ", row " << i;
                    EXPECT_NEAR(x[i], scaled[i], 1e-9) << n << ", row " << i;
                }
            }
        }
    // A stage of 1 on entry makes the routine return at once: all else is null, and the stage
    // stays.
    std::int32_t stage = 1;
    zyn_spblas_lp64_zyn_ildlt_sv(nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                 nullptr, &stage);
    EXPECT_EQ(stage, 1);
}
