// The old place of zyn::divide.
#pragma once

#include "base/quotient.h"

namespace zyn::level2 {

using zyn::divide;

}  // namespace zyn::level2
