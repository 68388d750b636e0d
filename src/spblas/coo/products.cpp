// y += alpha op(A) x and C += alpha op(A) B with a matrix in coordinate storage. Entry after entry acts in its own
// place and, where the matrix has a mirrored triangle, once more in the row of its column:
//
//     y_i += (a_ij alpha) · x_j        y_j += (m_ij alpha) · x_i,   m = a, its conjugate or -a
#include "base/inline.h"
#include "spblas/coo/in_turn.h"
#include "spblas/dense.h"
#include "spblas/kernel.h"
#include "spblas/rows.h"
#include "zyn/spblas_coo.h"

namespace zyn::spblas {
namespace {

/// Calls run(e, columns of x and y) with the first entry of each run; it tells where the next one begins. There is at
/// least one column.
template <bool row_major, class T, class Run>
FLATTEN void for_runs(Range entries, Range columns, Run run, Dense<row_major, const T> x, Dense<row_major, T> y)
{
    if constexpr (row_major) {
        for (Index e = entries.begin; e < entries.end;) {
            const Index first = e;
            for_columns<T>(
                columns, [&]<class V>(Index j) { e = run(first, x.template columns<V>(j), y.template columns<V>(j)); });
        }
    } else {
        for_columns<T>(columns, [&]<class V>(Index j) {
            for (Index e = entries.begin; e < entries.end;)
                e = run(e, x.template columns<V>(j), y.template columns<V>(j));
        });
    }
}
template <class T, class Run>
FLATTEN void for_runs(Range entries, One, Run run, Dense<false, const T> x, Dense<false, T> y)
{
    for (Index e = entries.begin; e < entries.end;)
        e = run(e, x.template columns<Single<T>>(0), y.template columns<Single<T>>(0));
}

/// Neighbouring entries of one row keep its sum in a register: with rows of equal length one column takes 0.45 instead
/// of 0.75 ns an entry. Entries that don't count are passed over: x and y may lack their rows.
template <bool general, bool row_major, class Span, class T, class Int>
void add_entries(Kernel k, Coo<T, Int> a, Range entries, T alpha, Span columns, Dense<row_major, const T> x,
                 Dense<row_major, T> y)
{
    const Triangle triangle = k.stored();
    const Mirror mirror = k.mirror();
    const bool conjugate = k.conjugate(), diagonal = !k.unit() && k.kind != 'a';
    const auto counts = [&](Index i, Index j) {
        return general || (i == j ? diagonal : k.kind != 'd' && triangle.depth(i, j) > 0);
    };
    const auto run = [&](Index e, auto x, auto y) {
        Index i, j;
        while (!counts(i = a.row(e), j = a.column(e)))
            if (++e == entries.end) return e;
        auto sum = y[i];
        do {
            const T value = a.value(e, conjugate), scaled = value * alpha;
            sum = sum + scaled * x[j];
            if (!general && mirror != Mirror::none && i != j) add_mirrored(mirror, value, alpha, scaled, i, j, x, y);
        } while (++e < entries.end && a.row(e) == i && counts(i, j = a.column(e)));
        y.set(i, sum);
        return e;
    };
    for_runs(entries, columns, run, x, y);
}

/// One column. There only general matrices gain from sums in registers, and only where their rows are even: others take
/// up to four times as long with them.
template <class T, class Int>
void add_entries(Kernel k, Coo<T, Int> a, Range entries, T alpha, Dense<false, const T> x, Dense<false, T> y)
{
    const auto triangle = [&]<Used used>() {
        return k.mirror() == Mirror::none ? add_in_turn<used, false, T, Int> : add_in_turn<used, true, T, Int>;
    };
    const auto add = k.kind == 'g'      ? add_in_turn<Used::all, false, T, Int>
                     : k.kind == 'd'    ? add_in_turn<Used::diagonal, false, T, Int>
                     : k.stored().lower ? triangle.template operator()<Used::lower>()
                                        : triangle.template operator()<Used::upper>();
    constexpr Index piece = 8192;
    for (Index e = entries.begin; e < entries.end; e += piece) {
        const Range part = {e, std::min(e + piece, entries.end)};
        if (k.kind == 'g' && has_even_rows(a, part))
            add_entries<true>(k, a, part, alpha, One(), x, y);
        else
            add(k, part.end - e, alpha, a.values + e, a.row_numbers + e, a.column_numbers + e, x.first - a.base,
                y.first - a.base);
    }
}

template <bool row_major, class Span, class T, class Int>
void multiply(Kernel k, Coo<T, Int> a, Range entries, const Int* m, T alpha, Span columns, Dense<row_major, const T> x,
              Dense<row_major, T> y)
{
    if constexpr (std::is_same_v<Span, One>)
        add_entries(k, a, entries, alpha, x, y);
    else if (k.kind == 'g')
        add_entries<true>(k, a, entries, alpha, columns, x, y);
    else
        add_entries<false>(k, a, entries, alpha, columns, x, y);
    if (k.unit()) add_scaled(*m, columns, alpha, x, y);
}

template <class T, class Int>
void multiply_vector(Kernel k, const Int* first, const Int* last, const Int* m, const Int*, const T* alpha,
                     const T* val, const Int* rowind, const Int* colind, const Int* nnz, const T* x, T* y)
{
    Range entries = {};
    if (k.kind == 't' || (k.kind == 'd' && !k.unit()) || (k.kind == 'g' && k.base == '0'))
        entries = {0, *nnz};
    else if (k.kind != 'd')
        entries = {*first - Index(1), *last};
    multiply(k, Coo<T, Int>{val, rowind, colind, k.base - '0'}, entries, m, *alpha, One(), vector(x), vector(y));
}

template <class T, class Int>
void multiply_columns(Kernel k, const Int* first, const Int* last, const Int* m, const Int*, const T* alpha,
                      const T* val, const Int* rowind, const Int* colind, const Int* nnz, const T* b, const Int* ldb,
                      T* c, const Int* ldc)
{
    const Range columns = {*first - Index(1), *last};
    if (columns.begin >= columns.end) return;
    const Range entries = {0, k.kind == 'd' && k.unit() ? 0 : *nnz};
    const auto run = [&]<bool row_major>() {
        multiply(k, Coo<T, Int>{val, rowind, colind, k.base - '0'}, entries, m, *alpha, columns,
                 Dense<row_major, const T>{b, *ldb}, Dense<row_major, T>{c, *ldc});
    };
    k.row_major() ? run.template operator()<true>() : run.template operator()<false>();
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define ZYN_KERNEL(p, code)                          \
    ZYN_DEFINE_KERNEL(p, code, ZYN_COO_MV_ARGUMENTS, \
                      multiply_vector(#p #code, first, last, m, k, alpha, val, rowind, colind, nnz, x, y))
ZYN_COO_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                                \
    ZYN_DEFINE_KERNEL(p, code, ZYN_COO_MV_WHOLE_ARGUMENTS, \
                      multiply_vector(#p #code, m, m, m, k, alpha, val, rowind, colind, nnz, x, y))
ZYN_COO_MV_WHOLE(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)                          \
    ZYN_DEFINE_KERNEL(p, code, ZYN_COO_MM_ARGUMENTS, \
                      multiply_columns(#p #code, first, last, m, k, alpha, val, rowind, colind, nnz, b, ldb, c, ldc))
ZYN_COO_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
