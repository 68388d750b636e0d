// y := alpha op(A) x + beta y in the precision of an arithmetic, with one vector x or with a head and a tail.
//
// An element's sum takes its terms one after the other, and in pairs of doubles each term waits for some ten additions.
// So several rows go side by side. Where one of them has no term, it adds 0 · 0, which changes no bit.
#pragma once

#include <algorithm>

#include "base/each.h"
#include "base/lanes.h"
#include "base/vector.h"
#include "xblas/arithmetic.h"

namespace zyn::xblas {

/// How the sums S, or H and T of head and tail, become the new y.
struct Ending {
    bool sums = true;     // otherwise A and x are not read
    bool scales = true;   // alpha S, otherwise S
    bool adds_y = true;   // + beta y, otherwise y is not read
    bool joined = false;  // alpha (H + T), otherwise alpha H + alpha T
};

template <class T, class Arithmetic, int vectors, class Matrix>
class Product {
    using V = decltype(fill(typename Arithmetic::Number()));
    static constexpr int parts = Parts<T>::count, width = lanes<typename Arithmetic::Number>;
    // Registers whose sums don't wait for one another. 200 x 200 doubles in pairs: 123 us with one, 85 with three, 82
    // with four or six.
    static constexpr int registers = 4;
    using Operand = RealOrComplex<V, parts>;
    using Sum = RealOrComplex<typename Arithmetic::template Sum<V>, parts>;

public:
    static constexpr Index rows_at_once = registers * width;

    /// Reads `together` rows, at most rows_at_once, before it writes the first of them.
    void run(Index together) const
    {
        for (Index i = 0; i < matrix.rows; i += together) do_rows(i, std::min(matrix.rows, i + together));
    }

    Matrix matrix;
    const T* a;
    const Vector<const T>* x;
    Vector<T> y;
    T alpha, beta;
    Ending ending;

private:
    /// A number for each row of a register
    template <class Element>
    static Operand of_rows(Element element)
    {
        Operand result;
#pragma GCC unroll 4
        for (int r = 0; r < width; ++r) {
            const T value = element(r);
            result.part[0][r] = real(value);
            if constexpr (parts == 2) result.part[1][r] = imag(value);
        }
        return result;
    }

    static auto term(const Operand& a, const Operand& b)
    {
        return product(a, b, [](V a, V b) { return Arithmetic::product(a, b); });
    }

    /// Adds the terms of columns j … stop - 1, which all rows have; along a band each row begins `slant` columns after
    /// the one above. Lanes after the last row repeat it.
    template <int count, int slant = 0>
    FLATTEN void add_run(Sum (*sum)[vectors], Index i, Index end, Index j, Index stop) const
    {
        const T* from = a + matrix.place(i, j);
        const Index row_step = matrix.place(i + 1, j + slant) - matrix.place(i, j);
        const Index column_step = matrix.place(i, j + 1) - matrix.place(i, j);
        const typename Arithmetic::Number sign = matrix.conjugates(i, j) ? -1 : 1;
        const auto row = [&](Index r) ALWAYS_INLINE { return count == 1 ? std::min(r, end - 1 - i) : r; };
        const auto elements = [&](int g) ALWAYS_INLINE {
            if constexpr (count > 1 && std::is_same_v<T, typename Arithmetic::Number>)
                if (row_step == 1) return Operand{{load(from + g * width)}};  // neighbours in memory
            return of_rows([&](int r) ALWAYS_INLINE { return from[row(g * width + r) * row_step]; });
        };
        // Copies that no store can reach stay in registers: 200 x 200 plain doubles take 5 us instead of 16.
        Sum own[count][vectors];
        each<count>([&](auto g) ALWAYS_INLINE { each<vectors>([&](auto v) ALWAYS_INLINE { own[g][v] = sum[g][v]; }); });
        for (; j < stop; ++j, from += column_step)
            each<vectors>([&](auto v) ALWAYS_INLINE {
                const auto factors = [&](int g) ALWAYS_INLINE {
                    return of_rows([&](int r) ALWAYS_INLINE { return x[v][j + slant * (g * width + r)]; });
                };
                const Operand first = factors(0);
                each<count>([&](auto g) ALWAYS_INLINE {
                    Operand element = elements(g);
                    if constexpr (parts == 2) element.part[1] *= sign;
                    own[g][v] = own[g][v] + term(element, slant == 0 ? first : factors(g));
                });
            });
        each<count>([&](auto g) ALWAYS_INLINE { each<vectors>([&](auto v) ALWAYS_INLINE { sum[g][v] = own[g][v]; }); });
    }

