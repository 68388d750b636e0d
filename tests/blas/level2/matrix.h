// The routines of each kind of number, and where their matrices keep what they store. What may not be read holds NaN.
#pragma once

#include <cmath>

#include "blas/strided.h"
#include "zyn/blas_level2.h"

namespace level2_tests {

using namespace testing_support;
using zyn::Complex;
using zyn::Real;

// Maps an element type to its BLAS entry points, so that a test typed over the kinds can call each
// routine by one common name. Layout turns a row and a column into an array index for full, packed
// and band storage. Its fill writes through the same place function that the tests use to read
// results back, so both sides agree on where an element lies.
template <class T>
struct Routines;
// The last three arguments are pasted in front of mv, r and r2, which lets the real kinds name
// symmetric routines and the complex ones Hermitian: xssy gives zyn_blas_xssymv, che gives
// zyn_blas_chemv.
#define ROUTINES(p, full, packed, band)                       \
    template <>                                               \
    struct Routines<zyn_##p> {                                \
        static constexpr auto gemv = zyn_blas_x##p##gemv;     \
        static constexpr auto same_gemv = zyn_blas_##p##gemv; \
        static constexpr auto gbmv = zyn_blas_##p##gbmv;      \
        static constexpr auto symv = zyn_blas_##full##mv;     \
        static constexpr auto syr = zyn_blas_##full##r;       \
        static constexpr auto syr2 = zyn_blas_##full##r2;     \
        static constexpr auto spmv = zyn_blas_##packed##mv;   \
        static constexpr auto spr = zyn_blas_##packed##r;     \
        static constexpr auto spr2 = zyn_blas_##packed##r2;   \
        static constexpr auto sbmv = zyn_blas_##band##mv;     \
        static constexpr auto trmv = zyn_blas_x##p##trmv;     \
        static constexpr auto tpmv = zyn_blas_##p##tpmv;      \
        static constexpr auto tbmv = zyn_blas_##p##tbmv;      \
        static constexpr auto trsv = zyn_blas_##p##trsv;      \
        static constexpr auto tpsv = zyn_blas_##p##tpsv;      \
        static constexpr auto tbsv = zyn_blas_##p##tbsv;      \
    };
ROUTINES(s, xssy, ssp, ssb)
ROUTINES(d, xdsy, dsp, dsb)
ROUTINES(c, che, chp, chb)
ROUTINES(z, zhe, zhp, zhb)
#undef ROUTINES

enum class Storage { full, packed, band };

/// The positions of a stored triangle (or band with `below` and `above` diagonals) in its array.
struct Layout {
    Storage storage;
    int64_t rows, columns, below, above, ld;

    static Layout triangle(Storage storage, bool upper, int64_t n, int64_t k)
    {
        // Without a band k becomes n, more than any distance from the diagonal, so has() only
        // tests the triangle.
        if (storage != Storage::band) k = n;
        // Both leading dimensions are one more than needed, which leaves a row of NaN after each
        // column.
        return {storage, n, n, upper ? 0 : k, upper ? k : 0, storage == Storage::band ? k + 2 : n + 1};
    }
    bool has(int64_t i, int64_t j) const { return i - j <= below && j - i <= above; }
    int64_t size() const { return storage == Storage::packed ? rows * (rows + 1) / 2 : ld * columns; }
    int64_t place(int64_t i, int64_t j) const
    {
        if (storage == Storage::full) return i + j * ld;
        if (storage == Storage::band) return above + i - j + j * ld;
        // A lower packed column j starts after j shorter and shorter ones: with 4 rows, (2, 1)
        // lies at 2 + 1 * 6 / 2 = 5, after the four elements of column 0 and (1, 1).
        return above > 0 ? i + j * (j + 1) / 2 : i + j * (2 * rows - j - 1) / 2;
    }
    template <class T, class Value>
    void fill(Guarded<T>& a, Value value) const
    {
        // NaN goes everywhere first, so that a routine which uses padding or the other triangle
        // spoils its result.
        for (T& x : a) x = nan<T>();
        for (int64_t j = 0; j < columns; ++j)
            for (int64_t i = 0; i < rows; ++i)
                if (has(i, j)) a[place(i, j)] = value(i, j);
    }
};

using Kinds = testing::Types<float, double, zyn_c, zyn_z>;

}  // namespace level2_tests
