// Sums and products of sparse matrices against dense ones, with every request, in arrays that are just large enough.
#include "zyn/spblas_arithmetic.h"

#include <numeric>

#include "spblas/matrix.h"
#include "support/guarded.h"
#include "support/without_memory.h"

using namespace testing_support;

namespace {

/// Compressed rows that count from 1, beside the same matrix as rows of sums.
template <class T, class Int>
struct Matrix {
    Index m, n;
    std::vector<T> values;
    // Row i, from 0, has the elements starts[i] to starts[i + 1] - 1, counted from 1. The leading
    // 1 is there from the beginning, so a finished matrix has m + 1 starts.
    std::vector<Int> columns, starts = {1};

    Matrix(Index m, Index n) : m(m), n(n) {}

    void add(Index column, T value)
    {
        columns.push_back(static_cast<Int>(column + 1));
        values.push_back(value);
    }
    // Has to be called once for each row, empty ones too. Two elements in the first row and none
    // in the second give the starts 1, 3, 3.
    void end_row() { starts.push_back(static_cast<Int>(values.size() + 1)); }

    /// Each column once, in any order, or some columns several times.
    static Matrix random(Index m, Index n, bool repeats)
    {
        Matrix a(m, n);
        for (Index i = 0; i < m; ++i) {
            // The shuffled columns make unsorted rows. Cutting the list afterwards keeps a random
            // choice of columns: either all of them or at most three, perhaps none.
            std::vector<Index> order(n);
            std::iota(order.begin(), order.end(), 0);
            std::shuffle(order.begin(), order.end(), random_bits);
            order.resize(random_number(0, 3) == 0 ? n : random_number(0, std::min<Index>(n, 3)));
            for (const Index j : order)
                for (Index k = repeats ? random_number(1, 2) : 1; k > 0; --k) a.add(j, random_whole<T>());
            a.end_row();
        }
        return a;
    }
    template <class Visit>
    void each(Visit visit) const
    {
        // Stored numbers count from 1 and visit gets them from 0, hence the - 1 at each access.
        for (Index i = 0; i < m; ++i)
            for (Int p = starts[i]; p < starts[i + 1]; ++p) visit(i, columns[p - 1] - 1, values[p - 1]);
    }
    Matrix transposed(bool conjugate) const
    {
        // Elements are gathered by column. As each() goes through the rows in order, every new row
        // comes out sorted by its column numbers.
        std::vector<std::vector<std::pair<Index, T>>> rows(n);
        each([&](Index i, Index j, T x) { rows[j].push_back({i, conjugate ? zyn::conj(x) : x}); });
        Matrix result(n, m);
        for (const auto& row : rows) {
            for (const auto& [j, x] : row) result.add(j, x);
            result.end_row();
        }
        return result;
    }
};

/// Collects what belongs to each place, whatever the order.
template <class T, class Int>
class Sums {
public:
    // The sums lie in a full m by n array, row by row. What has been met is kept apart from the
    // sum, because a place where 2 and -2 meet is still an entry for some routines.
    Sums(Index m, Index n) : m(m), n(n), met(m * n), sum(m * n) {}
    void add(Index i, Index j, T x)
    {
        met[i * n + j] = true;
        sum[i * n + j] += x;
    }
    Matrix<T, Int> matrix(bool zeros) const
    {
        // Going through the places in order gives sorted columns without repeats, the form in
        // which check() expects results. Without zeros, places whose terms cancel are left out.
        Matrix<T, Int> result(m, n);
        for (Index i = 0; i < m; ++i) {
            for (Index j = 0; j < n; ++j)
                if (const T x = sum[i * n + j]; met[i * n + j] && (zeros || !(x == T()))) result.add(j, x);
            result.end_row();
        }
        return result;
    }

private:
    Index m, n;
    std::vector<bool> met;
    std::vector<T> sum;
};

/// What differs from one routine to the other.
struct Manner {
    // Otherwise request 1 leaves numbers that only running sums turn into positions.
    bool gives_positions;  // after request 1
    int further;           // than the row where the room ended
};

/// call(request, c, jc, ic, nzmax, info)
template <class T, class Int, class Call>
void check(const Matrix<T, Int>& expected, Manner manner, Call call)
{
    // Puts the routine through four calls: request 0 with just enough room, request 0 with one
    // place too few, request 1, which only fills ic, and request 2, which fills the arrays whose
    // size ic tells. The order matters, since operands that the first call sorts are passed as
    // sorted later.
    const auto nonzeros = static_cast<Index>(expected.values.size());
    // Values are compared exactly, so the operands need numbers whose sums don't depend on the
    // order of the additions. The lengths come from what is expected, so c and jc must have at
    // least that many places.
    const auto equal = [&](const Guarded<T>& c, const Guarded<Int>& jc, const Guarded<Int>& ic) {
        return std::equal(expected.starts.begin(), expected.starts.end(), ic.data()) &&
               std::equal(expected.columns.begin(), expected.columns.end(), jc.data()) &&
               std::equal(expected.values.begin(), expected.values.end(), c.data());
    };
    Int request = 0, nzmax = static_cast<Int>(nonzeros), info = 7;
    Guarded<Int> ic(expected.m + 1);
    {
        Guarded<T> c(nonzeros);
        Guarded<Int> jc(nonzeros);
        call(&request, c.data(), jc.data(), ic.data(), &nzmax, &info);
        ASSERT_EQ(info, 0);
        ASSERT_TRUE(equal(c, jc, ic));
    }
    if (nonzeros > 0) {
        // nzmax is lowered before it sizes either array, so that a routine that writes one element
        // too many leaves the arrays.
        Guarded<T> c(--nzmax);
        Guarded<Int> jc(nzmax);
        call(&request, c.data(), jc.data(), ic.data(), &nzmax, &info);
        // One place is missing, so the room ends in the last row that has elements. With starts 1,
        // 3, 3 that is row 1, and info must be 1, or 2 for a routine that names the row after it.
        // The loop ends because there is at least one element.
        Index last = expected.m;
        while (expected.starts[last - 1] == expected.starts[last]) --last;
        ASSERT_EQ(info, last + manner.further);
    }
    request = 1;
    // Wipes out the positions of the calls before, so that what follows can only come from request
    // 1.
    std::fill(ic.begin(), ic.end(), Int(1));
    // Request 1 gets no c, jc or nzmax and so must not touch them.
    call(&request, nullptr, nullptr, ic.data(), nullptr, &info);
    ASSERT_EQ(info, 0);
    if (!manner.gives_positions) std::partial_sum(ic.begin(), ic.end(), ic.begin());
    // The last position is one more than the number of elements: a 6 there gives five places. It
    // is the routine's own figure, so a wrong one gives arrays of the wrong size.
    Guarded<T> c(ic[expected.m] - 1);
    Guarded<Int> jc(ic[expected.m] - 1);
    request = 2;
    call(&request, c.data(), jc.data(), ic.data(), nullptr, &info);
    ASSERT_EQ(info, 0);
    ASSERT_TRUE(equal(c, jc, ic));
}

// Rows, inner length and columns of a product; the sums use only the first and the last. Among
// them are a matrix without rows, a product over an empty inner length, whose three rows are
// empty, and one with wide rows.
constexpr Index shapes[][3] = {{1, 1, 1}, {5, 4, 7}, {9, 6, 2}, {0, 3, 3}, {3, 0, 3}, {4, 90, 90}};

template <class T, class Int, class Routine>
void multiply(Routine routine)
{
    for (const auto& [m, r, n] : shapes) {
        const auto a = Matrix<T, Int>::random(m, r, true), b = Matrix<T, Int>::random(r, n, true);
        Sums<T, Int> c(m, n);
        a.each([&](Index i, Index k, T x) {
            for (Int p = b.starts[k]; p < b.starts[k + 1]; ++p) c.add(i, b.columns[p - 1] - 1, x * b.values[p - 1]);
        });
        // Rows are given as a range counted from 1 with both ends included, so for m = 0 it is 1
        // to 0, which is empty.
        const Int first = 1, last = static_cast<Int>(m), columns = static_cast<Int>(n);
        // Places whose terms cancel stay as entries with the value zero.
        check(c.matrix(true), {false, 0}, [&](const Int* request, T* to, Int* jc, Int* ic, const Int* room, Int* info) {
            routine(&first, &last, &last, &columns, request, a.values.data(), a.columns.data(), a.starts.data(),
                    b.values.data(), b.columns.data(), b.starts.data(), to, jc, ic, room, info);
        });
    }
}

template <class T, class Int, class Routine>
void multiply_transposed(Routine routine)
{
    for (const auto& [m, r, n] : shapes)
        for (const Int conj : {0, 5}) {
            // The first operand has r rows and m columns, so that its transpose fits in front of
            // b.
            const auto a = Matrix<T, Int>::random(r, m, true), b = Matrix<T, Int>::random(r, n, true);
            Sums<T, Int> c(m, n);
            // Element (k, i) of a takes row k of b to row i of the result. Any conj but 0 asks for
            // the conjugate, hence the 5.
            a.each([&](Index k, Index i, T x) {
                for (Int p = b.starts[k]; p < b.starts[k + 1]; ++p)
                    c.add(i, b.columns[p - 1] - 1, (conj ? zyn::conj(x) : x) * b.values[p - 1]);
            });
            const Int ar = static_cast<Int>(r), am = static_cast<Int>(m), bn = static_cast<Int>(n), blk = 2;
            // Here places whose sum is zero are dropped, request 1 gives finished positions, and
            // info names the row after the one where the room ended.
            check(c.matrix(false), {true, 1},
                  [&](const Int* request, T* to, Int* jc, Int* ic, const Int* room, Int* info) {
                      routine(&conj, &ar, &am, &bn, request, &blk, a.values.data(), a.columns.data(), a.starts.data(),
                              b.values.data(), b.columns.data(), b.starts.data(), to, jc, ic, room, info);
                  });
        }
}

/// The routine sorts both operands, which hold each column once. add(a, b, conj, …) passes b as it wants it.
template <class T, class Int, class Call>
void add(bool transposed, Call call)
{
    for (const auto& [m, unused, n] : shapes)
        for (const Int conj : {0, 5}) {
            // Neither operand is const, since the routine sorts them in place. The expected sums
            // are collected before that, but would be the same after it.
            auto a = Matrix<T, Int>::random(m, n, false);
            auto b = transposed ? Matrix<T, Int>::random(n, m, false) : Matrix<T, Int>::random(m, n, false);
            const T beta = random_whole<T>();
            Sums<T, Int> c(m, n);
            // The second operand is scaled by beta, and for the transposed sum it is turned, and
            // conjugated if asked, before it is added. Sums that cancel stay as entries.
            a.each([&](Index i, Index j, T x) { c.add(i, j, x); });
            (transposed ? b.transposed(conj != 0) : b).each([&](Index i, Index j, T x) { c.add(i, j, beta * x); });
            check(c.matrix(true), {false, 0},
                  [&](const Int* request, T* to, Int* jc, Int* ic, const Int* room, Int* info) {
                      call(a, b, &conj, &beta, request, to, jc, ic, room, info);
                  });
        }
}

template <class T, class Int, class Routine>
void add_plain(Routine routine)
{
    add<T, Int>(false, [&](auto& a, auto& b, const Int*, const T* beta, const Int* request, T* c, Int* jc, Int* ic,
                           const Int* room, Int* info) {
        const Int first = 1, last = static_cast<Int>(a.m), sort = 3;
        // Request 2 gets no sort argument, since the calls before it have sorted both operands. It
        // must do without reading it.
        routine(&first, &last, request, *request == 2 ? nullptr : &sort, a.values.data(), a.columns.data(),
                a.starts.data(), beta, b.values.data(), b.columns.data(), b.starts.data(), c, jc, ic, room, info);
    });
}

template <class T, class Int, class Routine>
void add_transposed(Routine routine)
{
    add<T, Int>(true, [&](auto& a, auto& b, const Int* conj, const T* beta, const Int* request, T* c, Int* jc, Int* ic,
                          const Int* room, Int* info) {
        const Int m = static_cast<Int>(a.m), n = static_cast<Int>(a.n), sort = 3, blk = 2;
        // As in the plain sum, the last request comes after the sorting, and here it has to do
        // without blk too.
        const bool sorts = *request != 2;
        routine(conj, &m, &n, request, sorts ? &sort : nullptr, a.values.data(), a.columns.data(), a.starts.data(),
                beta, b.values.data(), b.columns.data(), b.starts.data(), c, jc, ic, room, sorts ? &blk : nullptr,
                info);
    });
}

template <class T, class Int, class Routine>
void sort_rows(Routine routine)
{
    for (const Index length : {0, 1, 2, 31, 33, 100, 1000}) {
        std::vector<std::pair<Int, T>> row(length);
        // For a length of 100 the columns lie between -25 and 25, so some must be equal. The value
        // holds the old place p, which shows whether equal columns kept their order.
        for (Index p = 0; p < length; ++p)  // values tell the order among equal columns
            row[p] = {static_cast<Int>(random_number(-length / 4, length / 4)), number<T>({double(p), 1})};
        // Place 0 belongs to a first row with one element, and the row to sort starts behind it,
        // so the routine has to respect ia.
        Guarded<Int> ja(length + 1);
        Guarded<T> val(length + 1);
        for (Index p = 0; p < length; ++p) std::tie(ja[p + 1], val[p + 1]) = row[p];
        std::stable_sort(row.begin(), row.end(), [](auto& a, auto& b) { return a.first < b.first; });
        const Int ia[] = {1, 2, static_cast<Int>(length + 2)}, second = 2;
        // The range 2 to 2 picks the second row alone, whose places are 2 to length + 1 counted
        // from 1.
        routine(&second, &second, ia, ja.data(), val.data());
        for (Index p = 0; p < length; ++p) {
            ASSERT_EQ(ja[p + 1], row[p].first);
            ASSERT_TRUE(val[p + 1] == row[p].second);
        }
    }
}

}  // namespace

