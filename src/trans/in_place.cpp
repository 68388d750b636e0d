// AB := alpha op(AB) in the same memory.
//
// A copy moves the rows forwards or backwards, whichever reads each element before it is overwritten. A transposition
// with equal leading dimensions exchanges pairs. Any other one closes the gaps between the rows and permutes within
// columns and within rows, which takes room for a few of them. Without that room it follows the cycles in which the
// elements change places.
#include <algorithm>
#include <numeric>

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

/// A position in the memory, seen as rows of lda elements. The transposition moves what stands at (row, column) to
/// row + column ldb.
struct Place {
    Index row, column;
    bool operator==(const Place&) const = default;
};

class Moves {
public:
    Moves(Index lda, Index ldb) : lda(lda), ldb(ldb), reciprocal(~std::uint64_t(0) / lda) {}

    /// A quotient by lda for each step: multiplied by the reciprocal, which falls short by 1 at the most. A division
    /// takes three times as long.
    Place next(Place from) const
    {
        const Index to = from.row + from.column * ldb;
        Index row = static_cast<Index>(static_cast<unsigned __int128>(to) * reciprocal >> 64);
        Index column = to - row * lda;
        if (column >= lda) ++row, column -= lda;
        return {row, column};
    }

private:
    Index lda, ldb;
    std::uint64_t reciprocal;
};

template <bool conjugated, class T>
void follow_cycles(Index rows, Index columns, T alpha, T* ab, Index lda, Index ldb)
{
    const Moves moves(lda, ldb);
    const auto in_matrix = [=](Place p) { return p.row < rows && p.column < columns; };
    const auto before = [](Place p, Place q) { return p.row < q.row || (p.row == q.row && p.column < q.column); };

    for (Place first{0, 0}; first.row < rows; ++first.row)
        for (first.column = 0; first.column < columns; ++first.column) {
            // Each cycle is moved once, from the first of its elements. No marks tell which one that is, so look for an
            // earlier one: 5 to 13 steps an element, and most of the time.
            Place at = moves.next(first);
            while (before(first, at) || !in_matrix(at)) at = moves.next(at);
            if (at != first) continue;

            // Places outside the matrix are read and written only as far as the result covers them.
            T carried = ab[first.row * lda + first.column];
            bool carries = true;
            do {
                at = moves.next(at);
                T& target = ab[at.row * lda + at.column];
                const bool carries_next = in_matrix(at);
                const T next = carries_next ? target : T();
                if (carries) target = scaled<conjugated>(alpha, carried);
                carried = next;
                carries = carries_next;
            } while (at != first);
        }
}

/// Columns that move together: a cache line.
template <class T>
constexpr Index strip = 64 / sizeof(T);

/// The transposition of m rows of n >= m elements without gaps, or its inverse. With c = gcd(m, n), element (r, q) goes
/// to (i, j), where i n + j = q m + r, in three steps:
///   1. up by q c / n rows within its column, so that no two elements of a row have the same j,
///   2. within its row to column j,
///   3. within that column to row i.
/// The inverse takes the steps back, the last one first.
template <bool inverse, bool conjugated, class T>
class Permutation {
public:
    Permutation(Index m, Index n, T* ab, T* room) : m(m), n(n), c(std::gcd(m, n)), ab(ab), room(room) {}

