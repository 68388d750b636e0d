// Block triangular systems, solved in place, and division by the diagonal: zyn_spblas_?bs?…gauss and …invdiag.
//
// By rows (BSR), a block row takes the products with all finished rows out of x, then solves with its diagonal block.
// By columns (BSC), it solves first and then takes its products out of the rows that wait for it.
#include <algorithm>
#include <cmath>

#include "base/each.h"
#include "base/export.h"
#include "base/quotient.h"
#include "spblas/bsr/few_columns.h"
#include "spblas/bsr/matrix.h"
#include "spblas/bsr/segment.h"
#include "spblas/bsr/stored_row.h"
#include "zyn/spblas_bsr.h"

namespace zyn::spblas {
namespace {

/// Divides a row of x. In single precision long rows are multiplied by a refined 1/d where they fill registers, unless
/// 1/d leaves the range.
template <class T>
void divide_row(T* x, Index n, T d)
{
    Index q = 0;
    if constexpr (std::is_same_v<T, float>) {
        const auto [head, body] = split(x, n);
        const float estimate = 1 / d, inverse = (estimate + estimate) - (estimate * d) * estimate;
        if (body > 0 && (d == 0 || std::isnormal(inverse))) {
            for (; q < head; ++q) x[q] /= d;
            for (; q < head + body; ++q) x[q] *= inverse;
        }
    }
    for (; q < n; ++q) x[q] = quotient(x[q], d);
}

/// x - a v, the products of the parts subtracted one by one.
template <class T>
T subtract_singly(T x, T a, T v)
{
    return {(x.re - a.re * v.re) + a.im * v.im, (x.im - a.re * v.im) - a.im * v.re};
}

/// The same for a row of several columns, v first where `turned`.
template <bool turned, class T, int registers>
ALWAYS_INLINE inline Block<T, registers> subtract_singly(Block<T, registers> x, T a, Block<T, registers> v)
{
    return Block<T, registers>::by_registers([&](int r) {
        const auto factor = fill(a), first = turned ? v.part[r] : factor, second = turned ? factor : v.part[r];
        return subtract_add(x.part[r] - real_parts(first) * second, -imaginary_parts(first) * swap_parts(second));
    });
}

struct System {
    bool lower, nonunit;
    Index rows;  // of blocks
};

/// `size` and the number n of columns may be constants. Rows of x lie ld apart.
template <bool by_columns, bool one_based, class T, class Int, class Size, class Count>
struct Sweep {
    System system;
    Bsr<T, Int> a;
    Size size;
    Count n;
    T* x;
    Index ld;

    Index ahead() const { return system.lower ? 6144 : -6144; }

    /// The entry (r, q) of a block.
    ALWAYS_INLINE T entry(const T* block, Index r, Index q) const
    {
        return block[by_columns == one_based ? r * size + q : q * size + r];
    }

    /// y -= Σ m_rq x_q for q in a range
    ALWAYS_INLINE void subtract(T* y, const T* block, Index r, const T* from, Range used) const
    {
        const bool descending = by_columns && !one_based && !system.lower;
        const auto place = [&](Index k) { return descending ? used.begin + used.end - 1 - k : k; };
        if constexpr (std::is_same_v<Count, Index>)
            if (used.end - used.begin > 1)  // y stays in registers meanwhile
                return for_few_columns<4 * elements<T>>(n, [&]<Index count>(Index m) ALWAYS_INLINE {
                    using Few = FewColumns<count, false, T>;
                    auto row = Few::load(y + m, 1);
                    for (Index k = used.begin; k < used.end; ++k) {
                        const T a = entry(block, r, place(k));
                        const auto v = Few::load(from + place(k) * ld + m, 1);
                        if constexpr (by_columns || !Complex<T>)
                            row = row - a * v;
                        else
                            row = system.lower ? subtract_singly<false>(row, a, v) : subtract_singly<true>(row, a, v);
                    }
                    Few::store(y + m, 1, row);
                });
        for (Index k = used.begin; k < used.end; ++k) {
            const Index q = place(k);
            const T a = entry(block, r, q);
            for (Index m = 0; m < n; ++m) {
                const T v = from[q * ld + m];
                if constexpr (by_columns || !Complex<T>)
                    y[m] -= a * v;
                else
                    y[m] = system.lower ? subtract_singly(y[m], a, v) : subtract_singly(y[m], v, a);
            }
        }
    }

