// op(A) X = alpha B and X op(A) = alpha B with a triangular A; X takes the place of B.
//
// Unknown i of a small triangle is x(i) = (b(i) - sum of a(i, k) x(k)) / a(i, i) over the k solved before it. The order
// of that sum is laid down, and differs with the kind of numbers, the side and the option:
//
//     Unknowns are solved in groups. Terms of earlier groups come with rising k, then those of the group itself in the
//     order of solution. With one group for all, each unknown hears of the others as soon as they are known.
//
// SmallSolve does it for any number of systems side by side. One to four systems would leave most lanes idle, and few
// columns with A on the right need no copies: they have quicker ways with the same bits.
#include <algorithm>
#include <string_view>

#include "base/export.h"
#include "base/quotient.h"
#include "base/sum.h"
#include "blas/level2/gemv.h"
#include "blas/level3/blocks.h"
#include "blas/level3/small_triangle.h"
#include "zyn/blas_level3.h"

namespace zyn {
namespace {

enum class Groups { all, single, pairs, pairs_if_even, fours };  // an odd order has no pairs in the fourth case

/// The order of sums, and so the last bits of results.
struct Plan {
    Level levels[3];  // where sums are cut
    Groups groups;
    bool from_b = true;     // the terms are taken from b one by one, otherwise their sum is
    bool divides = false;   // by the diagonal; otherwise its reciprocals multiply
    bool in_fours = false;  // systems are solved in fours, and the sums of those left over run differently
    Joining joining = Joining::complete;
};

/// The options are side, uplo and op, say "LUN".
template <class R>
constexpr Plan plan_of(R, std::string_view options)
{
    const bool plain = options[2] == 'N';
    if (options[0] == 'R')
        return {.levels = {{256, 1024}, {128, 1024}, {64, 256}}, .groups = plain ? Groups::single : Groups::all};
    if (std::is_same_v<R, float>) {
        const Index panel = options == "LUN" ? 1024 : 2048;
        return {.levels = {{256, panel}, {64, panel}}, .groups = Groups::fours, .from_b = false};
    }
    if (plain) return {.levels = {{64, 1024}, {16, 1024}}, .groups = Groups::all, .divides = true};
    return {.levels = {{64, whole}, {32, whole}}, .groups = Groups::pairs_if_even, .divides = true, .in_fours = true};
}
constexpr Plan plan_of(zyn_c, std::string_view options)
{
    Plan plan = {.levels = {{256, 1024}, {64, 1024}, {32, 1024}}, .groups = Groups::single, .from_b = false};
    plan.joining = Joining::real_imaginary;
    if (options[0] == 'R') return plan;
    plan.groups = Groups::fours;
    if (options != "LUN") plan.levels[1] = {32, 1024}, plan.levels[2] = {};
    if (options != "LLN" && options[2] != 'C') plan.joining = Joining::imaginary_real;
    return plan;
}
constexpr Plan plan_of(zyn_z, std::string_view options)
{
    if (options[0] == 'R') return {.levels = {{32, whole}}, .groups = Groups::single, .from_b = false};
    if (options[2] == 'N') return {.levels = {{32, 512}, {16, 512}}, .groups = Groups::pairs, .in_fours = true};
    const bool divides = options[2] == 'C';
    return {.levels = {{64, whole}, {16, whole}},
            .groups = divides ? Groups::pairs_if_even : Groups::pairs,
            .divides = divides,
            .in_fours = true};
}

/// How many unknowns are solved together; 4 means groups of 4, then 2, then 1.
constexpr Index group_size(Groups groups, Index order)
{
    switch (groups) {
        case Groups::all:
            return order;
        case Groups::single:
            return 1;
        case Groups::pairs:
            return 2;
        case Groups::pairs_if_even:
            return order % 2 ? 1 : 2;
        default:
            return 4;
    }
}

/// Where the group of the unknown that is solved as number p begins.
constexpr Index group_of(Index p, Index group, Index order)
{
    if (group == order) return 0;
    return group == 4 && p < order / 4 * 4 ? p / 4 * 4 : group == 1 ? p : p / 2 * 2;
}

/// Few unknowns of few systems, one system after the other: a fifth of the time that lanes take for the smallest ones.
/// So few terms come in the same order however they are dealt out.
constexpr Index few = 4;
template <class T>
void substitute(const TriangularTask<T>& task, const Plan& plan)
{
    const Index order = task.order(), group = group_size(plan.groups, order), last = order - 1;
    const Index across = task.left ? 1 : task.ldb;
    const bool forward = task.forward();
    const auto in_op = [&](const T* x) { return task.op == 'C' ? conj(*x) : *x; };
    T ends[few];
    for (Index i = 0; i < order && !task.unit; ++i) {
        const T diagonal = in_op(task.in_a(i, i));
        ends[i] = plan.divides ? diagonal : divide(number<T>(1), diagonal);
    }
    for (Index j = 0; j < task.systems(); ++j) {
        T* const x = task.in_b(0, j);
        for (Index p = 0; p < order; ++p) {
            const Index i = forward ? p : last - p, start = group_of(p, group, order);
            T& unknown = x[i * across];
            T sum = plan.from_b ? unknown : T();
            for (Index q = 0; q < p; ++q) {
                const Index k = forward ? q : q < start ? order - start + q : last - q;
                const T factor = in_op(task.factor_of(i, k)), other = x[k * across];
                if constexpr (std::is_same_v<T, zyn_c>)
                    if (q < start) {  // joins part by part
                        const float one = other.im * factor.re, two = other.re * factor.im;
                        const bool real_first = plan.joining == Joining::real_imaginary;
                        sum.re = sum.re + other.re * factor.re - other.im * factor.im;
                        sum.im = real_first ? sum.im + one + two : sum.im + two + one;
                        continue;
                    }
                sum = plan.from_b ? sum - factor * other : sum + factor * other;
            }
            if (!plan.from_b) sum = unknown - sum;
            unknown = task.unit ? sum : plan.divides ? divide(sum, ends[i]) : sum * ends[i];
        }
    }
}

/// Whether an unknown's terms come in the order of solution.
constexpr bool as_solved(const Plan& plan, bool forward)
{
    return plan.from_b && (plan.groups == Groups::all || (plan.groups == Groups::single && forward));
}

/// One or two systems of real numbers, as_solved: each unknown goes to all that wait for it. They are lanes then, and
/// no sum waits for itself: a third of the time for 64 unknowns.
template <class T>
void solve_ahead(const TriangularTask<T>& task, const Plan& plan)
{
    const Index order = task.order(), across = task.left ? 1 : task.ldb;
    const bool forward = task.forward(), contiguous = task.left == (task.op == 'N');
    T reciprocals[largest_triangle<T>];
    for (Index i = 0; i < order && !task.unit && !plan.divides; ++i) reciprocals[i] = 1 / *task.in_a(i, i);
    for (Index j = 0; j < task.systems(); ++j) {
        T* const b = task.in_b(0, j);
        T x[largest_triangle<T>];
        for (Index i = 0; i < order; ++i) x[i] = b[i * across];
        for (Index p = 0; p < order; ++p) {
            const Index i = forward ? p : order - 1 - p, first = forward ? i + 1 : 0, last = forward ? order : i;
            if (!task.unit) x[i] = plan.divides ? x[i] / *task.in_a(i, i) : x[i] * reciprocals[i];
            const T now = x[i], *const factors = task.factor_of(0, i);
            if (contiguous)
                for (Index k = first; k < last; ++k) x[k] -= factors[k] * now;
            else
                for (Index k = first; k < last; ++k) x[k] -= factors[k * task.lda] * now;
        }
        for (Index i = 0; i < order; ++i) b[i * across] = x[i];
    }
}

/// Few real columns with A on the right: an unknown is a column of B, and a product takes from it those solved before.
/// Two take a quarter of the time, 12 take 0.6. More could take longer where columns lie 4 KB apart.
constexpr Index few_columns = 12;
template <class T>
void solve_few_columns(const TriangularTask<T>& task, const Plan& plan)
{
    const Index order = task.order(), systems = task.systems(), last = order - 1;
    const bool forward = task.forward();
    const Index step = forward || plan.groups == Groups::single ? 1 : -1;  // from term to term
    T factors[few_columns];
    for (Index p = 0; p < order; ++p) {
        const Index i = forward ? p : last - p, first = forward ? 0 : step > 0 ? i + 1 : last;
        T* const x = task.in_b(i, 0);
        for (Index q = 0; q < p; ++q) factors[q] = *task.factor_of(i, first + q * step);
        if (p > 0) level2::gemv('N', systems, p, T(-1), task.in_b(first, 0), step * task.ldb, factors, 1, T(1), x, 1);
        if (task.unit) continue;
        const T reciprocal = 1 / *task.in_a(i, i);
        for (Index j = 0; j < systems; ++j) x[j] *= reciprocal;
    }
}

template <class T>
class SmallSolve {
    static constexpr bool is_float = std::is_same_v<T, float>, is_double = std::is_same_v<T, double>,
                          single = sizeof(Real<T>) == 4;

