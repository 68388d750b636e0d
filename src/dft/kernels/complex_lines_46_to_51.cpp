/*
 * Compiles both directions of ComplexLine for the lengths 46 to 51, by explicit instantiation.
 */
#include "dft/kernels/complex_line_code.h"

namespace zyn::dft {

template struct ComplexLine<46>;
template struct ComplexLine<47>;
template struct ComplexLine<48>;
template struct ComplexLine<49>;
template struct ComplexLine<50>;
template struct ComplexLine<51>;

}  // namespace zyn::dft
