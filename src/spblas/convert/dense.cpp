// A dense matrix, or one triangle of it with the diagonal, and compressed rows.
#include <algorithm>

#include "spblas/convert/job.h"
#include "spblas/dense.h"

namespace zyn::spblas {
namespace {

enum Part { lower, upper, all };

/// The columns of row i that belong to the part.
Range columns_of(Index part, Index i, Index n)
{
    return {part == upper ? i : 0, part == lower ? std::min(i + 1, n) : n};
}

template <class Int>
Int from_dense(const Int* job, Index m, Index n, const double* adns, Index lda, double* acsr, Int* ja, Int* ia)
{
    const bool by_rows = job[1] == 0, fills = job[5] != 0;
    const Index base = job[2] != 0, part = job[3], room = job[4];
    // The room ends the work at once in this one case also where only ia is wanted.
    const bool stops = fills || (by_rows && base == 1 && part != all);
    const Index row_step = by_rows ? lda : 1, column_step = by_rows ? 1 : lda;
    // The columns that aren't 0 are found first, a piece of the row at a time and without a branch on each element:
    // with one in ten that takes half the time.
    constexpr Index piece = 256;
    Index found[piece];

    ia[0] = job[2];
    if (part < lower || part > all) return 0;
    Index count = 0, full = 0;
    for (Index i = 0; i < m; ++i) {
        const Range columns = columns_of(part, i, n);
        for (Index begin = columns.begin; begin < columns.end; begin += piece) {
            Index nonzeros = 0;
            for (Index j = begin; j < std::min(begin + piece, columns.end); ++j) {
                found[nonzeros] = j;
                nonzeros += adns[i * row_step + j * column_step] != 0;
            }
            for (Index k = 0; k < nonzeros; ++k, ++count) {
                if (count >= room) {
                    full = std::max<Index>(i + base, 1);
                    if (stops) return static_cast<Int>(full);
                } else if (fills) {
                    ja[count] = static_cast<Int>(found[k] + base);
                    acsr[count] = adns[i * row_step + found[k] * column_step];
                }
            }
        }
        ia[i + 1] = static_cast<Int>(count + base);
    }
    return has_positions<Int>(count, base) ? static_cast<Int>(full) : no_memory;
}

/// Zeros in the part of a matrix that lies row by row.
void clear(Index part, Index m, Index n, double* a, Index lda)
{
    for (Index i = 0; i < m; ++i) {
        const Range columns = columns_of(part, i, n);
        if (columns.begin < columns.end) std::fill(a + i * lda + columns.begin, a + i * lda + columns.end, 0.0);
    }
}

template <class Int>
Int to_dense(const Int* job, Index m, Index n, double* adns, Index lda, const double* acsr, const Int* ja,
             const Int* ia)
{
    const bool by_rows = job[1] == 0;
    const Index base = job[2] != 0, part = job[3];
    if (part >= lower && part <= all) {
        if (by_rows)
            clear(part, m, n, adns, lda);
        else
            clear(part == all ? all : part == lower ? upper : lower, n, m, adns, lda);
    }
    for (Index i = 0; i < m; ++i)
        for (Index p = ia[i] - base; p < ia[i + 1] - base; ++p) {
            const Index j = ja[p] - base;
            if (!is_inside(j, n)) return static_cast<Int>(i + 1);
            adns[by_rows ? i * lda + j : i + j * lda] = acsr[p];
        }
    return 0;
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define ROUTINE(Int, width)                                                                                    \
    ZYN_EXPORT void zyn_spblas_##width##zyn_ddnscsr(const Int* job, const Int* m, const Int* n, double* adns,  \
                                                    const Int* lda, double* acsr, Int* ja, Int* ia, Int* info) \
    {                                                                                                          \
        *info = job[0] == 0   ? from_dense(job, *m, *n, adns, *lda, acsr, ja, ia)                              \
                : job[0] == 1 ? to_dense(job, *m, *n, adns, *lda, acsr, ja, ia)                                \
                              : 0;                                                                             \
    }
ROUTINE(int64_t, )
ROUTINE(int32_t, lp64_)
