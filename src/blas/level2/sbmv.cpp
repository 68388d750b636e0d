// Symmetric and Hermitian products with a band.
//
// Hermitian bands and strided vectors go column by column. For contiguous real vectors two columns share a pass. They
// hold the same rows but for one at the far end of the band, which is treated apart, and the element that joins the
// two.
#include "base/export.h"
#include "base/inline.h"
#include "base/option.h"
#include "blas/level2/symmetric.h"
#include "zyn/blas_level2.h"

namespace zyn::level2 {

namespace {

/// s(c) is alpha's factor in the columns' own rows; it starts with what lies outside the shared rows.
template <Pass pass, class V, int count, class T>
FLATTEN void share_rows(const Columns<const T>& a, Index j, Index first, Index last, const T* x, T* y,
                        const T (&t)[count], T (&s)[count])
{
    const T* column[count];
    each<count>([&](auto c) { column[c] = a[j + c]; });
    sweep<pass, V>(first, last, column, y, t, x, s);
}

// Rows first to last-1 must leave out j. They receive their terms during the pass, while s gathers
// what they give to row j; the diagonal is added last and once.
template <Pass pass, class V, class T>
void add_single(Columns<const T> a, Index j, Index first, Index last, T alpha, const T* x, T* y)
{
    const T t[1] = {alpha * x[j]};
    T s[1] = {};
    share_rows<pass, V>(a, j, first, last, x, y, t, s);
    y[j] = (y[j] + t[0] * a[j][j]) + alpha * s[0];
}

template <class T>
struct BandOrders {
    static constexpr bool is_float = sizeof(T) == 4;
    // For doubles only the second column's sum grows in two registers by turns (bit 1 of 0b10),
    // and fewer than 9 shared rows go one by one.
    static constexpr Pass pair = is_float ? Pass{.rows = "y01", .sums = true, .registers = 1}
                                          : in_registers('d', {.rows = "y01", .sums = true, .twofold = 0b10});
    // With a single float as V the two registers are two elements, so within the steps every other
    // row goes to the second sum.
    static constexpr Pass single = is_float ? Pass{.rows = "y0", .sums = true, .registers = 2, .twofold = 1}
                                            : in_registers('d', {.rows = "y0", .sums = true, .twofold = 1});
    // Single precision takes some columns element by element.
    static constexpr Pass lower_pair = is_float ? Pass{.rows = "y10", .sums = true} : pair;
    using Element = std::conditional_t<is_float, T, Pack<T>>;
};

template <class T>
void add_upper(Index n, Index k, T alpha, Columns<const T> a, const T* x, T* y)
{
    using Orders = BandOrders<T>;
    // With n = 10 and k = 3, columns 0 and 1 go as a pair, column 2 alone, and full columns start
    // at 3. If n < k everything is done here and j = k skips the rest.
    const Index cut = std::min(n, k);  // columns that the matrix' edge cuts short
    for (Index j = 0; j + 1 < cut; j += 2) {
        // joint is A(j,j+1). It enters row j through the sum s[0] and row j+1 directly as t[0] *
        // joint, so s[1] starts at 0.
        const T joint = a[j + 1][j], t[2] = {alpha * x[j], alpha * x[j + 1]};
        T s[2] = {x[j + 1] * joint, 0};
        share_rows<Orders::pair, Pack<T>>(a, j, 0, j, x, y, t, s);
        // The two precisions add the diagonal and the joint term in opposite orders, which can
        // change the last bits.
        const T own = t[1] * a[j + 1][j + 1], other = t[0] * joint;
        y[j] = (y[j] + t[0] * a[j][j]) + alpha * s[0];
        y[j + 1] = (Orders::is_float ? (y[j + 1] + own) + other : (y[j + 1] + other) + own) + alpha * s[1];
    }
    if (cut % 2) add_single<Orders::single, Pack<T>>(a, cut - 1, 0, cut - 1, alpha, x, y);
    Index j = k;
    for (; j + 1 < n; j += 2) {
        const T t[2] = {alpha * x[j], alpha * x[j + 1]};
        T s[2] = {};
        // With k = 2 and j = 4, column 4 holds rows 2 to 4 and column 5 rows 3 to 5: top is
        // A(2,4), row 3 is shared and joint is A(4,5). With k = 0 only the diagonal is stored, so
        // neither may be read.
        if (k > 0) {
            const T joint = a[j + 1][j], top = a[j][j - k];
            y[j - k] += t[0] * top;
            s[0] = x[j - k] * top + x[j + 1] * joint;
            s[1] = x[j] * joint;
        }
        // For k = 0 the first row lies behind the last and the sweep leaves y and s alone.
        share_rows<Orders::pair, Pack<T>>(a, j, j - k + 1, j, x, y, t, s);
        each<2>([&](auto c) { y[j + c] = (y[j + c] + t[c] * a[j + c][j + c]) + alpha * s[c]; });
    }
    if (j < n) add_single<Orders::single, typename Orders::Element>(a, j, j - k, j, alpha, x, y);
}

template <class T>
void add_lower(Index n, Index k, T alpha, Columns<const T> a, const T* x, T* y)
{
    using Orders = BandOrders<T>;
    Index j = 0;
    // The bound keeps row j + 1 + k inside the matrix. With n = 10 and k = 3 the pairs start at 0,
    // 2 and 4, column 6 goes alone, and columns 7 to 9 are cut short by the edge.
    for (; j + 1 < n - k; j += 2) {
        const T t[2] = {alpha * x[j], alpha * x[j + 1]};
        T s[2] = {};
        // Mirrored from the upper case, the row outside the shared ones is now the last of the
        // second column, so bottom goes with t[1] and s[1].
        if (k > 0) {
            const T joint = a[j][j + 1], bottom = a[j + 1][j + 1 + k];
            y[j + 1 + k] += t[1] * bottom;
            s[0] = x[j + 1] * joint;
            s[1] = x[j + 1 + k] * bottom + x[j] * joint;
        }
        share_rows<Orders::lower_pair, typename Orders::Element>(a, j, j + 2, j + k + 1, x, y, t, s);
        each<2>([&](auto c) { y[j + c] = (y[j + c] + t[c] * a[j + c][j + c]) + alpha * s[c]; });
    }
    if (j < n - k) {
        add_single<Orders::single, Pack<T>>(a, j, j + 1, j + k + 1, alpha, x, y);
        ++j;
    }
    // If k >= n, all columns come here.
    for (; j < n; ++j) add_single<Orders::single, typename Orders::Element>(a, j, j + 1, n, alpha, x, y);
}

template <class T>
void multiply_band(bool upper, Index n, Index k, T alpha, const T* a, Index lda, const T* x, Index incx, T* y,
                   Index incy)
{
    // The diagonal stands in row k of upper storage and in row 0 of lower storage; the offset lets
    // columns[j][i] be addressed by the matrix' own row i.
    const Columns<const T> columns = band(a, lda, upper ? k : 0);
    if (Complex<T> || incx != 1 || incy != 1)
        return multiply_symmetric<Storage::band>(upper, n, k, alpha, columns, x, incx, y, incy);
    // The pair loops never conjugate, so they are built for real kinds alone.
    if constexpr (!Complex<T>) {
        if (upper)
            add_upper(n, k, alpha, columns, x, y);
        else
            add_lower(n, k, alpha, columns, x, y);
    }
}

}  // namespace

}  // namespace zyn::level2

// y is scaled first, and alpha = 0 ends the call before k, A or x is read. Any uplo that letter
// does not turn into 'U' means the lower triangle.
#define DEFINE(p, name)                                                                                          \
    ZYN_EXPORT void zyn_blas_##name(const char* uplo, const int64_t* n, const int64_t* k, const zyn_##p* alpha,  \
                                    const zyn_##p* a, const int64_t* lda, const zyn_##p* x, const int64_t* incx, \
                                    const zyn_##p* beta, zyn_##p* y, const int64_t* incy)                        \
    {                                                                                                            \
        using namespace zyn::level2;                                                                             \
        if (*n < 1 || !zyn::scale_and_go_on(*n, *alpha, *beta, y, incy)) return;                                 \
        multiply_band(zyn::letter(uplo) == 'U', *n, *k, *alpha, a, *lda, x, *incx, y, *incy);                    \
    }
DEFINE(s, ssbmv)
DEFINE(d, dsbmv)
DEFINE(c, chbmv)
DEFINE(z, zhbmv)
