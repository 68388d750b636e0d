// The core module's products and updates: this library's own.
#include "zyn/blas_level2.h"
#include "base/export.h"

// Exports matrix routines under their public names and passes each call through, arguments in the
// same order, to the routine with an x before the type's letter. So DEFINE(d) makes zyn_blas_dgemv
// out of zyn_blas_xdgemv. No argument is looked at here, and what the called routine does with a
// bad one is what callers see.
#define DEFINE(p)                                                                                                   \
    ZYN_EXPORT void zyn_blas_##p##gemv(const char* trans, const int64_t* m, const int64_t* n, const zyn_##p* alpha, \
                                       const zyn_##p* a, const int64_t* lda, const zyn_##p* x, const int64_t* incx, \
                                       const zyn_##p* beta, zyn_##p* y, const int64_t* incy)                        \
    {                                                                                                               \
        zyn_blas_x##p##gemv(trans, m, n, alpha, a, lda, x, incx, beta, y, incy);                                    \
    }
// Four types for this product; the update defined after it exists for s and d only.
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)

#undef DEFINE
#define DEFINE(p)                                                                                                 \
    ZYN_EXPORT void zyn_blas_##p##syr(const char* uplo, const int64_t* n, const zyn_##p* alpha, const zyn_##p* x, \
                                      const int64_t* incx, zyn_##p* a, const int64_t* lda)                        \
    {                                                                                                             \
        zyn_blas_x##p##syr(uplo, n, alpha, x, incx, a, lda);                                                      \
    }
DEFINE(s)
DEFINE(d)
