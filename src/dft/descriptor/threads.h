// Transforms on several threads. A batch is shared out by transforms; a single transform pass by pass, each thread
// taking some of the lines or planes.
#pragma once

#include "dft/lines/drivers.h"

namespace zyn::dft {

/// What the drivers do, on as many threads as the descriptor allows.
template <class T, Kind kind>
int transform_on_threads(const zyn_dft_record* d, bool in_place, Direction direction, T* in, T* out);

}  // namespace zyn::dft
