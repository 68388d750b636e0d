// Messages about errors and warnings. A code selects numbered texts of the core module; a switch of its class sends
// them to standard output (positive) or to the end of a log file (negative), or keeps them back (0).
#pragma once

#include <cstdint>

namespace zyn::pde {

/// Of a trigonometric transform. `text`: the value or reason that some codes show.
template <class R>
void report_transform(int64_t code, const int64_t* ipar, const R* dpar, const char* text = "");

/// Of a solver.
template <class R>
void report_solver(int64_t code, const int64_t* ipar, const R* dpar);

}  // namespace zyn::pde
