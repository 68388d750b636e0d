// Updates of one triangle of a symmetric or Hermitian C:
//
//     C := alpha X X' + beta C,     C := alpha X Y' + alpha' Y X' + beta C,     X = A or A', Y = B or B'
//
// where ' transposes, and conjugates for a Hermitian C. Products write rectangles. So the squares on C's diagonal are
// computed aside, and their triangle is added; what lies beside them is updated in place.
#include <algorithm>

#include "base/export.h"
#include "base/option.h"
#include "blas/level3/square.h"
#include "blas/level3/systems.h"
#include "blas/multiply/multiply.h"
#include "blas/scale.h"
#include "zyn/blas_level3.h"

namespace zyn {
namespace {

template <class T>
struct Operand {
    const T* x;
    Index ld;
};

template <class T, bool hermitian>
struct Update {
    using Scalar = std::conditional_t<hermitian, Real<T>, T>;
    static constexpr char transposed = hermitian ? 'C' : 'T';

    bool upper, plain;  // plain: X = A
    Index n, k;
    T* c;
    Index ldc;

    /// to := alpha X(i...) Y(j...)' + beta to, rows x columns.
    void multiply(Index rows, Index columns, T alpha, Operand<T> x, Index i, Operand<T> y, Index j, T beta, T* to,
                  Index ld) const
    {
        zyn::multiply(plain ? 'N' : transposed, plain ? transposed : 'N', rows, columns, k, alpha,
                      x.x + (plain ? i : i * x.ld), x.ld, y.x + (plain ? j : j * y.ld), y.ld, beta, to, ld);
    }

    /// What lies beside the square of `size` columns from j on: the rest of its columns, or of its rows.
    void multiply_beside(Index j, Index size, T alpha, Operand<T> x, Operand<T> y) const
    {
        const Index after = j + size, rest = n - after;
        if (rest < 1) return;
        if (upper)
            multiply(size, rest, alpha, x, j, y, after, number<T>(1), c + j + after * ldc, ldc);
        else
            multiply(rest, size, alpha, x, after, y, j, number<T>(1), c + after + j * ldc, ldc);
    }

    /// At least a triangle of a square: 32 columns at a time without what lies beyond. All in one product: 57 % of the
    /// limit in place of 72 at n = k = 256.
    void multiply_triangle(bool lower, Index first, Index size, T alpha, Operand<T> x, T* square, Index ld) const
    {
        for (Index j = 0, columns; j < size; j += columns) {
            columns = size - j < 48 ? size - j : 32;
            const Index i = lower ? j : 0, rows = lower ? size - j : j + columns;
            multiply(rows, columns, alpha, x, first + i, x, first + j, T{}, square + i + j * ld, ld);
        }
    }

    /// put(i, j, element) for the stored triangle of a square on the diagonal; i and j count within it.
    template <class Put>
    void for_square(Index first, Index size, Put put) const
    {
        for (Index j = 0; j < size; ++j) {
            T* column = c + first + (first + j) * ldc;
            for (Index i = upper ? 0 : j; i < (upper ? j + 1 : size); ++i) put(i, j, column[i]);
            if constexpr (hermitian) column[j].im = 0;
        }
    }

