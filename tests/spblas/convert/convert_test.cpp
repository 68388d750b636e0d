// Conversions of sparse matrices: each is compared with the matrix element by element, there and back, for both bases.
#include "zyn/spblas_convert.h"

#include <cmath>
#include <limits>
#include <numeric>
#include <vector>

#include "spblas/matrix.h"
#include "support/guarded.h"
#include "support/without_memory.h"

using namespace testing_support;

namespace {

using Int = std::int64_t;
using Ints = std::vector<Int>;
using Doubles = std::vector<double>;

// Compares only as many elements as are expected, so the array may be longer and an empty
// expectation passes. A failed ASSERT leaves just this helper; the calling test goes on.
template <class A, class B>
void expect_same(const A& array, const B& expected)
{
    ASSERT_TRUE(std::equal(expected.begin(), expected.end(), array.data()));
}

/// A square matrix whose nonzeros are all different.
struct Matrix {
    Int m;
    Doubles dense;  // row by row

    explicit Matrix(Int m) : m(m), dense(m * m)
    {
        // The value gives away its place: for m = 20, 45 can only stand in row 2, column 4,
        // counted from 0. Starting at k + 1 keeps the element at k = 0 from being a zero.
        for (Int k = 0; k < m * m; ++k)
            if (random_number(0, 2) == 0) dense[k] = double(k + 1);
    }
    double operator()(Index i, Index j) const { return dense[i * m + j]; }
};

// The expected result in compressed rows, with ascending columns in each row and ia running from
// base to base plus the number of entries. The dense rows {0, 2}, {3, 0} with base 1 give a = {2,
// 3}, ja = {2, 1} and ia = {1, 2, 3}.
struct Rows {
    Doubles a;
    Ints ja, ia;

    /// Of a square matrix with room for more, or of one triangle where keep says so.
    template <class Keep>
    Rows(const Matrix& matrix, Int base, Keep keep) : ia{base}
    {
        for (Index i = 0; i < matrix.m; ++i) {
            for (Index j = 0; j < matrix.m; ++j)
                if (matrix(i, j) != 0 && keep(i, j)) {
                    a.push_back(matrix(i, j));
                    ja.push_back(j + base);
                }
            ia.push_back(static_cast<Int>(a.size()) + base);
        }
    }
    Rows(const Matrix& matrix, Int base) : Rows(matrix, base, [](Index, Index) { return true; }) {}
    Int size() const { return static_cast<Int>(a.size()); }
};

/// Arrays for compressed rows that come back.
struct Output {
    Guarded<double> a;
    Guarded<Int> ja, ia;
    explicit Output(const Rows& like) : a(like.size()), ja(like.size()), ia(like.ia.size()) {}
    void expect(const Rows& rows) const
    {
        expect_same(a, rows.a);
        expect_same(ja, rows.ja);
        expect_same(ia, rows.ia);
    }
};

// Draws a new matrix for each of the 20 combinations, the empty one included. Checks are free in
// what they make of the last argument: mostly it is the base of the other format, for dense
// matrices the choice between rows and columns.
template <class Check>
void for_matrices(Check check)
{
    for (const Int m : {0, 1, 2, 7, 20})
        for (const Int base : {0, 1})
            for (const Int other : {0, 1}) check(Matrix(m), base, other);
}

}  // namespace

