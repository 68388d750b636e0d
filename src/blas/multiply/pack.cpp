// The packers for callers outside: whole groups of rows and whole panels of columns, filled up with zeros to a multiple
// of four steps in depth. In double precision the rest follows in narrower ones.
#include "blas/multiply/pack.h"

#include "base/export.h"
#include "base/option.h"
#include "blas/multiply/tile.h"
#include "zyn/blas_multiply.h"

namespace zyn {

namespace {

// Rounds up to a multiple of four: 5 gives 8 / 4 * 4 = 8, and 8 gives 11 / 4 * 4 = 8.
Index whole_steps(Index depth) { return (depth + 3) / 4 * 4; }

template <char op, class T>
void copy_a(Index rows, Index depth, const T* a, Index lda, T* packed, T alpha)
{
    constexpr int height = tile_rows<T>;
    // Must come before packing: pack_groups would give leftover rows a group of their own and
    // write past the whole ones.
    if constexpr (!std::is_same_v<T, double>) rows -= rows % height;
    auto* to = reinterpret_cast<Real<T>*>(packed);
    const Index steps = whole_steps(depth);
    // Groups start `steps` apart, not `depth`, which leaves the gap that the loop below fills.
    pack_groups<op>(rows, depth, a, lda, alpha, to, steps);
    for (Index i = 0; i < rows; i += height) {
        // The same choice of width as in pack_groups, or the zeros would land on packed numbers:
        // more than half a group left takes full height.
        const Index step = (rows - i <= half_rows<T> ? half_rows<T> : height) * Parts<T>::count;
        std::fill(to + depth * step, to + steps * step, Real<T>());
        to += steps * step;
    }
}

template <char op, int width, class T>
void copy_panel(Index depth, const T* b, Index ldb, T* to)
{
    // With a Real<T> target, `put` stores numbers unchanged; a double target would take each float
    // twice.
    pack_panel<op, width>(width, depth, b, ldb, reinterpret_cast<Real<T>*>(to));
    // Counted in T, so a complex zero clears both parts. Depth 5 leaves three steps of `width`
    // zeros.
    std::fill(to + depth * width, to + whole_steps(depth) * width, T());
}

template <char op, class T>
void copy_b(Index depth, Index columns, const T* b, Index ldb, T* to)
{
    const Index steps = whole_steps(depth);
    for (; columns >= tile_columns; columns -= tile_columns, to += steps * tile_columns) {
        copy_panel<op, tile_columns>(depth, b, ldb, to);
        b = corner(op, b, ldb, 0, tile_columns);
    }
    // At most one of these applies, as `columns` no longer changes. For other types the leftover
    // columns are not written.
    if constexpr (std::is_same_v<T, double>) {
        if (columns == 3) copy_panel<op, 3>(depth, b, ldb, to);
        if (columns == 2) copy_panel<op, 2>(depth, b, ldb, to);
        if (columns == 1) copy_panel<op, 1>(depth, b, ldb, to);
    }
}

}  // namespace

}  // namespace zyn

// `op` names the function and, as a constant letter, picks the template. Alpha goes into A alone.
// With a count below 1 nothing is written and the other pointers are not read.
#define ZYN_DEFINE(p, op)                                                                                     \
    ZYN_EXPORT void zyn_blas_##p##gemm_copya##op(const int64_t* rows, const int64_t* depth, const zyn_##p* a, \
                                                 const int64_t* lda, zyn_##p* packed, const zyn_##p* alpha)   \
    {                                                                                                         \
        if (*rows > 0 && *depth > 0) zyn::copy_a<zyn::letter(#op)>(*rows, *depth, a, *lda, packed, *alpha);   \
    }                                                                                                         \
    ZYN_EXPORT void zyn_blas_##p##gemm_copyb##op(const int64_t* depth, const int64_t* cols, const zyn_##p* b, \
                                                 const int64_t* ldb, zyn_##p* packed)                         \
    {                                                                                                         \
        if (*depth > 0 && *cols > 0) zyn::copy_b<zyn::letter(#op)>(*depth, *cols, b, *ldb, packed);           \
    }
ZYN_GEMM_COPIES(ZYN_DEFINE)
