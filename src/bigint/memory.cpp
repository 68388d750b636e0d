// The memory hooks, their defaults, and the temporary block of each thread.
#include "bigint/memory.h"

#include <algorithm>
#include <cstdio>
#include <cstdlib>
#include <cstring>

#include "base/export.h"
#include "zyn/serv.h"

namespace zyn::bigint {

// Blocks are handed out through three replaceable hooks, and the defaults behind them keep each
// block's size in front of it. Freeing and reallocating therefore read that stored size and ignore
// the one the caller passes. The temporary block of a thread bypasses the hooks: it is taken and
// released by the defaults, whatever is installed. Being constinit, the hooks are set before any
// constructor of a static object can allocate.
constinit Hooks hooks;

void out_of_memory()
{
    std::fputs("zyn: no memory for a big integer\n", stderr);
    std::abort();
}

void* allocate(std::uint64_t bytes)
{
    void* block = hooks.allocate(bytes);
    if (!block) out_of_memory();
    return block;
}

namespace {

// A default block p begins 64 bytes into an aligned one. Below it stand its size (p - 8) and, in the byte p - 9, how
// far that byte lies from the start.
constexpr std::uint64_t head = 64;

std::uint64_t stored_size(const void* block)
{
    std::uint64_t size;
    std::memcpy(&size, static_cast<const char*>(block) - 8, sizeof size);
    return size;
}

thread_local void* temporary = nullptr;

void release_temporary()
{
    if (temporary) zyn_gmp___gmp_default_free(temporary, stored_size(temporary));
    temporary = nullptr;
}

}  // namespace

}  // namespace zyn::bigint

using namespace zyn::bigint;

ZYN_EXPORT void* zyn_gmp___gmp_default_allocate(std::uint64_t size)
{
    // The sum wraps for sizes from 2^64 - 64 on, which would give a tiny block.
    if (size + head < size) return nullptr;
    auto* start = static_cast<unsigned char*>(zyn_serv_zyn_malloc(size + head, 32));
    if (!start) return nullptr;
    unsigned char* block = start + head;
    block[-9] = head - 9;
    std::memcpy(block - 8, &size, sizeof size);
    return block;
}

ZYN_EXPORT void zyn_gmp___gmp_default_free(void* block, std::uint64_t)
{
    if (!block) return;
    const auto* byte = static_cast<unsigned char*>(block);
    // With 55 in the byte, p - 9 - 55 is p - 64, the start that the allocator gave.
    zyn_serv_zyn_free(const_cast<unsigned char*>(byte - 9 - byte[-9]));
}

// The block always moves. Without memory the result is null and the old block stays valid;
// shrinking from 100 bytes to 40 copies 40.
ZYN_EXPORT void* zyn_gmp___gmp_default_reallocate(void* block, std::uint64_t, std::uint64_t new_size)
{
    void* moved = zyn_gmp___gmp_default_allocate(new_size);
    if (!block || !moved) return moved;
    std::memcpy(moved, block, std::min(stored_size(block), new_size));
    zyn_gmp___gmp_default_free(block, 0);
    return moved;
}

ZYN_EXPORT void zyn_gmp___gmp_set_memory_functions(ZynAllocate allocate, ZynReallocate reallocate, ZynFree free)
{
    // A fresh Hooks holds the defaults, so a null argument restores that one.
    const Hooks defaults;
    hooks = {allocate ? allocate : defaults.allocate, reallocate ? reallocate : defaults.reallocate,
             free ? free : defaults.free};
}

ZYN_EXPORT ZynAllocate zyn_gmp___gmp_allocate_func_ptr() { return hooks.allocate; }
ZYN_EXPORT ZynReallocate zyn_gmp___gmp_reallocate_func_ptr() { return hooks.reallocate; }
ZYN_EXPORT ZynFree zyn_gmp___gmp_free_func_ptr() { return hooks.free; }

ZYN_EXPORT void* zyn_gmp__imptmpmalloc(std::uint64_t size) { return temporary = zyn_gmp___gmp_default_allocate(size); }
ZYN_EXPORT void zyn_gmp__imptmpmark() { release_temporary(); }
ZYN_EXPORT void zyn_gmp__imptmpfree() { release_temporary(); }
