// Strips of a product: a few registers of rows by a few packed columns, for all four kinds of numbers.
//
// X is read where it lies. When each of its rows lies in one piece, small squares are transposed in registers. The
// numbers of Y are packed as they multiply a register: 8 columns side by side for each step in depth.
#pragma once

#include <algorithm>
#include <bit>

#include "base/each.h"
#include "base/inline.h"
#include "base/lanes.h"
#include "base/scalar.h"

namespace zyn {

/// How many packed columns lie side by side.
inline constexpr int panel_columns = 8;
/// From one step to the next; a column alone has no gaps.
constexpr Index panel_step(Index columns) { return columns == 1 ? 1 : panel_columns; }

template <class T>
inline Real<T>* reals(T* x)
{
    return reinterpret_cast<Real<T>*>(x);
}
template <class T>
inline const Real<T>* reals(const T* x)
{
    return reinterpret_cast<const Real<T>*>(x);
}

/// As many rows as steps, each row in one piece: step(p, v) for each step, where v holds the rows.
template <class T, class Step>
ALWAYS_INLINE inline void transpose_square(const T* x, Index row, Step step)
{
    constexpr int size = per_register<T>;
    Lanes<Carrier<T>> square[size];
#pragma GCC unroll 4
    for (int r = 0; r < size; ++r) square[r] = load(reinterpret_cast<const Carrier<T>*>(x + r * row));
    if constexpr (size > 1) transpose(square);
#pragma GCC unroll 4
    for (int p = 0; p < size; ++p) step(p, reinterpret_cast<Lanes<Real<T>>>(square[p]));
}

/// A number y that multiplies those of a register; the parts of a complex one have a register each. Where the numbers
/// of the register are to be conjugated, y brings the signs.
template <class T>
struct Factor {
    Lanes<Real<T>> part[Parts<T>::count];

    Factor() = default;
    explicit Factor(T y, [[maybe_unused]] bool conjugates = false)
    {
        part[0] = fill(real(y));
        if constexpr (Complex<T>) {
            part[1] = fill(imag(y));
            if (conjugates) {
                const auto signs = subtract_add(Lanes<Real<T>>{}, fill(Real<T>(1)));  // -1, 1, ...
                part[0] *= -signs, part[1] *= signs;
            }
        }
    }
};
template <class T, class V>
ALWAYS_INLINE inline V operator*(V x, const Factor<T>& y)
{
    if constexpr (Complex<T>)
        return subtract_add(x * y.part[0], swap_parts(x) * y.part[1]);
    else
        return x * y.part[0];
}

/// Rows where they lie: step p of row i is x[i * row + p * step], times *factor if there is one. One of the strides
/// is 1.
template <class T>
struct Rows {
    const T* x;
    Index row, step;
    const Factor<T>* factor = nullptr;

    const T* at(Index i, Index p) const { return x + i * row + p * step; }
    bool transposed() const { return row != 1; }
};

/// How a sum and the old number make the new one: beta old + sum, where the sum grows from beta old on, or, late,
/// beta old + alpha sum, where it grows from 0. With beta = 0 the old number is not read.
template <class T>
struct Merge {
    using V = Lanes<Real<T>>;
    T beta;
    T alpha{};
    bool late = false;

    /// for_each(step) calls step(sum, old) for each register, where old() reads the old numbers.
    template <class ForEach>
    ALWAYS_INLINE void start(ForEach for_each) const
    {
        if (late || beta == T())
            for_each([](V& sum, auto) ALWAYS_INLINE { sum = V{}; });
        else if (is_one(beta))
            for_each([](V& sum, auto old) ALWAYS_INLINE { sum = old(); });
        else
            for_each([&](V& sum, auto old) ALWAYS_INLINE { sum = old() * Factor<T>(beta); });
    }
    template <class ForEach>
    ALWAYS_INLINE void end(ForEach for_each) const
    {
        if (!late) return;
        for_each([&](V& sum, auto) ALWAYS_INLINE { sum = sum * Factor<T>(alpha); });
        if (!(beta == T())) for_each([&](V& sum, auto old) ALWAYS_INLINE { sum = old() * Factor<T>(beta) + sum; });
    }
};

/// Where sums take turns, even steps have one and odd ones another; a step that is left over joins their total. Between
/// blocks of the depth the odd sum waits that far behind the even one.
struct Turns {
    Index behind;
    bool begun, unfinished;
};

/// One strip: registers of rows side by side, of which the last one may overlap the one before it. Where the rows fill
/// no register, the last one stands for the others.
template <class T, bool transposed, int ways, int columns, int registers>
ALWAYS_INLINE inline void multiply_strip(Index rows, Index depth, Rows<T> from, const Factor<T>* y,
                                         const Merge<T>& merge, T* c, Index ldc, const Turns& turns)
{
    using V = Lanes<Real<T>>;
    constexpr int size = per_register<T>;
    V sum[ways][columns][registers];
    const Index last = std::max<Index>(rows - size, 0);
    const auto first_row = [&](int r) { return r == registers - 1 ? last : r * size; };
    const auto for_each = [&](auto use) ALWAYS_INLINE {
#pragma GCC unroll 8
        for (int j = 0; j < columns; ++j)
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) use(j, r, j * ldc + first_row(r));
    };
    const auto merged = [&](auto use) ALWAYS_INLINE {
        for_each([&](int j, int r, Index at) ALWAYS_INLINE { use(sum[0][j][r], [=] { return load(reals(c + at)); }); });
    };
    const auto add_register = [&](int way, int r, V v, Index p) ALWAYS_INLINE {
#pragma GCC unroll 8
        for (int j = 0; j < columns; ++j) sum[way][j][r] += v * y[p * panel_step(columns) + j];
    };
    // Only X that meets a thin side has a factor (thin.h). It multiplies each register: a scaled copy of X takes twice
    // as long. Where there can't be one, the branch would cost 20 % of a product with one or two steps.
    constexpr bool has_factor = ways == 1 && (columns < 4 || sizeof(T) == 4);
    const auto scaled = [factor = from.factor](V v) ALWAYS_INLINE { return has_factor && factor ? v * *factor : v; };
    const auto read = [&](int r, Index p) ALWAYS_INLINE {
        if constexpr (transposed) {
            Lanes<Carrier<T>> v = {};
#pragma GCC unroll 4
            for (int l = 0; l < size; ++l)
                v[l] = std::bit_cast<Carrier<T>>(*from.at(std::min(first_row(r) + l, rows - 1), p));
            return scaled(reinterpret_cast<V>(v));
        } else {
            const T* const at = from.x + first_row(r) * (size == 1 ? from.row : 1) + p * from.step;
            if (columns == 1 && r == 0) __builtin_prefetch(at + 256 / sizeof(T));  // half the time from memory
            return scaled(load(reals(at)));
        }
    };
    const auto add_step = [&](int way, Index p) ALWAYS_INLINE {
        if constexpr (transposed || (Complex<T> && columns <= 2)) {  // all of Y's registers fit beside the sums
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) add_register(way, r, read(r, p), p);
        } else {
            V v[registers];
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) v[r] = read(r, p);
            for_each([&](int j, int r, Index)
                         ALWAYS_INLINE { sum[way][j][r] += v[r] * y[p * panel_step(columns) + j]; });
        }
    };
    merge.start(merged);
    if constexpr (ways == 2)
        for_each([&](int j, int r, Index at)
                     ALWAYS_INLINE { sum[1][j][r] = turns.begun ? load(reals(c + at + turns.behind)) : V{}; });
    Index p = 0;
    if constexpr (transposed)
        for (; rows >= size && from.step == 1 && p + size <= depth; p += size)
