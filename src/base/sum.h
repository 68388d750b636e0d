// Sums whose order is part of the interface: callers compare bits across threads, ranges and index widths.
//
// Terms go to the lanes of A registers side by side. At the end the registers are added in turn onto the first one,
// then its lanes meet. Where a row goes, and what is left over, is the caller's part of the rule.
#pragma once

#include <cstdint>

#include "base/inline.h"
#include "base/lanes.h"
#include "base/scalar.h"

namespace zyn {

template <class R, int A>
struct PartialSums {
    Lanes<R> sum[A] = {};

    /// Terms that fill no register grow in the first lane. The other lanes get +0, so that all stay in registers.
    void add_single(R term) { sum[0] += Lanes<R>{term}; }

    /// The registers meet in pairs: (0 + 1) + (2 + 3), then the same with the next four.
    template <int count = A, int first = 0>
    Lanes<R> pairwise() const
    {
        if constexpr (count == 1)
            return sum[first];
        else
            return pairwise<count / 2, first>() + pairwise<count / 2, first + count / 2>();
    }

    R total() const
    {
        Lanes<R> all = sum[0];
#pragma GCC unroll 16
        for (int a = 1; a < A; ++a) all += sum[a];
        return zyn::total(all);
    }
};

/// Deals the registers from v to end out to partial sums: step(v, a), where v belongs to sum a. in_blocks<8, 2, 1>
/// takes blocks of 8 while they last, then blocks of 2, then single ones; each block begins with sum 0. Gives back the
/// next v.
template <int size, int... smaller, class Step>
ALWAYS_INLINE inline Index in_blocks(Index v, Index end, Step step)
{
    for (; end - v >= size; v += size)
#pragma GCC unroll 16
        for (int a = 0; a < size; ++a) step(v + a, a);
    if constexpr (sizeof...(smaller) > 0) return in_blocks<smaller...>(v, end, step);
    return v;
}

/// The sum of term(i) over two running sums, the first one from `start`: even i, odd i. An odd last term comes on top.
template <class R, class Term>
inline R sum_in_pairs(Index n, R start, Term term)
{
    R even = start, odd = 0;
    Index i = 0;
    for (; i + 2 <= n; i += 2) {
        even += term(i);
        odd += term(i + 1);
    }
    return i < n ? even + odd + term(i) : even + odd;
}

/// How many elements lie before the next 16-byte boundary (the address must be a multiple of the element's size).
template <class R>
inline int elements_to_boundary(const R* p, int boundary = 16)
{
    return static_cast<int>(-reinterpret_cast<std::uintptr_t>(p) % boundary / sizeof(R));
}

/// How many terms go one by one before the registers start on a 16-byte boundary: all of them where no element ever
/// lies on one.
template <class R>
inline Index singles_before_boundary(const R* p)
{
    return reinterpret_cast<std::uintptr_t>(p) % sizeof(R) == 0 ? elements_to_boundary(p) : INT64_MAX;
}

}  // namespace zyn
