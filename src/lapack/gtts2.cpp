// Solves op(A) X = B, A = P L U being a tridiagonal matrix whose factorization interchanged neighbouring rows.
//
// Four right-hand sides and more share the pivots' reciprocals, which are computed once; fewer are divided.
#include "base/export.h"
#include "blas/level2/quotient.h"
#include "serv/work_buffer.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

using level2::divide;

/// The reciprocals of both complex kinds are kept in double precision.
template <class T>
using Reciprocal = std::conditional_t<Complex<T>, zyn_z, T>;

template <class To, class From>
To convert(From x)
{
    if constexpr (Complex<To>)
        return {static_cast<Real<To>>(x.re), static_cast<Real<To>>(x.im)};
    else
        return x;
}

template <class T>
struct Factors {
    Index n;
    const T *dl, *d, *du, *du2;
    const Index* ipiv;

    bool stays(Index i) const { return ipiv[i] == i + 1; }
};

/// x / d(i), or x times the reciprocal where there are any. Row `divided` divides in any case.
template <class T, bool conjugated>
struct Pivots {
    const T* d;
    const Reciprocal<T>* reciprocals;
    Index divided = -1;

    T operator()(Index i, T x) const
    {
        if (!reciprocals || i == divided) return divide(x, conj_if<conjugated>(d[i]));
        return convert<T>(reciprocals[i] * convert<Reciprocal<T>>(x));
    }
};

template <int count, class T>
void solve(const Factors<T>& a, Pivots<T, false> pivot, T* b, Index ldb)
{
    T below[count], last[count] = {};  // the row that was solved last, and the one before it
    for (int c = 0; c < count; ++c) below[c] = b[c * ldb];
    for (Index i = 0; i + 1 < a.n; ++i) {
        const bool stays = a.stays(i);
        const T factor = a.dl[i];
        for (int c = 0; c < count; ++c) {
            T* const x = b + i + c * ldb;
            const T upper = stays ? below[c] : x[1], lower = stays ? x[1] : below[c];
            x[0] = upper;
            below[c] = lower - factor * upper;
        }
    }
    const Index n = a.n;
    for (int c = 0; c < count; ++c) b[n - 1 + c * ldb] = below[c] = pivot(n - 1, below[c]);
    if (n > 1)
        for (int c = 0; c < count; ++c) {
            T& x = b[n - 2 + c * ldb];
            last[c] = below[c];
            x = below[c] = pivot(n - 2, x - a.du[n - 2] * below[c]);
        }
    for (Index i = n - 3; i >= 0; --i)
        for (int c = 0; c < count; ++c) {
            T& x = b[i + c * ldb];
            const T solved = pivot(i, (x - a.du[i] * below[c]) - a.du2[i] * last[c]);
            last[c] = below[c];
            x = below[c] = solved;
        }
}

template <int count, bool conjugated, class T>
void solve_transposed(const Factors<T>& a, Pivots<T, conjugated> pivot, T* b, Index ldb)
{
    const auto op = [](T x) { return conj_if<conjugated>(x); };
    T above[count], last[count] = {};
    for (int c = 0; c < count; ++c) b[c * ldb] = above[c] = pivot(0, b[c * ldb]);
    if (a.n > 1)
        for (int c = 0; c < count; ++c) {
            T& x = b[1 + c * ldb];
            last[c] = above[c];
            x = above[c] = pivot(1, x - op(a.du[0]) * above[c]);
        }
    for (Index i = 2; i < a.n; ++i)
        for (int c = 0; c < count; ++c) {
            T& x = b[i + c * ldb];
            const T solved = pivot(i, (x - op(a.du[i - 1]) * above[c]) - op(a.du2[i - 2]) * last[c]);
            last[c] = above[c];
            x = above[c] = solved;
        }
    for (Index i = a.n - 2; i >= 0; --i) {
        const bool stays = a.stays(i);
        const T factor = op(a.dl[i]);
        for (int c = 0; c < count; ++c) {
            T* const x = b + i + c * ldb;
            const T reduced = x[0] - factor * above[c];
            x[1] = stays ? above[c] : reduced;
            x[0] = above[c] = stays ? reduced : above[c];
        }
    }
}

template <class T, bool conjugated, class Four, class One>
void solve_all(const Factors<T>& a, Index nrhs, T* b, Index ldb, bool transposed, Four four, One one)
{
    Pivots<T, conjugated> pivot = {a.d, nullptr};
    Index fours = 0;
    const WorkBuffer buffer(nrhs >= 4 ? a.n * sizeof(Reciprocal<T>) : 0);
    if (buffer) {
        auto* const reciprocals = static_cast<Reciprocal<T>*>(buffer.get());
        for (Index i = 0; i < a.n; ++i)
            reciprocals[i] = divide(number<Reciprocal<T>>(1), convert<Reciprocal<T>>(conj_if<conjugated>(a.d[i])));
        pivot.reciprocals = reciprocals;
        for (fours = nrhs / 4 * 4; fours > 0; fours -= 4) four(a, pivot, b + (fours - 4) * ldb, ldb);
        fours = nrhs / 4 * 4;
        if (Complex<T> && !transposed) pivot.divided = a.n - 2;
    }
    for (Index j = fours; j < nrhs; ++j) one(a, pivot, b + j * ldb, ldb);
}

template <class T>
void solve(Index itrans, const Factors<T>& a, Index nrhs, T* b, Index ldb)
{
    if (a.n < 1 || nrhs < 1) return;
    if (itrans == 0)
        solve_all<T, false>(a, nrhs, b, ldb, false, solve<4, T>, solve<1, T>);
    else if (itrans == 1 || !Complex<T>)
        solve_all<T, false>(a, nrhs, b, ldb, true, solve_transposed<4, false, T>, solve_transposed<1, false, T>);
    else
        solve_all<T, true>(a, nrhs, b, ldb, true, solve_transposed<4, true, T>, solve_transposed<1, true, T>);
}

}  // namespace

}  // namespace zyn::lapack

#define DEFINE(p)                                                                                                     \
    ZYN_EXPORT void zyn_lapack_ps_##p##gtts2(const int64_t* itrans, const int64_t* n, const int64_t* nrhs,            \
                                             const zyn_##p* dl, const zyn_##p* d, const zyn_##p* du,                  \
                                             const zyn_##p* du2, const int64_t* ipiv, zyn_##p* b, const int64_t* ldb) \
    {                                                                                                                 \
        zyn::lapack::solve<zyn_##p>(*itrans, {*n, dl, d, du, du2, ipiv}, *nrhs, b, *ldb);                             \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