// CHECK is looked up only where this macro is expanded, so the definition in front of each test
// picks the template to run. Each kernel is checked with 64-bit integers and, under its lp64 name,
// with 32-bit ones.
#define ZYN_KERNEL(p, code)                             \
    CHECK<zyn_##p, std::int64_t>(zyn_spblas_##p##code); \
    CHECK<zyn_##p, std::int32_t>(zyn_spblas_lp64_##p##code);
#define CHECK multiply
TEST(SparseArithmetic, Product){ZYN_ALL_KINDS(mcsr_notr)}
#undef CHECK
#define CHECK multiply_transposed
TEST(SparseArithmetic, TransposedProduct){ZYN_ALL_KINDS(multcsr_tr)}
#undef CHECK
#define CHECK add_plain
TEST(SparseArithmetic, Sum){ZYN_ALL_KINDS(mcsradd_notr)}
#undef CHECK
#define CHECK add_transposed
TEST(SparseArithmetic, TransposedSum){ZYN_ALL_KINDS(mcsradd_tr)}
#undef CHECK
#define CHECK sort_rows
TEST(SparseArithmetic, RowSort){ZYN_ALL_KINDS(sortrow)}

TEST(SparseArithmetic, OrderOfComplexAdditions)
{
    // Where 1 meets x y, whose real part is 2^53 - 2^53, it only stays when the product is complete before.
    const zyn_z x = {0x1p27, 0x1p26}, y = {0x1p26, 0x1p27}, one = {1, 0}, a[] = {one, x};
    zyn_z b[] = {one, y}, c;
    std::int64_t zero = 0, i = 1, two = 2, row[] = {1, 3}, rows[] = {1, 2, 3}, ja[] = {1, 2}, ones[] = {1, 1}, jc,
                 ic[2], info;
    zyn_spblas_zmcsr_notr(&i, &i, &i, &i, &zero, a, ja, row, b, ones, rows, &c, &jc, ic, &i, &info);
    // 1 + 2^53 rounds to 2^53, and taking 2^53 away leaves 0: the two parts of the product were
    // added one after the other.
    EXPECT_EQ(c.re, 0);
    zyn_spblas_zmultcsr_tr(&zero, &two, &i, &i, &zero, &i, a, ones, rows, b, ones, rows, &c, &jc, ic, &i, &info);
    // Here x y was complete, with the real part 0, before it met the 1.
    EXPECT_EQ(c.re, 1);
    zyn_z left = one, right = y;
    zyn_spblas_zmcsradd_notr(&i, &i, &zero, &zero, &left, ja, rows, &x, &right, ja, rows, &c, &jc, ic, &i, &info);
    EXPECT_EQ(c.re, 1);
    zyn_spblas_zmcsradd_tr(&zero, &i, &i, &zero, &zero, &left, ja, rows, &x, &right, ja, rows, &c, &jc, ic, &i, &i,
                           &info);
    EXPECT_EQ(c.re, 0);
}

