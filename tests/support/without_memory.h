// Refuses the library all memory, its work buffers included.
#pragma once

#include "serv/allocator.h"
#include "zyn/serv.h"

namespace testing_support {

/// As long as it lives.
class WithoutMemory {
public:
    WithoutMemory()
    {
        zyn_serv_freebuffers();  // or they would serve on
        zyn::allocator().malloc = [](std::size_t) -> void* { return nullptr; };
    }
    ~WithoutMemory() { zyn::allocator() = standard; }

private:
    const zyn::Allocator standard = zyn::allocator();
};

}  // namespace testing_support
