// A sparse kernel's name as a template argument: multiply<"dcsr1nslnf__mvout_par">(…). zyn/spblas_names.h explains it.
#pragma once

#include "base/export.h"

namespace zyn::spblas {

struct Kernel {
    char base, op, kind, triangle, diagonal;  // the arguments tell the kind of numbers

    consteval Kernel(const char* name) : base(name[4]), op(name[5]), kind(name[6]), triangle(name[7]), diagonal(name[8])
    {
    }

    /// Dense matrices lie row by row where columns count from 0.
    constexpr bool row_major() const { return base == '0'; }
    constexpr bool unit() const { return diagonal == 'u'; }
    constexpr bool lower() const { return triangle == 'l'; }
    /// Rows of A act as columns of op(A).
    constexpr bool transposed() const { return kind != 'h' && kind != 's' && kind != 'a' && (op == 't' || op == 'c'); }
    /// Whether stored entries act conjugated in their own place. Hermitian matrices: Aᵀ is the conjugate of A.
    constexpr bool conjugate() const { return kind == 'h' ? op == 't' : op == 's' || op == 'c'; }
};

}  // namespace zyn::spblas

/// Defines a kernel and its twin with 32-bit integers from the lists in the headers; the rest is the body of both.
#define ZYN_DEFINE_KERNEL(p, code, ARGUMENTS, ...)                              \
    ZYN_EXPORT void zyn_spblas_##p##code ARGUMENTS(p, int64_t) { __VA_ARGS__; } \
    ZYN_EXPORT void zyn_spblas_lp64_##p##code ARGUMENTS(p, int32_t) { __VA_ARGS__; }
