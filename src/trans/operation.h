// What an operation letter does to a matrix, and the scaled elements of one that is read through it.
#pragma once

#include <type_traits>

#include "base/option.h"
#include "base/scalar.h"

namespace zyn::trans {

struct Operation {
    bool transposed, conjugated, known;

    explicit constexpr Operation(char letter)
        : transposed(is(letter, 'T') || is(letter, 'C')),
          conjugated(is(letter, 'R') || is(letter, 'C')),
          known(transposed || conjugated || is(letter, 'N'))
    {
    }

private:
    static constexpr bool is(char given, char wanted) { return letter(&given) == wanted; }
};

/// scale * x or scale * conj x. Factors 0 and 1 are no exceptions, and a conjugated +0 stays +0.
template <bool conjugated, class T>
inline T scaled(T scale, T x)
{
    if constexpr (conjugated && Complex<T>) x.im = 0 - x.im;
    return scale * x;
}

/// Calls body with the flag as a compile-time constant.
template <class Body>
inline void with(bool flag, Body&& body)
{
    flag ? body(std::true_type()) : body(std::false_type());
}

/// The same for conjugation: real numbers are their own conjugates.
template <class T, class Body>
inline void with_conjugation(Operation op, Body&& body)
{
    with(Complex<T> && op.conjugated, body);
}

}  // namespace zyn::trans
