// Real transforms whose half spectra are complex numbers, of one to three dimensions.
#include <algorithm>

#include "base/export.h"
#include "dft/lines/drivers.h"
#include "dft/lines/half_spectra.h"
#include "dft/lines/passes.h"
#include "serv/work_buffer.h"

namespace zyn::dft {
namespace {

/// An array of up to three dimensions. Steps count real numbers.
template <class T>
struct Array {
    // Not owned: an Array is only a view, and copying it copies no data.
    T* first;
    // Dimensions that a transform doesn't have get a step of 0 or one that is never multiplied by
    // more than index 0.
    Index step[3];

    // The same steps from another starting point. The offset counts real numbers too, so callers
    // multiply an index by a step and never by a stride of the descriptor.
    Array at(Index offset) const { return {first + offset, {step[0], step[1], step[2]}}; }
    operator Array<const T>() const { return {first, {step[0], step[1], step[2]}}; }
};

/// The two sides of a transform, complex and real.
struct Shape {
    // Missing dimensions keep length 1, so that loops over all three work for every rank.
    Index n, half, length[3] = {1, 1, 1};  // half the spectrum has length[0] = n/2 + 1 values along dimension 0

    // `half` is computed from the member n, which must therefore be declared before it. A length
    // of 8 gives 5 values, a length of 7 gives 4.
    explicit Shape(const zyn_dft_record* d) : n(d->length), half(n / 2 + 1)
    {
        // Follows the chain of dimensions, of which there may be at most three, or this would
        // write past the array. Dimension 0 counts complex values of the half spectrum, not real
        // numbers.
        for (int k = 0; d; ++k, d = d->next) length[k] = k ? d->length : half;
    }
    /// Without gaps; real rows have room for their half spectrum.
    template <class T>
    Array<T> compact(T* first, bool real) const
    {
        // Rows and planes are equally far apart on both sides, so a spectrum and its real rows can
        // take the same place. For 8 by 4, rows are 10 numbers apart and planes 40: a row holds 5
        // complex values, or 8 real ones and 2 unused.
        return {first, {real ? 1 : 2, 2 * half, 2 * half * length[1]}};
    }
    // In real numbers, not bytes: 8 by 4 by 3 needs 10 * 4 * 3 = 120.
    Index size() const { return 2 * half * length[1] * length[2]; }
};

// Builds a view from the descriptor's strides; the member pointer chooses the input's or the
// output's. Strides of the complex side count complex numbers and are doubled here, once, so that
// all later arithmetic is in real numbers.
template <class T>
Array<T> side(const zyn_dft_record* d, T* first, Index zyn_dft_record::*stride, bool real)
{
    Array<T> array = {first, {0, 0, 0}};
    for (int k = 0; d; ++k, d = d->next) array.step[k] = d->*stride * (real ? 1 : 2);
    return array;
}

// Describes the forward transform as a list of passes: dimension 0 from real rows to half spectra,
// then each further dimension with complex kernels within the result. The starting addresses stay
// null because Passes::along fills them in for each call.
template <class T>
Passes<T> forward_passes(const zyn_dft_record* d, const Array<const T>& in, const Array<T>& out, void* work)
{
    const Shape shape(d);
    Passes<T> passes;
    passes.in_line = {nullptr, shape.n, in.step[0], 0};
    passes.out_line = {nullptr, shape.half, out.step[0], 1};
    // The axis has the length of the half spectrum, not n: it is used when later passes repeat
    // their lines along dimension 0, and then the data are complex.
    passes.add(real_kernel<T>(d, Direction::forward, work), {shape.half, in.step[0], out.step[0]});
    // The condition moves d to the next dimension before the body uses it, so k and d stay in
    // step.
    for (int k = 1; (d = d->next); ++k)
        passes.add(complex_kernel<T>(d, Direction::forward, work), {shape.length[k], in.step[k], out.step[k]});
    return passes;
}

// Handles one transform of any rank up to three. In place it needs sides that overlay each other;
// transform_real sends other cases through a buffer.
template <class T>
int forward(const zyn_dft_record* d, const Array<const T>& in, const Array<T>& out, const Team& team)
{
    return forward_passes(d, in, out, team.work).run(team, in.first, out.first);
}

/// Backward along dimensions 1 and 0 of one plane: the columns into `rows`, and these into `out`.
template <class T>
int backward_plane(const zyn_dft_record* d, const Array<const T>& in, const HalfSpectra<T>& rows, const Array<T>& out,
                   const Team& team)
{
    const Index n = d->length;
    // complex_spectra takes strides in complex numbers, so the doubling is undone. Nothing is
    // lost, as the steps of a complex side are even.
    if (int status =
            transform_columns_back(d, complex_spectra(in.first, n, in.step[0] / 2, in.step[1] / 2), rows, team))
        return status;
    // The column step has left the half spectra in the order the kernel reads, as
    // packed_size(read_order(d), n) real numbers a row. The real rows can begin only when all
    // columns are done.
    return transform_lines(team, real_kernel<T>(d, Direction::backward, team.work),
                           as_input(rows.rows(packed_size(read_order(d), n))),
                           {out.first, n, out.step[0], 0, out.step[1]}, d->next->length);
}

/// Rows that backward_plane can use: in the place of the results, or for transforms in place in that of the spectrum.
template <class T>
HalfSpectra<T> rows_for(const zyn_dft_record* d, const Array<T>& spectrum, const Array<T>& out)
{
    // In this order the rows go over the spectrum, with their numbers next to each other and the
    // spectrum's distance between rows. The spectrum there is overwritten, so it must be memory
    // that may be changed.
    if (read_order(d) == PackedOrder::ccs)
        return packed_spectra(spectrum.first, PackedOrder::ccs, d->length, 1, spectrum.step[1]);
    // Otherwise the rows take the result's place and steps, and `spectrum` isn't touched.
    return packed_spectra(out.first, PackedOrder::native, d->length, out.step[0], out.step[1]);
}

/// Backward along dimensions 1 and 0 at `count` indices of dimension 2.
template <class T>
int backward_planes(const zyn_dft_record* d, const Array<T>& spectrum, const Array<T>& out, Index count, void* work)
{
    int status = 0;
    // Each plane is its own input and, where rows_for chooses so, also the place of its rows. The
    // planes are independent of each other, which lets threads take separate ranges of them.
    for (Index i = 0; i < count && !status; ++i) {
        const Array<T> from = spectrum.at(i * spectrum.step[2]), to = out.at(i * out.step[2]);
        status = backward_plane<T>(d, from, rows_for(d, from, to), to, {work});
    }
    return status;
}

/// Backward along dimension 2 at `count` indices of dimension 1.
template <class T>
int backward_depth(const zyn_dft_record* d, const LineKernel& kernel, const Array<const T>& in, const Array<T>& out,
                   Index count)
{
    const Shape shape(d);
    // Lines along dimension 2 repeat along the other two. Without gaps these join into one axis:
    // for n = 8, 5 values 2 apart end where the next row begins, at 10, so transform_lines sees 5
    // * count lines at equal distances.
    const Axis axes[] = {{shape.half, in.step[0], out.step[0]}, {count, in.step[1], out.step[1]}};
    return transform_lines<T>(kernel, {in.first, shape.length[2], in.step[2], 1},
                              {out.first, shape.length[2], out.step[2], 1}, axes, 2);
}

/// Backward along two or three dimensions. `spectrum` has room for what dimension 2 leaves; in place, also for the
/// rows.
template <class T>
int backward(const zyn_dft_record* d, const Array<const T>& in, const Array<T>& spectrum, const Array<T>& out,
             const Team& team)
{
    // Without a third dimension, or with one of length 1, there is nothing to do along it. The
    // columns are then read straight from `in`.
    if (Shape(d).length[2] == 1) return backward_plane(d, in, rows_for(d, spectrum, out), out, team);
    const zyn_dft_record* depth = d->next->next;
    // Dimension 2 comes first, shared out along dimension 1: a thread writes only its own rows of
    // `spectrum`, in all planes.
    const int status = team.share_out(d->next->length, [&](Index first, Index count, void* work) {
        return backward_depth(d, complex_kernel<T>(depth, Direction::backward, work), in.at(first * in.step[1]),
                              spectrum.at(first * spectrum.step[1]), count);
    });
    // After a failure the spectrum is incomplete, and the planes must not be computed from it.
    if (status) return status;
    // Now whole planes are shared out. Each needs values that several threads may have written, so
    // this can't start until the first share_out has returned.
    return team.share_out(depth->length, [&](Index first, Index count, void* work) {
        return backward_planes(d, spectrum.at(first * spectrum.step[2]), out.at(first * out.step[2]), count, work);
    });
}

/// A batch's two sides. Distances count real numbers.
template <class T>
struct Batch {
    // `forward` has to be declared before the arrays and distances, whose initializers use it.
    const zyn_dft_record* d;
    bool forward;
    Array<const T> in;
    Array<T> out;
    Index in_distance, out_distance, count;

