// One tile of a matrix product, summed in registers: 32 bytes of rows by up to 4 columns, for all four kinds of
// numbers.
//
//     c(i, j) := s + beta c(i, j),      s = ((0 + a(i, 0) b(0, j)) + a(i, 1) b(1, j)) + ...
//
// Every product and every sum is rounded, in this order, and the old C joins last. So neither an element's sum nor the
// depth can be split: the speed comes from elements that grow side by side.
//
// What limits it: an SSE instruction overwrites one of its operands, so a product takes a load or a copy to be
// overwritten, the multiplication and the addition. That makes 24 instructions a step in depth for 8 products of real
// registers, 48 for 16 of complex ones. Processors do at most two multiplications, two additions and two loads a cycle.
// One of them starts no more than six SSE instructions a cycle, copies among them: in the 4 cycles of 8 products just
// these 24, if 8 of them load. So the first register of rows is loaded, copied once, and loaded again for the further
// columns; the last product takes it from memory. The bare loop reaches 99 % of the limit. Tried:
//   an instruction more: 93 to 96 %; a ninth load: 89 %; copies in place of loads: 82 %
//   steps unrolled 4 times: 4 % slower for floats where the loop begins at some addresses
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
// zgemm at 85 % of the limit instead of 94.
#ifdef __clang__
inline auto add(auto x, auto y) { return x + y; }
inline auto subtract(auto x, auto y) { return x - y; }
#else
inline Lanes<double> add(Lanes<double> x, Lanes<double> y) { return __builtin_ia32_addpd(x, y); }
inline Lanes<float> add(Lanes<float> x, Lanes<float> y) { return __builtin_ia32_addps(x, y); }
inline Lanes<double> subtract(Lanes<double> x, Lanes<double> y) { return __builtin_ia32_subpd(x, y); }
inline Lanes<float> subtract(Lanes<float> x, Lanes<float> y) { return __builtin_ia32_subps(x, y); }
#endif

/// A load that the compiler neither repeats nor replaces by a copy of the register that holds the same.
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

/// The first `count` numbers of a register; zeros stand for the others.
template <class R>
ALWAYS_INLINE inline Lanes<R> load_some(const R* from, Index count)
{
    return collect<R>([=](int l) ALWAYS_INLINE { return l < count ? from[l] : R(); });
}
template <class R>
ALWAYS_INLINE inline void store_some(R* to, Lanes<R> x, Index count)
{
#pragma GCC unroll 4
    for (int l = 0; l < lanes<R>; ++l)
        if (l < count) to[l] = x[l];
}

/// `a` holds the tile's rows side by side for each step in depth, of complex numbers first the real parts, then the
/// imaginary ones; its address is a multiple of 16. In `b` every real number takes 8 bytes, a float twice, which one
/// instruction spreads over a register. At the lower edge C has fewer than `height` rows. Beta stays in memory: one
/// more register that lives through the sums costs 3 %.
template <class T, int height, int columns, class Place>
ALWAYS_INLINE inline void multiply_tile(Index rows, const Real<T>* a, const double* b, Place place, Index depth,
                                        Old old, const T& beta, T* c, Index ldc)
{
    using R = Real<T>;
    constexpr int parts = Parts<T>::count;
    constexpr int registers = height * sizeof(T) / 16;
    if (depth > 32)
#pragma GCC unroll 4
        for (int j = 0; j < columns; ++j) __builtin_prefetch(c + j * ldc + height - 1, 1);
    Lanes<R> sum[columns][registers] = {};
#pragma GCC unroll 8
    for (Index p = 0; p < depth; ++p) {
        const auto* x = reinterpret_cast<const Lanes<R>*>(a);
        const Lanes<R> x0 = load_again(a), x1 = x[registers - 1];
        const auto add_products = [&](int j, int part) {
            const auto y = (Lanes<R>)_mm_loaddup_pd(b + j * place.column * parts + part);
            const bool in_register = registers == 1 || (parts == 2 ? j == 0 : j < 2);
            const bool last = j == columns - 1 && part == parts - 1;
            const auto add_first = [&] {
                sum[j][part] = add(sum[j][part], (in_register ? x0 : last ? x[0] : load_again(a)) * y);
            };
            if (!last) add_first();
            if constexpr (registers == 2)
                sum[j][1 - part] = part == 0 ? add(sum[j][1], x1 * y) : subtract(sum[j][0], x1 * y);
            if (last) add_first();  // y is overwritten with it
        };
#pragma GCC unroll 4
        for (int j = 0; j < columns; ++j) {
            add_products(j, 0);
            if constexpr (parts == 2) add_products(j, 1);
        }
        a += registers * lanes<R>;
        b += place.step * parts;
    }
    const auto merge = [&]<bool whole>() ALWAYS_INLINE {
#pragma GCC unroll 4
        for (int j = 0; j < columns; ++j) {
            if constexpr (parts == 2) interleave(sum[j][0], sum[j][1]);
            R* to = reinterpret_cast<R*>(c + j * ldc);
#pragma GCC unroll 2
            for (int r = 0; r < registers; ++r, to += lanes<R>) {
                const Index count = rows * parts - r * lanes<R>;
                const auto old_numbers = [=]() ALWAYS_INLINE { return whole ? load(to) : load_some(to, count); };
                Lanes<R> x = sum[j][r];
                if (old == Old::kept) x += old_numbers();
                if (old == Old::scaled) x = join(x, old_numbers(), beta);
                whole ? store(to, x) : store_some(to, x, count);
            }
        }
    };
    rows >= height ? merge.template operator()<true>() : merge.template operator()<false>();
}

}  // namespace zyn
