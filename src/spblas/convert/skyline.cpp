// Compressed rows and the skyline of one triangle. A profile is a row of the lower triangle or a column of the upper
// one, from its first entry to the diagonal.
#include "spblas/convert/job.h"
#include "spblas/counting_sort.h"

namespace zyn::spblas {
namespace {

// Goes over the triangle twice: first to find the length of each profile, then, once the pointers
// are known, to place the values.
template <class Int>
void to_skyline(const Int* job, Index m, const double* acsr, const Int* ja, const Int* ia, double* asky, Int* pntr,
                Int* info)
{
    const Index base = job[1], to_base = job[2];
    const bool lower = job[3] == 0, fills = job[5] == 0;
    m = std::max<Index>(m, 0);
    bool complete = true;
    // take(profile, distance from the diagonal, position) for the triangle's entries
    const auto each = [&](auto take) {
        for (Index i = 0; i < m; ++i)
            for (Index p = ia[i] - base; p < ia[i + 1] - base; ++p) {
                const Index j = ja[p] - base;
                if (!is_inside(j, m))
                    complete = false;
                else if (lower ? j <= i : j >= i)
                    take(lower ? i : j, lower ? i - j : j - i, p);
            }
    };
    // A profile has at least its diagonal, even without any entry.
    std::fill_n(pntr + 1, m, Int(1));
    // In the lower triangle, a row 4 that begins in column 1 reaches distance 3 and has length 4.
    each([&](Index profile, Index distance, Index) {
        pntr[profile + 1] = std::max(pntr[profile + 1], static_cast<Int>(distance + 1));
    });
    pntr[0] = static_cast<Int>(to_base);
    Index total = 0;
    // Lengths become ends: 1, 2, 1 from base 1 give 1, 2, 4, 5. The sum is kept in total, since an
    // Int may be too narrow for it.
    for (Index i = 0; i < m; ++i) {
        total += pntr[i + 1];
        pntr[i + 1] = static_cast<Int>(to_base + total);
    }
    // Tests with base 1 whatever to_base is, as the pointers may be moved to count from 1 below.
    if (!has_positions<Int>(total, 1)) {
        *info = no_memory;
        return;
    }
    if (!fills) return;
    // The pointers are complete by now, so they tell the room that is needed, while asky is still
    // untouched.
    if (total > job[4]) {
        // Callers of the lower triangle read the room that is needed from pointers that count from 1.
        for (Index i = 0; lower && i <= m; ++i) pntr[i] += static_cast<Int>(1 - to_base);
        *info = 1;
        return;
    }
    // Gaps within a profile are stored as zeros.
    std::fill_n(asky, total, 0.0);
    // A profile ends with its diagonal, and the distance counts back from there. With an end of 5
    // and base 1 the diagonal lies at 3, and distance 2 at 1.
    each([&](Index profile, Index distance, Index p) { asky[pntr[profile + 1] - to_base - 1 - distance] = acsr[p]; });
    *info = complete ? 0 : outside;
}

template <class Int>
void from_skyline(const Int* job, Index m, double* acsr, Int* ja, Int* ia, const double* asky, const Int* pntr)
{
    const Index base = job[1], from_base = job[2];
    const bool lower = job[3] == 0;
    const auto each = [&](auto take) {
        for (Index i = 0; i < m; ++i) {
            const Index diagonal = pntr[i + 1] - from_base - 1;
            // With i = 4 and the diagonal at 5, q = 3 is 2 away and gives k = 2. Zeros are passed
            // over, on the diagonal too.
            for (Index q = pntr[i] - from_base; q <= diagonal; ++q)
                if (const Index k = i - (diagonal - q); asky[q] != 0) take(lower ? i : k, lower ? k : i, q);
        }
    };
    // Profiles of the upper triangle are columns, so their entries don't come row by row and have
    // to be sorted.
    sort_by_row(ia, m, base, each, [&](Index p, Index column, Index q) {
        acsr[p] = asky[q];
        ja[p] = static_cast<Int>(column + base);
    });
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define ROUTINE(Int, width)                                                                                       \
    ZYN_EXPORT void zyn_spblas_##width##zyn_dcsrsky(const Int* job, const Int* m, double* acsr, Int* ja, Int* ia, \
                                                    double* asky, Int* pntr, Int* info)                           \
    {                                                                                                             \
        if (job[0] == 0)                                                                                          \
            to_skyline(job, *m, acsr, ja, ia, asky, pntr, info);                                                  \
        else                                                                                                      \
            from_skyline(job, *m, acsr, ja, ia, asky, pntr);                                                      \
    }
ROUTINE(int64_t, )
ROUTINE(int32_t, lp64_)
