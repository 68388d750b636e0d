#include <cstring>

#include "spblas/coo/stored_matrix.h"
#include "support/guarded.h"
#include "zyn/spblas_coo.h"

using namespace testing_support;

namespace {

constexpr Index m = 11, count = 70;

template <class T, class Int>
CooMatrix<T, Int> random_matrix(Letters k)
{
    CooMatrix<T, Int> a = {m, k.base - '0', {}, {}, {}};
    for (Index e = 0; e < count; ++e) a.add(k, random_number(0, m - 1), random_number(0, m - 1), random_whole<T>());
    return a;
}

/// Products with one vector: `call` gets the matrix, alpha, x and y.
template <class T, class Int, class Call>
void check_vector(const std::string& name, Index begin, Index end, Call call)
{
    const Letters k(name);
    const auto a = random_matrix<T, Int>(k);
    const T alpha = random_whole<T>();
    Guarded<T> x(m), y(m);
    for (Index i = 0; i < m; ++i) x[i] = random_whole<T>(), y[i] = random_whole<T>();
    std::vector<T> expected(y.begin(), y.end());
    a.rows(begin, end)
        .multiply(
            k, 0, m - 1, alpha, [&](Index i) { return x[i]; }, [&](Index i) -> T& { return expected[i]; });
    call(a, alpha, x.data(), y.data());
    expect_equal(name, y, expected);
}

/// What a kernel doesn't use is null.
template <class T, class Int, class Kernel>
void check_mv(const std::string& name, Kernel kernel)
{
    const Letters k(name);
    const bool ranged = k.kind != 't' && !(k.kind == 'g' && k.base == '0');
    const Int rows = m, entries = count;
    for (const auto& [first, last] : {std::pair<Int, Int>(1, count), {7, 40}, {5, 4}})
        check_vector<T, Int>(name, ranged ? first - 1 : 0, ranged ? last : count,
                             [&](const auto& a, T alpha, const T* x, T* y) {
                                 kernel(ranged ? &first : nullptr, ranged ? &last : nullptr,
                                        k.diagonal == 'u' ? &rows : nullptr, nullptr, &alpha, a.val.data(),
                                        a.rowind.data(), a.colind.data(), ranged ? nullptr : &entries, x, y);
                             });
}

template <class T, class Int, class Kernel>
void check_mv_whole(const std::string& name, Kernel kernel)
{
    const Int rows = m, entries = count;
    check_vector<T, Int>(name, 0, count, [&](const auto& a, T alpha, const T* x, T* y) {
        if (Letters(name).diagonal == 'u')
            kernel(&rows, nullptr, &alpha, nullptr, nullptr, nullptr, nullptr, x, y);
        else
            kernel(nullptr, nullptr, &alpha, a.val.data(), a.rowind.data(), a.colind.data(), &entries, x, y);
    });
}

/// Products with some of 19 columns: whole blocks and every kind of rest.
template <class T, class Int, class Kernel>
void check_mm(const std::string& name, Kernel kernel)
{
    const Letters k(name);
    const bool by_rows = k.base == '0';
    const Index n = 19;
    const Int rows = m, entries = count, ldb = static_cast<Int>((by_rows ? n : m) + 1), ldc = ldb + 1;
    for (const auto& [first, last] : {std::pair<Int, Int>(1, n), {3, 5}, {2, 1}}) {
        const auto a = random_matrix<T, Int>(k);
        const T alpha = random_whole<T>();
        Guarded<T> b((by_rows ? m : n) * ldb, 1), c((by_rows ? m : n) * ldc, 1);
        for (T& element : b) element = random_whole<T>();
        for (T& element : c) element = random_whole<T>();
        std::vector<T> expected(c.begin(), c.end());
        for (Index j = first - 1; j < last; ++j)
            a.rows(0, count).multiply(
                k, 0, m - 1, alpha, [&](Index i) { return b[by_rows ? i * ldb + j : i + j * ldb]; },
                [&](Index i) -> T& { return expected[by_rows ? i * ldc + j : i + j * ldc]; });
        kernel(&first, &last, k.diagonal == 'u' ? &rows : nullptr, nullptr, &alpha, a.val.data(), a.rowind.data(),
               a.colind.data(), &entries, b.data(), &ldb, c.data(), &ldc);
        expect_equal(name, c, expected);
    }
}

TEST(CooProducts, EachNameComputesWhatItSpells)
{
#define CHECK_BOTH(check, p, code)                                \
    check<zyn_##p, std::int64_t>(#p #code, zyn_spblas_##p##code); \
    check<zyn_##p, std::int32_t>(#p #code, zyn_spblas_lp64_##p##code);
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_mv, p, code)
    ZYN_COO_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_mv_whole, p, code)
    ZYN_COO_MV_WHOLE(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_mm, p, code)
    ZYN_COO_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
}

TEST(CooProducts, EntriesAddOneByOneInTheirOrder)
{
    // 1 + h + h - 1 from the left loses both halves; (0.1 · 0.1) · 0.3, not 0.1 · (0.1 · 0.3)
    const double h = 0x1p-53, val[] = {1, h, h, -1}, tenth = 0.1, one = 1, x[] = {1}, third[] = {0.3};
    const std::int64_t zeros[] = {0, 0, 0, 0}, ones[] = {1, 1, 1, 1}, first = 1, four = 4;
    double y[] = {0, 0, 0};
    zyn_spblas_dcoo0ng__c__mvout_par(nullptr, nullptr, nullptr, nullptr, &one, val, zeros, zeros, &four, x, y);
    zyn_spblas_dcoo1ng__f__mvout_par(&first, &four, nullptr, nullptr, &one, val, ones, ones, nullptr, x, y + 1);
    zyn_spblas_dcoo1ng__f__mvout_par(&first, &first, nullptr, nullptr, &tenth, &tenth, ones, ones, nullptr, third,
                                     y + 2);
    EXPECT_EQ(y[0], 0);
    EXPECT_EQ(y[1], 0);
    EXPECT_EQ(y[2], 0.0030000000000000005);
}

TEST(CooProducts, EntriesThatDontCountMayNameAnyRow)
{
    constexpr std::int64_t far = 1LL << 40;
    const double val[] = {9, 5, 9}, one = 1, x[] = {2};
    const std::int64_t rows[] = {-far, 1, -far}, columns[] = {far, 1, far}, first = 1, three = 3;
    std::vector<double> y(4);
    zyn_spblas_dcoo1ntlnf__mvout_par(nullptr, nullptr, nullptr, nullptr, &one, val, rows, columns, &three, x, &y[0]);
    zyn_spblas_dcoo1nd_nf__mvout_seq(nullptr, nullptr, &one, val, rows, columns, &three, x, &y[1]);
    zyn_spblas_dcoo1nslnf__mmout_par(&first, &first, nullptr, nullptr, &one, val, rows, columns, &three, x, &first,
                                     &y[2], &first);
    zyn_spblas_dcoo1nal_f__mmout_par(&first, &first, nullptr, nullptr, &one, val, rows, columns, &three, x, &first,
                                     &y[3], &first);
    EXPECT_EQ(y, (std::vector<double>{10, 10, 10, 0}));
}

}  // namespace
