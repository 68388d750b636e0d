// C := alpha op(A) op(B) + beta C.
//
// A block of alpha op(A) is packed; it stays in the second cache while the tiles walk over it, four columns of B at a
// time. B is read in place where the tile can do that, otherwise four columns are packed at a time.
//
// An element of C takes the depth in blocks: a sum from +0 over each, which joins C when it is complete. The incomplete
// block, the last of the depth, goes first and brings beta. With a short side or few steps thin.h takes over.
#include "blas/multiply/multiply.h"

#include <algorithm>

#include "base/export.h"
#include "base/option.h"
#include "blas/multiply/pack.h"
#include "blas/multiply/thin.h"
#include "blas/multiply/tile.h"
#include "blas/scale.h"
#include "serv/work_buffer.h"
#include "zyn/blas_multiply.h"

namespace zyn {

namespace {

/// How many steps in depth are summed before C takes part.
template <class T>
constexpr Index longest_block = Complex<T> ? 64 : 112;

/// Up to four columns of C.
template <class T, int columns, class Place>
[[gnu::noinline]] void multiply_columns(Index rows, Index depth, const Real<T>* a, const double* b, Place place,
                                        const T& beta, T* c, Index ldc)
{
    constexpr int height = tile_rows<T>, half = half_rows<T>;
    const Old old = beta == T() ? Old::dropped : is_one(beta) ? Old::kept : Old::scaled;
    for (; rows > half; rows -= height, a += depth * height * Parts<T>::count, c += height)
        multiply_tile<T, height, columns>(rows, a, b, place, depth, old, beta, c, ldc);
    if constexpr (half > 0)
        if (rows > 0) multiply_tile<T, half, columns>(rows, a, b, place, depth, old, beta, c, ldc);
}

/// N, T or, for any other letter, C; of real numbers N or T.
template <class T>
char option(char trans)
{
    const char op = letter(&trans);
    return op == 'N' || op == 'T' ? op : Complex<T> ? 'C' : 'T';
}

/// Calls use.operator()<op>().
template <class T, class Use>
void with_letter(char op, Use use)
{
    if (op == 'N') return use.template operator()<'N'>();
    if constexpr (Complex<T>)
        if (op != 'T') return use.template operator()<'C'>();
    use.template operator()<'T'>();
}

/// Not inline: thin products take as much of the stack again.
template <class T>
[[gnu::noinline]] void multiply_blocks(char opa, char opb, Index m, Index n, Index k, T alpha, const T* a, Index lda,
                                       const T* b, Index ldb, T beta, T* c, Index ldc)
{
    // A small packed A lies on the stack. A larger one takes a quarter of the second cache: with half as much, products
    // of 1000 rows take 1 % longer. Without a buffer the place on the stack serves for smaller blocks.
    constexpr Index longest = longest_block<T>, few = (36 << 10) / sizeof(T), many = (256 << 10) / sizeof(T),
                    height = tile_rows<T>;
    alignas(16) T on_stack[few];
    auto* packed = reinterpret_cast<Real<T>*>(on_stack);
    Index row_block = (m + height - 1) / height * height;
    WorkBuffer buffer;
    if (const Index steps = std::min(k, longest); row_block * steps > few) {
        buffer = WorkBuffer(many * sizeof(T));
        if (buffer) packed = static_cast<Real<T>*>(buffer.get());
        row_block = std::min(row_block, (buffer ? many : few) / steps / height * height);
    }

    constexpr bool can_be_in_place = sizeof(Real<T>) == 8;
    const bool in_place = can_be_in_place && opb == 'N';
    double panel[tile_columns * longest * Parts<T>::count];

    // Doubles take a little more than one block as two halves.
    const bool two_blocks = std::is_same_v<T, double> && k > longest && k <= 2 * longest;
    const Index depth_block = two_blocks ? k / 8 * 4 : longest;
    const Index first = k > longest ? (k - 1) % depth_block + 1 : k;
    Index depth = first;
    for (Index done = 0; done < k; done += depth, depth = depth_block, beta = number<T>(1)) {
        const Index p = done == 0 ? k - first : done - first;
        for (Index i = 0; i < m; i += row_block) {
            const Index rows = std::min(m - i, row_block);
            with_letter<T>(opa, [&]<char op> {
                pack_groups<op>(rows, depth, corner(op, a, lda, i, p), lda, alpha, packed, depth);
            });
            for (Index j = 0; j < n; j += tile_columns) {
                const Index columns = std::min<Index>(n - j, tile_columns);
                const T* from = corner(opb, b, ldb, p, j);
                T* to = c + i + j * ldc;
                // Meanwhile the next columns come to the cache: 1 % faster from 1000 rows, columns and steps on.
                if (opb == 'N' && rows > 64)
                    for (Index q = tile_columns; q < std::min<Index>(n - j, 2 * tile_columns); ++q)
                        for (Index l = 0; l < depth; l += 64 / sizeof(T)) __builtin_prefetch(from + l + q * ldb, 0, 2);
                if (!in_place)
                    with_letter<T>(opb,
                                   [&]<char op> { pack_panel<op, tile_columns>(columns, depth, from, ldb, panel); });
                with_columns(columns, [&]<int columns> {
                    if constexpr (can_be_in_place)
                        if (in_place)
                            return multiply_columns<T, columns>(rows, depth, packed,
                                                                reinterpret_cast<const double*>(from), InPlace{ldb},
                                                                beta, to, ldc);
                    multiply_columns<T, columns>(rows, depth, packed, panel, PackedPanel(), beta, to, ldc);
                });
            }
        }
    }
}

}  // namespace

template <class T>
void multiply(char transa, char transb, Index m, Index n, Index k, T alpha, const T* a, Index lda, const T* b,
              Index ldb, T beta, T* c, Index ldc)
{
    const char opa = option<T>(transa), opb = option<T>(transb);
    if (m < 1 || n < 1) return;
    if (alpha == T()) {
        if (!is_one(beta)) scale(m, n, beta, c, ldc);
        return;
    }
    if (m < least_rows<T> || n < least<T> || k < least<T>)
        return multiply_thin(opa, opb, m, n, k, alpha, a, lda, b, ldb, beta, c, ldc);
    multiply_blocks(opa, opb, m, n, k, alpha, a, lda, b, ldb, beta, c, ldc);
}

template void multiply(char, char, Index, Index, Index, float, const float*, Index, const float*, Index, float, float*,
                       Index);
template void multiply(char, char, Index, Index, Index, double, const double*, Index, const double*, Index, double,
                       double*, Index);
template void multiply(char, char, Index, Index, Index, zyn_c, const zyn_c*, Index, const zyn_c*, Index, zyn_c, zyn_c*,
                       Index);
template void multiply(char, char, Index, Index, Index, zyn_z, const zyn_z*, Index, const zyn_z*, Index, zyn_z, zyn_z*,
                       Index);

}  // namespace zyn

#define ZYN_DEFINE(p)                                                                                                 \
    ZYN_EXPORT void zyn_blas_x##p##gemm(const char* transa, const char* transb, const int64_t* m, const int64_t* n,   \
                                        const int64_t* k, const zyn_##p* alpha, const zyn_##p* a, const int64_t* lda, \
                                        const zyn_##p* b, const int64_t* ldb, const zyn_##p* beta, zyn_##p* c,        \
                                        const int64_t* ldc)                                                           \
    {                                                                                                                 \
        if (*m < 1 || *n < 1) return; /* the other arguments may be null */                                           \
        zyn::multiply(*transa, *transb, *m, *n, *k, *alpha, a, *lda, b, *ldb, *beta, c, *ldc);                        \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_blas_##p##gemm_mscale(const int64_t* m, const int64_t* n, const zyn_##p* beta, zyn_##p* c,    \
                                              const int64_t* ldc)                                                     \
    {                                                                                                                 \
        if (*m < 1 || *n < 1) return;                                                                                 \
        zyn::scale(*m, *n, *beta, c, *ldc);                                                                           \
    }
ZYN_DEFINE(s)
ZYN_DEFINE(d)
ZYN_DEFINE(c)
ZYN_DEFINE(z)
