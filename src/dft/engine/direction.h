#pragma once

namespace zyn::dft {

/// The sign in exp(∓2πi·jk / n).
enum class Direction { forward, backward };

}  // namespace zyn::dft
