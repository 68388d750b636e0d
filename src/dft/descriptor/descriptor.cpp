// Creates descriptors, changes their settings and frees them.
#include "dft/descriptor/descriptor.h"

#include <algorithm>
#include <bit>
#include <cstring>
#include <initializer_list>
#include <thread>

#include "base/export.h"
#include "dft/descriptor/plans.h"

namespace zyn::dft {
namespace {

using Record = zyn_dft_record;

// Null counts as no descriptor, so callers need no null check of their own before this one.
bool is_descriptor(const Record* d) { return d && d->magic == ZYN_DFT_MAGIC; }

// Takes back a commit. With both entries null, compute answers ZYN_DFT_INVALID_CALL until the next
// commit, so no entry chosen for the old settings can run with new ones.
void uncommit(Record* d)
{
    d->status = ZYN_DFT_UNCOMMITTED;
    d->compute_forward = d->compute_backward = nullptr;
    d->flags &= ~ZYN_DFT_SINGLE_TRANSFORM;
}

template <class Field>
int store(Record* d, Field Record::*field, int64_t value)
{
    // Started at the first record, this reaches every dimension. The cast narrows silently, so a
    // value that may not fit the field has to be checked before, as set_value does for
    // user_threads.
    for (; d; d = d->next) d->*field = static_cast<Field>(value);
    return ZYN_DFT_SUCCESS;
}

/// One of the allowed values. `others` are known, but nothing serves them.
int choose(Record* d, uint32_t Record::*field, int64_t value, std::initializer_list<int64_t> allowed,
           std::initializer_list<int64_t> others = {})
{
    const auto among = [value](auto list) { return std::find(list.begin(), list.end(), value) != list.end(); };
    // Known values that nothing serves are told apart from wrong ones. In both cases the field
    // keeps its old value.
    if (among(others)) return ZYN_DFT_UNIMPLEMENTED;
    return among(allowed) ? store(d, field, value) : ZYN_DFT_BAD_ARGUMENT;
}

/// What a parameter gets that the called routine doesn't take.
int refuse(Parameter parameter)
{
    // None of these numbers has a name in Parameter. A named one that reaches the wrong routine,
    // such as input_strides in set_value, comes out as a bad argument.
    constexpr int unimplemented[] = {6, 16, 17, 24, 25};
    const bool known = std::count(std::begin(unimplemented), std::end(unimplemented), static_cast<int>(parameter));
    return known ? ZYN_DFT_UNIMPLEMENTED : ZYN_DFT_BAD_ARGUMENT;
}

void free_block(void*& block)
{
    zyn_serv_zyn_free(block);
    block = nullptr;
}

/// Offers every processor; the commit takes as many as the data are worth. Counting them takes 6 µs, a short commit
/// 0.2.
int32_t commit_for_threads(Record** d)
{
    // hardware_concurrency may return 0 when the count is unknown, hence the lower bound of 1. The
    // static keeps the count for later commits.
    static const unsigned processors = std::max(1u, std::thread::hardware_concurrency());
    (*d)->threads = static_cast<int32_t>(processors);
    return zyn_dft_commit_descriptor_core(d, 1);
}

}  // namespace

int create_descriptor(Descriptor& d, uint32_t precision, int domain, int64_t rank, const int64_t* lengths)
{
    Record* created;
    if (int status = zyn_dft_create_descriptor_md(&created, precision, domain, rank, lengths)) return status;
    // zyn_dft_create_descriptor_md doesn't set this entry, and commit works only through it.
    created->commit_entry = commit_for_threads;
    // The assignment swaps, so a record that d held before passes to the temporary and is freed
    // with it. After a failure above, d keeps what it had.
    d = Descriptor(created);
    return ZYN_DFT_SUCCESS;
}

int set_value(Record* d, Parameter parameter, int64_t value)
{
    if (!is_descriptor(d)) return ZYN_DFT_BAD_DESCRIPTOR;
    // This comes before the value is checked, so even a refused setting makes a new commit
    // necessary.
    uncommit(d);
    switch (parameter) {
        case Parameter::number_of_transforms:
            return store(d, &Record::number_of_transforms, value);
        case Parameter::input_distance:
            return store(d, &Record::input_distance, value);
        case Parameter::output_distance:
            return store(d, &Record::output_distance, value);
        case Parameter::user_threads:
            // A value that changes when cut to 32 bits is refused; 4294967297 would otherwise be
            // stored as 1.
            return value == static_cast<int32_t>(value) ? store(d, &Record::user_threads, value) : ZYN_DFT_BAD_ARGUMENT;
        case Parameter::complex_storage:
            return choose(d, &Record::complex_storage, value, {ZYN_DFT_COMPLEX_COMPLEX, ZYN_DFT_REAL_REAL},
                          {ZYN_DFT_COMPLEX_REAL, ZYN_DFT_REAL_COMPLEX});
        case Parameter::real_storage:
            return choose(d, &Record::real_storage, value, {ZYN_DFT_REAL_REAL}, {ZYN_DFT_REAL_COMPLEX});
        case Parameter::conjugate_even_storage:
            // Complex storage brings its packed format along. Going back to ZYN_DFT_COMPLEX_REAL
            // doesn't restore the former format, so packed_format has to be set again after that.
            if (value == ZYN_DFT_COMPLEX_COMPLEX) store(d, &Record::packed_format, ZYN_DFT_PACKED_COMPLEX);
            return choose(d, &Record::conjugate_even_storage, value, {ZYN_DFT_COMPLEX_COMPLEX, ZYN_DFT_COMPLEX_REAL},
                          {ZYN_DFT_REAL_COMPLEX, ZYN_DFT_REAL_REAL});
        case Parameter::placement:
            return choose(d, &Record::placement, value, {ZYN_DFT_IN_PLACE, ZYN_DFT_NOT_IN_PLACE});
        case Parameter::ordering:
            if (value == ZYN_DFT_BACKWARD_SCRAMBLED && d->domain == ZYN_DFT_REAL) return ZYN_DFT_UNIMPLEMENTED;
            return choose(d, &Record::ordering, value, {ZYN_DFT_ORDERED, ZYN_DFT_BACKWARD_SCRAMBLED}, {50});
        case Parameter::packed_format:
            return choose(
                d, &Record::packed_format, value,
                {ZYN_DFT_PACKED_CCS, ZYN_DFT_PACKED_NYQ_LAST, ZYN_DFT_PACKED_NYQ_SECOND, ZYN_DFT_PACKED_COMPLEX});
        default:
            return refuse(parameter);
    }
}

int set_scale(Record* d, Parameter parameter, double scale)
{
    if (!is_descriptor(d)) return ZYN_DFT_BAD_DESCRIPTOR;
    const bool forward = parameter == Parameter::forward_scale;
    // Unlike set_value, this refuses a wrong parameter before it touches anything, so an earlier
    // commit stays in force.
    if (!forward && parameter != Parameter::backward_scale) return refuse(parameter);
    // Only the first dimension longer than 1 scales.
    Record* scaling = d;
    while (scaling->length == 1 && scaling->next) scaling = scaling->next;
    // When all lengths are 1, the search ends at the last dimension, and the first one takes the
    // scale instead.
    if (scaling->length == 1) scaling = d;
    // The scales of the dimensions multiply, so one holds the factor and the others need 1. With
    // lengths {1, 8, 4} and a scale of 0.5, dimension 1 gets 0.5 and dimensions 0 and 2 get 1.
    // Both precisions are written, so the descriptor's own doesn't matter here.
    for (Record* dimension = d; dimension; dimension = dimension->next) {
        const double own = dimension == scaling ? scale : 1;
        (forward ? dimension->forward_scale_d : dimension->backward_scale_d) = own;
        (forward ? dimension->forward_scale_s : dimension->backward_scale_s) = static_cast<float>(own);
    }
    uncommit(d);
    return ZYN_DFT_SUCCESS;
}

int set_strides(Record* d, Parameter parameter, const int64_t* strides)
{
    if (!is_descriptor(d)) return ZYN_DFT_BAD_DESCRIPTOR;
    uncommit(d);
    const bool input = parameter == Parameter::input_strides;
    if (!input && parameter != Parameter::output_strides) return refuse(parameter);
    store(d, input ? &Record::input_offset : &Record::output_offset, strides[0]);
    // The array must hold one value more than there are dimensions. For two of them, {0, 1, 10}
    // gives both the offset 0, dimension 0 the stride 1 and dimension 1 the stride 10.
    for (; d; d = d->next) (input ? d->input_stride : d->output_stride) = strides[1 + d->dim_index];
    return ZYN_DFT_SUCCESS;
}

int set_name(Record* d, const char* name)
{
    if (!is_descriptor(d)) return ZYN_DFT_BAD_DESCRIPTOR;
    std::strncpy(d->name, name, sizeof d->name);
    // strncpy writes no final zero when the name fills the field. A commit stays in force, since
    // only the name changes.
    d->name[sizeof d->name - 1] = 0;
    return ZYN_DFT_SUCCESS;
}

int commit(Record* d)
{
    if (!d) return ZYN_DFT_BAD_DESCRIPTOR;
    // Without an entry the magic decides which error it is: a real descriptor lacks something it
    // should have, anything else is no descriptor.
    if (!d->commit_entry) return is_descriptor(d) ? ZYN_DFT_INTERNAL_ERROR : ZYN_DFT_BAD_DESCRIPTOR;
    return d->commit_entry(&d);
}

int compute(Record* d, Direction direction, void* in, void* out, void* out_re, void* out_im)
{
    if (!is_descriptor(d)) return ZYN_DFT_BAD_DESCRIPTOR;
    zyn_dft_compute* entry = direction == Direction::forward ? d->compute_forward : d->compute_backward;
    if (!entry) return ZYN_DFT_INVALID_CALL;
    void* const arrays[] = {in, out, out_re, out_im};
    // Only the first n_data_args pointers are checked, so that count must not exceed 4. The ones
    // after it may stay null.
    if (!std::all_of(arrays, arrays + d->n_data_args, [](void* array) { return array; })) return ZYN_DFT_BAD_ARGUMENT;
    return entry(d, in, out, out_re, out_im);
}

int free_descriptor(Record*& d)
{
    // An empty Descriptor ends here when it is destroyed: null is refused and nothing is freed.
    if (!is_descriptor(d)) return ZYN_DFT_BAD_DESCRIPTOR;
    // The buffers and the breakdown hang from the records, so they go first. A single free then
    // ends all dimensions, because they share one block.
    zyn_dft_free_allocated_buffers(d);
    if (d->breakdown) d->breakdown->release(d->breakdown, d);
    zyn_serv_zyn_free(d);
    d = nullptr;
    return ZYN_DFT_SUCCESS;
}

const char* status_text(int64_t status)
{
    constexpr std::pair<int, const char*> texts[] = {
        {ZYN_DFT_SUCCESS, "no error"},
        {ZYN_DFT_NO_MEMORY, "there is no memory"},
        {ZYN_DFT_INVALID_CALL, "a call came out of turn or with settings that do not fit together"},
        {ZYN_DFT_BAD_ARGUMENT, "a parameter is not consistent with the others"},
        {ZYN_DFT_BAD_DESCRIPTOR, "this is no descriptor, or it is damaged"},
        {ZYN_DFT_UNIMPLEMENTED, "this is not implemented"},
        {ZYN_DFT_INTERNAL_ERROR, "internal error"},
        {ZYN_DFT_NO_FREE_SLOT, "there is no free workspace for this thread"},
        {ZYN_DFT_TOO_LONG, "a length is too large"},
    };
    // The comparison takes all 64 bits, so a large number can't pass for a known status.
    for (const auto& [known, text] : texts)
        if (status == known) return text;
    return "unknown status";
}

}  // namespace zyn::dft

