// Symmetric and Hermitian products with a full or packed triangle.
#include "base/export.h"
#include "base/option.h"
#include "blas/level2/symmetric.h"
#include "zyn/blas_level2.h"

// Defines, for one element type, the exported entry points for a symmetric or Hermitian
// matrix-vector product, one reading a full triangle and one a packed triangle. Both return at
// once when n is below 1, so y stays untouched then. Next, scale_and_go_on receives alpha, beta
// and y, and a false result ends the call. It has to run before multiply_symmetric, which is given
// alpha but not beta. An uplo other than 'U' selects the lower triangle.
#define DEFINE(p, full_name, packed_name)                                                                            \
    ZYN_EXPORT void zyn_blas_##full_name(const char* uplo, const int64_t* n, const zyn_##p* alpha, const zyn_##p* a, \
                                         const int64_t* lda, const zyn_##p* x, const int64_t* incx,                  \
                                         const zyn_##p* beta, zyn_##p* y, const int64_t* incy)                       \
    {                                                                                                                \
        using namespace zyn::level2;                                                                                 \
        if (*n < 1 || !zyn::scale_and_go_on(*n, *alpha, *beta, y, incy)) return;                                     \
        multiply_symmetric<Storage::full>(zyn::letter(uplo) == 'U', *n, *n, *alpha, full(a, *lda), x, *incx, y,      \
                                          *incy);                                                                    \
    }                                                                                                                \
    ZYN_EXPORT void zyn_blas_##packed_name(const char* uplo, const int64_t* n, const zyn_##p* alpha,                 \
                                           const zyn_##p* ap, const zyn_##p* x, const int64_t* incx,                 \
                                           const zyn_##p* beta, zyn_##p* y, const int64_t* incy)                     \
    {                                                                                                                \
        using namespace zyn::level2;                                                                                 \
        if (*n < 1 || !zyn::scale_and_go_on(*n, *alpha, *beta, y, incy)) return;                                     \
        const bool upper = zyn::letter(uplo) == 'U';                                                                 \
        multiply_symmetric<Storage::packed>(upper, *n, *n, *alpha, packed(ap, *n, upper), x, *incx, y, *incy);       \
    }
// The first argument picks the element type, so this line yields zyn_blas_xssymv and
// zyn_blas_sspmv on zyn_s. The Hermitian entries below expand to the same calls, and only the
// element type tells multiply_symmetric which product is meant.
DEFINE(s, xssymv, sspmv)
DEFINE(d, xdsymv, dspmv)
DEFINE(c, chemv, chpmv)
DEFINE(z, zhemv, zhpmv)
