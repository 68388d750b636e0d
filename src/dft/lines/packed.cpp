// Real transforms whose half spectra are packed as real numbers, of one or two dimensions.
#include "base/export.h"
#include "dft/lines/drivers.h"
#include "dft/lines/half_spectra.h"

namespace zyn::dft {
namespace {

// A one-dimensional batch is simply a set of lines, so a single call does all of it, on the
// calling thread's work memory. Both sides are declared as real numbers (imaginary step 0): the
// copying needn't know in which order the half spectrum is packed, only the kernel does.
template <class T>
int transform_row(const zyn_dft_record* d, bool in_place, Direction direction, const void* in, void* out, Index count,
                  void* work)
{
    // In place, the descriptor's output stride and distance are ignored, and those of the input
    // describe both sides.
    const Index out_stride = in_place ? d->input_stride : d->output_stride;
    const Index out_distance = in_place ? d->input_distance : d->output_distance;
    const PackedOrder order = stored_order(d);
    const Index n = d->length, packed = packed_size(order, n);
    const bool forward = direction == Direction::forward;
    // The two lengths differ and swap with the direction: forward reads n numbers and writes
    // packed_size of them, backward reads packed_size and writes result_size(d). Where lines
    // aren't contiguous, transform_lines makes its slots wide enough for the longer side.
    return transform_lines<T>(real_kernel<T>(d, direction, work),
                              {static_cast<const T*>(in), forward ? n : packed, d->input_stride, 0, d->input_distance},
                              {static_cast<T*>(out), forward ? packed : result_size(d), out_stride, 0, out_distance},
                              count);
}

/// Forward along the columns, in place.
template <class T>
int transform_columns(const zyn_dft_record* d, const HalfSpectra<T>& data, const Team& team)
{
    const Lines<T> inner = data.inner(d->next->length);
    // A column of one element is its own transform.
    if (inner.elements == 1) return 0;
    // What lies outside the inner columns is done first. It uses the team's own work memory, so it
    // runs before the columns are shared out and not beside them.
    if (int status = transform_ends(d, data, team.work)) return status;
    // Inner columns are the complex ones: of 8 numbers in a row, (8 - 1) / 2 = 3 pairs, with
    // columns 0 and 4 left to transform_ends; of 7 numbers also 3, with only column 0 left.
    return transform_lines(team, complex_kernel<T>(d->next, Direction::forward, team.work), as_input(inner), inner,
                           (d->length - 1) / 2);
}

// Both directions leave their intermediate result in `out`, and need no other array for the plane.
// Forward does the rows from `in` to `out`, then the columns within `out`. Backward does the
// columns from `in` to `out`, then the rows within `out`. Stride 0 leads along a row, stride 1
// from one row to the next, both counted in real numbers.
template <class T>
int transform_plane(Direction direction, const void* from, void* to, Index in_stride0, Index in_stride1,
                    Index out_stride0, Index out_stride1, const zyn_dft_record* d, const Team& team)
{
    const T* in = static_cast<const T*>(from);
    T* out = static_cast<T*>(to);
    const Index n = d->length, rows = d->next->length;
    const LineKernel kernel = real_kernel<T>(d, direction, team.work);
    const PackedOrder stored = stored_order(d);
    if (direction == Direction::forward) {
        if (int status = transform_lines<T>(team, kernel, {in, n, in_stride0, 0, in_stride1},
                                            {out, packed_size(stored, n), out_stride0, 0, out_stride1}, rows))
            return status;
        // A column takes a value from each row, so this has to wait until all rows are done.
        return transform_columns(d, packed_spectra(out, stored, n, out_stride0, out_stride1), team);
    }
    // The order in which the row kernel reads a half spectrum can differ from the one in which it
    // is stored. The column step translates: it reads `stored` and writes `order`.
    const PackedOrder order = read_order(d);
    const HalfSpectra<T> middle = packed_spectra(out, order, n, out_stride0, out_stride1);
    if (int status = transform_columns_back(d, packed_spectra(in, stored, n, in_stride0, in_stride1), middle, team))
        return status;
    // The rows are overwritten where they lie. Each needs room in `out` for the longer of
    // packed_size(order, n) and result_size(d).
    return transform_lines(team, kernel, as_input(middle.rows(packed_size(order, n))), middle.rows(result_size(d)),
                           rows);
}

/// Forward along some rows of a plane, in place.
template <class T>
int transform_rows(const LineKernel& kernel, void* data, Index stride, Index distance, Index count)
{
    // Input and output are the same rows with the same stride, so only the number of elements
    // changes from one side to the other.
    T* rows = static_cast<T*>(data);
    const zyn_dft_record* d = kernel.dimension;
    return transform_lines<T>(kernel, {rows, d->length, stride, 0, distance},
                              {rows, packed_size(stored_order(d), d->length), stride, 0, distance}, count);
}

/// Some inner columns of a plane, the first of them at `in` and `out`. Rows of one or two numbers have none.
template <class T>
int transform_inner(zyn_dft_kernel* kernel, const zyn_dft_record* d, const void* in, Index in_stride0, Index in_stride1,
                    void* out, Index out_stride0, Index out_stride1, Index count, void* work)
{
    // A row of 3 is the shortest with an inner column.
    if (d->length <= 2) return 0;
    const Index length = d->next->length;
    // The parts of a complex value are neighbours in a row, so the imaginary step is stride 0 and
    // the next column starts two such strides on. With strides 1 and 10, row r of the first column
    // has its parts at 10r and 10r + 1, and the second column begins at 2.
    return transform_lines<T>({kernel, d->next, work},
                              {static_cast<const T*>(in), length, in_stride1, in_stride0, 2 * in_stride0},
                              {static_cast<T*>(out), length, out_stride1, out_stride0, 2 * out_stride0}, count);
}

}  // namespace

// One dimension goes to transform_row as a whole batch. Two dimensions are done one plane after
// the other, and it is within a plane that the team shares the work. The first failure ends the
// loop and is returned.
template <class T>
int transform_packed(const zyn_dft_record* d, bool in_place, Direction direction, const void* in, void* out,
                     Index count, const Team& team)
{
    if (count < 1) return 0;
    if (d->rank == 1) return transform_row<T>(d, in_place, direction, in, out, count, team.work);
    if (d->rank > 2) return ZYN_DFT_UNIMPLEMENTED;
    const zyn_dft_record* next = d->next;
    int status = 0;
    // In place, input strides and distance stand in for the output's here too, as in
    // transform_row.
    for (Index t = 0; t < count && !status; ++t)
        status = transform_plane<T>(direction, static_cast<const T*>(in) + t * d->input_distance,
                                    static_cast<T*>(out) + t * (in_place ? d->input_distance : d->output_distance),
                                    d->input_stride, next->input_stride, in_place ? d->input_stride : d->output_stride,
                                    in_place ? next->input_stride : next->output_stride, d, team);
    return status;
}

// The template's body is visible in this file alone, so both precisions must be instantiated here
// for callers elsewhere to link.
#define INSTANTIATE(T) \
    template int transform_packed<T>(const zyn_dft_record*, bool, Direction, const void*, void*, Index, const Team&);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace zyn::dft

using namespace zyn;
using namespace zyn::dft;

/* dz for forward, zd for backward */
#define DEFINE_SHARES(dz, T, direction)                                                                                \
    ZYN_EXPORT int32_t zyn_dft_x##dz##dft2d ZYN_DFT_REAL_PASS_ARGUMENTS                                                \
    {                                                                                                                  \
        return transform_plane<T>(Direction::direction, in, out, *in_stride0, *in_stride1, *out_stride0, *out_stride1, \
                                  descriptor, {work});                                                                 \
    }                                                                                                                  \
    ZYN_EXPORT void zyn_dft_##dz##2_r_dft ZYN_DFT_LINES_ARGUMENTS                                                      \
    {                                                                                                                  \
        *status =                                                                                                      \
            transform_inner<T>(kernel, descriptor, data, *stride0, *stride1, data, *stride0, *stride1, *count, work);  \
    }

// Entry points for a caller that divides a plane itself. Those with `_c` do some of the rows and
// those with `_r` some of the inner columns, never the end columns. They report through *status,
// while the whole-plane ones return it. The `_r_out` one goes from one array to another with the
// descriptor's strides; the others of this kind work in place with the strides passed in.
#define DEFINE(d, z, T)                                                                                         \
    DEFINE_SHARES(d##z, T, forward)                                                                             \
    DEFINE_SHARES(z##d, T, backward)                                                                            \
    ZYN_EXPORT void zyn_dft_##d##z##2_c_dft ZYN_DFT_LINES_ARGUMENTS                                             \
    {                                                                                                           \
        *status = transform_rows<T>({kernel, descriptor, work}, data, *stride0, *stride1, *count);              \
    }                                                                                                           \
    ZYN_EXPORT void zyn_dft_##z##d##2_c_dft ZYN_DFT_LINES_ARGUMENTS                                             \
    {                                                                                                           \
        *status = transform_rows_back<T>({kernel, descriptor, work}, data, *stride0, *stride1, *count);         \
    }                                                                                                           \
    ZYN_EXPORT void zyn_dft_##z##d##2_r_out_dft ZYN_DFT_COLUMNS_OUT_ARGUMENTS                                   \
    {                                                                                                           \
        const zyn_dft_record* next = descriptor->next;                                                          \
        *status = transform_inner<T>(kernel, descriptor, in, descriptor->input_stride, next->input_stride, out, \
                                     descriptor->output_stride, next->output_stride, *count, work);             \
    }
// The letters are pasted into the names: d and z give zyn_dft_xdzdft2d forward and
// zyn_dft_xzddft2d backward.
DEFINE(d, z, double)
DEFINE(s, c, float)
