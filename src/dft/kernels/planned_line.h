// Contiguous lines by a dimension's plan, which are scaled afterwards.
#pragma once

#include "dft/engine/plan.h"
#include "dft/lines/fields.h"

namespace zyn::dft {

/// A plan's status as callers of a descriptor know it.
inline int32_t status_of_plan(Status status)
{
    if (status == success) return ZYN_DFT_SUCCESS;
    return status == no_memory ? ZYN_DFT_NO_MEMORY : ZYN_DFT_INTERNAL_ERROR;
}

template <class T>
void scale(T* x, Index count, T factor)
{
    if (factor == 1) return;
    for (Index i = 0; i < count; ++i) x[i] *= factor;
}

/// A kernel for complex data. It takes the scale of the other direction where it stands in for that one.
template <class T, Data data, Direction direction, Direction scaled_as = direction>
int32_t planned_line(const void* in, void* out, const zyn_dft_record* dimension, void* work)
{
    const Plan<T>& plan = *static_cast<const Plan<T>*>(dimension->*Fields<T>::plan[at(data)]);
    const T factor = dimension->*Fields<T>::scale[at(scaled_as)];
    const Index n = dimension->length;
    if constexpr (data == Data::split) {
        const auto from = static_cast<const T* const*>(in);
        const auto to = static_cast<T* const*>(out);
        const Status status = plan.split(direction, from[0], from[1], to[0], to[1], work);
        scale(to[0], n, factor);
        scale(to[1], n, factor);
        return status_of_plan(status);
    } else {
        const auto to = static_cast<T*>(out);
        const Status status = plan.complex(direction, static_cast<const T*>(in), to, work);
        scale(to, 2 * n, factor);
        return status_of_plan(status);
    }
}

}  // namespace zyn::dft
