// B := alpha op(A) B and B := alpha B op(A) with a triangular A.
//
// In a small triangle element i becomes a sum over the elements on one side of it. Its order is laid down: first comes
// D, the term of the diagonal, or the other terms are added up and meet it at the end. They come in the order of their
// distance from the diagonal, with a few exceptions:
//
//     real numbers, A on the left     as for dot products of pairs of rows, over the lanes of registers
//     complex numbers                 rows in groups of four, from the side where they are longest; the few others are
//                                     short and have rules of their own
#include <string_view>

#include "base/export.h"
#include "base/sum.h"
#include "blas/level3/blocks.h"
#include "blas/level3/small_triangle.h"
#include "zyn/blas_level3.h"

namespace zyn {
namespace {

/// The sizes decide where sums are cut, and so the last bits of results. The last row of each table is for the options
/// that are not named.
struct Cuts {
    std::string_view options;  // side, uplo, op
    Level levels[3];
};

constexpr Cuts cuts_of(float, std::string_view options)
{
    for (const Cuts& cuts : {
             Cuts{"LUN", {{512, 1024}, {256, 512}, {128, 128}}},
             Cuts{"LLN", {{512, 1024}, {256, 512}, {128, 256}}},
             Cuts{"LUT", {{512, 1024}, {256, 256}, {64, 256}}},
             Cuts{"LLT", {{256, 1024}, {128, 256}}},
             Cuts{"RLT", {{256, 512}, {64, 128}, {8, 64}}},
         })
        if (cuts.options == options) return cuts;
    return {"", {{128, 1024}, {64, 512}, {8, 64}}};
}
constexpr Cuts cuts_of(double, std::string_view options)
{
    const bool plain = options[2] == 'N';
    if (options[0] == 'R') return {"", {{128, 1024}, {64, 128}, {plain ? 8 : 16, 32}}};
    if (plain) return {"", {{256, 2048}, {128, 512}}};
    if (options[1] == 'U') return {"", {{256, 1024}, {128, 512}, {64, 128}}};
    return {"", {{512, 1024}, {64, 512}}};
}
constexpr Cuts cuts_of(zyn_c, std::string_view options)
{
    for (const Cuts& cuts : {
             Cuts{"LUT", {{256, 1024}, {64, 1024}, {32, 1024}}},
             Cuts{"LUC", {{256, 1024}, {64, 1024}, {32, 1024}}},
             Cuts{"LLC", {{128, 1024}, {64, 1024}, {32, 1024}}},
             Cuts{"RLN", {{128, 1024}, {64, 1024}, {16, 256}}},
             Cuts{"RUT", {{128, 1024}, {32, 1024}, {16, 1024}}},
             Cuts{"RLT", {{128, 1024}, {32, 1024}, {16, 1024}}},
             Cuts{"RUC", {{256, 1024}, {64, 1024}, {16, 1024}}},
         })
        if (cuts.options == options) return cuts;
    if (options[0] == 'R') return {"", {{128, 1024}, {64, 1024}, {16, 1024}}};
    return {"", {{256, 1024}, {128, 1024}, {32, 1024}}};
}
constexpr Cuts cuts_of(zyn_z, std::string_view options)
{
    for (const Cuts& cuts : {
             Cuts{"LUT", {{128, 1024}, {64, 256}}},
             Cuts{"LUC", {{128, 1024}, {32, 512}}},
             Cuts{"LLC", {{128, 1024}, {32, 1024}}},
             Cuts{"RUT", {{64, 1024}, {32, 512}}},
             Cuts{"RUC", {{64, 1024}, {32, 512}}},
         })
        if (cuts.options == options) return cuts;
    return {"", {{128, options[0] == 'R' ? 1024 : 512}, {32, 256}}};
}

template <class T>
class SmallMultiply {
    static constexpr bool single = std::is_same_v<T, zyn_c>;