TEST(SparseConversion, Coordinates)
{
    for_matrices([](const Matrix& matrix, Int base, Int other) {
        Rows rows(matrix, base);
        Output back(rows);
        // job[0] is the direction, job[1] the base of the rows, job[2] that of the coordinates and
        // job[4] the room. The bases keep their places when the direction turns. info starts at 7
        // so that the 0 expected later must have been written by the kernel.
        Int nnz = 0, info = 7, room = rows.size(), job[] = {0, base, other, 0, room, 3};
        Guarded<double> a(room);
        Guarded<Int> i(room), j(room);
        zyn_spblas_zyn_dcsrcoo(job, &matrix.m, rows.a.data(), rows.ja.data(), rows.ia.data(), &nnz, a.data(), i.data(),
                               j.data(), &info);
        ASSERT_EQ(info, 0);
        ASSERT_EQ(nnz, room);
        for (Int k = 0; k < nnz; ++k) ASSERT_EQ(a[k], matrix(i[k] - other, j[k] - other));

        const Int back_job[] = {1, base, other, 0, room, 0};
        zyn_spblas_zyn_dcsrcoo(back_job, &matrix.m, back.a.data(), back.ja.data(), back.ia.data(), &nnz, a.data(),
                               i.data(), j.data(), &info);
        ASSERT_EQ(info, 0);
        back.expect(rows);

        // With room for one entry too few the kernel has to give up before it touches any output,
        // which is why even the count may be null. For an empty matrix the room becomes -1 and the
        // answer is the same.
        job[4] = room - 1;
        zyn_spblas_zyn_dcsrcoo(job, &matrix.m, rows.a.data(), rows.ja.data(), rows.ia.data(), nullptr, nullptr, nullptr,
                               nullptr, &info);
        ASSERT_EQ(info, 1);
    });
    // Rows keep the order of their entries; what lies outside the matrix is left out.
    const Int job[] = {1, 1, 0, 0, 7, 0}, m = 3;
    // (3, 0) and (-1, 0) are dropped, which info reports as -2 although the rest is converted. Row
    // 0 receives 2 and then the stored zero, row 1 gets 11, row 2 gets 21 and then 20, hence the
    // starts 1, 3, 4, 6 with base 1. Explicit zeros count as entries here.
    Int i[] = {2, 0, 3, 2, 1, -1, 0}, j[] = {1, 2, 0, 0, 1, 0, 0}, nnz = 7, info = 0;
    double a[] = {21, 2, 99, 20, 11, 99, 0};
    Guarded<double> values(5);
    Guarded<Int> ja(5), ia(4);
    zyn_spblas_zyn_dcsrcoo(job, &m, values.data(), ja.data(), ia.data(), &nnz, a, i, j, &info);
    EXPECT_EQ(info, -2);
    expect_same(ia, Ints{1, 3, 4, 6});
    expect_same(ja, Ints{3, 1, 2, 2, 1});
    expect_same(values, Doubles{2, 0, 11, 21, 20});
}

TEST(SparseConversion, Columns)
{
    for_matrices([](const Matrix& matrix, Int base, Int other) {
        // Compressed columns of a matrix are the compressed rows of its transpose, so Rows can
        // build the expectation for both sides.
        Matrix transposed = matrix;
        for (Index k = 0; k < matrix.m * matrix.m; ++k) transposed.dense[k] = matrix(k % matrix.m, k / matrix.m);
        Rows rows(matrix, base), columns(transposed, other);
        Output to(columns), back(rows);
        const Int job[] = {0, base, other, 0, 0, 1}, back_job[] = {1, base, other, 0, 0, 1};
        zyn_spblas_zyn_dcsrcsc(job, &matrix.m, rows.a.data(), rows.ja.data(), rows.ia.data(), to.a.data(), to.ja.data(),
                               to.ia.data());
        to.expect(columns);
        zyn_spblas_zyn_dcsrcsc(back_job, &matrix.m, back.a.data(), back.ja.data(), back.ia.data(), to.a.data(),
                               to.ja.data(), to.ia.data());
        back.expect(rows);
    });
}

