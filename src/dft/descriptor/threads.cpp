/*
 * Picks a route by count, rank, kind and direction, and runs it as a chain of share_out calls in
 * which threads take parts off one counter. A pass starts only after the one before has returned
 * 0, because its lines cross what all the earlier parts wrote. Routes back to real data end with
 * dimension 0, the others begin with it. The threads split the descriptor's workspace among them,
 * so the calling thread may use it whole only between passes.
 */
#include "dft/descriptor/threads.h"

#include <algorithm>
#include <atomic>

#include "dft/descriptor/workers.h"
#include "dft/lines/half_spectra.h"
#include "serv/work_buffer.h"

namespace zyn::dft {
namespace {

using Record = zyn_dft_record;

/// Calls share(first, count, work) for parts of 0, 1 … total - 1, on several threads with a workspace each. A thread
/// that is through with one takes the next, so that nobody waits long for one that the machine has held up. The first
/// status that isn't 0 counts.
template <class Share>
int share_out(const Record* d, Index total, const Share& share)
{
    // At least one thread and no more than there are items, even where total is 0.
    const int threads = static_cast<int>(std::clamp<Index>(total, 1, std::max(d->threads, 1)));
    // Of one or two dimensions, lines are shared out: neighbours are faster together.
    const Index each = (total + threads - 1) / threads, least = d->rank < 3 ? 32 : 1;
    // About four parts per thread, but no fewer than `least` items unless a thread's even share is
    // smaller. With 4 threads and rank 2, 1000 lines give each = 250 and parts of 62; 100 lines
    // give each = 25 and parts of 25. A total of 0 gives parts of 0, and the loop below ends at
    // once.
    const Index part = std::max(each / 4, std::min(each, least));
    std::atomic<Index> next = 0;
    std::atomic<int> result = 0;
    char* const shares = static_cast<char*>(workspace(d));
    const auto take_parts = [&](int i) {
        // Thread i owns the max_work_size bytes from i * max_work_size on, so the workspace must
        // hold that many for every thread. Without a workspace the routines get null.
        void* work = shares ? shares + i * d->max_work_size : nullptr;
        // fetch_add gives every part to one thread only. The counter may run past total, which
        // ends the loop; a failure on any thread stops the others before their next part, not
        // within one.
        for (Index first; !result && (first = next.fetch_add(part)) < total;) {
            int none = 0;
            // Stores only while result is still 0, so a later failure can't replace the first. The
            // last part is cut to what is left.
            result.compare_exchange_strong(none, share(first, std::min(part, total - first), work));
        }
    };
    // take_parts refers to locals of this call, so they have to outlive every thread's run of it.
    Workers::of_this_process().run(threads, take_parts);
    return result;
}

/// The routines that a precision's transforms are shared out by.
template <class T>
struct Shares;
// The letters are pasted into the routines' names: with d and z, complex_rows is zyn_dft_z2_c_dft
// and real_rows is zyn_dft_ddz2_c_out_dft.
#define SHARES(d, z, Real)                                                           \
    template <>                                                                      \
    struct Shares<Real> {                                                            \
        static constexpr auto complex_rows = zyn_dft_##z##2_c_dft;                   \
        static constexpr auto complex_rows_out = zyn_dft_##z##2_c_out_dft;           \
        static constexpr auto complex_columns = zyn_dft_##z##2_r_dft;                \
        static constexpr auto complex_planes = zyn_dft_##z##2_nd_par;                \
        static constexpr auto complex_planes_out = zyn_dft_##z##2_nd_out_par;        \
        static constexpr auto complex_lines = zyn_dft_##z##1_nd_par;                 \
        static constexpr auto complex_lines_out = zyn_dft_##z##1_nd_out_par;         \
        static constexpr auto real_rows = zyn_dft_##d##d##z##2_c_out_dft;            \
        static constexpr auto real_planes = zyn_dft_##d##d##z##2_nd_out_par;         \
        static constexpr auto real_lines = zyn_dft_##d##d##z##1_nd_out_par;          \
        static constexpr auto real_columns_back = zyn_dft_##z##z##d##2_r_out_dft;    \
        static constexpr auto real_rows_back = zyn_dft_##z##z##d##2_c_dft;           \
        static constexpr auto real_lines_back = zyn_dft_##z##z##d##1_nd_out_par;     \
        static constexpr auto real_planes_back = zyn_dft_##z##z##d##2_nd_out_par;    \
        static constexpr auto packed_rows = zyn_dft_##d##z##2_c_dft;                 \
        static constexpr auto packed_columns = zyn_dft_##d##z##2_r_dft;              \
        static constexpr auto packed_columns_back = zyn_dft_##z##d##2_r_dft;         \
        static constexpr auto packed_columns_back_out = zyn_dft_##z##d##2_r_out_dft; \
        static constexpr auto packed_rows_back = zyn_dft_##z##d##2_c_dft;            \
    };
SHARES(d, z, double)
SHARES(s, c, float)

/// The strides of dimensions 0 and 1 on both sides.
struct Strides {
    // Pointers into the descriptor, since the routines take strides by address; they are valid as
    // long as the descriptor is. The order of declaration matters: in0 and in1 are set first, and
    // out0 and out1 may copy them.
    const Index *in0, *in1, *out0, *out1;

