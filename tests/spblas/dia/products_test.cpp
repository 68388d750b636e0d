/*
 * Checks products that add alpha op(A) B to C, with A in diagonal storage, for one vector and for
 * ranges of columns. The letters of a kernel's name steer a plain reference product, so one
 * routine serves whole lists of kernels: it builds a matrix that fits the name, works out the
 * expected C, calls the kernel and compares exactly. Exact comparison of random input says nothing
 * about rounding, so later tests use hand-picked numbers to pin the order of additions and the
 * grouping of factors. Others cover complex Hermitian diagonals, empty shapes and unaligned data.
 */
#include <cmath>
#include <cstring>

#include "spblas/checks.h"
#include "spblas/dia/matrix.h"
#include "zyn/spblas_dia.h"

using namespace testing_support;

namespace {

/// op(A) of one kernel, m times n, whose unused triangle holds nothing but NaNs. Diagonals come in any order, twice,
/// and far outside the matrix.
template <class T, class Int>
DiaMatrix<T, Int> random_matrix(Letters k, Index m, Index n)
{
    // The arguments are the shape of op(A), while storage follows A itself: for a transposed
    // kernel with op(A) 6 times 13, A gets 13 rows and 6 columns.
    if (k.transposed()) std::swap(m, n);
    constexpr Int least = std::numeric_limits<Int>::min(), most = std::numeric_limits<Int>::max();
    // Here -m and n are the nearest distances that miss the matrix completely. The extremes of Int
    // catch range checks that overflow, such as one that adds a row number to the distance first.
    const std::vector<Int> distances = {1, -2, 0, 5, least, -1, most, 3, 0, -7, 1, -2, Int(-m), Int(n)};
    return {m, n, distances, [&](Index i, Index j) {
                // NaN compares unequal even to itself, so an unused value that finds its way into
                // the result fails the comparison in check.
                if (!k.keeps(i, j)) return number<T>({std::nan(""), std::nan("")});
                const T value = random_whole<T>();
                // With a real diagonal it makes no difference whether a kernel conjugates it;
                // HermitianDiagonalsActAsStored covers the complex case.
                return i == j && k.kind == 'h' ? number<T>({zyn::real(value), 0}) : value;
            }};
}

/// A transposed skew matrix is the negative one, named by the triangle of its transpose.
template <class T>
T read_skew(Letters& k, T alpha)
{
    // As the transpose of A is -A, a name with t and l is checked as -alpha A with A stored in the
    // upper triangle. Other names keep their letters and alpha.
    if (k.kind != 'a' || k.op != 't') return alpha;
    k.op = 'n';
    k.triangle = k.triangle == 'l' ? 'u' : 'l';
    return T{} - alpha;
}

/// Calls the kernel for the columns first..last of B and C and compares all of C with the product element by element.
template <class T, class Int, class Call>
void check(const std::string& name, Index m, Index n, Index first, Index last, Index columns, Call call)
{
    Letters k(name);
    // read_skew changes k, so it must run before random_matrix, which places the NaNs by k. The
    // kernel still gets alpha itself; only the reference uses sign.
    const T alpha = random_whole<T>(), sign = read_skew(k, alpha);
    const auto a = random_matrix<T, Int>(k, m, n);
    // Both leading dimensions exceed the columns' length, by different amounts, so a kernel that
    // mixes them up or assumes dense columns gives wrong elements.
    const Int ldb = static_cast<Int>(n + 1), ldc = static_cast<Int>(m + 2);
    Guarded<T> b(columns * ldb, 1), c(columns * ldc, 1);
    fill(b), fill(c);
    // The reference starts from the old contents of C because kernels add to C and don't overwrite
    // it.
    std::vector<T> expected(c.begin(), c.end());
    for (Index j = first - 1; j < last; ++j)
        a.multiply(
            k, 0, a.rows.size() - 1, sign, [&](Index i) { return b[i + j * ldb]; },
            [&](Index i) -> T& { return expected[i + j * ldc]; });
    call(a, alpha, b.data(), &ldb, c.data(), &ldc);
    // Gaps between columns and columns outside first..last are compared too, so a stray write is
    // noticed.
    for (Index i = 0; i < c.size(); ++i)
        ASSERT_TRUE(c[i] == expected[i]) << name << ", " << m << " times " << n << ", element " << i;
}

/// General matrices of several shapes, others square; of doubles one with two tiles of columns.
template <class Check>
void for_shapes(const std::string& name, Check check)
{
    // Letter 6 of a name is its kind and letter 0 its number type. The size 10050 is above the
    // 9,999 columns of a single tile.
    for (const auto& [m, n] : {std::pair<Index, Index>(13, 13), {1, 1}, {13, 6}, {6, 13}, {10050, 10050}})
        if ((m == n || name[6] == 'g') && (m < 100 || name[0] == 'd')) check(m, n);
}

template <class T, class Int, class Kernel>
void check_mv(const std::string& name, Kernel kernel)
{
    for_shapes(name, [&](Int m, Int n) {
        check<T, Int>(name, m, n, 1, 1, 1, [&](const auto& a, T alpha, const T* x, const Int*, T* y, const Int*) {
            // Null stands for arguments the kernel must not read: the column range for a vector,
            // and n for diagonal kernels.
            kernel(nullptr, nullptr, &m, name[6] == 'd' ? nullptr : &n, &alpha, a.val.data(), &a.lval, a.idiag.data(),
                   &a.ndiag, x, y);
        });
    });
}

template <class T, class Int, class Kernel>
void check_mm(const std::string& name, Kernel kernel)
{
    for_shapes(name, [&](Int m, Int n) {
        // All seven columns, a single one in the middle, and an empty range that must leave C
        // untouched.
        for (const auto& range : {std::pair<Int, Int>(1, 7), {3, 3}, {2, 1}})
            check<T, Int>(name, m, n, range.first, range.second, 7,
                          [&](const auto& a, T alpha, const T* b, const Int* ldb, T* c, const Int* ldc) {
                              // For the empty range m is null as well, so the kernel has to return
                              // before it reads the size.
                              kernel(&range.first, &range.second, range.first > range.second ? nullptr : &m,
                                     name[6] == 'd' ? nullptr : &n, &alpha, a.val.data(), &a.lval, a.idiag.data(),
                                     &a.ndiag, b, ldb, nullptr, c, ldc);
                          });
    });
}

TEST(DiaProducts, EachNameComputesWhatItSpells)
{
// The list expands ZYN_KERNEL with the meaning it has at that point, hence the new definition
// before each list.
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_mv, p, code)
    ZYN_DIA_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_mm, p, code)
    ZYN_DIA_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
}

