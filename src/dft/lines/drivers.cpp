/*
 * Defines the exported entry points for whole batches in double and float, each a single call of
 * run_batch. The macros fix precision, kind of data, direction and placement, and run_batch picks
 * the matching transform at compile time. The caller's workspace is wrapped as the team, and the
 * status is returned unchanged.
 */
#include "dft/lines/drivers.h"

#include "base/export.h"

using namespace zyn::dft;

#define IN_PLACE(name, T, kind, direction)                                                                  \
    ZYN_EXPORT int32_t zyn_dft_x##name ZYN_DFT_IN_PLACE_ARGUMENTS                                           \
    {                                                                                                       \
        return run_batch<T, Kind::kind>(descriptor, true, Direction::direction, data, data, count, {work}); \
    }
// Placement is an argument of its own, because real data and complex half spectra come as two
// pointers even in place.
#define TWO_SIDES(name, T, kind, direction, in_place)                                                        \
    ZYN_EXPORT int32_t zyn_dft_x##name ZYN_DFT_ARGUMENTS                                                     \
    {                                                                                                        \
        return run_batch<T, Kind::kind>(descriptor, in_place, Direction::direction, in, out, count, {work}); \
    }

// The letters name source and result: d and z give xdzforward and xzdbackward.
#define DEFINE(d, z, T)                                     \
    IN_PLACE(z##forward, T, complex, forward)               \
    IN_PLACE(z##backward, T, complex, backward)             \
    TWO_SIDES(z##forward_out, T, complex, forward, false)   \
    TWO_SIDES(z##backward_out, T, complex, backward, false) \
    TWO_SIDES(d##z##forward, T, real, forward, true)        \
    TWO_SIDES(z##d##backward, T, real, backward, true)      \
    TWO_SIDES(d##z##forward_out, T, real, forward, false)   \
    TWO_SIDES(z##d##backward_out, T, real, backward, false) \
    IN_PLACE(d##forward, T, packed, forward)                \
    IN_PLACE(d##backward, T, packed, backward)              \
    TWO_SIDES(d##forward_out, T, packed, forward, false)    \
    TWO_SIDES(d##backward_out, T, packed, backward, false)
DEFINE(d, z, double)
DEFINE(s, c, float)
