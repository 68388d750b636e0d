// A matrix X times a vector y, added to sums step by step, for a single row or column of C.
//
// X goes past once, in the order in which it lies: a few columns with all their rows, or, transposed, a few rows with
// all their steps. That takes 1.0 to 1.4 times as long as gemv, whose sums run in an order of their own, and 1.2 to 2.2
// times where squares of X are transposed in registers.
#pragma once

#include <algorithm>

#include "base/each.h"
#include "base/inline.h"
#include "base/lanes.h"
#include "base/scalar.h"
#include "blas/multiply/strip.h"

namespace zyn {

/// The first numbers of a register, fewer than it holds, and zeros.
template <class T>
inline Lanes<Real<T>> load_first([[maybe_unused]] Index count, const T* from)
{
    if constexpr (sizeof(T) == 4) {
        if (count == 1) return Lanes<T>{from[0]};
        return Lanes<T>{from[0], from[1], count == 3 ? from[2] : 0};
    } else {
        return reinterpret_cast<Lanes<Real<T>>>(_mm_load_sd(reinterpret_cast<const double*>(from)));
    }
}

enum class Pass {
    plain,
    from_memory,  // more columns at a time, and rows are asked for ahead
    scaled,       // X takes a factor first
};

/// sum += X y for a few steps, where the rows of a column lie side by side. Sums fill whole registers.
template <class T, Pass pass, int steps>
[[gnu::noinline]] void add_columns(Index rows, const T* x, Index ldx, const Factor<T>* y, Index next, Factor<T> scale,
                                   T* sum)
{
    constexpr Index size = per_register<T>, line = 64 / sizeof(T);
    Factor<T> factor[steps];
    each<steps>([&](auto p) ALWAYS_INLINE { factor[p] = y[p * next]; });
    const auto add = [&](Index i, auto read) ALWAYS_INLINE {
        auto s = load(reals(sum + i));
        each<steps>([&](auto p) ALWAYS_INLINE {
            const auto v = read(x + i + p * ldx);
            s += (pass == Pass::scaled ? v * scale : v) * factor[p];
        });
        store(reals(sum + i), s);
    };
    Index i = 0;
    for (; i + size <= rows; i += size) {
        if (pass == Pass::from_memory && i % line == 0)
            each<steps>([&](auto p) ALWAYS_INLINE { __builtin_prefetch(x + p * ldx + i + 12 * line); });
        add(i, [](const T* from) ALWAYS_INLINE { return load(reals(from)); });
    }
    if (i < rows) add(i, [&](const T* from) ALWAYS_INLINE { return load_first(rows - i, from); });
}

/// The same for some registers of rows, where the steps of a row lie side by side. With two `ways` the odd steps have
/// sums of their own.
template <class T, Pass pass, int ways, int registers>
[[gnu::noinline]] void add_rows(Index rows, Index steps, const T* x, Index ldx, const Factor<T>* y, Factor<T> scale,
                                T* sum, T* odd)
{
    constexpr int size = per_register<T>, stride = std::max(size, ways), line = 64 / sizeof(T);
    Lanes<Real<T>> s[registers][ways];
    each<registers>([&](auto r) ALWAYS_INLINE {
        s[r][0] = load(reals(sum + r * size));
        if constexpr (ways == 2) s[r][1] = load(reals(odd + r * size));
    });
    const auto add = [&](auto r, int way, auto v, Index p)
                         ALWAYS_INLINE { s[r][way] += (pass == Pass::scaled ? v * scale : v) * y[p]; };
    Index p = 0;
    if (rows >= registers * size)
        for (; p + stride <= steps; p += stride) {
            if (pass == Pass::from_memory && p % line == 0)
                each<registers * size>([&](auto r) ALWAYS_INLINE { __builtin_prefetch(x + r * ldx + p + 12 * line); });
            each<registers>([&](auto r) ALWAYS_INLINE {
                each<stride / size>([&](auto square) ALWAYS_INLINE {
                    const Index q = p + square * size;
                    transpose_square(x + r * size * ldx + q, ldx, [&](int l, auto v) ALWAYS_INLINE {
                        add(r, (square * size + l) % ways, v, q + l);
                    });
                });
            });
        }
    for (; p < steps; ++p)
        each<registers>([&](auto r) ALWAYS_INLINE {
            T v[size] = {};
            for (Index l = 0; l < std::min<Index>(size, rows - r * size); ++l) v[l] = x[(r * size + l) * ldx + p];
            add(r, p % ways, load(reals(v)), p);
        });
    each<registers>([&](auto r) ALWAYS_INLINE {
        store(reals(sum + r * size), s[r][0]);
        if constexpr (ways == 2) store(reals(odd + r * size), s[r][1]);
    });
}

template <class T, Pass pass, int ways>
void add_by_columns(Index rows, Index steps, const T* x, Index ldx, const Factor<T>* y, const Factor<T>& scale, T* sum,
                    T* odd)
{
    for (int way = 0; way < ways; ++way) {
        Index p = way;
        const auto add = [&]<int count> {
            for (; p + (count - 1) * ways < steps; p += count * ways)
                add_columns<T, pass, count>(rows, x + p * ldx, ways * ldx, y + p, ways, scale, way == 0 ? sum : odd);
        };
        if (pass == Pass::from_memory) add.template operator()<12>();
        add.template operator()<8>();
        add.template operator()<2>();
        add.template operator()<1>();
    }
}

template <class T, Pass pass, int ways>
void add_by_rows(Index rows, Index steps, const T* x, Index ldx, const Factor<T>* y, const Factor<T>& scale, T* sum,
                 T* odd)
{
    constexpr int size = per_register<T>;
    const auto add = [&]<int registers> {
        constexpr Index height = registers * size;
        for (; rows > height - size; rows -= height, x += height * ldx, sum += height, odd += height)
            add_rows<T, pass, ways, registers>(rows, steps, x, ldx, y, scale, sum, odd);
    };
    add.template operator()<ways == 2 ? 4 : std::max(4, 8 / size)>();
    add.template operator()<2>();
    add.template operator()<1>();
}

/// sum += X y. With two `ways` the odd steps have sums of their own.
template <class T, int ways>
void add_products(Pass pass, bool transposed, Index rows, Index steps, const T* x, Index ldx, const Factor<T>* y,
                  const Factor<T>& scale, T* sum, T* odd)
{
    const auto add = [&]<Pass pass> {
        (transposed ? add_by_rows<T, pass, ways> : add_by_columns<T, pass, ways>)(rows, steps, x, ldx, y, scale, sum,
                                                                                  odd);
    };
    if (pass == Pass::plain) add.template operator()<Pass::plain>();
    if (pass == Pass::from_memory) add.template operator()<Pass::from_memory>();
    if (pass == Pass::scaled) add.template operator()<Pass::scaled>();
}

}  // namespace zyn
