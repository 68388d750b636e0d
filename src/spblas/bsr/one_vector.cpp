// y += alpha op(A) x for one vector. What fits keeps a segment of y in registers, the rest runs along stored rows.
#include "spblas/bsr/general.h"
#include "spblas/bsr/product.h"
#include "spblas/bsr/segment.h"
#include "spblas/bsr/stored_row.h"
#include "zyn/spblas_names.h"

namespace zyn::spblas {
namespace {

/// Block (i, j) with a single column of B and C. b_i is the segment of B that belongs to block row i.
template <class T, class Size>
ALWAYS_INLINE inline void add_block(Selection k, bool by_columns, Order order, Size size, const T* a, T alpha,
                                    const T* b_i, const T* b_j, T* c_i, T* c_j)
{
    // Stored row s of a block is a matrix row, or a matrix column where blocks lie by columns. One
    // vector runs along it, the other gives the single element across[s]. Swapping the pointers
    // here lets both layouts share the loops below.
    const T* across = by_columns ? b_j : b_i;
    const T* along = by_columns ? b_i : b_j;
    T* c_across = by_columns ? c_j : c_i;
    T* c_along = by_columns ? c_i : c_j;
    if (by_columns ? k.direct : k.transposed) {
        if (!by_columns && k.negative)
            for (Index s = 0; s < size; ++s) add_multiple<true>(c_along, a + s * size, across[s], size, alpha, order);
        else
            for (Index s = 0; s < size; ++s) add_multiple(c_along, a + s * size, across[s], size, alpha, order);
    }
    // Here each stored row gives one sum, while the branch above spreads multiples of it. Only the
    // transposed part changes sign when the mirror image is subtracted.
    if (by_columns ? k.transposed : k.direct) {
        const T factor = by_columns && k.negative ? -alpha : alpha;
        for (Index s = 0; s < size; ++s)
            c_across[s] = add_products(c_across[s], a + s * size, along, size, factor, order);
    }
}

/// A diagonal block with a single column.
template <class T, class Size>
void add_diagonal_block(Selection k, bool by_columns, Order order, Size size, const T* a, T alpha, const T* b, T* c)
{
    // A lower triangle lies before the diagonal in stored rows, but behind it when these are
    // columns: of 3 entries, stored row 1 uses 0 and 1 in the first case, 1 and 2 in the second.
    const BlockTriangle triangle = {(k.blocks == Selection::lower) != by_columns, size};
    if (k.in_diagonal_blocks == Selection::triangle) {
        const bool sums = by_columns ? k.transposed : k.direct;
        // This changes a local copy, so blocks off the diagonal keep the order chosen in
        // multiply_vector.
        if (std::is_same_v<T, zyn_z>)
            order = Order::plain;
        else if (order == Order::usual && !triangle.before)
            order = Order::entry_first;
        for (Index s = 0; s < size; ++s) {
            const auto [begin, end] = triangle.with_diagonal(s);
            const T* row = a + s * size + begin;
            if (sums)
                c[s] = add_products(c[s], row, b + begin, end - begin, alpha, order);
            else
                add_multiple(c + begin, row, b[s], end - begin, alpha, order);
        }
    } else if (k.in_diagonal_blocks == Selection::ones) {
        // The block counts as the identity; its stored values aren't read.
        for (Index s = 0; s < size; ++s) c[s] += alpha * b[s];
    } else if (k.in_diagonal_blocks != Selection::none) {
        // Each entry off the diagonal is stored once and used twice: with s = 1 and e = 0 it takes
        // b[1] to c[0] and b[0] to c[1].
        for (Index s = 0; s < size; ++s) {
            const T* row = a + s * size;
            const auto [begin, end] = triangle.strict(s);
            // In the last stored row of a joined block, the product for c[s] with entry s - 1 is
            // held back and added to the diagonal one before alpha multiplies both. With 3 rows
            // and s = 2, entry 0 goes to c[0] and c[2] at once, entry 1 at first only to c[1].
            const bool joined = k.in_diagonal_blocks == Selection::joined && s == size - 1;
            for (Index e = begin; e < end; ++e) {
                const T along = row[e] * (alpha * b[s]), across = (alpha * row[e]) * b[e];
                // The mirrored term is the subtracted one: along where a stored row is a matrix
                // row, across where it is a column.
                const bool subtract_across = k.negative && by_columns, subtract_along = k.negative && !by_columns;
                c[e] = subtract_along ? c[e] - along : c[e] + along;
                if (!joined || e < s - 1) c[s] = subtract_across ? c[s] - across : c[s] + across;
            }
            if (joined)
                c[s] += alpha * (row[s - 1] * b[s - 1] + row[s] * b[s]);
            else if (k.in_diagonal_blocks != Selection::strictly_mirrored)
                c[s] += (alpha * row[s]) * b[s];
        }
    }
}

/// y += alpha op(A) x for block row i.
template <bool by_columns, class T, class Int, class Size>
ALWAYS_INLINE inline void add_block_row(Selection k, Order order, const Bsr<T, Int>& a, Index i, Range row, Size size,
                                        T alpha, const T* x, T* y)
{
    const T* x_i = x + i * size;
    T* y_i = y + i * size;
    for (Index p = row.begin; p < row.end; ++p) {
        const T* values = block(a.values, p, size);
        const Index j = a.column(p);
        // Where diagonal blocks are used whole, they go the way of all others and depend on
        // counts().
        if (i == j && k.in_diagonal_blocks != Selection::whole)
            add_diagonal_block(k, by_columns, order, size, values, alpha, x_i, y_i);
        else if (k.counts(i, j))
            add_block(k, by_columns, order, size, values, alpha, x_i, x + j * size, y_i, y + j * size);
    }
}

/// The same with the row's own segment of y in registers.
template <bool by_columns, class T, class Int, Index size>
ALWAYS_INLINE inline void add_block_row(Selection k, Order order, const Bsr<T, Int>& a, Index i, Range row,
                                        std::integral_constant<Index, size>, T alpha, const T* x,
                                        T* y) requires(!Complex<T>)
{
    using Own = Segment<T, size>;
    // Real numbers with a constant block size take this overload; complex ones and sizes known
    // only at run time take the one above.
    const T* x_i = x + i * size;
    T* y_i = y + i * size;
    const auto is_special = [&](Index p) { return k.in_diagonal_blocks != Selection::whole && a.column(p) == i; };
    // Each round sums up to the next diagonal block, stores the segment, lets that block add to
    // y_i in memory, and the next round loads it again. For i = 2 and blocks in columns 0, 2, 5,
    // the rounds take 0 with 2, then 5. Storing after the diagonal block would overwrite what it
    // added.
    for (Index p = row.begin; p < row.end; ++p) {
        // Diagonal blocks stay outside this loop: a call in it would keep the segment in memory. A transposed matrix
        // may have fewer columns than rows, and y no such segment.
        Own own;
        if (k.direct) own = Own::from(y_i);
        for (; p < row.end && !is_special(p); ++p) {
            const Index j = a.column(p);
            if (!k.counts(i, j)) continue;
            const T* values = block(a.values, p, std::integral_constant<Index, size>());
            if (k.direct) own.template add_product<by_columns>(values, x + j * size, alpha);
            if (!k.transposed) continue;
            Own other = Own::from(y + j * size);
            other.template add_product<!by_columns>(values, x_i, k.negative ? -alpha : alpha);
            other.store_to(y + j * size);
        }
        if (k.direct) own.store_to(y_i);
        if (p < row.end) add_diagonal_block(k, by_columns, order, size, a.values + p * size * size, alpha, x_i, y_i);
    }
}

}  // namespace

// y is only added to. A transposed product also writes to segments of other block rows, so ranges
// of rows can't share y at the same time.
template <bool by_columns, class T, class Int>
void multiply_vector(Selection k, const Bsr<T, Int>& a, Index rows, T alpha, const T* x, T* y)
{
    const bool plain = k.in_diagonal_blocks == Selection::joined || (by_columns && std::is_same_v<T, zyn_z>);
    const Order order = plain ? Order::plain : Order::usual;
    with_size(a.size, [&](auto size) {
        // The test has to be made at compile time, since multiply_general takes the size only as a
        // constant. Its return leaves the lambda and so skips the loop below.
        if constexpr (in_registers<T, decltype(size)>)
            if (k.blocks == Selection::all)
                return multiply_general<by_columns>(k.transposed, a, rows, size, alpha, x, y);
        for (Index i = 0; i < rows; ++i) add_block_row<by_columns>(k, order, a, i, a(i), size, alpha, x, y);
    });
}

// The template is defined in a source file, so callers elsewhere can link only to the instances
// made here.
#define INSTANCES(p, Int, width)                                                                              \
    template void multiply_vector<false>(Selection, const Bsr<zyn_##p, Int>&, Index, zyn_##p, const zyn_##p*, \
                                         zyn_##p*);                                                           \
    template void multiply_vector<true>(Selection, const Bsr<zyn_##p, Int>&, Index, zyn_##p, const zyn_##p*, zyn_##p*);
ZYN_ALL_TYPES(INSTANCES)

}  // namespace zyn::spblas
