// C := alpha op(A) op(B) + beta C with a real A and complex B and C: two real products, one for the real and one for
// the imaginary parts.
//
// A block of C stays split while all of the depth is added to it. A is read where it lies.
#include <algorithm>

#include "base/export.h"
#include "base/option.h"
#include "blas/multiply/multiply.h"
#include "blas/scale.h"
#include "serv/work_buffer.h"
#include "zyn/blas_level3.h"

namespace zyn {
namespace {

// Multiplies a real matrix by a complex one by splitting the complex data into planes of real and
// imaginary parts, so that a real kernel does the heavy work. C is scaled by beta first. Then each
// block of C is split, gathers the products of all slices of op(B) with the matching part of A,
// and is written back. Small products, and those that get no work memory, go through plain loops
// instead. Both ways must agree on whether alpha joins B or the finished sums, since that decides
// the rounding. The exported functions offer the whole product and its single steps.
constexpr Index most_columns = 5000, most_steps = 128;
// 1000 rows of 4-byte reals or 500 of 8-byte ones, so a full plane of C takes 20,000,000 bytes in
// either precision.
template <class R>
constexpr Index most_rows = 4000 / sizeof(R);

/// Element (i, j) of op(X) with op N, T or, for any other letter, C; the conjugate of +0 is +0.
template <class T>
T element(char op, const T* x, Index ld, Index i, Index j)
{
    if (op == 'N') return x[i + j * ld];
    const T at = x[j + i * ld];
    // Subtracting from 0 keeps +0 as +0, where a plain minus sign would give -0.
    return op == 'T' ? at : T{at.re, 0 - at.im};
}

/// beta c + alpha sum, which comes in this order.
template <class T>
T join(T beta, T c, T alpha, T sum)
{
    // With beta zero the old c stays out of the result, so a NaN in it does not survive.
    if (beta == T()) return alpha * sum;
    // The grouping is deliberate: the real part adds a finished alpha product, while the imaginary
    // part takes its two alpha terms one after the other. Regrouping either changes the last bits.
    return {beta.re * c.re - beta.im * c.im + (alpha.re * sum.re - alpha.im * sum.im),
            beta.im * c.re + beta.re * c.im + sum.re * alpha.im + sum.im * alpha.re};
}

/// With A as it is, or a conjugated B, alpha joins B, otherwise the finished sums.
bool alpha_joins_b(char opa, char opb) { return opa == 'N' || (opb != 'N' && opb != 'T'); }

// Needs no memory, so it also serves when an allocation fails. Beta is applied once in either
// branch: by scaling the column ahead of the sums, or in join after them. With k below 1 no
// element of A or B is read.
template <class R, class T = ComplexOf<R>>
void multiply_plain(char opa, char opb, Index m, Index n, Index k, T alpha, const R* a, Index lda, const T* b,
                    Index ldb, T beta, T* c, Index ldc)
{
    for (Index j = 0; j < n; ++j, c += ldc) {
        if (alpha_joins_b(opa, opb)) {
            if (!is_one(beta)) scale(m, beta, c);
            for (Index p = 0; p < k; ++p) {
                // Alpha enters here once per element of op(B), which leaves just a real times a
                // complex number for the inner loop.
                const T x = alpha * element(opb, b, ldb, p, j);
                for (Index i = 0; i < m; ++i) c[i] += a[opa == 'N' ? i + p * lda : p + i * lda] * x;
            }
        } else {
            for (Index i = 0; i < m; ++i) {
                T sum{};
                // The sum starts from zero and not from c, because alpha still has to multiply it
                // as a whole.
                for (Index p = 0; p < k; ++p) sum += a[p + i * lda] * element(opb, b, ldb, p, j);
                c[i] = join(beta, c[i], alpha, sum);
            }
        }
    }
}

// ld counts reals and belongs to the planes, ldc counts complex elements of C. Both planes share
// one layout, and C is only read.
template <class T>
void split(Index m, Index n, const T* c, Index ldc, Real<T>* re, Real<T>* im, Index ld)
{
    for (Index j = 0; j < n; ++j)
        for (Index i = 0; i < m; ++i) {
            re[i + j * ld] = c[i + j * ldc].re;
            im[i + j * ld] = c[i + j * ldc].im;
        }
}

// The reverse of split. It overwrites C, so the planes must already hold C's old values plus
// whatever was added.
template <class T>
void unite(Index m, Index n, T* c, Index ldc, const Real<T>* re, const Real<T>* im, Index ld)
{
    for (Index j = 0; j < n; ++j)
        for (Index i = 0; i < m; ++i) c[i + j * ldc] = {re[i + j * ld], im[i + j * ld]};
}

/// alpha op(B), k x n. The conjugate is taken last, so that it makes no -0.
template <class T>
void split_b(char op, Index k, Index n, const T* b, Index ldb, Real<T>* re, Real<T>* im, Index ld, T alpha)
{
    // For alpha = 1 elements are copied without a product, whose terms with a zero factor could
    // turn an infinity into NaN.
    const bool as_is = is_one(alpha), conjugated = op != 'N' && op != 'T';
    // Conjugating alpha here makes up for conjugating the product later. With alpha = 2 + i and b
    // = 3 + 4i, (2 - i)(3 + 4i) = 10 + 5i, whose conjugate 10 - 5i equals (2 + i)(3 - 4i).
    const T factor = conjugated ? conj(alpha) : alpha;
    // step leads along the depth and column to the next column of op(B), so one loop serves both
    // layouts of B.
    const Index step = op == 'N' ? 1 : ldb, column = op == 'N' ? ldb : 1;
    for (Index j = 0; j < n; ++j)
        for (Index p = 0; p < k; ++p) {
            const T from = b[p * step + j * column], x = as_is ? from : factor * from;
            re[p + j * ld] = x.re;
            im[p + j * ld] = conjugated ? 0 - x.im : x.im;
        }
}

// Expects m and n of at least 1, which the exported function checks. k may be 0 or less: the test
// for plain then holds, and the loops over the depth do nothing.
template <class R, class T = ComplexOf<R>>
void multiply_real_by_complex(char opa, char opb, Index m, Index n, Index k, T alpha, const R* a, Index lda, const T* b,
                              Index ldb, T beta, T* c, Index ldc)
{
    // Beta has to be applied before any slice is added, and just once: with k = 300 each block
    // gathers three slices, of 128, 128 and 44 steps. Everything below therefore works with a beta
    // of 1.
    if (!is_one(beta)) scale(m, n, beta, c, ldc);
    // With alpha zero neither A nor B is read.
    if (alpha == T()) return;

    const Index height = std::min(m, most_rows<R>), width = std::min(n, most_columns), depth = std::min(k, most_steps);
    // Small products take the steps of the plain loops, and the loops themselves where the split parts don't.
    const bool small = m < 8 || n < 8 || k < 8, late = small && !alpha_joins_b(opa, opb);
    // A product of 4 x 10 x 12 = 480 is plain whatever the letters. One of 4 x 20 x 10 = 800 is
    // split if A is taken as it is, but plain if A is transposed and B conjugated. A transposed A
    // with an unconjugated B is split, with alpha left for the end.
    const bool plain = small && (m * n * k < 512 || (opa != 'N' && !late));
    // Two planes of height x width for C and two of depth x width for B. For 8-byte reals with m =
    // 2000, n = 6000 and k = 300 that is 2 (500 + 128) 5000 x 8 = 50,240,000 bytes.
    const WorkBuffer buffer(plain ? 0 : 2 * (height + depth) * width * sizeof(R));
    // A plain product asks for 0 bytes and counts on such a buffer testing false, like one that
    // could not be had. Beta is passed as 1 because C is already scaled.
    if (!buffer) return multiply_plain<R>(opa, opb, m, n, k, alpha, a, lda, b, ldb, number<T>(1), c, ldc);

    R* const c_re = static_cast<R*>(buffer.get());
    R* const c_im = c_re + height * width;
    R* const b_re = c_im + height * width;
    R* const b_im = b_re + depth * width;
    // The body sets columns before the loop adds it to j; the loops over rows and steps work the
    // same way.
    for (Index j = 0, columns; j < n; j += columns) {
        columns = std::min(n - j, most_columns);
        for (Index i = 0, rows; i < m; i += rows) {
            rows = std::min(m - i, most_rows<R>);
            T* const block = c + i + j * ldc;
            // When alpha comes late the planes gather the bare sums, so C's old values must stay
            // out of them.
            if (!late) split(rows, columns, block, ldc, c_re, c_im, rows);
            for (Index p = 0, steps; p < k; p += steps) {
                steps = std::min(k - p, most_steps);
                // Where A is transposed, the block's rows are columns of the stored matrix, so i
                // and p change places.
                const R* from = a + (opa == 'N' ? i + p * lda : p + i * lda);
                // The planes of B have room for one slice, so they are filled again for each slice
                // of each block of rows. Their leading dimension is steps, which packs a short
                // last slice tightly.
                split_b(opb, steps, columns, b + (opb == 'N' ? p + j * ldb : j + p * ldb), ldb, b_re, b_im, steps,
                        late ? number<T>(1) : alpha);
                // This real beta hides the complex one. Zero makes the first slice overwrite
                // planes that nothing has filled yet; later slices add to it.
                const R beta = late && p == 0 ? 0 : 1;
                // A is real, so the real and imaginary parts of B never mix here. What alpha mixes
                // is done in split_b or in join.
                multiply<R>(opa, 'N', rows, columns, steps, 1, from, lda, b_re, steps, beta, c_re, rows);
                multiply<R>(opa, 'N', rows, columns, steps, 1, from, lda, b_im, steps, beta, c_im, rows);
            }
            if (!late)
                unite(rows, columns, block, ldc, c_re, c_im, rows);
            else
                for (Index l = 0; l < columns; ++l)
                    for (Index r = 0; r < rows; ++r) {
                        T& x = block[r + l * ldc];
                        // Alpha multiplies the sum over the whole depth, not slice by slice, as
                        // the plain loops do for the same letters.
                        x = join(number<T>(1), x, alpha, {c_re[r + l * rows], c_im[r + l * rows]});
                    }
        }
    }
}

/// Room for the largest blocks, each from a page's start on.
template <class R>
void get_buffers(void** buffer, R** c_re, R** c_im, R** b_re, R** b_im)
{
    constexpr Index page = 4096;
    // Sized for full blocks whatever the product, so callers must keep within most_rows,
    // most_steps and most_columns.
    const Index of_c = most_rows<R> * most_columns * sizeof(R), of_b = most_steps * most_columns * sizeof(R);
    *c_re = *c_im = *b_re = *b_im = nullptr;
    *buffer = zyn_serv_allocate(2 * of_c + 2 * of_b + 4 * page, 128);
    // The planes are already null here, so a caller sees the failure in any of the five pointers.
    if (!*buffer) return;
    auto next = reinterpret_cast<std::uintptr_t>(*buffer);
    for (auto [plane, bytes] : {std::pair{c_re, of_c}, {c_im, of_c}, {b_re, of_b}, {b_im, of_b}}) {
        // Rounding up skips at most 4095 bytes per plane, which the four extra pages cover. From
        // address 5120 the first plane starts at 8192 and ends at 20,008,192, so the second starts
        // at 20,008,960. The planes may thus lie above the allocation's start, and only *buffer
        // may be given back.
        next = (next + page - 1) / page * page;
        *plane = reinterpret_cast<R*>(next);
        next += bytes;
    }
}

}  // namespace
}  // namespace zyn

