#include <dlfcn.h>
#include <gtest/gtest.h>
#include <sys/wait.h>
#include <unistd.h>

#include <chrono>
#include <cstdlib>
#include <thread>

#include "zyn/serv.h"

namespace {

/// How many blocks the replacement module gave for one allocation, or -1 when it is not loaded.
int taken_from_replacement()
{
    zyn_serv_zyn_free(zyn_serv_zyn_malloc(100, 64));
    void* module = dlopen("libqmalloc.so", RTLD_NOW | RTLD_NOLOAD);
    return module ? *static_cast<int*>(dlsym(module, "blocks_taken")) : -1;
}

// The module is looked for once in a process: each case starts a new one.
TEST(ReplacementAllocator, ServesAllMemoryOrNone)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    for (const auto& [folder, expected] : {std::pair{"complete", 1}, {"incomplete", -1}}) {
        setenv("LD_LIBRARY_PATH", (std::string(REPLACEMENT_ALLOCATORS "/") + folder).c_str(), 1);
        EXPECT_EXIT(std::exit(taken_from_replacement() == expected ? 0 : 1), testing::ExitedWithCode(0), "") << folder;
    }
    unsetenv("LD_LIBRARY_PATH");
}

#ifndef __SANITIZE_ADDRESS__  // whose own locks a child may find taken
/// Takes memory in a child process that began while another thread was looking for the module.
void fork_meanwhile()
{
    std::thread first([] { taken_from_replacement(); });
    std::this_thread::sleep_for(std::chrono::milliseconds(20));
    const pid_t child = fork();
    if (child == 0) {
        alarm(10);  // ends a child that waits for ever
        _exit(taken_from_replacement() > 0 ? 0 : 1);
    }
    int status = -1;
    waitpid(child, &status, 0);
    first.join();
    std::exit(status == 0 ? 0 : 1);
}

TEST(ReplacementAllocator, IsThereInAChildProcess)
{
    GTEST_FLAG_SET(death_test_style, "threadsafe");
    setenv("LD_LIBRARY_PATH", REPLACEMENT_ALLOCATORS "/complete", 1);
    EXPECT_EXIT(fork_meanwhile(), testing::ExitedWithCode(0), "");
    unsetenv("LD_LIBRARY_PATH");
}
#endif

}  // namespace