TEST(SparseConversion, Dense)
{
    for_matrices([](const Matrix& matrix, Int base, Int by_columns) {
        for (const Int part : {0, 1, 2}) {
            // Part 0 is the lower triangle and 1 the upper, both with the diagonal; 2 is
            // everything.
            const auto keep = [&](Index i, Index j) { return part == 2 || (part == 0 ? j <= i : j >= i); };
            Rows rows(matrix, base, keep);
            Output to(rows);
            const Int m = matrix.m, lda = m + 1, room = rows.size();
            const auto at = [&](Index i, Index j) { return by_columns ? i + j * lda : i * lda + j; };
            Guarded<double> dense(m * lda);
            for (Index k = 0; k < m * m; ++k) dense[at(k / m, k % m)] = matrix.dense[k];
            Int info = 7, job[] = {0, by_columns, base, part, room, 1};
            zyn_spblas_zyn_ddnscsr(job, &m, &m, dense.data(), &lda, to.a.data(), to.ja.data(), to.ia.data(), &info);
            ASSERT_EQ(info, 0);
            to.expect(rows);

            job[0] = 1;
            // The 9s show what the way back writes: inside the chosen part even zeros must be
            // stored, outside it nothing may change.
            std::fill(dense.begin(), dense.end(), 9);
            zyn_spblas_zyn_ddnscsr(job, &m, &m, dense.data(), &lda, to.a.data(), to.ja.data(), to.ia.data(), &info);
            ASSERT_EQ(info, 0);
            for (Index i = 0; i < m; ++i)
                for (Index j = 0; j < m; ++j) ASSERT_EQ(dense[at(i, j)], keep(i, j) ? matrix(i, j) : 9);
        }
    });
}

TEST(SparseConversion, DenseWithoutRoom)
{
    double dense[] = {1, 0, 2, 0, 0, 0, 0, 3, 0}, by_columns[] = {1, 0, 0, 0, 0, 3, 2, 0, 0};
    struct Case {
        Int base, part, room, fills, info;
        Ints ia;
        double* a;
    };
    // The rows have 2, 0 and 1 nonzeros. With room for 2 the third row fails, reported as 2 with
    // base 0; the lower triangle with base 1 and room for 1 reports 3. Failing in the first row
    // with base 0 gives 1, as 0 means success. The unknown part 3 converts nothing and writes only
    // the first pointer.
    const Case cases[] = {{0, 2, 2, 1, 2, {0, 2, 2, -7}, dense},     {0, 2, 2, 0, 2, {0, 2, 2, 3}, dense},
                          {0, 2, 1, 1, 1, {0, -7, -7, -7}, dense},   {1, 0, 1, 0, 3, {1, 2, 2, -7}, dense},
                          {1, 0, 1, 0, 3, {1, 2, 2, 3}, by_columns}, {0, 3, 9, 1, 0, {0, -7, -7, -7}, dense}};
    for (const Case& c : cases) {
        const Int job[] = {0, c.a == by_columns, c.base, c.part, c.room, c.fills}, m = 3;
        Guarded<double> a(c.room);
        Guarded<Int> ja(c.room), ia(4);
        // A -7 that survives marks a pointer the kernel never reached.
        std::fill(ia.begin(), ia.end(), -7);
        Int info = 7;
        zyn_spblas_zyn_ddnscsr(job, &m, &m, c.a, &m, a.data(), ja.data(), ia.data(), &info);
        EXPECT_EQ(info, c.info);
        expect_same(ia, c.ia);
    }
}

