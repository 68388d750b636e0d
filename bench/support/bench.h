// Shares of the machine's own limit. A routine and its limit run in turns, in slices of like length, and the best of
// each counts, since timings on a shared machine drift, also by a factor of two for seconds at a time.
//
//     bench::compare("dot, 1000", bench::stream({.inputs = 2, .bytes = 8000}), [&] { zyn_blas_xddot(…); });
//     bench::compare("dgemm, 256", bench::multiply_adds<double>(2.0 * n * n * n), [&] { zyn_blas_xdgemm(…); });
#pragma once

#include <time.h>

#include <algorithm>
#include <cstdio>
#include <functional>
#include <memory>
#include <string>
#include <vector>

#include "base/lanes.h"
#include "support/multiply_adds.h"

namespace bench {

/// What a routine can't be faster than: work that is run `times`, of which the routine has to do `share`.
struct Bound {
    std::function<void(long times)> run;
    double share = 1;
};
/// Of several bounds the slowest counts.
using Limit = std::vector<Bound>;

/// Any work as a limit: a routine that others are measured by, a chain of dependent operations.
template <class Work>
Limit time_of(Work work, double share = 1)
{
    return {{[work](long times) {
                 for (long i = 0; i < times; ++i) work();
             },
             share}};
}

inline Limit slower_of(Limit a, const Limit& b)
{
    a.insert(a.end(), b.begin(), b.end());
    return a;
}

/// Keeps a value, so that the compiler can't drop what computes it.
template <class T>
void keep(const T& value)
{
    asm volatile("" : : "m"(value) : "memory");
}

/// Operations (a multiplication and an addition are two) at what the arithmetic units can do with SSE.
template <class R>
Limit multiply_adds(double operations)
{
    return {{multiply_add_chains<R>, operations / multiply_add_chains_operations<R>}};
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
    const auto run = [=](long times) {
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
        const bool writes = traffic.kind != Traffic::reads;
        for (long i = 0; i < times; ++i)
            if (traffic.inputs == 1)
                writes ? pass.template operator()<1, true>() : pass.template operator()<1, false>();
            else
                writes ? pass.template operator()<2, true>() : pass.template operator()<2, false>();
    };
    return {{run}};
}

/// The mean time of `times` calls. The thread's own clock stands still while others have the processor; work on several
/// threads takes CLOCK_MONOTONIC. Reading either may take a microsecond.
template <class Run>
double seconds(long times, Run&& run, clockid_t clock = CLOCK_THREAD_CPUTIME_ID)
{
    timespec start, end;
    clock_gettime(clock, &start);
    run(times);
    clock_gettime(clock, &end);
    return (static_cast<double>(end.tv_sec - start.tv_sec) + 1e-9 * static_cast<double>(end.tv_nsec - start.tv_nsec)) /
           static_cast<double>(times);
}

/// Runs both in turns for a good fifth of a second and prints the routine's best time and its share of the limit.
template <class Routine>
double compare(const std::string& name, const Limit& limit, Routine&& routine,
               clockid_t clock = CLOCK_THREAD_CPUTIME_ID)
{
    struct Timed {
        std::function<void(long)> run;
        double best = 0;
    };
    std::vector<Timed> all = {{[&routine](long times) {
                                   for (long i = 0; i < times; ++i) routine();
                               }}};
    for (const Bound& bound : limit) all.push_back({bound.run});

    double slice = 2e-4;
    for (Timed& work : all) {
        work.run(1);
        work.best = seconds(1, work.run, clock);
        slice = std::max(slice, work.best);
    }
    const int rounds = std::max(5, static_cast<int>(0.2 / slice / static_cast<double>(all.size())));
    for (int round = 0; round < rounds; ++round)
        for (Timed& work : all) {
            const long times = std::max(1L, static_cast<long>(slice / work.best));
            work.best = std::min(work.best, seconds(times, work.run, clock));
        }

    double least = 0;
    for (std::size_t i = 0; i < limit.size(); ++i) least = std::max(least, limit[i].share * all[i + 1].best);
    const double best = all[0].best;
    std::printf("%-48s %12.3f us %6.1f %% of the limit\n", name.c_str(), best * 1e6, 100 * least / best);
    std::fflush(stdout);
    return least / best;
}

}  // namespace bench
