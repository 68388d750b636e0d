// A batch of transforms of any number of dimensions, as a committed descriptor describes them. Data begin at the
// descriptor's offsets; of split complex data both sides are arrays of two pointers. Where a team has several threads,
// they share out each pass over a single transform.
//
// Which lines are transformed, pass by pass, and where their results lie. Rows run along dimension 0, columns along
// dimension 1, and half spectra have n/2 + 1 columns. In place, `out` is `in`.
//
//   data                       rank    passes
//   complex                    any     rows: in -> out; columns, then each later dimension: within out
//   split complex              1       rows: in -> out
//   real -> half spectra       1 to 3  rows: in -> out; columns, then dimension 2: within out
//     packed                   1, 2    the same; columns of real numbers become packed half spectra themselves
//   half spectra -> real       1       rows: in -> out
//                              2       columns: in -> out, as packed rows; rows: within out
//                              3       dimension 2: in -> a buffer, in place within out; then each plane as for rank 2
//     packed                   1, 2    as for complex half spectra
//
// Packed rows between two passes are in the order of read_order(): native where a row of `out` has room for n numbers
// only. Complex half spectra in place that don't overlay the real rows (see overlay()) take the same passes into a
// buffer, which is then copied.
#pragma once

#include "base/scalar.h"
#include "dft/lines/team.h"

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
                      Index count, const Team& team);
template <class T>
int transform_real(const zyn_dft_record* d, bool in_place, Direction direction, const void* in, void* out, Index count,
                   const Team& team);
template <class T>
int transform_packed(const zyn_dft_record* d, bool in_place, Direction direction, const void* in, void* out,
                     Index count, const Team& team);

template <class T, Kind kind>
inline constexpr auto run_batch = kind == Kind::complex ? transform_complex<T>
                                  : kind == Kind::real  ? transform_real<T>
                                                        : transform_packed<T>;

}  // namespace zyn::dft
