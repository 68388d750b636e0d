/*
 * Runs a committed descriptor: compute_entry turns its precision, domain, storage, placement and
 * direction into one function compiled for them. That function applies the offsets and calls a
 * kernel directly for a plain contiguous transform; the rest goes to run, which picks a
 * two-dimensional pass, a batch on this thread, the caller's parallel kernel or a team. Flags,
 * thread counts, workspace and slot table all come from the commit, which must have succeeded
 * before. Concurrent callers are kept apart only by the slots they take in that table.
 */
#include "dft/descriptor/compute.h"

#include <atomic>
#include <cstring>

#include "dft/lines/drivers.h"
#include "serv/work_buffer.h"

namespace zyn::dft {
namespace {

/// One thread's share of the workspace, where the descriptor has been committed for several.
class WorkspaceShare {
public:
    // Takes the first slot whose old value was 0; the atomic exchange lets only one thread see
    // that. It does not wait: with all slots busy, slot ends at user_threads and the object tests
    // false.
    explicit WorkspaceShare(zyn_dft_record* d) : d(d)
    {
        while (*this && std::atomic_ref(d->user_thread_slots[slot]).exchange(1) == 1) ++slot;
    }
    ~WorkspaceShare()
    {
        // Only a slot that was obtained is released. The object must outlive the kernel call, or
        // another caller could take the same memory.
        if (*this) std::atomic_ref(d->user_thread_slots[slot]) = 0;
    }
    // A copy would release the slot a second time, perhaps while another caller holds it.
    WorkspaceShare(const WorkspaceShare&) = delete;
    WorkspaceShare& operator=(const WorkspaceShare&) = delete;

