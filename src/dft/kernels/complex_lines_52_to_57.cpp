/*
 * Compiles both directions of ComplexLine for the lengths 52 to 57, by explicit instantiation.
 */
#include "dft/kernels/complex_line_code.h"

namespace zyn::dft {

template struct ComplexLine<52>;
template struct ComplexLine<53>;
template struct ComplexLine<54>;
template struct ComplexLine<55>;
template struct ComplexLine<56>;
template struct ComplexLine<57>;

}  // namespace zyn::dft
