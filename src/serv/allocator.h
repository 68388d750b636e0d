// The four routines that all memory comes from.
#pragma once

#include <cstddef>

namespace zyn {

struct Allocator {
    void* (*malloc)(std::size_t bytes);
    void* (*calloc)(std::size_t count, std::size_t bytes);
    void* (*realloc)(void* block, std::size_t bytes);
    void (*free)(void* block);
};

/// Chosen by the first call, then the same for the life of the process. Only tests put other routines in.
Allocator& allocator();

}  // namespace zyn
