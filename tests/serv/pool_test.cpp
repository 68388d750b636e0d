/*
 * Checks the buffer pools behind allocate and deallocate: which idle buffer serves a request, what
 * is counted, and how threads and child processes get on with them. The fixture empties the pools
 * before a test and expects a count of zero after it, so a test has to deallocate what it took and
 * then call freebuffers, which releases idle buffers. The totals come from zyn_memstat, and many
 * tests compare them with exact sums, in which a buffer counts as its size plus its alignment.
 */
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <thread>
#include <vector>

#include "support/without_memory.h"
#include "zyn/serv.h"

namespace {

class Pool : public testing::Test {
protected:
    // Idle buffers left from before would serve requests and spoil the exact totals.
    void SetUp() override { zyn_serv_freebuffers(); }
    void TearDown() override { EXPECT_EQ(held().count, 0) << "a test must give back all its buffers"; }

    struct Held {
        std::int64_t bytes;
        std::int32_t count;
        bool operator==(const Held&) const = default;
    };
    static Held held()
    {
        Held all{};
        all.bytes = zyn_serv_zyn_memstat(&all.count);
        return all;
    }
    // Takes only buffers that are still busy; idle ones go with the freebuffers at the end, which
    // must come last.
    static void give_back_all(std::initializer_list<void*> buffers)
    {
        for (void* buffer : buffers) zyn_serv_deallocate(buffer);
        zyn_serv_freebuffers();
    }
};

TEST_F(Pool, AlignsAndReuses)
{
    for (const int alignment : {4, 64, 128, 4096}) {
        void* buffer = zyn_serv_allocate(1000, alignment);
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(buffer) % alignment, 0u);
        zyn_serv_deallocate(buffer);
    }
    // Without this, a buffer of the loop could stay in the pool and add to the 5064 bytes expected
    // below, which are 5000 + 64.
    zyn_serv_freebuffers();
    void* first = zyn_serv_allocate(5000, 100);  // no power of two: 64
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(first) % 64, 0u);
    EXPECT_EQ(held(), (Held{5064, 1}));
    zyn_serv_deallocate(first);
    EXPECT_EQ(zyn_serv_allocate(5000, 64), first);
    EXPECT_EQ(zyn_serv_allocate(0, 64), nullptr);
    give_back_all({first});
}

TEST_F(Pool, PrefersTheExactThenTheFirstLargerBuffer)
{
    void* large = zyn_serv_allocate(9000, 64);
    void* exact = zyn_serv_allocate(3000, 64);
    void* small = zyn_serv_allocate(1000, 64);
    for (void* buffer : {large, exact, small}) zyn_serv_deallocate(buffer);
    EXPECT_EQ(zyn_serv_allocate(3000, 64), exact);
    // The small buffer has 1064 bytes and 2064 are needed, so the large one serves although it has
    // far more than that.
    EXPECT_EQ(zyn_serv_allocate(2000, 64), large);
    void* added = zyn_serv_allocate(2000, 64);  // the small one stays, as long as there is room for another
    EXPECT_EQ(held(), (Held{9064 + 3064 + 1064 + 2064, 4}));
    give_back_all({large, exact, added});
}

TEST_F(Pool, ReplacesASmallerBufferWhenFullAndServesASixthUntracked)
{
    std::vector<void*> buffers;
    for (int i = 0; i < 5; ++i) buffers.push_back(zyn_serv_allocate(100, 64));
    EXPECT_EQ(held(), (Held{5 * 164, 5}));
    // All five places are busy, so this buffer comes from outside the pool: it isn't counted, yet
    // deallocate must accept it.
    void* sixth = zyn_serv_allocate(100, 64);
    EXPECT_EQ(held().count, 5);
    zyn_serv_deallocate(sixth);
    zyn_serv_deallocate(buffers[2]);
    // The idle buffer of 164 bytes is too small and no place is free, so it gives way to one of
    // 5064 bytes.
    buffers[2] = zyn_serv_allocate(5000, 64);
    EXPECT_EQ(held(), (Held{4 * 164 + 5064, 5}));
    for (void* buffer : buffers) zyn_serv_deallocate(buffer);
    zyn_serv_freebuffers();
}

TEST_F(Pool, KeepsBusyBuffersWhenIdleOnesAreFreed)
{
    void *a = zyn_serv_allocate(1000, 128), *b = zyn_serv_allocate(1000, 128), *c = zyn_serv_allocate(1000, 128);
    zyn_serv_deallocate(b);
    EXPECT_EQ(held(), (Held{3 * 1128, 3}));
    zyn_serv_zyn_thread_free_buffers();
    // The bytes of b leave the total, 3384 - 1128 = 2256, but the count stays at 3.
    EXPECT_EQ(held(), (Held{2 * 1128, 3}));
    give_back_all({a, c});
}

