/*
 * Passes each call on to whichever of five algorithms the variant holds. Codelets and the
 * power-of-two engine take the scale with them and return at once. The others run unscaled, and
 * multiply() then goes over their output. Workspace belongs to the caller, who sizes it with
 * work_bytes().
 */
#include "dft/engine/method.h"

#include <utility>

namespace zyn::dft {
namespace {

/// For what doesn't scale its results itself.
template <class T>
void multiply(T* x, Index count, T scale)
{
    // A factor of 1 saves the extra pass over the data.
    if (scale != 1)
        for (Index i = 0; i < count; ++i) x[i] *= scale;
}

}  // namespace

template <class T>
Index Method<T>::work_bytes(bool real) const
{
    if (as<Codelets<T>>()) return 0;
    // Room for one copy of the data plus alignment, although the transform itself takes no
    // workspace. For 15 complex doubles that is 2 · 8 · 15 + 32 = 272 bytes.
    if (as<DirectTransform<T>>()) return (real ? 1 : 2) * sizeof(T) * n + 32;
    if (const auto* power = as<PowerOfTwo<T>>()) return power->work_bytes();
    if (const auto* passes = as<MixedRadix<T>>()) return passes->work_bytes();
    return std::get<Bluestein<T>>(way).work_bytes();
}

template <class T>
void Method<T>::complex(Direction direction, const T* in, T* out, T* work, T scale) const
{
    // These two returns must skip the multiply() at the end, or the results would be scaled twice.
    if (const auto* codelets = as<Codelets<T>>()) return codelets->run(direction, in, out, scale);
    if (const auto* power = as<PowerOfTwo<T>>()) return power->complex(direction, in, out, work, scale);
    if (const auto* direct = as<DirectTransform<T>>())
        direct->complex(direction, in, out);
    else if (const auto* passes = as<MixedRadix<T>>())
        passes->complex(direction, in, out, work);
    else
        std::get<Bluestein<T>>(way).complex(direction, in, out, work);
    // n complex numbers are 2n numbers of type T.
    multiply(out, 2 * n, scale);
}

template <class T>
void Method<T>::split(Direction direction, const T* re, const T* im, T* out_re, T* out_im, T* work, T scale) const
{
    // Bluestein takes the direction itself, so it must be handled before the exchange below;
    // otherwise a backward transform would be reversed twice.
    if (const auto* bluestein = as<Bluestein<T>>()) {
        bluestein->split(direction, re, im, out_re, out_im, work);
    } else {
        // Exchanging the parts of z gives i · conj(z). Done on input and output, this turns the
        // sign of the exponent, so the forward code computes the backward transform. Only the
        // local pointers change.
        if (direction == Direction::backward) {
            std::swap(re, im);
            std::swap(out_re, out_im);
        }
        if (const auto* codelets = as<Codelets<T>>()) return codelets->split(re, im, out_re, out_im, scale);
        if (const auto* power = as<PowerOfTwo<T>>()) return power->split(re, im, out_re, out_im, work, scale);
        if (const auto* direct = as<DirectTransform<T>>())
            direct->split(re, im, out_re, out_im);
        else
            std::get<MixedRadix<T>>(way).split(re, im, out_re, out_im, work);
    }
    // After an exchange the two names stand for each other's arrays, which doesn't matter because
    // both get the same factor.
    multiply(out_re, n, scale);
    multiply(out_im, n, scale);
}

template <class T>
void Method<T>::real(Direction direction, const T* in, T* out, T* work, T scale) const
{
    // PowerOfTwo has no branch here: with one, the std::get below would throw
    // std::bad_variant_access.
    if (const auto* codelets = as<Codelets<T>>()) return codelets->run(direction, in, out, scale);
    if (const auto* direct = as<DirectTransform<T>>())
        direct->real(direction, in, out);
    else if (const auto* passes = as<MixedRadix<T>>())
        passes->real(direction, in, out, work);
    else
        std::get<Bluestein<T>>(way).real(direction, in, out, work);
    // The packed half spectrum has n numbers like the real data, so one count fits both
    // directions.
    multiply(out, n, scale);
}

template class Method<float>;
template class Method<double>;

}  // namespace zyn::dft
