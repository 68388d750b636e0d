// A := alpha x y^T + A and A := alpha x y^H + A. Columns whose element of y is 0 stay as they are.
#include "base/export.h"
#include "blas/level2/update.h"
#include "zyn/blas_level2.h"

namespace zyn::level2 {

namespace {

// Each column takes its own multiple of x, alpha y(j) or alpha conj(y(j)). X is a plain pointer
// when x is contiguous and a Vector otherwise, so one body serves both.
template <bool conjugated, class T, class X>
void add_to_columns(Index m, Index n, T alpha, X x, Vector<const T> y, T* a, Index lda)
{
    walk<columns_to_update<T>>(n, true, false, [&](auto count, Index j) {
        // The columns that do change are gathered at the front of both arrays, so changed is their
        // number and also the next free place.
        T *column[count] = {}, t[count] = {};
        int changed = 0;
        for (int c = 0; c < count; ++c) {
            const T element = y[j + c], factor = alpha * conj_if<conjugated>(element);
            // A factor that vanishes changes nothing either, except where single complex products make NaNs of it.
            if (element == T() || (factor == T() && (!Complex<T> || halves_of<T, X>))) continue;
            column[changed] = a + (j + c) * lda;
            t[changed++] = factor;
        }
        // Only a full group shares one pass. If y holds 3, 0, 5, 1 for a group of four, changed
        // ends at 3 and those three columns are updated one by one.
        if (changed == count) return add_multiples<count>(0, m, column, x, t);
        for (int c = 0; c < changed; ++c) add_multiples<1>(0, m, {column[c]}, x, {t[c]});
    });
}

template <bool conjugated, class T>
void add_rank_1(Index m, Index n, T alpha, const T* x, Index incx, const T* y, Index incy, T* a, Index lda)
{
    const Vector<const T> row(y, n, incy);
    if (incx == 1)
        add_to_columns<conjugated>(m, n, alpha, x, row, a, lda);
    else
        add_to_columns<conjugated>(m, n, alpha, Vector<const T>(x, m, incx), row, a, lda);
}

}  // namespace

}  // namespace zyn::level2

// The test comes before the increments and lda are read, so with an empty matrix or alpha = 0
// neither they nor the arrays are touched.
#define DEFINE(p, name, conjugated)                                                                             \
    ZYN_EXPORT void zyn_blas_##name(const int64_t* m, const int64_t* n, const zyn_##p* alpha, const zyn_##p* x, \
                                    const int64_t* incx, const zyn_##p* y, const int64_t* incy, zyn_##p* a,     \
                                    const int64_t* lda)                                                         \
    {                                                                                                           \
        if (*m < 1 || *n < 1 || *alpha == zyn_##p()) return;                                                    \
        zyn::level2::add_rank_1<conjugated>(*m, *n, *alpha, x, *incx, y, *incy, a, *lda);                       \
    }
// Real kinds need one routine, as conjugation would change nothing.
DEFINE(s, sger, false)
DEFINE(d, dger, false)
DEFINE(c, cgeru, false)
DEFINE(c, cgerc, true)
DEFINE(z, zgeru, false)
DEFINE(z, zgerc, true)
