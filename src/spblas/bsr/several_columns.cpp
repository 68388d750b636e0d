// C += alpha op(A) B with several columns: a few of them at once take their turn at a block row, and rows of C stay in
// registers while they take their terms.
#include "spblas/bsr/product.h"
#include "spblas/bsr/stored_row.h"
#include "zyn/spblas_names.h"

namespace zyn::spblas {
namespace {

/// A few columns of B and C. Blocks lie by columns where the operands do.
template <bool by_columns, class T, class B, class C>
struct ColumnsProduct {
    using Row = std::remove_cvref_t<decltype(std::declval<C>()[0])>;

    Selection k;
    T alpha, mirrored;  // the factor of a mirror image
    B b;
    C c;
    Index n;  // of all columns if these are the first ones, else 0

    /// Complex mirror images in a skew matrix are subtracted: added with -alpha they could turn a zero's sign. Only
    /// operands that lie by rows meet such a matrix.
    template <class V>
    ALWAYS_INLINE V add_mirrored(V sum, V term) const
    {
        return Complex<T> && !by_columns && k.negative ? sum - term : sum + term;
    }

    /// c_to += Σ (alpha a_t) b_(from + t) for a row of C and the transpose. The entries a_t lie `stride` apart. In
    /// an element of C that lies in front of a boundary, alpha goes to B.
    ALWAYS_INLINE void add_transposed(Index to, const T* entries, Index stride, Index from, Range used) const
    {
        Row sum = c[to];
        T front = *c.at(to);
        for (Index t = used.begin; t < used.end; ++t)
            sum = add_mirrored(sum, (mirrored * entries[t * stride]) * b[from + t]);
        c.set(to, sum);
        if constexpr (!by_columns && C::count > 1 && (std::is_same_v<T, double> || std::is_same_v<T, zyn_c>)) {
            if (split(c.at(to), n).head == 0) return;
            for (Index t = used.begin; t < used.end; ++t)
                front = add_mirrored(front, entries[t * stride] * (mirrored * *b.at(from + t)));
            *c.at(to) = front;
        }
    }

    /// Neighbouring rows of block row i, from row r on. Two at once take 0.7 to 1 times as long as one by one: their
    /// additions don't wait for each other.
    template <int lines, class Int, class Size>
    ALWAYS_INLINE void add_direct(const Bsr<T, Int>& a, Size size, Index i, Index r, Range blocks) const
    {
        const Index down = by_columns ? 1 : size, right = by_columns ? size : 1;
        Row sum[lines];
        each<lines>([&](auto s) ALWAYS_INLINE { sum[s] = c[i * size + r + s]; });
        for (Index p = blocks.begin; p < blocks.end; ++p) {
            const Index j = a.column(p);
            if (!k.counts(i, j)) continue;
            const T* entries = a.values + p * size * size + r * down;
            for (Index t = 0; t < size; ++t, entries += right) {
                const Row x = b[j * size + t];
                each<lines>([&](auto s) ALWAYS_INLINE { sum[s] = sum[s] + (alpha * entries[s * down]) * x; });
            }
        }
        each<lines>([&](auto s) ALWAYS_INLINE { c.set(i * size + r + s, sum[s]); });
    }

    /// Some blocks of row i, used as a whole. `size` may be a constant.
    template <class Int, class Size>
    ALWAYS_INLINE void add_blocks(const Bsr<T, Int>& a, Size size, Index i, Range blocks) const
    {
        if (k.direct) {
            Index r = 0;
            for (; size - r >= 2; r += 2) add_direct<2>(a, size, i, r, blocks);
            if (r < size) add_direct<1>(a, size, i, r, blocks);
        }
        if (!k.transposed) return;
        const Index down = by_columns ? 1 : size, right = by_columns ? size : 1;
        for (Index p = blocks.begin; p < blocks.end; ++p)
            if (const Index j = a.column(p); k.counts(i, j))
                for (Index e = 0; e < size; ++e)
                    add_transposed(j * size + e, a.values + p * size * size + e * right, down, i * size, {0, size});
    }

