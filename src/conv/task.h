// The record of a convolution task. It keeps its own copies of the caller's arrays, and never those of the data.
#pragma once

#include <algorithm>
#include <array>
#include <atomic>
#include <cstdint>

#include "zyn/conv.h"
#include "zyn/dft.h"

namespace zyn::conv {

inline constexpr int max_rank = 7;

/// A copy of a caller's array with a number for each dimension. It reads as null where the caller gave none.
class Kept {
public:
    Kept() = default;
    /// Of a rank that no execution accepts, as much as there is room for.
    Kept(const std::int32_t* values, std::int32_t dims) : given(values != nullptr)
    {
        if (given) std::copy_n(values, std::clamp(dims, 0, max_rank), copy.begin());
    }
    operator const std::int32_t*() const { return given ? copy.data() : nullptr; }

private:
    bool given = false;
    std::array<std::int32_t, max_rank> copy = {};
};

/// What a task computes, and what somebody may have attached to it.
struct Description {
    std::int32_t job;
    std::int32_t kept;
    std::int32_t mode;
    std::int32_t type;
    std::int32_t external_precision;  // of the data
    std::int32_t internal_precision;  // of the arithmetic
    std::int32_t dims;
    Kept xshape, yshape, zshape, xstride;
    const void* x;
    Kept start = {}, decimation = {};
    std::int32_t kept_by_edit = 0;  // parameter 4, a number without a meaning here

    // An object, with the routines that copy and release what it owns.
    void* inner = nullptr;
    std::int32_t (*inner_destroy)(zyn_conv_task* task, void* inner) = nullptr;
    std::int32_t (*inner_copy)(zyn_conv_task* copy, void** copied, void* inner) = nullptr;
};

}  // namespace zyn::conv

/// Several threads may execute a task at once. They only read its description, and share the rest.
struct zyn_conv_task : zyn::conv::Description {
    std::atomic<std::int32_t> status = 0;              // of an execution that failed: the task is of no use any more
    std::atomic<zyn_dft_record*> transform = nullptr;  // the first execution makes it, which takes as long as two
};
