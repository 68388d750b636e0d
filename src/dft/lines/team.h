// Who transforms: the calling thread alone, or several threads that share out each pass over the data.
#pragma once

#include <algorithm>

#include "dft/lines/fields.h"
#include "dft/lines/workers.h"

namespace zyn::dft {

struct Team {
    void* work;                               // of the calling thread, or null
    const zyn_dft_record* several = nullptr;  // tells how many threads; null: this one alone

    /// Calls share(first, count, work) for parts of 0, 1 … total - 1. A thread that is through with one takes the next,
    /// so that nobody waits long for one that the machine has held up. The first status that isn't 0 counts.
    template <class Share>
    int share_out(Index total, const Share& share) const
    {
        return several ? share_out_to_several(total, share) : share(0, total, work);
    }

    /// Apart, so that the way of a single thread is inlined.
    template <class Share>
    [[gnu::noinline]] int share_out_to_several(Index total, const Share& share) const
    {
        const int threads = static_cast<int>(std::clamp<Index>(total, 1, std::max(several->threads, 1)));
        // Of one or two dimensions, lines are shared out: neighbours are faster together.
        const Index each = (total + threads - 1) / threads, least = several->rank < 3 ? 32 : 1;
        const Index part = std::max(each / 4, std::min(each, least));
        std::atomic<Index> next = 0;
        std::atomic<int> result = 0;
        workers.run(threads, [&](int i) {
            void* own = work ? static_cast<char*>(work) + i * several->max_work_size : nullptr;
            for (Index first; !result && (first = next.fetch_add(part)) < total;) {
                int none = 0;
                result.compare_exchange_strong(none, share(first, std::min(part, total - first), own));
            }
        });
        return result;
    }
};

}  // namespace zyn::dft