#pragma GCC unroll 4
            for (int r = 0; r < registers; ++r) {
                transpose_square(from.at(first_row(r), p), from.row,
                                 [&](int q, V v) ALWAYS_INLINE { add_register(q % ways, r, scaled(v), p + q); });
                // Y is read again for the next registers: kept in others, it would drive out the sums.
                if (columns > 2) asm("" : "+r"(y));
            }
    const auto add_steps = [&]() ALWAYS_INLINE {
        add_step(0, p);
        if constexpr (ways == 2) add_step(1, p + 1);
        p += ways;
    };
    if constexpr (transposed)  // only few steps are left
        while (p + ways <= depth) add_steps();
    else
#pragma GCC unroll 4
        while (p + ways <= depth) add_steps();
    if constexpr (ways == 2) {
        if (turns.unfinished)
            for_each([&](int j, int r, Index at) ALWAYS_INLINE { store(reals(c + at + turns.behind), sum[1][j][r]); });
        else
            for_each([&](int j, int r, Index) ALWAYS_INLINE { sum[0][j][r] += sum[1][j][r]; });
        if (p < depth) add_step(0, p);
    }
    merge.end(merged);
    for_each([&](int j, int r, Index at) ALWAYS_INLINE { store(reals(c + at), sum[0][j][r]); });
}

template <class T, bool transposed, int ways, int columns>
[[gnu::noinline]] void multiply_strips(Index rows, Index depth, const Rows<T>& all, const Factor<T>* y,
                                       const Merge<T>& merge, T* c, Index ldc, const Turns& turns)
{
    Rows<T> x{all.x, all.row, all.step, all.factor};
    constexpr int size = per_register<T>, wide = std::min(4, 8 / (columns * ways)), most = std::max(wide, 2);
    while (rows > 0) {
        // The last two strips share their registers: a single one would wait for its own sums.
        const Index left = (rows + size - 1) / size;
        const Index now = left <= most ? left : left < most + wide ? left / 2 : wide, height = now * size;
        each<most>([&](auto before) ALWAYS_INLINE {
            if (now == before + 1)
                multiply_strip<T, transposed, ways, columns, before + 1>(std::min(rows, height), depth, x, y, merge, c,
                                                                         ldc, turns);
        });
        rows -= height, x.x += height * x.row, c += height;
    }
}

/// C := X Y for up to 8 packed columns, merged with the old C. The rows of X lie side by side, of a transposed X its
/// steps, and zyn_z anywhere. With two `ways` sums take turns.
template <class T, bool transposed, int ways>
void multiply_panel(Index rows, Index columns, Index depth, const Rows<T>& x, const Factor<T>* y, const Merge<T>& merge,
                    T* c, Index ldc, const Turns& turns)
{
    const auto some = [&]<int count> {
        if (columns < count) return;
        multiply_strips<T, transposed, ways, count>(rows, depth, x, y, merge, c, ldc, turns);
        columns -= count, y += count, c += count * ldc;
    };
    // Floats that are transposed for them meet all at once, of which there are less than 8.
    if constexpr (sizeof(T) == 4 && transposed && ways == 1)
        some.template operator()<7>(), some.template operator()<6>(), some.template operator()<5>();
    if (columns != 5) some.template operator()<4>(), some.template operator()<4>();
    some.template operator()<3>();
    some.template operator()<2>(), some.template operator()<1>();
}

}  // namespace zyn