    void scale_triangle(Scalar beta) const
    {
        for (Index j = 0; j < n; ++j) {
            const Index first = upper ? 0 : j, count = upper ? j + 1 : n - j;
            scale(count, beta, c + first + j * ldc);
            if constexpr (hermitian) c[j * (ldc + 1)].im = 0;
        }
    }
};

/// At least a triangle of X X' with complete products in rising order, size x size.
[[gnu::noinline]] void multiply_in_order(bool upper, bool plain, Index size, Index depth, Operand<zyn_z> a,
                                         zyn_z* square)
{
    using Rows = Unknown<zyn_z, 8>;
    const Index row = plain ? 1 : a.ld, step = plain ? a.ld : 1;
    zyn_z factors[32 * 32];
    for (Index j = 0; j < size; ++j)
        for (Index p = 0; p < depth; ++p) factors[j * depth + p] = conj(a.x[j * row + p * step]);
    for (Index i = 0; i < size; i += Rows::systems) {
        const Index count = std::min<Index>(size - i, Rows::systems);
        Rows x[32];
        copy_systems<false>(x, depth, count, a.x + i * row, step, row);
        const bool up_to_here = upper != plain;
        for (Index j = up_to_here ? 0 : i; j < (up_to_here ? i + count : size); ++j) {
            Rows sum = Rows::all(0);
            add_terms(sum, factors + j * depth, 1, x, 1, depth);
            // For A' the sum is the conjugate one.
            zyn_z* to = square + (plain ? i + j * size : j + i * size);
            copy_systems<true>(&sum, 1, count, to, plain ? size : 1, plain ? 1 : size);
        }
    }
}

template <class T, bool hermitian>
void update(const Update<T, hermitian>& u, typename Update<T, hermitian>::Scalar alpha, Operand<T> a,
            typename Update<T, hermitian>::Scalar beta)
{
    const bool nothing = alpha == decltype(alpha)();
    if ((nothing || u.k == 0) && is_one(beta)) return;
    if (nothing || !u.plain || !is_one(beta)) u.scale_triangle(beta);
    if (nothing) return;

    constexpr bool is_c = std::is_same_v<T, zyn_c>, is_z = std::is_same_v<T, zyn_z>, by_depth = hermitian && is_z;
    constexpr Index widest = by_depth ? 32 : 128, transposed_widest = is_z ? 32 : is_c && !hermitian ? 128 : 64;
    T factor;
    if constexpr (hermitian)
        factor = number<T>(alpha);
    else
        factor = alpha;
    Square<T> place(u.plain ? widest : transposed_widest, u.n);
    T* const square = place.at;
    const Index ld = place.ld;
    for (Index j = 0; j < u.n; j += place.order) {
        const Index size = std::min(place.order, u.n - j);
        if constexpr (by_depth) {
            // Sums over 32 steps in depth, each of which alpha multiplies on its own.
            for (Index p = 0; p < u.k; p += widest) {
                const Operand<T> part{a.x + (u.plain ? j + p * a.ld : p + j * a.ld), a.ld};
                multiply_in_order(u.upper, u.plain, size, std::min(widest, u.k - p), part, square);
                u.for_square(j, size, [&](Index i, Index l, T& x) { x += alpha * square[i + l * size]; });
            }
        } else {
            // A symmetric C takes the square's lower triangle also for its own upper one: other roundings.
            const bool lower = !hermitian || !u.upper, crosswise = lower && u.upper;
            u.multiply_triangle(lower, j, size, factor, a, square, ld);
            if (crosswise)
                u.for_square(j, size, [&](Index i, Index l, T& x) { x += square[l + i * ld]; });
            else
                u.for_square(j, size, [&](Index i, Index l, T& x) { x += square[i + l * ld]; });
        }
        u.multiply_beside(j, size, factor, a, a);
    }
}

template <class T, bool hermitian>
void update_with_two(const Update<T, hermitian>& u, T alpha, Operand<T> a, Operand<T> b,
                     typename Update<T, hermitian>::Scalar beta)
{
    const bool nothing = alpha == T();
    if ((nothing || u.k == 0) && is_one(beta)) return;
    u.scale_triangle(beta);
    if (nothing) return;

    Square<T> place(std::is_same_v<T, zyn_z> ? 64 : 128, u.n);
    T* const square = place.at;
    const Index ld = place.ld;
    for (Index j = 0; j < u.n; j += place.order) {
        const Index size = std::min(place.order, u.n - j);
        u.multiply(size, size, alpha, a, j, b, j, T{}, square, ld);
        u.for_square(j, size, [&](Index i, Index l, T& x) {
            x = (x + square[i + l * ld]) + conj_if<hermitian>(square[l + i * ld]);
        });
        u.multiply_beside(j, size, alpha, a, b);
        u.multiply_beside(j, size, conj_if<hermitian>(alpha), b, a);
    }
}

}  // namespace
}  // namespace zyn

#define ZYN_DEFINE(p, one, two, hermitian, scalar)                                                                    \
    ZYN_EXPORT void zyn_blas_x##p##one(const char* uplo, const char* trans, const int64_t* n, const int64_t* k,       \
                                       const scalar* alpha, const zyn_##p* a, const int64_t* lda, const scalar* beta, \
                                       zyn_##p* c, const int64_t* ldc)                                                \
    {                                                                                                                 \
        using namespace zyn;                                                                                          \
        if (*n < 1) return;                                                                                           \
        update(Update<zyn_##p, hermitian>{letter(uplo) == 'U', letter(trans) == 'N', *n, *k, c, *ldc}, *alpha,        \
               {a, *lda}, *beta);                                                                                     \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_blas_x##p##two(const char* uplo, const char* trans, const int64_t* n, const int64_t* k,       \
                                       const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, const zyn_##p* b,  \
                                       const int64_t* ldb, const scalar* beta, zyn_##p* c, const int64_t* ldc)        \
    {                                                                                                                 \
        using namespace zyn;                                                                                          \
        if (*n < 1) return;                                                                                           \
        update_with_two(Update<zyn_##p, hermitian>{letter(uplo) == 'U', letter(trans) == 'N', *n, *k, c, *ldc},       \
                        *alpha, {a, *lda}, {b, *ldb}, *beta);                                                         \
    }
ZYN_DEFINE(s, syrk, syr2k, false, zyn_s)
ZYN_DEFINE(d, syrk, syr2k, false, zyn_d)
ZYN_DEFINE(c, syrk, syr2k, false, zyn_c)
ZYN_DEFINE(z, syrk, syr2k, false, zyn_z)
ZYN_DEFINE(c, herk, her2k, true, zyn_s)
ZYN_DEFINE(z, herk, her2k, true, zyn_d)
