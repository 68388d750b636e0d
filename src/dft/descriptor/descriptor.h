// Descriptors as the library's own domains use them: created here, they are committed for the machine's processors.
//
//     Descriptor transform;
//     if (int status = create_descriptor(transform, ZYN_DFT_DOUBLE, ZYN_DFT_REAL, 1, &length)) …
//     set_value(transform, Parameter::packed_format, ZYN_DFT_PACKED_NYQ_SECOND);
//     if (int status = commit(transform)) …
//     compute(transform, Direction::forward, data);
#pragma once

#include <utility>

#include "dft/engine/direction.h"
#include "zyn/dft.h"

namespace zyn::dft {

enum class Parameter : int {
    forward_scale = 4,
    backward_scale = 5,
    number_of_transforms = 7,
    complex_storage = 8,
    real_storage = 9,
    conjugate_even_storage = 10,
    placement = 11,
    input_strides = 12,
    output_strides = 13,
    input_distance = 14,
    output_distance = 15,
    ordering = 18,
    name = 20,
    packed_format = 21,
    user_threads = 26,
};

int free_descriptor(zyn_dft_record*& d);

/// A descriptor that frees itself, or none.
class Descriptor {
public:
    Descriptor() = default;
    explicit Descriptor(zyn_dft_record* d) : record(d) {}
    Descriptor(Descriptor&& other) noexcept : record(other.release()) {}
    Descriptor& operator=(Descriptor&& other) noexcept
    {
        std::swap(record, other.record);
        return *this;
    }
    ~Descriptor() { free_descriptor(record); }

    zyn_dft_record* operator->() const { return record; }
    operator zyn_dft_record*() const { return record; }
    /// Hands it over to somebody who calls free_descriptor.
    zyn_dft_record* release() { return std::exchange(record, nullptr); }

private:
    zyn_dft_record* record = nullptr;
};

/// Dimension 0, whose elements lie closest together, comes first, here and in the strides.
int create_descriptor(Descriptor& d, uint32_t precision, int domain, int64_t rank, const int64_t* lengths);

/// Settings hold for all dimensions. Every one but the name makes a new commit necessary.
int set_value(zyn_dft_record* d, Parameter parameter, int64_t value);
int set_scale(zyn_dft_record* d, Parameter parameter, double scale);
/// The offset of the first element, then a stride for each dimension.
int set_strides(zyn_dft_record* d, Parameter parameter, const int64_t* strides);
int set_name(zyn_dft_record* d, const char* name);  // its first 9 characters

int commit(zyn_dft_record* d);

/// As many arrays as n_data_args tells; in place, one.
int compute(zyn_dft_record* d, Direction direction, void* in, void* out = nullptr, void* out_re = nullptr,
            void* out_im = nullptr);

const char* status_text(int64_t status);

}  // namespace zyn::dft
