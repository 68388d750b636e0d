// Tridiagonal systems by elimination from both ends, without pivoting: A = L1 U L2.
//
// Rows 1, n, 2, n-1, … are eliminated by turns until both sides meet in the middle row. L1 holds the multipliers above
// it and L2 those below; U has the pivots and the upper diagonal. The two sides wait for nothing of each other, so that
// a single right-hand side goes faster than from one end.
#include "base/export.h"
#include "base/option.h"
#include "base/quotient.h"
#include "lapack/columns.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

/// The pivot becomes its reciprocal, unless it is 0 or NaN.
template <class T>
bool invert(T& pivot)
{
    if (pivot == T() || pivot != pivot) return false;
    pivot = quotient(number<T>(1), pivot);
    return true;
}

template <class T>
bool eliminate(T& pivot, T& next, T& multiplier, T above)
{
    if (!invert(pivot)) return false;
    multiplier = multiplier * pivot;
    next -= multiplier * above;
    return true;
}

/// 0, or the row (counted from 1) whose pivot fails. down(i) and up(j) come after the elimination with row i or j and
/// may do the same to a right-hand side.
template <class T, class Down, class Up>
Index factorize(Index n, T* dl, T* d, const T* du, Down down, Up up)
{
    if (n < 1) return 0;
    const Index pairs = (n - 1) / 2, middle = n / 2;
    for (Index i = 0, j = n - 1; i < pairs; ++i, --j) {
        if (!eliminate(d[i], d[i + 1], dl[i], du[i])) return i + 1;
        down(i);
        if (!eliminate(d[j], d[j - 1], dl[j - 1], du[j - 1])) return j + 1;
        up(j);
    }
    if (pairs < middle) {
        if (!eliminate(d[pairs], d[middle], dl[pairs], du[pairs])) return middle;
        down(pairs);
    }
    return invert(d[middle]) ? 0 : middle + 1;
}

template <class T>
Index factorize(Index n, T* dl, T* d, const T* du)
{
    const auto nothing = [](Index) {};
    return factorize(n, dl, d, du, nothing, nothing);
}

/// Both sides have reached the middle row, whose right-hand side is `met`: from there back to the ends.
template <class T>
void solve_outwards(Index n, const T* dl, const T* d, const T* du, T* b, T met)
{
    Index i = n / 2;
    T top = met * d[i], bottom = top;
    b[i] = top;
    if (n % 2 == 0) {
        --i;
        b[i] = top = (b[i] - top * du[i]) * d[i];
    }
    for (Index j = n / 2 + 1; j < n; ++j) {
        b[j] = bottom = b[j] - bottom * dl[j - 1];
        --i;
        b[i] = top = (b[i] - top * du[i]) * d[i];
    }
}

/// One right-hand side goes along with the elimination, also when that fails. Double precision, a row: 5.3 ns instead
/// of 6.4 in two passes.
template <class T>
Index factorize_and_solve(Index n, T* dl, T* d, const T* du, T* b)
{
    const auto down = [=](Index i) { b[i + 1] -= b[i] * dl[i]; };
    const auto up = [=](Index j) {
        b[j] = b[j] * d[j];
        b[j - 1] -= b[j] * du[j - 1];
    };
    const Index failed = factorize(n, dl, d, du, down, up);
    if (failed == 0) solve_outwards(n, dl, d, du, b, b[n / 2]);
    return failed;
}

/// One right-hand side, both ends at once. `top` and `bottom` are the rows that the two sides have reached.
template <class T>
void solve_from_both_ends(Index n, const T* dl, const T* d, const T* du, T* b)
{
    const Index middle = n / 2;
    const bool odd = n % 2 != 0;
    T top = b[0], bottom = b[n - 1];
    Index i = 0, j = n - 1;
    for (; j - i > 2; ++i, --j) {
        b[i] = top;
        top = b[i + 1] - top * dl[i];
        b[j] = bottom = bottom * d[j];
        bottom = b[j - 1] - bottom * du[j - 1];
    }
    if (n > 1) {
        b[i] = top;
        if (odd) {
            b[j] = bottom = bottom * d[j];
            bottom = (b[middle] - top * dl[i]) - bottom * du[middle];
        } else {
            bottom -= top * dl[i];
        }
    }
    solve_outwards(n, dl, d, du, b, bottom);
}

