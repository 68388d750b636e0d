/*
 * Instantiates ComplexLine explicitly for each length from 2 to 36, so both directions of these
 * kernels are compiled here and sources that see only the declarations in complex_line.h can link
 * to them. A program may hold just one explicit instantiation definition for a length, so a length
 * that moves to another source has to leave this list.
 */
#include "dft/kernels/complex_line_code.h"

namespace zyn::dft {

template struct ComplexLine<2>;
template struct ComplexLine<3>;
template struct ComplexLine<4>;
template struct ComplexLine<5>;
template struct ComplexLine<6>;
template struct ComplexLine<7>;
template struct ComplexLine<8>;
template struct ComplexLine<9>;
template struct ComplexLine<10>;
template struct ComplexLine<11>;
template struct ComplexLine<12>;
template struct ComplexLine<13>;
template struct ComplexLine<14>;
template struct ComplexLine<15>;
template struct ComplexLine<16>;
template struct ComplexLine<17>;
template struct ComplexLine<18>;
template struct ComplexLine<19>;
template struct ComplexLine<20>;
template struct ComplexLine<21>;
template struct ComplexLine<22>;
template struct ComplexLine<23>;
template struct ComplexLine<24>;
template struct ComplexLine<25>;
template struct ComplexLine<26>;
template struct ComplexLine<27>;
template struct ComplexLine<28>;
template struct ComplexLine<29>;
template struct ComplexLine<30>;
template struct ComplexLine<31>;
template struct ComplexLine<32>;
template struct ComplexLine<33>;
template struct ComplexLine<34>;
template struct ComplexLine<35>;
template struct ComplexLine<36>;

}  // namespace zyn::dft
