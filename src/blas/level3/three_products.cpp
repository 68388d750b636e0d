// C := alpha op(A) op(B) + beta C for complex numbers with three real products:
//
//     P = Ar Br,  Q = Ai Bi,  R = (Ar + Ai) (Br + Bi):     op(A) op(B) = (P - Q) + i (R - P - Q)
//
// Blocks of the operands are split into three real planes each; alpha and beta take part when the sums are complete.
#include <algorithm>

#include "base/export.h"
#include "base/option.h"
#include "blas/multiply/multiply.h"
#include "blas/scale.h"
#include "serv/work_buffer.h"
#include "zyn/blas_level3.h"

namespace zyn {
namespace {

/// The block of op(X) from (row, column) on. op(X) is written by columns; a transposed X is read by columns, eight of
/// the new ones at a time.
template <char op, class T>
void split(Index m, Index n, const T* x, Index ldx, Index row, Index column, Real<T>* re, Real<T>* im, Real<T>* sum)
{
    // A transposed X holds element (row, column) of op(X) at (column, row), so the two swap roles
    // in the offset. With row 2, column 3 and ldx 10 the block starts at element 32 for 'N' and at
    // 23 otherwise.
    x += op == 'N' ? row + column * ldx : column + row * ldx;
    const auto put = [&](Index i, Index j) {
        const T from = x[op == 'N' ? i + j * ldx : j + i * ldx];
        // Subtracting from 0 turns an imaginary part of +0 into +0, where a plain minus sign would
        // give -0.
        const Real<T> imaginary = op == 'C' ? 0 - from.im : from.im;
        re[i + j * m] = from.re;
        im[i + j * m] = imaginary;
        // The sum takes the imaginary part after conjugation, as R has to be built from the parts
        // of op(X).
        sum[i + j * m] = from.re + imaginary;
    };
    if (op == 'N') {
        for (Index j = 0; j < n; ++j)
            for (Index i = 0; i < m; ++i) put(i, j);
    } else {
        // The innermost loop reads neighbours within a column of X, while the writes go to at most
        // eight columns of each plane. The last group may be narrower.
        for (Index first = 0; first < n; first += 8)
            for (Index i = 0; i < m; ++i)
                for (Index j = first; j < std::min(first + 8, n); ++j) put(i, j);
    }
}

template <class T>
using Split = void (*)(Index, Index, const T*, Index, Index, Index, Real<T>*, Real<T>*, Real<T>*);

/// There is none for an unknown letter, which ends the call.
template <class T>
Split<T> split_for(char op)
{
    return op == 'N' ? split<'N', T> : op == 'T' ? split<'T', T> : op == 'C' ? split<'C', T> : nullptr;
}

template <class T>
void multiply_in_three(char opa, char opb, Index m, Index n, Index k, T alpha, const T* a, Index lda, const T* b,
                       Index ldb, T beta, T* c, Index ldc)
{
    using R = Real<T>;
    // Without a product only beta C is left, and A and B are not read. The loop over p below
    // therefore runs at least once, which it must, since its first step is what fills the planes
    // of C.
    if (k == 0 || alpha == T()) return scale(m, n, beta, c, ldc);
    const bool small = m <= 8 || n <= 8 || k <= 8;
    const auto split_a = split_for<T>(opa), split_b = split_for<T>(opb);
    // The loops below call both pointers unchecked, so a null one must not get past this line.
    // Small products don't use them and leave the letters to multiply.
    if (!small && (!split_a || !split_b)) return;

    constexpr Index longest = 1000, deepest = 128;
    const Index height = std::min(m, longest), width = std::min(n, longest), depth = std::min(k, deepest);
    // Each operand needs three planes of its largest block. For m = n = k = 1000 that is 3 *
    // (128000 + 128000 + 1000000) = 3768000 real numbers. A small product asks for 0 bytes and
    // relies on such a buffer testing false, so that it takes the ordinary path below, as does a
    // failed allocation.
    const WorkBuffer buffer(small ? 0 : 3 * (height * depth + depth * width + height * width) * sizeof(R));
    if (!buffer) return multiply(opa, opb, m, n, k, alpha, a, lda, b, ldb, beta, c, ldc);

    R* const a_planes = static_cast<R*>(buffer.get());
    R* const b_planes = a_planes + 3 * height * depth;
    R* const c_planes = b_planes + 3 * depth * width;
    for (Index i = 0, rows; i < m; i += rows) {
        rows = std::min(m - i, longest);
        for (Index j = 0, columns; j < n; j += columns) {
            columns = std::min(n - j, longest);
            const Index plane = rows * columns;
            // All steps over k add up in the planes before C is touched, so beta is applied once
            // to each element. For k = 300 the steps are 128, 128 and 44.
            for (Index p = 0, steps; p < k; p += steps) {
                steps = std::min(k - p, deepest);
                const Index of_a = rows * steps, of_b = steps * columns;
                // The planes hold one block at a time, packed with the block's own row count as
                // leading dimension. Both operands are split again for each combination of i, j
                // and p.
                split_a(rows, steps, a, lda, i, p, a_planes, a_planes + of_a, a_planes + 2 * of_a);
                split_b(steps, columns, b, ldb, p, j, b_planes, b_planes + of_b, b_planes + 2 * of_b);
                // Passes 0, 1 and 2 add to P, Q and R. The factor 0 at p == 0 discards what the
                // previous block of C left in the planes.
                for (int q = 0; q < 3; ++q)
                    multiply<R>('N', 'N', rows, columns, steps, 1, a_planes + q * of_a, rows, b_planes + q * of_b,
                                steps, p == 0 ? 0 : 1, c_planes + q * plane, rows);
            }
            for (Index l = 0; l < columns; ++l)
                for (Index r = 0; r < rows; ++r) {
                    const R* sums = c_planes + r + l * rows;
                    // For (1 + 2i)(3 + 4i), P = 3, Q = 8 and R = 3 * 7 = 21, hence re = 3 - 8 = -5
                    // and im = (21 - 3) - 8 = 10. Regrouping the subtractions can change the last
                    // bits.
                    const R both = sums[0], re = both - sums[plane], im = (sums[2 * plane] - both) - sums[plane];
                    T& x = c[i + r + (j + l) * ldc];
                    const T product = {alpha.re * re - alpha.im * im, re * alpha.im + im * alpha.re};
                    // With beta zero the old C is not read, so a NaN in it can't spread. Otherwise
                    // both parts are computed from the old x before the assignment replaces it.
                    x = beta == T() ? product
                                    : T{product.re + beta.re * x.re - beta.im * x.im,
                                        product.im + x.re * beta.im + x.im * beta.re};
                }
        }
    }
}

}  // namespace
}  // namespace zyn

