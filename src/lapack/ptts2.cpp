// Solves A X = B for a positive definite tridiagonal A = L D L^H (or U^H D U), L having e below its ones.
//
// Four right-hand sides and more share the reciprocals of D, which are computed once; fewer are divided.
#include "base/export.h"
#include "base/quotient.h"
#include "lapack/columns.h"
#include "serv/work_buffer.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

using zyn::divide;
/// By (d, 0): where one part of x is infinite, the other becomes NaN.
zyn_z divide(zyn_z x, double d) { return divide(x, zyn_z{d, 0}); }

/// `upper`: e is conjugated on the way down, otherwise on the way back.
template <bool upper, class Columns, class T, class Scale>
void solve(Columns x, Index n, const T* e, Scale scale)
{
    x.follow(0, n - 1, [=](Index i, auto own, auto before) { return own - conj_if<upper>(e[i - 1]) * before; });
    x.change(n - 1, [=](auto last) { return scale(n - 1, last); });
    x.follow(n - 1, 0, [=](Index i, auto own, auto before) { return scale(i, own) - conj_if<!upper>(e[i]) * before; });
}

template <bool upper, class T>
void solve(Index n, Index nrhs, const Real<T>* d, const T* e, T* b, Index ldb)
{
    using R = Real<T>;
    if (n == 1) {
        const R reciprocal = 1 / d[0];
        for (Index j = 0; j < nrhs; ++j) b[j * ldb] = reciprocal * b[j * ldb];
        return;
    }
    const WorkBuffer buffer(nrhs >= 4 ? n * sizeof(R) : 0);
    if (!buffer) {
        const auto divided = [=](Index i, T x) { return divide(x, d[i]); };
        for (Index j = 0; j < nrhs; ++j) solve<upper>(ColumnsOf<T, 1>{b + j * ldb, ldb}, n, e, divided);
        return;
    }
    R* const reciprocals = static_cast<R*>(buffer.get());
    for (Index i = 0; i < n; ++i) reciprocals[i] = 1 / d[i];
    const auto multiplied = [=](Index i, auto x) { return reciprocals[i] * x; };
    for_columns(nrhs, b, ldb, [=](auto columns) { solve<upper>(columns, n, e, multiplied); });
}

}  // namespace

}  // namespace zyn::lapack

#define DEFINE(p)                                                                                     \
    ZYN_EXPORT void zyn_lapack_ps_##p##ptts2(const int64_t* n, const int64_t* nrhs, const zyn_##p* d, \
                                             const zyn_##p* e, zyn_##p* b, const int64_t* ldb)        \
    {                                                                                                 \
        if (*n < 1 || *nrhs < 1) return;                                                              \
        zyn::lapack::solve<false>(*n, *nrhs, d, e, b, *ldb);                                          \
    }
DEFINE(s)
DEFINE(d)

#undef DEFINE
#define DEFINE(p, real)                                                                                             \
    ZYN_EXPORT void zyn_lapack_ps_##p##ptts2(const int64_t* iuplo, const int64_t* n, const int64_t* nrhs,           \
                                             const zyn_##real* d, const zyn_##p* e, zyn_##p* b, const int64_t* ldb) \
    {                                                                                                               \
        if (*n < 1 || *nrhs < 1) return;                                                                            \
        const bool upper = *n > 1 && *iuplo == 1;                                                                   \
        const auto solve = upper ? zyn::lapack::solve<true, zyn_##p> : zyn::lapack::solve<false, zyn_##p>;          \
        solve(*n, *nrhs, d, e, b, *ldb);                                                                            \
    }
DEFINE(c, s)
DEFINE(z, d)