    const TriangularTask<T>& task;
    const Index order = task.order();
    const char op = task.op;
    const bool left = task.left, unit = task.unit, ahead = task.looks_ahead();
    Factors<T> factors;
    T diagonal[largest_triangle<T>];

public:
    explicit SmallMultiply(const TriangularTask<T>& task)
        : task(task), factors(task, Complex<T> ? op == 'C' : !left && !is_one(task.factor), copy_of(task))
    {
        const auto copy = copy_of(task);
        for (Index i = 0; i < order; ++i) diagonal[i] = copy(unit ? number<T>(1) : *task.in_a(i, i));
    }

    void run() const
    {
        const Index systems = task.systems();
        if constexpr (Complex<T>) {
            const Index fours = systems / 4 * 4;
            run(0, task.step(), fours, true);
            run(fours, task.step(), systems - fours, left);
        } else if (!left) {
            run(0, task.step(), systems, true);
        } else {
            if (task.factor != 1) scale(task.m, task.n, task.factor, task.b, task.ldb);
            const Index pairs = systems / 2 * 2;
            // The address of a pair's first column matters. Floats with an odd ldb: every other pair is alike.
            if (sizeof(T) == 8 || task.ldb % 2 == 0 || op == 'N')
                run(0, task.ldb, pairs, true);
            else
                for (const Index first : {0, 2})
                    run(first, EveryOtherPair{task.ldb}, (pairs + 2 - first) / 4 * 2, true);
            run(pairs, task.ldb, systems - pairs, false);
        }
    }

private:
    /// Real numbers on the right bring alpha with A, on the left with B, complex ones multiply the finished sum.
    static auto copy_of(const TriangularTask<T>& task)
    {
        if constexpr (Complex<T>)
            return [conjugated = task.op == 'C'](T x) { return conjugated ? conj(x) : x; };
        else
            return [factor = task.left ? 1 : task.factor](T x) { return factor * x; };
    }

    /// `whole_group`: these systems make fours, or pairs. The first one's address decides for all.
    template <class Step>
    void run(Index first, Step system, Index count, bool whole_group) const
    {
        side_by_side(task, first, system, count, [&](auto* x, const T*) {
            for (Index p = 0; p < order; ++p) {
                // Element i is replaced when no other needs it any more.
                const Index i = ahead ? p : order - 1 - p, terms = order - 1 - p;
                if constexpr (!Complex<T>)
                    left ? real_left(x, i, terms, whole_group, task.in_b(0, first)) : real_right(x, i, terms);
                else
                    left ? complex_left(x, i, terms) : complex_right(x, i, terms, whole_group);
            }
        });
    }

    /// `count` terms of element i, without the `skip` nearest to the diagonal, away from it.
    template <class U>
    void outward(U& sum, const U* x, Index i, Index skip, Index count, const Dealing& dealing = {},
                 Joining joining = Joining::complete) const
    {
        const Index step = ahead ? 1 : -1, k = i + (skip + 1) * step;
        add_terms(sum, factors.at(i, k), factors.step * step, x + k, step, count, dealing, joining);
    }

    /// The outermost `count` terms of element i with rising k.
    template <class U>
    void rising(U& sum, const U* x, Index i, Index count, const Dealing& dealing = {}) const
    {
        const Index k = ahead ? order - count : 0;
        add_terms(sum, factors.at(i, k), factors.step, x + k, 1, count, dealing);
    }

    template <class U>
    void real_right(U* x, Index i, Index terms) const
    {
        multiply_by(x[i], diagonal[i]);
        if (task.stored_upper && op == 'N')
            rising(x[i], x, i, terms);
        else
            outward(x[i], x, i, 0, terms);
    }

