// Sparse vectors: x holds nz values, and x[k] belongs to y[indx[k] - 1]. A place may occur several times, so the values
// are taken strictly in turn.
#include <utility>

#include "base/export.h"
#include "base/inline.h"
#include "base/scalar.h"
#include "base/sum.h"
#include "zyn/blas_level1.h"

namespace zyn {
namespace {

/// step(x_k, y at its place) for each value in turn.
template <class X, class Y, class Step>
ALWAYS_INLINE inline void for_values(Index nz, X* x, const Index* indx, Y* y, Step step)
{
    // Places count from 1: with indx = {3, 1}, x[0] meets y[2] and x[1] meets y[0]. The order of k
    // matters as soon as a place is repeated, because a step then sees what an earlier one left in
    // y, so the loop must not be reordered. Zero or negative nz runs no step.
    for (Index k = 0; k < nz; ++k) step(x[k], y[indx[k] - 1]);
}

// Serves the complex products at the end; the real ones go through sum_in_pairs instead, so their
// additions are ordered separately. Conjugation applies to the sparse x, not to y, and is settled
// at compile time.
template <bool conjugate, class T>
T dot(Index nz, const T* x, const Index* indx, const T* y)
{
    // This zero is also the result for an empty vector, so the callers can store it without
    // testing nz.
    T sum = {};
    // One running sum takes the products in the order of storage, which fixes the rounding. For x
    // = 1+2i and y = 3+4i the term is -5+10i, or 11-2i with conjugation.
    for_values(nz, x, indx, y, [&](const T& a, const T& b) { sum += conj_if<conjugate>(a) * b; });
    return sum;
}

}  // namespace
}  // namespace zyn

// axpyi leaves y alone when the factor is zero, so an infinity or NaN in x does not reach it then.
// Its factor is copied before the loop and stays the same whatever is written to y. The other
// three need no test of nz, since the loop simply does not run. Repeated places show the order:
// with y[1] = 5 and indx = {2, 2}, gthr yields 5, 5 but gthrz yields 5, 0, because the first step
// has already cleared the place; in sctr the last value stays.
#define DEFINE(p)                                                                                                   \
    ZYN_EXPORT void zyn_blas_##p##axpyi(const int64_t* nz, const zyn_##p* a, const zyn_##p* x, const int64_t* indx, \
                                        zyn_##p* y)                                                                 \
    {                                                                                                               \
        if (*nz < 1 || *a == zyn_##p()) return;                                                                     \
        zyn::for_values(*nz, x, indx, y, [a = *a](const zyn_##p& x, zyn_##p& y) { y = x * a + y; });                \
    }                                                                                                               \
    ZYN_EXPORT void zyn_blas_##p##gthr(const int64_t* nz, const zyn_##p* y, zyn_##p* x, const int64_t* indx)        \
    {                                                                                                               \
        zyn::for_values(*nz, x, indx, y, [](zyn_##p& x, const zyn_##p& y) { x = y; });                              \
    }                                                                                                               \
    ZYN_EXPORT void zyn_blas_##p##gthrz(const int64_t* nz, zyn_##p* y, zyn_##p* x, const int64_t* indx)             \
    {                                                                                                               \
        zyn::for_values(*nz, x, indx, y, [](zyn_##p& x, zyn_##p& y) { x = std::exchange(y, zyn_##p()); });          \
    }                                                                                                               \
    ZYN_EXPORT void zyn_blas_##p##sctr(const int64_t* nz, const zyn_##p* x, const int64_t* indx, zyn_##p* y)        \
    {                                                                                                               \
        zyn::for_values(*nz, x, indx, y, [](const zyn_##p& x, zyn_##p& y) { y = x; });                              \
    }
// These four routines suit real and complex elements alike. Sums need macros of their own below:
// real ones are returned by value, complex ones are written through a result pointer. The rotation
// is defined for real elements only.
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)

#undef DEFINE
#define DEFINE(p)                                                                                                     \
    ZYN_EXPORT zyn_##p zyn_blas_##p##doti(const int64_t* nz, const zyn_##p* x, const int64_t* indx, const zyn_##p* y) \
    {                                                                                                                 \
        return zyn::sum_in_pairs(*nz, zyn_##p(), [=](int64_t k) { return x[k] * y[indx[k] - 1]; });                   \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_blas_##p##roti(const int64_t* nz, zyn_##p* x, const int64_t* indx, zyn_##p* y,                \
                                       const zyn_##p* c, const zyn_##p* s)                                            \
    {                                                                                                                 \
        if (*nz < 1 || (*c == 1 && *s == 0)) return;                                                                  \
        zyn::for_values(*nz, x, indx, y, [c = *c, s = *s](zyn_##p& x, zyn_##p& y) {                                   \
            const zyn_##p a = x, b = y;                                                                               \
            y = c * b - s * a;                                                                                        \
            x = c * a + s * b;                                                                                        \
        });                                                                                                           \
    }
DEFINE(s)
DEFINE(d)

#undef DEFINE
#define DEFINE(p, name, conjugate)                                                                             \
    ZYN_EXPORT void zyn_blas_##name(zyn_##p* result, const int64_t* nz, const zyn_##p* x, const int64_t* indx, \
                                    const zyn_##p* y)                                                          \
    {                                                                                                          \
        *result = zyn::dot<conjugate>(*nz, x, indx, y);                                                        \
    }
DEFINE(c, cdotui, false)
DEFINE(c, cdotci, true)
DEFINE(z, zdotui, false)
DEFINE(z, zdotci, true)