    Strides(const Record* d, bool in_place)
        : in0(&d->input_stride),
          in1(&d->next->input_stride),
          out0(in_place ? in0 : &d->output_stride),
          out1(in_place ? in1 : &d->next->output_stride)
    {
    }
};

/// Lines of one array that lie `apart`, each transformed where it lies.
template <class T>
int share_lines(const Record* d, decltype(Shares<T>::complex_rows) lines, zyn_dft_kernel* kernel, const Strides& s,
                T* data, Index apart, Index total)
{
    // `apart` counts numbers of type T, not complex values. `count` is this call's own copy, so
    // its address can be handed to the routine.
    return share_out(d, total, [&](Index first, Index count, void* work) {
        int32_t status;
        lines(data + first * apart, s.out0, s.out1, &count, kernel, d, &status, work);
        return status;
    });
}

/// Two dimensions of complex data, or of real ones forward: rows from one side to the other, then columns there.
template <class T, Kind kind>
int share_plane(const Record* d, bool in_place, Direction direction, T* in, T* out)
{
    using S = Shares<T>;
    constexpr bool complex = kind == Kind::complex;
    const Record* next = d->next;
    // Real data keep the output strides even in place, because their spectrum is laid out
    // differently from the input.
    const Strides s(d, in_place && complex);
    zyn_dft_kernel* kernel = (complex ? complex_kernel<T> : real_kernel<T>)(d, direction, nullptr).run;
    // Steps from row to row in numbers of type T. The result is complex for both kinds, hence the
    // 2.
    const Index in_row = input_parts(kind, direction) * *s.in1, out_row = 2 * *s.out1;
    int status = share_out(d, next->length, [&](Index first, Index count, void* work) {
        T *from = in + first * in_row, *to = out + first * out_row;
        int32_t status;
        // This branch works on `to` alone, so in and out must be the same array when complex data
        // are transformed in place.
        if (in_place && complex)
            S::complex_rows(to, s.out0, s.out1, &count, kernel, d, &status, work);
        else
            (complex ? S::complex_rows_out : S::real_rows)(from, to, s.in0, s.in1, s.out0, s.out1, &count, kernel, d,
                                                           &status, work);
        return status;
    });
    if (status) return status;
    // Real rows leave only ce_length complex values each, so there are that many columns instead
    // of d->length.
    return share_lines(d, S::complex_columns, complex_kernel<T>(next, direction, nullptr).run, s, out, 2 * *s.out0,
                       complex ? d->length : d->ce_length);
}

/// The same for more dimensions: planes from one side to the other, then lines along dimension 2, and so on.
template <class T, Kind kind>
int share_space(const Record* d, bool in_place, Direction direction, T* in, T* out)
{
    using S = Shares<T>;
    constexpr bool complex = kind == Kind::complex;
    const bool one_side = in_place && complex;
    const auto kernel = [&](const Record* dimension) { return complex_kernel<T>(dimension, direction, nullptr).run; };
    const auto out_step = [&](const Record* dimension) {
        return 2 * (one_side ? dimension->input_stride : dimension->output_stride);
    };
    // The records of a descriptor's dimensions lie one after another, so d + k is dimension k.
    const Record* last = d + d->rank - 1;
    // Shared along the last dimension, while the kernels are those of dimensions 0 and 1.
    int status = share_out(d, last->length, [&](Index first, Index count, void* work) {
        T* from = in + first * input_parts(kind, direction) * last->input_stride;
        T* to = out + first * out_step(last);
        if (one_side) return S::complex_planes(from, &count, kernel(d), kernel(d->next), d, work);
        const auto planes = complex ? S::complex_planes_out : S::real_planes;
        return planes(from, to, &count, kernel(d), kernel(d->next), d, work);
    });
    for (Index k = 2; k < d->rank && !status; ++k) {
        // A dimension can't be shared along itself, as each line needs all of its values. With
        // rank 4, lines along dimension 2 are shared along 3, and lines along 3 are shared along
        // 2.
        const Record *dimension = d + k, *shared = dimension == last ? last - 1 : last;
        const auto lines = one_side ? S::complex_lines : complex ? S::complex_lines_out : S::real_lines;
        status = share_out(d, shared->length, [&](Index first, Index count, void* work) {
            return lines(out + first * out_step(shared), &count, &k, d, kernel(dimension), dimension, work);
        });
    }
    return status;
}

/// Three dimensions back to real data.
template <class T>
int share_space_backward(const Record* d, bool in_place, T* in, T* out)
{
    using S = Shares<T>;
    const Record *next = d->next, *last = next->next;
    // Sizes in numbers of type T, without gaps: with ce_length 5 and lengths 4 and 3 in the other
    // dimensions, a row has 10, a plane 40 and the buffer 120.
    const Index row = 2 * d->ce_length, plane = row * next->length;
    // Out of place, the half-finished spectrum gets a buffer of its own, which lives until both
    // passes are through. In place it stays in the input, with the input's strides, and no memory
    // is needed.
    const WorkBuffer buffer(in_place ? 0 : plane * last->length * sizeof(T), 256);
    if (!in_place && !buffer) return ZYN_DFT_NO_MEMORY;
    T* middle = in_place ? in : static_cast<T*>(buffer.get());
    // Lines along dimension 2 come first, shared along dimension 1. Dimension 0 has to wait, since
    // its rows turn real only once the other dimensions are done.
    int status = share_out(d, next->length, [&](Index first, Index count, void* work) {
        return S::real_lines_back(in + 2 * first * next->input_stride,
                                  middle + first * (in_place ? 2 * next->input_stride : row), &count,
                                  complex_kernel<T>(last, Direction::backward, work).run, d, work);
    });
    if (status) return status;
    return share_out(d, last->length, [&](Index first, Index count, void* work) {
        return S::real_planes_back(middle + first * (in_place ? 2 * last->input_stride : plane),
                                   out + first * last->output_stride, &count, d, nullptr, work);
    });
}

/// Two dimensions of a half spectrum of either kind back to real data.
template <class T, Kind kind>
int share_plane_backward(const Record* d, bool in_place, T* in, T* out)
{
    using S = Shares<T>;
    const Index n = d->length;
    const Strides s(d, in_place && kind == Kind::packed);
    const HalfSpectra<const T> from = kind == Kind::real
                                          ? complex_spectra<const T>(in, n, *s.in0, *s.in1)
                                          : packed_spectra<const T>(in, stored_order(d), n, *s.in0, *s.in1);
    const HalfSpectra<T> to = packed_spectra(out, read_order(d), n, *s.out0, *s.out1);
    zyn_dft_kernel* kernel = complex_kernel<T>(d->next, Direction::backward, nullptr).run;
    // Only columns of frequencies strictly between the ends: 1 to 3 for n = 8 as for n = 7, none
    // for n = 2. Frequency 0, and n/2 for even n, are left to transform_ends_back.
    int status = share_out(d, (n - 1) / 2, [&](Index first, Index count, void* work) {
        const T* column = from.first + from.others + first * from.step;
        T* result = out + to.others + first * to.step;
        int32_t status;
        if (in_place && kind == Kind::packed)
            S::packed_columns_back(result, s.out0, s.out1, &count, kernel, d, &status, work);
        else
            (kind == Kind::real ? S::real_columns_back : S::packed_columns_back_out)(column, result, &count, kernel, d,
                                                                                     &status, work);
        return status;
    });
    // The ends are done on the calling thread, and only if the columns succeeded. They must be
    // complete before the rows, each of which takes a value from every frequency.
    if (status || (status = transform_ends_back(d, from, to, workspace(d)))) return status;
    // The rows now lie packed in out, whatever the kind of the input, and become real data where
    // they are.
    return share_lines(d, kind == Kind::real ? S::real_rows_back : S::packed_rows_back,
                       real_kernel<T>(d, Direction::backward, nullptr).run, s, out, *s.out1, d->next->length);
}

/// Two dimensions of real data to packed half spectra.
template <class T>
int share_packed_forward(const Record* d, bool in_place, T* in, T* out)
{
    using S = Shares<T>;
    const Index n = d->length, rows = d->next->length;
    const Strides s(d, in_place);
    const HalfSpectra<T> data = packed_spectra(out, stored_order(d), n, *s.out0, *s.out1);
    int status = share_out(d, rows, [&](Index first, Index count, void* work) {
        T *from = in + first * *s.in1, *to = out + first * *s.out1;
        // Out of place, each thread copies its own rows first, so that one routine working in
        // place serves both cases.
        if (!in_place) copy_lines<T>({from, n, *s.in0, 0, *s.in1}, {to, n, *s.out0, 0, *s.out1}, count);
        int32_t status;
        // The kernel is fetched inside the share because it is given this thread's workspace.
        S::packed_rows(to, s.out0, s.out1, &count, real_kernel<T>(d, Direction::forward, work).run, d, &status, work);
        return status;
    });
    // With a single row there is nothing to transform along dimension 1. Otherwise the end columns
    // are done here, on the calling thread, and the (n - 1) / 2 complex ones between them are
    // shared out.
    if (status || rows == 1 || (status = transform_ends(d, data, workspace(d)))) return status;
    return share_lines(d, S::packed_columns, complex_kernel<T>(d->next, Direction::forward, nullptr).run, s,
                       out + data.others, data.step, (n - 1) / 2);
}

}  // namespace

template <class T, Kind kind>
int transform_on_threads(const Record* d, bool in_place, Direction direction, T* in, T* out)
{
    const Index count = d->number_of_transforms;
    // In place, the real and the complex side have different layouts, so the threads share such
    // work only if overlay agrees; otherwise transform does it all on this thread, as it does a
    // single transform of rank 1.
    const bool apart = in_place && kind == Kind::real && !overlay(d, direction, in, out, count);
    if (apart || (count == 1 && d->rank == 1) || count < 1)
        return transform<T, kind>(d, in_place, direction, in, out, count, workspace(d));
    if (count > 1) {
        const Index in_distance = input_parts(kind, direction) * d->input_distance;
        // In place, results are as far apart as the inputs, and output_distance is ignored.
        const Index out_distance = in_place ? in_distance : output_parts(kind, direction) * d->output_distance;
        // Each transform of a batch runs whole on one thread, so the transforms need no order
        // among them.
        return share_out(d, count, [&](Index first, Index some, void* work) {
            return transform<T, kind>(d, in_place, direction, in + first * in_distance, out + first * out_distance,
                                      some, work);
        });
    }
    const bool plane = d->rank == 2;
    // Both packed routes handle dimensions 0 and 1 only, so a single packed transform has to be of
    // rank 2 here.
    if constexpr (kind == Kind::packed)
        return (direction == Direction::forward ? share_packed_forward<T> : share_plane_backward<T, kind>)(d, in_place,
                                                                                                           in, out);
    else if (kind == Kind::complex || direction == Direction::forward)
        return (plane ? share_plane<T, kind> : share_space<T, kind>)(d, in_place, direction, in, out);
    else
        return (plane ? share_plane_backward<T, kind> : share_space_backward<T>)(d, in_place, in, out);
}

// The template is defined in this file only, so callers can link just the combinations listed
// below. Another type would need its SHARES as well.
#define INSTANTIATE(T, kind) template int transform_on_threads<T, Kind::kind>(const Record*, bool, Direction, T*, T*);
INSTANTIATE(double, complex)
INSTANTIATE(double, real)
INSTANTIATE(double, packed)
INSTANTIATE(float, complex)
INSTANTIATE(float, real)
INSTANTIATE(float, packed)

}  // namespace zyn::dft
