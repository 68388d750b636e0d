// What the products with a triangular matrix and the solves have in common: the cases, and the walk along the diagonal
// of a full matrix in square blocks, whose rectangles beside the diagonal are left to the general product.
#pragma once

#include "base/inline.h"
#include "base/option.h"
#include "blas/level2/cases.h"
#include "blas/level2/columns.h"
#include "blas/level2/gemv.h"

namespace zyn::level2 {

constexpr bool triangle_by_element(Case c) { return !c.unit && !c.is('z') && (c.plain() || !c.is('d')); }
/// What a pass takes at a time.
template <Case c, class T>
using Step = std::conditional_t<triangle_by_element(c), T, Pack<T>>;

/// body<Case>(view of x)
template <Storage storage, class T, class Body>
void with_case(char uplo, char trans, Index n, T* x, Index incx, Body&& body)
{
    const auto with_x = [&]<bool upper, char op>() {
        if (incx == 1)
            body.template operator()<Case{kind_of<T>, storage, upper, true, op}>(x);
        else
            body.template operator()<Case{kind_of<T>, storage, upper, false, op}>(Vector<T>(x, n, incx));
    };
    const auto with_op = [&]<bool upper>() {
        if (trans == 'N') return with_x.template operator()<upper, 'N'>();
        if constexpr (Complex<T>)
            if (trans != 'T') return with_x.template operator()<upper, 'C'>();
        with_x.template operator()<upper, 'T'>();
    };
    uplo == 'U' ? with_op.template operator()<true>() : with_op.template operator()<false>();
}

/// Takes the columns from j on and their own elements of x.
template <int count, class T, class X>
ALWAYS_INLINE inline void take(Columns<const T> a, Index j, X x, const T* (&column)[count], T (&own)[count])
{
    each<count>([&](auto c) ALWAYS_INLINE { column[c] = a[j + c], own[c] = x[j + c]; });
}

/// A triangle with k diagonals beside the main one.
template <class T>
struct TriangularBand {
    Index n, k;
    Columns<const T> a;
    bool unit_diagonal;

    /// The rows beside `count` columns from j on that belong to all of them: first … last-1.
    Index first(bool upper, Index j, int count) const
    {
        return upper ? std::max<Index>(j + count - 1 - k, 0) : j + count;
    }
    Index last(bool upper, Index j) const { return upper ? j : std::min(j + k + 1, n); }
    /// The row at the far end that only one column of a pair has; it may lie outside the matrix.
    Index far(bool upper, Index j) const { return upper ? j - k : j + 1 + k; }
};

/// The lowest address of the elements from … to-1.
template <class T>
T* lowest(T* x, Index from, Index)
{
    return x + from;
}
template <class T>
T* lowest(Vector<T> x, Index from, Index to)
{
    return x.step < 0 ? &x[to - 1] : &x[from];
}

/// x(block) or the rest of x takes scale op(rectangle) times the other one, and on_diagonal(first, last) does the block
/// itself. The short block comes last.
template <Case c, class T, class X, class OnDiagonal>
void by_blocks(Index n, Index size, bool forward, bool diagonal_first, Real<T> scale, const T* a, Index lda, X x,
               Index incx, OnDiagonal&& on_diagonal)
{
    for (Index done = 0; done < n; done += size) {
        const Index length = std::min(size, n - done), first = forward ? done : n - done - length,
                    last = first + length;
        const Index from = c.upper ? 0 : last, to = c.upper ? first : n;
        for (const bool now_diagonal : {diagonal_first, !diagonal_first}) {
            if (now_diagonal) {
                on_diagonal(first, last);
            } else if (from < to) {
                const T* const rectangle = a + from + first * lda;
                T *const block = lowest(x, first, last), *const rest = lowest(x, from, to);
                gemv(c.op, to - from, length, number<T>(scale), rectangle, lda, c.plain() ? block : rest, incx,
                     number<T>(1), c.plain() ? rest : block, incx);
            }
        }
    }
}

}  // namespace zyn::level2
