// B := alpha op(A) and C := alpha op(A) + beta op(B).
//
// A matrix is a pointer with two steps, and transposition exchanges them. Every result element is written once; only
// the order differs: row by row, or in blocks where an operand is read across its rows.
#include <algorithm>
#include <type_traits>

#include "base/export.h"
#include "base/lanes.h"
#include "base/sum.h"
#include "trans/blocks.h"
#include "trans/operation.h"
#include "zyn/trans.h"

namespace zyn::trans {

namespace {

/// to(i, j) := value(i, j) for each element: row by row, or in blocks where one of the views goes across its rows.
template <bool across, class Value, class To, class... From>
void assign_all(Index rows, Index columns, Value value, To to, From... from)
{
    if constexpr (across) {
        for_each_in_blocks(
            rows, columns, [=](Index i, Index j) { to(i, j) = value(i, j); }, to, from...);
    } else {
        for (Index i = 0; i < rows; ++i)
            for (Index j = 0; j < columns; ++j) to(i, j) = value(i, j);
    }
}

/// b(j, i) := alpha a(i, j) for real numbers, by squares that fill whole cache lines of b. In the cache that is one and
/// a half times as fast as element by element. Large results go past the caches, so that no line is read only to be
/// overwritten: n = 2000 takes 2.0 ms instead of 2.7. Torn lines would halve the speed, so the rows of b must then lie
/// alike between lines.
template <bool past_caches, class R>
void transpose(Index rows, Index columns, R alpha, View<const R, Index, One> a, View<R, Index, One> b)
{
    constexpr Index line = 64 / sizeof(R), width = lanes<R>, high = 512, wide = 2 * line;
    // Rows so far apart share few places in the first cache: what is asked for early would drive out what is needed
    // now.
    const Index ahead = a.row * sizeof(R) % 4096 == 0 ? 0 : 2 * line;
    const auto square = [=](Index i, Index j) {
        if constexpr (past_caches)
#pragma GCC unroll 16
            for (Index k = 0; k < line; ++k) __builtin_prefetch(&a(i + ahead + k, j));
#pragma GCC unroll 4
        for (Index q = j; q < j + line; q += width) {
            Lanes<R> x[line / width][width];
#pragma GCC unroll 4
            for (Index p = 0; p < line / width; ++p) {
#pragma GCC unroll 4
                for (Index l = 0; l < width; ++l) x[p][l] = load(&a(i + p * width + l, q));
                zyn::transpose(x[p]);
            }
#pragma GCC unroll 4
            for (Index l = 0; l < width; ++l)
#pragma GCC unroll 4
                for (Index p = 0; p < line / width; ++p) {
                    R* const to = &b(q + l, i + p * width);
                    const Lanes<R> result = fill(alpha) * x[p][l];
                    if constexpr (past_caches)
                        _mm_stream_si128(reinterpret_cast<__m128i*>(to), reinterpret_cast<__m128i>(result));
                    else
                        store(to, result);
                }
        }
    };
    const Index before = past_caches ? elements_to_boundary(b.first, 64) : 0;
    for (Index j0 = 0; j0 < columns; j0 += wide)
        for (Index i0 = before > 0 ? before - line : 0; i0 < rows; i0 += high)
            for (Index j = j0; j < std::min(j0 + wide, columns); j += line)
                for (Index i = i0; i < std::min(i0 + high, rows); i += line)
                    if (i >= 0 && i + line <= rows && j + line <= columns)
                        square(i, j);
                    else
                        for (Index q = j; q < std::min(j + line, columns); ++q)
                            for (Index p = std::max<Index>(i, 0); p < std::min(i + line, rows); ++p)
                                b(q, p) = alpha * a(p, q);
    if constexpr (past_caches) _mm_sfence();
}

template <bool transposed, class V>
auto transposed_if(V view)
{
    if constexpr (transposed)
        return view.transposed();
    else
        return view;
}

template <class T, class Step>
void copy(char ordering, Operation op, Index rows, Index columns, T alpha, View<const T, Index, Step> a,
          View<T, Index, Step> b)
{
    const char order = letter(&ordering);
    if (!op.known || (order != 'R' && order != 'C')) return;
    if (order == 'C') std::swap(rows, columns);
    if constexpr (!Complex<T> && std::is_same_v<Step, One>)
        if (op.transposed) {
            if (rows * columns * Index(sizeof(T)) < 16 << 20) return transpose<false>(rows, columns, alpha, a, b);
            if (b.row * sizeof(T) % 64 == 0 && reinterpret_cast<std::uintptr_t>(b.first) % sizeof(T) == 0)
                return transpose<true>(rows, columns, alpha, a, b);
        }
    with(op.transposed, [&](auto transposed) {
        with_conjugation<T>(op, [&](auto conjugated) {
            assign_all<transposed>(
                rows, columns, [=](Index i, Index j) { return scaled<conjugated>(alpha, a(i, j)); },
                transposed_if<transposed>(b), a);
        });
    });
}

template <class T>
void add(char ordering, Operation op_a, Operation op_b, Index rows, Index columns, T alpha, View<const T, Index, One> a,
         T beta, View<const T, Index, One> b, View<T, Index, One> c)
{
    if (!op_a.known || !op_b.known) return;
    if (letter(&ordering) == 'C') std::swap(rows, columns);
    with(op_a.transposed, [&](auto across_a) {
        with(op_b.transposed, [&](auto across_b) {
            with_conjugation<T>(op_a, [&](auto conjugated_a) {
                with_conjugation<T>(op_b, [&](auto conjugated_b) {
                    const auto x = transposed_if<across_a>(a);
                    const auto y = transposed_if<across_b>(b);
                    assign_all<across_a || across_b>(
                        rows, columns,
                        [=](Index i, Index j) {
                            return scaled<conjugated_a>(alpha, x(i, j)) + scaled<conjugated_b>(beta, y(i, j));
                        },
                        c, x, y);
                });
            });
        });
    });
}

}  // namespace

}  // namespace zyn::trans

using namespace zyn::trans;

#define DEFINE(p)                                                                                                    \
    ZYN_EXPORT void zyn_trans_zyn_##p##omatcopy2(char ordering, char op, int64_t rows, int64_t cols, zyn_##p alpha,  \
                                                 const zyn_##p* a, int64_t lda, int64_t stridea, zyn_##p* b,         \
                                                 int64_t ldb, int64_t strideb)                                       \
    {                                                                                                                \
        copy<zyn_##p, zyn::Index>(ordering, Operation(op), rows, cols, alpha, {a, lda, stridea}, {b, ldb, strideb}); \
    }                                                                                                                \
    ZYN_EXPORT void zyn_trans_zyn_##p##omatcopy(char ordering, char op, int64_t rows, int64_t cols, zyn_##p alpha,   \
                                                const zyn_##p* a, int64_t lda, zyn_##p* b, int64_t ldb)              \
    {                                                                                                                \
        copy(ordering, Operation(op), rows, cols, alpha, rows_of(a, lda), rows_of(b, ldb));                          \
    }                                                                                                                \
    ZYN_EXPORT void zyn_trans_zyn_##p##omatadd(char ordering, char opa, char opb, int64_t rows, int64_t cols,        \
                                               zyn_##p alpha, const zyn_##p* a, int64_t lda, zyn_##p beta,           \
                                               const zyn_##p* b, int64_t ldb, zyn_##p* c, int64_t ldc)               \
    {                                                                                                                \
        add<zyn_##p>(ordering, Operation(opa), Operation(opb), rows, cols, alpha, rows_of(a, lda), beta,             \
                     rows_of(b, ldb), rows_of(c, ldc));                                                              \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
