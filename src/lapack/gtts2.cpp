// Solves op(A) X = B, A = P L U being a tridiagonal matrix whose factorization interchanged neighbouring rows.
//
// Four right-hand sides and more share the pivots' reciprocals, which are computed once; fewer are divided.
#include <utility>

#include "base/export.h"
#include "base/quotient.h"
#include "lapack/columns.h"
#include "serv/work_buffer.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

/// The reciprocals of both complex kinds are kept in double precision.
template <class T>
using Reciprocal = std::conditional_t<Complex<T>, zyn_z, T>;

// Both overloads exist so that the reciprocals of either complex kind come from one expression.
zyn_z widen(zyn_c x) { return {x.re, x.im}; }
zyn_z widen(zyn_z x) { return x; }

/// Times a reciprocal. The product is formed in its precision.
zyn_c multiply(zyn_z a, zyn_c x)
{
    // Rounding to single precision happens once for each part, after the whole complex product.
    const zyn_z product = a * widen(x);
    return {static_cast<float>(product.re), static_cast<float>(product.im)};
}
Pack<zyn_c> multiply(zyn_z a, Pack<zyn_c> x)
{
    // Two zyn_c fill a register, but their products in double precision need two. Each half is
    // widened, multiplied and narrowed, then the halves are joined in their old order.
    const auto half = [a](__m128 two) { return _mm_cvtpd_ps((a * Pack<zyn_z>{_mm_cvtps_pd(two)}).parts); };
    return {_mm_movelh_ps(half(x.parts), half(_mm_movehl_ps(x.parts, x.parts)))};
}
// Real numbers and zyn_z end up here, alone or in packs; for zyn_c the overloads above are the
// better match.
template <class A, class V>
V multiply(A a, V x)
{
    return a * x;
}

// dl holds the multipliers of L, d the pivots, du and du2 the first and second superdiagonal of U.
// The second one exists because an interchange brings up an element from the row below.
template <class T>
struct Factors {
    Index n;
    const T *dl, *d, *du, *du2;
    const Index* ipiv;

    // ipiv counts from 1, so row i stays where ipiv[i] is i + 1. Any other value is taken as an
    // interchange with row i + 1.
    bool stays(Index i) const { return ipiv[i] == i + 1; }
};