    void apply(T alpha) const
    {
        const auto rotate = [this] {
            if (c > 1) within_columns([](Index i) { return i; }, [this](Index j) { return j / (n / c); });
        };
        const auto shuffle = [this] {
            within_columns([this](Index i) { return (i * n - i / (m / c)) % m; }, [this](Index j) { return j % m; });
        };
        inverse ? shuffle() : rotate();
        within_rows(alpha);
        inverse ? rotate() : shuffle();
    }

private:
    /// Element (i, j) comes from row (of_row(i) + of_column(j)) mod m, or goes there.
    template <class OfRow, class OfColumn>
    void within_columns(OfRow of_row, OfColumn of_column) const
    {
        for (Index j = 0; j < n; j += strip<T>) {
            const Index width = std::min(strip<T>, n - j);
            Index shift[strip<T>];
            for (Index l = 0; l < width; ++l) shift[l] = of_column(j + l);
            const auto other = [&](Index start, Index l) -> T& {
                const Index row = start + shift[l];
                return room[(row < m ? row : row - m) * strip<T> + l];
            };
            if constexpr (inverse) {
                for (Index i = 0; i < m; ++i)
                    for (Index l = 0, start = of_row(i); l < width; ++l) other(start, l) = ab[i * n + j + l];
                for (Index i = 0; i < m; ++i) std::copy_n(room + i * strip<T>, width, ab + i * n + j);
            } else {
                for (Index i = 0; i < m; ++i) std::copy_n(ab + i * n + j, width, room + i * strip<T>);
                for (Index i = 0; i < m; ++i)
                    for (Index l = 0, start = of_row(i); l < width; ++l) ab[i * n + j + l] = other(start, l);
            }
        }
    }

    void within_rows(T alpha) const
    {
        for (Index i = 0; i < m; ++i) {
            T* const row = ab + i * n;
            Index r = i, step = 0;  // the element's first row, and q m mod n
            for (Index q0 = 0; q0 < n; q0 += n / c) {
                for (Index q = q0; q < q0 + n / c; ++q) {
                    const Index j = r + step < n ? r + step : r + step - n;
                    room[inverse ? q : j] = scaled<conjugated>(alpha, row[inverse ? j : q]);
                    step = step + m < n ? step + m : step + m - n;
                }
                r = r + 1 < m ? r + 1 : 0;
            }
            std::copy_n(room, n, row);
        }
    }

    Index m, n, c;
    T *ab, *room;
};

/// Returns whether there was room.
template <bool conjugated, class T>
bool permute(Index rows, Index columns, T alpha, T* ab)
{
    const auto [m, n] = std::minmax({rows, columns});
    const WorkBuffer room(std::max(n, m * strip<T>) * sizeof(T));
    if (!room) return false;
    T* const elements = static_cast<T*>(room.get());
    if (rows <= columns)
        Permutation<false, conjugated, T>(m, n, ab, elements).apply(alpha);
    else
        Permutation<true, conjugated, T>(m, n, ab, elements).apply(alpha);
    return true;
}

/// With gaps between the rows: they close, the elements are permuted, and the gaps of the result open. What stands in
/// neither matrix is kept aside meanwhile.
template <bool conjugated, class T>
void transpose_with_gaps(Index rows, Index columns, T alpha, T* ab, Index lda, Index ldb)
{
    const Index elements = rows * columns;
    const auto each_outside = [=](auto use) {
        for (Index gap = columns; gap < elements; gap += lda)
            for (Index place = gap; place < std::min(gap + lda - columns, elements); ++place)
                if (place % ldb >= rows) use(ab[place]);
    };
    Index count = 0;
    each_outside([&](T) { ++count; });
    const WorkBuffer buffer(count * sizeof(T));
    if (count > 0 && !buffer) return follow_cycles<conjugated>(rows, columns, alpha, ab, lda, ldb);

    T* kept = static_cast<T*>(buffer.get());
    each_outside([&](T x) { *kept++ = x; });
    if (lda > columns)
        for (Index i = 1; i < rows; ++i) std::copy_n(ab + i * lda, columns, ab + i * columns);
    if (!permute<conjugated>(rows, columns, alpha, ab))
        follow_cycles<conjugated>(rows, columns, alpha, ab, columns, rows);
    if (ldb > rows)
        for (Index j = columns; --j > 0;) std::copy_backward(ab + j * rows, ab + (j + 1) * rows, ab + j * ldb + rows);
    kept = static_cast<T*>(buffer.get());
    each_outside([&](T& x) { x = *kept++; });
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
            transpose_with_gaps<conjugated>(rows, columns, alpha, ab, lda, ldb);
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
