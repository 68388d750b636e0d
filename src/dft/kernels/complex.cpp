// The kernels for complex data, by length.
#include "dft/engine/butterflies.h"
#include "dft/kernels/complex_lines.h"
#include "dft/kernels/planned_line.h"

namespace zyn::dft {
namespace {

/// In the order 0, n-1, n-2, …, 1. The arrays may be one.
template <int n>
void reverse(const void* in, void* out)
{
    const auto from = static_cast<const double*>(in);
    const auto to = static_cast<double*>(out);
    store(to, load(from));
    for (int i = 1; i <= n / 2; ++i) {
        const auto a = load(from + 2 * i), b = load(from + 2 * (n - i));
        store(to + 2 * i, b);
        store(to + 2 * (n - i), a);
    }
}

// Where callers compare the two directions bit by bit, the backward transform is the forward one of reversed data (256)
// or the forward one reversed (512).

constexpr auto forward_as_backward = planned_line<double, Data::complex, Direction::forward, Direction::backward>;

int32_t backward_256(const void* in, void* out, const zyn_dft_record* dimension, void* work)
{
    reverse<256>(in, out);
    return forward_as_backward(out, out, dimension, work);
}

int32_t backward_512(const void* in, void* out, const zyn_dft_record* dimension, void* work)
{
    const int32_t status = forward_as_backward(in, out, dimension, work);
    reverse<512>(out, out);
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

}  // namespace

template <>
KernelPair complex_kernels<double>(Index n)
{
    constexpr auto forward = planned_line<double, Data::complex, Direction::forward>;
    constexpr auto backward = planned_line<double, Data::complex, Direction::backward>;
    if (n < 2) return {};
    if (n <= 43) return complex_lines<2, 43>(n);
    if (n <= 57) return complex_lines<44, 57>(n);
    if (n <= 64) return complex_lines<58, 64>(n);
    switch (n) {
        case 128:
            return complex_lines<128, 128>(n);
        case 256:
            return {forward, backward_256};
        case 512:
            return {forward, backward_512};
        case 1024:
            return {forward, backward};
    }
    return {};
}

template <>
KernelPair complex_kernels<float>(Index n)
{
    return n == 2 ? short_lines<2> : n == 4 ? short_lines<4> : KernelPair{};
}

}  // namespace zyn::dft
