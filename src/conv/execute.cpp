// Executions: the task's description, completed and judged, becomes a correlation.
#include "base/export.h"
#include "conv/correlation.h"

namespace zyn::conv {

namespace {

/// A number for each of the seven dimensions.
Lengths widened(const std::int32_t* values, int dims, Index otherwise)
{
    Lengths all;
    // Dimensions beyond the rank keep `otherwise`, so that later loops can run over all seven:
    // shape {5, 4} becomes {5, 4, 1, 1, 1, 1, 1}. The copy relies on a rank from 1 to 7, which
    // execute tests first.
    all.fill(otherwise);
    if (values) std::copy_n(values, dims, all.begin());
    return all;
}

/// An array as callers describe it, with what they leave out. Data: void or const void.
template <class Data>
struct Array {
    Data* lowest;
    // Shape has to stand before stride: members are initialised in this order, and dense steps are
    // worked out from the finished shape.
    Lengths shape, stride;

    Array(Data* lowest, const std::int32_t* shape, const std::int32_t* stride, int dims)
        : lowest(lowest),
          shape(widened(shape, dims, 1)),
          stride(stride ? widened(stride, dims, 0) : dense_steps(this->shape))
    {
    }
    /// With a negative stride the lowest element is the last one.
    template <class T>
    View<T> as() const
    {
        View<T> v = {static_cast<T*>(lowest), shape, stride};
        // Moves `first` from the lowest element to the one with index 0. With 5 elements and
        // stride -2 it goes up by 8, and the steps then lead back down.
        for (int d = 0; d < max_rank; ++d)
            if (stride[d] < 0) v.first -= (shape[d] - 1) * stride[d];
        return v;
    }
};

struct Request {
    bool convolution;
    int dims;
    Array<const void> x, y;
    Array<void> z;
    Lengths start, decimation;
};

/// The first fault that callers see. One dimension looks at each operand with its length, more look at the pointers
/// first.
std::int32_t fault(const Request& r)
{
    const bool line = r.dims == 1;
    if (!r.x.lowest) return ZYN_CONV_NULL_X;
    if (line && r.x.shape[0] < 1) return ZYN_CONV_BAD_X_SHAPE;
    if (!r.y.lowest) return ZYN_CONV_NULL_Y;
    if (line && r.y.shape[0] < 1) return ZYN_CONV_BAD_Y_SHAPE;
    if (!r.z.lowest) return ZYN_CONV_NULL_Z;
    for (int d = 0; d < r.dims; ++d) {
        if (r.x.shape[d] < 1) return ZYN_CONV_BAD_X_SHAPE;
        if (r.y.shape[d] < 1) return ZYN_CONV_BAD_Y_SHAPE;
        if (r.z.shape[d] < 1) return ZYN_CONV_BAD_Z_SHAPE;
        if (r.z.stride[d] == 0) return ZYN_CONV_BAD_Z_STRIDE;
        // Results are numbered from the first overlap of the operands to the last. Lengths 3 and 5
        // give -2 to 4 for a correlation and 0 to 6 for a convolution, seven either way.
        const Index first = r.convolution ? 0 : 1 - r.x.shape[d];
        const Index last = first + r.x.shape[d] + r.y.shape[d] - 2;
        if (r.start[d] < first || r.start[d] > last) return ZYN_CONV_BAD_START;
        // The last result wanted must exist too. With those lengths, a start of -2 and a
        // decimation of 3, three results end at 4 and fit; a fourth would be number 7.
        if (r.decimation[d] < 1 || r.start[d] + (r.z.shape[d] - 1) * r.decimation[d] > last)
            return ZYN_CONV_BAD_DECIMATION;
    }
    return ZYN_CONV_SUCCESS;
}

template <class Work, class In>
std::int32_t run(zyn_conv_task& t, const Request& r)
{
    Correlation<In> c = {r.dims, r.x.as<const In>(), r.y.as<const In>(), r.z.as<In>(), r.start, r.decimation};
    if (r.convolution) {
        // A convolution is a correlation with x backwards, and its operands may change places, so
        // the one with fewer elements becomes x. The start moves by the length that x has after
        // the swap: with 3 and 5 elements, 0 becomes -2.
        if (elements(c.x.length) > elements(c.y.length)) std::swap(c.x, c.y);
        c.x = c.x.backwards();
        for (int d = 0; d < max_rank; ++d) c.start[d] -= c.x.length[d] - 1;
    }
    // Any other mode goes to the transforms' routine, which still sums directly where it reckons
    // that cheaper.
    return t.mode == ZYN_CONV_DIRECT ? correlate_directly<Work>(c) : correlate_by_transforms<Work>(c, t.transform);
}

std::int32_t execute(zyn_conv_task& t, const void* x, const std::int32_t* xstride, const void* y,
                     const std::int32_t* ystride, void* z, const std::int32_t* zstride)
{
    const bool single_data = t.external_precision == ZYN_CONV_SINGLE;
    const bool single_work = t.internal_precision == ZYN_CONV_SINGLE, complex = t.type == ZYN_CONV_COMPLEX;
    if (t.dims < 1 || t.dims > max_rank) return ZYN_CONV_BAD_RANK;
    // Only one dimension refuses this pair. With more, double data get double arithmetic whatever
    // the task asks for.
    if (t.dims == 1 && !single_data && single_work) return ZYN_CONV_BAD_PRECISIONS;
    if (!t.xshape || !t.yshape || !t.zshape) return ZYN_CONV_NULL_POINTER;

    Request r = {.convolution = t.job == ZYN_CONV_CONVOLUTION,
                 .dims = t.dims,
                 .x = {x, t.xshape, xstride, t.dims},
                 .y = {y, t.yshape, ystride, t.dims},
                 .z = {z, t.zshape, zstride, t.dims},
                 .start = widened(t.start, t.dims, 0),
                 .decimation = widened(t.decimation, t.dims, 1)};
    // Without a start a correlation begins at its first overlap, -2 for an x of length 3. A
    // convolution begins at 0, which is filled in already.
    if (!t.start && t.job == ZYN_CONV_CORRELATION)
        for (int d = 0; d < t.dims; ++d) r.start[d] = 1 - r.x.shape[d];
    if (const std::int32_t status = fault(r)) return status;

    if (!single_data) return complex ? run<zyn_z, zyn_z>(t, r) : run<double, double>(t, r);
    if (!single_work) return complex ? run<zyn_z, zyn_c>(t, r) : run<double, float>(t, r);
    return complex ? run<zyn_c, zyn_c>(t, r) : run<float, float>(t, r);
}

}  // namespace

}  // namespace zyn::conv

ZYN_EXPORT int32_t zyn_conv_Exec(zyn_conv_task* task, const void* x, const int32_t* xstride, const void* y,
                                 const int32_t* ystride, void* z, const int32_t* zstride)
{
    if (!task) return ZYN_CONV_NULL_POINTER;
    if (const std::int32_t failed = task->status) return failed;
    const std::int32_t status = zyn::conv::execute(*task, x, xstride, y, ystride, z, zstride);
    // Only failures are stored, so a thread that succeeds doesn't wipe out the failure that
    // another one has just recorded.
    if (status != 0) task->status = status;
    return status;
}

ZYN_EXPORT int32_t zyn_conv_ExecX(zyn_conv_task* task, const void* y, const int32_t* ystride, void* z,
                                  const int32_t* zstride)
{
    if (!task) return ZYN_CONV_NULL_POINTER;
    return zyn_conv_Exec(task, task->x, task->xstride, y, ystride, z, zstride);
}
