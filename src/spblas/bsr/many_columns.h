// C += alpha op(A) B with many columns: a few of them at once take their turn at a block row, and a row of C stays in
// registers while it takes its terms.
#pragma once

#include "spblas/bsr/few_columns.h"
#include "spblas/bsr/product.h"

namespace zyn::spblas {

/// A dense matrix that lies row by row, or column by column.
template <bool by_columns, class T>
struct Operand {
    T* first;
    Index ld;

    T* row(Index i) const { return first + (by_columns ? i : i * ld); }
    Operand from_column(Index q) const { return {first + (by_columns ? q * ld : q), ld}; }
};

/// `count` columns of B and C. Blocks lie by columns where the operands do.
template <Index count, bool by_columns, class T>
struct ColumnsProduct {
    using Few = FewColumns<count, by_columns, T>;
    using Row = typename Few::Row;
    using Signs = Lanes<Real<T>>;

    Selection k;
    T alpha;
    Operand<by_columns, const T> b;
    Operand<by_columns, T> c;
    Index n;  // of all columns if these are the first ones, else 0

    Row load_b(Index i) const { return Few::load(b.row(i), b.ld); }
    Row load_c(Index i) const { return Few::load(c.row(i), c.ld); }
    void store_c(Index i, Row row) const { Few::store(c.row(i), c.ld, row); }

    /// What turns the signs of a term: those of a mirror image that is subtracted.
    Signs signs(bool mirrored) const { return fill<Real<T>>(mirrored && k.negative ? -0.0 : 0.0); }
    static Row turn(Row term, Signs signs)
    {
        return Row::by_registers([&](int r) { return turn_signs(term.part[r], signs); });
    }

    ALWAYS_INLINE void add_term(Index to, T entry, Index from, Signs signs) const
    {
        store_c(to, load_c(to) + turn((alpha * entry) * load_b(from), signs));
    }

    /// sum + Σ (alpha a_t) b_t. The entries a_t lie `stride` apart, and the first one belongs to row `from` of B.
    ALWAYS_INLINE Row add_rows(Row sum, const T* entries, Index stride, Index from, Range used) const
    {
        for (Index t = used.begin; t < used.end; ++t) sum = sum + (alpha * entries[t * stride]) * load_b(from + t);
        return sum;
    }

    /// The same for a row of C and the transpose. In front of a boundary alpha goes to B.
    ALWAYS_INLINE void add_transposed(Index to, const T* entries, Index stride, Index from, Range used) const
    {
        const Signs mirrored = signs(true);
        Row sum = load_c(to);
        for (Index t = used.begin; t < used.end; ++t)
            sum = sum + turn((alpha * entries[t * stride]) * load_b(from + t), mirrored);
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
        store_c(to, sum);
    }

    /// Some blocks of row i, used as a whole. `size` may be a constant.
    template <class Int, class Size>
    ALWAYS_INLINE void add_blocks(const Bsr<T, Int>& a, Size size, Index i, Range blocks) const
    {
        const Index down = by_columns ? 1 : size, right = by_columns ? size : 1;
        const Range all = {0, size};
        if (k.direct)
            for (Index r = 0; r < size; ++r) {
                Row sum = load_c(i * size + r);
                for (Index p = blocks.begin; p < blocks.end; ++p)
                    if (const Index j = a.column(p); k.counts(i, j))
                        sum = add_rows(sum, a.values + p * size * size + r * down, right, j * size, all);
                store_c(i * size + r, sum);
            }
        if (k.transposed)
            for (Index p = blocks.begin; p < blocks.end; ++p)
                if (const Index j = a.column(p); k.counts(i, j))
                    for (Index e = 0; e < size; ++e)
                        add_transposed(j * size + e, a.values + p * size * size + e * right, down, i * size, all);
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
                store_c(to, load_c(to) + alpha * load_b(to));
            } else if (k.in_diagonal_blocks == Selection::triangle) {
                if (k.direct)
                    store_c(to, add_rows(load_c(to), entries, 1, first, triangle.with_diagonal(s)));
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

template <bool by_columns, class T, class Int>
FLATTEN void multiply_columns(Selection k, const Bsr<T, Int>& a, Index rows, T alpha, Index n,
                              Operand<by_columns, const T> b, Operand<by_columns, T> c)
{
    constexpr Index most = by_columns ? 4 : 4 * elements<T>;
    const auto run = [&]<class Size>(Size size) {
        for (Index i = 0; i < rows; ++i) {
            const Range row = a(i);
            for_few_columns<most>(n, [&]<Index count>(Index q) {
                const ColumnsProduct<count, by_columns, T> columns = {k, alpha, b.from_column(q), c.from_column(q),
                                                                      q == 0 ? n : 0};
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

}  // namespace zyn::spblas
