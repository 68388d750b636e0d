// op(A) X = alpha B and X op(A) = alpha B with a triangular A; X takes the place of B.
//
// Unknown i of a small triangle is x(i) = (b(i) - sum of a(i, k) x(k)) / a(i, i) over the k solved before it. The order
// of that sum is laid down, and differs with the kind of numbers, the side and the option:
//
//     Unknowns are solved in groups. Terms of earlier groups come with rising k, then those of the group itself in the
//     order of solution. With one group for all, each unknown hears of the others as soon as they are known.
#include "base/export.h"
#include "base/quotient.h"
#include "base/sum.h"
#include "blas/level3/blocks.h"
#include "blas/level3/small_triangle.h"
#include "zyn/blas_level3.h"

namespace zyn {
namespace {

/// The sizes decide where sums are cut, and so the last bits of results.
template <class T>
std::array<Level, 3> levels(const TriangularTask<T>& task)
{
    const bool plain = task.op == 'N', plain_upper = plain && task.stored_upper;
    if constexpr (std::is_same_v<T, zyn_c>) {
        if (task.left && !plain_upper) return {{{256, 1024}, {32, 1024}}};
        return {{{256, 1024}, {64, 1024}, {32, 1024}}};
    } else if constexpr (std::is_same_v<T, zyn_z>) {
        if (!task.left) return {{{32, whole}}};
        if (plain) return {{{32, 512}, {16, 512}}};
        return {{{64, whole}, {16, whole}}};
    } else {
        if (!task.left) return {{{256, 1024}, {128, 1024}, {64, 256}}};
        const Index panel = plain_upper ? 1024 : 2048;
        if (std::is_same_v<T, float>) return {{{256, panel}, {64, panel}}};
        if (plain) return {{{64, 1024}, {16, 1024}}};
        return {{{64, whole}, {32, whole}}};
    }
}

/// num / den with squares that need more range than the type has; each part is one division.
template <class Wide, class T>
T divide_in(T num, T den)
{
    const Wide re = den.re, im = den.im, square = re * re + im * im;
    return {static_cast<Real<T>>((num.re * re + num.im * im) / square),
            static_cast<Real<T>>((num.im * re - num.re * im) / square)};
}
inline float divide(float num, float den) { return num / den; }
inline double divide(double num, double den) { return num / den; }
inline zyn_c divide(zyn_c num, zyn_c den) { return divide_in<double>(num, den); }
inline zyn_z divide(zyn_z num, zyn_z den)
{
    return moderate(num) && moderate(den) ? divide_in<double>(num, den) : divide_in<long double>(num, den);
}

template <class T>
class SmallSolve {
    static constexpr bool is_float = std::is_same_v<T, float>, is_double = std::is_same_v<T, double>,
                          single = sizeof(Real<T>) == 4;

    const TriangularTask<T>& task;
    const Index order = task.order();
    const char op = task.op;
    const bool left = task.left, forward = task.forward();

    // The order of sums. The terms are taken from b one by one, otherwise their sum is:
    const bool from_b = Complex<T> ? left && !single : !left || is_double;
    bool divides;   // by the diagonal; otherwise its reciprocals multiply
    bool in_fours;  // systems are solved in fours, and the sums of those left over run differently
    Index group;    // 4 means groups of 4, then 2, then 1
    Joining joining = Joining::complete;

    Factors<T> factors;           // a(i, k), negative where the terms go to b
    T ends[largest_triangle<T>];  // the diagonal or its reciprocals

public:
    explicit SmallSolve(const TriangularTask<T>& task)
        : task(task), factors(task, [&](T x) {
              const T factor = task.op == 'C' ? conj(x) : x;
              return from_b ? -factor : factor;
          })
    {
        const bool plain = op == 'N', conjugate = op == 'C';
        if constexpr (!Complex<T>) {
            divides = left && is_double;
            in_fours = left && is_double && !plain;
            if (left)
                group = is_float ? 4 : plain ? order : order % 2 ? 1 : 2;
            else
                group = plain ? 1 : order;
        } else {
            in_fours = from_b;
            divides = from_b && conjugate;
            group = !left ? 1 : single ? 4 : conjugate && order % 2 ? 1 : 2;
            if (single) {
                const bool imaginary_first = left && !conjugate && !(plain && !task.stored_upper);
                joining = imaginary_first ? Joining::imaginary_real : Joining::real_imaginary;
            }
        }
        if (task.unit) return;
        for (Index i = 0; i < order; ++i) {
            const T x = *task.in_a(i, i), diagonal = conjugate ? conj(x) : x;
            ends[i] = divides ? diagonal : divide(number<T>(1), diagonal);
        }
    }

