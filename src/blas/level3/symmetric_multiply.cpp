// C := alpha A B + beta C, or alpha B A + beta C, where A is symmetric or Hermitian and one of its triangles is stored.
//
// A is cut into squares along its diagonal. Such a square is completed in a work area; the rectangles beside it are
// multiplied where they lie, as they are or transposed.
#include <algorithm>

#include "base/export.h"
#include "base/option.h"
#include "blas/level3/square.h"
#include "blas/multiply/multiply.h"
#include "blas/scale.h"
#include "zyn/blas_level3.h"

namespace zyn {
namespace {

/// `count` rows or columns from `first` on.
struct Range {
    Index first, count;
};

template <class T>
struct SymmetricProduct {
    bool left, upper;
    char transposed;  // the letter that reaches the other triangle: T, or C for a Hermitian A
    Index m, n;
    T alpha;
    const T* a;
    Index lda;
    const T* b;
    Index ldb;
    T* c;
    Index ldc;

    Index order() const { return left ? m : n; }

    /// Adds alpha times what a rectangle of A contributes; it lies beside the diagonal, in either triangle.
    void add(Range rows, Range columns) const
    {
        if (rows.count < 1 || columns.count < 1) return;
        const bool stored = (rows.first < columns.first) == upper;
        const T* part = a + (stored ? rows.first + columns.first * lda : columns.first + rows.first * lda);
        add(rows, columns, alpha, stored ? 'N' : transposed, part, lda);
    }

    void add(Range rows, Range columns, T factor, char op, const T* part, Index ld) const
    {
        if (left)
            multiply<T>(op, 'N', rows.count, n, columns.count, factor, part, ld, b + columns.first, ldb, number<T>(1),
                        c + rows.first, ldc);
        else
            multiply<T>('N', op, m, columns.count, rows.count, factor, b + rows.first * ldb, ldb, part, ld,
                        number<T>(1), c + columns.first * ldc, ldc);
    }

    /// A square on the diagonal of A with both triangles; value(x) stands for x.
    template <class Value>
    void complete(Range block, T* square, Index ld, Value value) const
    {
        const bool conjugate = transposed == 'C';
        const Index size = block.count;
        const T* from = a + block.first * (lda + 1);
        for (Index j = 0; j < size; ++j) {
            for (Index i = upper ? 0 : j + 1; i < (upper ? j : size); ++i) {
                const T x = value(from[i + j * lda]);
                square[i + j * ld] = x;
                square[j + i * ld] = conjugate ? conj(x) : x;
            }
            const T x = from[j * (lda + 1)];
            square[j * (ld + 1)] = conjugate ? number<T>(real(x)) : value(x);
        }
    }

    /// The other side of B and C is taken in panels of at most `width`.
    template <class Use>
    void in_panels(Index width, Use use) const
    {
        for (Index i = 0; i < (left ? n : m); i += width) {
            SymmetricProduct panel = *this;
            (left ? panel.n : panel.m) = std::min(width, (left ? n : m) - i);
            panel.b += left ? i * ldb : i;
            panel.c += left ? i * ldc : i;
            use(panel);
        }
    }

    template <class Use>
    void for_blocks(Index size, Use use) const
    {
        for (Index i = 0; i < order(); i += size) use(Range{i, std::min(size, order() - i)});
    }
};

/// C := beta C, and whether there is anything to add.
template <class T>
bool scale_and_go_on(const SymmetricProduct<T>& p, T beta)
{
    if (!is_one(beta)) scale(p.m, p.n, beta, p.c, p.ldc);
    return !(p.alpha == T());
}

/// The order of the squares is part of the order of sums.
template <class T>
Index square_order(bool left)
{
    if (std::is_same_v<T, double>) return 128;
    if (std::is_same_v<T, zyn_c> || (std::is_same_v<T, zyn_z> && !left)) return 256;
    return 192;
}

template <class T>
void multiply_symmetric(const SymmetricProduct<T>& all, T beta)
{
    if (!scale_and_go_on(all, beta)) return;

    Square<T> square(square_order<T>(all.left), all.order());
    const Index width = std::is_same_v<T, double> && all.left && all.upper ? 1000 : 5000;
    all.in_panels(width, [&](const SymmetricProduct<T>& p) {
        p.for_blocks(square.order, [&](Range block) {
            const Range before{0, block.first}, after{block.first + block.count, p.order() - block.first - block.count};
            const auto add = [&](Range rest) { p.left ? p.add(rest, block) : p.add(block, rest); };
            add(before);
            p.complete(block, square.at, square.ld, [&](T x) { return p.alpha * x; });
            p.add(block, block, number<T>(1), 'N', square.at, square.ld);
            add(after);
        });
    });
}

/// The imaginary parts of A's diagonal are not used, and alpha stays outside the squares, which it would spoil.
template <class T>
void multiply_hermitian(const SymmetricProduct<T>& p, T beta)
{
    if (!scale_and_go_on(p, beta)) return;
    Square<T> square(128, p.order());
    p.for_blocks(square.order, [&](Range block) {
        const Range before{0, block.first};
        p.complete(block, square.at, square.ld, [](T x) { return x; });
        p.add(block, block, p.alpha, 'N', square.at, square.ld);
        p.upper ? p.add(before, block) : p.add(block, before);
        p.upper ? p.add(block, before) : p.add(before, block);
    });
}

}  // namespace
}  // namespace zyn

#define ZYN_DEFINE(p, name, function, transposed)                                                                     \
    ZYN_EXPORT void zyn_blas_x##p##name(const char* side, const char* uplo, const int64_t* m, const int64_t* n,       \
                                        const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, const zyn_##p* b, \
                                        const int64_t* ldb, const zyn_##p* beta, zyn_##p* c, const int64_t* ldc)      \
    {                                                                                                                 \
        if (*m < 1 || *n < 1) return;                                                                                 \
        zyn::function<zyn_##p>({zyn::letter(side) == 'L', zyn::letter(uplo) == 'U', transposed, *m, *n, *alpha, a,    \
                                *lda, b, *ldb, c, *ldc},                                                              \
                               *beta);                                                                                \
    }
ZYN_DEFINE(s, symm, multiply_symmetric, 'T')
ZYN_DEFINE(d, symm, multiply_symmetric, 'T')
ZYN_DEFINE(c, symm, multiply_symmetric, 'T')
ZYN_DEFINE(z, symm, multiply_symmetric, 'T')
ZYN_DEFINE(c, hemm, multiply_hermitian, 'C')
ZYN_DEFINE(z, hemm, multiply_hermitian, 'C')
