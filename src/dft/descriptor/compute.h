// The compute entries that a commit stores in a descriptor.
#pragma once

#include "dft/engine/direction.h"
#include "zyn/dft.h"

namespace zyn::dft {

zyn_dft_compute* compute_entry(const zyn_dft_record* d, Direction direction);

}  // namespace zyn::dft
