// The limit of sparse solves whose rows wait for each other.
#pragma once

#include "support/bench.h"

namespace bench {

/// What a solve can't be faster than with a diagonal next to the main one: each row waits for the one before.
inline Limit chain(long rows)
{
    return time_of([rows] {
        double a = -1, main = 16, x = 1;
        keep(a), keep(main);
        for (long i = 0; i < rows; ++i) x = (1 - a * x) / main;
        keep(x);
    });
}

}  // namespace bench
