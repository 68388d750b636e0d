// What the kernels for small triangles share: copies of the factors, and all systems in turn.
#pragma once

#include <algorithm>

#include "blas/level3/blocks.h"
#include "blas/level3/systems.h"
#include "serv/work_buffer.h"

namespace zyn {

template <class T>
inline constexpr Index largest_triangle = Complex<T> ? 64 : 128;

/// Op(A)'s elements off the diagonal, as the sums want them. Copies lie as in A, but no two columns compete for the
/// same place in the cache.
template <class T>
class Factors {
    static constexpr Index little = 64, gap = 16 / sizeof(T);
    T aside[little * (little + gap)];
    WorkBuffer buffer;
    const T* factors;

public:
    Index row_step, step;  // from one unknown, or one term, to the next

    /// change(x) is the copy of x, and `changes` tells whether it differs. If not, factors are read where they lie when
    /// sums run along the columns or the columns are few. Only multiplications from the left leave triangles of more
    /// than 64 real rows, and nothing changes there: without memory for a copy they are read where they lie, too.
    template <class Change>
    Factors(const TriangularTask<T>& task, bool changes, Change change)
    {
        const Index order = task.order();
        T* copy = aside;
        Index ld = little + gap;
        const bool as_stored = task.left == (task.op == 'N');
        if (!changes && (!as_stored || order <= 8)) {
            copy = nullptr;
        } else if (order > little) {
            ld = largest_triangle<T> + gap;
            buffer = WorkBuffer(order * ld * sizeof(T));
            copy = static_cast<T*>(buffer.get());
        }
        if (!copy) ld = task.lda;
        factors = copy ? copy : task.a;
        row_step = as_stored ? 1 : ld;
        step = as_stored ? ld : 1;
        for (Index j = 0; j < order && copy; ++j) {
            const Index first = task.stored_upper ? 0 : j + 1, last = task.stored_upper ? j : order;
            std::transform(task.a + first + j * task.lda, task.a + last + j * task.lda, copy + first + j * ld, change);
        }
    }
    const T* at(Index i, Index k) const { return factors + i * row_step + k * step; }
};

/// work(x, b) for `count` systems from `first` on, some at a time: x holds their unknowns, b is where the first of them
/// lies. `system` leads from one to the next.
template <class T, class Step, class Work>
void side_by_side(const TriangularTask<T>& task, Index first, Step system, Index count, Work work)
{
    const Index order = task.order(), element = task.left ? 1 : task.ldb;
    T* b = task.in_b(0, first);
    const auto some = [&]<int registers> {
        using U = Unknown<T, registers>;
        const Index now = std::min<Index>(count, U::systems);
        U x[largest_triangle<T>];
        copy_systems<false>(x, order, now, b, element, system);
        work(x, b);
        copy_systems<true>(x, order, now, b, element, system);
        b += now * system;
        count -= now;
    };
    // So few real systems go one by one: side by side they take as long as 4 doubles or 8 floats. With A on the left
    // lanes can work for the chains of a single system's sum. Solutions with A as it is have one chain.
    const Index alone = Complex<T> ? 0 : !task.left ? 1 : task.solve && task.op == 'N' ? 2 : 3;
    while (count > alone)
        if (count > Unknown<T, 4>::systems)
            some.template operator()<8>();
        else if (count > Unknown<T, 2>::systems)
            some.template operator()<4>();
        else
            some.template operator()<2>();
    if constexpr (!Complex<T>)
        for (Index j = 0; j < count; ++j) {
            T x[largest_triangle<T>], *const lone = b + j * system;
            for (Index i = 0; i < order; ++i) x[i] = lone[i * element];
            work(x, lone);
            for (Index i = 0; i < order; ++i) lone[i * element] = x[i];
        }
}

}  // namespace zyn
