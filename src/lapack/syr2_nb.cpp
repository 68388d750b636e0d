// A := alpha x y^H + conj(alpha) y x^H + A in a panel of a symmetric or Hermitian matrix. The imaginary part of a
// diagonal element is updated like any other.
//
// An element takes the term with x first ("a01"), that with y first ("a10"), or their sum ("01a").
#include "base/export.h"
#include "base/option.h"
#include "blas/level2/update.h"
#include "lapack/panel.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

using namespace level2;

// Adds the two products to one triangle of a panel, in place. run walks the panel by pairs of
// columns, where add_rows covers the rows that both columns have and add_corner the diagonal
// element left over. Both go through add, which computes the factors of its columns and passes a
// range of rows on to add_two_multiples. Ranges are cut by the addresses of the arrays, since the
// order in which an element takes its terms affects rounding.
template <class T>
struct Update {
    Panel panel;
    T alpha;
    const T *x, *y;
    Columns<T> a;
    Alignment where;

    template <Order order, int count>
    void add(Index j, Index first, Index last) const
    {
        T *column[count], t[count], u[count];
        for (int c = 0; c < count; ++c) {
            column[c] = a[j + c];
            // t goes with the elements of x and u with those of y, so all conjugation is done
            // here, once for a column.
            t[c] = alpha * conj(y[j + c]);
            u[c] = conj(alpha * x[j + c]);
        }
        add_two_multiples<order, count>(first, last, column, x, y, t, u);
    }

    template <int count>
    void add_rows(Index j, Index first, Index last) const
    {
        const T* const start = a[j] + first;
        const bool aligned = where != Alignment::none;
        // Holds only for elements of 8 bytes, double or zyn_c; unless the arrays are aligned
        // together, it takes 9 rows of double or 3 of zyn_c. Otherwise all rows fall to the last
        // call.
        const bool in_steps = sizeof(T) == 8 && reinterpret_cast<std::uintptr_t>(start) % 8 == 0 &&
                              (aligned || last - first >= (Complex<T> ? 3 : 9));
        if (in_steps && elements_to_boundary(start) == 1 && first < last) {
            if (aligned)
                add<"a01", count>(j, first, first + 1);
            else
                add<"a10", count>(j, first, first + 1);
            ++first;
        }
        if constexpr (std::is_same_v<T, zyn_c>)
            if (in_steps && reinterpret_cast<std::uintptr_t>(y + first) % 16 == 0) {
                // An even number of rows: from first = 2 to last = 9 pairs is 8, and row 8 is left
                // to the call below.
                const Index pairs = first + (last - first) / 2 * 2;
                add<"01a", count>(j, first, pairs);
                first = pairs;
            }
        add<"a01", count>(j, first, last);
    }

    void add_corner(Index j) const
    {
        if (sizeof(T) == 16 || (panel.upper && where != Alignment::none))
            add<"a01", 1>(j, j, j + 1);
        else
            add<"a10", 1>(j, j, j + 1);
    }

    void run() const
    {
        panel.walk<2>([&](auto count, Index j) {
            const Index inner = count - 1;  // of a pair, the rows end or begin at the column farther from the edge
            // For columns 4 and 5, upper takes rows 0 to 4 in both and leaves (5,5) as the corner;
            // lower takes rows 5 to n - 1 and leaves (4,4).
            add_rows<count>(j, panel.upper ? 0 : j + inner, panel.upper ? j + 1 : panel.n);
            if (count == 2) add_corner(panel.upper ? j + 1 : j);
        });
    }
};

}  // namespace

}  // namespace zyn::lapack

// Update is filled as an aggregate, so these values must keep the order of its fields; x and y
// swapped would still compile.
#define DEFINE(p, name)                                                                                              \
    ZYN_EXPORT void zyn_lapack_ps_##name(const char* uplo, const int64_t* n, const int64_t* k, const zyn_##p* alpha, \
                                         const zyn_##p* x, const int64_t*, const zyn_##p* y, const int64_t*,         \
                                         zyn_##p* a, const int64_t* lda)                                             \
    {                                                                                                                \
        using namespace zyn::lapack;                                                                                 \
        if (*n < 1 || *k < 1) return;                                                                                \
        const Panel panel(zyn::letter(uplo) == 'U', *n, *k);                                                         \
        Update<zyn_##p>{panel, *alpha, x, y, full(a, *lda), alignment<zyn_##p>({*lda}, {a, x, y})}.run();            \
    }
DEFINE(s, ssyr2_nb)
DEFINE(d, dsyr2_nb)
DEFINE(c, cher2_nb)
DEFINE(z, zher2_nb)