TEST(SparseConversion, Blocks)
{
    for_matrices([](const Matrix& matrix, Int base, Int other) {
        for (const Int lb : {1, 2, 3}) {
            Rows rows(matrix, base);
            const Int m = matrix.m, block_rows = (m + lb - 1) / lb, ldabsr = lb * lb + 1;
            // With job[5] = -1 the kernel only counts blocks and returns their number in iab[0].
            // It must be read before the second call, which overwrites iab with the row starts.
            Int info = 7, job[] = {0, base, other, 0, 0, -1};
            Guarded<Int> iab(block_rows + 1), found(block_rows);
            zyn_spblas_zyn_dcsrbsr(job, &m, &lb, &ldabsr, rows.a.data(), rows.ja.data(), rows.ia.data(), nullptr,
                                   found.data(), iab.data(), &info);
            const Int blocks = iab[0];
            job[5] = 1;
            Guarded<double> a(blocks * ldabsr);
            Guarded<Int> jab(blocks);
            zyn_spblas_zyn_dcsrbsr(job, &m, &lb, &ldabsr, rows.a.data(), rows.ja.data(), rows.ia.data(), a.data(),
                                   jab.data(), iab.data(), &info);
            ASSERT_EQ(info, 0);
            ASSERT_EQ(iab[block_rows], blocks + other);
            Doubles dense(m * m);
            for (Int row = 0; row < block_rows; ++row)
                for (Int k = iab[row] - other; k < iab[row + 1] - other; ++k)
                    for (Int e = 0; e < lb * lb; ++e) {
                        // Base 1 stores each block by columns, base 0 by rows: for lb = 2, element
                        // 1 is row 1, column 0 in the first case and row 0, column 1 in the
                        // second.
                        const Int i = row * lb + (other ? e % lb : e / lb);
                        const Int j = (jab[k] - other) * lb + (other ? e / lb : e % lb);
                        const bool inside = i < m && j < m;
                        if (inside) dense[i * m + j] = a[k * ldabsr + e];
                        ASSERT_TRUE(inside || a[k * ldabsr + e] == 0);
                    }
            ASSERT_EQ(dense, matrix.dense);

            // On the way back the dimension is given in block rows, so the result has block_rows *
            // lb rows, which may exceed m. For m = 7 and lb = 3 there are 9, and what lies beyond
            // 7 is padding that the comparison skips.
            job[0] = 1;
            Guarded<double> back(blocks * lb * lb);
            Guarded<Int> ja(blocks * lb * lb), ia(block_rows * lb + 1);
            zyn_spblas_zyn_dcsrbsr(job, &block_rows, &lb, &ldabsr, back.data(), ja.data(), ia.data(), a.data(),
                                   jab.data(), iab.data(), &info);
            std::fill(dense.begin(), dense.end(), 0);
            for (Int i = 0; i < m; ++i)
                for (Int p = ia[i] - base; p < ia[i + 1] - base; ++p)
                    if (const Int j = ja[p] - base; j < m) dense[i * m + j] = back[p];
            ASSERT_EQ(dense, matrix.dense);
        }
    });
    // Blocks come in the order in which they are met; the column 9 lies outside.
    double a[] = {1, 2, 3};
    // Row 0 meets column 3 first, in block column 1, and row 1 then opens block column 0. So the 1
    // is element 1 of the first block and the 3 element 2 of the second.
    Int ja[] = {3, 9, 0}, ia[] = {0, 2, 3, 3, 3}, job[] = {0, 0, 0, 0, 0, 1}, m = 4, lb = 2, ldabsr = 4, info = 0;
    Guarded<double> blocks(8);
    Guarded<Int> jab(2), iab(3);
    const auto convert = [&] {
        zyn_spblas_zyn_dcsrbsr(job, &m, &lb, &ldabsr, a, ja, ia, blocks.data(), jab.data(), iab.data(), &info);
        return info;
    };
    EXPECT_EQ(convert(), -2);
    expect_same(jab, Ints{1, 0});
    expect_same(blocks, Doubles{0, 1, 0, 0, 0, 0, 3, 0});
    // A block of 4 elements doesn't fit a distance of 3. The size 0 below is reported under its
    // own number.
    ldabsr = 3;
    EXPECT_EQ(convert(), 2);
    lb = 0;
    EXPECT_EQ(convert(), 1);
    lb = 1;
    const WithoutMemory refused;
    EXPECT_EQ(convert(), -1);
}