using namespace zyn::dft;

ZYN_EXPORT int32_t zyn_dft_create_descriptor_md(Record** descriptor, uint32_t precision, int32_t domain, int64_t rank,
                                                const int64_t* lengths)
{
    if (!descriptor || rank < 1 || (precision != ZYN_DFT_SINGLE && precision != ZYN_DFT_DOUBLE) ||
        (domain != ZYN_DFT_COMPLEX && domain != ZYN_DFT_REAL))
        return ZYN_DFT_BAD_ARGUMENT;
    if (domain == ZYN_DFT_REAL && rank > 3) return ZYN_DFT_UNIMPLEMENTED;
    // The rank is tested first, so no more than seven lengths are ever read.
    if (rank > 7 || *std::min_element(lengths, lengths + rank) < 1) return ZYN_DFT_BAD_ARGUMENT;
    // One zeroed block holds all dimensions. prev and next point to neighbours within it, and
    // fields not set below start as 0 or null.
    Record* d = static_cast<Record*>(zyn_serv_zyn_calloc(rank, sizeof(Record), 16));
    if (!d) return ZYN_DFT_NO_MEMORY;

    int64_t product = 1, half_product = 1;
    for (int64_t k = 0; k < rank; ++k) {
        // Only dimension 0 is halved, as the spectrum of real data is determined by n / 2 + 1
        // values there. Lengths {8, 3} give the products 24 and 5 · 3 = 15.
        const int64_t n = lengths[k], half = k ? n : n / 2 + 1;
        Record& r = d[k];
        r.magic = ZYN_DFT_MAGIC;
        r.forward_scale_s = r.backward_scale_s = 1;
        r.forward_scale_d = r.backward_scale_d = 1;
        // The product doesn't contain this dimension's own length yet, which makes it the stride
        // of densely packed data: 1 and 8 for lengths {8, 3}. The multiplication has to come
        // after.
        r.input_stride = r.output_stride = product;
        r.length_product = product *= n;
        r.ce_length_product = half_product *= half;
        r.rank = rank;
        r.dim_index = k;
        r.length = n;
        r.ce_length = half;
        // Rounded down: 3 for a length of 8 and also for 12.
        r.log2_length = std::bit_width(static_cast<uint64_t>(n)) - 1;
        r.plan_backed = !std::has_single_bit(static_cast<uint64_t>(n));
        r.max_length = *std::max_element(lengths, lengths + rank);
        r.prev = k ? &r - 1 : nullptr;
        r.next = k + 1 < rank ? &r + 1 : nullptr;
    }
    // The first record ends up with the products over all dimensions, while the later ones keep
    // those up to and including their own.
    d->length_product = product;
    d->ce_length_product = half_product;
    d->precision = precision;
    d->domain = domain;
    d->status = ZYN_DFT_UNCOMMITTED;
    d->number_of_transforms = 1;
    d->complex_storage = ZYN_DFT_COMPLEX_COMPLEX;
    d->real_storage = ZYN_DFT_REAL_REAL;
    d->conjugate_even_storage = ZYN_DFT_COMPLEX_REAL;
    d->packed_format = ZYN_DFT_PACKED_CCS;
    d->placement = ZYN_DFT_IN_PLACE;
    d->ordering = ZYN_DFT_ORDERED;
    d->extra_setting_d = 53;
    d->threads = d->user_threads = 1;
    *descriptor = d;
    return ZYN_DFT_SUCCESS;
}

