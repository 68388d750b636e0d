#include "bigint/plans.h"

#include <atomic>
#include <bit>

namespace zyn::bigint {

Index fast_length(Index at_least)
{
    const Index sixteenth = static_cast<Index>(std::bit_ceil(static_cast<std::uint64_t>(at_least))) / 16;
    for (const int times : {9, 10, 12, 15})
        if (at_least <= times * sixteenth) return times * sixteenth;
    return 16 * sixteenth;
}

/// There are few lengths: all their plans together take 25 MB.
const dft::Plan<double>* plan_for(dft::Data data, Index length)
{
    using Plan = dft::Plan<double>;
    // Every length is a number of four bits times a power of two.
    static std::atomic<const Plan*> plans[2][20][8];
    const int bits = std::bit_width(static_cast<std::uint64_t>(length));
    std::atomic<const Plan*>& kept = plans[data == dft::Data::real][bits][length >> (bits - 4) & 7];
    const Plan* plan = kept;
    if (plan) return plan;

    std::unique_ptr<Plan> made;
    if (Plan::commit(made, data, length) != dft::success) return nullptr;
    // Another thread may have been faster.
    return kept.compare_exchange_strong(plan, made.get()) ? made.release() : plan;
}

}  // namespace zyn::bigint
