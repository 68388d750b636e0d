/*
 * Compares the coordinate-storage product kernels with reference results and with a few sums
 * worked out by hand. The templates read a kernel's traits from its name, draw random entries, and
 * give check_vector or check_columns these entries by rows, along with a lambda that calls the
 * kernel on the raw arrays. The later tests call single kernels directly to pin down the order of
 * additions, long and empty inputs, and entries that must be passed over.
 */
#include "spblas/checks.h"
#include "spblas/coo/stored_matrix.h"
#include "zyn/spblas_coo.h"

using namespace testing_support;

namespace {

constexpr Index m = 11, count = 70;

// Places are drawn independently, so entries come unsorted and may name the same place twice; a
// kernel has to add such duplicates.
template <class T, class Int>
CooMatrix<T, Int> random_matrix(Letters k)
{
    CooMatrix<T, Int> a = {m, k.base - '0', {}, {}, {}};
    for (Index e = 0; e < count; ++e) a.add(k, random_number(0, m - 1), random_number(0, m - 1), random_whole<T>());
    return a;
}

/// What a kernel doesn't use is null.
template <class T, class Int, class Kernel>
void check_mv(const std::string& name, Kernel kernel)
{
    const Letters k(name);
    // Triangular kernels and general ones of base 0 take the number of entries, the others a first
    // and last entry.
    const bool ranged = k.kind != 't' && !(k.kind == 'g' && k.base == '0');
    const Int rows = m, entries = count;
    for (const auto& range : {std::pair<Int, Int>(1, count), {7, 40}, {5, 4}}) {
        const auto a = random_matrix<T, Int>(k);
        // The kernel's range counts from 1 and includes its end, while rows() counts from 0 and
        // excludes it: 7 to 40 becomes rows(6, 40), 34 entries, and 5 to 4 becomes rows(4, 4),
        // none.
        const auto used = a.rows(ranged ? range.first - 1 : 0, ranged ? range.second : count);
        check_vector<T>(name, used, 1, m, [&](T alpha, const T* x, T* y) {
            kernel(ranged ? &range.first : nullptr, ranged ? &range.second : nullptr,
                   k.diagonal == 'u' ? &rows : nullptr, nullptr, &alpha, a.val.data(), a.rowind.data(), a.colind.data(),
                   ranged ? nullptr : &entries, x, y);
        });
    }
}

template <class T, class Int, class Kernel>
void check_mv_whole(const std::string& name, Kernel kernel)
{
    const Letters k(name);
    const Int rows = m, entries = count;
    const auto a = random_matrix<T, Int>(k);
    check_vector<T>(name, a.rows(0, count), 1, m, [&](T alpha, const T* x, T* y) {
        // With ones on the diagonal the row count takes the place of the entry count, and all
        // matrix arrays are null.
        if (k.diagonal == 'u')
            kernel(&rows, nullptr, &alpha, nullptr, nullptr, nullptr, nullptr, x, y);
        else
            kernel(nullptr, nullptr, &alpha, a.val.data(), a.rowind.data(), a.colind.data(), &entries, x, y);
    });
}

template <class T, class Int, class Kernel>
void check_mm(const std::string& name, Kernel kernel)
{
    const Letters k(name);
    const Int rows = m, entries = count;
    // These are ranges of columns, 19, 15, 6, 3 and none; each run uses all 70 entries.
    for (const auto& range : {std::pair<Int, Int>(1, 19), {1, 15}, {2, 7}, {3, 5}, {2, 1}}) {
        const auto a = random_matrix<T, Int>(k);
        check_columns<Int, T>(name, a.rows(0, count), range.first, range.second, [&](T alpha, auto... dense) {
            kernel(&range.first, &range.second, k.diagonal == 'u' ? &rows : nullptr, nullptr, &alpha, a.val.data(),
                   a.rowind.data(), a.colind.data(), &entries, dense...);
        });
    }
}

TEST(CooProducts, EachNameComputesWhatItSpells)
{
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_mv, p, code)
    ZYN_COO_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS);
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_mv_whole, p, code)
    ZYN_COO_MV_WHOLE(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS);
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) CHECK_BOTH(check_mm, p, code)
    ZYN_COO_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS);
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
    // The range 1 to 1 picks a single entry, and tenth serves as both alpha and the value array.
    // Grouped the other way, the product would be 0.003.
    zyn_spblas_dcoo1ng__f__mvout_par(&first, &first, nullptr, nullptr, &tenth, &tenth, ones, ones, nullptr, third,
                                     y + 2);
    EXPECT_EQ(y[0], 0);
    EXPECT_EQ(y[1], 0);
    EXPECT_EQ(y[2], 0.0030000000000000005);
}

/// For a vector, and for a matrix of one column.
TEST(CooProducts, RowsOfEqualLengthBesideOthers)
{
    const std::int64_t one = 1, last = 20000;
    for (const std::string name : {"dcoo1ng__f__mvout_par", "dcoo0ng__c__mmout_par"}) {
        CooMatrix<double, std::int64_t> a = {m, Letters(name).base - '0', {}, {}, {}};
        // The first half comes in runs of eight entries to a row, the rows going round: entries 80
        // to 87 are in row 10, 88 to 95 in row 0 again. The rest fall on random rows.
        for (Index e = 0; e < last; ++e)
            a.add(Letters(name), e < last / 2 ? e / 8 % m : random_number(0, m - 1), random_number(0, m - 1),
                  random_whole<double>());
        check_vector<double>(name, a.rows(0, last), 1, m, [&](double alpha, const double* x, double* y) {
            if (a.base == 1)
                zyn_spblas_dcoo1ng__f__mvout_par(&one, &last, nullptr, nullptr, &alpha, a.val.data(), a.rowind.data(),
                                                 a.colind.data(), nullptr, x, y);
            else
                zyn_spblas_dcoo0ng__c__mmout_par(&one, &one, nullptr, nullptr, &alpha, a.val.data(), a.rowind.data(),
                                                 a.colind.data(), &last, x, &one, y, &one);
        });
    }
}

TEST(CooProducts, WithoutEntriesNothingElseIsRead)
{
    // The range 1 to 0 and the count 0 both mean no entries. Even alpha is null, so returning from
    // the calls is the whole test.
    const std::int64_t zero = 0, one = 1;
    zyn_spblas_dcoo1nslnf__mvout_par(&one, &zero, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                                     nullptr, nullptr);
    zyn_spblas_dcoo1ng__f__mmout_par(&one, &one, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, &zero, nullptr,
                                     nullptr, nullptr, nullptr);
}

TEST(CooProducts, EntriesThatDontCountMayNameAnyRow)
{
    // Such an entry lies above the diagonal. Indexing x or y with it before comparing row and
    // column would reach far outside the arrays.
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
    // Only the middle entry can count, 5 · 2 = 10; the last kernel leaves out the diagonal too and
    // adds nothing.
    EXPECT_EQ(y, (std::vector<double>{10, 10, 10, 0}));
}

}  // namespace
