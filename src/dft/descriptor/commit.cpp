// Makes a descriptor ready: chooses a kernel for every dimension, a workspace for all, and the compute entries.
#include <algorithm>
#include <bit>
#include <cmath>
#include <utility>

#include "base/export.h"
#include "dft/descriptor/compute.h"
#include "dft/descriptor/long_transform.h"
#include "dft/descriptor/plans.h"
#include "dft/kernels/kernels.h"

namespace zyn::dft {
namespace {

using Record = zyn_dft_record;

/// How many threads a transform's data are worth.
int worthwhile_threads(const Record* d)
{
    // Turns the bytes touched into a rounded square root of bytes · ln(bytes) / 313600. A complex
    // double transform of length 2^20 in place has 16777216 bytes, which gives 29.8 and so 30
    // threads. Small transforms give 0, which the caller must raise to 1. The limit of 1e6 keeps
    // the conversion to int in range.
    const double numbers = double(d->number_of_transforms) * d->length_product *
                           (d->domain == ZYN_DFT_COMPLEX ? 2 : 1) * (d->placement == ZYN_DFT_NOT_IN_PLACE ? 2 : 1);
    const double bytes = numbers * (d->precision == ZYN_DFT_DOUBLE ? 8 : 4);
    if (!(bytes > 1)) return 1;
    const double threads = std::floor(std::sqrt(bytes * std::log(bytes) / 313600) + 0.5);
    return static_cast<int>(std::min(threads, 1e6)) * (d->rank > 1 ? static_cast<int>(d->rank) : d->via2d_data ? 2 : 1);
}

/// A caller's own kernel for whole transforms on several threads.
template <class T>
bool has_parallel_kernel(const Record* d)
{
    return d->*Fields<T>::parallel_kernel[0] || d->*Fields<T>::parallel_kernel[1];
}

// Sets only the passes of precision T. Real ones depend on whether the conjugate-even half is
// stored as complex numbers.
template <class T>
void choose_passes(Record* d)
{
    const bool complex_half = d->conjugate_even_storage == ZYN_DFT_COMPLEX_COMPLEX;
    if constexpr (sizeof(T) == 8) {
        d->pass2d_z = zyn_dft_xzdft2d;
        d->pass2d_forward_d = complex_half ? zyn_dft_xdzzdft2d : zyn_dft_xdzdft2d;
        d->pass2d_backward_d = complex_half ? zyn_dft_xzzddft2d : zyn_dft_xzddft2d;
    } else {
        d->pass2d_c = zyn_dft_xcdft2d;
        d->pass2d_forward_s = complex_half ? zyn_dft_xsccdft2d : zyn_dft_xscdft2d;
        d->pass2d_backward_s = complex_half ? zyn_dft_xccsdft2d : zyn_dft_xcsdft2d;
    }
}

/// Sets the flags, and settles how many threads a compute call uses.
template <class T>
int choose_way(Record* d, bool limit_threads)
{
    // Must run before the dimensions are committed: the thread count found here decides whether
    // the caller's parallel kernels are kept and how many shares the workspace gets.
    const bool complex = d->domain == ZYN_DFT_COMPLEX, one = d->number_of_transforms == 1;
    const bool parts_apart = complex && d->complex_storage == ZYN_DFT_REAL_REAL;
    // In place, both sides of a real transform share an array but not the unit of their offsets.
    const bool shared =
        !complex && d->conjugate_even_storage == ZYN_DFT_COMPLEX_COMPLEX && d->placement == ZYN_DFT_IN_PLACE;
    const bool parallel = complex && (has_parallel_kernel<T>(d) || d->outside_slots[sizeof(T) == 8 ? 3 : 1]);
    const bool single = d->rank == 1 && one && d->input_stride == 1 && d->output_stride == 1 && !parallel &&
                        !(shared && (d->input_offset || d->output_offset));
    d->flags = single ? ZYN_DFT_SINGLE_TRANSFORM : 0;

    // Several callers may compute at once, each on one thread. The zeroed table marks every slot
    // free. Returning here leaves the direct kernel and two-dimensional flags unset, so compute
    // calls go through a slot and do not all use the start of the workspace.
    if (d->user_threads > 1) {
        d->threads = 1;
        d->user_thread_slots = static_cast<uint32_t*>(zyn_serv_zyn_calloc(d->user_threads, sizeof(uint32_t), 16));
        return d->user_thread_slots ? ZYN_DFT_SUCCESS : ZYN_DFT_NO_MEMORY;
    }
    if (single) d->flags |= ZYN_DFT_DIRECT_KERNEL;
    if (d->rank == 2) {
        choose_passes<T>(d);
        if (one && d->length_product < 2048 && !shared && !parts_apart) d->flags |= ZYN_DFT_TWO_D_PATH;
        if (d->number_of_transforms <= 1) {
            d->forward_2d_threaded = 1;
            d->backward_2d_threaded = complex || d->next->length > 1;
        }
    }
    // One transform in one dimension stays on one thread unless the caller has installed a kernel
    // for it. Otherwise the count is only ever lowered: 8 threads for data worth 0 become 1, or 2
    // for such a row with its own kernel.
    const bool row = d->rank == 1 && d->number_of_transforms <= 1;
    if (row && !(complex && has_parallel_kernel<T>(d)))
        d->threads = 1;
    else if (limit_threads)
        d->threads = std::min(d->threads, std::max(worthwhile_threads(d), row ? 2 : 1));
    return ZYN_DFT_SUCCESS;
}

// Lengths and strides are left out, since they belong to each dimension. The first dimension is
// the descriptor itself, for which this changes nothing.
void copy_settings(const Record* d, Record* dimension)
{
#define COPY(field) dimension->field = d->field
    COPY(input_offset), COPY(output_offset), COPY(input_distance), COPY(output_distance), COPY(precision);
    COPY(domain), COPY(ordering), COPY(complex_storage), COPY(real_storage), COPY(conjugate_even_storage);
    COPY(packed_format), COPY(number_of_transforms), COPY(placement);
    COPY(extra_setting_a), COPY(extra_setting_b), COPY(extra_setting_c), COPY(extra_setting_d);
#undef COPY
}

/// Has kernels of fixed length serve a dimension in place of its plan, if there are any.
void prefer(const KernelPair& kernels, Record* dimension, zyn_dft_kernel* Record::*const (&slots)[2])
{
    // An empty pair leaves the plan in charge. plan_backed becomes true for lengths that are not
    // powers of two, such as 60, and false for 64.
    if (!kernels) return;
    dimension->*slots[0] = kernels.forward;
    dimension->*slots[1] = kernels.backward;
    dimension->plan_backed = !std::has_single_bit(static_cast<uint64_t>(dimension->length));
}

// Split storage works only in natural order and keeps its plan's kernels. For interleaved numbers,
// a length too long for a plan is accepted if the caller's kernels serve both directions; failing
// that, an ordered contiguous line tries commit_long, whose complaint about a prime length is
// reported as too long.
template <class T>
int commit_complex(Record* dimension, Record* d)
{
    const bool ordered = d->ordering == ZYN_DFT_ORDERED;
    if (d->complex_storage == ZYN_DFT_REAL_REAL)
        return ordered ? commit_plan<T>(dimension, Data::split) : ZYN_DFT_UNIMPLEMENTED;
    const int status = commit_plan<T>(dimension, ordered ? Data::complex : Data::scrambled);
    const auto kernels = Fields<T>::parallel_kernel;
    if (status == ZYN_DFT_TOO_LONG && dimension->*kernels[0] && dimension->*kernels[1]) return ZYN_DFT_SUCCESS;
    const bool contiguous = d->rank == 1 && d->input_stride == 1 && d->output_stride == 1;
    if (status == ZYN_DFT_TOO_LONG && ordered && contiguous) {
        const int result = commit_long<T>(dimension);
        return result == ZYN_DFT_PRIME_LENGTH ? status : result;
    }
    if (!status && ordered) prefer(complex_kernels<T>(dimension->length), dimension, Fields<T>::complex_kernel);
    return status;
}

// Packed storage is limited to two dimensions and to formats other than the complex one.
// Dimensions after the first get a complex plan besides the real one, and either may then be
// replaced by fixed-length kernels.
template <class T>
int commit_real(Record* dimension, const Record* d)
{
    const bool complex_half = d->conjugate_even_storage == ZYN_DFT_COMPLEX_COMPLEX;
    if (!complex_half && (d->rank > 2 || d->packed_format == ZYN_DFT_PACKED_COMPLEX)) return ZYN_DFT_UNIMPLEMENTED;
    dimension->real_backward_mode = read_order(dimension) != stored_order(dimension);
    if (dimension != d) {
        if (int status = commit_plan<T>(dimension, Data::complex)) return status;
        prefer(complex_kernels<T>(dimension->length), dimension, Fields<T>::complex_kernel);
    }
    if (int status = commit_plan<T>(dimension, Data::real)) return status;
    prefer(real_kernels<T>(dimension->length), dimension, Fields<T>::real_kernel);
    return ZYN_DFT_SUCCESS;
}

// One block serves all threads, so its size must be the largest need of any dimension. Rounding up
// to 256 keeps every share on the block's alignment: 300 bytes become 512, and three threads get
// 1536. No need for work leaves the workspace as it is.
int allocate_workspace(Record* d)
{
    if (d->max_work_size == 0) return ZYN_DFT_SUCCESS;
    d->max_work_size = (d->max_work_size + 255) / 256 * 256;
    const int64_t shares = std::max(d->user_threads > 1 ? d->user_threads : d->threads, 1);
    d->workspace = zyn_serv_zyn_malloc(shares * d->max_work_size, 256);
    d->workspace_owner = __builtin_thread_pointer();
    return d->workspace ? ZYN_DFT_SUCCESS : ZYN_DFT_NO_MEMORY;
}

template <class T>
int commit_dimensions(Record* d, bool limit_threads)
{
    if (int status = choose_way<T>(d, limit_threads)) return status;
    const bool parallel = d->rank == 1 && d->number_of_transforms <= 1 && d->threads > 1;
    for (Record* dimension = d; dimension; dimension = dimension->next) {
        copy_settings(d, dimension);
        // commit_complex takes these kernels as leave to accept a length that no plan serves, so
        // they must be gone before it runs if no parallel call will use them.
        if (!parallel)
            for (auto kernel : Fields<T>::parallel_kernel) dimension->*kernel = nullptr;
        const int status =
            d->domain == ZYN_DFT_COMPLEX ? commit_complex<T>(dimension, d) : commit_real<T>(dimension, d);
        if (status) return status;
        d->max_work_size = std::max(d->max_work_size, dimension->dim_work_size);
        // The first dimension is d, so the descriptor counts as committed before the others and
        // the workspace are ready; commit takes that back on failure.
        dimension->status = ZYN_DFT_COMMITTED;
    }
    return allocate_workspace(d);
}

// Clears the entries first and sets them last, so a failed commit leaves no way to compute with
// half-made plans. It may be repeated on the same descriptor, as the buffers of the last commit
// are released on the way.
int commit(Record* d, bool limit_threads)
{
    d->compute_forward = d->compute_backward = nullptr;
    d->status = ZYN_DFT_UNCOMMITTED;
    // What a caller has prepared for kernels of their own outlives a commit.
    zyn_dft_record kept = {};
    const auto exchange = [&] {
        std::swap(d->owned_buffers[0], kept.owned_buffers[0]);
        std::swap(d->owned_buffers[1], kept.owned_buffers[1]);
        std::swap(d->table_buffer, kept.table_buffer);
        std::swap(d->via2d_data, kept.via2d_data);
        std::swap(d->via2d_release, kept.via2d_release);
    };
    // The first exchange hides the caller's buffers in `kept`, so the release finds empty fields
    // in their place; the second puts them back.
    exchange();
    zyn_dft_free_allocated_buffers(d);
    exchange();
    // Has to come before the dimensions, which copy the format and are checked against it.
    if (d->domain == ZYN_DFT_REAL && d->conjugate_even_storage == ZYN_DFT_COMPLEX_COMPLEX)
        d->packed_format = ZYN_DFT_PACKED_COMPLEX;

    const int status = d->precision == ZYN_DFT_SINGLE ? commit_dimensions<float>(d, limit_threads)
                                                      : commit_dimensions<double>(d, limit_threads);
    if (status) {
        d->status = ZYN_DFT_UNCOMMITTED;
        return status;
    }
    d->n_data_args = zyn_dft_determine_nioargs(d);
    d->compute_forward = compute_entry(d, Direction::forward);
    d->compute_backward = compute_entry(d, Direction::backward);
    return ZYN_DFT_SUCCESS;
}

}  // namespace
}  // namespace zyn::dft

ZYN_EXPORT int32_t zyn_dft_commit_descriptor_core(zyn_dft_record** descriptor, uint32_t limit_threads)
{
    return zyn::dft::commit(*descriptor, limit_threads);
}

// The kind in the name is not looked at: precision and domain are read from the descriptor, so
// each of these does the same as the general entry.
#define DEFINE(kind)                                                                                              \
    ZYN_EXPORT int32_t zyn_dft_commit_descriptor_core_##kind(zyn_dft_record** descriptor, uint32_t limit_threads) \
    {                                                                                                             \
        return zyn::dft::commit(*descriptor, limit_threads);                                                      \
    }
ZYN_DFT_KINDS(DEFINE)
