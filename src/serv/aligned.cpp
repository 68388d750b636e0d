// Aligned blocks. The 8 bytes below a block hold the address that the allocator gave for it.
#include "serv/aligned.h"

#include <cstring>

#include "base/export.h"
#include "serv/allocator.h"
#include "zyn/serv.h"

namespace zyn {

namespace {

void*& raw_address(void* block) { return static_cast<void**>(block)[-1]; }

/// Takes size + extra bytes and puts the block at (raw + lift), rounded down to the alignment (0: as it is).
void* allocate(std::uint64_t size, std::uint64_t extra, std::uint64_t lift, std::uint64_t alignment)
{
    if (size == 0 || size + extra < size) return nullptr;
    void* raw = allocator().malloc(size + extra);
    if (!raw) return nullptr;
    auto address = reinterpret_cast<std::uintptr_t>(raw) + lift;
    if (alignment) address &= -alignment;
    void* block = reinterpret_cast<void*>(address);
    raw_address(block) = raw;
    return block;
}

}  // namespace

void* serv_aligned_malloc32(std::int64_t size) { return size < 1 ? nullptr : allocate(size, 40, 39, 32); }
void serv_aligned_free32(void* block) { zyn_serv_zyn_free(block); }

}  // namespace zyn

using namespace zyn;

ZYN_EXPORT void* zyn_serv_zyn_malloc(std::uint64_t size, std::int32_t alignment)
{
    std::uint64_t step = static_cast<std::uint32_t>(alignment);
    if (step < 8)
        step = 0;
    else if (step & (step - 1))
        step = 64;
    return allocate(size, step + 8, step + 8, step);
}

ZYN_EXPORT void* zyn_serv_zyn_calloc(std::uint64_t count, std::uint64_t size, std::int32_t alignment)
{
    std::uint64_t total;
    if (__builtin_mul_overflow(count, size, &total)) return nullptr;
    void* block = zyn_serv_zyn_malloc(total, alignment);
    if (block) std::memset(block, 0, total);
    return block;
}

ZYN_EXPORT void* zyn_serv_zyn_realloc(void* block, std::uint64_t size)
{
    if (!block) return allocate(size, 72, 72, 64);
    void* raw = raw_address(block);
    if (!raw) return nullptr;
    // The block keeps its distance from the allocator's address, so that its bytes stay where they are.
    const std::uint64_t offset = static_cast<char*>(block) - static_cast<char*>(raw);
    if (size + offset < size) return nullptr;
    void* moved = allocator().realloc(raw, size + offset);
    if (!moved) return nullptr;
    block = static_cast<char*>(moved) + offset;
    raw_address(block) = moved;
    return block;
}

ZYN_EXPORT void zyn_serv_zyn_free(void* block)
{
    if (block && raw_address(block)) allocator().free(raw_address(block));
}
