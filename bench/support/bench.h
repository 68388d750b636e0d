// Shares of the machine's own limit. A routine and its limit run in turns and the best of each counts, since timings on
// a shared machine drift, also by a factor of two for seconds at a time.
//
//     bench::compare("dot, 1000", bench::stream({.inputs = 2, .bytes = 8000}), [&] { zyn_blas_xddot(…); });
//     bench::compare("dgemm, 256", bench::multiply_adds<double>(2.0 * n * n * n), [&] { zyn_blas_xdgemm(…); });
#pragma once

#include <algorithm>
#include <chrono>
#include <cstdio>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/lanes.h"

namespace bench {

/// Seconds that the processor needs at the least for some work; measured anew at each call.
using Limit = std::function<double()>;

template <class Routine>
double seconds(long times, Routine&& routine)
{
    const auto start = std::chrono::steady_clock::now();
    for (long i = 0; i < times; ++i) routine();
    return std::chrono::duration<double>(std::chrono::steady_clock::now() - start).count() / times;
}

/// Keeps a value, so that the compiler can't drop what computes it.
template <class T>
void keep(const T& value)
{
    asm volatile("" : : "m"(value) : "memory");
}

/// Operations (a multiplication and an addition are two) at what the arithmetic units can do with SSE: independent
/// chains of multiplications and additions, side by side in registers. They take all sixteen: six of each, which the
/// latencies ask for, reach three quarters on some processors.
template <class R>
Limit multiply_adds(double operations)
{
    // Inlined into main, which gcc keeps small, the chains would lie in memory: a quarter of the speed.
    return [operations]() __attribute__((noinline))
    {
        using zyn::Lanes;
        constexpr int chains = 8, steps = 1500;
        const double time = seconds(1, [] {
            Lanes<R> sum[chains] = {}, product[chains] = {};
            for (int i = 0; i < steps; ++i)
#pragma GCC unroll 8
                for (int c = 0; c < chains; ++c) {
                    sum[c] += sum[c];
                    product[c] *= product[c];
                    asm volatile("" : "+x"(sum[c]), "+x"(product[c]));
                }
        });
        return time * operations / (2.0 * chains * steps * zyn::lanes<R>);
    };
}

/// Memory traffic: `inputs` arrays of `bytes` each are read; the last one is written back, or a further one is written.
struct Traffic {
    int inputs = 1;
    double bytes = 0;
    enum { reads, updates, copies } kind = reads;
};

inline Limit stream(Traffic traffic)
{
    using zyn::Lanes;
    const std::size_t length = static_cast<std::size_t>(traffic.bytes) / 128 * 8 + 8;  // registers of an array
    const auto data = std::make_shared<std::vector<Lanes<double>>>(length * (traffic.inputs + 1));
    return [=] {
        const auto pass = [&]<int inputs, bool writes>() {
            const Lanes<double>* a = data->data();
            const Lanes<double>* b = a + (inputs - 1) * length;
            Lanes<double>* to = data->data() + (traffic.kind == Traffic::updates ? inputs - 1 : inputs) * length;
            for (std::size_t i = 0; i < length; i += 8)
#pragma GCC unroll 8
                for (int k = 0; k < 8; ++k) {
                    Lanes<double> x = a[i + k];
                    if constexpr (inputs > 1) x += b[i + k];
                    if constexpr (writes)
                        to[i + k] = x;
                    else
                        asm volatile("" : : "x"(x));
                }
            asm volatile("" : : : "memory");
        };
        const long times = 1 + static_cast<long>(20000 / traffic.bytes);
        const bool writes = traffic.kind != Traffic::reads;
        if (traffic.inputs == 1)
            return writes ? seconds(times, [&] { pass.template operator()<1, true>(); })
                          : seconds(times, [&] { pass.template operator()<1, false>(); });
        return writes ? seconds(times, [&] { pass.template operator()<2, true>(); })
                      : seconds(times, [&] { pass.template operator()<2, false>(); });
    };
}

/// Runs both in turns for a good fifth of a second and prints the routine's best time and its share of the limit.
template <class Routine>
double compare(const std::string& name, const Limit& limit, Routine&& routine)
{
    routine();
    const long times = std::max(1L, static_cast<long>(5e-5 / seconds(1, routine)));
    double best = 1e9, least = 1e9;
    const auto start = std::chrono::steady_clock::now();
    for (int round = 0; round < 5 || std::chrono::steady_clock::now() - start < std::chrono::milliseconds(200);
         ++round) {
        least = std::min(least, limit());
        best = std::min(best, seconds(times, routine));
    }
    std::printf("%-48s %12.3f us %6.1f %% of the limit\n", name.c_str(), best * 1e6, 100 * least / best);
    std::fflush(stdout);
    return least / best;
}

}  // namespace bench
