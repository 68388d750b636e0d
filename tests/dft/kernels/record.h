// A dimension as a commit leaves it for the kernels.
#pragma once

#include "dft/lines/fields.h"

namespace testing_support {

// A zeroed record set up for one complex line in place, with unit strides. Tests change single
// fields afterwards.
template <class T>
struct Dimension : zyn_dft_record {
    Dimension(std::int64_t n, double forward_scale = 1, double backward_scale = 1) : zyn_dft_record{}
    {
        precision = sizeof(T) == 8 ? ZYN_DFT_DOUBLE : ZYN_DFT_SINGLE;
        domain = ZYN_DFT_COMPLEX;
        complex_storage = ZYN_DFT_COMPLEX_COMPLEX;
        conjugate_even_storage = ZYN_DFT_COMPLEX_REAL;
        placement = ZYN_DFT_IN_PLACE;
        number_of_transforms = rank = input_stride = output_stride = 1;
        length = n;
        // The precision picks the fields through Fields<T>; slot 0 is the forward scale and slot 1
        // the backward one, both narrowed to T.
        this->*zyn::dft::Fields<T>::scale[0] = static_cast<T>(forward_scale);
        this->*zyn::dft::Fields<T>::scale[1] = static_cast<T>(backward_scale);
    }
};

}  // namespace testing_support