    /// Solves with the triangle of a diagonal block; a missing one counts as zeros.
    ALWAYS_INLINE void solve(const T* block, T* x_i) const
    {
        for (Index s = 0; s < size; ++s) {
            const Index r = system.lower ? s : size - 1 - s;
            T* y = x_i + r * ld;
            if (block) subtract(y, block, r, x_i, system.lower ? Range{0, r} : Range{r + 1, size});
            divide_row(y, n, block ? block[r * (size + 1)] : T{});
        }
    }

    /// A whole block row: a single column stays in registers until it is solved. By way of memory a sweep takes a
    /// quarter longer. What is left is waiting: backward, all of a row's additions follow the part of x solved last.
    template <Index count>
    ALWAYS_INLINE void solve_row(std::integral_constant<Index, count>, Range others, const T* diagonal, T* x_i) const
    {
        Segment<T, count> sums, rest = Segment<T, count>::from(x_i);
        for (Index p = others.begin; p < others.end; ++p)
            sums.template add_product<one_based>(block(a.values, p, size, ahead()), x + a.column(p) * size, NoFactor());
        rest -= sums;
        if (!system.nonunit) return rest.store_to(x_i);

        T y[count];
        each<count>([&](auto r) ALWAYS_INLINE { y[r] = rest.part[r / lanes<T>][r % lanes<T>]; });
        const auto solve = [&]<bool lower>() ALWAYS_INLINE {
            each<count>([&](auto s) ALWAYS_INLINE {
                constexpr int r = lower ? s : count - 1 - s;
                if (diagonal)
                    each<s>([&](auto k) ALWAYS_INLINE {
                        constexpr int q = lower ? k : r + 1 + k;
                        y[r] -= entry(diagonal, r, q) * y[q];
                    });
                x_i[r] = y[r] /= diagonal ? diagonal[r * (count + 1)] : T{};
            });
        };
        system.lower ? solve.template operator()<true>() : solve.template operator()<false>();
    }

    /// x_i -= Σ M x_j over blocks of a block row. A single column sums from zero first, eight rows at a time.
    ALWAYS_INLINE void gather(Range blocks, T* x_i) const
    {
        if constexpr (std::is_same_v<Count, Index>) {
            for (Index p = blocks.begin; p < blocks.end; ++p)
                for (Index r = 0; r < size; ++r)
                    subtract(x_i + r * ld, block(a.values, p, size, ahead()), r, x + a.column(p) * size * ld,
                             {0, size});
        } else {
            constexpr Index most = 8;
            for (Index first = 0; first < size; first += most) {
                const Index rows = std::min<Index>(size - first, most);
                T sums[most] = {};
                for (Index p = blocks.begin; p < blocks.end; ++p) {
                    const T* values = block(a.values, p, size, ahead());
                    const T* from = x + a.column(p) * size;
                    if (one_based)
                        for (Index q = 0; q < size; ++q)
                            for (Index r = 0; r < rows; ++r) sums[r] += values[q * size + first + r] * from[q];
                    else
                        for (Index r = 0; r < rows; ++r)
                            sums[r] = add_products(sums[r], values + (first + r) * size, from, size, NoFactor(),
                                                   Order::usual);
                }
                for (Index r = 0; r < rows; ++r) x_i[first + r] -= sums[r];
            }
        }
    }

    /// Takes the products with x_i out of the rows of its blocks, nearest to the diagonal first.
    void scatter(Range blocks, const T* x_i) const
    {
        for (Index k = blocks.begin; k < blocks.end; ++k) {
            const Index p = system.lower ? k : blocks.begin + blocks.end - 1 - k;
            T* x_j = x + a.column(p) * size * ld;
            for (Index r = 0; r < size; ++r) subtract(x_j + r * ld, a.values + p * size * size, r, x_i, {0, size});
        }
    }

