// Aligned blocks. The 8 bytes below a block hold the address that the allocator gave for it.
#include <bit>
#include <cstdint>
#include <cstring>

#include "base/export.h"
#include "serv/allocator.h"
#include "zyn/serv.h"

namespace zyn {

namespace {

void*& raw_address(void* block) { return static_cast<void**>(block)[-1]; }

/// The alignment is a power of two from 8 on, or 0 for none.
void* allocate(std::uint64_t size, std::uint64_t alignment)
{
    const std::uint64_t extra = alignment + 8;
    if (size == 0 || size + extra < size) return nullptr;
    void* raw = allocator().malloc(size + extra);
    if (!raw) return nullptr;
    auto address = reinterpret_cast<std::uintptr_t>(raw) + extra;
    if (alignment) address &= -alignment;
    void* block = reinterpret_cast<void*>(address);
    raw_address(block) = raw;
    return block;
}

}  // namespace

}  // namespace zyn

using namespace zyn;

ZYN_EXPORT void* zyn_serv_zyn_malloc(std::uint64_t size, std::int32_t alignment)
{
    const auto asked = static_cast<std::uint32_t>(alignment);
    return allocate(size, asked < 8 ? 0 : std::has_single_bit(asked) ? asked : 64);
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
    if (!block) return allocate(size, 64);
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
