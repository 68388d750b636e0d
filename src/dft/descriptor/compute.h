// The compute entries that a commit stores in a descriptor. The way of a call:
//
//     descriptor/compute.cpp    gives one contiguous line to its kernel, anything else to the drivers
//     lines/drivers.h           which lines are transformed, pass by pass
//     lines/team.h              by this thread, or by several
//     lines/lines.h             collects those that aren't contiguous
//     kernels/, engine/plan.h   transform one line: straight-line code for short ones, plans for the others
#pragma once

#include "dft/engine/direction.h"
#include "zyn/dft.h"

namespace zyn::dft {

zyn_dft_compute* compute_entry(const zyn_dft_record* d, Direction direction);

}  // namespace zyn::dft