    template <class U>
    ALWAYS_INLINE void real_left(U* x, Index i, Index terms, bool pair, const T* deciding) const
    {
        constexpr int size = lanes<Real<T>>;
        const bool plain = op == 'N';
        // The first row of each two visited takes the other's term with the diagonal's.
        const bool first = terms % 2 == (order - 1) % 2;
        const Index partner = first && terms > 0 ? 1 : 0, others = terms - partner, k = ahead ? order - others : 0;
        const Index lead = plain ? -k & (size - 1) : singles_before_boundary(deciding + k);
        if (!unit) multiply_by(x[i], diagonal[i]);
        outward(x[i], x, i, 0, partner);
        if (pair)
            rising(x[i], x, i, others, {.chains = size, .step = size, .least = 2 * size - 1, .lead = lead});
        else
            rising(x[i], x, i, others,
                   {.chains = ahead == first ? size : 2 * size,
                    .step = 8,
                    .least = plain && !ahead ? 8 : size + 7,
                    .lead = lead});
    }

    template <int registers>
    void complex_right(Unknown<T, registers>* x, Index i, Index terms, bool fours) const
    {
        if (!unit) multiply_by(x[i], diagonal[i]);
        const bool by_parts = single && (op == 'N' || (op == 'C' && unit));
        const Joining joining = !by_parts ? Joining::complete
                                : fours   ? Joining::imaginary_real
                                          : Joining::real_imaginary;
        outward(x[i], x, i, 0, terms, {.chains = fours || by_parts || op == 'C' ? 1 : 2, .step = 2}, joining);
        multiply_by(x[i], task.factor);
    }

    template <int registers>
    void complex_left(Unknown<T, registers>* x, Index i, Index terms) const
    {
        using U = Unknown<T, registers>;
        const bool grouped = terms >= order % 4;
        const Index inner = (terms - order % 4) % 4, outer = terms - inner;  // terms of the group, and of others
        const auto start = [](bool from_zero) { return U::all(from_zero ? 0.0 : -0.0); };  // -0 + x is x, to the sign
        U& to = x[i];
        if (single && op == 'C' && grouped) {
            U sum = start(inner == 0);
            outward(sum, x, i, 0, terms, {}, Joining::real_imaginary);
            multiply_by(sum, task.factor);
            multiply_by(to, unit ? task.factor : diagonal[i] * task.factor);
            return each_part(to, sum, std::plus());
        }
        if (!unit) multiply_by(to, diagonal[i]);
        if (!grouped && ahead) {
            const Index parted = single && op == 'C' && terms > 0 ? 1 : 0;
            outward(to, x, i, 0, parted, {}, Joining::real_imaginary);
            outward(to, x, i, parted, terms - parted);
        } else if (single && op == 'T' && grouped) {
            // How the terms of other groups are dealt out depends on A's address at the group's longest row.
            const Index longest = ahead ? i + inner - 3 : i - inner + 3, k = ahead ? order - outer : 0;
            const Index lead = outer ? singles_before_boundary(task.factor_of(longest, k)) : 0;
            U sum = start(inner == 0 && (outer < 3 || lead == 0));
            outward(sum, x, i, 0, inner);
            rising(sum, x, i, outer, {.chains = 2, .step = 2, .least = 3, .lead = lead});
            each_part(to, sum, std::plus());
        } else {
            U sum = start(single && (grouped ? inner == 0 : terms == 0));
            outward(sum, x, i, 0, terms);
            each_part(to, sum, std::plus());
        }
        multiply_by(to, task.factor);
    }
};

template <class T>
void multiply(const TriangularTask<T>& task)
{
    const Cuts& cuts = by_options<[](std::string_view options) { return cuts_of(T(), options); }>(task);
    by_blocks(task, std::begin(cuts.levels), std::end(cuts.levels),
              [](const TriangularTask<T>& block) { SmallMultiply(block).run(); });
}

}  // namespace
}  // namespace zyn

ZYN_DEFINE_TRIANGULAR(s, trmm, multiply)
ZYN_DEFINE_TRIANGULAR(d, trmm, multiply)
ZYN_DEFINE_TRIANGULAR(c, trmm, multiply)
ZYN_DEFINE_TRIANGULAR(z, trmm, multiply)
