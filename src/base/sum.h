// Sums whose order is part of the interface: callers compare bits across threads, ranges and index widths.
//
// Terms go to the lanes of A registers side by side. At the end the registers are added in turn onto the first one,
// then its lanes meet. Where a row goes, and what is left over, is the caller's part of the rule.
#pragma once

#include <cstdint>

#include "base/lanes.h"

namespace zyn {

template <class R, int A>
struct PartialSums {
    Lanes<R> sum[A] = {};

    /// Terms that come before the vectors, one by one, grow in the first lane.
    void add_single(R term) { sum[0][0] += term; }

    /// `count` registers of terms: term(v) goes to register v mod A.
    template <int count = A, class Term>
    [[gnu::always_inline]] void add(Term term)
    {
#pragma GCC unroll 16
        for (int v = 0; v < count; ++v) sum[v % A] += term(v);
    }

    R total() const
    {
        Lanes<R> all = sum[0];
#pragma GCC unroll 16
        for (int a = 1; a < A; ++a) all += sum[a];
        return zyn::total(all);
    }
};

/// How many elements lie before the next 16-byte boundary (the address must be a multiple of the element's size).
template <class R>
inline int elements_to_boundary(const R* p, int boundary = 16)
{
    return static_cast<int>(-reinterpret_cast<std::uintptr_t>(p) % boundary / sizeof(R));
}

}  // namespace zyn