    void run() const
    {
        const Index systems = task.systems();
        if (!in_fours) return solve(0, 1, systems, true);
        const Index fours = is_double && group == 1 ? 0 : systems / 4 * 4;
        solve(0, 1, fours, true);
        // Where a column's address matters, it is alike for every other column.
        const Index ways = is_double ? 2 : 1;
        for (Index way = 0; way < ways; ++way)
            solve(fours + way, ways, (systems - fours + ways - 1 - way) / ways, false);
    }

private:
    void solve(Index first, Index step, Index count, bool fours) const
    {
        side_by_side(task, first, step, count, [&](auto* x, const T* b) { solve(x, b, fours); });
    }

    template <int registers>
    void solve(Unknown<T, registers>* x, const T* b, bool fours) const
    {
        using U = Unknown<T, registers>;
        const Index step = forward ? 1 : -1;
        for (Index p = 0; p < order; ++p) {
            // Number p in the order of solution; `start` of them belong to earlier groups, from unknown k on.
            const Index i = forward ? p : order - 1 - p, start = group_of(p);
            const Index k = forward ? 0 : order - start, first_of_group = forward ? start : order - 1 - start;
            U sum = from_b ? x[i] : U::all(0);
            if (start > 0)
                add_terms(sum, factors.at(i, k), factors.step, x + k, 1, start, dealing(p, start, k, b, fours),
                          joining);
            add_terms(sum, factors.at(i, first_of_group), factors.step * step, x + first_of_group, step, p - start);
            if (!from_b) each_part(sum, x[i], [](auto s, auto b) { return b - s; });
            if (!task.unit) end(sum, ends[i]);
            x[i] = sum;
        }
    }

    Index group_of(Index p) const
    {
        if (group == order) return 0;
        return group == 4 && p < order / 4 * 4 ? p / 4 * 4 : group == 1 ? p : p / 2 * 2;
    }

    /// How the terms of earlier groups are dealt out. `b` is the first system's column or row.
    Dealing dealing(Index p, Index start, Index k, const T* b, bool fours) const
    {
        const bool in_four = p < order / 4 * 4;
        if constexpr (is_float) {
            if (!left) return {};
            if (op == 'N') return {in_four ? 1 : 2, 2};
            // The group's lowest unknown decides.
            const Index last = in_four ? start + 3 : std::min(start + 1, order - 1);
            return {4, 8, 11, singles_before_boundary(task.factor_of(forward ? start : order - 1 - last, k))};
        } else if constexpr (is_double) {
            if (!left || op == 'N') return {};
            const Index lead = singles_before_boundary(b + k);
            if (group == 2 && fours) return {2, 2, 3, lead};
            return {group == 2 && p == start ? 2 : 4, 8, 9, lead};
        } else {
            return {in_fours && op != 'C' && !fours && order % 2 && p == order - 1 ? 2 : 1, 2};
        }
    }

    template <int registers>
    void end(Unknown<T, registers>& sum, T diagonal) const
    {
        if (!divides) return multiply_by(sum, diagonal);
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
    const auto cuts = levels(task);
    in_blocks(task, cuts.begin(), cuts.end(), [](const TriangularTask<T>& block) { SmallSolve(block).run(); });
    if (late) scale(task.m, task.n, alpha, task.b, task.ldb);
}

}  // namespace
}  // namespace zyn

ZYN_DEFINE_TRIANGULAR(s, trsm, solve)
ZYN_DEFINE_TRIANGULAR(d, trsm, solve)
ZYN_DEFINE_TRIANGULAR(c, trsm, solve)
ZYN_DEFINE_TRIANGULAR(z, trsm, solve)
