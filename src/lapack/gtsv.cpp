// Solves A X = B for a small tridiagonal A by elimination that interchanges neighbouring rows.
#include <cmath>

#include "base/export.h"
#include "base/scalar.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

/// 0, or the row (counted from 1) whose pivot is 0.
template <class R>
Index eliminate(Index n, Index nrhs, R* dl, R* d, R* du, R* b, Index ldb)
{
    // After step i, row i of U lies in d[i], du[i] and, two places right of the diagonal, dl[i],
    // whose subdiagonal element is no longer needed.
    for (Index i = 0; i + 1 < n; ++i) {
        const bool inner = i + 2 < n;  // the row below has an element that an interchange brings up
        const bool stays = std::fabs(d[i]) >= std::fabs(dl[i]);  // a NaN interchanges
        // Staying with d[i] == 0 means that dl[i] is 0 as well, so the column offers no pivot. B
        // keeps the changes of the steps before.
        if (stays && d[i] == 0) return i + 1;
        const R factor = stays ? dl[i] / d[i] : d[i] / dl[i];
        if (stays) {
            d[i + 1] -= factor * du[i];
            // The back substitution reads dl[i] in all rows but the last two, so it must be 0
            // where no element came up.
            if (inner) dl[i] = 0;
        } else {
            // With d[i] = 1, dl[i] = 2, du[i] = 3 and below = 4 the factor is 0.5: row i becomes
            // (2, 4) and d[i + 1] = 3 - 0.5 * 4 = 1.
            const R below = d[i + 1];
            d[i] = dl[i];
            d[i + 1] = du[i] - factor * below;
            du[i] = below;
            if (inner) {
                dl[i] = du[i + 1];
                du[i + 1] = 0 - factor * dl[i];
            }
        }
        for (Index j = 0; j < nrhs; ++j) {
            R* const x = b + i + j * ldb;
            const R upper = x[!stays], lower = x[stays];
            x[0] = upper;
            x[1] = lower - factor * upper;
        }
    }
    // The loop does not test the last pivot; for n = 1 this is the only test.
    return d[n - 1] == 0 ? n : 0;
}

template <class R>
Index solve(Index n, Index nrhs, R* dl, R* d, R* du, R* b, Index ldb)
{
    if (const Index failed = eliminate(n, nrhs, dl, d, du, b, ldb)) return failed;
    for (Index j = 0; j < nrhs; ++j) {
        R* const x = b + j * ldb;
        x[n - 1] /= d[n - 1];
        // dl[n - 2] still holds its subdiagonal element, so this row cannot go through the loop
        // below.
        if (n > 1) x[n - 2] = (x[n - 2] - du[n - 2] * x[n - 1]) / d[n - 2];
        for (Index i = n - 3; i >= 0; --i) x[i] = (x[i] - du[i] * x[i + 1] - dl[i] * x[i + 2]) / d[i];
    }
    return 0;
}

}  // namespace

}  // namespace zyn::lapack

#define DEFINE(p)                                                                                                 \
    ZYN_EXPORT void zyn_lapack_ps_##p##gtsv_small(const int64_t* n, const int64_t* nrhs, zyn_##p* dl, zyn_##p* d, \
                                                  zyn_##p* du, zyn_##p* b, const int64_t* ldb, int64_t* info)     \
    {                                                                                                             \
        *info = *n < 1 ? 0 : zyn::lapack::solve(*n, *nrhs, dl, d, du, b, *ldb);                                   \
    }
DEFINE(s)
DEFINE(d)
