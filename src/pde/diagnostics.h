// Messages about errors and warnings. A switch for each of the two sends them to standard output (positive) or to the
// end of a log file (negative), or keeps them back (0). How many lines a message has is laid down: some are empty.
#pragma once

#include <cstdint>

namespace zyn::pde {

/// Of a trigonometric transform, with printf's format. Returns the status: a negative one is an error.
[[gnu::format(printf, 3, 4)]] int64_t report_transform(int64_t status, const int64_t* ipar, const char* format, ...);

/// Of a solver, whose codes have texts of their own.
template <class R>
void report_solver(int64_t code, const int64_t* ipar, const R* dpar);

}  // namespace zyn::pde