    const TriangularTask<T>& task;
    const Plan& plan;
    const Index order = task.order();
    const char op = task.op;
    const bool left = task.left, forward = task.forward(), from_b = plan.from_b;
    const Index group = group_size(plan.groups, order);

    Factors<T> factors;           // a(i, k), negative where the terms go to b
    T ends[largest_triangle<T>];  // the diagonal or its reciprocals

public:
    SmallSolve(const TriangularTask<T>& task, const Plan& plan)
        : task(task),
          plan(plan),
          factors(task, from_b || op == 'C', [sign = Real<T>(from_b ? -1 : 1), conjugated = op == 'C'](T x) {
              return sign * (conjugated ? conj(x) : x);
          })
    {
        if (task.unit) return;
        for (Index i = 0; i < order; ++i) {
            const T x = *task.in_a(i, i), diagonal = op == 'C' ? conj(x) : x;
            ends[i] = plan.divides ? diagonal : divide(number<T>(1), diagonal);
        }
    }

    void run() const
    {
        const Index systems = task.systems();
        if (!plan.in_fours) return solve(0, 1, systems, true);
        const Index fours = is_double && group == 1 ? 0 : systems / 4 * 4;
        solve(0, 1, fours, true);
        // Where a column's address matters, it is alike for every other column, with an even ldb for all.
        const Index ways = is_double && task.ldb % 2 ? 2 : 1;
        for (Index way = 0; way < ways; ++way)
            solve(fours + way, ways, (systems - fours + ways - 1 - way) / ways, false);
    }

private:
    void solve(Index first, Index step, Index count, bool fours) const
    {
        side_by_side(task, first, step * task.step(), count, [&](auto* x, const T* b) { solve(x, b, fours); });
    }