    /// The diagonal block that begins in row `first`.
    template <class Size>
    ALWAYS_INLINE void add_diagonal_block(Size size, Index first, const T* values) const
    {
        const BlockTriangle triangle = {(k.blocks == Selection::lower) != by_columns, size},
                            turned = {!triangle.before, size};
        for (Index s = 0; s < size; ++s) {
            const T* entries = values + s * size;
            const Index to = first + s;
            if (k.in_diagonal_blocks == Selection::ones) {
                c.add(to, alpha * b[to]);
            } else if (k.in_diagonal_blocks == Selection::triangle && !k.direct) {
                add_transposed(to, values + s, size, first, turned.with_diagonal(s));
            } else if (k.in_diagonal_blocks == Selection::triangle) {
                Row sum = c[to];
                for (Index e = triangle.with_diagonal(s).begin; e < triangle.with_diagonal(s).end; ++e)
                    sum = sum + (alpha * entries[e]) * b[first + e];
                c.set(to, sum);
            } else if (k.in_diagonal_blocks != Selection::none && (size > 1 || !k.negative)) {
                // A skew block of one row is 0.
                Row sum = c[to];
                for (Index e = triangle.strict(s).begin; e < triangle.strict(s).end; ++e) {
                    sum = sum + (alpha * entries[e]) * b[first + e];
                    c.set(first + e, add_mirrored(c[first + e], (mirrored * entries[e]) * b[to]));
                }
                if (k.in_diagonal_blocks == Selection::mirrored) sum = sum + (alpha * entries[s]) * b[to];
                c.set(to, sum);
            }
        }
    }
};

}  // namespace

template <bool by_columns, class T, class Int>
FLATTEN void multiply_columns(Selection k, const Bsr<T, Int>& a, Index rows, T alpha, Index n,
                              Dense<!by_columns, const T> b, Dense<!by_columns, T> c)
{
    const T mirrored = !Complex<T> && k.negative ? -alpha : alpha;
    const auto run = [&]<class Size>(Size size) {
        for (Index i = 0; i < rows; ++i) {
            const Range row = a(i);
            fetch(a.values + row.begin * size * size, (row.end - row.begin) * size * size);
            const auto add_row = [&]<class B, class C>(B few_b, C few_c) {
                const Index all = few_b.first == b.first ? n : 0;
                const ColumnsProduct<by_columns, T, B, C> columns = {k, alpha, mirrored, few_b, few_c, all};
                for (Index p = row.begin; p < row.end; ++p) {
                    const Index first = p;
                    while (p < row.end && (k.in_diagonal_blocks == Selection::whole || a.column(p) != i)) ++p;
                    columns.add_blocks(a, size, i, {first, p});
                    if (p < row.end) columns.add_diagonal_block(size, i * size, a.values + p * size * size);
                }
            };
            for_columns(Range{0, n}, add_row, b, c);
        }
    };
    // The smallest blocks are over before a loop has begun.
    if (a.size == 1)
        run(std::integral_constant<Index, 1>());
    else if (a.size == 2 && !by_columns)
        run(std::integral_constant<Index, 2>());
    else
        run(a.size);
}

#define INSTANCES(p, Int, width)                                                                      \
    template void multiply_columns<false>(Selection, const Bsr<zyn_##p, Int>&, Index, zyn_##p, Index, \
                                          Dense<true, const zyn_##p>, Dense<true, zyn_##p>);          \
    template void multiply_columns<true>(Selection, const Bsr<zyn_##p, Int>&, Index, zyn_##p, Index,  \
                                         Dense<false, const zyn_##p>, Dense<false, zyn_##p>);
ZYN_ALL_TYPES(INSTANCES)

}  // namespace zyn::spblas
