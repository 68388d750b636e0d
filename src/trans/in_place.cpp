// AB := alpha op(AB) in the same memory.
//
// A copy moves the rows forwards or backwards, whichever reads each element before it is overwritten. A transposition
// with equal leading dimensions exchanges pairs. Any other one goes by way of a work buffer: a small matrix as a whole,
// a large one in panels, whose rows then change places. Without memory it follows the cycles in which elements move.
#include <algorithm>
#include <cstring>

#include "base/export.h"
#include "serv/work_buffer.h"
#include "trans/blocks.h"
#include "trans/operation.h"
#include "zyn/trans.h"

namespace zyn::trans {

namespace {

template <bool conjugated, class T>
void move_rows(Index rows, Index columns, T alpha, T* ab, Index lda, Index ldb)
{
    if (lda >= ldb) {
        for (Index i = 0; i < rows; ++i)
            for (Index j = 0; j < columns; ++j) ab[i * ldb + j] = scaled<conjugated>(alpha, ab[i * lda + j]);
    } else {
        for (Index i = rows; i-- > 0;)
            for (Index j = columns; j-- > 0;) ab[i * ldb + j] = scaled<conjugated>(alpha, ab[i * lda + j]);
    }
}

/// Element (i, j) and element (j, i) change places; where only one of them belongs to the matrix, it moves.
template <bool conjugated, class T>
void exchange_pairs(Index rows, Index columns, T alpha, T* ab, Index ld)
{
    const Index square = std::min(rows, columns);
    // In strips of 64 rows. The first one ends where the others begin with a cache line.
    constexpr Index height = 64;
    for (Index top = 0, next = height - rows_of(ab, ld).place_in_line(); top < square; top = next, next += height) {
        const auto right = rows_of(ab + top, ld);
        const auto below = rows_of(ab + top * ld, ld).transposed();
        const auto exchange = [=](auto at) ALWAYS_INLINE {
            const auto x = at.get(below), y = at.get(right);
            at.put(below, scaled<conjugated>(alpha, y));
            at.put(right, scaled<conjugated>(alpha, x));
        };
        const Index here = std::min(next, square) - top;
        for_each_square<SquareAt<>, true>(top, here, exchange, right, below);
        // What the strip has on both sides of the diagonal
        for (Index i = 0, end; i < here; i = end) {
            end = std::min(i + Square<T>::order, here);
            for_each_within<T>(top + i, 0, top + end, i, exchange);
            for (Index p = i; p < end; ++p)
                for (Index q = i; q <= p; ++q) exchange(ElementAt{top + p, q});
        }
    }
    for (Index i = 0; i < rows; ++i)
        for (Index j = i < square ? square : 0; j < columns; ++j)
            ab[j * ld + i] = scaled<conjugated>(alpha, ab[i * ld + j]);
}

/// Elements (i, j) move to (j, i). Each one is `length` numbers long, and `kept` has room for it.
template <class T>
void follow_cycles(Index rows, Index columns, T* ab, Index lda, Index ldb, Index length, T* kept)
{
    const auto in_matrix = [=](Index place) { return place % lda < columns && place / lda < rows; };
    const auto source = [=](Index place) { return place % ldb * lda + place / ldb; };
    for (Index i = 0; i < rows; ++i)
        for (Index start = i * lda; start < i * lda + columns; ++start) {
            // Each cycle is moved once, from the first of its elements. No marks tell which one that is, so look for an
            // earlier one: 5 to 13 steps an element, and for single numbers most of the time.
            Index from = source(start);
            while (from > start || !in_matrix(from)) from = source(from);
            if (from != start) continue;

            // Places outside the matrix have nothing to give, so nothing is written outside the result.
            std::copy_n(ab + start * length, length, kept);
            Index to = start;
            for (; (from = source(to)) != start; to = from)
                if (in_matrix(from)) std::copy_n(ab + from * length, length, ab + to * length);
            std::copy_n(kept, length, ab + to * length);
        }
}

/// Within the same memory as well, forwards or backwards like `move_rows`.
template <class T>
void copy_rows(Index rows, Index columns, const T* from, Index lda, T* to, Index ldb)
{
    if (from == to && lda == ldb) return;
    // Rows without gaps go as one: when they are short, each call takes longer than its elements.
    if (lda == columns && ldb == columns) columns *= rows, rows = 1;
    for (Index k = 0; k < rows; ++k) {
        const Index i = lda >= ldb ? k : rows - 1 - k;
        std::memmove(to + i * ldb, from + i * lda, columns * sizeof(T));
    }
}

/// to := alpha op(from)^T. Both may share their memory: the result is complete in `room` before it is copied.
template <bool conjugated, class T>
void transpose_aside(Index rows, Index columns, T alpha, const T* from, Index lda, T* to, Index ldb, T* room)
{
    const auto a = rows_of(from, lda).transposed();
    const auto b = rows_of(room, rows);
    for_each_square<SquareAt<>>(
        columns, rows, [=](auto at) ALWAYS_INLINE { at.put(b, scaled<conjugated>(alpha, at.get(a))); }, b, a);
    copy_rows(columns, rows, room, rows, to, ldb);
}

/// A tall matrix is a pile of panels. Once each of them is transposed, their rows change places like elements. For a
/// wide matrix the steps are taken back. Meanwhile no row has a gap, and the last, smaller panel is kept aside.
/// Not inline: otherwise squares of 2000 rows take up to 1.3 times as long.
template <bool conjugated, class T>
[[gnu::noinline]] void transpose(Index rows, Index columns, T alpha, T* ab, Index lda, Index ldb)
{
    // Panels of 4 MB, whose rows get at least 4 KB: shorter ones take up to 1.2 times as long.
    constexpr Index panel = (4 << 20) / sizeof(T), least = 4096 / sizeof(T);
    const Index shorter = std::min(rows, columns), longer = std::max(rows, columns);
    const Index height = std::max(panel / shorter, least);
    // With gaps before and after, panels would pass over elements of neither matrix, on which another thread may work.
    const bool at_once = longer < 2 * height || (lda > columns && ldb > rows);
    const Index panels = longer / height, whole = panels * height, rest = longer - whole;
    const WorkBuffer buffer(shorter * (at_once ? longer : height + rest) * sizeof(T));
    if (!buffer) {
        T kept;
        move_rows<conjugated>(rows, columns, alpha, ab, lda, lda);
        return follow_cycles(rows, columns, ab, lda, ldb, 1, &kept);
    }
    T* const room = static_cast<T*>(buffer.get());
    if (at_once) return transpose_aside<conjugated>(rows, columns, alpha, ab, lda, ab, ldb, room);

    T* const last = room + shorter * height;
    if (rows > columns) {
        for (Index i = 0; i < whole; i += height)
            transpose_aside<conjugated>(height, columns, alpha, ab + i * lda, lda, ab + i * columns, height, room);
        transpose_aside<conjugated>(rest, columns, alpha, ab + whole * lda, lda, last, rest, last);
        follow_cycles(panels, columns, ab, columns, panels, height, room);
        copy_rows(columns, whole, ab, whole, ab, ldb);
        copy_rows(columns, rest, last, rest, ab + whole, ldb);
    } else {
        transpose_aside<conjugated>(rows, rest, alpha, ab + whole, lda, last, rows, last);
        copy_rows(rows, whole, ab, lda, ab, whole);
        copy_rows(rest, rows, last, rows, ab + whole * ldb, ldb);
        follow_cycles(rows, panels, ab, panels, rows, height, room);
        for (Index j = whole; (j -= height) >= 0;)
            transpose_aside<conjugated>(rows, height, alpha, ab + j * rows, height, ab + j * ldb, ldb, room);
    }
}

template <class T>
void in_place(char ordering, Operation op, Index rows, Index columns, T alpha, T* ab, Index lda, Index ldb)
{
    const char order = letter(&ordering);
    const bool compact_square = rows == columns && rows == lda && rows == ldb;  // either order is right
    if (!op.known || (order != 'R' && order != 'C' && !compact_square)) return;
    if (rows < 1 || columns < 1) return;
    if (order == 'C') std::swap(rows, columns);
    with_conjugation<T>(op, [&](auto conjugated) {
        if (!op.transposed)
            move_rows<conjugated>(rows, columns, alpha, ab, lda, ldb);
        else if (lda == ldb)
            exchange_pairs<conjugated>(rows, columns, alpha, ab, lda);
        else
            transpose<conjugated>(rows, columns, alpha, ab, lda, ldb);
    });
}

}  // namespace

}  // namespace zyn::trans

#define DEFINE(p)                                                                                                  \
    ZYN_EXPORT void zyn_trans_zyn_##p##imatcopy(char ordering, char op, int64_t rows, int64_t cols, zyn_##p alpha, \
                                                zyn_##p* ab, int64_t lda, int64_t ldb)                             \
    {                                                                                                              \
        zyn::trans::in_place(ordering, zyn::trans::Operation(op), rows, cols, alpha, ab, lda, ldb);                \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