// Arguments arrive by pointer. An empty C returns before k, alpha, beta or the letters are read.
#define ZYN_DEFINE(p)                                                                                                 \
    ZYN_EXPORT void zyn_blas_x##p##gemm3m(const char* transa, const char* transb, const int64_t* m, const int64_t* n, \
                                          const int64_t* k, const zyn_##p* alpha, const zyn_##p* a,                   \
                                          const int64_t* lda, const zyn_##p* b, const int64_t* ldb,                   \
                                          const zyn_##p* beta, zyn_##p* c, const int64_t* ldc)                        \
    {                                                                                                                 \
        if (*m < 1 || *n < 1) return;                                                                                 \
        zyn::multiply_in_three(zyn::letter(transa), zyn::letter(transb), *m, *n, *k, *alpha, a, *lda, b, *ldb, *beta, \
                               c, *ldc);                                                                              \
    }
ZYN_DEFINE(c)
ZYN_DEFINE(z)
#undef ZYN_DEFINE

#define ZYN_DEFINE(p, real, side, op)                                                                               \
    ZYN_EXPORT void zyn_blas_##p##gemm3m_copy##side##op(int64_t m, int64_t n, const zyn_##p* x, int64_t ldx,        \
                                                        int64_t row, int64_t column, real* re, real* im, real* sum) \
    {                                                                                                               \
        zyn::split<zyn::letter(#op)>(m, n, x, ldx, row, column, re, im, sum);                                       \
    }
ZYN_GEMM3M_COPIES(ZYN_DEFINE, c, zyn_s)
ZYN_GEMM3M_COPIES(ZYN_DEFINE, z, zyn_d)
