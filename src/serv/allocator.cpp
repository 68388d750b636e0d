// A replacement module serves all memory when it is there and offers all four routines; otherwise the standard library
// does.
#include "serv/allocator.h"

#include <dlfcn.h>
#include <pthread.h>
#include <sys/mman.h>

#include <atomic>
#include <cstdint>
#include <cstdlib>
#include <mutex>

namespace zyn {

namespace {

/// The module's entries are variables that hold the routines.
template <class Routine>
bool read_entry(void* module, const char* name, Routine& routine)
{
    const void* entry = dlsym(module, name);
    if (entry) routine = *static_cast<const Routine*>(entry);
    return entry && routine;
}

/// Large blocks ask for large pages. Page by page, the first touch takes most of a long transform's time: 36 million
/// points are 2.6 times as fast.
void* allocate(std::size_t bytes)
{
    constexpr std::uintptr_t large = 8 << 20, page = 4096;
    void* const block = std::malloc(bytes);
    if (block && bytes >= large) {
        const std::uintptr_t first = reinterpret_cast<std::uintptr_t>(block) & ~(page - 1);
        madvise(reinterpret_cast<void*>(first + page), bytes - page, MADV_HUGEPAGE);  // no more than advice
    }
    return block;
}

Allocator choose()
{
    if (void* module = dlopen("libqmalloc.so", RTLD_NOW | RTLD_LOCAL)) {
        Allocator replacement{};
        if (read_entry(module, "q_malloc_dll", replacement.malloc) &&
            read_entry(module, "q_calloc_dll", replacement.calloc) &&
            read_entry(module, "q_realloc_dll", replacement.realloc) &&
            read_entry(module, "q_free_dll", replacement.free))
            return replacement;
        dlclose(module);
    }
    return {allocate, std::calloc, std::realloc, std::free};
}

constinit std::mutex choosing;

// A fork waits for a choice that another thread is making: in the child it would never end.
const int registered = pthread_atfork([] { choosing.lock(); }, [] { choosing.unlock(); }, [] { choosing.unlock(); });

}  // namespace

Allocator& allocator()
{
    static constinit Allocator chosen{};
    static constinit std::atomic<bool> done = false;
    if (!done.load(std::memory_order_acquire)) {
        const std::lock_guard lock(choosing);
        if (!done) chosen = choose(), done = true;
    }
    return chosen;
}

}  // namespace zyn
