// The record's fields that exist for each precision and direction, as templates find them:
//
//     dimension->*Fields<T>::complex_kernel[at(direction)]
#pragma once

#include "dft/engine/plan.h"
#include "zyn/dft.h"

namespace zyn::dft {

template <class T>
struct Fields;

#define ZYN_FIELDS(d, z, Real)                                                                                         \
    template <>                                                                                                        \
    struct Fields<Real> {                                                                                              \
        using R = zyn_dft_record;                                                                                      \
        static constexpr zyn_dft_kernel* R::*complex_kernel[] = {&R::kernel_forward_##z, &R::kernel_backward_##z};     \
        static constexpr zyn_dft_kernel* R::*real_kernel[] = {&R::kernel_forward_##d, &R::kernel_backward_##d};        \
        static constexpr zyn_dft_kernel* R::*parallel_kernel[] = {&R::parallel_forward_##z,                            \
                                                                  &R::parallel_backward_##z};                          \
        static constexpr zyn_dft_converter* R::*converter[] = {&R::converter_forward_##d, &R::converter_backward_##d}; \
        static constexpr zyn_dft_real_pass* R::*real_pass[] = {&R::pass2d_forward_##d, &R::pass2d_backward_##d};       \
        static constexpr zyn_dft_complex_pass* R::*complex_pass = &R::pass2d_##z;                                      \
        static constexpr Real R::*scale[] = {&R::forward_scale_##d, &R::backward_scale_##d};                           \
        static constexpr void* R::*plan[] = {&R::plan_##z, &R::plan_scrambled_##z, &R::plan_split_##d,                 \
                                             &R::plan_real_##d};                                                       \
    };
ZYN_FIELDS(d, z, double)
ZYN_FIELDS(s, c, float)
#undef ZYN_FIELDS

constexpr int at(Direction direction) { return direction == Direction::backward; }
constexpr int at(Data data) { return static_cast<int>(data); }

/// The workspace, for the thread that has committed the descriptor. Others may compute at the same time: for them it is
/// null, and kernels take memory of their own.
inline void* workspace(const zyn_dft_record* d)
{
    return d->workspace_owner == __builtin_thread_pointer() ? d->workspace : nullptr;
}

/// The order in which half a spectrum is stored, and in which forward kernels write it.
inline PackedOrder stored_order(const zyn_dft_record* d)
{
    if (d->conjugate_even_storage == ZYN_DFT_COMPLEX_COMPLEX) return PackedOrder::ccs;
    switch (d->packed_format) {
        case ZYN_DFT_PACKED_NYQ_LAST:
            return PackedOrder::nyquist_last;
        case ZYN_DFT_PACKED_NYQ_SECOND:
            return PackedOrder::native;
        default:
            return PackedOrder::ccs;
    }
}

/// The order in which backward kernels read it. Where several dimensions go to another array, the rows of that array
/// have room for n numbers, and hold them in native order until they are transformed.
inline PackedOrder read_order(const zyn_dft_record* d)
{
    const PackedOrder order = stored_order(d);
    const bool narrow = d->rank > 1 && d->placement == ZYN_DFT_NOT_IN_PLACE;
    return order == PackedOrder::ccs && narrow ? PackedOrder::native : order;
}

/// How many numbers half a spectrum of n real ones takes.
inline Index packed_size(PackedOrder order, Index n) { return order == PackedOrder::ccs ? 2 * (n / 2 + 1) : n; }

/// How many numbers a backward kernel writes. In place, the rows of the long order are longer than the result: the
/// number behind it becomes 0.
inline Index result_size(const zyn_dft_record* d)
{
    const bool longer = d->placement == ZYN_DFT_IN_PLACE && d->packed_format == ZYN_DFT_PACKED_CCS;
    return d->length + (longer && d->dim_index == 0);
}

}  // namespace zyn::dft
