// Threads that wait for shares of work, since starting one takes as long as a small transform. They are started when
// they are needed first, and end with the process.
#pragma once

#include <emmintrin.h>
#include <pthread.h>
#include <signal.h>

#include <atomic>
#include <exception>
#include <mutex>
#include <new>
#include <thread>
#include <type_traits>

namespace zyn::dft {

class Workers {
public:
    /// Calls work(0) … work(count - 1), on this thread and on others, and returns when all are done. While another
    /// thread's work runs, or where no thread can be started, this one does more of them.
    template <class Work>
    void run(int count, const Work& work)
    {
        const std::unique_lock lock(busy, std::try_to_lock);
        if (!lock) {
            for (int i = 0; i < count; ++i) work(i);
            return;
        }
        start_threads(count - 1);
        job = &work;
        call = [](const void* job, int i) { (*static_cast<const Work*>(job))(i); };
        total = count;
        floating_point_mode = _mm_getcsr();
        next = 0;
        inside = 0;
        ++round;
        round.notify_all();
        take_shares();
        // A thread that wakes up later than this finds the door closed: on a busy machine that can be milliseconds.
        for (int others = 0; !inside.compare_exchange_strong(others, closed); others = 0) wait(inside, others);
    }

private:
    static constexpr int closed = -1;

    /// As many as the system and the memory allow. They take none of the program's signals, only those of their own
    /// faults.
    void start_threads(int wanted)
    {
        if (threads >= wanted) return;
        sigset_t signals, before;
        sigfillset(&signals);
        for (const int fault : {SIGSEGV, SIGBUS, SIGFPE, SIGILL, SIGTRAP, SIGSYS}) sigdelset(&signals, fault);
        pthread_sigmask(SIG_BLOCK, &signals, &before);
        try {
            for (; threads < wanted; ++threads)
                std::thread([this, seen = round.load()] { wait_and_work(seen); }).detach();
        } catch (const std::exception&) {
        }
        pthread_sigmask(SIG_SETMASK, &before, nullptr);
    }
    /// Until it is no longer `old`. The next pass of a transform follows soon, and waking up takes longer than that.
    static void wait(const std::atomic<int>& value, int old)
    {
        for (int i = 0; i < 4000 && value == old; ++i) _mm_pause();
        value.wait(old);
    }
    void take_shares()
    {
        for (int i = next++; i < total; i = next++) call(job, i);
    }
    bool enter()
    {
        int others = inside;
        while (others != closed && !inside.compare_exchange_weak(others, others + 1)) {
        }
        return others != closed;
    }
    [[noreturn]] void wait_and_work(int seen)
    {
        for (;;) {
            wait(round, seen);
            seen = round;
            if (!enter()) continue;
            _mm_setcsr(floating_point_mode);
            take_shares();
            if (--inside == 0) inside.notify_one();
        }
    }

    std::mutex busy;
    const void* job = nullptr;
    void (*call)(const void* job, int i) = nullptr;
    int threads = 0, total = 0;
    unsigned floating_point_mode = 0;  // the caller's: rounding, traps, denormal numbers
    std::atomic<int> round = 0, next = 0;
    std::atomic<int> inside = closed;  // how many other threads look for shares
};

/// Those of this process. A fork takes only the thread that asked for it. Nothing is left to do in the first call, or a
/// fork in the middle of it would leave the child waiting for ever.
inline constinit Workers workers;
inline const int registered = pthread_atfork(nullptr, nullptr, [] { new (&workers) Workers; });
static_assert(std::is_trivially_destructible_v<Workers>, "its threads wait until the process ends");

}  // namespace zyn::dft
