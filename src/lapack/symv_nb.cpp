// y := alpha P x + beta y, where P keeps of a symmetric or Hermitian matrix only a panel and the rows that mirror it.
//
// Four columns share a pass over the rows beside them; the rows of their own take the terms of each column in turn.
#include "base/export.h"
#include "base/option.h"
#include "blas/level2/symmetric.h"
#include "lapack/panel.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

using namespace level2;

constexpr Pass pass_of(char kind, bool upper, Alignment where, int columns)
{
    Pass pass = sums_in_registers(kind, columns == 1 ? 1 : 0b1000);
    pass.next = upper ? -1 : 1;
    pass.rows = columns == 1 ? "y0" : kind == 'z' ? "y3210" : "y0123";
    // Arrays that reach a boundary together need fewer rows for a step.
    if (where == Alignment::same || (where == Alignment::boundary && (upper || columns == 1)))
        pass.minimum = std::min(pass.minimum, 8);
    return pass;
}

/// The terms onto the columns' own rows: the columns' products, and 's' for alpha times the sum.
constexpr Order own_rows(bool upper, Alignment where, int columns)
{
    if (columns == 1) return upper ? "ys0" : "y0s";
    return !upper ? "y0123s" : where == Alignment::boundary ? "ys1230" : "ys0123";
}

/// On its own: inlined into the walk over the columns, zhemv_nb takes 1.4 times as long.
template <bool upper, Alignment where, int count, class T>
FLATTEN __attribute__((noinline)) void add_columns(Index n, Index j, T alpha, Columns<const T> a, const T* x, T* y)
{
    const T* column[count];
    T t[count], s[count] = {};
    each<count>([&](auto c) {
        column[c] = a[j + c];
        t[c] = alpha * x[j + c];
    });
    sweep<pass_of(kind_of<T>, upper, where, count), Pack<T>, true>(upper ? 0 : j + count, upper ? j : n, column, y, t,
                                                                   x, s);
    each<count>([&](auto r) {
        y[j + r] = add_up<own_rows(upper, where, count)>([&](auto term) {
            constexpr int c = term - '0';
            if constexpr (term == 'y')
                return y[j + r];
            else if constexpr (term == 's')
                return alpha * s[r];
            else if constexpr (c == r)
                return diagonal_term(column[r][j + r], t[r]);
            else if constexpr (upper == (r < c))
                return column[c][j + r] * t[c];
            else
                return conj(column[r][j + c]) * t[c];
        });
    });
}

template <bool upper, Alignment where, class T>
void add_panel(Index n, Index k, T alpha, Columns<const T> a, const T* x, T* y)
{
    Panel(upper, n, k).walk<4>([&](auto count, Index j) { add_columns<upper, where, count>(n, j, alpha, a, x, y); });
}

template <bool upper, class T>
void add_panel(Alignment where, Index n, Index k, T alpha, Columns<const T> a, const T* x, T* y)
{
    if constexpr (!Complex<T>) {
        if (where == Alignment::same) return add_panel<upper, Alignment::same>(n, k, alpha, a, x, y);
        if (where == Alignment::boundary) return add_panel<upper, Alignment::boundary>(n, k, alpha, a, x, y);
    }
    add_panel<upper, Alignment::none>(n, k, alpha, a, x, y);
}

template <class T>
void multiply(bool upper, Index n, Index k, T alpha, const T* a, Index lda, const T* x, T beta, T* y)
{
    if (!is_one(beta)) scale(n, beta, y);
    const auto add = upper ? add_panel<true, T> : add_panel<false, T>;
    add(alignment<T>({lda}, {a, x, y}), n, k, alpha, full(a, lda), x, y);
}

}  // namespace

}  // namespace zyn::lapack

#define DEFINE(p, name)                                                                                              \
    ZYN_EXPORT void zyn_lapack_ps_##name(const char* uplo, const int64_t* n, const int64_t* k, const zyn_##p* alpha, \
                                         const zyn_##p* a, const int64_t* lda, const zyn_##p* x, const int64_t*,     \
                                         const zyn_##p* beta, zyn_##p* y)                                            \
    {                                                                                                                \
        if (*n < 1 || *k < 1) return;                                                                                \
        zyn::lapack::multiply(zyn::letter(uplo) == 'U', *n, *k, *alpha, a, *lda, x, *beta, y);                       \
    }
DEFINE(s, ssymv_nb)
DEFINE(d, dsymv_nb)
DEFINE(c, chemv_nb)
DEFINE(z, zhemv_nb)
