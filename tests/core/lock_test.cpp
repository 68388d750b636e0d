// The library's lock across fork.
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <atomic>
#include <thread>

#include "core/core.h"

namespace {

// A second thread takes and drops the lock without pause, so that a fork may well fall while it is
// held. The child gets no copy of that thread, so nothing there could release a lock copied as
// taken.
TEST(Lock, IsFreeInAChildProcess)
{
    std::atomic<bool> done = false;
    std::thread other([&] {
        while (!done) {
            zyn_serv_lock();
            zyn_serv_unlock();
        }
    });
    for (int i = 0; i < 100; ++i) {
        const pid_t child = fork();
        if (child == 0) {
            alarm(10);  // ends a child that waits for ever
            zyn_serv_lock();
            _exit(0);
        }
        int status = -1;
        waitpid(child, &status, 0);
        EXPECT_EQ(status, 0);
    }
    done = true;
    other.join();
}

}  // namespace
