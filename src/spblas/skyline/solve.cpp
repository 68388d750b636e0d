// Triangular systems in skyline storage: T y = x row by row, or Tᵀ y = x column by column from the end.
#include "base/export.h"
#include "base/quotient.h"
#include "spblas/skyline/profiles.h"
#include "zyn/spblas_skyline.h"

namespace zyn::spblas {
namespace {

// Solves in place, one profile per step. Untransposed, a row first gathers the unknowns before it,
// which are final by then; transposed, each finished unknown is taken out of the rows above, which
// are still to come.
template <class T, class Int>
void solve(bool transposed, bool nonunit, Index m, const T* val, const Int* pntr, T* x)
{
    for (Index step = 0; step < m; ++step) {
        const Index i = transposed ? m - 1 - step : step;
        const Profile<T> a = profile(val, pntr, i);
        // Must precede the division: the quotient is due on the whole difference. The count leaves
        // out the diagonal.
        if (!transposed) x[i] -= dot(a.length - 1, x + a.start, a.entries);
        if (nonunit) x[i] = quotient(x[i], a.diagonal());
        // Needs the final x[i], so it follows the division.
        if (transposed) axpy(a.length - 1, T() - x[i], a.entries, x + a.start);
    }
}

}  // namespace
}  // namespace zyn::spblas

#define ROUTINES(p, Int, width)                                                                                    \
    ZYN_EXPORT void zyn_spblas_##width##p##skysvk(const Int* form, const void*, const Int* op, const Int* nonunit, \
                                                  const Int* m, const zyn_##p* val, const Int* pntr, zyn_##p* x)   \
    {                                                                                                              \
        if (*m > 0) zyn::spblas::solve((*form == 0) != (*op == 0), *nonunit != 0, *m, val, pntr, x);               \
    }
ZYN_ALL_TYPES(ROUTINES)
