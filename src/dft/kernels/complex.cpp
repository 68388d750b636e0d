// The kernels for complex data, by length.
#include <algorithm>
#include <utility>

#include "dft/engine/butterflies.h"
#include "dft/kernels/complex_line.h"
#include "dft/kernels/kernels.h"
#include "dft/kernels/plan_status.h"
#include "dft/lines/fields.h"

namespace zyn::dft {
namespace {

int32_t run_plan(Direction direction, const double* in, double* out, const zyn_dft_record* dimension, void* work)
{
    const auto plan = static_cast<const Plan<double>*>(dimension->plan_z);
    return status_of_plan(plan->complex(direction, in, out, work));
}

void scale(double* x, const zyn_dft_record* dimension, double factor)
{
    if (factor != 1)
        for (Index i = 0; i < 2 * dimension->length; ++i) x[i] *= factor;
}

template <Direction direction>
int32_t planned(const void* in, void* out, const zyn_dft_record* dimension, void* work)
{
    const auto to = static_cast<double*>(out);
    const int32_t status = run_plan(direction, static_cast<const double*>(in), to, dimension, work);
    scale(to, dimension, dimension->*Fields<double>::scale[at(direction)]);
    return status;
}

// Where callers compare the two directions bit by bit, the backward transform is the forward one, with the data in the
// order 0, n-1, n-2, …, 1: those of length 256 before it, those of length 512 behind it.

template <int n>
void reverse(const double* in, double* out)
{
    store(out, load(in));
    for (int i = 1; i < n; ++i) store(out + 2 * i, load(in + 2 * (n - i)));
}

int32_t backward_256(const void* in, void* out, const zyn_dft_record* dimension, void* work)
{
    alignas(16) double reversed[2 * 256];
    const auto to = static_cast<double*>(out);
    reverse<256>(static_cast<const double*>(in), reversed);
    const int32_t status = run_plan(Direction::forward, reversed, to, dimension, work);
    scale(to, dimension, dimension->backward_scale_d);
    return status;
}

int32_t backward_512(const void* in, void* out, const zyn_dft_record* dimension, void* work)
{
    alignas(16) double spectrum[2 * 512];
    const auto to = static_cast<double*>(out);
    const int32_t status = run_plan(Direction::forward, static_cast<const double*>(in), spectrum, dimension, work);
    reverse<512>(spectrum, to);
    scale(to, dimension, dimension->backward_scale_d);
    return status;
}

/// Two or four floats. The scale comes first.
template <int n, Direction direction>
int32_t short_line(const void* in, void* out, const zyn_dft_record* dimension, void*)
{
    using V = Interleaved<float, direction, 1>;
    const float factor = dimension->*Fields<float>::scale[at(direction)];
    transform<n, Order{}, V>([=](int j) { return factor * V::load(static_cast<const float*>(in) + 2 * j); },
                             [=](int k, V y) { y.store(static_cast<float*>(out) + 2 * k); });
    return ZYN_DFT_SUCCESS;
}
template <int n>
constexpr KernelPair short_lines{short_line<n, Direction::forward>, short_line<n, Direction::backward>};

template <int n>
constexpr KernelPair complex_lines{ComplexLine<n>::forward, ComplexLine<n>::backward};

constexpr auto up_to_64 = []<int... i>(std::integer_sequence<int, i...>)
{
    return std::array<KernelPair, 65>{KernelPair{}, KernelPair{}, complex_lines<i + 2>...};
}
(std::make_integer_sequence<int, 63>());

}  // namespace

int32_t planned_forward(const void* in, void* out, const zyn_dft_record* dimension, void* work)
{
    return planned<Direction::forward>(in, out, dimension, work);
}
int32_t planned_backward(const void* in, void* out, const zyn_dft_record* dimension, void* work)
{
    return planned<Direction::backward>(in, out, dimension, work);
}

template <>
KernelPair complex_kernels<double>(Index n)
{
    if (n >= 0 && n <= 64) return up_to_64[n];
    switch (n) {
        case 128:
            return complex_lines<128>;
        case 256:
            return {planned_forward, backward_256};
        case 512:
            return {planned_forward, backward_512};
        case 1024:
            return {planned_forward, planned_backward};
    }
    return {};
}

template <>
KernelPair complex_kernels<float>(Index n)
{
    return n == 2 ? short_lines<2> : n == 4 ? short_lines<4> : KernelPair{};
}

}  // namespace zyn::dft
