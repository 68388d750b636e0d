// What the arithmetic units can do with SSE: independent chains of multiplications and additions, side by side in
// registers. They take all sixteen: six of each, which the latencies ask for, reach three quarters on some processors.
#pragma once

namespace bench {

inline constexpr int chains = 8, chain_steps = 1500;

/// A multiplication and an addition are two.
template <class R>
inline constexpr double multiply_add_chains_operations = 2.0 * chains * chain_steps * (16 / sizeof(R));

/// Inlined into main, which gcc keeps small, the chains would lie in memory: a quarter of the speed.
template <class R>
[[gnu::noinline]] void multiply_add_chains(long times)
{
    typedef R Lanes __attribute__((vector_size(16)));
    Lanes sum[chains] = {}, product[chains] = {};
    for (long i = 0; i < times * chain_steps; ++i)
#pragma GCC unroll 8
        for (int c = 0; c < chains; ++c) {
            sum[c] += sum[c];
            product[c] *= product[c];
            asm volatile("" : "+x"(sum[c]), "+x"(product[c]));
        }
}

}  // namespace bench