TEST_F(Pool, TakesBuffersBackFromOtherThreads)
{
    void* buffer = zyn_serv_allocate(1000, 64);
    std::thread([=] { zyn_serv_deallocate(buffer); }).join();
    EXPECT_EQ(zyn_serv_allocate(1000, 64), buffer);
    give_back_all({buffer});
}

TEST_F(Pool, KeepsNothingOfARefusedRequest)
{
    {
        const testing_support::WithoutMemory refused;
        // Six refusals are more than the five places. If each kept one, the request after them
        // would go untracked and the bytes would not be 1064.
        for (int i = 0; i < 6; ++i) EXPECT_EQ(zyn_serv_allocate(1000, 64), nullptr);
    }
    void* buffer = zyn_serv_allocate(1000, 64);
    EXPECT_EQ(held().bytes, 1064);
    give_back_all({buffer});
}

TEST_F(Pool, PoolsUpToFortyMebibytes)
{
    constexpr std::uint64_t most = 40 << 20;
    void *pooled = zyn_serv_allocate(most, 0), *large = zyn_serv_allocate(most + 1, 0);
    // With alignment 0 nothing is added to the size, and the buffer that is one byte larger isn't
    // counted.
    EXPECT_EQ(held(), (Held{most, 1}));
    give_back_all({pooled, large});
}

// A new thread inherits the record of an ended one: 1,024 records would not last otherwise.
TEST_F(Pool, OutlivesManyShortThreads)
{
    for (int i = 0; i < 1500; ++i) std::thread([] { zyn_serv_deallocate(zyn_serv_allocate(100, 64)); }).join();
    // The threads run one after the other, so each can use the buffer its predecessor left;
    // without that the count would grow with the threads.
    EXPECT_LT(held().count, 100);
    zyn_serv_freebuffers();
}

TEST_F(Pool, ServesManyThreadsAtOnce)
{
    std::vector<std::thread> threads;
    for (int t = 0; t < 8; ++t)
        threads.emplace_back([t] {
            for (int i = 0; i < 3000; ++i) {
                // Sizes change from 10 to 509 numbers, so that threads keep asking for buffers
                // that differ from their last one.
                const std::size_t count = 10 + (i * 37 + t) % 500;
                auto* mine = static_cast<int*>(zyn_serv_allocate(count * sizeof(int), 64));
                std::fill_n(mine, count, t);
                // Giving way while the buffer is filled lets other threads run, whose number would
                // show up here if two shared a buffer.
                if (i % 16 == 0) std::this_thread::yield();
                for (std::size_t k = 0; k < count; ++k) ASSERT_EQ(mine[k], t);
                zyn_serv_deallocate(mine);
            }
        });
    for (std::thread& thread : threads) thread.join();
    zyn_serv_freebuffers();
}

TEST_F(Pool, ServesAChildProcess)
{
    std::atomic<bool> done = false;
    // This thread asks for the totals without pause, so a fork may fall into the middle of a call.
    // The child has no such thread to finish it, and would wait for ever on a lock copied while
    // taken.
    std::thread other([&] {
        while (!done) held();
    });
    for (int i = 0; i < 100; ++i) {
        const pid_t child = fork();
        if (child == 0) {
            alarm(10);  // ends a child that waits for ever
            held();
            _exit(0);
        }
        int status = -1;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0);
    }
    done = true;
    other.join();
}

TEST(PoolSwitch, AnyValueTurnsThePoolsOff)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");  // a new process, which reads the environment anew
    // With the pools off the count is -1, but allocate must still give a buffer. The 7 tells a
    // count that was never written.
    for (const auto& [value, expected] : {std::pair{"0", -1}, {"", 0}}) {
        setenv("ZYN_MM_DISABLE", value, 1);
        EXPECT_EXIT(
            {
                std::int32_t count = 7;
                zyn_serv_zyn_memstat(&count);
                void* buffer = zyn_serv_allocate(100, 64);
                zyn_serv_deallocate(buffer);
                std::exit(buffer && count == expected ? 0 : 1);
            },
            testing::ExitedWithCode(0), "")
            << '"' << value << '"';
    }
    unsetenv("ZYN_MM_DISABLE");
}

}  // namespace