    explicit operator bool() const { return slot < d->user_threads; }
    // Slot 2 with shares of 512 bytes starts at byte 1024. Without a workspace the kernel gets
    // null.
    void* get() const { return d->workspace ? static_cast<char*>(d->workspace) + slot * d->max_work_size : nullptr; }

private:
    zyn_dft_record* d;
    int32_t slot = 0;
};

/// An array on a 16-byte boundary: the caller's own or a copy of it.
class Aligned {
public:
    // `copy` is sized from `aligned`, so the members must stay declared in this order. Aligned
    // data need no copy; otherwise get() is null if the buffer could not be had, which the user
    // has to check.
    Aligned(void* data, std::size_t bytes)
        : data(data),
          bytes(bytes),
          aligned(reinterpret_cast<std::uintptr_t>(data) % 16 == 0),
          copy(aligned ? 0 : bytes, 256)
    {
        if (copy) std::memcpy(copy.get(), data, bytes);
    }
    void* get() const { return aligned ? data : copy.get(); }
    void write_back() const
    {
        if (copy) std::memcpy(data, copy.get(), bytes);
    }

private:
    void* data;
    std::size_t bytes;
    bool aligned;
    WorkBuffer copy;
};

/// A whole transform by the kernel that the caller has installed for it.
template <class T>
int run_parallel_kernel(zyn_dft_kernel* kernel, zyn_dft_record* d, void* in, void* out)
{
    // With via2d_data the kernel takes the arrays as they are, and the workspace. Without it, only
    // double is served, on aligned arrays and with the caller's table in place of the workspace.
    if (d->via2d_data) return kernel(in, out, d, workspace(d));
    if (sizeof(T) == 4) return ZYN_DFT_INTERNAL_ERROR;
    const std::size_t bytes = d->length * 2 * sizeof(T);
    // In place, `other` stays empty and the result goes to the same copy as the input, so the
    // kernel still sees one array.
    const Aligned from(in, bytes), other(out, out == in ? 0 : bytes);
    const Aligned& to = out == in ? from : other;
    if (!from.get() || !to.get()) return ZYN_DFT_NO_MEMORY;
    const int status = kernel(from.get(), to.get(), d, d->table_buffer);
    to.write_back();
    return status;
}

/// The one for lines along a dimension.
template <class T, Kind kind, Direction direction>
zyn_dft_kernel* kernel_of(const zyn_dft_record* dimension)
{
    constexpr auto& kernels = kind == Kind::complex ? Fields<T>::complex_kernel : Fields<T>::real_kernel;
    return dimension->*kernels[at(direction)];
}

template <class T, Kind kind, Direction direction, bool in_place>
int drive(zyn_dft_record* d, void* in, void* out, void* work)
{
    return run_batch<T, kind>(d, in_place, direction, in, out, d->number_of_transforms, {work});
}

/// On as many threads as the descriptor allows. They share a batch by transforms.
template <class T, Kind kind>
int drive_several(const zyn_dft_record* d, bool in_place, Direction direction, T* in, T* out)
{
    const Index count = d->number_of_transforms;
    const Team team{workspace(d), d};
    // Results that could lie on the data of other transforms take the batch as a whole.
    const bool apart = in_place && kind == Kind::real && !overlay(d, direction, in, out, count);
    // A single transform cannot be shared out by count, so run_batch gets the whole team; below,
    // each thread gets a range of transforms and its own work.
    if (apart || count == 1) return run_batch<T, kind>(d, in_place, direction, in, out, count, team);
    // The parts turn distances counted in numbers into steps of T. In place, each thread writes
    // where its input began.
    const Index in_distance = input_parts(kind, direction) * d->input_distance;
    const Index out_distance = in_place ? in_distance : output_parts(kind, direction) * d->output_distance;
    return team.share_out(count, [&](Index first, Index some, void* work) {
        return run_batch<T, kind>(d, in_place, direction, in + first * in_distance, out + first * out_distance, some,
                                  {work});
    });
}

/// Two dimensions on this thread.
template <class T, Kind kind, Direction direction, bool in_place>
int run_pass(zyn_dft_record* d, void* in, void* out)
{
    // In place, the input strides describe the result too. The complex pass takes just one array,
    // so complex transforms between two arrays go through the batch driver.
    constexpr int way = at(direction);
    const zyn_dft_record* next = d->next;
    if constexpr (kind != Kind::complex)
        return (d->*Fields<T>::real_pass[way])(in, out, &d->input_stride, &next->input_stride,
                                               in_place ? &d->input_stride : &d->output_stride,
                                               in_place ? &next->input_stride : &next->output_stride, d, workspace(d));
    else if constexpr (in_place)
        return (d->*Fields<T>::complex_pass)(in, &d->input_stride, &next->input_stride,
                                             kernel_of<T, kind, direction>(d), kernel_of<T, kind, direction>(next), d,
                                             workspace(d));
    else
        return drive<T, kind, direction, in_place>(d, in, out, workspace(d));
}

/// Everything but one contiguous transform for one caller.
template <class T, Kind kind, Direction direction, bool in_place>
[[gnu::noinline]] int run(zyn_dft_record* d, void* in, void* out, bool split)
{
    constexpr int way = at(direction);
    // Tested before the slots, because a commit for several callers does not set this flag.
    if (d->flags & ZYN_DFT_TWO_D_PATH) return run_pass<T, kind, direction, in_place>(d, in, out);
    if (d->user_threads > 1) {
        const WorkspaceShare share(d);
        if (!share) return ZYN_DFT_NO_FREE_SLOT;
        return d->flags & ZYN_DFT_SINGLE_TRANSFORM ? kernel_of<T, kind, direction>(d)(in, out, d, share.get())
                                                   : drive<T, kind, direction, in_place>(d, in, out, share.get());
    }
    const uint32_t threaded = direction == Direction::forward ? d->forward_2d_threaded : d->backward_2d_threaded;
    // Keeps a single real plane on the calling thread if the commit turned threading off for this
    // direction.
    const bool plane_here = kind != Kind::complex && d->rank == 2 && d->number_of_transforms == 1 && !threaded;
    // Split data arrive as pairs of pointers, which drive_several would wrongly step through as
    // numbers, so they stay on this thread.
    if (d->threads <= 1 || split || plane_here) return drive<T, kind, direction, in_place>(d, in, out, workspace(d));
    if (kind == Kind::complex && d->rank == 1 && d->number_of_transforms == 1)
        if (zyn_dft_kernel* kernel = d->*Fields<T>::parallel_kernel[way])
            return run_parallel_kernel<T>(kernel, d, in, out);
    return drive_several<T, kind>(d, in_place, direction, static_cast<T*>(in), static_cast<T*>(out));
}

// The last two arguments exist so that this has the same signature as compute_split, which needs
// four arrays.
template <class T, Kind kind, Direction direction, bool in_place>
int32_t compute(zyn_dft_record* d, void* in, void* out, void*, void*)
{
    T* from = static_cast<T*>(in) + input_parts(kind, direction) * d->input_offset;
    T* to = from;
    // A complex transform in place ignores the output offset. A real one applies it even in place,
    // as its two sides count in different units.
    if (!in_place || kind == Kind::real)
        to = static_cast<T*>(in_place ? in : out) + output_parts(kind, direction) * d->output_offset;
    if (d->flags & ZYN_DFT_DIRECT_KERNEL) return kernel_of<T, kind, direction>(d)(from, to, d, workspace(d));
    return run<T, kind, direction, in_place>(d, from, to, false);
}

/// Real and imaginary parts in two arrays each.
template <class T, Direction direction, bool in_place>
int32_t compute_split(zyn_dft_record* d, void* re, void* im, void* out_re, void* out_im)
{
    // Kernels receive these local arrays of two pointers as their data, so they must not keep them
    // after returning.
    T* from[] = {static_cast<T*>(re) + d->input_offset, static_cast<T*>(im) + d->input_offset};
    T* to[] = {from[0], from[1]};
    if (!in_place) {
        to[0] = static_cast<T*>(out_re) + d->output_offset;
        to[1] = static_cast<T*>(out_im) + d->output_offset;
    }
    if (d->flags & ZYN_DFT_DIRECT_KERNEL) return kernel_of<T, Kind::complex, direction>(d)(from, to, d, workspace(d));
    return run<T, Kind::complex, direction, in_place>(d, from, to, true);
}

template <class T, Direction direction, bool in_place>
zyn_dft_compute* entry(const zyn_dft_record* d)
{
    if (d->domain == ZYN_DFT_COMPLEX)
        return d->complex_storage == ZYN_DFT_REAL_REAL ? compute_split<T, direction, in_place>
                                                       : compute<T, Kind::complex, direction, in_place>;
    return d->conjugate_even_storage == ZYN_DFT_COMPLEX_COMPLEX ? compute<T, Kind::real, direction, in_place>
                                                                : compute<T, Kind::packed, direction, in_place>;
}

template <class T, Direction direction>
zyn_dft_compute* entry(const zyn_dft_record* d)
{
    return d->placement == ZYN_DFT_IN_PLACE ? entry<T, direction, true>(d) : entry<T, direction, false>(d);
}

template <class T>
zyn_dft_compute* entry(const zyn_dft_record* d, Direction direction)
{
    return direction == Direction::forward ? entry<T, Direction::forward>(d) : entry<T, Direction::backward>(d);
}

}  // namespace

// Any precision but single is treated as double, the same choice that commit makes, so the entry
// matches the kernels it set.
zyn_dft_compute* compute_entry(const zyn_dft_record* d, Direction direction)
{
    return d->precision == ZYN_DFT_SINGLE ? entry<float>(d, direction) : entry<double>(d, direction);
}

}  // namespace zyn::dft
