/*
 * Turns a run-time length, direction and scaling flag into a pointer to a function compiled for
 * that combination. The functions in the unnamed namespace only describe where values are loaded
 * and stored, and leave the arithmetic to the shared butterflies. Interleaved data has an instance
 * for each direction, split data just the forward one. Nothing here keeps state between calls.
 */
#include "dft/engine/codelets.h"

#include "base/inline.h"
#include "dft/engine/butterflies.h"
#include "dft/engine/codelet_lengths.h"

namespace zyn::dft {
namespace {

/// Single precision has lengths 8 and 16 in small steps; interleaved, the one inside length 32 not.
template <class T>
constexpr Order interleaved_order(int n)
{
    return {.x0_first = false, .small_steps = sizeof(T) == 4 && n <= 16};
}
template <class T>
constexpr Order split_order()
{
    return {.x0_first = true, .small_steps = sizeof(T) == 4};
}

// A scaled float codelet of length 10 is composed as 2 times 5 and hands the factor over as a
// function. Length 12 goes through transform and multiplies each result just before it is stored.
template <class T, Direction direction, int n, bool scaled>
FLATTEN void interleaved(const T* in, T* out, [[maybe_unused]] T scale)
{
    using Value = Interleaved<T, direction, 1>;
    constexpr Order order = interleaved_order<T>(n);
    // Complex number j stands at 2j and 2j + 1, so j = 3 starts at in[6]. When both arrays are
    // one, put(k) overwrites in[k] and must not come before get(k).
    const auto get = [=](int j) { return Value::load(in + 2 * j); };
    const auto put = [=](int k, Value y) { y.store(out + 2 * k); };
    // In these three lengths the factor comes before the last sums.
    if constexpr (scaled && sizeof(T) == 4 && (n == 6 || n == 10 || n == 14))
        compose<2, n / 2, order, Value>(get, put, [=](Value value) { return scale * value; });
    else
        transform<n, order, Value>(get, [=](int k, Value y) { put(k, scaled ? scale * y : y); });
}

/// Gathered into registers with both parts, for half the time that four arrays of numbers take from length 9 on.
template <class T, int n, bool scaled>
FLATTEN void split(const T* re, const T* im, T* out_re, T* out_im, [[maybe_unused]] T scale)
{
    using Value = Interleaved<T, Direction::forward, 1>;
    transform<n, split_order<T>(), Value>(
        [=](int j) {
            // The same layout as a loaded interleaved number, so the same butterflies serve both
            // kinds of data.
            return Value{Lanes<T>{re[j], im[j]}};
        },
        [=](int k, Value y) {
            if (scaled) y = scale * y;
            out_re[k] = y.v[0];
            out_im[k] = y.v[1];
        });
}

}  // namespace

template <class T>
Codelet<T> complex_codelet(int n, Direction direction, bool scaled)
{
    // The length has to be a template argument, so the lambda is instantiated for all 17 lengths
    // and n merely selects one of the results.
    return codelet_of_length<Codelet<T>>(n, [=]<int length>() -> Codelet<T> {
        if (direction == Direction::forward)
            return scaled ? interleaved<T, Direction::forward, length, true>
                          : interleaved<T, Direction::forward, length, false>;
        return scaled ? interleaved<T, Direction::backward, length, true>
                      : interleaved<T, Direction::backward, length, false>;
    });
}

template <class T>
SplitCodelet<T> split_codelet(int n, bool scaled)
{
    return codelet_of_length<SplitCodelet<T>>(
        n, [=]<int length>() -> SplitCodelet<T> { return scaled ? split<T, length, true> : split<T, length, false>; });
}

// The template bodies are visible only here, so another number type needs its own lines.
template Codelet<float> complex_codelet(int, Direction, bool);
template Codelet<double> complex_codelet(int, Direction, bool);
template SplitCodelet<float> split_codelet(int, bool);
template SplitCodelet<double> split_codelet(int, bool);

}  // namespace zyn::dft
