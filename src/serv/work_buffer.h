// A pooled work buffer that goes back on every path. It may be null: no memory is no error, callers take a slower way.
// It is null for 0 bytes, so that callers may ask for what they don't need.
#pragma once

#include <cstdint>
#include <utility>

#include "zyn/serv.h"

namespace zyn {

class WorkBuffer {
public:
    WorkBuffer() = default;
    explicit WorkBuffer(std::uint64_t bytes, std::int32_t alignment = 128)
        : address(zyn_serv_allocate(bytes, alignment))
    {
    }
    ~WorkBuffer()
    {
        if (address) zyn_serv_deallocate(address);
    }
    WorkBuffer& operator=(WorkBuffer&& other) noexcept
    {
        std::swap(address, other.address);
        return *this;
    }

    void* get() const { return address; }
    explicit operator bool() const { return address != nullptr; }

private:
    void* address = nullptr;
};

}  // namespace zyn
