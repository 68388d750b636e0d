// Solves op(A) X = B, A = P L U being a tridiagonal matrix whose factorization interchanged neighbouring rows.
//
// Four right-hand sides and more share the pivots' reciprocals, which are computed once; fewer are divided.
#include <utility>

#include "base/export.h"
#include "blas/level2/quotient.h"
#include "lapack/columns.h"
#include "serv/work_buffer.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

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

/// U or its transpose, row after row from the one with a single unknown on: near and far multiply the two rows before,
/// scale(i, x) divides by pivot i.
template <class Columns, class Near, class Far, class Scale>
ALWAYS_INLINE inline void substitute(Columns x, Index n, bool upwards, Near near, Far far, Scale scale)
{
    typename Columns::V before[x.registers] = {}, second[x.registers] = {};
    for (Index k = 0; k < n; ++k) {
        const Index i = upwards ? n - 1 - k : k;
        each<x.registers>([&](auto r) ALWAYS_INLINE {
            auto own = x.row(i, r);
            if (k > 0) own = own - near(i) * before[r];
            if (k > 1) own = own - far(i) * second[r];
            second[r] = before[r];
            before[r] = scale(i, own);
            x.set_row(i, r, before[r]);
        });
    }
}

template <class Columns, class T, class Scale>
void solve(Columns x, const Factors<T>& a, Scale scale)
{
    typename Columns::V above[x.registers];
    each<x.registers>([&](auto r) { above[r] = x.row(0, r); });
    for (Index i = 0; i + 1 < a.n; ++i) {
        const bool stays = a.stays(i);
        each<x.registers>([&](auto r) ALWAYS_INLINE {
            auto upper = above[r], lower = x.row(i + 1, r);
            if (!stays) std::swap(upper, lower);
            x.set_row(i, r, upper);
            above[r] = lower - a.dl[i] * upper;
        });
    }
    each<x.registers>([&](auto r) { x.set_row(a.n - 1, r, above[r]); });
    const auto near = [&](Index i) { return a.du[i]; }, far = [&](Index i) { return a.du2[i]; };
    substitute(x, a.n, true, near, far, scale);
}

template <bool conjugated, class Columns, class T, class Scale>
void solve_transposed(Columns x, const Factors<T>& a, Scale scale)
{
    const auto op = [](T x) { return conj_if<conjugated>(x); };
    const auto near = [&](Index i) { return op(a.du[i - 1]); };
    const auto far = [&](Index i) { return op(a.du2[i - 2]); };
    substitute(x, a.n, false, near, far, scale);
    typename Columns::V below[x.registers];
    each<x.registers>([&](auto r) { below[r] = x.row(a.n - 1, r); });
    for (Index i = a.n - 2; i >= 0; --i) {
        const bool stays = a.stays(i);
        each<x.registers>([&](auto r) ALWAYS_INLINE {
            auto upper = x.row(i, r) - op(a.dl[i]) * below[r], lower = below[r];
            if (!stays) std::swap(upper, lower);
            x.set_row(i + 1, r, lower);
            x.set_row(i, r, upper);
            below[r] = upper;
        });
    }
}

/// op: N, T or C.
template <char op, class T>
void solve_all(const Factors<T>& a, Index nrhs, T* b, Index ldb)
{
    const auto pivot = [&](Index i) { return conj_if<op == 'C'>(a.d[i]); };
    const auto divided = [=](Index i, T x) { return level2::divide(x, pivot(i)); };
    Index j = 0;
    const auto solve_next = [&]<int count>(auto scale) {
        const ColumnsOf<T, count> x = {b + j * ldb, ldb};
        if constexpr (op == 'N')
            solve(x, a, scale);
        else
            solve_transposed<op == 'C'>(x, a, scale);
        j += count;
    };

    const WorkBuffer buffer(nrhs >= 4 ? a.n * sizeof(Reciprocal<T>) : 0);
    if (buffer) {
        auto* const reciprocals = static_cast<Reciprocal<T>*>(buffer.get());
        for (Index i = 0; i < a.n; ++i)
            reciprocals[i] = level2::divide(number<Reciprocal<T>>(1), convert<Reciprocal<T>>(pivot(i)));
        const auto multiplied = [=](Index i, auto x) {
            if constexpr (Complex<T>)
                return convert<T>(reciprocals[i] * convert<zyn_z>(x));
            else
                return reciprocals[i] * x;
        };
        if constexpr (!Complex<T>)
            while (nrhs - j >= 8) solve_next.template operator()<8>(multiplied);
        while (nrhs - j >= 4) solve_next.template operator()<4>(multiplied);
        const Index exception = Complex<T> && op == 'N' ? a.n - 2 : -1;
        while (j < nrhs)
            solve_next.template operator()<1>(
                [=](Index i, T x) { return i == exception ? divided(i, x) : multiplied(i, x); });
    }
    while (j < nrhs) solve_next.template operator()<1>(divided);
}

template <class T>
void solve_all(Index itrans, const Factors<T>& a, Index nrhs, T* b, Index ldb)
{
    if (a.n < 1 || nrhs < 1) return;
    if (itrans == 0)
        solve_all<'N'>(a, nrhs, b, ldb);
    else if (itrans == 1 || !Complex<T>)
        solve_all<'T'>(a, nrhs, b, ldb);
    else
        solve_all<'C'>(a, nrhs, b, ldb);
}

}  // namespace

}  // namespace zyn::lapack

#define DEFINE(p)                                                                                                     \
    ZYN_EXPORT void zyn_lapack_ps_##p##gtts2(const int64_t* itrans, const int64_t* n, const int64_t* nrhs,            \
                                             const zyn_##p* dl, const zyn_##p* d, const zyn_##p* du,                  \
                                             const zyn_##p* du2, const int64_t* ipiv, zyn_##p* b, const int64_t* ldb) \
    {                                                                                                                 \
        zyn::lapack::solve_all<zyn_##p>(*itrans, {*n, dl, d, du, du2, ipiv}, *nrhs, b, *ldb);                         \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
