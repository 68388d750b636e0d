// Dimensions that a plan transforms: the commit of the plan, and the kernels that run it and scale its result.
#pragma once

#include "dft/lines/fields.h"

namespace zyn::dft {

/// Commits a plan of the dimension's length, and has it serve the dimension.
template <class T>
int commit_plan(zyn_dft_record* dimension, Data data);

void free_plans(zyn_dft_record* dimension);

}  // namespace zyn::dft
