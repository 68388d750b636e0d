#include "bigint/lines.h"

#include <atomic>
#include <bit>
#include <cmath>
#include <numbers>

namespace zyn::bigint {

Index fast_length(Index at_least)
{
    const Index sixteenth = static_cast<Index>(std::bit_ceil(static_cast<std::uint64_t>(at_least))) / 16;
    for (const int times : {9, 10, 12})
        if (at_least <= times * sixteenth) return times * sixteenth;
    return 16 * sixteenth;
}

/// There are few lengths: up to 2^17 all their lines together take 25 MB.
const Line* line_of(Index length)
try {
    // Every length is a number of four bits times a power of two.
    static std::atomic<const Line*> lines[32][8];
    const int bits = std::bit_width(static_cast<std::uint64_t>(length));
    std::atomic<const Line*>& kept = lines[bits][length >> (bits - 4) & 7];
    const Line* line = kept;
    if (line) return line;

    auto made = std::make_unique<Line>();
    if (dft::Plan<double>::commit(made->plan, dft::Data::complex, length) != dft::success) return nullptr;
    made->quarter_turn.resize(length);
    for (Index k = 0; k < length; ++k) {
        const auto angle = static_cast<double>(std::numbers::pi_v<long double> / 2 * k / length);
        made->quarter_turn[k] = Lanes<double>{std::cos(angle), std::sin(angle)};
    }
    // Another thread may have been faster.
    return kept.compare_exchange_strong(line, made.get()) ? made.release() : line;
} catch (const std::bad_alloc&) {
    return nullptr;
}

}  // namespace zyn::bigint
