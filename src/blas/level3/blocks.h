// How a triangular solve or multiply becomes work on small triangles and products of rectangles.
//
// The triangle is cut into blocks along its diagonal, B's other side into panels. Each block goes to the next level,
// which cuts it again, in the end to a kernel. The rectangle of op(A) that ties a block to the rest, the blocks not
// visited yet, is left to the multiply:
//
//     solve:      rest  := rest - op(A)(rest, block) block           once the block is solved
//     multiply:   block := block + alpha op(A)(block, rest) rest     while the rest is as it was
//
// and mirrored when the triangle stands on the right.
#pragma once

#include <algorithm>
#include <array>

#include "base/option.h"
#include "blas/multiply/multiply.h"
#include "blas/scale.h"

namespace zyn {

/// N, C or, for any other letter, T; of real numbers N or T.
template <class T>
char operation(const char* trans)
{
    const char op = letter(trans);
    return op == 'N' || (op == 'C' && Complex<T>) ? op : 'T';
}

/// A triangular A, as it is, transposed or conjugated, on the left or on the right of B. The unknowns, or new numbers,
/// are the rows of B then, or its columns; what runs across them are independent systems.
template <class T>
struct TriangularTask {
    bool left, stored_upper;
    char op;  // N, T or C
    bool unit;
    Index m, n;
    T factor;  // of the products: alpha, or -1
    const T* a;
    Index lda;
    T* b;
    Index ldb;
    bool solve = false;

    Index order() const { return left ? m : n; }
    Index systems() const { return left ? n : m; }
    /// From one system to the next in B.
    Index step() const { return left ? ldb : 1; }
    /// Where op(A)(i, j) lies.
    const T* in_a(Index i, Index j) const { return op == 'N' ? a + i + j * lda : a + j + i * lda; }
    /// Where the factor of unknown k lies in the sum for unknown i.
    const T* factor_of(Index i, Index k) const { return left ? in_a(i, k) : in_a(k, i); }
    /// Where unknown i of system j lies.
    T* in_b(Index i, Index j) const { return left ? b + i + j * ldb : b + j + i * ldb; }
    /// Whether the sum for unknown i runs over those behind it.
    bool looks_ahead() const { return (stored_upper == (op == 'N')) == left; }
    /// Whether the unknowns are visited from the first to the last one.
    bool forward() const { return looks_ahead() != solve; }
};

/// of("LUN"), with the task's side, uplo and op. Every answer is made at compile time: looking it up in a table of
/// texts takes a small task 20 ns.
template <auto of, class T>
const auto& by_options(const TriangularTask<T>& task)
{
    static constexpr std::array all = {of("LUN"), of("LUT"), of("LUC"), of("LLN"), of("LLT"), of("LLC"),
                                       of("RUN"), of("RUT"), of("RUC"), of("RLN"), of("RLT"), of("RLC")};
    return all[(task.left ? 0 : 6) + (task.stored_upper ? 0 : 3) + (task.op == 'N' ? 0 : task.op == 'T' ? 1 : 2)];
}

struct Level {
    Index block, panel;
};
inline constexpr Index whole = Index(1) << 62;

/// kernel(task) for the blocks of the last level. A block of 0 ends the levels, too.
template <class T, class Kernel>
void by_blocks(const TriangularTask<T>& task, const Level* level, const Level* end, Kernel kernel)
{
    if (level == end || level->block == 0) return kernel(task);
    const Index order = task.order(), systems = task.systems();
    for (Index j = 0; j < systems; j += level->panel) {
        const Index width = std::min(level->panel, systems - j);
        for (Index done = 0, size; done < order; done += size) {
            size = std::min(level->block, order - done);
            const Index rest = order - done - size;
            const Index block = task.forward() ? done : rest, beside = task.forward() ? done + size : 0;

            TriangularTask<T> part = task;
            part.a = task.in_a(block, block);
            part.b = task.in_b(block, j);
            (task.left ? part.m : part.n) = size;
            (task.left ? part.n : part.m) = width;
            by_blocks(part, level + 1, end, kernel);

            if (rest == 0) continue;
            const auto [from, depth, to, count] =
                task.solve ? std::array{block, size, beside, rest} : std::array{beside, rest, block, size};
            if (task.left)
                multiply(task.op, 'N', count, width, depth, task.factor, task.in_a(to, from), task.lda,
                         task.in_b(from, j), task.ldb, number<T>(1), task.in_b(to, j), task.ldb);
            else
                multiply('N', task.op, width, count, depth, task.factor, task.in_b(from, j), task.ldb,
                         task.in_a(from, to), task.lda, number<T>(1), task.in_b(to, j), task.ldb);
        }
    }
}

}  // namespace zyn

/// Exports zyn_blas_x?trsm or trmm. work(task) does what alpha = 0 leaves to do.
#define ZYN_DEFINE_TRIANGULAR(p, name, work)                                                                        \
    ZYN_EXPORT void zyn_blas_x##p##name(const char* side, const char* uplo, const char* transa, const char* diag,   \
                                        const int64_t* m, const int64_t* n, const zyn_##p* alpha, const zyn_##p* a, \
                                        const int64_t* lda, zyn_##p* b, const int64_t* ldb)                         \
    {                                                                                                               \
        using namespace zyn;                                                                                        \
        if (*m < 1 || *n < 1) return;                                                                               \
        if (*alpha == zyn_##p()) return scale(*m, *n, zyn_##p(), b, *ldb);                                          \
        work(TriangularTask<zyn_##p>{letter(side) == 'L', letter(uplo) == 'U', operation<zyn_##p>(transa),          \
                                     letter(diag) != 'N', *m, *n, *alpha, a, *lda, b, *ldb});                       \
    }
