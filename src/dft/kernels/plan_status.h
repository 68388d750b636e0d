#pragma once

#include "dft/engine/plan.h"
#include "zyn/dft.h"

namespace zyn::dft {

/// A plan's status as callers of a descriptor know it.
inline int32_t status_of_plan(Status status)
{
    if (status == success) return ZYN_DFT_SUCCESS;
    return status == no_memory ? ZYN_DFT_NO_MEMORY : ZYN_DFT_INTERNAL_ERROR;
}

}  // namespace zyn::dft
