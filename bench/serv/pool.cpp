// Taking a pooled buffer and giving it back.
#include "support/bench.h"
#include "zyn/serv.h"

int main()
{
    double best = 1;
    // The smallest of 100 rounds counts, since interruptions only lengthen a round. Buffers have
    // 5000 bytes and go back at once.
    for (int round = 0; round < 100; ++round)
        best = std::min(best, bench::seconds(10000, [](long times) {
                            for (long i = 0; i < times; ++i) zyn_serv_deallocate(zyn_serv_allocate(5000, 128));
                        }));
    std::printf("take and give back a pooled buffer: %.1f ns\n", best * 1e9);
}