    void run() const
    {
        for (Index k = 0; k < system.rows; ++k) {
            const Index i = system.lower ? k : system.rows - 1 - k;
            const Range row = a(i);
            if (by_columns && system.lower && row.begin >= row.end) continue;
            const Index place = a.first_not_left(row, i);
            const bool stored = a.is_in_column(row, place, i);
            const bool before = system.lower != by_columns;
            const Range others = before ? Range{row.begin, place} : Range{place + stored, row.end};
            T* x_i = x + i * size * ld;
            const T* diagonal = stored ? a.values + place * size * size : nullptr;
            if constexpr (in_registers<T, Size> && !std::is_same_v<Count, Index>) {
                solve_row(size, others, diagonal, x_i);
            } else {
                if constexpr (!by_columns) gather(others, x_i);
                if (system.nonunit) solve(diagonal, x_i);
                if constexpr (by_columns) scatter(others, x_i);
            }
        }
    }
};

template <bool by_columns, bool one_based, class T, class Int>
void solve(const Int* lower, const Int* nonunit, const Int* mb, const Int* n, const Int* lb, const T* val,
           const Int* indx, const Int* pntrb, const Int* pntre, T* x, const Int* ldx)
{
    if (*mb < 1 || *n < 1 || *lb < 1) return;
    const System system = {*lower != 0, *nonunit != 0, *mb};
    Bsr<T, Int> a(*lb, val, indx, pntrb, pntre, one_based);
    if (!system.lower) a.ahead = -a.ahead;
    const auto run = [&](auto size, auto columns, T* x, Index ld) {
        Sweep<by_columns, one_based, T, Int, decltype(size), decltype(columns)>{system, a, size, columns, x, ld}.run();
    };
    const auto run_one = [&](T* x) {
        const std::integral_constant<Index, 1> one;
        if constexpr (by_columns)
            run(a.size, one, x, 1);
        else
            with_size(a.size, [&](auto size) { run(size, one, x, 1); });
    };
    if (*n == 1)
        run_one(x);
    else if (one_based)
        for (Index m = 0; m < *n; ++m) run_one(x + m * *ldx);
    else
        run(a.size, Index(*n), x, *ldx);
}

template <class T, class Int>
void divide_by_diagonal(Index base, const Int* mb, Index n, const Int* lb, const T* val, const Int* indx,
                        const Int* pntrb, const Int* pntre, T* x, const Int* ldx)
{
    if (*mb < 1 || n < 1 || *lb < 1) return;
    const Bsr<T, Int> a(*lb, val, indx, pntrb, pntre, base);
    const Index ld = n == 1 ? 1 : *ldx;
    for (Index i = 0; i < *mb; ++i) {
        auto [p, end] = a(i);
        while (p < end && a.column(p) != i) ++p;
        for (Index r = 0; r < a.size; ++r)
            divide_row(x + (i * a.size + r) * ld, n, p < end ? val[p * a.size * a.size + r * (a.size + 1)] : T{});
    }
}

}  // namespace
}  // namespace zyn::spblas

using namespace zyn::spblas;

#define SWEEP(name, p, Int, by_columns, base)                                                \
    ZYN_EXPORT void zyn_spblas_##name(ZYN_BSR_SWEEP(p, Int))                                 \
    {                                                                                        \
        solve<by_columns, base>(lower, nonunit, mb, n, lb, val, indx, pntrb, pntre, x, ldx); \
    }
#define ROUTINES(p, Int, width)                                                                                    \
    SWEEP(width##p##bsr_gauss, p, Int, false, 1)                                                                   \
    SWEEP(width##p##bsr_cspblas_gauss, p, Int, false, 0)                                                           \
    SWEEP(width##p##bsc_gauss, p, Int, true, 1)                                                                    \
    SWEEP(width##p##bsc_cspblas_gauss, p, Int, true, 0)                                                            \
    ZYN_EXPORT void zyn_spblas_##width##p##bsr_invdiag(const Int* mb, const Int* n, const Int* lb,                 \
                                                       ZYN_BSR_ARRAYS(p, Int), zyn_##p* x)                         \
    {                                                                                                              \
        divide_by_diagonal<zyn_##p, Int>(1, mb, *n != 0, lb, val, indx, pntrb, pntre, x, nullptr);                 \
    }                                                                                                              \
    ZYN_EXPORT void zyn_spblas_##width##p##bsr_cspblas_invdiag(const Int* mb, const Int* n, const Int* lb,         \
                                                               ZYN_BSR_ARRAYS(p, Int), zyn_##p* x, const Int* ldx) \
    {                                                                                                              \
        divide_by_diagonal(0, mb, *n, lb, val, indx, pntrb, pntre, x, ldx);                                        \
    }
ZYN_ALL_TYPES(ROUTINES)
