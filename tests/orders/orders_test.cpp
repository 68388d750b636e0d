// Every laid-down order of additions. The data are fractions, so that another order shows in the last bits of some
// result, and so in its family's digest. Where an order is free, nothing is called, or the data don't show it.
#include <array>
#include <bit>
#include <random>
#include <string_view>
#include <vector>

#include "dft/engine/angles.h"
#include "lapack/panels.h"
#include "zyn/blas.h"
#include "zyn/spblas.h"

namespace {

using zyn::Complex;
using zyn::Real;

using Digests = std::array<std::uint32_t, 4>;  // of results in float, double, zyn_c and zyn_z
Digests digests;

/// One by one, so that no difference gets lost on the way.
template <class T>
void add_to_digest(const T* numbers, int64_t count)
{
    std::uint32_t& digest = digests[2 * Complex<T> + (sizeof(Real<T>) == 8)];
    const auto* parts = reinterpret_cast<const Real<T>*>(numbers);
    for (int64_t i = 0; i < count * zyn::Parts<T>::count; ++i) {
        const auto bits = std::bit_cast<std::uint64_t>(parts[i] + 0.0);
        digest = std::rotl((digest ^ static_cast<std::uint32_t>(bits ^ bits >> 32)) * 0x9e3779b1, 15);
    }
}

/// On 64-byte boundaries, since orders may depend on the place.
template <class T>
struct Numbers {
    alignas(64) T fractions[530 * 530];
    alignas(64) T on_axes[530 * 530];  // real or imaginary: they don't show which half of a product comes first
    alignas(64) T results[150 * 150];

