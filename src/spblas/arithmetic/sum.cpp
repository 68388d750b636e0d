// C = A + beta B and C = A + beta op(B) for sparse matrices: each row of C merges a row of A with one of B or of op(B).
#include <limits>

#include "base/export.h"
#include "spblas/arithmetic/row_sort.h"
#include "zyn/spblas_arithmetic.h"

namespace zyn::spblas {
namespace {

/// How many entries two rows have together when those in the same column meet.
template <class Int>
Index count_merged(const Int* a, Range x, const Int* b, Range y)
{
    // Equal columns move both cursors in one step and so count once. Columns 1, 3 against 3, 5
    // take two rounds, one for 1 and one for the shared 3; the 5 left over makes 3. Both rows must
    // be sorted, or a shared column can be missed and counted twice.
    Index count = 0;
    for (; x.begin < x.end && y.begin < y.end; ++count) {
        const Int in_a = a[x.begin], in_b = b[y.begin];
        x.begin += in_a <= in_b;
        y.begin += in_b <= in_a;
    }
    return count + std::max<Index>(x.end - x.begin, 0) + std::max<Index>(y.end - y.begin, 0);
}

/// Merges two rows into at most `room` entries; gives back their number, or -1 when there are more. What only one row
/// has left at the end is written whole or not at all.
template <class Rule, class T, class Int>
Index merge(const Rows<T, Int>& a, Range x, T beta, const Rows<const T, const Int>& b, Range y, Int* columns, T* values,
            Index room)
{
    // Takes the same steps as count_merged, so counting and filling agree while the patterns and
    // their order stay the same. Columns 1, 3 and 3, 5 give three entries; with room for 2, the
    // first two are written, then 2 + 1 > 2 gives -1.
    Index count = 0;
    for (; x.begin < x.end && y.begin < y.end; ++count) {
        if (count >= room) return -1;
        const Int in_a = a.columns[x.begin], in_b = b.columns[y.begin];
        columns[count] = std::min(in_a, in_b);
        if (in_a < in_b)
            values[count] = a.values[x.begin++];
        else if (in_b < in_a)
            values[count] = beta * b.values[y.begin++];
        else
            values[count] = Rule::add(a.values[x.begin++], beta, b.values[y.begin++]);
    }
    const Index rest = std::max<Index>(x.end - x.begin, 0) + std::max<Index>(y.end - y.begin, 0);
    // Without a rest nothing is left to write, so two empty rows succeed even if the room is below
    // 0.
    if (rest > 0 && count + rest > room) return -1;
    for (; x.begin < x.end; ++x.begin, ++count) {
        columns[count] = a.columns[x.begin];
        values[count] = a.values[x.begin];
    }
    for (; y.begin < y.end; ++y.begin, ++count) {
        columns[count] = b.columns[y.begin];
        values[count] = beta * b.values[y.begin];
    }
    return count;
}

/// What a call asks for. Entries are filled in as the counting call has left the rows: sort isn't read then.
struct Task {
    Index request;
    bool sorts_a = false, sorts_b = false;

