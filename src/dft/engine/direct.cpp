/*
 * Computes a whole transform as a single butterfly whose radix is the length itself. The
 * constructor prepares the table of roots, the only state, and each call wraps it in a temporary
 * OddRadix. The methods differ just in the lambdas that fetch inputs and store results.
 */
#include "dft/engine/direct.h"

#include "dft/engine/radix.h"

namespace zyn::dft {

// A table for a multiple of n will do because the roots coincide: exp(-2πi·j/15) equals
// exp(-2πi·3j/45).
template <class T>
DirectTransform<T>::DirectTransform(Index n, const Table<ComplexOf<T>>& roots) : roots(every_root(roots, n))
{
}

template <class T>
void DirectTransform<T>::complex(Direction direction, const T* in, T* out) const
{
    // The direction is part of the Value type, so the run-time choice has to become a template
    // argument before the butterfly is called.
    const auto run = [&]<Direction d>() {
        using Value = Interleaved<T, d, 1>;
        OddRadix<T>(roots).template transform<Value>([=](int j) { return Value::load(in + 2 * j); },
                                                     [=](int k, Value y) { y.store(out + 2 * k); });
    };
    if (direction == Direction::forward)
        run.template operator()<Direction::forward>();
    else
        run.template operator()<Direction::backward>();
}

template <class T>
void DirectTransform<T>::split(const T* re, const T* im, T* out_re, T* out_im) const
{
    using Value = Interleaved<T, Direction::forward, 1>;
    OddRadix<T>(roots).template transform<Value>(
        [=](int j) {
            return Value{Lanes<T>{re[j], im[j]}};
        },
        [=](int k, Value y) {
            out_re[k] = y.v[0];
            out_im[k] = y.v[1];
        });
}

template <class T>
void DirectTransform<T>::real(Direction direction, const T* in, T* out) const
{
    // The values are plain numbers here, and only the spectrum side goes through the half-complex
    // packing.
    if (direction == Direction::forward)
        OddRadix<T>(roots).template real_transform<T>([=](int j) { return in[j]; },
                                                      [=](int k, Split<T> y) { put_halfcomplex(out, k, y); });
    else
        OddRadix<T>(roots).template real_inverse<T>([=](int k) { return get_halfcomplex(in, k); },
                                                    [=](int j, T y) { out[j] = y; });
}

template class DirectTransform<float>;
template class DirectTransform<double>;

}  // namespace zyn::dft
