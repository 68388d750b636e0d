// y += alpha op(A) x and C += alpha op(A) B: which diagonals each name of the lists takes, and how they act.
//
// Tiles of op(A) fix the order of a row's additions: its rows by 20,000, in each the columns by 5,000, in each the
// diagonals as they are stored.
#include "spblas/dia/product.h"
#include "spblas/kernel.h"
#include "zyn/spblas_dia.h"

namespace zyn::spblas {
namespace {

bool reads(Kernel k, Index distance)
{
    if (k.kind == 'g') return true;
    return distance == 0 ? k.diagonal == 'n' : k.kind != 'd' && !k.stored().outside(0, distance);
}

/// Adds a part of a diagonal, and mirrored where one triangle stands for both.
template <bool vector, class T>
void add_diagonal(Kernel k, Range rows, Index shift, const T* values, Passes<vector, T>& add)
{
    const Mirror mirror = shift == 0 ? Mirror::none : k.mirror();
    const bool as_stored = shift == 0 && k.kind == 'h';  // a Hermitian matrix and its transpose share the diagonal
    const Run<T> own = {rows, shift, values, k.conjugate() && !as_stored, false};
    if (mirror == Mirror::none) return add(own);

    const Run<T> mirrored = {{rows.begin + shift, rows.end + shift},
                             -shift,
                             values,
                             k.conjugate() != (mirror == Mirror::conjugate),
                             mirror == Mirror::negative};
    // A row adds its own entry before those that rows below mirror into it, and after those from above. Products with
    // one complex vector add own entries first.
    const bool own_first = shift < 0 || (vector && Complex<T>);
    add(own_first ? own : mirrored);
    add(own_first ? mirrored : own);
}

/// The last tile takes what is left, up to twice as much.
Index tile_end(Index begin, Index end, Index size) { return end - begin < 2 * size ? end : begin + size; }

/// op(A) has m rows and n columns.
template <bool vector, class T, class Int>
void multiply(Kernel k, Index m, Index n, const T* val, Index lval, const Int* idiag, Index ndiag,
              const Operands<T>& operands)
{
    if (k.unit()) add_scaled(m, operands.columns, operands.alpha, operands.b, operands.c);

    // The distance in op(A), or n where a diagonal doesn't count. Not every distance could be negated.
    const bool transposed = k.transposed();
    const auto shift_of = [&](Index distance) {
        const bool inside = transposed ? distance > -n && distance < m : distance > -m && distance < n;
        return !inside || !reads(k, distance) ? n : transposed ? -distance : distance;
    };
    Index lowest = n, highest = -m;
    for (Index d = 0; d < ndiag; ++d)
        if (const Index shift = shift_of(idiag[d]); shift < n)
            lowest = std::min(lowest, shift), highest = std::max(highest, shift);

    Range rows = {}, columns = {};
    for (; rows.begin < m; rows.begin = rows.end) {
        rows.end = tile_end(rows.begin, m, 20000);
        Passes<vector, T> add(operands);
        for (columns.begin = 0; columns.begin < n; columns.begin = columns.end) {
            columns.end = tile_end(columns.begin, n, 5000);
            if (columns.end <= rows.begin + lowest || columns.begin >= rows.end + highest) continue;
            for (Index d = 0; d < ndiag; ++d) {
                const Index shift = shift_of(idiag[d]);
                const Range part = {std::max(rows.begin, columns.begin - shift),
                                    std::min(rows.end, columns.end - shift)};
                if (part.begin < part.end)
                    add_diagonal(k, part, shift, val + d * lval + part.begin + (transposed ? shift : 0), add);
            }
        }
    }
}

template <class T, class Int>
void multiply_vector(Kernel k, const Int*, const Int*, const Int* m, const Int* n, const T* alpha, const T* val,
                     const Int* lval, const Int* idiag, const Int* ndiag, const T* x, T* y)
{
    if (*m < 1) return;
    multiply<true, T>(k, *m, k.kind == 'd' ? *m : *n, val, *lval, idiag, *ndiag,
                      {{0, 1}, *alpha, vector(x), vector(y)});
}

template <class T, class Int>
void multiply_columns(Kernel k, const Int* first, const Int* last, const Int* m, const Int* n, const T* alpha,
                      const T* val, const Int* lval, const Int* idiag, const Int* ndiag, const T* b, const Int* ldb,
                      const void*, T* c, const Int* ldc)
{
    const Range columns = {*first - Index(1), *last};
    if (columns.begin >= columns.end || *m < 1) return;
    multiply<false, T>(k, *m, k.kind == 'd' ? *m : *n, val, *lval, idiag, *ndiag,
                       {columns, *alpha, {b, *ldb}, {c, *ldc}});
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define ZYN_KERNEL(p, code)                          \
    ZYN_DEFINE_KERNEL(p, code, ZYN_DIA_MV_ARGUMENTS, \
                      multiply_vector(#p #code, first, last, m, k, alpha, val, lval, idiag, ndiag, x, y))
ZYN_DIA_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code)            \
    ZYN_DEFINE_KERNEL(                 \
        p, code, ZYN_DIA_MM_ARGUMENTS, \
        multiply_columns(#p #code, first, last, m, k, alpha, val, lval, idiag, ndiag, b, ldb, unused, c, ldc))
ZYN_DIA_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
