// A := alpha x x^T + A for a complex symmetric A, nothing being conjugated. A column whose element of x is 0 stays.
#include "base/export.h"
#include "base/option.h"
#include "blas/level2/update.h"
#include "zyn/lapack.h"

ZYN_EXPORT void zyn_lapack_ps_cspr(const char* uplo, const int64_t* n, const zyn_c* alpha, const zyn_c* x,
                                   const int64_t* incx, zyn_c* ap)
{
    using namespace zyn::level2;
    if (*n < 1 || *alpha == zyn_c()) return;
    const bool upper = zyn::letter(uplo) == 'U';
    const Columns<zyn_c> a = packed(ap, *n, upper);
    const auto add = [&](auto from) {
        for (int64_t j = 0; j < *n; ++j)
            if (from[j] != zyn_c())
                add_multiples<1>(upper ? 0 : j, upper ? j + 1 : *n, {a[j]}, from, {*alpha * from[j]});
    };
    if (*incx == 1)
        add(x);
    else
        add(zyn::Vector<const zyn_c>(x, *n, *incx));
}
