// Room for the squares on the diagonal of a symmetric matrix, which are completed or computed aside.
#pragma once

#include <algorithm>

#include "base/scalar.h"
#include "serv/work_buffer.h"

namespace zyn {

/// Little squares lie on the stack, larger ones in a work buffer. Without memory all are little: sums are then cut
/// elsewhere, and their last bits may differ.
template <class T>
class Square {
    static constexpr Index little = 32;
    /// Columns that lay 2^n bytes apart would drive one another out of the cache: this much lies between them.
    static constexpr Index gap = 8;
    T aside[little * (little + gap)];
    WorkBuffer buffer;

public:
    T* at = aside;
    Index order = little, ld = little + gap;

    /// The matrix has `size` rows, a square up to `most` of them.
    Square(Index most, Index size)
    {
        if (std::min(most, size) <= little) return;
        buffer = WorkBuffer(std::min(most, size) * (most + gap) * sizeof(T), 64);
        if (!buffer) return;
        at = static_cast<T*>(buffer.get());
        order = most;
        ld = most + gap;
    }
};

}  // namespace zyn