    Numbers()
    {
        std::mt19937 random(1);
        const auto fraction = [&] {
            const auto x = static_cast<Real<T>>(static_cast<std::int32_t>(random())) * Real<T>(0x1p-34);
            return x + std::copysign(Real<T>(0.125), x);
        };
        for (int64_t i = 0; i < std::ssize(fractions); ++i) {
            const Real<T> re = fraction(), im = fraction();
            fractions[i] = zyn::number<T>(re, im);
            on_axes[i] = !Complex<T> || re > 0 ? zyn::number<T>(re) : zyn::number<T>(0, im);
        }
    }
};
template <class T>
Numbers<T> numbers;

/// An argument of any kind: fractions to read, or the place for results.
constexpr struct {
    template <class T>
    operator const T*() const
    {
        return numbers<T>.fractions;
    }
    template <class T>
    operator T*() const
    {
        return numbers<T>.results;
    }
} data;

/// Calls a routine that finds fractions in `results` and leaves others there.
template <class T, class... Parameters, class... Arguments>
void add(void (*routine)(Parameters...), Arguments... arguments)
{
    auto& results = numbers<T>.results;
    std::copy_n(numbers<T>.fractions + 1000, std::size(results), results);
    routine(arguments...);
    add_to_digest(results, std::size(results));
}

template <class T, class Axpy>
void add_matrix_and_vector(Axpy* axpy)
{
    using R = level2_tests::Routines<T>;
    const int64_t below = 5, above = 9, ld = 15;
    for (const int64_t place : {0, 1})
        for (const int64_t step : {1, 2}) {
            const T *a = numbers<T>.fractions, *on_axes = numbers<T>.on_axes + place, *x = a + 64 + place;
            T* const y = numbers<T>.results + place;
            for (const char* trans : {"N", "T", "C"})
                for (const auto& [m, n] : {std::array<int64_t, 2>{22, 13}, {45, 70}, {1003, 130}}) {
                    add<T>(R::gemv, trans, &m, &n, data, on_axes, &m, x, &step, data, y, &step);
                    add<T>(R::gbmv, trans, &m, &n, &below, &above, data, a, &ld, x, &step, data, y, &step);
                }
            for (const int64_t n : {5, 13, 22, 45, 70}) {
                add<T>(axpy, &n, data, x, &step, y, &step);
                for (const char* uplo : {"U", "L"}) {
                    add<T>(R::symv, uplo, &n, data, a, &n, x, &step, data, y, &step);
                    add<T>(R::spmv, uplo, &n, data, a, x, &step, data, y, &step);
                    add<T>(R::sbmv, uplo, &n, &above, data, a, &ld, x, &step, data, y, &step);
                    add<T>(R::syr, uplo, &n, data, x, &step, y, &n);
                    add<T>(R::spr, uplo, &n, data, x, &step, y);
                    add<T>(R::syr2, uplo, &n, data, x, &step, a, &step, y, &n);
                    add<T>(R::spr2, uplo, &n, data, x, &step, a, &step, y);
                    for (const char* trans : {"N", "T", "C"})
                        for (const char* diag : {"N", "U"}) {
                            add<T>(R::trmv, uplo, trans, diag, &n, on_axes, &n, y, &step);
                            add<T>(R::trsv, uplo, trans, diag, &n, on_axes, &n, y, &step);
                            add<T>(R::tpmv, uplo, trans, diag, &n, a, y, &step);
                            add<T>(R::tpsv, uplo, trans, diag, &n, a, y, &step);
                            add<T>(R::tbmv, uplo, trans, diag, &n, &above, a, &ld, y, &step);
                            add<T>(R::tbsv, uplo, trans, diag, &n, &above, a, &ld, y, &step);
                        }
                }
            }
        }
}

void matrix_and_vector()
{
#define ZYN_KERNEL(p, name) add_matrix_and_vector<zyn_##p>(zyn_blas_x##p##name);
    ZYN_ALL_KINDS(axpy)
#undef ZYN_KERNEL
}

// Where large matrices are multiplied, sizes are multiples of 8: the sums at the edges of tiles are free.

template <class T, class Routine>
void add_triangular(Routine* routine)
{
    constexpr int64_t shapes[][2] = {{4, 3}, {7, 13}, {32, 1}, {32, 3}, {56, 8}, {528, 8}};
    for (const auto& [order, others] : shapes)
        for (const char* side : {"L", "R"})
            for (const char* uplo : {"U", "L"})
                for (const char* trans : {"N", "T", "C"})
                    for (const int64_t place : {0, 1}) {
                        const int64_t m = *side == 'L' ? order : others, n = order + others - m;
                        const char* diag = order < 100 ? "N" : "U";  // solutions of the large system would overflow
                        T* const b = numbers<T>.results + place;
                        add<T>(routine, side, uplo, trans, diag, &m, &n, data, data, &order, b, &m);
                    }
}

void triangular_matrix()
{
#define ZYN_KERNEL(p, name) add_triangular<zyn_##p>(zyn_blas_x##p##name);
    ZYN_ALL_KINDS(trmm)
    ZYN_ALL_KINDS(trsm)
#undef ZYN_KERNEL
}

template <class T, class Product, class Update, class UpdateWithTwo>
void add_symmetric(Product* multiply, Update* update, UpdateWithTwo* update_with_two)
{
    const T* const b = numbers<T>.fractions + 64;
    const int64_t n = 144, order = 528, others = 8;
    for (const char* uplo : {"U", "L"}) {
        add<T>(multiply, "L", uplo, &order, &others, data, data, &order, b, &order, data, data, &order);
        add<T>(multiply, "R", uplo, &others, &order, data, data, &order, b, &others, data, data, &others);
        for (const char* trans : {"N", "C"}) {
            add<T>(update, uplo, trans, &n, &n, data, data, &n, data, data, &n);
            add<T>(update_with_two, uplo, trans, &n, &n, data, data, &n, b, &n, data, data, &n);
        }
    }
}

void symmetric_matrix()
{
#define ZYN_KERNEL(p, sy) add_symmetric<zyn_##p>(zyn_blas_x##p##sy##mm, zyn_blas_x##p##sy##rk, zyn_blas_x##p##sy##r2k);
    ZYN_ALL_KINDS(sy)
    ZYN_COMPLEX_KINDS(he)
#undef ZYN_KERNEL
}

template <class T, class Product>
void add_general(Product* multiply)
{
    const int64_t m = 24, n = 16, k = 300;
    for (const char* transa : {"N", "T", "C"})
        for (const char* transb : {"N", "T", "C"})
            add<T>(multiply, transa, transb, &m, &n, &k, data, data, &k, data, &k, data, data, &m);
}

void general_matrices()
{
#define ZYN_KERNEL(p, name) add_general<zyn_##p>(zyn_blas_x##p##name);
    ZYN_ALL_KINDS(gemm)
    ZYN_COMPLEX_KINDS(gemm3m)
#undef ZYN_KERNEL
    add_general<zyn_c>(zyn_blas_xscgemm);
    add_general<zyn_z>(zyn_blas_xdzgemm);
}

template <class T>
void add_panels()
{
    using P = level2_tests::Panels<T>;
    const int64_t width = 5, depth = 7;
    for (const int64_t n : {7, 30})
        for (const int64_t ld : {32, 33})
            for (const int64_t place : {0, 1, 2, 3}) {
                const T *a = numbers<T>.fractions + place / 2, *b = a + 64;
                T* const c = numbers<T>.results + place % 2;
                for (const char* uplo : {"U", "L"}) {
                    // Any order will do for zyn_c, and for the long sums of doubles.
                    if (!std::is_same_v<T, zyn_c> && (!std::is_same_v<T, double> || n < 8))
                        add<T>(P::mv, uplo, &n, &width, data, a, &ld, b, nullptr, data, c);
                    add<T>(P::r2, uplo, &n, &width, data, a, nullptr, b, nullptr, c, &ld);
                    add<T>(P::r2k, uplo, nullptr, &n, &depth, &width, nullptr, a, &ld, b, &ld, nullptr, c, &ld);
                }
            }
}

void panels()
{
    add_panels<zyn_s>();
    add_panels<zyn_d>();
    add_panels<zyn_c>();
    add_panels<zyn_z>();
}

/// The places of a square matrix' entries or blocks, in every storage.
template <class Int>
struct Sparse {
    Int one = 1, m = 13, n = 19, ld, count, flags[2] = {0, 1}, widths[2] = {1, 5}, sizes[8] = {1, 2, 3, 4, 5, 6, 7, 13};
    std::vector<Int> rows, columns, begin = {0};
    Int distances[7] = {-7, -4, -3, 0, 1, 2, 5}, diagonals = 7;
    Int main = 4, beside[2][2] = {{5, 7}, {1, 3}};  // where these lie in the upper and in the lower triangle

