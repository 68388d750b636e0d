/*
 * Checks products of block sparse matrices with dense vectors or columns against the same products
 * worked out element by element. A short code names the case; Letters reads it, BsrMatrix builds a
 * matrix from it, and multiply_blocks computes what is expected from a copy of the target taken
 * before the kernel runs. The first two tests go through whole matrices and ranges of block rows
 * for several types and both integer widths. The others call single kernels with values chosen so
 * that rounding, underflow or the sign of zero reveals the order of the arithmetic.
 */
#include "spblas/bsr/stored_matrix.h"
#include "zyn/spblas_bsr.h"

using namespace testing_support;

namespace {

/// Compares a product of the whole matrix with the one element by element. The code spells what it computes, as in the
/// names of the other storages: "1ntln".
template <class T, class Int, class Call>
void check_product(const std::string& code, Int n, Call call)
{
    const Letters k("dbsr" + code);
    const Int mb = 5;
    for (const Int size : block_sizes)
        for (const T alpha : {number<T>({1, 0}), random_whole<T>()}) {
            // Only the general kind gets a matrix that isn't square, 5 by 3 blocks, so that
            // mixed-up rows and columns show. The others need as many block columns as block rows.
            const BsrMatrix<T, Int> a(k, size, mb, k.kind == 'g' ? 3 : mb);
            const Index columns = size * (k.kind == 'g' ? 3 : mb);
            // A transposed product swaps the lengths: with blocks of size 2 the general matrix is
            // 10 by 6, so b then has 10 rows and c has 6.
            DenseColumns<T, Int> b(k.transposed() ? mb * size : columns, n, k.base == '0');
            DenseColumns<T, Int> c(k.transposed() ? columns : mb * size, n, k.base == '0');
            // The product is added to what c holds, so the expected values start from a copy,
            // which must be taken before the call.
            auto expected = c.copy();
            for (Index q = 0; q < n; ++q)
                a.multiply_blocks(
                    0, mb - 1, alpha, [&](Index i) { return b.elements[b.place(i, q)]; },
                    [&](Index i) -> T& { return expected[c.place(i, q)]; });
            call(k, a, alpha, b, c);
            ASSERT_TRUE(equal(c.elements, expected)) << code << ", size " << size << ", " << n << " columns";
        }
}

/// All but the symmetric products have only one vector with base 1, and one argument less.
template <class T, class Int, class General, class Diagonal, class Skew, class Symmetric, class Triangular>
void check_products(char base, General general, Diagonal diagonal, Skew skew, Symmetric symmetric,
                    Triangular triangular)
{
    // Runs one kernel for one code. Each flag_of turns the letters into one integer flag, and the
    // flags go in front of the common arguments in the order given.
    const auto check = [&](const char* letters, Int n, auto kernel, auto... flag_of) {
        check_product<T, Int>(base + std::string(letters), n, [&](Letters k, const auto& a, T alpha, auto& b, auto& c) {
            const auto call = [&](const auto&... flags) {
                const T *val = a.val.data(), *x = b.elements.data();
                const Int *indx = a.indx.data(), *pntrb = a.pntrb.data(), *pntre = a.pntre.data();
                // The parameter list of the kernel decides at compile time. One without the last
                // distance takes a single vector; it gets null for the number of columns and for
                // the distance of b and so must not read them.
                if constexpr (std::is_invocable_v<decltype(kernel), decltype(&flags)..., const Int*, const Int*,
                                                  const Int*, const T*, const T*, const Int*, const Int*, const Int*,
                                                  const T*, const Int*, T*>)
                    kernel(&flags..., &a.block_rows, nullptr, &a.size, &alpha, val, indx, pntrb, pntre, x, nullptr,
                           c.elements.data());
                else
                    kernel(&flags..., &a.block_rows, &n, &a.size, &alpha, val, indx, pntrb, pntre, x, b.distance(),
                           c.elements.data(), c.distance());
            };
            call(flag_of(k)...);
        });
    };
    // Every value but 1 is the other case.
    const auto op = [](Letters k) { return Int(k.op == 'n' ? 1 : 2); };
    // The letters after the base are operation, kind, triangle and diagonal. So "nsu_" gives the
    // symmetric kernel -1 for the triangle and 0 for the diagonal.
    const auto uplo = [](Letters k) { return Int(k.triangle == 'l' ? 1 : -1); };
    const auto stored = [](Letters k) { return Int(k.diagonal == 'n' ? 1 : 0); };
    for (const Int n : {1, 2, 13, 23}) {
        for (const char* letters : {"nsln", "nsun", "nsl_", "nsu_"}) check(letters, n, symmetric, uplo, stored);
        // The symmetric kernels above take several columns with either base. The rest have just
        // one vector with base 1, so larger n would only repeat the case.
        if (base == '1' && n > 1) continue;
        for (const char* letters : {"ng__", "tg__"}) check(letters, n, general, op);
        for (const char* letters : {"nd_n", "nd_u"}) check(letters, n, diagonal, stored);
        for (const char* letters : {"nal_", "nau_"}) check(letters, n, skew, uplo);
        for (const char* letters : {"ntln", "ntlu", "ntun", "ntuu", "ttln", "ttlu", "ttun", "ttuu"})
            check(letters, n, triangular, op, uplo, stored);
    }
}

/// y += alpha A x, or y := A x, for all ranges of block rows. What lies before and behind them may only be touched by
/// mirror images.
template <class T, class Int, class Kernel>
void check_range(const std::string& code, Kernel kernel)
{
    const Letters k("dbsr" + code);
    const bool general = k.kind == 'g';
    for (const Int size : block_sizes)
        for (const auto& [first, last] : {std::pair<Int, Int>(1, 5), {2, 4}, {4, 3}, {5, 5}}) {
            // Block rows count from 1 and both ends belong to the range, so 4 to 3 is empty and
            // nothing may change.
            const BsrMatrix<T, Int> a(k, size, 5, 5);
            // A general product reads the end of a row where the next one begins, or the other way round.
            std::vector<Int> starts = a.pntrb;
            // One array serves for both beginnings and ends, shifted by one. This needs rows that
            // lie one behind the other without gaps.
            starts.push_back(a.pntre.back());
            DenseColumns<T, Int> x(5 * size, 1, false), y(5 * size, 1, false);
            const T alpha = general ? number<T>({1, 0}) : random_whole<T>();
            // The general kernel overwrites its rows. They are set to zero before the copy, so
            // that the expected values hold the bare product there and the old values elsewhere.
            if (general)
                for (Index i = (first - 1) * size; i < last * size; ++i) y.elements[i] = T();
            auto expected = y.copy();
            a.multiply_blocks(
                first - 1, last - 1, alpha, [&](Index i) { return x.elements[i]; },
                [&](Index i) -> T& { return expected[i]; });
            // Now the rows to be overwritten become NaN in y alone. A kernel that added to them
            // instead would keep the NaN and fail the comparison.
            if (general)
                for (Index i = (first - 1) * size; i < last * size; ++i)
                    y.elements[i] = number<T>({std::nan(""), std::nan("")});
            // The general kernel takes the beginnings of both vectors, the symmetric ones the
            // place where the range begins: for first = 2 and size 3 that is element 3. Mirror
            // images then reach in front of the pointer.
            const Index begin = general ? 0 : (first - 1) * size;
            kernel(&first, &last, nullptr, &size, general ? nullptr : &alpha, a.val.data(), a.indx.data(),
                   starts.data(), starts.data() + 1, x.elements.data() + begin, y.elements.data() + begin);
            ASSERT_TRUE(equal(y.elements, expected))
                << code << ", size " << size << ", rows " << first << " to " << last;
        }
}

TEST(BsrProducts, WholeMatricesMatchTheirElements)
{
// The plain names count from 1 and the cspblas names from 0, which the first argument tells the
// check. The width is pasted into the name and goes with the integer type.
#define ZYN_CHECK(p, Int, width)                                                                         \
    check_products<zyn_##p, Int>('1', zyn_spblas_##width##p##bsrmmgen, zyn_spblas_##width##p##bsrmmdiag, \
                                 zyn_spblas_##width##p##bsrmmskew, zyn_spblas_##width##p##bsrmmsym,      \
                                 zyn_spblas_##width##p##bsrmmtr);                                        \
    check_products<zyn_##p, Int>('0', zyn_spblas_##width##cspblas_##p##bsrmmgen,                         \
                                 zyn_spblas_##width##cspblas_##p##bsrmmdiag,                             \
                                 zyn_spblas_##width##cspblas_##p##bsrmmskew,                             \
                                 zyn_spblas_##width##cspblas_##p##bsrmmsym, zyn_spblas_##width##cspblas_##p##bsrmmtr);
    ZYN_ALL_TYPES(ZYN_CHECK)
#undef ZYN_CHECK
}

TEST(BsrProducts, RangesOfBlockRowsMatchTheirElements)
{
#define ZYN_CHECK(p, Int, width)                                                       \
    check_range<zyn_##p, Int>("1ng__", zyn_spblas_##width##p##bsr1ng__f__gemvout_par); \
    check_range<zyn_##p, Int>("0nsln", zyn_spblas_##width##p##bsr0nslnf__mvout_par);   \
    check_range<zyn_##p, Int>("0nsun", zyn_spblas_##width##p##bsr0nsunf__mvout_par);   \
    check_range<zyn_##p, Int>("1nsln", zyn_spblas_##width##p##bsr1nslnf__mvout_par);   \
    check_range<zyn_##p, Int>("1nsun", zyn_spblas_##width##p##bsr1nsunf__mvout_par);
    ZYN_ALL_TYPES(ZYN_CHECK)
#undef ZYN_CHECK
}

TEST(BsrProducts, EmptyMatricesReadNoArray)
{
    const double alpha = 2, b = 3;
    double c = 1;
    const std::int64_t one = 1, none = 0, less = -1;
    // No block rows, blocks of size 0, or both negative: each must return before it reads an
    // array, as a null pointer would end the test. The c of 1 must stay.
    for (const auto& [mb, lb] : {std::pair(&none, &one), {&one, &none}, {&less, &less}})
        for (const auto flag : {&one, &none}) {
            zyn_spblas_dbsrmmgen(flag, mb, nullptr, lb, &alpha, nullptr, nullptr, nullptr, nullptr, &b, nullptr, &c);
            zyn_spblas_dbsrmmdiag(flag, mb, nullptr, lb, &alpha, nullptr, nullptr, nullptr, nullptr, &b, nullptr, &c);
            zyn_spblas_cspblas_dbsrmmgen(flag, mb, &one, lb, &alpha, nullptr, nullptr, nullptr, nullptr, &b, nullptr,
                                         &c, nullptr);
            zyn_spblas_cspblas_dbsrmmdiag(flag, mb, &one, lb, &alpha, nullptr, nullptr, nullptr, nullptr, &b, nullptr,
                                          &c, nullptr);
        }
    EXPECT_EQ(c, 1);
}

/// A row 1, 0, ..., 2^54, ..., -2^54, ...: what remains tells how it was summed.
TEST(BsrProducts, KeepTheOrderOfTheirAdditions)
{
    const std::int64_t one = 1, starts[] = {0, 1}, zero = 0;
    const double alpha = 1;
    const auto product = [&](std::int64_t size, std::int64_t large, std::int64_t opposite, int offset) {
        std::vector<double> val(size * size);
        // Doubles near 2^54 are 4 apart, so 1 + 2^54 is 2^54 again. The 1 survives only where the
        // two large terms cancel before they meet it.
        val[0] = 1;
        val[large] = 0x1p54;
        val[opposite] = -0x1p54;
        // All elements of b are 1, so c[0] is the sum of the block's first row. The offset moves b
        // against the boundary.
        Guarded<double> b(size, offset), c(size);
        for (double& x : b) x = 1;
        zyn_spblas_cspblas_dbsrmmgen(&one, &one, &one, &size, &alpha, val.data(), &zero, starts, starts + 1, b.data(),
                                     nullptr, c.data(), nullptr);
        return c[0];
    };
    EXPECT_EQ(product(8, 1, 5, 0), 0);  // one by one: the first term is lost
    EXPECT_EQ(product(9, 1, 5, 0), 1);  // from 9 on in four sums, and 1 and 5 meet in the second
    EXPECT_EQ(product(9, 4, 8, 0), 0);  // 4 comes to the first term
    EXPECT_EQ(product(9, 4, 8, 1), 1);  // with one element before the boundary, 4 and 8 meet in the last sum
}

/// alpha a is too small for a number, alpha b isn't: the column in front of a boundary shows that it takes alpha to b.
TEST(BsrProducts, KeepTheOrderOfTheirFactors)
{
    const std::int64_t one = 1, transposed = 0, n = 9, zero = 0, starts[] = {0, 1};
    // The product a alpha is 2^-1200, which becomes 0, while alpha b is 2^-600 2^600 = 1, and a
    // times that is 2^-600 again.
    const double small = 0x1p-600,
                 b[] = {0x1p600, 0x1p600, 0x1p600, 0x1p600, 0x1p600, 0x1p600, 0x1p600, 0x1p600, 0x1p600};
    for (const int offset : {0, 1}) {
        Guarded<double> c(n, offset);
        for (double& x : c) x = 0;
        // One block of size 1 times nine columns, so each c[i] is a single product and shows how
        // its factors were grouped.
        zyn_spblas_cspblas_dbsrmmgen(&transposed, &one, &n, &one, &small, &small, &zero, starts, starts + 1, b, &n,
                                     c.data(), &n);
        EXPECT_EQ(c[0], offset == 1 ? small : 0);
        EXPECT_EQ(c[1], 0);
    }
}

/// -0 - 0 is -0, while -0 + 0 would be 0.
TEST(BsrProducts, MirrorImagesAreSubtracted)
{
    // The only element is in the second row and first column, so c[0] gets nothing but its mirror
    // image.
    const std::int64_t one = 1, two = 2, column = 0, starts[] = {0, 0, 1};
    const zyn_z alpha = {1, 0}, a = {1, 1}, b[] = {{1, 1}, {1, 1}, {1, 1}, {1, 1}};
    zyn_z c[] = {{-0.0, 0}, {-0.0, 0}, {0, 0}, {0, 0}};
    zyn_spblas_cspblas_zbsrmmskew(&one, &two, &two, &one, &alpha, &a, &column, starts, starts + 1, b, &two, c, &two);
    // The real part of (1 + i)(1 + i) is 0, and -0 - 0 keeps its sign. Negating a first would give
    // -1 + 1 = 0 to add, and the sign would be lost. A comparison with == can't tell the two zeros
    // apart.
    EXPECT_TRUE(std::signbit(c[0].re));
}

/// 1 + 2^54 - 2^54 is 1 where the products of a block, or those left of its diagonal, meet first, and 0 one by one.
TEST(BsrProducts, RangesKeepTheOrderOfTheirAdditions)
{
    const std::int64_t one = 1, two = 2, sizes[] = {3, 4, 5}, indx[] = {1, 2}, starts[] = {0, 2};
    const std::int32_t one32 = 1, three32 = 3, indx32[] = {1, 2}, starts32[] = {0, 2};
    const double alpha = 1, x[] = {1, 1, 1, 1, 1, 1, 1, 1, 1, 1};
    double val[18] = {}, y[10];
    // With base 1 the blocks lie column by column: places 2 and 5 of a block of size 3 are row 2,
    // columns 0 and 1. The 1 is in the first block, and the large values share the second.
    val[2] = 1, val[9 + 2] = 0x1p54, val[9 + 5] = -0x1p54;  // all in row 2
    zyn_spblas_dbsr1ng__f__gemvout_par(&one, &one, nullptr, sizes, nullptr, val, indx, starts, starts + 1, x, y);
    // The second block sums to 0 by itself before it meets the 1.
    EXPECT_EQ(y[2], 1);
    zyn_spblas_lp64_dbsr1ng__f__gemvout_par(&one32, &one32, nullptr, &three32, nullptr, val, indx32, starts32,
                                            starts32 + 1, x, y);
    // The kernel with 32-bit integers adds one by one instead, so the 1 is lost at 2^54.
    EXPECT_EQ(y[2], 0);

    const std::int64_t first_column = 0, second_row[] = {0, 0, 1};
    // With base 0 the block lies row by row, so both large values are in its first row for every
    // size.
    const double block[25] = {0x1p54, -0x1p54};
    for (const std::int64_t& size : sizes) {
        // The products are added to y, so it must start from 1 again for each size.
        std::fill_n(y, 10, 1);
        zyn_spblas_dbsr0nslnf__mvout_par(&two, &two, nullptr, &size, &alpha, block, &first_column, second_row,
                                         second_row + 1, x + size, y + size);
        // The block lies left of the diagonal. For sizes 3 and 4 its two products cancel before
        // they meet the 1 in y; for size 5 they are added to it in turn, which leaves 0.
        EXPECT_EQ(y[size], size < 5);
    }
}

}  // namespace