/// Two diagonals with one value each, times ones: what arrives in a row that begins with -2^54. It is 1 when the term
/// 2^54 comes first and 0 when the term 1 does.
template <class T, class Kernel>
double arrival(Kernel kernel, std::int64_t m, std::vector<std::int64_t> distances, Index row, T in_first, T in_second)
{
    const std::int64_t ndiag = distances.size(), one = 1;
    std::vector<T> val(m * 2), x(m, number<T>({1, 0})), y(m);
    // Entry `row` of the first diagonal always lands in this row. A second diagonal puts its value
    // in the same row; with a single one, the value goes where symmetry mirrors it here: for
    // distance 1 and row 4 into val[3], the entry (3, 4).
    val[row] = in_first;
    (ndiag == 2 ? val[m + row] : val[row - distances[0]]) = in_second;
    // -2^54 + 2^54 + 1 gives 1. In the other order -2^54 + 1 is a tie that rounds back to -2^54,
    // and adding 2^54 leaves 0.
    y[row] = number<T>({-0x1p54, 0});
    const T alpha = number<T>({1, 0});
    // Vector and column kernels take different numbers of arguments, so the choice must be made at
    // compile time.
    if constexpr (std::is_invocable_v<Kernel, const std::int64_t*, const std::int64_t*, const std::int64_t*,
                                      const std::int64_t*, const T*, const T*, const std::int64_t*, const std::int64_t*,
                                      const std::int64_t*, const T*, T*>)
        kernel(nullptr, nullptr, &m, &m, &alpha, val.data(), &m, distances.data(), &ndiag, x.data(), y.data());
    else
        kernel(&one, &one, &m, &m, &alpha, val.data(), &m, distances.data(), &ndiag, x.data(), &m, nullptr, y.data(),
               &m);
    return zyn::real(y[row]);
}

TEST(DiaProducts, KeepTheOrderOfTheirAdditions)
{
    const double large = 0x1p54;
    // Diagonals come in stored order, but those of an earlier tile of columns first. One tile has up to 9,999 columns.
    EXPECT_EQ(arrival(zyn_spblas_ddia1ng__f__mvout_par, 9999, {0, -1}, 5000, large, 1.0), 1);
    // Row 5000 uses columns 5000 and 4999. With 10,000 columns a tile begins between them, so the
    // 1 from column 4999 comes first although its diagonal is stored second.
    EXPECT_EQ(arrival(zyn_spblas_ddia1ng__f__mvout_par, 10000, {0, -1}, 5000, large, 1.0), 0);
    EXPECT_EQ(arrival(zyn_spblas_ddia1ng__f__mmout_par, 10000, {0, -1}, 5000, large, 1.0), 0);
    // Columns 4999 and 4998 share the first tile, and stored order holds again.
    EXPECT_EQ(arrival(zyn_spblas_ddia1ng__f__mvout_par, 10000, {0, -1}, 4999, large, 1.0), 1);

    // A row's own entry, then one that a row above mirrors into it: mirrored ones come first, except in products of one
    // complex vector. Those from below come last everywhere.
    const zyn_z wide = {large, 0}, one = {1, 0};
    // Ones on the diagonal add another 1 here. It arrives while the sum is still -2^54 and is
    // rounded away, so the results remain 1 and 0.
    EXPECT_EQ(arrival(zyn_spblas_ddia1nsuuf__mvout_par, 9, {1}, 4, large, 1.0), 0);
    EXPECT_EQ(arrival(zyn_spblas_zdia1nsuuf__mvout_par, 9, {1}, 4, wide, one), 1);
    EXPECT_EQ(arrival(zyn_spblas_zdia1nsuuf__mmout_par, 9, {1}, 4, wide, one), 0);
    EXPECT_EQ(arrival(zyn_spblas_ddia1nsluf__mvout_par, 9, {-1}, 4, large, 1.0), 1);
}

