// One tile of a matrix product, summed in registers: 32 bytes of rows by up to 4 columns, for all four kinds of
// numbers.
//
//     c(i, j) := s + beta c(i, j),      s = ((0 + a(i, 0) b(0, j)) + a(i, 1) b(1, j)) + ...
//
// Every product and every sum is rounded, in this order, and the old C joins last. So neither an element's sum nor the
// depth can be split: the speed comes from elements that grow side by side.
//
// What limits it: an SSE instruction overwrites one of its operands, so a product takes a load or a copy to be
// overwritten, the multiplication and the addition. A step in depth takes 25 instructions for 8 products of real
// registers, 49 for 16 of complex ones. Processors start six or eight a cycle, at most two multiplications, two
// additions and two loads among them; what copies they can do for nothing varies. So there are as many loads as fit in.
// With copies in their place one processor reaches 92 % of the limit for real numbers and 96 % for complex ones in the
// caches, another one 80 and 82 %; with loads the latter reaches 90 and 92 %. Tried:
//   steps unrolled 4, 8, 16 times: 71, 72, 65 % for a depth of 8; 89, 92, 93 % for 112
//   C fetched ahead: 1000 rows, columns and steps 2 % faster, 8 of each 4 % slower; hence only for long sums
#pragma once

#include "base/inline.h"
#include "base/lanes.h"
#include "base/scalar.h"

namespace zyn {

template <class T>
inline constexpr int tile_rows = 32 / sizeof(T);
inline constexpr int tile_columns = 4;
/// At the lower edge of a matrix, half a tile will do for that many rows of real numbers.
template <class T>
inline constexpr int half_rows = Complex<T> ? 0 : tile_rows<T> / 2;

/// Calls use.operator()<columns>().
template <class Use>
ALWAYS_INLINE inline void with_columns(Index columns, Use use)
{
    if (columns >= 4) return use.template operator()<4>();
    if (columns == 3) return use.template operator()<3>();
    if (columns == 2) return use.template operator()<2>();
    use.template operator()<1>();
}

// Where the tile finds b(p, j): p * step + j * column numbers after b(0, 0).
struct PackedPanel {
    static constexpr Index step = tile_columns, column = 1;
};
struct InPlace {
    static constexpr Index step = 1;
    Index column;
};

// Plain + and - mean the same. But gcc then makes one expression of the two sums of a complex step, and more copies:
// zgemm at 83 % of the limit instead of 92.
template <class V>
inline V add(V x, V y)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return __builtin_ia32_addpd(x, y);
    else
        return __builtin_ia32_addps(x, y);
}

template <class V>
inline V subtract(V x, V y)
{
    if constexpr (sizeof(Lane<V>) == 8)
        return __builtin_ia32_subpd(x, y);
    else
        return __builtin_ia32_subps(x, y);
}

/// A load that the compiler can't replace by a copy of the register that holds the same.
template <class R>
inline Lanes<R> load_again(const R* from)
{
    using Anywhere [[gnu::aligned(alignof(R))]] = Lanes<R>;
    return *reinterpret_cast<const volatile Anywhere*>(from);
}

/// What becomes of the old C, which beta multiplies: nothing (0), the same (1), or what it makes of it.
enum class Old { dropped, kept, scaled };

/// A sum joins beta times the old C. In double precision the two terms of a complex product join one after the other.
template <class T, class V>
inline V join(V sum, V old, T beta)
{
    if constexpr (!Complex<T>) {
        return sum + old * beta;
    } else if constexpr (std::is_same_v<T, zyn_c>) {
        return sum + subtract_add(old * beta.re, swap_parts(old) * beta.im);
    } else {
        const V parts = {beta.re, beta.im};
        return subtract_add(sum + real_parts(old) * parts, imaginary_parts(old) * swap_parts(parts));
    }
}

/// `a` holds the tile's rows side by side for each step in depth, of complex numbers first the real parts, then the
/// imaginary ones. In `b` every real number takes 8 bytes, a float twice, which one instruction spreads over a
/// register. Beta stays in memory: one more register that lives through the sums costs 3 %.
template <class T, int rows, int columns, class Place>
ALWAYS_INLINE inline void multiply_tile(const Real<T>* a, const double* b, Place place, Index depth, Old old,
                                        const T& beta, T* c, Index ldc)
{
    using R = Real<T>;
    constexpr int parts = Parts<T>::count;
    constexpr int registers = rows * sizeof(T) / 16;
    if (depth > 32)
#pragma GCC unroll 4
        for (int j = 0; j < columns; ++j) __builtin_prefetch(c + j * ldc + rows - 1, 1);
    Lanes<R> sum[columns][registers] = {};
#pragma GCC unroll 8
    for (Index p = 0; p < depth; ++p) {
        Lanes<R> x[registers];
#pragma GCC unroll 2
        for (int r = 0; r < registers; ++r) x[r] = load(a + r * lanes<R>);
        const auto first = [&](bool again) { return again && registers == 2 ? load_again(a) : x[0]; };
#pragma GCC unroll 4
        for (int j = 0; j < columns; ++j) {
            const auto y = (Lanes<R>)_mm_loaddup_pd(b + j * place.column * parts);
            sum[j][0] = add(sum[j][0], first(parts == 2 || j < columns - 2) * y);
            if constexpr (registers == 2) sum[j][1] = add(sum[j][1], x[1] * y);
        }
        if constexpr (parts == 2)  // the imaginary sum first: otherwise gcc makes more copies, 89 % instead of 92
#pragma GCC unroll 4
            for (int j = 0; j < columns; ++j) {
                const auto y = (Lanes<R>)_mm_loaddup_pd(b + j * place.column * parts + 1);
                sum[j][1] = add(sum[j][1], first(j < columns - 2) * y);
                sum[j][0] = subtract(sum[j][0], x[1] * y);
            }
        a += registers * lanes<R>;
        b += place.step * parts;
    }
#pragma GCC unroll 4
    for (int j = 0; j < columns; ++j) {
        if constexpr (parts == 2) interleave(sum[j][0], sum[j][1]);
        R* to = reinterpret_cast<R*>(c + j * ldc);
#pragma GCC unroll 2
        for (int r = 0; r < registers; ++r, to += lanes<R>) {
            Lanes<R> x = sum[j][r];
            if (old == Old::kept) x += load(to);
            if (old == Old::scaled) x = join(x, load(to), beta);
            store(to, x);
        }
    }
}

}  // namespace zyn
