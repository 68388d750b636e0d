// C = A B and C = op(A) B for sparse matrices, row by row: row i of C is the sum over r of a_ir times row r of B.
//
// The products of a row are added up in a dense row, without a branch on whether a column is new.
#include <limits>

#include "base/export.h"
#include "spblas/arithmetic/dense_row.h"
#include "spblas/arithmetic/operands.h"
#include "zyn/spblas_arithmetic.h"

namespace zyn::spblas {
namespace {

template <class T, class Int>
using Operand = Rows<const T, const Int>;

/// visit(p, q) for the products a_p b_q that make up row i of A B
template <class T, class Int, class Visit>
ALWAYS_INLINE inline void for_products(const Operand<T, Int>& a, const Operand<T, Int>& b, Index i, Visit visit)
{
    const Range factors = a(i);
    for (Index p = factors.begin; p < factors.end; ++p) {
        const Range terms = b(a.columns[p] - Index(1));
        for (Index q = terms.begin; q < terms.end; ++q) visit(p, q);
    }
}

/// Lists the columns of row i of A B as they are met; gives back their number.
template <class T, class Int>
Index find_columns(const Operand<T, Int>& a, const Operand<T, Int>& b, Index i, DenseRow<T, Int>& row)
{
    Index count = 0;
    for_products(a, b, i, [&](Index, Index q) { row.list(b.columns[q], i, count); });
    return count;
}

/// The same while the products are added up.
template <class Rule, class T, class Int>
Index add_up(const Operand<T, Int>& a, const Operand<T, Int>& b, Index i, DenseRow<T, Int>& row)
{
    Index count = 0;
    for_products(a, b, i, [&](Index p, Index q) {
        const Int column = b.columns[q];
        row.list(column, i, count);
        row.sums[column] = Rule::add(row.sums[column], a.values[p], b.values[q]);
    });
    return count;
}

/// Writes as much of row i as there is room for, in the order in which it is met, with the sums as they stand when the
/// first column comes that finds no room.
template <class Rule, class T, class Int>
void write_what_fits(const Operand<T, Int>& a, const Operand<T, Int>& b, Index i, DenseRow<T, Int>& row, Index room,
                     T* c, Int* jc)
{
    constexpr Index again = -2;  // stands for no row
    Index count = 0;
    for_products(a, b, i, [&](Index p, Index q) {
        const Int column = b.columns[q];
        if (count <= room) row.list(column, again, count);
        if (count <= room) row.sums[column] = Rule::add(row.sums[column], a.values[p], b.values[q]);
    });
    for (Index k = 0; k < room; ++k) {
        jc[k] = row.columns[k];
        c[k] = row.sums[row.columns[k]];
    }
}

template <class T, class Int>
void multiply(const Int* first, const Int* last, const Int* m, Index n, Index request, const T* a, const Int* ja,
              const Int* ia, const T* b, const Int* jb, const Int* ib, T* c, Int* jc, Int* ic, const Int* nzmax,
              Int* info)
{
    const Operand<T, Int> left = {a, ja, ia}, right = {b, jb, ib};
    *info = no_memory;
    DenseRow<T, Int> row(n, PartByPart::start<T>, request != counting);
    if (!row) return;
    *info = 0;
    const bool all = request == at_once;
    if (all) ic[0] = 1;
    const Index end = all ? *m : *last;
    for (Index i = all ? 0 : *first - Index(1); i < end; ++i) {
        if (request == counting) {
            ic[i + 1] = static_cast<Int>(find_columns(left, right, i, row));
            continue;
        }
        const Index count = add_up<PartByPart>(left, right, i, row);
        Index next = ic[i] - Index(1);
        if (const Index room = all ? std::max<Index>(capacity(*nzmax) - next, 0) : count; count > room) {
            row.take(count, [](Int, T) {});
            write_what_fits<PartByPart>(left, right, i, row, room, c + next, jc + next);
            *info = static_cast<Int>(i + 1);
            return;
        }
        row.take(count, [to = jc + next, sums = c + next](Int column, T sum) mutable {
            *to++ = column;
            *sums++ = sum;
        });
        next += count;
        if (all) ic[i + 1] = static_cast<Int>(next + 1);
    }
}

template <class T, class Int>
void multiply_transposed(bool conjugate, Index m, Index n, Index k, Index request, const T* a, const Int* ja,
                         const Int* ia, const T* b, const Int* jb, const Int* ib, T* c, Int* jc, Int* ic,
                         const Int* nzmax, Int* info)
{
    const bool fills = request == at_once || request == filling;
    *info = no_memory;
    Transposed<T, Int> transposed(std::max<Index>(m, 0), std::max<Index>(n, 0), ia);
    DenseRow<T, Int> row(k, Whole::start<T>, fills);
    if (!transposed || !row) return;
    const Operand<T, Int> left = transposed.of(fills ? a : nullptr, ja, ia, conjugate), right = {b, jb, ib};
    const Index room = capacity(request == at_once ? *nzmax : std::numeric_limits<Int>::max());
    *info = 0;
    ic[0] = 1;
    Index next = 0;
    for (Index i = 0; i < n; ++i) {
        bool full = false;
        if (fills) {
            row.take(add_up<Whole>(left, right, i, row), [&](Int column, T sum) {
                if (sum == T()) return;
                full = full || next >= room;
                if (full) return;
                jc[next] = column;
                c[next++] = sum;
            });
        } else {
            next += find_columns(left, right, i, row);
            full = next > room;
        }
        if (full) {
            *info = static_cast<Int>(i + 2);
            return;
        }
        ic[i + 1] = static_cast<Int>(next + 1);
    }
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define ROUTINES(p, Int, width)                                                                                      \
    ZYN_EXPORT void zyn_spblas_##width##p##mcsr_notr(                                                                \
        const Int* first, const Int* last, const Int* m, const Int* n, const Int* request, const zyn_##p* a,         \
        const Int* ja, const Int* ia, const zyn_##p* b, const Int* jb, const Int* ib, ZYN_SPARSE_RESULT(p, Int))     \
    {                                                                                                                \
        multiply(first, last, m, *n, *request, a, ja, ia, b, jb, ib, c, jc, ic, nzmax, info);                        \
    }                                                                                                                \
    ZYN_EXPORT void zyn_spblas_##width##p##multcsr_tr(                                                               \
        const Int* conj, const Int* m, const Int* n, const Int* k, const Int* request, const Int*, const zyn_##p* a, \
        const Int* ja, const Int* ia, const zyn_##p* b, const Int* jb, const Int* ib, ZYN_SPARSE_RESULT(p, Int))     \
    {                                                                                                                \
        multiply_transposed(wants_conjugate<zyn_##p>(conj), *m, *n, *k, *request, a, ja, ia, b, jb, ib, c, jc, ic,   \
                            nzmax, info);                                                                            \
    }
ZYN_ALL_TYPES(ROUTINES)
