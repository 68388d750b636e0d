// What the direct method and the transforms compute, in this one form:
//
//     z[k] = Σ x[j] · y[j + start + k · decimation]    in each dimension, over all j that exist in both
//
// A convolution is the correlation with an operand that is read backwards, and that takes no copy: views have signed
// steps. There are always seven dimensions; those that a task doesn't have are of length 1.
#pragma once

#include <algorithm>
#include <array>

#include "base/scalar.h"
#include "conv/task.h"

namespace zyn::conv {

using Lengths = std::array<Index, max_rank>;

/// Element i lies at first + Σ i[d] · step[d].
template <class T>
struct View {
    T* first;
    Lengths length, step;

    View backwards() const
    {
        View v = *this;
        for (int d = 0; d < max_rank; ++d) v.reverse(d);
        return v;
    }
    View<const T> read_only() const { return {first, length, step}; }
    void reverse(int d)
    {
        first += (length[d] - 1) * step[d];
        step[d] = -step[d];
    }
};

/// More elements than any memory holds.
inline constexpr Index too_many = Index(1) << 48;

/// How many there are, at most too_many.
inline Index elements(const Lengths& length)
{
    Index count = 1;
    for (const Index n : length)
        if (__builtin_mul_overflow(count, n, &count) || count > too_many) return too_many;
    return count;
}

/// The steps of an array without gaps. They may wrap for a shape that no memory holds.
inline Lengths dense_steps(const Lengths& length)
{
    Lengths step = {1};
    for (int d = 1; d < max_rank; ++d) __builtin_mul_overflow(step[d - 1], length[d - 1], &step[d]);
    return step;
}

template <class T>
View<T> dense(T* first, const Lengths& length)
{
    return {first, length, dense_steps(length)};
}

template <class In, class Out = In>
struct Correlation {
    int dims;
    View<const In> x, y;
    View<Out> z;
    Lengths start, decimation;
};

struct Range {
    Index first = 0, end = 0;
    Index count() const { return end - first; }
};

/// The outputs that use the whole shorter operand in dimension 0.
template <class In, class Out>
Range inner_outputs(const Correlation<In, Out>& c)
{
    const Index surplus = c.y.length[0] - c.x.length[0], decimation = c.decimation[0], n = c.z.length[0];
    const Index least = std::min<Index>(0, surplus) - c.start[0], most = std::max<Index>(0, surplus) - c.start[0];
    const Index first = least <= 0 ? 0 : std::min(n, (least + decimation - 1) / decimation);
    return {first, most < 0 ? first : std::clamp(most / decimation + 1, first, n)};
}

/// Rounds where it has to.
template <class B, class A>
constexpr B convert(A a)
{
    return number<B>(static_cast<Real<B>>(real(a)), static_cast<Real<B>>(imag(a)));
}

template <class A, class B>
void copy(const View<const A>& from, const View<B>& to, int dims = max_rank)
{
    const int d = dims - 1;
    const Index n = to.length[d], s = from.step[d], t = to.step[d];
    if (d > 0) {
        View<const A> a = from;
        View<B> b = to;
        for (Index i = 0; i < n; ++i, a.first += s, b.first += t) copy(a, b, d);
    } else if (s == 1 && t == 1) {
        std::transform(from.first, from.first + n, to.first, convert<B, A>);
    } else {
        for (Index i = 0; i < n; ++i) to.first[i * t] = convert<B>(from.first[i * s]);
    }
}

/// The precisions of products and sums, and of the data.
#define ZYN_CONV_PRECISIONS(X) \
    X(float, float) X(double, float) X(double, double) X(zyn_c, zyn_c) X(zyn_z, zyn_c) X(zyn_z, zyn_z)

/// As plain sums. Returns a status.
template <class Work, class In>
std::int32_t correlate_directly(const Correlation<In>& c);

/// By Fourier transforms, or as plain sums where those are faster. Returns a status; z is written at the very end.
/// `shared` is null at first, and keeps a transform for all calls with these lengths, also those at the same time.
template <class Work, class In>
std::int32_t correlate_by_transforms(const Correlation<In>& c, std::atomic<zyn_dft_record*>& shared);

}  // namespace zyn::conv
