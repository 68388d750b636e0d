// Every block of the big integers comes from three hooks that callers may replace.
#pragma once

#include <cstdint>
#include <new>

#include "base/scalar.h"
#include "zyn/bigint.h"

namespace zyn::bigint {

using Limb = std::uint64_t;
using Wide = unsigned __int128;

struct Hooks {
    ZynAllocate allocate = zyn_gmp___gmp_default_allocate;
    ZynReallocate reallocate = zyn_gmp___gmp_default_reallocate;
    ZynFree free = zyn_gmp___gmp_default_free;
};
extern Hooks hooks;

/// There is no status for it, and going on would write through a null pointer: ends the process with a message.
[[noreturn]] void out_of_memory();

/// A block from the hook, which must give one.
void* allocate(std::uint64_t bytes);

/// Limbs for the time of a computation, on the stack where they are few.
class WorkLimbs {
public:
    explicit WorkLimbs(Index count) : WorkLimbs(count, std::nothrow)
    {
        if (!limbs) out_of_memory();
    }
    /// May be null: the caller has another way.
    WorkLimbs(Index count, std::nothrow_t)
        : bytes(count * sizeof(Limb)), limbs(count <= few ? on_stack : static_cast<Limb*>(hooks.allocate(bytes)))
    {
    }
    ~WorkLimbs()
    {
        if (limbs && limbs != on_stack) hooks.free(limbs, bytes);
    }
    WorkLimbs(const WorkLimbs&) = delete;
    WorkLimbs& operator=(const WorkLimbs&) = delete;

    operator Limb*() const { return limbs; }

private:
    static constexpr Index few = 256;
    std::uint64_t bytes;
    Limb* limbs;
    Limb on_stack[few];
};

}  // namespace zyn::bigint
