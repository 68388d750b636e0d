// The core module's vector routines: this library's own.
#include "zyn/blas_level1.h"
#include "base/export.h"

// Exports vector routines under their public names and hands each call on, arguments unchanged, to
// the routine whose name has an x before the type's letter. The macro pastes that letter into the
// names and the element type alike: DEFINE(s) makes zyn_blas_saxpy, which works on zyn_s and calls
// zyn_blas_xsaxpy. Nothing is checked or computed on the way, so lengths, increments and pointers
// mean what the called routine makes of them.
#define DEFINE(p)                                                                                                     \
    ZYN_EXPORT void zyn_blas_##p##axpy(const int64_t* n, const zyn_##p* alpha, const zyn_##p* x, const int64_t* incx, \
                                       zyn_##p* y, const int64_t* incy)                                               \
    {                                                                                                                 \
        zyn_blas_x##p##axpy(n, alpha, x, incx, y, incy);                                                              \
    }
// All four types have this routine, while the dot and swap of the next macro exist for s and d
// only.
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)

#undef DEFINE
#define DEFINE(p)                                                                                                   \
    ZYN_EXPORT zyn_##p zyn_blas_##p##dot(const int64_t* n, const zyn_##p* x, const int64_t* incx, const zyn_##p* y, \
                                         const int64_t* incy)                                                       \
    {                                                                                                               \
        return zyn_blas_x##p##dot(n, x, incx, y, incy);                                                             \
    }                                                                                                               \
    ZYN_EXPORT void zyn_blas_##p##swap(const int64_t* n, zyn_##p* x, const int64_t* incx, zyn_##p* y,               \
                                       const int64_t* incy)                                                         \
    {                                                                                                               \
        zyn_blas_x##p##swap(n, x, incx, y, incy);                                                                   \
    }
DEFINE(s)
DEFINE(d)

ZYN_EXPORT zyn_c* zyn_blas_cdotc(zyn_c* result, const int64_t* n, const zyn_c* x, const int64_t* incx, const zyn_c* y,
                                 const int64_t* incy)
{
    // Written out by hand because the result goes through a pointer in front of the other
    // arguments, which the macro's dot, returning a plain value, has no place for.
    return zyn_blas_xcdotc(result, n, x, incx, y, incy);
}