// The guards keep empty matrices from the templates. The plain variant takes the caller's own
// beta, whereas the blocked one hands its fallback a beta of 1. The function for buffers ignores
// the three sizes it is given. All scalars come by pointer and are read on entry or after the size
// check.
#define ZYN_DEFINE(p, real, complex)                                                                                   \
    ZYN_EXPORT void zyn_blas_x##p##gemm(const char* transa, const char* transb, const int64_t* m, const int64_t* n,    \
                                        const int64_t* k, const complex* alpha, const real* a, const int64_t* lda,     \
                                        const complex* b, const int64_t* ldb, const complex* beta, complex* c,         \
                                        const int64_t* ldc)                                                            \
    {                                                                                                                  \
        if (*m < 1 || *n < 1) return;                                                                                  \
        zyn::multiply_real_by_complex(zyn::letter(transa), zyn::letter(transb), *m, *n, *k, *alpha, a, *lda, b, *ldb,  \
                                      *beta, c, *ldc);                                                                 \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_blas_##p##gemm_pst(const char* transa, const char* transb, const int64_t* m, const int64_t* n, \
                                           const int64_t* k, const complex* alpha, const real* a, const int64_t* lda,  \
                                           const complex* b, const int64_t* ldb, const complex* beta, complex* c,      \
                                           const int64_t* ldc)                                                         \
    {                                                                                                                  \
        if (*m < 1 || *n < 1) return;                                                                                  \
        zyn::multiply_plain(zyn::letter(transa), zyn::letter(transb), *m, *n, *k, *alpha, a, *lda, b, *ldb, *beta, c,  \
                            *ldc);                                                                                     \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_blas_##p##gemm_mscale(const int64_t* m, const int64_t* n, const complex* beta, complex* c,     \
                                              const int64_t* ldc)                                                      \
    {                                                                                                                  \
        if (*m > 0 && *n > 0) zyn::scale(*m, *n, *beta, c, *ldc);                                                      \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_blas_##p##gemm_getbufs(const int64_t*, const int64_t*, const int64_t*, void** buffer,          \
                                               real** c_re, real** c_im, real** b_re, real** b_im)                     \
    {                                                                                                                  \
        zyn::get_buffers(buffer, c_re, c_im, b_re, b_im);                                                              \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_blas_##p##gemm_freebufs(void* buffer) { zyn_serv_deallocate(buffer); }                         \
    ZYN_EXPORT void zyn_blas_##p##gemm_copyc_fwd(const int64_t* m, const int64_t* n, const complex* c,                 \
                                                 const int64_t* ldc, real* re, real* im, const int64_t* ld)            \
    {                                                                                                                  \
        if (*m > 0 && *n > 0) zyn::split(*m, *n, c, *ldc, re, im, *ld);                                                \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_blas_##p##gemm_copyc_bwd(const int64_t* m, const int64_t* n, complex* c, const int64_t* ldc,   \
                                                 const real* re, const real* im, const int64_t* ld)                    \
    {                                                                                                                  \
        if (*m > 0 && *n > 0) zyn::unite(*m, *n, c, *ldc, re, im, *ld);                                                \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_blas_##p##gemm_copyb(const char* transb, const int64_t* k, const int64_t* n, const complex* b, \
                                             const int64_t* ldb, real* re, real* im, const int64_t* ld,                \
                                             const complex* alpha)                                                     \
    {                                                                                                                  \
        if (*k > 0 && *n > 0) zyn::split_b(zyn::letter(transb), *k, *n, b, *ldb, re, im, *ld, *alpha);                 \
    }
// The first letter is A's real type and the second the complex type of B and C, which sets the
// names: xscgemm for the whole product, scgemm_pst for the plain loops.
ZYN_DEFINE(sc, zyn_s, zyn_c)
ZYN_DEFINE(dz, zyn_d, zyn_z)
