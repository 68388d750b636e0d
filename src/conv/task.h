// The record of a convolution task. It keeps its own copies of the caller's arrays, and never those of the data.
#pragma once

#include <algorithm>
#include <array>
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

}  // namespace zyn::conv

struct zyn_conv_task {
    std::int32_t status = 0;  // of the last execution; the task is of no use after a failure
    std::int32_t job;
    std::int32_t kept;
    std::int32_t mode;
    std::int32_t type;
    std::int32_t external_precision;  // of the data
    std::int32_t internal_precision;  // of the arithmetic
    std::int32_t dims;
    zyn::conv::Kept xshape, yshape, zshape, xstride;
    const void* x;
    zyn::conv::Kept start = {}, decimation = {};
    std::int32_t kept_by_edit = 0;  // parameter 4, a number without a meaning here

    // An object that somebody may attach, with the routines that copy and release what it owns.
    void* inner = nullptr;
    std::int32_t (*inner_destroy)(zyn_conv_task* task, void* inner) = nullptr;
    std::int32_t (*inner_copy)(zyn_conv_task* copy, void** copied, void* inner) = nullptr;

    // Of all executions, or null before the first: making one takes as long as two transforms.
    zyn_dft_record* transform = nullptr;
};
