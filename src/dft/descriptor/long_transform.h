// One complex transform too long for a plan, done as one of two dimensions.
#pragma once

#include "zyn/dft.h"

namespace zyn::dft {

/// Has it serve the dimension, or says why it can't.
template <class T>
int commit_long(zyn_dft_record* dimension);

}  // namespace zyn::dft
