// What a sparse kernel's name means. zyn/spblas_names.h explains the letters.
//
// A name is read where it is needed: as a template argument, multiply<"dcsr1nslnf__mvout_par">(…), it makes an instance
// for each kernel; as a plain one, multiply("dcoo1nslnf__mvout_par", …), all kernels share the body.
#pragma once

#include "base/export.h"
#include "base/scalar.h"

namespace zyn::spblas {

struct Triangle {
    bool lower, unit;  // unit: ones on the diagonal, whatever is stored there

    /// How far an entry lies inside the triangle: 0 on the diagonal, negative outside.
    constexpr Index depth(Index row, Index column) const { return lower ? row - column : column - row; }
    constexpr bool outside(Index row, Index column) const { return depth(row, column) < (unit ? 1 : 0); }
};

/// What a stored entry becomes in the row of its column.
enum class Mirror { none, same, conjugate, negative };

struct Kernel {
    char base, op, kind, triangle, diagonal;  // the arguments tell the kind of numbers

    constexpr Kernel(const char* name) : base(name[4]), op(name[5]), kind(name[6]), triangle(name[7]), diagonal(name[8])
    {
    }

    /// Dense matrices lie row by row where columns count from 0.
    constexpr bool row_major() const { return base == '0'; }
    constexpr bool unit() const { return diagonal == 'u'; }
    constexpr bool lower() const { return triangle == 'l'; }
    /// Rows of A act as columns of op(A).
    constexpr bool transposed() const
    {
        return kind == 'a' ? op == 't' : kind != 'h' && kind != 's' && (op == 't' || op == 'c');
    }
    /// Whether stored entries act conjugated in their own place. Hermitian matrices: Aᵀ is the conjugate of A.
    constexpr bool conjugate() const { return kind == 'h' ? op == 't' : op == 's' || op == 'c'; }
    /// The triangle of A that counts. The letter of a transposed skew matrix is that of op(A).
    constexpr Triangle stored() const { return {lower() != (kind == 'a' && op == 't'), unit()}; }
    constexpr Mirror mirror() const
    {
        return kind == 's'   ? Mirror::same
               : kind == 'h' ? Mirror::conjugate
               : kind == 'a' ? Mirror::negative
                             : Mirror::none;
    }
};

}  // namespace zyn::spblas

/// Defines a kernel and its twin with 32-bit integers from the lists in the headers; the rest is the body of both.
#define ZYN_DEFINE_KERNEL(p, code, ARGUMENTS, ...)                              \
    ZYN_EXPORT void zyn_spblas_##p##code ARGUMENTS(p, int64_t) { __VA_ARGS__; } \
    ZYN_EXPORT void zyn_spblas_lp64_##p##code ARGUMENTS(p, int32_t) { __VA_ARGS__; }
