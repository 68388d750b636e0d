// What the waiting threads have in common with the program around them, and what not.
#include "dft/lines/workers.h"

#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <barrier>

using namespace zyn::dft;

namespace {

/// Calls work() on this thread and on two others.
template <class Work>
void on_three_threads(const Work& work)
{
    std::barrier all(3);  // each takes one share
    workers.run(3, [&](int) {
        all.arrive_and_wait();
        work();
    });
}

TEST(Workers, LeaveSignalsToTheProgramButForTheirFaults)
{
    const pthread_t caller = pthread_self();
    on_three_threads([&] {
        sigset_t blocked;
        pthread_sigmask(SIG_BLOCK, nullptr, &blocked);
        EXPECT_EQ(sigismember(&blocked, SIGTERM), !pthread_equal(pthread_self(), caller));
        EXPECT_EQ(sigismember(&blocked, SIGSEGV), 0);
    });
}

TEST(Workers, CalculateInTheirCallersMode)
{
    const unsigned before = _mm_getcsr();
    for (const unsigned rounding : {_MM_ROUND_UP, _MM_ROUND_NEAREST}) {
        _MM_SET_ROUNDING_MODE(rounding);
        on_three_threads([&] { EXPECT_EQ(_MM_GET_ROUNDING_MODE(), rounding); });
    }
    _mm_setcsr(before);
}

#ifndef __SANITIZE_ADDRESS__  // under which a child may wait for ever when it starts a thread
TEST(Workers, ServeAChildProcess)
{
    std::atomic<bool> done = false;
    std::thread other([&] {
        while (!done) on_three_threads([] {});
    });
    for (int i = 0; i < 50; ++i) {
        const pid_t child = fork();
        if (child == 0) {
            alarm(10);  // ends a child that waits for ever
            on_three_threads([] {});
            _exit(0);
        }
        int status = -1;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0);
    }
    done = true;
    other.join();
}
#endif

}  // namespace