ZYN_EXPORT int32_t zyn_dft_determine_nioargs(const Record* d)
{
    const bool split = d->domain == ZYN_DFT_COMPLEX && d->complex_storage == ZYN_DFT_REAL_REAL;
    // Separate real and imaginary parts double the count, so split complex data that aren't
    // transformed in place take 2 · 2 = 4 arrays.
    return (d->placement == ZYN_DFT_NOT_IN_PLACE ? 2 : 1) * (split ? 2 : 1);
}

ZYN_EXPORT int32_t zyn_dft_free_allocated_buffers(Record* d)
{
    zyn_serv_zyn_free(d->user_thread_slots);
    d->user_thread_slots = nullptr;
    // d moves along the dimensions from here on, so the thread slots of the first record had to go
    // before.
    for (; d; d = d->next) {
        free_block(d->workspace);
        free_block(d->table_buffer);
        for (void*& buffer : d->owned_buffers) free_block(buffer);
        free_plans(d);
        if (d->via2d_data && d->via2d_release) d->via2d_release(d);
        d->via2d_data = nullptr;
        d->via2d_release = nullptr;
        d->real_backward_mode = 0;
        // commit_plan only ever raises dim_work_size, so the need of a freed plan would otherwise
        // linger.
        d->max_work_size = d->dim_work_size = 0;
    }
    return ZYN_DFT_SUCCESS;
}
