// Complex transforms: whole batches, planes, and what callers share out among threads of their own.
#include <cstdlib>

#include "base/export.h"
#include "dft/lines/drivers.h"
#include "dft/lines/passes.h"
#include "serv/work_buffer.h"

namespace zyn::dft {
namespace {

/// Dimension 0 of complex data.
template <class T>
void set_lines(Passes<T>& passes)
{
    const Axis& axis = passes.axes[0];
    // The data pointer stays null, as the arrays are known only when the passes run. The 1 is the
    // distance from a real part to its imaginary one, which lies right behind it.
    passes.in_line = {nullptr, axis.length, axis.in, 1};
    passes.out_line = {nullptr, axis.length, axis.out, 1};
}

// The descriptor counts strides in complex elements, an Axis in real numbers, so strides are
// doubled: an input stride of 3 becomes 6. In place the output stride of the dimension isn't read
// at all, and the input stride serves both sides.
Axis axis_of(const zyn_dft_record* dimension, bool in_place)
{
    const Index out = in_place ? dimension->input_stride : dimension->output_stride;
    return {dimension->length, 2 * dimension->input_stride, 2 * out};
}

// Follows the linked list of dimensions from d on, so axes[0] and kernels[0] belong to the record
// passed in. The order matters to callers that replace kernels by index.
template <class T>
Passes<T> passes_of(const zyn_dft_record* d, bool in_place, Direction direction, void* work)
{
    Passes<T> passes;
    for (; d; d = d->next) passes.add(complex_kernel<T>(d, direction, work), axis_of(d, in_place));
    // Only after the loop, because set_lines() reads axes[0].
    set_lines(passes);
    return passes;
}

// Steps count numbers of type T. With in_step 1 this scatters a dense line, with out_step 1 it
// gathers one.
template <class T>
void copy(const T* in, Index in_step, T* out, Index out_step, Index n)
{
    for (Index i = 0; i < n; ++i) out[i * out_step] = in[i * in_step];
}

/// Real and imaginary parts in two arrays each; one dimension only.
template <class T>
int transform_split(const zyn_dft_record* d, bool in_place, Direction direction, const T* const* in, T* const* out,
                    Index count, void* work)
{
    if (d->rank != 1) return ZYN_DFT_UNIMPLEMENTED;
    const LineKernel kernel = complex_kernel<T>(d, direction, work);
    // Strides and distances aren't doubled here: real and imaginary parts have arrays of their
    // own, so an element is one number in each.
    const Index n = d->length, in_stride = d->input_stride, out_stride = in_place ? in_stride : d->output_stride;
    const Index in_distance = d->input_distance, out_distance = in_place ? in_distance : d->output_distance;
    // The kernel gets pointers but no strides, so it works on dense lines. A side with stride 1 is
    // handed over directly, and another one goes through the buffer.
    const bool load = in_stride != 1, store = out_stride != 1;
    // Room for one transform, n real parts and then n imaginary ones, used again for each t and
    // shared by loading and storing. If both strides are 1 the size is 0, which is why the check
    // below looks at the pointer only when a copy is needed.
    const WorkBuffer buffer(load || store ? 2 * n * sizeof(T) : 0, 256);
    if ((load || store) && !buffer) return ZYN_DFT_NO_MEMORY;
    T* slot = static_cast<T*>(buffer.get());
    T* slots[] = {slot, slot + n};
    for (Index t = 0; t < count; ++t) {
        const T* from[] = {in[0] + t * in_distance, in[1] + t * in_distance};
        T* to[] = {out[0] + t * out_distance, out[1] + t * out_distance};
        if (load)
            for (int part = 0; part < 2; ++part) copy(from[part], in_stride, slots[part], 1, n);
        // The kernel expects the address of a pair of pointers, not of the numbers. Where both
        // sides are copied, source and result are the same slots and the kernel works in place.
        const void* source = from;
        if (load) source = slots;
        // The first status other than 0 ends the batch. Transforms before this one have been
        // stored by then, and a count of 0 never gets here and gives 0.
        if (int status = kernel(source, store ? slots : to)) return status;
        if (store)
            for (int part = 0; part < 2; ++part) copy<T>(slots[part], 1, to[part], out_stride, n);
    }
    return 0;
}

/// Dimensions 0 and 1 of one transform.
template <class T>
int transform_plane(void* data, Index stride0, Index stride1, zyn_dft_kernel* kernel0, zyn_dft_kernel* kernel1,
                    const zyn_dft_record* d, void* work)
{
    Passes<T> passes;
    // The plane is transformed in place, so both strides of an Axis are the same. Lengths come
    // from the descriptor, which must have a second dimension, while strides and kernels are the
    // caller's.
    passes.add({kernel0, d, work}, {d->length, 2 * stride0, 2 * stride0});
    passes.add({kernel1, d->next, work}, {d->next->length, 2 * stride1, 2 * stride1});
    set_lines(passes);
    return passes.run(1, 1, static_cast<T*>(data), static_cast<T*>(data));
}

/// `count` lines with these strides between elements and between lines.
template <class T>
int transform_some(const LineKernel& kernel, const void* in, Index in_stride, Index in_distance, void* out,
                   Index out_stride, Index out_distance, Index count)
{
    // The length is that of the kernel's own dimension, not of the descriptor's first one, so a
    // caller that works along dimension 1 has to put that record into the kernel. Strides and
    // distances arrive in complex elements: 1 and 8 become 2 and 16.
    const Index n = kernel.dimension->length;
    return transform_lines<T>(kernel, {static_cast<const T*>(in), n, 2 * in_stride, 1, 2 * in_distance},
                              {static_cast<T*>(out), n, 2 * out_stride, 1, 2 * out_distance}, count);
}

/// A thread's share of planes.
template <class T>
int transform_planes(const zyn_dft_record* d, bool in_place, const void* in, void* out, Index count,
                     zyn_dft_kernel* kernel0, zyn_dft_kernel* kernel1, void* work)
{
    // Forward here only selects the kernels that passes_of() fills in. Those of dimensions 0 and 1
    // are replaced by the caller's next, which thus settle the direction for these two. The
    // descriptor needs at least two dimensions.
    Passes<T> passes = passes_of<T>(d, in_place, Direction::forward, work);
    passes.kernels[0].run = kernel0;
    passes.kernels[1].run = kernel1;
    return passes.some_planes(in, out, count);
}

}  // namespace

template <class T>
int transform_complex(const zyn_dft_record* d, bool in_place, Direction direction, const void* in, void* out,
                      Index count, const Team& team)
{
    // Here in and out are the addresses of two pointers each, so this has to be decided before
    // they are taken for arrays of numbers below.
    if (d->complex_storage == ZYN_DFT_REAL_REAL)
        return transform_split<T>(d, in_place, direction, static_cast<const T* const*>(in), static_cast<T* const*>(out),
                                  count, team.work);
    Passes<T> passes = passes_of<T>(d, in_place, direction, team.work);
    const Axis batch = {count, 2 * d->input_distance, 2 * (in_place ? d->input_distance : d->output_distance)};
    const T* from = static_cast<const T*>(in);
    T* to = static_cast<T*>(out);
    // A single transform is the only case that gets the whole team. Batches below run without it,
    // with just its workspace in the kernels.
    if (count == 1) return passes.run(team, from, to);
    const int last = passes.rank - 1;
    // The batch becomes an axis of the passes for one dimension, or where transforms lie closer
    // together in the output than the elements of a row. With output stride 4 and distance 1 that
    // is 2 < 8: the transforms are interleaved. Strides may be negative, hence the absolute
    // values.
    if (last == 0 || std::abs(batch.out) < std::abs(passes.axes[0].out)) {
        passes.batch = batch;
        return count < 1 ? 0 : passes.run(last, last, from, to);
    }
    int status = 0;
    // Transforms that lie apart go one after the other, up to the first failure. The steps of
    // batch are in real numbers already, as are the pointers.
    for (Index t = 0; t < count && !status; ++t)
        status = passes.run(last, last, from + t * batch.in, to + t * batch.out);
    return status;
}

// The header only declares the template, and run_batch refers to it from other sources, so both
// precisions must be instantiated here to be found by the linker.
#define INSTANTIATE(T) \
    template int transform_complex<T>(const zyn_dft_record*, bool, Direction, const void*, void*, Index, const Team&);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace zyn::dft

using namespace zyn::dft;

// Entry points for callers with threads of their own. Counts and strides come by pointer. Some
// return the status, while the void ones write it to *status. The _c_ functions run along
// dimension 0. The _r_ function runs along dimension 1, so it passes the next record and swaps the
// strides: stride1 lies between elements, stride0 between lines. A second dimension of length 1
// gives 0 without a kernel call. In the _par functions the bool says whether output strides are
// those of the input, and kernels come from the caller.
#define DEFINE(z, T)                                                                                                   \
    ZYN_EXPORT int32_t zyn_dft_x##z##dft2d ZYN_DFT_COMPLEX_PASS_ARGUMENTS                                              \
    {                                                                                                                  \
        return transform_plane<T>(data, *stride0, *stride1, kernel0, kernel1, descriptor, work);                       \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_dft_##z##2_c_dft ZYN_DFT_LINES_ARGUMENTS                                                       \
    {                                                                                                                  \
        *status =                                                                                                      \
            transform_some<T>({kernel, descriptor, work}, data, *stride0, *stride1, data, *stride0, *stride1, *count); \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_dft_##z##2_c_out_dft ZYN_DFT_ROWS_OUT_ARGUMENTS                                                \
    {                                                                                                                  \
        *status = transform_some<T>({kernel, descriptor, work}, in, *in_stride0, *in_stride1, out, *out_stride0,       \
                                    *out_stride1, *count);                                                             \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_dft_##z##2_r_dft ZYN_DFT_LINES_ARGUMENTS                                                       \
    {                                                                                                                  \
        const zyn_dft_record* next = descriptor->next;                                                                 \
        *status = next->length == 1 ? 0                                                                                \
                                    : transform_some<T>({kernel, next, work}, data, *stride1, *stride0, data,          \
                                                        *stride1, *stride0, *count);                                   \
    }                                                                                                                  \
    ZYN_EXPORT int32_t zyn_dft_##z##2_nd_par ZYN_DFT_PLANES_ARGUMENTS                                                  \
    {                                                                                                                  \
        return transform_planes<T>(descriptor, true, data, data, *count, kernel0, kernel1, work);                      \
    }                                                                                                                  \
    ZYN_EXPORT int32_t zyn_dft_##z##2_nd_out_par ZYN_DFT_PLANES_OUT_ARGUMENTS                                          \
    {                                                                                                                  \
        return transform_planes<T>(descriptor, false, in, out, *count, kernel0, kernel1, work);                        \
    }                                                                                                                  \
    ZYN_EXPORT int32_t zyn_dft_##z##1_nd_par ZYN_DFT_LATER_ARGUMENTS                                                   \
    {                                                                                                                  \
        return passes_of<T>(descriptor, true, Direction::forward, work)                                                \
            .some_along(*k, {kernel, dimension, work}, data, *count);                                                  \
    }                                                                                                                  \
    ZYN_EXPORT int32_t zyn_dft_##z##1_nd_out_par ZYN_DFT_LATER_ARGUMENTS                                               \
    {                                                                                                                  \
        return passes_of<T>(descriptor, false, Direction::forward, work)                                               \
            .some_along(*k, {kernel, dimension, work}, data, *count);                                                  \
    }
DEFINE(z, double)
DEFINE(c, float)
