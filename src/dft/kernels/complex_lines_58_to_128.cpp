#include "dft/kernels/complex_line_code.h"

namespace zyn::dft {

template struct ComplexLine<58>;
template struct ComplexLine<59>;
template struct ComplexLine<60>;
template struct ComplexLine<61>;
template struct ComplexLine<62>;
template struct ComplexLine<63>;
template struct ComplexLine<64>;
template struct ComplexLine<128>;

}  // namespace zyn::dft
