/*
 * Compiles both directions of ComplexLine for the lengths 37 to 45, each instantiated explicitly
 * in this source alone.
 */
#include "dft/kernels/complex_line_code.h"

namespace zyn::dft {

template struct ComplexLine<37>;
template struct ComplexLine<38>;
template struct ComplexLine<39>;
template struct ComplexLine<40>;
template struct ComplexLine<41>;
template struct ComplexLine<42>;
template struct ComplexLine<43>;
template struct ComplexLine<44>;
template struct ComplexLine<45>;

}  // namespace zyn::dft