TEST(SparseArithmetic, ProductsAfterTheRoomHasEndedDontCount)
{
    // Row 1 meets columns 1, 2 and 1 again, with room for the first one.
    const double a[] = {1, 1, 1}, b[] = {3, 5, 7};
    const std::int64_t zero = 0, one = 1, two = 2, ja[] = {1, 2, 3}, ia[] = {1, 4}, jb[] = {1, 2, 1},
                       ib[] = {1, 2, 3, 4};
    double c;
    std::int64_t jc, ic[2], info;
    zyn_spblas_dmcsr_notr(&one, &one, &one, &two, &zero, a, ja, ia, b, jb, ib, &c, &jc, ic, &one, &info);
    // The 3 takes the only place and column 2 finds none. The 7 would fit into column 1 again but
    // comes later, so c is 3 and not 10.
    EXPECT_TRUE(info == 1 && jc == 1 && c == 3);
}

TEST(SparseArithmetic, ARowMaySpreadOverManyColumns)
{
    const float a = 1, b[] = {1, 2, 3, 4, 5};
    // The single row of b has its five columns out of order and far apart. The result must be
    // sorted: column 1 comes first with its value 3, and column n last with 1.
    const std::int32_t zero = 0, one = 1, n = 300'000, room = 5, ia[] = {1, 2}, jb[] = {n, 5000, 1, 270'000, 65},
                       ib[] = {1, 6};
    std::vector<float> c(room);
    std::vector<std::int32_t> jc(room), ic(2);
    std::int32_t info;
    zyn_spblas_lp64_smcsr_notr(&one, &one, &one, &n, &zero, &a, &one, ia, b, jb, ib, c.data(), jc.data(), ic.data(),
                               &room, &info);
    EXPECT_EQ(jc, (std::vector<std::int32_t>{1, 65, 5000, 270'000, n}));
    EXPECT_EQ(c, (std::vector<float>{3, 5, 2, 4, 1}));
}

TEST(SparseArithmetic, WithoutMemory)
{
    double a = 1, c = 7;
    // The sevens mark what must not be written: when memory is refused, info is -1 and the results
    // stay as they were.
    std::int64_t zero = 0, i = 1, ja = 1, ia[] = {1, 2}, jc = 7, ic[] = {7, 7}, info;
    const auto expect_nothing = [&] {
        EXPECT_EQ(info, -1);
        EXPECT_TRUE(c == 7 && jc == 7 && ic[0] == 7 && ic[1] == 7);
    };
    const WithoutMemory refused;
    zyn_spblas_dmcsr_notr(&i, &i, &i, &i, &zero, &a, &ja, ia, &a, &ja, ia, &c, &jc, ic, &i, &info);
    expect_nothing();
    zyn_spblas_dmultcsr_tr(&zero, &i, &i, &i, &zero, &i, &a, &ja, ia, &a, &ja, ia, &c, &jc, ic, &i, &info);
    expect_nothing();
    zyn_spblas_dmcsradd_tr(&zero, &i, &i, &zero, &zero, &a, &ja, ia, &a, &a, &ja, ia, &c, &jc, ic, &i, &i, &info);
    expect_nothing();
}