    /// Adds the terms of column j for those of a register's rows before `end` that have one.
    void add_column(Sum (&sum)[vectors], Index i, Index end, Index j) const
    {
        const auto add = [&](auto has, auto product) {
            const Operand element = of_rows([&](int r) {
                if (!has(i + r)) return T{};
                const T value = a[matrix.place(i + r, j)];
                return matrix.conjugates(i + r, j) ? conj(value) : value;
            });
            for (int v = 0; v < vectors; ++v)
                sum[v] = sum[v] + product(element, of_rows([&](int r) { return has(i + r) ? x[v][j] : T{}; }));
        };
        add(
            [&](Index row) {
                return row < end && j >= matrix.begin(row) && j < matrix.end(row) &&
                       !(matrix.real_diagonal && row == j);
            },
            term);
        if constexpr (Matrix::real_diagonal)  // whatever is stored as its imaginary part
            add([&](Index row) { return row < end && row == j; },
                [](const Operand& a, const Operand& b) {
                    return Sum{{Arithmetic::product(a.part[0], b.part[0]), Arithmetic::product(a.part[0], b.part[1])}};
                });
    }

    /// Adds the terms of columns j … stop - 1 to the sums of `count` registers. Where their rows don't all have the
    /// same columns, each register goes alone.
    template <int count>
    void add_terms(Sum (*sum)[vectors], Index i, Index end, Index j, Index stop) const
    {
        const bool full = i + count * width <= end;
        const Index last = full ? i + count * width - 1 : end - 1;
        j = std::max(j, matrix.begin(i));
        stop = std::min(stop, matrix.end(last));
        const auto run_end = [&](Index j) { return full || count == 1 ? std::min(stop, matrix.run(i, last, j)) : j; };
        while (j < stop) {
            Index next = run_end(j);
            if (next > j) {
                add_run<count>(sum, i, end, j, next);
            } else if constexpr (count == 1) {
                add_column(sum[0], i, end, next++);
            } else {
                do ++next;
                while (next < stop && run_end(next) == next);
                for (int g = 0; g < count && i + g * width < end; ++g)
                    add_terms<1>(sum + g, i + g * width, end, j, next);
            }
            j = next;
        }
    }

    void do_rows(Index i, Index end) const
    {
        Sum sum[registers][vectors];
        if (ending.sums) {
            if (end - i == rows_at_once && matrix.slants(i, end - 1))
                add_run<registers, 1>(sum, i, end, matrix.begin(i), matrix.end(i));
            else
                add_terms<registers>(sum, i, end, 0, matrix.columns);
        }
        for (int g = 0; g < registers && i + g * width < end; ++g) finish(sum[g], i + g * width, end);
    }

    void finish(const Sum (&sum)[vectors], Index i, Index end) const
    {
        const auto scaled = [&](const Sum& sum) {
            if (!ending.scales) return sum;
            return product(sum, of_rows([&](int) { return alpha; }), [](auto s, V w) { return s * w; });
        };
        Sum result;
        if (ending.sums) {
            if constexpr (vectors == 1)
                result = scaled(sum[0]);
            else
                result = ending.joined ? scaled(sum[0] + sum[1]) : scaled(sum[0]) + scaled(sum[1]);
        }
        if (ending.adds_y) {
            const Sum old =
                term(of_rows([&](int r) { return i + r < end ? y[i + r] : T{}; }), of_rows([&](int) { return beta; }));
            result = ending.sums ? result + old : old;
        }
        for (Index r = 0; r < std::min<Index>(width, end - i); ++r) {
            Real<T> part[2] = {};
            for (int p = 0; p < parts; ++p) part[p] = static_cast<Real<T>>(Arithmetic::rounded(result.part[p])[r]);
            y[i + r] = number<T>(part[0], part[1]);
        }
    }
};

}  // namespace zyn::xblas
