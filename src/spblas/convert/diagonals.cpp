// Compressed rows and diagonals.
#include <algorithm>

#include "spblas/convert/job.h"

namespace zyn::spblas {
namespace {

/// idiag := the distances of all diagonals with an entry, those with the most entries first and equal ones from the
/// lowest; gives back their number. `counts` has room for as many.
template <class Int, class Each>
Index choose_diagonals(Each each, Int* idiag, double* counts)
{
    // idiag serves as the list of distances seen so far and is searched from the front, so the
    // time grows with the number of diagonals.
    Index found = 0;
    each([&](Index, Index, Index distance) {
        const Index d = std::find(idiag, idiag + found, distance) - idiag;
        if (d == found) {
            idiag[found] = static_cast<Int>(distance);
            // The slot is cleared only now, as counts comes in with whatever it held.
            counts[found++] = 0;
        }
        ++counts[d];
    });
    // Insertion sort that moves both arrays together. No distance occurs twice, so the order is
    // settled: counts 2, 5, 5 at distances 0, 1, -1 end as 5, 5, 2 at -1, 1, 0.
    for (Index d = 1; d < found; ++d)
        for (Index k = d; k > 0; --k) {
            if (counts[k - 1] > counts[k] || (counts[k - 1] == counts[k] && idiag[k - 1] < idiag[k])) break;
            std::swap(counts[k - 1], counts[k]);
            std::swap(idiag[k - 1], idiag[k]);
        }
    return found;
}

template <class Int>
void to_diagonals(const Int* job, Index m, const double* acsr, const Int* ja, const Int* ia, double* adia, Index lval,
                  Int* idiag, Int* ndiag, double* acsr_rem, Int* ja_rem, Int* ia_rem)
{
    const Index base = job[1], rest_base = job[2];
    // 10 chooses the diagonals and drops the other entries, 1 takes the caller's idiag and ndiag
    // and keeps the rest, 11 chooses and keeps.
    const bool chooses = job[5] / 10 != 0, keeps_rest = job[5] % 10 != 0;
    // Counting and copying share this walk, so both pass over the same columns outside the matrix.
    const auto each = [&](auto take) {
        for (Index i = 0; i < m; ++i)
            for (Index p = ia[i] - base; p < ia[i + 1] - base; ++p)
                if (const Index j = ja[p] - base; is_inside(j, m)) take(i, p, j - i);
    };
    // The counts lie in adia, which has a column for each diagonal.
    if (chooses) *ndiag = static_cast<Int>(choose_diagonals(each, idiag, adia));
    // Read only now, as the choice may just have set it.
    const Index diagonals = *ndiag;
    // Clears the counts as well as the places on a diagonal that have no entry.
    if (diagonals > 0 && lval > 0) std::fill_n(adia, lval * diagonals, 0.0);

    if (keeps_rest) std::fill_n(ia_rem, std::max<Index>(m, 0) + 1, Int(0));
    Index rest = 0;
    each([&](Index i, Index p, Index distance) {
        // If the caller's idiag names a distance twice, the first one gets the entries.
        const Index d = std::find(idiag, idiag + diagonals, distance) - idiag;
        if (d < diagonals) {
            adia[i + d * lval] = acsr[p];
        } else if (keeps_rest) {
            acsr_rem[rest] = acsr[p];
            ja_rem[rest++] = static_cast<Int>(i + distance + rest_base);
            // Row i is counted one place further on, for the sums below.
            ++ia_rem[i + 1];
        }
    });
    if (!keeps_rest) return;
    ia_rem[0] = static_cast<Int>(rest_base);
    // Counts become ends, and the base travels along from ia_rem[0]: counts 2, 0, 1 with base 1
    // give 1, 3, 3, 4.
    for (Index i = 0; i < m; ++i) ia_rem[i + 1] += ia_rem[i];
}

// The entries of a row come in the order of idiag, which need not be that of the columns.
template <class Int>
void from_diagonals(const Int* job, Index m, double* acsr, Int* ja, Int* ia, const double* adia, Index lval,
                    const Int* idiag, Index ndiag)
{
    const Index base = job[1];
    Index count = 0;
    ia[0] = static_cast<Int>(base);
    for (Index i = 0; i < m; ++i) {
        for (Index d = 0; d < ndiag; ++d) {
            const Index j = i + idiag[d];
            // The bounds are tested first, so that adia is read only where the diagonal crosses
            // the matrix: with m = 4, row 3 and distance 1 give column 4 and are skipped. With
            // job[5] = 0 stored zeros are dropped too.
            if (!is_inside(j, m) || (job[5] == 0 && adia[i + d * lval] == 0)) continue;
            acsr[count] = adia[i + d * lval];
            ja[count++] = static_cast<Int>(j + base);
        }
        ia[i + 1] = static_cast<Int>(count + base);
    }
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define ROUTINE(Int, width)                                                                                       \
    ZYN_EXPORT void zyn_spblas_##width##zyn_dcsrdia(const Int* job, const Int* m, double* acsr, Int* ja, Int* ia, \
                                                    double* adia, const Int* lval, Int* idiag, Int* ndiag,        \
                                                    double* acsr_rem, Int* ja_rem, Int* ia_rem)                   \
    {                                                                                                             \
        if (job[0] == 0)                                                                                          \
            to_diagonals(job, *m, acsr, ja, ia, adia, *lval, idiag, ndiag, acsr_rem, ja_rem, ia_rem);             \
        else                                                                                                      \
            from_diagonals(job, *m, acsr, ja, ia, adia, *lval, idiag, *ndiag);                                    \
    }
ROUTINE(int64_t, )
ROUTINE(int32_t, lp64_)
