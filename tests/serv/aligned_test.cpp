/*
 * Checks the aligned malloc, calloc, realloc and free: how blocks are aligned, where the
 * allocator's own address is kept, and when null comes back. Blocks go back through the matching
 * free, as they needn't begin where the allocator's memory does.
 */
#include <gtest/gtest.h>

#include <cstdint>
#include <cstring>
#include <limits>

#include "zyn/serv.h"

namespace {

std::uintptr_t address(void* block) { return reinterpret_cast<std::uintptr_t>(block); }
std::uintptr_t raw(void* block) { return static_cast<std::uintptr_t*>(block)[-1]; }

TEST(AlignedBlocks, KeepTheAllocatorsAddressBelow)
{
    struct Case {
        std::int32_t alignment;
        std::uintptr_t expected;
    };
    // An alignment that is no power of two, such as 24 or -64, must act as 64; for 0 and 7 nothing
    // is demanded.
    for (const Case& c : {Case{0, 1}, {7, 1}, {8, 8}, {32, 32}, {64, 64}, {24, 64}, {-64, 64}, {4096, 4096}}) {
        void* block = zyn_serv_zyn_malloc(100, c.alignment);
        std::memset(block, 1, 100);
        EXPECT_EQ(address(block) % c.expected, 0u) << c.alignment;
        EXPECT_GE(address(block) - raw(block), 8u);
        EXPECT_LE(address(block) - raw(block), c.expected + 8);
        zyn_serv_zyn_free(block);
    }
    zyn_serv_zyn_free(nullptr);
}

TEST(AlignedBlocks, AreNullForNothingAndForMoreThanThereIs)
{
    constexpr std::uint64_t most = std::numeric_limits<std::uint64_t>::max();
    EXPECT_EQ(zyn_serv_zyn_malloc(0, 64), nullptr);
    // Adding 64 and 8 to this size would wrap round to 51, a request that could succeed.
    EXPECT_EQ(zyn_serv_zyn_malloc(most - 20, 64), nullptr);
    EXPECT_EQ(zyn_serv_zyn_calloc(0, 8, 64), nullptr);
    EXPECT_EQ(zyn_serv_zyn_calloc(most / 2, 3, 64), nullptr);
    EXPECT_EQ(zyn_serv_zyn_realloc(nullptr, 0), nullptr);
    EXPECT_EQ(zyn_serv_zyn_realloc(nullptr, most - 20), nullptr);
}

TEST(AlignedBlocks, StartWithZerosAndGrowWithTheirBytes)
{
    auto* block = static_cast<unsigned char*>(zyn_serv_zyn_calloc(3, 8, 64));
    for (int i = 0; i < 24; ++i) EXPECT_EQ(block[i], 0);
    for (int i = 0; i < 24; ++i) block[i] = i;
    // A refused request must leave the old block valid, since the next line passes it on again.
    EXPECT_EQ(zyn_serv_zyn_realloc(block, std::numeric_limits<std::uint64_t>::max() - 20), nullptr);
    block = static_cast<unsigned char*>(zyn_serv_zyn_realloc(block, 1 << 20));
    for (int i = 0; i < 24; ++i) EXPECT_EQ(block[i], i);
    block[(1 << 20) - 1] = 1;
    zyn_serv_zyn_free(block);
}

}  // namespace
