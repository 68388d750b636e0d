// C += alpha op(A) B with a matrix in diagonal storage. A stored entry a_i acts in its own place, mirrored in the other
// triangle, or both:
//
//     C_i += a_i B_(i + distance)        C_(i + distance) += a_i B_i
//
// A mirrored diagonal is a transposed one. So every kind of matrix is a list of runs, parts of diagonals as they act,
// and the order of that list is the order of each row's additions.
#pragma once

#include <algorithm>
#include <limits>

#include "base/inline.h"
#include "spblas/rows.h"

namespace zyn::spblas {

/// C_i += ± a_i B_(i + shift) for some rows. values begins with the first one's a_i.
template <class T>
struct Run {
    Range rows;
    Index shift;
    const T* values;
    bool conjugate, negative;
};

/// The dense side of a product.
template <class T>
struct Operands {
    Range columns;
    T alpha;
    Dense<false, const T> b;
    Dense<false, T> c;
};

/// Adds runs over rows that all of them have, for `width` neighbouring columns. A vector gets a (alpha x), a matrix
/// (a alpha) b.
template <bool vector, int count, int width, class T>
void add_runs(const Run<T>* const* runs, Range rows, const Operands<T>& operands, Index column)
{
    using V = Lanes<Real<T>>;
    const Index ldb = operands.b.ld, ldc = operands.c.ld;
    T* c = operands.c.at(rows.begin, column);
    const T *values[count], *b[count];
    V alpha[count], conjugate[count], negative[count];
#pragma GCC unroll 8
    for (int r = 0; r < count; ++r) {
        const Run<T>& run = *runs[r];
        values[r] = run.values + (rows.begin - run.rows.begin);
        b[r] = operands.b.at(rows.begin + run.shift, column);
        conjugate[r] = fill(number<T>(0, run.conjugate ? -0.0 : 0));
        negative[r] = fill<Real<T>>(run.negative ? -0.0 : 0);
        alpha[r] = fill(operands.alpha);
        if constexpr (!Complex<T>) alpha[r] = turn_signs(alpha[r], negative[r]);  // once for all products
    }
    in_steps<T>(rows.end - rows.begin, [&]<Index step>(Index i) ALWAYS_INLINE {
        V sum[width];
#pragma GCC unroll 4
        for (int j = 0; j < width; ++j) sum[j] = load_rows<step>(c + j * ldc + i);
#pragma GCC unroll 8
        for (int r = 0; r < count; ++r) {
            V a = load_rows<step>(values[r] + i);
            if constexpr (Complex<T>) a = turn_signs(a, conjugate[r]);
            if constexpr (!vector) a = times<T>(a, alpha[r]);
#pragma GCC unroll 4
            for (int j = 0; j < width; ++j) {
                V x = load_rows<step>(b[r] + j * ldb + i);
                if constexpr (vector) x = times<T>(alpha[r], x);
                const V term = times<T>(a, x);
                sum[j] += Complex<T> ? turn_signs(term, negative[r]) : term;
            }
        }
#pragma GCC unroll 4
        for (int j = 0; j < width; ++j) store_rows<step>(c + j * ldc + i, sum[j]);
    });
}

/// One reading of an entry serves four columns: a tenth faster than two.
template <bool vector, int count, class T>
void add_columns(const Run<T>* const* runs, Range rows, const Operands<T>& operands)
{
    Index j = operands.columns.begin;
    if constexpr (!vector)
        for (; operands.columns.end - j >= 4; j += 4) add_runs<vector, count, 4>(runs, rows, operands, j);
    for (; j < operands.columns.end; ++j) add_runs<vector, count, 1>(runs, rows, operands, j);
}

/// Collects runs and adds them a strip of rows at a time, three or five runs in one pass over the strip. With five
/// diagonals of a million rows that takes 1.3 ms, without strips 1.6, with all five at once 1.6, and one run a
/// pass 2.8. With 27 diagonals it takes 7.5 ms, and 9.3 never more than three at once. Fetching ahead makes both
/// slower.
template <bool vector, class T>
class Passes {
public:
    explicit Passes(const Operands<T>& operands) : operands(operands) {}
    ~Passes() { add(); }

    void operator()(const Run<T>& run)
    {
        // Short runs go sooner, before most rows lie between their ends: a full matrix of 50 rows takes half the time.
        if (count == most || 16 * count > run.rows.end - run.rows.begin) add();
        runs[count++] = run;
    }

private:
    static constexpr int most = 32;
    static constexpr Index strip = 128;

    /// Between two neighbouring ends of runs all rows take the same ones.
    void add()
    {
        constexpr Index none = std::numeric_limits<Index>::max();
        for (Index row = 0, next; row != none; row = next) {
            const Run<T>* active[most];
            int n = 0;
            next = none;
            for (int r = 0; r < count; ++r) {
                const Range rows = runs[r].rows;
                if (rows.end <= row) continue;
                next = std::min(next, rows.begin > row ? rows.begin : rows.end);
                if (rows.begin <= row) active[n++] = &runs[r];
            }
            if (n == 0) continue;
            for (Range rows = {row, 0}; rows.begin < next; rows.begin = rows.end) {
                rows.end = std::min(next, (rows.begin / strip + 1) * strip);
                int r = 0;
                if constexpr (vector)
                    for (; n - r > 5; r += 5) add_columns<vector, 5>(active + r, rows, operands);
                for (; n - r >= 3; r += 3) add_columns<vector, 3>(active + r, rows, operands);
                if (n - r == 2) add_columns<vector, 2>(active + r, rows, operands);
                if (n - r == 1) add_columns<vector, 1>(active + r, rows, operands);
            }
        }
        count = 0;
    }

    const Operands<T>& operands;
    Run<T> runs[most];
    int count = 0;
};

}  // namespace zyn::spblas
