// Adds the partial results of several threads to y. The order of each element's additions is laid down.
#include <algorithm>

#include "base/export.h"
#include "base/scalar.h"
#include "zyn/spblas_tools.h"

namespace zyn::spblas {
namespace {

/// add(y, begin, count) for stretches of y that stay in the cache while the partial results come by.
template <class T, class Add>
void in_stretches(Index begin, Index end, T* y, Add add)
{
    // Cutting the range leaves the order of each element's additions alone, so this size affects
    // speed but no result. With 8-byte elements, 2500 of them go as 1024, 1024 and 452.
    constexpr Index stretch = 8192 / sizeof(T);
    for (; begin < end; begin += stretch) add(y + begin, begin, std::min(stretch, end - begin));
}

// first and last count from 1 and are both included. Element i of y, counted from 0, takes work[t
// * ld + i] from each part t.
template <class T>
void add_pairs(Index first, Index last, Index k, Index ld, const T* work, T* y)
{
    in_stretches(first - 1, last, y, [&](T* to, Index begin, Index count) {
        const T* part = work + begin;
        // Two parts are summed before y is touched, which fixes the rounding: k = 5 gives ((y +
        // (p0 + p1)) + (p2 + p3)) + p4.
        for (Index t = 0; t + 2 <= k; t += 2, part += 2 * ld)
            for (Index i = 0; i < count; ++i) to[i] += part[i] + part[ld + i];
        // By now part points at the one left over.
        if (k % 2 == 1)
            for (Index i = 0; i < count; ++i) to[i] += part[i];
    });
}

template <class T>
void add_in_turn(Index n, Index ld1, Index k, Index ld2, const T* work, T* y)
{
    in_stretches(0, n, y, [&](T* to, Index begin, Index count) {
        for (Index t = 1; t <= k; ++t) {
            // t * (t + 1) is even, so the halving is exact. For k = 3 the parts begin at 2 ld1,
            // ld2 and 2 ld2 - 3 ld1.
            const T* part = work + (t - 1) * ld2 + (k - t * (t + 1) / 2) * ld1 + begin;
            for (Index i = 0; i < count; ++i) to[i] += part[i];
        }
    });
}

}  // namespace
}  // namespace zyn::spblas

// The values become Index in the calls, before offsets are multiplied out. An empty range or k
// below 1 leaves y untouched.
#define ROUTINES(p, Int, width)                                                                                      \
    ZYN_EXPORT void zyn_spblas_##width##p##split_par(const Int* first, const Int* last, const Int* k, const Int* ld, \
                                                     const zyn_##p* work, zyn_##p* y)                                \
    {                                                                                                                \
        if (*first <= *last && *k > 0) zyn::spblas::add_pairs(*first, *last, *k, *ld, work, y);                      \
    }                                                                                                                \
    ZYN_EXPORT void zyn_spblas_##width##p##split_sym_par(const Int* n, const Int* ld1, const Int* k, const Int* ld2, \
                                                         const zyn_##p* work, zyn_##p* y)                            \
    {                                                                                                                \
        if (*n > 0 && *k > 0) zyn::spblas::add_in_turn(*n, *ld1, *k, *ld2, work, y);                                 \
    }
ZYN_ALL_TYPES(ROUTINES)
