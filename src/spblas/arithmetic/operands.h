// What sums and products of sparse matrices share: requests, operands and how a product enters a sum.
#pragma once

#include <limits>

#include "serv/work_buffer.h"
#include "spblas/counting_sort.h"
#include "spblas/dense.h"

namespace zyn::spblas {

/// The whole result in one call, or its two halves: the first call counts the entries, the second one fills them in.
enum Request : Index { at_once, counting, filling };

/// How each product enters a sum. Callers compare bits.
struct PartByPart {  // a complex product's two terms are added one after the other; the first product stands alone
    template <class T>
    static constexpr T start = number<T>(Real<T>(-0.0), Real<T>(-0.0));
    template <class T>
    static T add(T sum, T a, T b)
    {
        if constexpr (Complex<T>)
            return {a.re * b.re + sum.re - a.im * b.im, a.im * b.re + sum.im + a.re * b.im};
        else
            return sum + a * b;
    }
};
struct Whole {  // from +0
    template <class T>
    static constexpr T start = T();
    template <class T>
    static T add(T sum, T a, T b)
    {
        return sum + a * b;
    }
};

/// Compressed rows whose columns and positions count from 1.
template <class T, class Int>
struct Rows {
    T* values;
    Int* columns;
    const Int* starts;

    /// Where the entries of row i lie; both count from 0.
    Range operator()(Index i) const { return {starts[i] - Index(1), starts[i + 1] - Index(1)}; }
};

/// How many entries a result may have: its positions count from 1, and the last one is behind all entries.
template <class Int>
Index capacity(Int nzmax)
{
    return std::min<Int>(nzmax, std::numeric_limits<Int>::max() - 1);
}

/// Only complex routines read their argument conj.
template <class T, class Int>
bool wants_conjugate(const Int* conj)
{
    return Complex<T> && *conj != 0;
}

/// Room for the transpose of a matrix with m rows and n columns, false where there is no memory.
template <class T, class Int>
class Transposed {
public:
    Transposed(Index m, Index n, const Int* starts)
        : m(m), n(n), entries(count(m, starts)), buffer(entries * (sizeof(T) + sizeof(Int)) + (n + 1) * sizeof(Int))
    {
    }
    explicit operator bool() const { return static_cast<bool>(buffer); }

    /// Entries outside the columns are left out. Without values only the pattern counts.
    Rows<const T, const Int> of(const T* values, const Int* columns, const Int* starts, bool conjugate)
    {
        T* const to = static_cast<T*>(buffer.get());
        Int* const to_columns = reinterpret_cast<Int*>(to + entries);
        Int* const to_starts = to_columns + entries;
        transpose<T, Int>(m, n, {values, columns, starts, 1}, {values ? to : nullptr, to_columns, to_starts, 1});
        if constexpr (Complex<T>)
            for (T* x = to; values && conjugate && x < to + to_starts[n] - 1; ++x) x->im = 0 - x->im;
        return {to, to_columns, to_starts};
    }

private:
    /// Rounded up, so that the arrays that follow are aligned.
    static Index count(Index m, const Int* starts)
    {
        Index sum = 0;
        for (Index i = 0; i < m; ++i) sum += std::max<Index>(Index(starts[i + 1]) - starts[i], 0);
        return (sum + 3) / 4 * 4;
    }

    const Index m, n, entries;
    const WorkBuffer buffer;
};

}  // namespace zyn::spblas
