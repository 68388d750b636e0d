// Compressed rows and coordinates.
#include "spblas/convert/job.h"
#include "spblas/counting_sort.h"

namespace zyn::spblas {
namespace {

// Positions are counted from ia[0], so job[1] matters for the column numbers only. Both refusals
// come before any output, nnz included.
template <class Int>
Int to_coordinates(const Int* job, Index m, const double* acsr, const Int* ja, const Int* ia, Int* nnz, double* acoo,
                   Int* rowind, Int* colind)
{
    // A negative m then reads ia[0] twice and has no entries.
    m = std::max<Index>(m, 0);
    const Index entries = Index(ia[m]) - ia[0], base = job[1], to_base = job[2], arrays = job[5];
    if (entries > job[4]) return 1;
    // 1 asks for rowind, 2 for colind as well, and 3 for acoo too.
    if (arrays < 1 || arrays > 3) return 2;
    if (arrays == 3) std::copy_n(acsr, std::max<Index>(entries, 0), acoo);
    if (arrays >= 2)
        for (Index k = 0; k < entries; ++k) colind[k] = static_cast<Int>(ja[k] + (to_base - base));
    // ia = 1, 3, 4 with to_base = 0 gives rowind = 0, 0, 1.
    for (Index i = 0; i < m; ++i)
        for (Index p = ia[i]; p < ia[i + 1]; ++p) rowind[p - ia[0]] = static_cast<Int>(i + to_base);
    *nnz = static_cast<Int>(entries);
    return 0;
}

// job[5] picks the output: 1 leaves ja and acsr alone, 2 copies the entries in the given order and
// leaves ia alone, and other values sort by rows. Only 0 checks the room in job[4].
template <class Int>
Int from_coordinates(const Int* job, Index m, double* acsr, Int* ja, Int* ia, Index nnz, const double* acoo,
                     const Int* rowind, const Int* colind)
{
    const Index base = job[1], from_base = job[2];
    const bool only_starts = job[5] == 1, keeps_order = job[5] == 2;
    const auto place = [&](Index q, Index k) {
        acsr[q] = acoo[k];
        ja[q] = static_cast<Int>(colind[k] + (base - from_base));
    };
    if (keeps_order) {
        for (Index k = 0; k < nnz; ++k) place(k, k);
        return 0;
    }
    if (job[5] == 0 && nnz > job[4]) return 1;
    // ia has to hold numbers up to nnz + base.
    if (!has_positions<Int>(nnz, base)) return no_memory;
    // The row counts from 0 here; k comes back to place along with the position found for it.
    const auto each = [&](auto take) {
        for (Index k = 0; k < nnz; ++k) take(rowind[k] - from_base, k);
    };
    const bool complete =
        only_starts ? sort_by_row(ia, m, base, each, [](Index, Index) {}) : sort_by_row(ia, m, base, each, place);
    return complete ? 0 : outside;
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

// nnz is a result on the way to coordinates and an argument on the way back.
#define ROUTINE(Int, width)                                                                                       \
    ZYN_EXPORT void zyn_spblas_##width##zyn_dcsrcoo(const Int* job, const Int* m, double* acsr, Int* ja, Int* ia, \
                                                    Int* nnz, double* acoo, Int* rowind, Int* colind, Int* info)  \
    {                                                                                                             \
        *info = job[0] == 0 ? to_coordinates(job, *m, acsr, ja, ia, nnz, acoo, rowind, colind)                    \
                            : from_coordinates(job, *m, acsr, ja, ia, *nnz, acoo, rowind, colind);                \
    }
ROUTINE(int64_t, )
ROUTINE(int32_t, lp64_)