    explicit Sparse(std::string_view kernel)
    {
        const bool from_0 = kernel.find('0') != kernel.npos || kernel.find("cspblas") != kernel.npos;
        ld = from_0 ? 20 : 170;
        for (Int i = 0; i < m; ++i) {
            for (Int j = 0; j < m; ++j)
                if (i == j || (i * i + 3 * j) % 7 > 1) rows.push_back(i + !from_0), columns.push_back(j + !from_0);
            begin.push_back(static_cast<Int>(rows.size()));
        }
        count = begin[m];
    }
};

/// The arguments take what they need from `s`.
#define ADD_ONE(T, Int, kernel, ...)  \
    {                                 \
        const Sparse<Int> s(#kernel); \
        add<T>(kernel, __VA_ARGS__);  \
    }
#define ADD(p, name, ...)                                              \
    {                                                                  \
        ADD_ONE(zyn_##p, int64_t, zyn_spblas_##name, __VA_ARGS__)      \
        ADD_ONE(zyn_##p, int32_t, zyn_spblas_lp64_##name, __VA_ARGS__) \
    }
#define ROWS data, s.columns.data(), s.begin.data(), &s.begin[1]

void compressed_rows()
{
#define ZYN_KERNEL(p, code) ADD(p, p##code, &s.one, &s.m, nullptr, data, ROWS, data, data)
    ZYN_CSR_MV_ROWS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ADD(p, p##code, &s.m, data, ROWS, data, data)
    ZYN_CSR_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ADD(p, p##code, &s.one, &s.n, &s.m, nullptr, data, ROWS, data, &s.ld, data, &s.ld)
    ZYN_CSR_MM_COLUMNS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ADD(p, p##code, &s.m, data, ROWS, data)
    ZYN_CSR_SV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ADD(p, p##code, &s.one, &s.n, &s.m, nullptr, data, ROWS, data, &s.ld)
    ZYN_CSR_SM_COLUMNS(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
}

void coordinates()
{
#define ENTRIES data, s.rows.data(), s.columns.data(), &s.count
#define ZYN_KERNEL(p, code) ADD(p, p##code, &s.one, &s.count, &s.m, nullptr, data, ENTRIES, data, data)
    ZYN_COO_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ADD(p, p##code, &s.one, &s.n, &s.m, nullptr, data, ENTRIES, data, &s.ld, data, &s.ld)
    ZYN_COO_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
// Solves with zyn_z that read the diagonal have free sums.
#define IF_FIXED(p, code) if (*#p != 'z' || #code[7] == 'u')
#define ZYN_KERNEL(p, code) IF_FIXED(p, code) ADD(p, p##code, &s.m, nullptr, nullptr, ENTRIES, nullptr, data)
    ZYN_COO_SV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) \
    IF_FIXED(p, code) ADD(p, p##code, &s.one, &s.n, &s.m, nullptr, nullptr, ENTRIES, data, &s.ld)
    ZYN_COO_SM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
}

void diagonals()
{
#define DIAGONALS data, &s.m, s.distances
#define ZYN_KERNEL(p, code) ADD(p, p##code, nullptr, nullptr, &s.m, &s.m, data, DIAGONALS, &s.diagonals, data, data)
    ZYN_DIA_MV(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) \
    ADD(p, p##code, &s.one, &s.n, &s.m, &s.m, data, DIAGONALS, &s.diagonals, data, &s.ld, nullptr, data, &s.ld)
    ZYN_DIA_MM(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define BESIDE(code) s.beside[#code[6] == 'l'], &s.beside[#code[6] == 'l'][1]
#define SOLVES(p, code, ...)                                         \
    ADD(p, p##code##__svout_seq, &s.m, DIAGONALS, data, __VA_ARGS__) \
    ADD(p, p##code##__smout_par, &s.one, &s.n, &s.m, DIAGONALS, nullptr, data, &s.ld, __VA_ARGS__)
#define ZYN_KERNEL(p, code) SOLVES(p, code, BESIDE(code))
    ZYN_DIA_UNIT_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) SOLVES(p, code, BESIDE(code), &s.main)
    ZYN_DIA_UPPER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) SOLVES(p, code, BESIDE(code), nullptr, &s.main)
    ZYN_DIA_LOWER_SOLVES(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS)
#undef ZYN_KERNEL
}

void blocks()
{
    for (int size = 0; size < 8; ++size) {
#define RANGE &s.one, &s.m, nullptr, &s.sizes[size], data, ROWS, data, data
#define ZYN_KERNEL(p, code) ADD(p, p##code, RANGE)
        ZYN_ALL_KINDS(bsr0nslnf__mvout_par)
        ZYN_ALL_KINDS(bsr0nsunf__mvout_par)
        ZYN_ALL_KINDS(bsr1nslnf__mvout_par)
        ZYN_ALL_KINDS(bsr1nsunf__mvout_par)
        // Its sums are free with zyn_z and 32-bit integers.
        ZYN_KERNEL(s, bsr1ng__f__gemvout_par)
        ZYN_KERNEL(d, bsr1ng__f__gemvout_par)
        ZYN_KERNEL(c, bsr1ng__f__gemvout_par)
        ADD_ONE(zyn_z, int64_t, zyn_spblas_zbsr1ng__f__gemvout_par, RANGE)
#undef ZYN_KERNEL
        for (int flags = 0; flags < 16; ++flags) {
#define FLAG(bit) &s.flags[flags / bit % 2]
#define BLOCKS &s.m, &s.widths[flags / 8], &s.sizes[size]
#define PRODUCT BLOCKS, data, ROWS, data, &s.ld, data, &s.ld
#define ZYN_KERNEL(p, code) ADD(p, cspblas_##p##code, FLAG(1), PRODUCT)
            ZYN_ALL_KINDS(bsrmmgen)
            ZYN_ALL_KINDS(bsrmmskew)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ADD(p, cspblas_##p##code, FLAG(1), FLAG(2), PRODUCT)
            ZYN_ALL_KINDS(bsrmmsym)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ADD(p, cspblas_##p##code, FLAG(1), FLAG(2), FLAG(4), PRODUCT)
            ZYN_ALL_KINDS(bsrmmtr)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ADD(p, p##code, FLAG(1), FLAG(2), FLAG(4), BLOCKS, data, ROWS, data, nullptr, data)
            if (size < 2) {  // in larger blocks the sums are free
                ZYN_ALL_KINDS(bsrmmtr)
            }
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ADD(p, p##code, FLAG(1), FLAG(2), BLOCKS, ROWS, data, &s.ld)
            ZYN_ALL_KINDS(bsr_gauss)
            ZYN_ALL_KINDS(bsc_gauss)
            ZYN_ALL_KINDS(bsr_cspblas_gauss)
            ZYN_ALL_KINDS(bsc_cspblas_gauss)
#undef ZYN_KERNEL
        }
    }
}

void partial_results()
{
#define ZYN_KERNEL(p, code) ADD(p, p##code, &s.one, &s.m, &s.widths[1], &s.ld, data, data)
    ZYN_ALL_KINDS(split_par)
#undef ZYN_KERNEL
#define ZYN_KERNEL(p, code) ADD(p, p##code, &s.m, &s.one, &s.widths[1], &s.ld, data, data)
    ZYN_ALL_KINDS(split_sym_par)
#undef ZYN_KERNEL
}

template <int... lengths>
void constants()
{
    (add_to_digest(&zyn::dft::angles<lengths, float>[0].cos, 2 * lengths), ...);
    (add_to_digest(&zyn::dft::angles<lengths, double>[0].cos, 2 * lengths), ...);
}

struct Family {
    const char* name;
    void (*compute)();
    Digests expected;
};

const Family families[] = {
    {"matrix and vector", matrix_and_vector, {2981893010, 580932885, 2941762476, 2906676429}},
    {"triangular matrix", triangular_matrix, {3578970203, 2082063366, 3010454197, 1428559273}},
    {"symmetric matrix", symmetric_matrix, {2886604679, 842648709, 775406757, 3993929300}},
    {"general matrices", general_matrices, {3221497695, 1779263461, 1162024178, 1354301862}},
    {"panels", panels, {3278512750, 2041110132, 4075927180, 1481312795}},
    {"compressed rows", compressed_rows, {944553576, 3545358095, 3751509802, 2046572854}},
    {"coordinates", coordinates, {682084044, 1110932320, 1050529282, 515762995}},
    {"diagonals", diagonals, {2349574875, 1564327151, 3977296730, 4031126405}},
    {"blocks", blocks, {4143001494, 1465296435, 1824888859, 2939871988}},
    {"partial results", partial_results, {2376047760, 2731166415, 4241441920, 3825864546}},
    {"constants of Fourier transforms", constants<3, 5, 7, 9, 11, 13, 32>, {3406320850, 3043841380, 0, 0}},
};

TEST(Orders, AreAsLaidDown)
{
    for (const auto& [name, compute, expected] : families) {
        digests = {};
        compute();
        EXPECT_EQ(digests, expected) << name;
    }
}

}  // namespace