TEST(DiaProducts, ScaleTheVectorOrTheMatrix)
{
    // 0.1 * 0.1 is slightly above 0.01 in doubles, so the two groupings end in different bits.
    // Both results start at 0, which keeps the addition from rounding.
    const double a = 0.1, alpha = 0.1, x = 0.3;
    const std::int64_t one = 1, zero = 0;
    double y = 0, c = 0;
    zyn_spblas_ddia1ng__f__mvout_par(nullptr, nullptr, &one, &one, &alpha, &a, &one, &zero, &one, &x, &y);
    zyn_spblas_ddia1ng__f__mmout_par(&one, &one, &one, &one, &alpha, &a, &one, &zero, &one, &x, &one, nullptr, &c,
                                     &one);
    EXPECT_EQ(y, 0.003);                  // a (alpha x)
    EXPECT_EQ(c, 0.0030000000000000005);  // (a alpha) x
}

TEST(DiaProducts, HermitianDiagonalsActAsStored)
{
    // Dropping the imaginary part would give 1 and conjugating 1 - 2i; both the plain and the
    // transposed kernel must return 1 + 2i.
    const zyn_z a = {1, 2}, alpha = {1, 0}, x = {1, 0};
    const std::int64_t one = 1, zero = 0;
    for (const auto kernel : {zyn_spblas_zdia1nhlnf__mvout_par, zyn_spblas_zdia1thlnf__mvout_par}) {
        zyn_z y = {};
        kernel(nullptr, nullptr, &one, &one, &alpha, &a, &one, &zero, &one, &x, &y);
        EXPECT_TRUE(y == a);
    }
}

TEST(DiaProducts, EmptyMatricesAddTheUnitDiagonalAtMost)
{
    const double a = 2, alpha = 3, x = 5;
    const std::int64_t zero = 0, one = 1;
    double y = 1;
    // Without rows, nothing behind the first size may be read, not even n.
    zyn_spblas_ddia1ng__f__mvout_par(nullptr, nullptr, &zero, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &x,
                                     &y);
    // A row without columns: the stored value at distance 0 lies outside the matrix and must not
    // count.
    zyn_spblas_ddia1ng__f__mvout_par(nullptr, nullptr, &one, &zero, &alpha, &a, &one, &zero, &one, &x, &y);
    zyn_spblas_ddia1nsluf__mvout_par(nullptr, nullptr, &zero, &zero, &alpha, &a, &one, &zero, &one, &x, &y);
    EXPECT_EQ(y, 1);
    // No diagonal is stored, so val and idiag may be null, but the ones on the diagonal still act:
    // 1 + 3 * 5 = 16.
    zyn_spblas_ddia1nsluf__mvout_par(nullptr, nullptr, &one, &one, &alpha, nullptr, &one, nullptr, &zero, &x, &y);
    EXPECT_EQ(y, 16);
}

TEST(DiaProducts, DataMayLieAtAnyAddress)
{
    const auto check = []<class T>(T, auto kernel) {
        const std::int64_t one = 1, zero = 0;
        const T alpha = number<T>({1, 0});
        for (std::int64_t m = 1; m < 12; ++m)
            for (const std::size_t offset : {1, 4, 8, 12}) {
                std::vector<T> numbers(m, number<T>({2, 0}));
                // Each of the three arrays has 16 spare bytes, enough for the largest offset of
                // 12. Their alignments can also differ from each other: for one double they start
                // 24 bytes apart.
                std::vector<char> memory(3 * (m * sizeof(T) + 16));
                char* places[3];
                for (int k = 0; k < 3; ++k) {
                    places[k] = memory.data() + k * (m * sizeof(T) + 16) + offset;
                    std::memcpy(places[k], numbers.data(), m * sizeof(T));
                }
                // Matrix, x and y are all filled with 2, so each row becomes 2 + 2 * 2 = 6.
                kernel(nullptr, nullptr, &m, &m, &alpha, reinterpret_cast<T*>(places[0]), &m, &zero, &one,
                       reinterpret_cast<T*>(places[1]), reinterpret_cast<T*>(places[2]));
                std::memcpy(numbers.data(), places[2], m * sizeof(T));
                for (const T y : numbers) EXPECT_TRUE(y == number<T>({6, 0}));
            }
    };
    check(zyn_s(), zyn_spblas_sdia1ng__f__mvout_par);
    check(zyn_d(), zyn_spblas_ddia1ng__f__mvout_par);
    check(zyn_c(), zyn_spblas_cdia1ng__f__mvout_par);
    check(zyn_z(), zyn_spblas_zdia1ng__f__mvout_par);
}

}  // namespace