/// Some right-hand sides, factor by factor. For an even n the middle row takes its two terms in another order than
/// above, which may show in the last bit.
template <class Columns, class T>
void solve(Columns x, Index n, const T* dl, const T* d, const T* du)
{
    const auto unit = [=](Index i, auto own, auto before) { return own - dl[i - 1] * before; };
    x.follow(0, n / 2, unit);
    x.change(n - 1, [=](auto last) { return d[n - 1] * last; });
    x.follow(n - 1, 0, [=](Index i, auto own, auto before) { return d[i] * (own - du[i] * before); });
    x.follow(n / 2, n - 1, unit);
}

template <bool conjugated, class Columns, class T>
void solve_transposed(Columns x, Index n, const T* dl, const T* d, const T* du)
{
    const auto unit = [=](Index i, auto own, auto before) { return own - conj_if<conjugated>(dl[i]) * before; };
    x.follow(n - 1, n / 2, unit);
    x.change(0, [=](auto first) { return conj_if<conjugated>(d[0]) * first; });
    x.follow(0, n - 1, [=](Index i, auto own, auto before) {
        return conj_if<conjugated>(d[i]) * (own - conj_if<conjugated>(du[i - 1]) * before);
    });
    x.follow(n / 2, 0, unit);
}

template <class T>
void solve(char trans, Index n, Index nrhs, const T* dl, const T* d, const T* du, T* b, Index ldb)
{
    if (trans == 'N') {
        const Index alone = nrhs % 8 < 4 ? nrhs % 8 : 0;
        for_columns(nrhs - alone, b, ldb, [=](auto columns) { solve(columns, n, dl, d, du); });
        for (Index j = nrhs - alone; j < nrhs; ++j) solve_from_both_ends(n, dl, d, du, b + j * ldb);
    } else if (trans == 'T') {
        for_columns(nrhs, b, ldb, [=](auto columns) { solve_transposed<false>(columns, n, dl, d, du); });
    } else if (trans == 'C') {
        for_columns(nrhs, b, ldb, [=](auto columns) { solve_transposed<true>(columns, n, dl, d, du); });
    }
}

template <class T>
Index drive(Index n, Index nrhs, T* dl, T* d, const T* du, T* b, const Index* ldb)
{
    if (n < 1 || nrhs == 0) return 0;
    if (nrhs == 1) return factorize_and_solve(n, dl, d, du, b);
    const Index failed = factorize(n, dl, d, du);
    if (failed == 0) solve('N', n, nrhs, dl, d, du, b, *ldb);
    return failed;
}

}  // namespace

}  // namespace zyn::lapack

#define DEFINE(p)                                                                                                 \
    ZYN_EXPORT void zyn_lapack_ps_##p##dttrfb(const int64_t* n, zyn_##p* dl, zyn_##p* d, const zyn_##p* du,       \
                                              int64_t* info)                                                      \
    {                                                                                                             \
        *info = zyn::lapack::factorize(*n, dl, d, du);                                                            \
    }                                                                                                             \
    ZYN_EXPORT void zyn_lapack_ps_##p##dttrsb(const char* trans, const int64_t* n, const int64_t* nrhs,           \
                                              const zyn_##p* dl, const zyn_##p* d, const zyn_##p* du, zyn_##p* b, \
                                              const int64_t* ldb, int64_t* info)                                  \
    {                                                                                                             \
        *info = 0;                                                                                                \
        if (*n < 1 || *nrhs < 1) return;                                                                          \
        zyn::lapack::solve(zyn::letter(trans), *n, *nrhs, dl, d, du, b, *ldb);                                    \
    }                                                                                                             \
    ZYN_EXPORT void zyn_lapack_ps_##p##dtsvb(const int64_t* n, const int64_t* nrhs, zyn_##p* dl, zyn_##p* d,      \
                                             const zyn_##p* du, zyn_##p* b, const int64_t* ldb, int64_t* info)    \
    {                                                                                                             \
        *info = zyn::lapack::drive(*n, *nrhs, dl, d, du, b, ldb);                                                 \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
