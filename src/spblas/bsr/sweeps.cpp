// Block triangular systems, solved in place, and division by the diagonal: zyn_spblas_?bs?…gauss and …invdiag.
//
// By rows (BSR), a block row takes the products with all finished rows out of x, then solves with its diagonal block.
// By columns (BSC), it solves first and then takes its products out of the rows that wait for it.
#include <algorithm>
#include <cmath>

#include "base/each.h"
#include "base/export.h"
#include "base/quotient.h"
#include "spblas/bsr/matrix.h"
#include "spblas/bsr/segment.h"
#include "spblas/bsr/stored_row.h"
#include "spblas/dense.h"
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

/// x - a v. With `singly` the products of the parts are subtracted one by one, v first where `turned`.
template <bool singly, class T>
ALWAYS_INLINE inline T subtract_product(T x, T a, T v, bool turned)
{
    if constexpr (!singly || !Complex<T>) {
        return x - a * v;
    } else {
        if (turned) std::swap(a, v);
        return {(x.re - a.re * v.re) + a.im * v.im, (x.im - a.re * v.im) - a.im * v.re};
    }
}

/// The same for a few columns.
template <bool singly, class T, int registers>
ALWAYS_INLINE inline Block<T, registers> subtract_product(Block<T, registers> x, T a, Block<T, registers> v,
                                                          bool turned)
{
    if constexpr (!singly || !Complex<T>)
        return x - a * v;
    else
        return Block<T, registers>::by_registers([&](int r) {
            const auto factor = fill(a), first = turned ? v.part[r] : factor, second = turned ? factor : v.part[r];
            return subtract_add(x.part[r] - real_parts(first) * second, -imaginary_parts(first) * swap_parts(second));
        });
}

struct System {
    bool lower, nonunit;
    Index rows;  // of blocks
};

/// `size` and the number n of columns may be constants. With base 0 several columns lie row by row; blocks that fit
/// into registers have only one there.
template <bool bsc, bool one_based, class T, class Int, class Size, class Count>
struct Sweep {
    static constexpr bool one = !std::is_same_v<Count, Index>, row_major = !one_based && !one && !in_registers<T, Size>;

    System system;
    Bsr<T, Int> a;
    Size size;
    Count n;
    Dense<row_major, T> x;

    Index ahead() const { return system.lower ? 6144 : -6144; }

    /// The entry (r, q) of a block.
    ALWAYS_INLINE T entry(const T* block, Index r, Index q) const
    {
        return block[bsc == one_based ? r * size + q : q * size + r];
    }

    /// x_i -= Σ m_rq x_(j + q) for q in a range and a few columns; i and j are rows of x.
    template <class Columns>
    ALWAYS_INLINE void subtract(Columns x, Index i, const T* block, Index r, Index j, Range used) const
    {
        const bool descending = bsc && !one_based && !system.lower;
        auto row = x[i];
        for (Index k = used.begin; k < used.end; ++k) {
            const Index q = descending ? used.begin + used.end - 1 - k : k;
            row = subtract_product<!bsc>(row, entry(block, r, q), x[j + q], !system.lower);
        }
        x.set(i, row);
    }

    /// Solves with the triangle of a diagonal block; a missing one counts as zeros.
    ALWAYS_INLINE void solve(const T* block, Index i) const
    {
        for (Index s = 0; s < size; ++s) {
            const Index r = system.lower ? s : size - 1 - s;
            const Range solved = system.lower ? Range{0, r} : Range{r + 1, size};
            const auto subtract_solved = [&](auto x) ALWAYS_INLINE { subtract(x, i + r, block, r, i, solved); };
            // An empty sum costs a single column less than a branch.
            if (block && (one || s > 0)) for_columns(Range{0, n}, subtract_solved, x);
            const T d = block ? block[r * (size + 1)] : T{};
            if constexpr (row_major)
                divide_row(x.at(i + r, 0), n, d);
            else
                for (Index m = 0; m < n; ++m) {  // a complex number in one piece, or the next load waits for its parts
                    T* const y = x.at(i + r, m);
                    store_rows<1>(y, fill(quotient(*y, d)));
                }
        }
    }

    /// A whole block row: a single column stays in registers until it is solved. By way of memory a sweep takes a
    /// quarter longer. What is left is waiting: backward, all of a row's additions follow the part of x solved last.
    template <Index count>
    ALWAYS_INLINE void solve_row(std::integral_constant<Index, count>, Range others, const T* diagonal, const T* x,
                                 T* x_i) const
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

