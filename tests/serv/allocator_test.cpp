#include <dlfcn.h>
#include <gtest/gtest.h>

#include <cstdlib>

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

}  // namespace