    /// An unknown U of several systems, or of one.
    template <class U>
    void solve(U* x, const T* b, bool fours) const
    {
        const Index step = forward ? 1 : -1;
        for (Index p = 0; p < order; ++p) {
            // Number p in the order of solution; `start` of them belong to earlier groups, from unknown k on.
            const Index i = forward ? p : order - 1 - p, start = group_of(p, group, order);
            const Index k = forward ? 0 : order - start, first_of_group = forward ? start : order - 1 - start;
            U sum = from_b ? x[i] : zeros<U>;  // U() becomes a slow instruction: up to 1.7 times as long
            if (start > 0)
                add_terms(sum, factors.at(i, k), factors.step, x + k, 1, start, dealing(p, start, k, b, fours),
                          plan.joining);
            add_terms(sum, factors.at(i, first_of_group), factors.step * step, x + first_of_group, step, p - start);
            if (!from_b) each_part(sum, x[i], [](auto s, auto b) { return b - s; });
            if (!task.unit) end(sum, ends[i]);
            x[i] = sum;
        }
    }

    /// How the terms of earlier groups are dealt out. `b` is the first system's column or row.
    Dealing dealing(Index p, Index start, Index k, const T* b, bool fours) const
    {
        const bool in_four = p < order / 4 * 4;
        if constexpr (is_float) {
            if (!left) return {};
            if (op == 'N') return {.chains = in_four ? 1 : 2, .step = 2};
            // The group's lowest unknown decides.
            const Index last = in_four ? start + 3 : std::min(start + 1, order - 1);
            const Index lead = singles_before_boundary(task.factor_of(forward ? start : order - 1 - last, k));
            return {.chains = 4, .step = 8, .least = 11, .lead = lead};
        } else if constexpr (is_double) {
            if (!left || op == 'N') return {};
            const Index lead = singles_before_boundary(b + k);
            if (group == 2 && fours) return {.chains = 2, .step = 2, .least = 3, .lead = lead};
            return {.chains = group == 2 && p == start ? 2 : 4, .step = 8, .least = 9, .lead = lead};
        } else {
            const bool alone = plan.in_fours && op != 'C' && !fours && order % 2 && p == order - 1;
            return {.chains = alone ? 2 : 1, .step = 2};
        }
    }

    template <class U>
    void end(U& sum, T diagonal) const
    {
        if (!plan.divides) return multiply_by(sum, diagonal);
        if constexpr (std::is_same_v<U, T>)
            sum /= diagonal;
        else
            for (int i = 0; i < sum.width; ++i)
                if constexpr (!Complex<T>)
                    sum.part[0][i] /= fill(diagonal);
                else
                    for (int l = 0; l < lanes<Real<T>>; ++l) {
                        const T x = divide(T{sum.part[0][i][l], sum.part[1][i][l]}, diagonal);
                        sum.part[0][i][l] = x.re;
                        sum.part[1][i][l] = x.im;
                    }
    }
};

template <class T>
void solve(TriangularTask<T> task)
{
    const T alpha = task.factor;
    // Complex numbers in double precision take alpha at the end when A stands on the right, and then even 1.
    const bool late = std::is_same_v<T, zyn_z> && !task.left;
    if (!late && !is_one(alpha)) scale(task.m, task.n, alpha, task.b, task.ldb);
    task.solve = true;
    task.factor = number<T>(-1);
    const Plan& plan = by_options<[](std::string_view options) { return plan_of(T(), options); }>(task);
    const auto solve_block = [&](const TriangularTask<T>& block) {
        if (block.order() <= few && block.systems() <= few) return substitute(block, plan);
        if constexpr (!Complex<T>) {
            if (!block.left && block.order() <= few_columns && 2 * block.order() <= block.systems())
                return solve_few_columns(block, plan);
            if (block.systems() <= 2 && as_solved(plan, block.forward())) return solve_ahead(block, plan);
        }
        SmallSolve(block, plan).run();
    };
    if (task.order() <= few)
        solve_block(task);
    else
        by_blocks(task, std::begin(plan.levels), std::end(plan.levels), solve_block);
    if (late) scale(task.m, task.n, alpha, task.b, task.ldb);
}

}  // namespace
}  // namespace zyn

ZYN_DEFINE_TRIANGULAR(s, trsm, solve)
ZYN_DEFINE_TRIANGULAR(d, trsm, solve)
ZYN_DEFINE_TRIANGULAR(c, trsm, solve)
ZYN_DEFINE_TRIANGULAR(z, trsm, solve)