    /// x_i -= Σ M x_j over blocks of a block row. With base 1 a column sums from zero first.
    ALWAYS_INLINE void gather(Range blocks, Index i) const
    {
        const auto gather_few = [&](auto x) ALWAYS_INLINE {
            for (Index r = 0; r < size; ++r) {
                const auto old = x[i + r];
                auto sum = one_based ? decltype(old){} : old;
                for (Index p = blocks.begin; p < blocks.end; ++p) {
                    const T* values = a.values + p * size * size;
                    const Index j = a.column(p) * size;
                    for (Index q = 0; q < size; ++q)
                        if constexpr (one_based)
                            sum = sum + entry(values, r, q) * x[j + q];
                        else
                            sum = subtract_product<true>(sum, entry(values, r, q), x[j + q], !system.lower);
                }
                x.set(i + r, one_based ? old - sum : sum);
            }
        };
        for_columns(Range{0, n}, gather_few, x);
    }

    /// The same for a single vector, which always sums from zero: eight rows at a time.
    ALWAYS_INLINE void gather_one(Range blocks, Index i) const
    {
        constexpr Index most = 8;
        for (Index first = 0; first < size; first += most) {
            const Index rows = std::min<Index>(size - first, most);
            T sums[most] = {};
            for (Index p = blocks.begin; p < blocks.end; ++p) {
                const T* values = a.values + p * size * size;
                const T* from = x.first + a.column(p) * size;
                if (one_based)
                    for (Index q = 0; q < size; ++q)
                        for (Index r = 0; r < rows; ++r) sums[r] += values[q * size + first + r] * from[q];
                else
                    for (Index r = 0; r < rows; ++r)
                        sums[r] =
                            add_products(sums[r], values + (first + r) * size, from, size, NoFactor(), Order::usual);
            }
            for (Index r = 0; r < rows; ++r) x.first[i + first + r] -= sums[r];
        }
    }

    /// Takes the products with x_i out of the rows of its blocks, nearest to the diagonal first.
    ALWAYS_INLINE void scatter(Range blocks, Index i) const
    {
        const auto scatter_few = [&](auto x) ALWAYS_INLINE {
            for (Index k = blocks.begin; k < blocks.end; ++k) {
                const Index p = system.lower ? k : blocks.begin + blocks.end - 1 - k;
                for (Index r = 0; r < size; ++r)
                    subtract(x, a.column(p) * size + r, a.values + p * size * size, r, i, {0, size});
            }
        };
        for_columns(Range{0, n}, scatter_few, x);
    }

    ALWAYS_INLINE void run() const
    {
        for (Index k = 0; k < system.rows; ++k) {
            const Index i = system.lower ? k : system.rows - 1 - k;
            const Range row = a(i);
            if (bsc && system.lower && row.begin >= row.end) continue;
            const Index place = a.first_not_left(row, i);
            const bool stored = a.is_in_column(row, place, i);
            const bool before = system.lower != bsc;
            const Range others = before ? Range{row.begin, place} : Range{place + stored, row.end};
            const T* diagonal = stored ? a.values + place * size * size : nullptr;
            if constexpr (in_registers<T, Size>) {
                for (Index m = 0; m < n; ++m) {
                    T* const column = x.at(0, m);
                    solve_row(size, others, diagonal, column, column + i * size);
                }
            } else {
                fetch(a.values + row.begin * size * size, (row.end - row.begin) * size * size, ahead());
                if constexpr (!bsc && one) gather_one(others, i * size);
                if constexpr (!bsc && !one) gather(others, i * size);
                if (system.nonunit) solve(diagonal, i * size);
                if constexpr (bsc) scatter(others, i * size);
            }
        }
    }
};

template <bool bsc, bool one_based, class T, class Int>
FLATTEN void solve(const Int* lower, const Int* nonunit, const Int* mb, const Int* n, const Int* lb, const T* val,
                   const Int* indx, const Int* pntrb, const Int* pntre, T* x, const Int* ldx)
{
    if (*mb < 1 || *n < 1 || *lb < 1) return;
    const System system = {*lower != 0, *nonunit != 0, *mb};
    Bsr<T, Int> a(*lb, val, indx, pntrb, pntre, one_based);
    if (!system.lower) a.ahead = -a.ahead;
    const Index columns = *n, ld = columns == 1 ? 0 : *ldx;
    const auto run = [&](auto size, auto n) {
        Sweep<bsc, one_based, T, Int, decltype(size), decltype(n)>{system, a, size, n, {x, ld}}.run();
    };
    const auto run_sized = [&](auto size) {
        if constexpr (in_registers<T, decltype(size)>)
            run(size, columns);
        else if (columns == 1)
            run(size, std::integral_constant<Index, 1>());
        else
            run(a.size, columns);
    };
    if constexpr (!bsc)
        if (columns == 1 || one_based) return with_size(a.size, run_sized);
    run_sized(a.size);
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

#define SWEEP(name, p, Int, bsc, base)                                                \
    ZYN_EXPORT void zyn_spblas_##name(ZYN_BSR_SWEEP(p, Int))                          \
    {                                                                                 \
        solve<bsc, base>(lower, nonunit, mb, n, lb, val, indx, pntrb, pntre, x, ldx); \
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