    // The real side is the input of a forward transform and the output of a backward one. Strides
    // and distances of the other side are doubled, so that both sides are measured in real numbers
    // and their addresses can be compared.
    Batch(const zyn_dft_record* d, Direction direction, const void* in, void* out, Index count)
        : d(d),
          forward(direction == Direction::forward),
          in(side(d, static_cast<const T*>(in), &zyn_dft_record::input_stride, forward)),
          out(side(d, static_cast<T*>(out), &zyn_dft_record::output_stride, !forward)),
          in_distance(d->input_distance * (forward ? 1 : 2)),
          out_distance(d->output_distance * (forward ? 2 : 1)),
          count(count)
    {
    }

    // Transform t as a batch of its own. The distances are kept but no longer matter with a count
    // of 1.
    Batch only(Index t) const
    {
        Batch one = *this;
        one.in = in.at(t * in_distance);
        one.out = out.at(t * out_distance);
        one.count = 1;
        return one;
    }

    /// Whether each result ends before the data of the next transform begin.
    bool one_by_one() const
    {
        const Shape shape(d);
        // The highest index along a dimension. The sides differ only in dimension 0: for n = 8 it
        // is 7 on the real side and 4 on the complex one.
        const auto last = [&](int k, bool real) { return (k == 0 && real ? shape.n : shape.length[k]) - 1; };
        // The free numbers between the end of result 0 and the lowest number of input 1. Negative
        // input steps reach below the first element and positive output steps above it, so only
        // these count. The 2 or 1 taken off is the size of the last element.
        Index gap = in.first - out.first + in_distance - (forward ? 2 : 1);
        for (int k = 0; k < 3; ++k)
            gap +=
                std::min<Index>(in.step[k], 0) * last(k, forward) - std::max<Index>(out.step[k], 0) * last(k, !forward);
        // The gap changes by the same amount from one transform to the next, so testing the first
        // and the last is enough. Forward with n = 8, contiguous elements, input distance 12 and
        // output distance 14: the gap is 12 - 2 - 2 * 4 = 2, then 0, then -2. Three transforms
        // pass, a fourth doesn't. A distance of at least 0 ensures that inputs further on don't
        // lie lower.
        return in_distance >= 0 && gap >= 0 && gap + (count - 2) * (in_distance - out_distance) >= 0;
    }
};

/// One dimension: all transforms of a batch are lines.
template <class T>
int transform_row(const Batch<T>& batch, void* work)
{
    const Shape shape(batch.d);
    const bool forward = batch.forward;
    const Index spectrum = shape.half, row = shape.n;
    // The flags double as imaginary steps: false gives 0 for real elements, true gives 1 for
    // complex ones.
    return transform_lines<T>(
        real_kernel<T>(batch.d, forward ? Direction::forward : Direction::backward, work),
        {batch.in.first, forward ? row : spectrum, batch.in.step[0], !forward, batch.in_distance},
        {batch.out.first, forward ? spectrum : row, batch.out.step[0], forward, batch.out_distance}, batch.count);
}

/// In place where results would lie on data yet to be read: transforms into a buffer, then copies. One at a time where
/// that is safe, otherwise the whole batch.
template <class T>
int transform_buffered(const Batch<T>& batch, void* work)
{
    const Index count = batch.count;
    // Each transform then gets a batch of one, which skips this branch, so the recursion is one
    // level deep and the buffer need hold only a single transform.
    if (count > 1 && batch.one_by_one()) {
        int status = 0;
        for (Index t = 0; t < count && !status; ++t) status = transform_buffered(batch.only(t), work);
        return status;
    }
    const zyn_dft_record* d = batch.d;
    const Shape shape(d);
    // One compact array for each transform of the batch. It is allocated before anything is
    // written, so running out of memory leaves the caller's data as they were.
    const WorkBuffer buffer(count * shape.size() * sizeof(T), 256);
    if (!buffer) return ZYN_DFT_NO_MEMORY;
    // Both views of slot t start at the same address; `real` changes only the step along dimension
    // 0.
    const auto place = [&](Index t, bool real) {
        return shape.compact(static_cast<T*>(buffer.get()) + t * shape.size(), real);
    };
    // All transforms are finished before the first result is copied back, since a result may cover
    // the input of any other. A failure here also leaves the caller's array unchanged.
    for (Index t = 0; t < count; ++t) {
        Batch<T> one = batch.only(t);
        one.out = place(t, !batch.forward);
        // Backward, the intermediate spectrum and the real result share slot t. This works because
        // compact gives both the same distances between rows and planes.
        const int status = d->rank == 1    ? transform_row(one, work)
                           : batch.forward ? forward(d, one.in, one.out, {work})
                                           : backward(d, one.in, place(t, false), one.out, {work});
        if (status) return status;
    }
    const Index elements = batch.forward ? shape.half : shape.n;
    // Copies row by row within each plane of dimension 2. Only `elements` of each row are taken,
    // so the unused numbers at the end of real rows never reach the caller's array.
    for (Index t = 0; t < count; ++t)
        for (Index i = 0; i < shape.length[2]; ++i) {
            const Array<T> result = place(t, !batch.forward), from = result.at(i * result.step[2]);
            const Array<T> to = batch.only(t).out.at(i * batch.out.step[2]);
            copy_lines<T>({from.first, elements, from.step[0], batch.forward, from.step[1]},
                          {to.first, elements, to.step[0], batch.forward, to.step[1]}, shape.length[1]);
        }
    return 0;
}

// One plane, backward, with the caller's strides: complex ones on the input and real ones on the
// output. What remains to decide is where the half spectra stand between columns and rows.
template <class T>
int backward_pass(const void* in, void* out, Index in_stride0, Index in_stride1, Index out_stride0, Index out_stride1,
                  const zyn_dft_record* d, void* work)
{
    const Shape shape(d);
    const Array<const T> from = {static_cast<const T*>(in), {2 * in_stride0, 2 * in_stride1, 0}};
    const Array<T> to = {static_cast<T*>(out), {out_stride0, out_stride1, 0}};
    // With these strides a complex row and its real row start at the same address, so the array
    // has room for whole half spectra.
    const bool overlays = in == out && in_stride0 == 1 && out_stride0 == 1 && out_stride1 == 2 * in_stride1;
    // Either the rows go into the result and the spectrum passed here is ignored, or both sides
    // overlay each other and the rows may replace the spectrum.
    if (read_order(d) != PackedOrder::ccs || overlays)
        return backward_plane(d, from, rows_for(d, {to.first, {2, out_stride1, 0}}, to), to, {work});
    // In the remaining case real rows may be too short: for n = 8 they hold 8 numbers, while 5
    // complex values take 10. The half spectra get a compact buffer, and only the row step writes
    // to `out`.
    const WorkBuffer buffer(2 * shape.half * shape.length[1] * sizeof(T), 256);
    if (!buffer) return ZYN_DFT_NO_MEMORY;
    return backward_plane(d, from, rows_for(d, shape.compact(static_cast<T*>(buffer.get()), false), to), to, {work});
}

/// Where three-dimensional backward transforms keep the spectrum after dimension 2: in the array itself where both
/// sides overlay each other, otherwise without gaps.
template <class T>
Array<T> middle_of(const zyn_dft_record* d, void* middle)
{
    // The address is passed as both input and output, so that the strides alone decide. The step
    // along dimension 2 and the step over the planes both call this with the same descriptor, and
    // must get the same layout, as one reads what the other wrote.
    if (d->placement == ZYN_DFT_IN_PLACE && overlay(d, Direction::backward, middle, middle, 1))
        return side(d, static_cast<T*>(middle), &zyn_dft_record::input_stride, false);
    return Shape(d).compact(static_cast<T*>(middle), false);
}

/// Forward passes of the descriptor's own strides.
template <class T>
Passes<T> forward_passes(const zyn_dft_record* d, void* work)
{
    // The batch serves only to turn strides into steps. Its null addresses are never used: whoever
    // runs the passes supplies the arrays.
    const Batch<T> batch(d, Direction::forward, nullptr, nullptr, 1);
    return forward_passes(d, batch.in, batch.out, work);
}

}  // namespace

// Whether a real row and its half spectrum start at the same address everywhere, so that a
// transform can work in place without a buffer. A complex number takes the room of two real ones,
// hence the factor 2: real rows 10 apart go with complex rows 5 apart.
bool overlay(const zyn_dft_record* d, Direction direction, const void* in, const void* out, Index count)
{
    const bool forward = direction == Direction::forward;
    const auto real = forward ? &zyn_dft_record::input_stride : &zyn_dft_record::output_stride;
    const auto complex = forward ? &zyn_dft_record::output_stride : &zyn_dft_record::input_stride;
    const Index real_distance = forward ? d->input_distance : d->output_distance;
    const Index complex_distance = forward ? d->output_distance : d->input_distance;
    // For a single transform the distances have no meaning and aren't compared.
    bool same = in == out && d->*real == 1 && d->*complex == 1 && (count == 1 || real_distance == 2 * complex_distance);
    while ((d = d->next)) same = same && d->*real == 2 * (d->*complex);
    return same;
}

// Chooses the way for a batch: through a buffer if it is in place and the sides don't overlay, as
// lines if it has one dimension, otherwise one transform after the other, each shared out among
// the team.
template <class T>
int transform_real(const zyn_dft_record* d, bool in_place, Direction direction, const void* in, void* out, Index count,
                   const Team& team)
{
    if (count < 1) return 0;
    const Batch<T> batch(d, direction, in, out, count);
    if (in_place && !overlay(d, direction, in, out, count)) return transform_buffered(batch, team.work);
    if (d->rank == 1) return transform_row(batch, team.work);

    const Shape shape(d);
    // Backward along three dimensions the spectrum has to be kept after dimension 2. Out of place,
    // the input must stay as it is and the result may have no room for half spectra, so this takes
    // memory of its own.
    const bool deep = !batch.forward && shape.length[2] > 1 && !in_place;
    // Allocated once and used again for each transform of the batch, which is possible because
    // they run one after the other.
    const WorkBuffer middle(deep ? shape.size() * sizeof(T) : 0, 256);
    if (deep && !middle) return ZYN_DFT_NO_MEMORY;
    int status = 0;
    for (Index t = 0; t < count && !status; ++t) {
        const Batch<T> one = batch.only(t);
        // In place, the output address with the input's steps is the spectrum itself, which may be
        // overwritten. Forward transforms don't use this view.
        const Array<T> spectrum = deep ? shape.compact(static_cast<T*>(middle.get()), false)
                                       : Array<T>{one.out.first, {one.in.step[0], one.in.step[1], one.in.step[2]}};
        status = batch.forward ? forward(d, one.in, one.out, team) : backward(d, one.in, spectrum, one.out, team);
    }
    return status;
}

// As the template is defined here, its two precisions have to be instantiated here as well.
#define INSTANTIATE(T) \
    template int transform_real<T>(const zyn_dft_record*, bool, Direction, const void*, void*, Index, const Team&);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace zyn::dft

using namespace zyn;
using namespace zyn::dft;

// Entry points for callers that share out the work themselves. The `_nd_out_par` ones depend on
// their order: forward, the planes (2) come before the later dimensions (1); backward, dimension 2
// (1) fills `middle` before the planes (2) read it. All shares of one step must be done before the
// next begins. In the backward columns the output's imaginary step is the row stride: the two
// parts become neighbours in a row of real numbers.
#define DEFINE(d, z, T)                                                                                                \
    ZYN_EXPORT int32_t zyn_dft_x##d##z##z##dft2d ZYN_DFT_REAL_PASS_ARGUMENTS                                           \
    {                                                                                                                  \
        const Array<const T> from = {static_cast<const T*>(in), {*in_stride0, *in_stride1, 0}};                        \
        const Array<T> to = {static_cast<T*>(out), {2 * *out_stride0, 2 * *out_stride1, 0}};                           \
        return forward_passes(descriptor, from, to, work).run(1, 1, from.first, to.first);                             \
    }                                                                                                                  \
    ZYN_EXPORT int32_t zyn_dft_x##z##z##d##dft2d ZYN_DFT_REAL_PASS_ARGUMENTS                                           \
    {                                                                                                                  \
        return backward_pass<T>(in, out, *in_stride0, *in_stride1, *out_stride0, *out_stride1, descriptor, work);      \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_dft_##d##d##z##2_c_out_dft ZYN_DFT_ROWS_OUT_ARGUMENTS                                          \
    {                                                                                                                  \
        const Index n = descriptor->length;                                                                            \
        *status = transform_lines<T>(                                                                                  \
            {kernel, descriptor, work}, {static_cast<const T*>(in), n, *in_stride0, 0, *in_stride1},                   \
            {static_cast<T*>(out), n / 2 + 1, 2 * *out_stride0, 1, 2 * *out_stride1}, *count);                         \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_dft_##z##z##d##2_r_out_dft ZYN_DFT_COLUMNS_OUT_ARGUMENTS                                       \
    {                                                                                                                  \
        const zyn_dft_record* next = descriptor->next;                                                                 \
        const Index in_stride = descriptor->input_stride, out_stride = descriptor->output_stride;                      \
        *status = transform_lines<T>(                                                                                  \
            {kernel, next, work}, {static_cast<const T*>(in), next->length, 2 * next->input_stride, 1, 2 * in_stride}, \
            {static_cast<T*>(out), next->length, next->output_stride, out_stride, 2 * out_stride},                     \
            descriptor->length > 2 ? *count : 0); /* rows of one or two numbers have no inner columns */               \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_dft_##z##z##d##2_c_dft ZYN_DFT_LINES_ARGUMENTS                                                 \
    {                                                                                                                  \
        *status = transform_rows_back<T>({kernel, descriptor, work}, data, *stride0, *stride1, *count);                \
    }                                                                                                                  \
    ZYN_EXPORT int32_t zyn_dft_##d##d##z##2_nd_out_par ZYN_DFT_PLANES_OUT_ARGUMENTS                                    \
    {                                                                                                                  \
        (void)kernel0, (void)kernel1;                                                                                  \
        return forward_passes<T>(descriptor, work).some_planes(in, out, *count);                                       \
    }                                                                                                                  \
    ZYN_EXPORT int32_t zyn_dft_##d##d##z##1_nd_out_par ZYN_DFT_LATER_ARGUMENTS                                         \
    {                                                                                                                  \
        return forward_passes<T>(descriptor, work).some_along(*k, {kernel, dimension, work}, data, *count);            \
    }                                                                                                                  \
    ZYN_EXPORT int32_t zyn_dft_##z##z##d##1_nd_out_par(const void* in, void* middle, const int64_t* count,             \
                                                       zyn_dft_kernel* kernel, const zyn_dft_record* descriptor,       \
                                                       void* work)                                                     \
    {                                                                                                                  \
        const Batch<T> batch(descriptor, Direction::backward, in, nullptr, 1);                                         \
        return backward_depth(descriptor, {kernel, descriptor->next->next, work}, batch.in,                            \
                              middle_of<T>(descriptor, middle), *count);                                               \
    }                                                                                                                  \
    ZYN_EXPORT int32_t zyn_dft_##z##z##d##2_nd_out_par(void* middle, void* out, const int64_t* count,                  \
                                                       const zyn_dft_record* descriptor, const void*, void* work)      \
    {                                                                                                                  \
        const Batch<T> batch(descriptor, Direction::backward, nullptr, out, 1);                                        \
        const Array<T> spectrum = middle_of<T>(descriptor, middle);                                                    \
        return backward_planes(descriptor, spectrum, batch.out, *count, work);                                         \
    }
// The first two letters name the real and the complex type: d and z give zyn_dft_xdzzdft2d forward
// and zyn_dft_xzzddft2d backward, both on double.
DEFINE(d, z, double)
DEFINE(s, c, float)
