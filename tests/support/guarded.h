// An array with guard bytes on both sides, at a chosen distance from a 64-byte boundary.
#pragma once

#include <gtest/gtest.h>
#include <sanitizer/asan_interface.h>

#include <algorithm>
#include <cstddef>
#include <cstdint>
#include <cstring>
#include <vector>

namespace testing_support {

/// A test's array: nothing outside it may be written. The destructor looks. Nor may anything there be read, which the
/// address sanitizer tells.
template <class T>
class Guarded {
public:
    /// `offset` counts elements from a 64-byte boundary. Elements start as T().
    explicit Guarded(std::ptrdiff_t count, std::ptrdiff_t offset = 0)
        : memory(2 * margin + 64 + (std::max<std::ptrdiff_t>(count, 0) + offset) * sizeof(T), guard),
          count(std::max<std::ptrdiff_t>(count, 0))
    {
        const auto start = reinterpret_cast<std::uintptr_t>(memory.data() + margin);
        first = reinterpret_cast<T*>((start + 63) / 64 * 64) + offset;
        std::fill_n(first, this->count, T());
        ASAN_POISON_MEMORY_REGION(memory.data(), memory.size());
        ASAN_UNPOISON_MEMORY_REGION(first, this->count * sizeof(T));
    }
    Guarded(const Guarded&) = delete;
    Guarded& operator=(const Guarded&) = delete;
    ~Guarded() { EXPECT_TRUE(intact()) << "something outside the array was written"; }

    T* data() { return first; }
    const T* data() const { return first; }
    T& operator[](std::ptrdiff_t i) { return first[i]; }
    const T& operator[](std::ptrdiff_t i) const { return first[i]; }
    T* begin() { return first; }
    T* end() { return first + count; }
    std::ptrdiff_t size() const { return count; }

    bool intact() const
    {
        ASAN_UNPOISON_MEMORY_REGION(memory.data(), memory.size());
        const auto* from = reinterpret_cast<const unsigned char*>(first);
        const auto untouched = [](unsigned char byte) { return byte == guard; };
        return std::all_of(memory.data(), from, untouched) &&
               std::all_of(from + count * sizeof(T), memory.data() + memory.size(), untouched);
    }

private:
    static constexpr unsigned char guard = 0xA5;
    static constexpr std::size_t margin = 256;
    std::vector<unsigned char> memory;
    std::ptrdiff_t count;
    T* first;
};

}  // namespace testing_support
