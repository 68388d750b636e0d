// A batch of transforms of any number of dimensions on the calling thread, as a committed descriptor describes them.
// Data begin at the descriptor's offsets; of split complex data both sides are arrays of two pointers.
#pragma once

#include "base/scalar.h"
#include "dft/engine/direction.h"
#include "zyn/dft.h"

namespace zyn::dft {

/// Complex data, or real data whose half spectrum is complex or packed.
enum class Kind { complex, real, packed };

/// How many real numbers an element has: 1 or 2.
constexpr int input_parts(Kind kind, Direction direction)
{
    return kind == Kind::complex || (kind == Kind::real && direction == Direction::backward) ? 2 : 1;
}
constexpr int output_parts(Kind kind, Direction direction)
{
    return kind == Kind::complex || (kind == Kind::real && direction == Direction::forward) ? 2 : 1;
}

/// Whether real rows and their complex half spectra begin in the same places and have no gaps.
bool overlay(const zyn_dft_record* d, Direction direction, const void* in, const void* out, Index count);

template <class T>
int transform_complex(const zyn_dft_record* d, bool in_place, Direction direction, const void* in, void* out,
                      Index count, void* work);
template <class T>
int transform_real(const zyn_dft_record* d, bool in_place, Direction direction, const void* in, void* out, Index count,
                   void* work);
template <class T>
int transform_packed(const zyn_dft_record* d, bool in_place, Direction direction, const void* in, void* out,
                     Index count, void* work);

template <class T, Kind kind>
inline constexpr auto transform = kind == Kind::complex ? transform_complex<T>
                                  : kind == Kind::real  ? transform_real<T>
                                                        : transform_packed<T>;

}  // namespace zyn::dft
