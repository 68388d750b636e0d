// A product by transforms, whichever they are.
#pragma once

#include "base/lanes.h"
#include "bigint/limbs.h"
#include "serv/work_buffer.h"

namespace zyn::bigint {

/// r := u v. Pieces of u share the spectrum of v. False without memory, or if a result was not exact enough.
///
/// Transforms have room for `size()` complex numbers, and
///   cut(x, u, n, room)     the digits of n limbs on their way to a spectrum; room for n + 2 limbs
///   multiply(x, y, again)  x := x y; again: y has been a factor before
///   join(r, n, x)          from the spectrum back to limbs
template <class Transforms>
bool multiply_pieces(const Transforms& transforms, Limb* r, const Limb* u, Index un, Index piece, const Limb* v,
                     Index vn)
{
    using Complex = Lanes<double>;
    const bool is_square = u == v && un == vn;
    const WorkBuffer spectra((is_square ? 1 : 2) * transforms.size() * sizeof(Complex));
    const WorkLimbs overlap(piece < un ? vn : 0, std::nothrow);
    if (!spectra || !overlap) return false;
    auto* const x = static_cast<Complex*>(spectra.get());
    Complex* const y = is_square ? x : x + transforms.size();
    if (!is_square) transforms.cut(y, v, vn, r);
    for (Index at = 0; at < un; at += piece) {
        const Index n = std::min(piece, un - at);
        if (at > 0) std::copy_n(r + at, vn, +overlap);
        transforms.cut(x, u + at, n, r + at);
        transforms.multiply(x, y, is_square || at > 0);
        if (!transforms.join(r + at, n + vn, x)) return false;
        if (at > 0) add(r + at, r + at, n + vn, overlap, vn);
    }
    return true;
}

}  // namespace zyn::bigint
