/*
 * Transforms n real numbers into the packed half of their spectrum and back, with one compiled
 * function for each length, direction and scaling. Both ways copy the input into local values,
 * call the butterfly and then store. They share place() for the packing, so a change there alters
 * both formats together.
 */
#include "base/inline.h"
#include "dft/engine/codelet_lengths.h"
#include "dft/engine/codelets.h"
#include "dft/engine/real_butterflies.h"

namespace zyn::dft {
namespace {

/// Where the real part of X[k] stands, 0 < k < n/2. The imaginary part comes next.
constexpr int place(int k, int n) { return 2 * k - n % 2; }

template <class T, int n, bool scaled>
FLATTEN void forward(const T* in, T* out, [[maybe_unused]] T scale)
{
    Values<T, n> x;
#pragma GCC unroll 32
    // All input is read before the first put, which is what allows in and out to be one array.
    for (int j = 0; j < n; ++j) x[j] = in[j];
    const auto y = real_transform<n>(x);
    const auto put = [=](int at, T value) { out[at] = scaled ? scale * value : value; };
    put(0, y[0].re);
    // X[n/2] is real, so it fits beside R0. With n = 8 the pairs then start at 2, 4 and 6; with n
    // = 7 there is no such value and they start at 1, 3 and 5.
    if (n % 2 == 0) put(1, y[n / 2].re);
#pragma GCC unroll 16
    for (int k = 1; k < (n + 1) / 2; ++k) {
        put(place(k, n), y[k].re);
        put(place(k, n) + 1, y[k].im);
    }
}

template <class T, int n, bool scaled>
FLATTEN void backward(const T* in, T* out, [[maybe_unused]] T scale)
{
    HalfSpectrum<T, n> x;
    // The spectrum of real data has no imaginary part at 0, so the packed form omits it and it is
    // put back here.
    x[0] = {in[0], 0};
    if constexpr (n % 2 == 0) x[n / 2] = {in[1], 0};
#pragma GCC unroll 16
    for (int k = 1; k < (n + 1) / 2; ++k) x[k] = {in[place(k, n)], in[place(k, n) + 1]};
    const auto y = real_inverse<n>(x);
#pragma GCC unroll 32
    for (int j = 0; j < n; ++j) out[j] = scaled ? scale * y[j] : y[j];
}

}  // namespace

template <class T>
Codelet<T> real_codelet(int n, Direction direction, bool scaled)
{
    return codelet_of_length<Codelet<T>>(n, [=]<int length>() -> Codelet<T> {
        if (direction == Direction::forward) return scaled ? forward<T, length, true> : forward<T, length, false>;
        return scaled ? backward<T, length, true> : backward<T, length, false>;
    });
}

template Codelet<float> real_codelet(int, Direction, bool);
template Codelet<double> real_codelet(int, Direction, bool);

}  // namespace zyn::dft
