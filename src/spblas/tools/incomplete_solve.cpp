// L D Lᵀ y = x: x := L⁻¹ x column by column, then y from the last row to the first. D has blocks of order 1 and 2. L
// lies by columns, without its diagonal of ones.
#include "base/export.h"
#include "base/scalar.h"
#include "zyn/spblas_tools.h"

namespace zyn::spblas {
namespace {

// Solves with the factors in a forward pass over x, which is overwritten, and a backward pass that
// completes y. The first solve, at stage 0, goes by the mask and looks for blocks of order 2. If
// it meets none, it sets the stage to 2, and later calls with that stage take the simpler path,
// which reads neither e nor mask.
struct Factors {
    const double* val;
    const std::int32_t *ia, *ja;
    const double *d, *e;
    const std::uint32_t* mask;

    // Row 37 is bit 5 of word 1. Both rows of a block must be marked, since the forward pass meets
    // the first one and the backward pass the second.
    bool in_block(Index i) const { return mask[i / 32] >> (i % 32) & 1; }
};

/// Whether D has blocks of order 2.
bool solve_with_blocks(Index n, const Factors& l, double* x, double* y)
{
    bool blocks = false;
    for (Index i = 0; i < n; ++i) {
        const double x0 = x[i];
        if (!l.in_block(i)) {
            for (Index k = l.ia[i]; k < l.ia[i + 1]; ++k) x[l.ja[k]] -= l.val[k] * x0;
            continue;
        }
        const double x1 = x[i + 1];
        // The first row's range holds both columns of the block in pairs: val[k] belongs to column
        // i, val[k + 1] to i + 1, and both to row ja[k].
        for (Index k = l.ia[i]; k < l.ia[i + 1]; k += 2) x[l.ja[k]] = x[l.ja[k]] - l.val[k] * x0 - l.val[k + 1] * x1;
        blocks = true;
        ++i;
    }
    for (Index i = n - 1; i >= 0; --i) {
        if (!l.in_block(i)) {
            y[i] = x[i] / l.d[i];
            for (Index k = l.ia[i]; k < l.ia[i + 1]; ++k) y[i] -= l.val[k] * y[l.ja[k]];
            continue;
        }
        --i;
        // Solves the block by its inverse, scaled by e, which must not be 0. For d = 2, 3, e = 1
        // and x = 5, 10: r = 3, q = 2, s = 1/5, so y = 1, 3.
        const double r = l.d[i + 1] / l.e[i], q = l.d[i] / l.e[i], s = 1 / (r * q - 1) / l.e[i];
        y[i] = (r * x[i] - x[i + 1]) * s;
        y[i + 1] = s * (q * x[i + 1] - x[i]);
        for (Index k = l.ia[i]; k < l.ia[i + 1]; k += 2) {
            y[i] -= l.val[k] * y[l.ja[k]];
            y[i + 1] -= l.val[k + 1] * y[l.ja[k]];
        }
    }
    return blocks;
}

/// The same where D is diagonal. Each row's backward sum is formed on its own, in four partial sums.
void solve_with_diagonal(Index n, const Factors& l, double* x, double* y)
{
    for (Index i = 0; i < n; ++i) {
        const double minus = 0 - x[i];
        for (Index k = l.ia[i]; k < l.ia[i + 1]; ++k) x[l.ja[k]] += l.val[k] * minus;
        // No later column changes x[i], so the division by D can join the forward pass.
        y[i] = x[i] / l.d[i];
    }
    for (Index i = n - 1; i >= 0; --i) {
        const auto term = [&](Index k) { return l.val[k] * y[l.ja[k]]; };
        const Index end = l.ia[i + 1];
        Index k = l.ia[i];
        // Ten entries make two rounds of four, and the last two join the sum afterwards. This
        // order of adding may give other last bits than the solve with blocks.
        double partial[4] = {};
        for (; end - k >= 4; k += 4)
            for (int lane = 0; lane < 4; ++lane) partial[lane] += term(k + lane);
        double sum = partial[0] + partial[1] + partial[2] + partial[3];
        for (; k < end; ++k) sum += term(k);
        y[i] -= sum;
    }
}

template <class Int>
void solve(const std::int32_t* n, const Factors& l, double* x, double* y, Int* stage)
{
    // Stage 1 leaves x, y and the stage untouched.
    if (*stage == 1) return;
    if (*stage != 0)
        solve_with_diagonal(*n, l, x, y);
    else if (!solve_with_blocks(*n, l, x, y))
        *stage = 2;
}

}  // namespace
}  // namespace zyn::spblas

// The two widths differ only in the type of stage; n, ia and ja have 32 bits in both.
#define ROUTINE(width, Int)                                                                                            \
    ZYN_EXPORT void zyn_spblas_##width##zyn_ildlt_sv(const int32_t* n, const double* val, const int32_t* ia,           \
                                                     const int32_t* ja, const double* d, const double* e, const void*, \
                                                     const uint32_t* mask, double* x, double* y, Int* stage)           \
    {                                                                                                                  \
        zyn::spblas::solve(n, {val, ia, ja, d, e, mask}, x, y, stage);                                                 \
    }
ROUTINE(, int64_t)
ROUTINE(lp64_, int32_t)
