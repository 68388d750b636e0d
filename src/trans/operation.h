// What an operation letter does to a matrix, and the scaled elements of one that is read through it.
#pragma once

#include <type_traits>

#include "base/option.h"
#include "base/scalar.h"
#include "trans/blocks.h"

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

template <bool conjugated, class T>
ALWAYS_INLINE inline Square<T> scaled(T scale, Square<T> x)
{
    using V = Lanes<Real<T>>;
    V zeros = fill(-Real<T>());  // (0, -0, …)
    for (int k = 0; k < lanes<Real<T>>; k += 2) zeros[k] = 0;
#pragma GCC unroll 4
    for (V& row : x.row)
        if constexpr (Complex<T>) {
            V crossed = swap_parts(row);
            if constexpr (conjugated) {
                crossed = subtract_add(zeros, crossed);  // (0 - im, -0 + re, …)
                row = swap_parts(crossed);
            }
            row = subtract_add(fill(scale.re) * row, fill(scale.im) * crossed);
        } else {
            row *= fill(scale);
        }
    return x;
}

/// Calls body with a compile-time constant: whether to conjugate. Real numbers are their own conjugates.
template <class T, class Body>
inline void with_conjugation(Operation op, Body&& body)
{
    if constexpr (Complex<T>)
        if (op.conjugated) return body(std::true_type());
    body(std::false_type());
}

}  // namespace zyn::trans