TEST(SparseConversion, Diagonals)
{
    for_matrices([](const Matrix& matrix, Int base, Int other) {
        Rows rows(matrix, base);
        Output back(rows);
        const Int m = matrix.m, lval = m + 1;
        Int found = 0, job[] = {0, base, other, 0, 0, 11};
        // Diagonal d holds the elements (i, i + d); the loop counts those with at least one
        // nonzero, which the kernel must find by itself.
        for (Int d = 1 - m; d < m; ++d) {
            bool used = false;
            for (Int i = std::max<Int>(0, -d); i < m && i + d < m; ++i) used |= matrix(i, i + d) != 0;
            found += used;
        }
        Guarded<double> a(lval * found);
        Guarded<Int> idiag(found), rest(m + 1);
        Int ndiag = -1;
        zyn_spblas_zyn_dcsrdia(job, &m, rows.a.data(), rows.ja.data(), rows.ia.data(), a.data(), &lval, idiag.data(),
                               &ndiag, nullptr, nullptr, rest.data());
        ASSERT_EQ(ndiag, found);
        // As all diagonals were found nothing is left over, and each row of the rest starts and
        // ends at the base.
        expect_same(rest, Ints(m + 1, other));
        for (Int i = 0; i < m; ++i)
            for (Int d = 0; d < ndiag; ++d) {
                const Int j = i + idiag[d];
                ASSERT_EQ(a[i + d * lval], j >= 0 && j < m ? matrix(i, j) : 0);
            }

        // Back, each row has the order of the diagonals, and zeros are left out.
        job[0] = 1, job[5] = 0;
        zyn_spblas_zyn_dcsrdia(job, &m, back.a.data(), back.ja.data(), back.ia.data(), a.data(), &lval, idiag.data(),
                               &ndiag, nullptr, nullptr, nullptr);
        expect_same(back.ia, rows.ia);
        for (Int i = 0; i < m; ++i)
            for (Int p = rows.ia[i] - base; p < rows.ia[i + 1] - base; ++p)
                ASSERT_EQ(back.a[p], matrix(i, back.ja[p] - base));
    });
    // Distances -1 and 0 have three entries; two lie outside. With given diagonals the others are left over.
    double a[] = {1, 5, 99, 2, 3, 99, 4, 6, 7, 8, 9};
    // Diagonals are ordered by their number of entries and, where these are equal, by distance: -1
    // and 0 with three each, then -3, 1 and 2 with one each.
    Int ja[] = {0, 2, 4, 0, 1, -1, 1, 2, 3, 0, 2}, ia[] = {0, 3, 6, 9, 11}, m = 4, ndiag = 0;
    Int job[] = {0, 0, 1, 0, 0, 10};
    Guarded<Int> idiag(5), ja_rest(3), ia_rest(5);
    Guarded<double> diagonals(20), rest(3);
    const auto convert = [&] {
        zyn_spblas_zyn_dcsrdia(job, &m, a, ja, ia, diagonals.data(), &m, idiag.data(), &ndiag, rest.data(),
                               ja_rest.data(), ia_rest.data());
    };
    convert();
    EXPECT_EQ(ndiag, 5);
    expect_same(idiag, Ints{-1, 0, -3, 1, 2});
    // Now the caller chooses, and the order given is kept: the main diagonal {1, 3, 6, 0} precedes
    // {0, 2, 4, 9}, both indexed by row. Left over are 5, 7 and 8 with columns counted from 1.
    job[5] = 1, ndiag = 2, idiag[0] = 0, idiag[1] = -1;
    convert();
    expect_same(diagonals, Doubles{1, 3, 6, 0, 0, 2, 4, 9});
    expect_same(rest, Doubles{5, 7, 8});
    expect_same(ja_rest, Ints{3, 4, 1});
    expect_same(ia_rest, Ints{1, 2, 2, 3, 4});
}

