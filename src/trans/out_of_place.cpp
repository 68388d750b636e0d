// B := alpha op(A) and C := alpha op(A) + beta op(B).
//
// A matrix is a pointer with two steps, and transposition exchanges them. Every result element is written once; only
// the order differs: row by row, or in blocks where an operand is read across its rows.
#include <algorithm>
#include <type_traits>

#include "base/export.h"
#include "trans/blocks.h"
#include "trans/operation.h"
#include "zyn/trans.h"

namespace zyn::trans {

namespace {

/// to := value(from, …) for each element: row by row, or in squares where one of the views goes across its rows.
template <bool past_caches = false, class Value, class To, class... From>
void assign(Index rows, Index columns, Value value, To to, From... from)
{
    if constexpr (!(From::across || ...)) {
        for (Index i = 0; i < rows; ++i)
            for (Index j = 0; j < columns; ++j) to(i, j) = value(from(i, j)...);
    } else if constexpr (std::is_same_v<decltype(to.column), One>) {
        for_each_square<SquareAt<past_caches>>(
            rows, columns, [=](auto at) ALWAYS_INLINE { at.put(to, value(at.get(from)...)); }, to, from...);
        if constexpr (past_caches) _mm_sfence();
    } else {
        // With gaps between the elements. These blocks keep the lines of either view in the cache until they are done.
        constexpr Index high = 16, wide = 64;
        for (Index i0 = 0; i0 < rows; i0 += high)
            for (Index j0 = 0; j0 < columns; j0 += wide)
                for (Index i = i0; i < std::min(i0 + high, rows); ++i)
                    for (Index j = j0; j < std::min(j0 + wide, columns); ++j) to(i, j) = value(from(i, j)...);
    }
}

/// A large result goes past the caches where the squares' rows are whole pieces of lines: torn lines would halve the
/// speed.
template <class V>
bool goes_past_caches(Index rows, Index columns, V to)
{
    constexpr Index size = sizeof to(0, 0);
    return rows * columns * size >= 16 << 20 && to.row * size % 64 == 0 &&
           reinterpret_cast<std::uintptr_t>(to.first) % 16 == 0;
}

template <class T, class Step>
void copy(char ordering, Operation op, Index rows, Index columns, T alpha, View<const T, Index, Step> a,
          View<T, Index, Step> b)
{
    const char order = letter(&ordering);
    if (!op.known || (order != 'R' && order != 'C')) return;
    if (order == 'C') std::swap(rows, columns);
    with_conjugation<T>(op, [&](auto conjugated) {
        const auto value = [=](auto x) ALWAYS_INLINE { return scaled<conjugated>(alpha, x); };
        if (!op.transposed)
            assign(rows, columns, value, b, a);
        else if (goes_past_caches(columns, rows, b))
            assign<true>(columns, rows, value, b, a.transposed());
        else
            assign(columns, rows, value, b, a.transposed());
    });
}

template <class T>
void add(char ordering, Operation op_a, Operation op_b, Index rows, Index columns, T alpha, View<const T, Index, One> a,
         T beta, View<const T, Index, One> b, View<T, Index, One> c)
{
    if (!op_a.known || !op_b.known) return;
    if (letter(&ordering) == 'C') std::swap(rows, columns);
    with_conjugation<T>(op_a, [&](auto conjugated_a) {
        with_conjugation<T>(op_b, [&](auto conjugated_b) {
            const auto sum = [=](auto x, auto y) ALWAYS_INLINE {
                return scaled<conjugated_a>(alpha, x) + scaled<conjugated_b>(beta, y);
            };
            const auto with_a = [&](auto x) {
                op_b.transposed ? assign(rows, columns, sum, c, x, b.transposed())
                                : assign(rows, columns, sum, c, x, b);
            };
            op_a.transposed ? with_a(a.transposed()) : with_a(a);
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
        copy<zyn_##p, Stride>(ordering, Operation(op), rows, cols, alpha, {a, lda, {stridea}}, {b, ldb, {strideb}}); \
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
