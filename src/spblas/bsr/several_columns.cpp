// C += alpha op(A) B with several columns: a few of them at once take their turn at a block row, and rows of C stay in
// registers while they take their terms.
#include "spblas/bsr/product.h"
#include "spblas/bsr/stored_row.h"
#include "zyn/spblas_names.h"

namespace zyn::spblas {
namespace {

/// `count` columns of B and C. Blocks lie by columns where the operands do.
template <Index count, bool by_columns, class T>
struct ColumnsProduct {
    using Row = typename FewColumns<count, by_columns, T>::Row;
    using Signs = Lanes<Real<T>>;

    Selection k;
    T alpha;
    FewColumns<count, by_columns, const T> b;
    FewColumns<count, by_columns, T> c;
    Index n;  // of all columns if these are the first ones, else 0

    /// What turns the signs of a term: those of a mirror image that is subtracted.
    Signs signs(bool mirrored) const { return fill<Real<T>>(mirrored && k.negative ? -0.0 : 0.0); }
    static Row turn(Row term, Signs signs)
    {
        return Row::by_registers([&](int r) { return turn_signs(term.part[r], signs); });
    }

    ALWAYS_INLINE void add_term(Index to, T entry, Index from, Signs signs) const
    {
        c.store(to, c.load(to) + turn((alpha * entry) * b.load(from), signs));
    }

    /// c_to += Σ (alpha a_t) b_(from + t) for a row of C and the transpose. The entries a_t lie `stride` apart. In
    /// front of a boundary alpha goes to B.
    ALWAYS_INLINE void add_transposed(Index to, const T* entries, Index stride, Index from, Range used) const
    {
        const Signs mirrored = signs(true);
        Row sum = c.load(to);
        for (Index t = used.begin; t < used.end; ++t)
            sum = sum + turn((alpha * entries[t * stride]) * b.load(from + t), mirrored);
        if constexpr (!by_columns && (std::is_same_v<T, double> || std::is_same_v<T, zyn_c>))
            if (split(c.row(to), n).head > 0) {
                auto front = load_rows<1>(c.row(to));
                for (Index t = used.begin; t < used.end; ++t) {
                    const auto multiple = scale(alpha, load_rows<1>(b.row(from + t)));
                    front += turn_signs(scale(entries[t * stride], multiple), mirrored);
                }
                auto first = Lanes<double>(sum.part[0]);  // 8 bytes hold an element
                first[0] = Lanes<double>(front)[0];
                sum.part[0] = Signs(first);
            }
        c.store(to, sum);
    }

    /// Neighbouring rows of block row i, from row r on. Two at once take 0.7 to 1 times as long as one by one: their
    /// additions don't wait for each other.
    template <int lines, class Int, class Size>
    ALWAYS_INLINE void add_direct(const Bsr<T, Int>& a, Size size, Index i, Index r, Range blocks) const
    {
        const Index down = by_columns ? 1 : size, right = by_columns ? size : 1;
        Row sum[lines];
        each<lines>([&](auto s) ALWAYS_INLINE { sum[s] = c.load(i * size + r + s); });
        for (Index p = blocks.begin; p < blocks.end; ++p) {
            const Index j = a.column(p);
            if (!k.counts(i, j)) continue;
            const T* entries = a.values + p * size * size + r * down;
            for (Index t = 0; t < size; ++t, entries += right) {
                const Row x = b.load(j * size + t);
                each<lines>([&](auto s) ALWAYS_INLINE { sum[s] = sum[s] + (alpha * entries[s * down]) * x; });
            }
        }
        each<lines>([&](auto s) ALWAYS_INLINE { c.store(i * size + r + s, sum[s]); });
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
                c.store(to, c.load(to) + alpha * b.load(to));
            } else if (k.in_diagonal_blocks == Selection::triangle) {
                if (k.direct)
                    for (Index e = triangle.with_diagonal(s).begin; e < triangle.with_diagonal(s).end; ++e)
                        add_term(to, entries[e], first + e, signs(false));
                else
                    add_transposed(to, values + s, size, first, turned.with_diagonal(s));
            } else if (k.in_diagonal_blocks != Selection::none) {
                for (Index e = triangle.strict(s).begin; e < triangle.strict(s).end; ++e) {
                    add_term(to, entries[e], first + e, signs(by_columns));
                    add_term(first + e, entries[e], to, signs(!by_columns));
                }
                if (k.in_diagonal_blocks == Selection::mirrored) add_term(to, entries[s], to, signs(false));
            }
        }
    }
};

}  // namespace

template <bool by_columns, class T, class Int>
FLATTEN void multiply_columns(Selection k, const Bsr<T, Int>& a, Index rows, T alpha, Index n,
                              Operand<by_columns, const T> b, Operand<by_columns, T> c)
{
    constexpr Index most = by_columns ? 4 : 4 * per_register<T>;
    const auto run = [&]<class Size>(Size size) {
        for (Index i = 0; i < rows; ++i) {
            const Range row = a(i);
            fetch(a.values + row.begin * size * size, (row.end - row.begin) * size * size);
            for_few_columns<most>(n, [&]<Index count>(Index q) {
                const ColumnsProduct<count, by_columns, T> columns = {
                    k, alpha, {b.from_column(q)}, {c.from_column(q)}, q == 0 ? n : 0};
                for (Index p = row.begin; p < row.end; ++p) {
                    const Index first = p;
                    while (p < row.end && (k.in_diagonal_blocks == Selection::whole || a.column(p) != i)) ++p;
                    columns.add_blocks(a, size, i, {first, p});
                    if (p < row.end) columns.add_diagonal_block(size, i * size, a.values + p * size * size);
                }
            });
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

#define INSTANCES(p, Int, width)                                                               \
    template void multiply_columns(Selection, const Bsr<zyn_##p, Int>&, Index, zyn_##p, Index, \
                                   Operand<false, const zyn_##p>, Operand<false, zyn_##p>);    \
    template void multiply_columns(Selection, const Bsr<zyn_##p, Int>&, Index, zyn_##p, Index, \
                                   Operand<true, const zyn_##p>, Operand<true, zyn_##p>);
ZYN_ALL_TYPES(INSTANCES)

}  // namespace zyn::spblas