TEST(SparseConversion, Skyline)
{
    for_matrices([](const Matrix& matrix, Int base, Int other) {
        for (const Int upper : {0, 1}) {
            Rows all(matrix, base), rows(matrix, base, [&](Index i, Index j) { return upper ? j >= i : j <= i; });
            Output back(rows);
            const Int m = matrix.m;
            // The first call fills only the pointers, from which the room is known, and leaves
            // info alone. The second one stores the values in exactly that room.
            Int info = 7, job[] = {0, base, other, upper, 0, 1};
            Guarded<Int> pntr(m + 1);
            zyn_spblas_zyn_dcsrsky(job, &m, all.a.data(), all.ja.data(), all.ia.data(), nullptr, pntr.data(), &info);
            ASSERT_EQ(info, 7);
            const Int room = pntr[m] - other;
            Guarded<double> a(room);
            job[4] = room, job[5] = 0;
            zyn_spblas_zyn_dcsrsky(job, &m, all.a.data(), all.ja.data(), all.ia.data(), a.data(), pntr.data(), &info);
            ASSERT_EQ(info, 0);
            job[0] = 1;
            zyn_spblas_zyn_dcsrsky(job, &m, back.a.data(), back.ja.data(), back.ia.data(), a.data(), pntr.data(),
                                   nullptr);
            back.expect(rows);
        }
    });
    // Rows needn't be sorted, and their columns -1 and 4 lie outside.
    double a[] = {2, 1, 99, 3, 99, 5, 4, 6, 7, 0};
    // Each profile runs from its first entry to the diagonal, gaps filled with zeros. Lower row 2
    // becomes {4, 0, 5} and row 3 {7, 0, 0}; upper column 2 becomes {2, 0, 5} and column 3 {6, 0}.
    // That takes 8 or 7 places, so less room yields info 1, yet the pointers are complete.
    Int ja[] = {2, 0, 4, 1, -1, 2, 0, 3, 1, 3}, ia[] = {0, 3, 5, 8, 10}, m = 4, info = 0;
    struct Case {
        Int base, upper, room, info;
        Ints pntr;
        Doubles asky;
    };
    for (const Case& c : {Case{1, 0, 8, -2, {1, 2, 3, 6, 9}, {1, 3, 4, 0, 5, 7, 0, 0}},
                          Case{1, 1, 7, -2, {1, 2, 3, 6, 8}, {1, 3, 2, 0, 5, 6, 0}},
                          Case{0, 0, 5, 1, {1, 2, 3, 6, 9}, {}}, Case{0, 1, 3, 1, {0, 1, 2, 5, 7}, {}}}) {
        const Int job[] = {0, 0, c.base, c.upper, c.room, 0};
        Guarded<double> asky(c.asky.size());
        Guarded<Int> pntr(5);
        zyn_spblas_zyn_dcsrsky(job, &m, a, ja, ia, asky.data(), pntr.data(), &info);
        EXPECT_EQ(info, c.info);
        expect_same(pntr, c.pntr);
        expect_same(asky, c.asky);
    }
}

TEST(SparseConversion, PositionsThatOutgrow32Bits)
{
    constexpr std::int32_t most = std::numeric_limits<std::int32_t>::max();
    const std::int32_t one = 1, n = 65536, back[] = {1, 1, 0, 0, most, 0};
    std::int32_t iab[] = {0, 1}, nnz = most, info = 0;
    // one block of 2^32 entries
    zyn_spblas_lp64_zyn_dcsrbsr(back, &one, &n, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, iab, &info);
    EXPECT_EQ(info, -1);
    info = 0;
    // With base 1 the last row pointer would be nnz + 1 = 2^31, one more than the type holds. The
    // null arrays require that this is noticed before anything is read.
    zyn_spblas_lp64_zyn_dcsrcoo(back, &one, nullptr, nullptr, nullptr, &nnz, nullptr, nullptr, nullptr, &info);
    EXPECT_EQ(info, -1);
    // a full first column, so that 65536 profiles have 2^31 + 2^15 entries
    std::vector<std::int32_t> ja(n), ia(n + 1), pntr(n + 1);
    // One entry per row, all in column 0, so the lower profile of row i has i + 1 places. The
    // pointers alone already overflow, so here the call that only counts must report it too.
    std::iota(ia.begin(), ia.end(), 0);
    for (const std::int32_t only_pntr : {0, 1}) {
        const std::int32_t job[] = {0, 0, 0, 0, most, only_pntr};
        info = 0;
        zyn_spblas_lp64_zyn_dcsrsky(job, &n, nullptr, ja.data(), ia.data(), nullptr, pntr.data(), &info);
        EXPECT_EQ(info, -1);
    }
}