    template <class Int>
    Task(const Int* request, const Int* sort) : request(*request)
    {
        if (*request != at_once && *request != counting) return;
        // Any value but 1, 2 and 3 leaves both matrices as they are; their rows must then be
        // sorted already.
        sorts_a = *sort == 1 || *sort == 3;
        sorts_b = *sort == 2 || *sort == 3;
    }
};

/// The rows of C. prepare(i) comes before row i is read.
template <class Rule, class T, class Int, class Prepare>
void add_rows(Task task, Index rows, const Rows<T, Int>& a, T beta, const Rows<const T, const Int>& b, T* c, Int* jc,
              Int* ic, const Int* nzmax, Int* info, Prepare prepare)
{
    if (task.request == at_once) ic[0] = 1;
    for (Index i = 0; i < rows; ++i) {
        prepare(i);
        if (task.request == counting) {
            // Counting stores the bare length of row i and leaves ic[0] alone. Lengths 2 and 3
            // appear as ic[1] = 2 and ic[2] = 3, while filling expects the starts 1, 3, 6, so they
            // have to be summed up in between.
            ic[i + 1] = static_cast<Int>(count_merged<Int>(a.columns, a(i), b.columns, b(i)));
            continue;
        }
        const Index start = ic[i] - Index(1);
        // Filling doesn't read nzmax: ic already fixes the place of each row. Only at_once can run
        // out of room.
        const Index room = task.request == at_once ? capacity(*nzmax) - start : std::numeric_limits<Index>::max();
        const Index count = merge<Rule>(a, a(i), beta, b, b(i), jc + start, c + start, room);
        // Rows of C before this one are complete; its own ic[i + 1] isn't set, and later rows
        // aren't written.
        if (count < 0) {
            *info = static_cast<Int>(i + 1);
            return;
        }
        // The next round reads this as its start, so rows must be done in ascending order.
        if (task.request == at_once) ic[i + 1] = static_cast<Int>(start + count + 1);
    }
}

template <class T, class Int>
void add(Index rows, Task task, T* a, Int* ja, const Int* ia, const T* beta, T* b, Int* jb, const Int* ib, T* c,
         Int* jc, Int* ic, const Int* nzmax, Int* info)
{
    *info = 0;
    if (task.request < at_once || task.request > filling) return;
    const Rows<T, Int> left = {a, ja, ia}, right = {b, jb, ib};
    // Counting reads neither beta nor c and jc. Sorting moves values along with columns even then,
    // so a and b must be there whenever sort asks for them.
    add_rows<Whole>(task, rows, left, task.request == counting ? T() : *beta, {b, jb, ib}, c, jc, ic, nzmax, info,
                    [&](Index i) {
                        if (task.sorts_a) sort_row(left, i);
                        if (task.sorts_b) sort_row(right, i);
                    });
}

template <class T, class Int>
void add_transposed(bool conjugate, Index m, Index n, Task task, T* a, Int* ja, const Int* ia, const T* beta, T* b,
                    Int* jb, const Int* ib, T* c, Int* jc, Int* ic, const Int* nzmax, const Int* blk, Int* info)
{
    *info = 0;
    if (task.request < at_once || task.request > filling) return;
    m = std::max<Index>(m, 0), n = std::max<Index>(n, 0);
    Transposed<T, Int> transposed(n, m, ib);
    // Tested before any sorting, so A and B are unchanged when memory runs out.
    if (!transposed) {
        *info = no_memory;
        return;
    }
    // B is sorted as a whole, not row by row as in add, since of() reads all of it before the
    // first row of C is merged.
    if (task.sorts_b) sort_rows(Rows<T, Int>{b, jb, ib}, {0, n});
    const bool fills = task.request != counting;
    const Rows<T, Int> left = {a, ja, ia};
    const Index block = task.sorts_a ? std::max<Index>(*blk, 1) : 1;
    // Null values make of() transpose the pattern alone, which is all that counting needs.
    add_rows<PartByPart>(task, m, left, fills ? *beta : T(), transposed.of(fills ? b : nullptr, jb, ib, conjugate), c,
                         jc, ic, nzmax, info, [&](Index i) {
                             // With 10 rows and a block of 4, rows 0, 4 and 8 have rows 0 to 3, 4
                             // to 7, and 8 and 9 sorted. A merge that stops in row 5 leaves 8 and
                             // 9 unsorted.
                             if (task.sorts_a && i % block == 0) sort_rows(left, {i, std::min(i + block, m)});
                         });
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

// In the first routine, first and last only give the number of rows: ia, ib and ic are read from
// their first element, which must belong to row first, and info counts from there too.
#define ROUTINES(p, Int, width)                                                                                        \
    ZYN_EXPORT void zyn_spblas_##width##p##mcsradd_notr(                                                               \
        const Int* first, const Int* last, const Int* request, const Int* sort, zyn_##p* a, Int* ja, const Int* ia,    \
        const zyn_##p* beta, zyn_##p* b, Int* jb, const Int* ib, ZYN_SPARSE_RESULT(p, Int))                            \
    {                                                                                                                  \
        add(*last - zyn::Index(*first) + 1, {request, sort}, a, ja, ia, beta, b, jb, ib, c, jc, ic, nzmax, info);      \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_spblas_##width##p##mcsradd_tr(                                                                 \
        const Int* conj, const Int* m, const Int* n, const Int* request, const Int* sort, zyn_##p* a, Int* ja,         \
        const Int* ia, const zyn_##p* beta, zyn_##p* b, Int* jb, const Int* ib, zyn_##p* c, Int* jc, Int* ic,          \
        const Int* nzmax, const Int* blk, Int* info)                                                                   \
    {                                                                                                                  \
        add_transposed(wants_conjugate<zyn_##p>(conj), *m, *n, {request, sort}, a, ja, ia, beta, b, jb, ib, c, jc, ic, \
                       nzmax, blk, info);                                                                              \
    }
ZYN_ALL_TYPES(ROUTINES)
