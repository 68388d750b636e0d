// y := alpha op(A) x + beta y for a band matrix.
//
// With contiguous vectors two neighbouring columns share a pass. The first of them may hold a row of its own at its top
// and the second one at its bottom. Pairs do not reach across the columns from which on the band lies inside the matrix
// and from which on it leaves it.
#include "base/export.h"
#include "base/inline.h"
#include "base/option.h"
#include "blas/level2/columns.h"
#include "blas/level2/sweep.h"
#include "blas/scale.h"
#include "zyn/blas_level2.h"

namespace zyn::level2 {

namespace {

// Column j of the m by n matrix has its stored rows in the half-open range from first(j) to
// last(j). Nothing outside that range may be read through `a`.
template <class T>
struct Band {
    Index m, n, below, above;
    // Indexed by the matrix's own row numbers. With lda = 4 and above = 1, a[2] points 7 elements
    // behind the array's start, so row 1, the first stored one of column 2, is element 8, where
    // the third stored column begins.
    Columns<const T> a;

    Index first(Index j) const { return std::max<Index>(j - above, 0); }
    // One past the last row. Far to the right of a wide matrix it can lie at or below first(j),
    // which means an empty column.
    Index last(Index j) const { return std::min(j + below + 1, m); }
};

constexpr Pass onto_pair(char kind)
{
    Pass pass = in_registers(kind, {.rows = "y01"});
    if (kind == 'c') pass.aligned = "01y", pass.tested = '1';
    return pass;
}

// Neighbouring columns are shifted by one row. With one diagonal on either side and m = 10, column
// 4 holds rows 3 to 5 and column 5 rows 4 to 6: row 3 is added alone, rows 4 and 5 together, then
// row 6 alone.
template <class T, int count>
FLATTEN void add_columns(const Band<T>& band, Index j, T alpha, const T* x, T* y)
{
    const T* column[count];
    T t[count];
    each<count>([&](auto c) {
        column[c] = band.a[j + c];
        t[c] = alpha * x[j + c];
    });
    Index first = band.first(j);
    const Index last = band.last(j), shared = band.first(j + count - 1);
    // A single column has first equal to shared and skips this. The second test keeps an empty
    // column from touching y behind its end.
    if (first < shared && first < last) y[first] += column[0][first] * t[0];
    first = shared;
    if constexpr (count == 2) {
        update_rows<onto_pair(kind_of<T>), Pack<T>>(first, last, column, y, t);
        // Where the matrix's last row cuts both columns off, they end together and no row is left
        // over.
        if (band.last(j + 1) > last) y[last] += column[1][last] * t[1];
    } else {
        update_rows<Pass{.rows = "y0", .registers = 1}, Pack<T>>(first, last, column, y, t);
    }
}

template <bool conjugated, class T, int count>
FLATTEN void add_dots(const Band<T>& band, Index j, T alpha, const T* x, T* y)
{
    // The mask has a bit for each column and picks the last of the group: 1 for a single column, 2
    // for a pair.
    constexpr Pass pass = kind_of<T> == 'z' && count == 1 && !conjugated
                              ? sums_by_turns
                              : sums_in_registers(kind_of<T>, 1u << (count - 1));
    const T* column[count];
    T s[count] = {};
    each<count>([&](auto c) { column[c] = band.a[j + c]; });
    const Index first = band.first(j), last = band.last(j), shared = band.first(j + count - 1);
    // The top row opens the sum, the shared rows follow and the bottom row comes last; another
    // order could round differently.
    if (first < shared && first < last) s[0] = conj_if<conjugated>(column[0][first]) * x[first];
    add_products<pass, Pack<T>, conjugated>(shared, last, column, x, s);
    if constexpr (count == 2)
        if (band.last(j + 1) > last) s[1] += conj_if<conjugated>(column[1][last]) * x[last];
    each<count>([&](auto c) { y[j + c] += alpha * s[c]; });
}

/// A whole column of the band in double precision with a strided x: pairs of rows go to four sums by turns.
inline double dot_by_pairs(Index first, Index last, const double* column, Vector<const double> x)
{
    const auto pair = [&](Index i) { return column[i] * x[i] + column[i + 1] * x[i + 1]; };
    Index i = first;
    double sum = 0;
    if (last - first >= 16) {
        double part[4] = {};
        // Sixteen rows make eight pairs, and each sum takes two of them: part[0] gets rows i, i+1,
        // i+8 and i+9. Of 35 rows, 32 go this way, then one pair and one single row are added to
        // the total.
        for (; last - i >= 16; i += 16)
            for (int k = 0; k < 8; ++k) part[k % 4] += pair(i + 2 * k);
        sum = (part[0] + part[2]) + (part[1] + part[3]);
    }
    for (; last - i >= 2; i += 2) sum += pair(i);
    if (i < last) sum += column[i] * x[i];
    return sum;
}

template <bool conjugated, class T>
FLATTEN void add_strided(const Band<T>& band, bool plain, T alpha, Vector<const T> x, Vector<T> y)
{
    constexpr char kind = kind_of<T>;
    constexpr Pass at_edges = kind == 'd' ? Pass{.sums = true, .minimum = 9, .registers = 4, .twofold = 1, .guide = 'a'}
                              : conjugated ? plain_sums
                                           : sums_by_turns;
    using V = std::conditional_t<kind == 'd', Pack<T>, T>;
    for (Index j = 0; j < band.n; ++j) {
        const T* const column[1] = {band.a[j]};
        const Index first = band.first(j), last = band.last(j);
        if (plain) {
            update_rows<Pass{.rows = "y0"}, T>(first, last, column, y, {alpha * x[j]});
            continue;
        }
        // True where neither end of the column is cut off. With m = n = 10, below = 2 and above =
        // 1 these are columns 1 to 7. The other columns add in a different order, so moving this
        // limit can change the last digits of a result.
        const bool whole = j >= band.above && j < std::min(band.m, band.n) - band.below;
        T s[1] = {};
        if (!whole)
            add_products<at_edges, V, conjugated>(first, last, column, x, s);
        else if constexpr (kind == 'd')
            s[0] = dot_by_pairs(first, last, column[0], x);
        else
            add_products<plain_sums, T, conjugated>(first, last, column, x, s);
        y[j] += alpha * s[0];
    }
}

/// y := y + alpha op(A) x
template <class T>
void add_product(char trans, const Band<T>& band, T alpha, const T* x, Index incx, T* y, Index incy)
{
    // For complex elements any letter but N and T means the conjugate transpose; for real ones any
    // letter but N means the transpose.
    const bool plain = trans == 'N', conjugated = Complex<T> && !plain && trans != 'T';
    const Index m = band.m, n = band.n;
    if (incx != 1 || incy != 1) {
        const Vector<const T> from(x, plain ? n : m, incx);
        const Vector<T> to(y, plain ? m : n, incy);
        return conjugated ? add_strided<true>(band, plain, alpha, from, to)
                          : add_strided<false>(band, plain, alpha, from, to);
    }
    // With m = n = 10, below = 2 and above = 1 the ranges end at 1, 8 and 10. The maximum keeps
    // them in order when the band is so wide that it leaves the matrix before it lies inside; the
    // middle range is then empty.
    const Index inside = std::min(n, band.above), leaves = std::max(inside, std::min(m, n) - band.below);
    const Index ends[] = {0, inside, leaves, n};
    // A range of odd length ends with a single column. In the example the groups are 0, 1-2, 3-4,
    // 5-6, 7 and 8-9.
    for (int range = 0; range < 3; ++range)
        walk<2>(ends[range + 1] - ends[range], true, false, [&](auto count, Index j) {
            j += ends[range];
            if (plain)
                add_columns<T, count>(band, j, alpha, x, y);
            else if (conjugated)
                add_dots<true, T, count>(band, j, alpha, x, y);
            else
                add_dots<false, T, count>(band, j, alpha, x, y);
        });
}

}  // namespace

}  // namespace zyn::level2

// beta goes to scale_and_go_on alone, and add_product, which only adds to y, runs after it and
// only if it returns true. y has m elements for N and n otherwise. The row of the main diagonal
// within a stored column is ku, hence its second use in band().
#define DEFINE(p)                                                                                                     \
    ZYN_EXPORT void zyn_blas_##p##gbmv(const char* trans, const int64_t* m, const int64_t* n, const int64_t* kl,      \
                                       const int64_t* ku, const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, \
                                       const zyn_##p* x, const int64_t* incx, const zyn_##p* beta, zyn_##p* y,        \
                                       const int64_t* incy)                                                           \
    {                                                                                                                 \
        if (*m < 1 || *n < 1) return;                                                                                 \
        using namespace zyn::level2;                                                                                  \
        const char op = zyn::letter(trans);                                                                           \
        if (zyn::scale_and_go_on(op == 'N' ? *m : *n, *alpha, *beta, y, incy))                                        \
            add_product<zyn_##p>(op, {*m, *n, *kl, *ku, band(a, *lda, *ku)}, *alpha, x, *incx, y, *incy);             \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
