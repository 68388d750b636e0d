// The tables of a plan: vectors on 32-byte boundaries. Without memory they throw std::bad_alloc, whatever was built
// before releases itself, and the commit makes a status of it.
#pragma once

#include <cstddef>
#include <new>
#include <vector>

#include "zyn/serv.h"

namespace zyn::dft {

template <class T>
struct TableAllocator {
    using value_type = T;
    TableAllocator() = default;
    template <class U>
    TableAllocator(const TableAllocator<U>&)
    {
    }
    T* allocate(std::size_t count)
    {
        if (void* block = zyn_serv_zyn_malloc(count * sizeof(T), 32)) return static_cast<T*>(block);
        throw std::bad_alloc();
    }
    void deallocate(T* block, std::size_t) { zyn_serv_zyn_free(block); }
    bool operator==(const TableAllocator&) const = default;
};

template <class T>
using Table = std::vector<T, TableAllocator<T>>;

}  // namespace zyn::dft
