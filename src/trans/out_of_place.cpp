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