/// U or its transpose, row after row from the one with a single unknown on: near and far multiply the two rows before,
/// scale(i, x) divides by pivot i.
template <class Columns, class Near, class Far, class Scale>
ALWAYS_INLINE inline void substitute(Columns x, Index n, bool upwards, Near near, Far far, Scale scale)
{
    // These are the solved rows one and two steps back. The tests of k below do more than skip
    // zeros: they keep near and far from indexing outside du and du2 in the first two steps.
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

// Applies the interchanges and L downwards, then solves with U upwards. It needs n >= 1, since row
// 0 is read at once.
template <class Columns, class T, class Scale>
void solve(Columns x, const Factors<T>& a, Scale scale)
{
    // The row still being worked on is carried here and stored once it is final. With rows 1 and
    // 4, dl[i] = 0.5 and an interchange, 4 is stored and 1 - 0.5 * 4 = -1 is carried on.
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
    // The last row has only been carried so far and must be in place before substitute() reads it.
    each<x.registers>([&](auto r) { x.set_row(a.n - 1, r, above[r]); });
    const auto near = [&](Index i) { return a.du[i]; };
    const auto far = [&](Index i) { return a.du2[i]; };
    substitute(x, a.n, true, near, far, scale);
}

// The factors come in the opposite order to solve(): the transpose of U downwards, then that of L
// with the interchanges upwards.
template <bool conjugated, class Columns, class T, class Scale>
void solve_transposed(Columns x, const Factors<T>& a, Scale scale)
{
    const auto op = [](T x) { return conj_if<conjugated>(x); };
    // Row i of the transpose is column i of U, whose elements above the pivot are du[i - 1] and
    // du2[i - 2].
    const auto near = [&](Index i) { return op(a.du[i - 1]); };
    const auto far = [&](Index i) { return op(a.du2[i - 2]); };
    substitute(x, a.n, false, near, far, scale);
    typename Columns::V below[x.registers];
    each<x.registers>([&](auto r) { below[r] = x.row(a.n - 1, r); });
    for (Index i = a.n - 2; i >= 0; --i) {
        const bool stays = a.stays(i);
        each<x.registers>([&](auto r) ALWAYS_INLINE {
            // Here the subtraction precedes the interchange, the reverse of solve(). With row i =
            // 4, below = 2 and dl[i] = 0.5, upper is 3; an interchange then leaves 2 in row i and
            // 3 in row i + 1.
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
    // The pivots are conjugated here because scale is handed to substitute() ready made;
    // solve_transposed() conjugates only dl, du and du2.
    const auto pivot = [&](Index i) { return conj_if<op == 'C'>(a.d[i]); };
    const auto divided = [=](Index i, T x) { return zyn::divide(x, pivot(i)); };
    const auto solve_columns = [&](auto columns, auto scale) {
        if constexpr (op == 'N')
            solve(columns, a, scale);
        else
            solve_transposed<op == 'C'>(columns, a, scale);
    };

    // Without a buffer each column is solved alone by division, so a solve does not depend on
    // getting memory.
    const WorkBuffer buffer(nrhs >= 4 ? a.n * sizeof(Reciprocal<T>) : 0);
    if (!buffer) {
        for (Index j = 0; j < nrhs; ++j) solve_columns(ColumnsOf<T, 1>{b + j * ldb, ldb}, divided);
        return;
    }
    auto* const reciprocals = static_cast<Reciprocal<T>*>(buffer.get());
    for (Index i = 0; i < a.n; ++i)
        if constexpr (Complex<T>)
            reciprocals[i] = zyn::divide(zyn_z{1, 0}, widen(pivot(i)));
        else
            reciprocals[i] = 1 / pivot(i);
    // x may be one element or a pack, and multiply() is chosen by its type. The lambda copies only
    // the pointer, so the buffer has to outlive the calls below.
    const auto multiplied = [=](Index i, auto x) { return multiply(reciprocals[i], x); };
    for_columns(nrhs, b, ldb, [&](auto columns) {
        // A complex column that goes alone is divided by the last pivot but one, which shows in the last bits.
        if constexpr (Complex<T> && op == 'N' && columns.alone)
            solve_columns(columns, [=](Index i, T x) { return i == a.n - 2 ? divided(i, x) : multiplied(i, x); });
        else
            solve_columns(columns, multiplied);
    });
}

// For real types T and C are the same solve, so each itrans other than 0 takes T.
template <class T>
void solve_all(Index itrans, const Factors<T>& a, Index nrhs, T* b, Index ldb)
{
    if (itrans == 0)
        solve_all<'N'>(a, nrhs, b, ldb);
    else if (itrans == 1 || !Complex<T>)
        solve_all<'T'>(a, nrhs, b, ldb);
    else
        solve_all<'C'>(a, nrhs, b, ldb);
}

}  // namespace

}  // namespace zyn::lapack

// An empty system returns before the factors are read, which gives the solves their row 0.
#define DEFINE(p)                                                                                                     \
    ZYN_EXPORT void zyn_lapack_ps_##p##gtts2(const int64_t* itrans, const int64_t* n, const int64_t* nrhs,            \
                                             const zyn_##p* dl, const zyn_##p* d, const zyn_##p* du,                  \
                                             const zyn_##p* du2, const int64_t* ipiv, zyn_##p* b, const int64_t* ldb) \
    {                                                                                                                 \
        if (*n < 1 || *nrhs < 1) return;                                                                              \
        zyn::lapack::solve_all<zyn_##p>(*itrans, {*n, dl, d, du, du2, ipiv}, *nrhs, b, *ldb);                         \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
