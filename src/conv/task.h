// The record of a convolution task. It keeps its own copies of the caller's arrays, and never those of the data.
#pragma once

#include <array>
#include <cstdint>

#include "zyn/conv.h"
#include "zyn/dft.h"

namespace zyn::conv {

inline constexpr int max_rank = 7;

}  // namespace zyn::conv

struct zyn_conv_task {
    using Store = std::array<std::int32_t, zyn::conv::max_rank>;

    std::int32_t status;  // of the last execution; the task is of no use after a failure
    std::int32_t job;
    std::int32_t kept;
    std::int32_t mode;
    std::int32_t kept_by_edit;  // parameter 4, a number without a meaning here
    const std::int32_t* start;  // each of these points into its store, or is null
    const std::int32_t* decimation;
    std::int32_t type;
    std::int32_t external_precision;  // of the data
    std::int32_t internal_precision;  // of the arithmetic
    std::int32_t dims;
    const std::int32_t *xshape, *yshape, *zshape, *xstride;
    const void* x;
    Store start_store, decimation_store, xshape_store, yshape_store, zshape_store, xstride_store;
    std::int32_t check_done;

    // An object that somebody may attach, with the routines that copy and release what it owns.
    void* inner;
    std::int32_t (*inner_destroy)(zyn_conv_task* task, void* inner);
    std::int32_t (*inner_copy)(zyn_conv_task* copy, void** copied, void* inner);

    zyn_dft_record* transform;  // of the last execution, or null: making one takes as long as two transforms
};
