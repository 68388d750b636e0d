// Transforms by their definition, and arrays whose elements lie in any order, with gaps.
#pragma once

#include <gtest/gtest.h>

#include <algorithm>
#include <complex>
#include <cstdint>
#include <limits>
#include <numbers>
#include <vector>

#include "dft/descriptor/descriptor.h"

namespace reference {

using Complex = std::complex<double>;
using Sizes = std::vector<int64_t>;

inline int64_t product(const Sizes& sizes)
{
    int64_t all = 1;
    for (const int64_t n : sizes) all *= n;
    return all;
}

/// Along every dimension; dimension 0 varies fastest.
inline std::vector<Complex> transform(std::vector<Complex> x, const Sizes& lengths, int sign)
{
    int64_t stride = 1;
    for (const int64_t n : lengths) {
        std::vector<Complex> roots(n), line(n);
        for (int64_t k = 0; k < n; ++k) roots[k] = std::polar(1.0, sign * 2 * std::numbers::pi * k / n);
        for (int64_t first = 0; first < int64_t(x.size()); ++first) {
            if (first / stride % n) continue;
            for (int64_t k = 0; k < n; ++k) {
                line[k] = 0;
                for (int64_t j = 0; j < n; ++j) line[k] += x[first + j * stride] * roots[j * k % n];
            }
            for (int64_t k = 0; k < n; ++k) x[first + k * stride] = line[k];
        }
        stride *= n;
    }
    return x;
}

/// Where the elements of a batch stand. Axis k < rank is dimension k, the last axis the batch.
struct Layout {
    Sizes sizes, strides;
    int64_t offset = 0, end = 0;

    /// Packs the axes in the given order, the first one closest together, `gap` elements between lines. With gaps,
    /// every other axis runs backwards: the odd ones where the gaps are 2.
    Layout(Sizes lengths, const std::vector<int>& order, int gap) : sizes(lengths), strides(lengths.size())
    {
        int64_t stride = 1 + gap;
        for (const int axis : order) {
            strides[axis] = stride;
            stride = stride * sizes[axis] + gap;
        }
        for (std::size_t axis = gap ? gap - 1 : sizes.size(); axis < sizes.size(); axis += 2) {
            offset += (sizes[axis] - 1) * strides[axis];
            strides[axis] = -strides[axis];
        }
        end = stride;
    }
    int64_t operator()(int64_t element) const
    {
        int64_t place = offset;
        for (std::size_t axis = 0; axis < sizes.size(); ++axis) {
            place += element % sizes[axis] * strides[axis];
            element /= sizes[axis];
        }
        return place;
    }
    int64_t count() const { return product(sizes); }
};

template <class T>
T tolerance(int64_t n)
{
    return 8 * std::numeric_limits<T>::epsilon() * std::sqrt(T(n)) * std::log2(T(n) + 1);
}

inline double random_number()
{
    static uint64_t state = 1;
    state = state * 6364136223846793005u + 1442695040888963407u;
    return double(state >> 11) / (uint64_t(1) << 52) - 1;
}

/// Strides of both sides, and the batch.
inline void set_layouts(zyn_dft_record* d, const Layout& in, const Layout& out)
{
    const int64_t rank = d->rank;
    d->number_of_transforms = in.sizes[rank];
    d->input_offset = in.offset;
    d->output_offset = out.offset;
    d->input_distance = in.strides[rank];
    d->output_distance = out.strides[rank];
    for (int64_t k = 0; k < rank; ++k) {
        d[k].input_stride = in.strides[k];
        d[k].output_stride = out.strides[k];
    }
}

template <class T>
zyn::dft::Descriptor create(int domain, const Sizes& lengths)
{
    zyn_dft_record* d = nullptr;
    EXPECT_EQ(0, zyn_dft_create_descriptor_md(&d, sizeof(T) == 8 ? ZYN_DFT_DOUBLE : ZYN_DFT_SINGLE, domain,
                                              lengths.size(), lengths.data()));
    return zyn::dft::Descriptor(d);
}

}  // namespace reference
