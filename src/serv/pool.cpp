// Work buffers: each thread keeps up to five of them, so that a routine that is called over and over does not go to the
// allocator each time. Taking one and giving it back needs no lock.
//
// A buffer that the pools don't know (too large, too many at once, pools off) is a plain block of the allocator.
#include <pthread.h>

#include <atomic>
#include <cstdlib>
#include <mutex>
#include <utility>

#include "base/export.h"
#include "serv/allocator.h"
#include "zyn/serv.h"

namespace zyn {

namespace {

constexpr int most_threads = 1024;
constexpr int most_buffers = 5;
constexpr std::uint64_t largest_pooled = 40 << 20;

/// One buffer. Only the owning thread fills it; others may give it back, and look at it while they hold the lock.
struct Slot {
    void* raw = nullptr;                      // as the allocator gave it
    std::atomic<void*> handed_out = nullptr;  // as the latest user got it; null without memory
    std::atomic<std::uint64_t> size = 0;      // bytes from the allocator
    std::atomic<bool> busy = false;

    void release()
    {
        handed_out = nullptr;  // first: the address may come back to somebody else at once
        size = 0;
        allocator().free(std::exchange(raw, nullptr));  // in this order: a fork in between must not free it again
    }

    bool refill(std::uint64_t bytes)
    {
        if (raw) release();
        raw = allocator().malloc(bytes);
        if (raw) size = bytes;
        return raw;
    }

    void* take(std::uint64_t alignment)
    {
        auto address = reinterpret_cast<std::uintptr_t>(raw);
        if (alignment) address = (address + alignment - 1) & -alignment;
        busy.store(true, std::memory_order_relaxed);
        handed_out.store(reinterpret_cast<void*>(address), std::memory_order_release);
        return reinterpret_cast<void*>(address);
    }
};

/// A thread's buffers. The owner is known by its pthread_self, which a later thread inherits: short-lived threads thus
/// follow one another on the same few records.
struct Record {
    std::atomic<pthread_t> owner = 0;
    std::atomic<int> count = 0;  // slots in use since the last clean-up
    Slot slots[most_buffers];

    bool give_back(void* buffer)
    {
        for (int i = 0; i < count.load(std::memory_order_acquire); ++i)
            if (slots[i].handed_out.load(std::memory_order_acquire) == buffer) {
                slots[i].busy.store(false, std::memory_order_release);
                return true;
            }
        return false;
    }

    /// Frees the idle buffers. True when none is busy.
    bool release_idle()
    {
        bool idle = true;
        for (int i = 0; i < count; ++i) {
            if (slots[i].busy.load(std::memory_order_acquire))
                idle = false;
            else if (slots[i].raw)
                slots[i].release();
        }
        if (idle) count = 0;
        return idle;
    }
};

constinit Record records[most_threads];
constinit std::atomic<int> record_count = 0;

constinit std::mutex mutex;

// A child process has none of the other threads, and would wait for ever for a lock that one of them holds.
const int registered = pthread_atfork([] { mutex.lock(); }, [] { mutex.unlock(); }, [] { mutex.unlock(); });

/// Any value but an empty one turns the pools off. Threads that ask at the same time each look for themselves: if they
/// waited for one of them, the child of a fork might wait for ever.
bool pools_off()
{
    static constinit std::atomic<int> off = -1;  // nobody has looked
    if (off < 0) {
        const auto set = [](const char* name) {
            const char* value = std::getenv(name);
            return value && *value;
        };
        off = set("ZYN_DISABLE_FAST_MM") || set("ZYN_MM_DISABLE");
    }
    return off;
}

/// The calling thread's record, or null.
Record* find_record()
{
    thread_local Record* latest = nullptr;
    const pthread_t self = pthread_self();
    if (latest && latest->owner.load(std::memory_order_relaxed) == self) return latest;
    for (int i = record_count.load(std::memory_order_acquire); i-- > 0;)
        if (records[i].owner.load(std::memory_order_relaxed) == self) return latest = &records[i];
    return nullptr;
}

Record* add_record()
{
    const std::lock_guard lock(mutex);
    const int index = record_count;
    if (index == most_threads) return nullptr;
    records[index].owner = pthread_self();
    record_count.store(index + 1, std::memory_order_release);
    return &records[index];
}

/// The first idle buffer of just this size, else the first larger one, else a new one, else the first smaller one
/// replaced. Null when all are busy.
Slot* choose_slot(Record& record, std::uint64_t size)
{
    Slot *larger = nullptr, *smaller = nullptr;
    const int count = record.count.load(std::memory_order_relaxed);
    for (int i = 0; i < count; ++i) {
        Slot& slot = record.slots[i];
        if (slot.busy.load(std::memory_order_acquire)) continue;
        const std::uint64_t held = slot.size.load(std::memory_order_relaxed);
        if (held == size) return &slot;
        Slot*& first = held > size ? larger : smaller;
        if (!first) first = &slot;
    }
    if (larger) return larger;
    if (count == most_buffers) return smaller;
    record.count.store(count + 1, std::memory_order_release);
    return &record.slots[count];
}

}  // namespace

}  // namespace zyn

using namespace zyn;

ZYN_EXPORT void* zyn_serv_allocate(std::uint64_t size, std::int32_t alignment)
{
    if (size == 0) return nullptr;
    if (pools_off() || size > largest_pooled) return allocator().malloc(size);

    std::uint64_t step = alignment < 4 ? 0 : alignment;
    if (step & (step - 1)) step = 64;
    const std::uint64_t needed = size + step;

    Record* record = find_record();
    if (!record) record = add_record();
    Slot* slot = record ? choose_slot(*record, needed) : nullptr;
    if (!slot) return allocator().malloc(size);
    if (slot->size.load(std::memory_order_relaxed) < needed && !slot->refill(needed)) return nullptr;
    return slot->take(step);
}

ZYN_EXPORT void zyn_serv_deallocate(void* buffer)
{
    if (!buffer) return;
    if (!pools_off()) {
        Record* own = find_record();
        if (own && own->give_back(buffer)) return;
        const std::lock_guard lock(mutex);
        for (int i = 0; i < record_count; ++i)
            if (records[i].give_back(buffer)) return;
    }
    allocator().free(buffer);
}

ZYN_EXPORT void zyn_serv_zyn_thread_free_buffers()
{
    if (pools_off()) return;
    if (Record* record = find_record()) record->release_idle();
}

ZYN_EXPORT void zyn_serv_freebuffers()
{
    if (pools_off()) return;
    const std::lock_guard lock(mutex);
    bool idle = true;
    for (int i = 0; i < record_count; ++i) idle &= records[i].release_idle();
    if (!idle) return;
    for (int i = 0; i < record_count; ++i) records[i].owner = 0;
    record_count = 0;
}

ZYN_EXPORT std::int64_t zyn_serv_zyn_memstat(std::int32_t* count)
{
    *count = -1;
    if (pools_off()) return 0;
    const std::lock_guard lock(mutex);
    std::int64_t bytes = 0;
    *count = 0;
    for (int i = 0; i < record_count; ++i) {
        const int slots = records[i].count;
        *count += slots;
        for (int k = 0; k < slots; ++k) bytes += records[i].slots[k].size;
    }
    return bytes;
}
