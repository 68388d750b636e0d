// Every laid-down order of additions. The data are fractions, so that another order shows in the last bits of some
// result, and so in its family's digest. Where an order is free, nothing is called, or the data don't show it.
//
// The digests are the same on every machine and with every compiler: sums and products are rounded one by one, the data
// have fixed places, and nothing here is infinite or calls the C library's functions.
#include <array>
#include <bit>
#include <random>
#include <string_view>
#include <vector>

#include "dft/engine/angles.h"
#include "lapack/panels.h"
#include "zyn/blas.h"
#include "zyn/conv.h"
#include "zyn/spblas.h"

namespace {

using zyn::Complex;
using zyn::Real;

using Digests = std::array<std::uint32_t, 4>;  // of results in float, double, zyn_c and zyn_z
// Shared by all families. add_to_digest changes it, and the test clears it before each family.
Digests digests;

/// One by one, so that no difference gets lost on the way.
template <class T>
void add_to_digest(const T* numbers, int64_t count)
{
    // Picks the entry by kind: zyn_s 0, zyn_d 1, zyn_c 2, zyn_z 3. A complex number is added as
    // two real parts.
    std::uint32_t& digest = digests[2 * Complex<T> + (sizeof(Real<T>) == 8)];
    const auto* parts = reinterpret_cast<const Real<T>*>(numbers);
    for (int64_t i = 0; i < count * zyn::Parts<T>::count; ++i) {
        // Adding 0.0 widens a float to double without loss and turns -0.0 into 0.0, so the sign of
        // a zero doesn't count.
        const auto bits = std::bit_cast<std::uint64_t>(parts[i] + 0.0);
        // Folds both halves of the bits into 32. Multiplying by an odd number and rotating can
        // both be undone, so two digests that differ stay different while equal numbers follow.
        // The rotation brings high bits down again, since the product only carries upwards.
        digest = std::rotl((digest ^ static_cast<std::uint32_t>(bits ^ bits >> 32)) * 0x9e3779b1, 15);
    }
}

/// On 64-byte boundaries, since orders may depend on the place.
template <class T>
struct Numbers {
    // Large enough for a matrix of order 528, the largest used here.
    alignas(64) T fractions[530 * 530];
    alignas(64) T on_axes[530 * 530];  // real or imaginary: they don't show which half of a product comes first
    alignas(64) T results[150 * 150];

    Numbers()
    {
        // The standard fixes what this generator returns for a seed, but not what its
        // distributions do with it. So fraction turns the bits into numbers itself.
        std::mt19937 random(1);
        const auto fraction = [&] {
            // The integer becomes a number between -1/8 and 1/8, and 1/8 is added away from zero.
            // So sizes lie between 1/8 and 1/4 and none is near zero: 2^30 gives 0.0625 + 0.125 =
            // 0.1875.
            const auto x = static_cast<Real<T>>(static_cast<std::int32_t>(random())) * Real<T>(0x1p-34);
            return x + std::copysign(Real<T>(0.125), x);
        };
        for (int64_t i = 0; i < std::ssize(fractions); ++i) {
            // Two declarations, since the order in which function arguments are computed isn't
            // fixed. Both parts are drawn for real kinds too, so each kind uses up the same random
            // numbers.
            const Real<T> re = fraction(), im = fraction();
            fractions[i] = zyn::number<T>(re, im);
            on_axes[i] = !Complex<T> || re > 0 ? zyn::number<T>(re) : zyn::number<T>(0, im);
        }
    }
};
// One set for each kind. The fractions stay as they are, while add refills the results before each
// call.
template <class T>
Numbers<T> numbers;

/// An argument of any kind: fractions to read, or the place for results.
constexpr struct {
    // The parameter's type decides: a pointer to const gets the fractions, another the results.
    // Factors passed this way are the first fraction, and a real factor of a complex routine comes
    // from the set of the real kind.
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
template <class T, class Routine, class... Arguments>
void add(const Routine& routine, Arguments... arguments)
{
    // Starting each call from the same contents keeps it independent of those before. The whole
    // array is added afterwards, so numbers written outside the result's place show too.
    auto& results = numbers<T>.results;
    std::copy_n(numbers<T>.fractions + 1000, std::size(results), results);
    routine(arguments...);
    add_to_digest(results, std::size(results));
}

template <class T, class Axpy>
void add_matrix_and_vector(Axpy* axpy)
{
    using R = level2_tests::Routines<T>;
    // A band matrix stores 5 + 9 + 1 = 15 numbers for each column, so ld leaves no gap.
    const int64_t below = 5, above = 9, ld = 15;
    for (const int64_t place : {0, 1})
        for (const int64_t step : {1, 2}) {
            // place moves the operands one element off the 64-byte boundary, so that both places
            // are covered. x begins 64 numbers into the same fractions as the matrix.
            const T *a = numbers<T>.fractions, *on_axes = numbers<T>.on_axes + place, *x = a + 64 + place;
            T* const y = numbers<T>.results + place;
            for (const char* trans : {"N", "T", "C"})
                for (const auto& [m, n] : {std::array<int64_t, 2>{22, 13}, {45, 70}, {1003, 130}}) {
                    add<T>(R::gemv, trans, &m, &n, data, on_axes, &m, x, &step, data, y, &step);
                    add<T>(R::gbmv, trans, &m, &n, &below, &above, data, a, &ld, x, &step, data, y, &step);
                }
            // From here on the matrices are square. Routines that update a matrix get y as its
            // place: 70 * 70 numbers at most, well inside results.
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
                            // y is both operand and result of these six, so they work on the
                            // contents that add has just laid down.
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
// The list calls this macro once for each kind, which pastes type and routine together: p = d
// gives add_matrix_and_vector<zyn_d>(zyn_blas_xdaxpy). It is undefined afterwards, so that the
// next family can give it another meaning.
#define ZYN_KERNEL(p, name) add_matrix_and_vector<zyn_##p>(zyn_blas_x##p##name);
    ZYN_ALL_KINDS(axpy)
#undef ZYN_KERNEL
}

// Where large matrices are multiplied, sizes are multiples of 8: the sums at the edges of tiles are free.

template <class T, class Routine>
void add_triangular(Routine* routine)
{
    // Order of the triangle, then the size of the other side.
    constexpr int64_t shapes[][2] = {{4, 3}, {7, 13}, {32, 1}, {32, 3}, {56, 8}, {528, 8}};
    for (const auto& [order, others] : shapes)
        for (const char* side : {"L", "R"})
            for (const char* uplo : {"U", "L"})
                for (const char* trans : {"N", "T", "C"})
                    for (const int64_t place : {0, 1}) {
                        // The triangle's order goes to the side it stands on: 528 and 8 give m =
                        // 528, n = 8 on the left and m = 8, n = 528 on the right.
                        const int64_t m = *side == 'L' ? order : others, n = order + others - m;
                        const char* diag = order < 100 ? "N" : "U";  // solutions of the large system would overflow
                        T* const b = numbers<T>.results + place;
                        add<T>(routine, side, uplo, trans, diag, &m, &n, data, data, &order, b, &m);
                    }
}

void triangular_matrix()
{
// Products and solves have the same arguments, so one template serves both lists.
#define ZYN_KERNEL(p, name) add_triangular<zyn_##p>(zyn_blas_x##p##name);
    ZYN_ALL_KINDS(trmm)
    ZYN_ALL_KINDS(trsm)
#undef ZYN_KERNEL
}

template <class T, class Product, class Update, class UpdateWithTwo>
void add_symmetric(Product* multiply, Update* update, UpdateWithTwo* update_with_two)
{
    const T* const b = numbers<T>.fractions + 64;
    // All multiples of 8: 18 * 8, 66 * 8 and 8. The largest result, 144 * 144 = 20736 numbers,
    // fits into results with its 22500.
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
// sy or he goes into the middle of three names: for d and sy they are xdsymm, xdsyrk and xdsyr2k.
#define ZYN_KERNEL(p, sy) add_symmetric<zyn_##p>(zyn_blas_x##p##sy##mm, zyn_blas_x##p##sy##rk, zyn_blas_x##p##sy##r2k);
    ZYN_ALL_KINDS(sy)
    ZYN_COMPLEX_KINDS(he)
#undef ZYN_KERNEL
}

// With the default sizes, k = 300 is at least m and n, so it serves as the distance between
// columns whether or not an operand is transposed.
template <class T, class Product>
void add_general(Product* multiply, int64_t m = 24, int64_t n = 16, int64_t k = 300)
{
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
    // The first operand is real and the second complex. The same call does for both, as data takes
    // the kind of each parameter. The results are added as zyn_z.
    add_general<zyn_z>(zyn_blas_xdzgemm);
    // Small ones join C in an order of their own. One step, since longer sums are free.
    add_general<zyn_c>(zyn_blas_xscgemm, 5, 3, 1);
    add_general<zyn_z>(zyn_blas_xdzgemm, 5, 3, 1);
}

template <class T>
void add_panels()
{
    using P = level2_tests::Panels<T>;
    const int64_t width = 5, depth = 7;
    for (const int64_t n : {7, 30})
        for (const int64_t ld : {32, 33})
            for (const int64_t place : {0, 1, 2, 3}) {
                // place covers four combinations: its upper bit moves the operands and its lower
                // bit the results. With ld = 32 all columns of c have the same place relative to a
                // 64-byte boundary, with 33 they don't.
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

/// A square matrix' entries or blocks in every storage, and small numbers.
template <class Int>
struct Sparse {
    // Kernels take scalars by address, in the width of their integers, so they are members here. n
    // counts right-hand sides, and the sizes are those of blocks.
    Int one = 1, m = 13, n = 19, ld, count, flags[2] = {0, 1}, widths[2] = {1, 5}, sizes[8] = {1, 2, 3, 4, 5, 6, 7, 13};
    std::vector<Int> rows, columns, begin = {0};
    // The main diagonal, at distance 0, is the fourth, counted from 1.
    Int distances[7] = {-7, -4, -3, 0, 1, 2, 5}, diagonals = 7, main = 4;
    Int beside[2];  // where those of the triangle begin and end

    explicit Sparse(std::string_view kernel)
    {
        // The kernel's name tells how it counts: a 0 or cspblas in it means from 0, otherwise from
        // 1.
        const bool from_0 = kernel.find('0') != kernel.npos || kernel.find("cspblas") != kernel.npos;
        // 20 leaves room for 19 right-hand sides next to each other, 170 for a column of 13 blocks
        // of 13, which is 169 numbers.
        ld = from_0 ? 20 : 170;
        // Rows and columns come in rising order, and the diagonal is there for the solves. Row 0
        // lacks columns 5, 7 and 12, so it has 10 entries. Each entry also stands for a block in
        // that family.
        for (Int i = 0; i < m; ++i) {
            for (Int j = 0; j < m; ++j)
                if (i == j || (i * i + 3 * j) % 7 > 1) rows.push_back(i + !from_0), columns.push_back(j + !from_0);
            // Counts from 0 for both kinds of kernels. Only rows and columns are shifted by one.
            begin.push_back(static_cast<Int>(rows.size()));
        }
        count = begin[m];
        // Matters only to the solves with diagonals, whose names have l or u at this place. Lower
        // ones use diagonals 1 to 3 and upper ones 5 to 7, on either side of the main one.
        const bool lower = kernel[7] == 'l';
        beside[0] = lower ? 1 : 5, beside[1] = lower ? 3 : 7;
    }
};

/// With zyn_z: solves with coordinates that read the diagonal, and a product of blocks where integers have 32 bits.
bool has_free_sums(std::string_view kernel, std::size_t width)
{
    // Position 8 tells whether the diagonal is read: zcoo1ntlnf__svout_seq has n there and is left
    // out, one with u is added.
    return (kernel.starts_with("zcoo") && kernel.find("__s") != kernel.npos && kernel[8] != 'u') ||
           (kernel == "zbsr1ng__f__gemvout_par" && width == 4);
}

/// Adds kernels with these arguments, which take what they need from `s`.
#define ADD(KERNELS, ...)                                                            \
    {                                                                                \
        const auto call = [&](auto* kernel, const auto& s) { kernel(__VA_ARGS__); }; \
        KERNELS                                                                      \
    }
#define ADD_LIST(LIST, ...) ADD(LIST(ZYN_ALL_KINDS, ZYN_COMPLEX_KINDS), __VA_ARGS__)
// Needs the lambda named call that ADD defines around it. The Sparse is a temporary that lives
// until the kernel returns, so addresses of its members hold for the call. An empty width gives
// the routine with 64-bit integers, lp64_ the one with 32.
#define ADD_ONE(p, name, Int, width) \
    if (!has_free_sums(#name, sizeof(Int))) add<zyn_##p>([&] { call(zyn_spblas_##width##name, Sparse<Int>(#name)); });
#define ADD_BOTH(p, name) ADD_ONE(p, name, int64_t, ) ADD_ONE(p, name, int32_t, lp64_)
// Holds for all the sparse families below. The kind's letter becomes part of the name, which
// Sparse and has_free_sums read.
#define ZYN_KERNEL(p, code) ADD_BOTH(p, p##code)

// Ends of rows are the starts of the next, so the same vector is passed twice, the second time
// from its second element.
#define ROWS data, s.columns.data(), s.begin.data(), &s.begin[1]
void compressed_rows()
{
    ADD_LIST(ZYN_CSR_MV_ROWS, &s.one, &s.m, nullptr, data, ROWS, data, data)
    ADD_LIST(ZYN_CSR_MV, &s.m, data, ROWS, data, data)
    ADD_LIST(ZYN_CSR_MM_COLUMNS, &s.one, &s.n, &s.m, nullptr, data, ROWS, data, &s.ld, data, &s.ld)
    ADD_LIST(ZYN_CSR_SV, &s.m, data, ROWS, data)
    ADD_LIST(ZYN_CSR_SM_COLUMNS, &s.one, &s.n, &s.m, nullptr, data, ROWS, data, &s.ld)
}

#define ENTRIES data, s.rows.data(), s.columns.data(), &s.count
void coordinates()
{
    ADD_LIST(ZYN_COO_MV, &s.one, &s.count, &s.m, nullptr, data, ENTRIES, data, data)
    ADD_LIST(ZYN_COO_MM, &s.one, &s.n, &s.m, nullptr, data, ENTRIES, data, &s.ld, data, &s.ld)
    ADD_LIST(ZYN_COO_SV, &s.m, nullptr, nullptr, ENTRIES, nullptr, data)
    ADD_LIST(ZYN_COO_SM, &s.one, &s.n, &s.m, nullptr, nullptr, ENTRIES, data, &s.ld)
}

#define DIAGONALS data, &s.m, s.distances
// Passed to a list in place of ZYN_ALL_KINDS, these add a suffix to its codes. So one list gives
// the solves for a single vector and those for many columns.
#define VECTOR(code) ZYN_ALL_KINDS(code##__svout_seq)
#define COMPLEX_VECTOR(code) ZYN_COMPLEX_KINDS(code##__svout_seq)
#define COLUMNS(code) ZYN_ALL_KINDS(code##__smout_par)
#define COMPLEX_COLUMNS(code) ZYN_COMPLEX_KINDS(code##__smout_par)
#define ADD_SOLVES(LIST, ...)                                             \
    ADD(LIST(VECTOR, COMPLEX_VECTOR), &s.m, DIAGONALS, data, __VA_ARGS__) \
    ADD(LIST(COLUMNS, COMPLEX_COLUMNS), &s.one, &s.n, &s.m, DIAGONALS, nullptr, data, &s.ld, __VA_ARGS__)
void diagonals()
{
    // The solves differ in their last arguments: with a unit diagonal none is needed for the main
    // one, upper ones take its position at once, lower ones after a null pointer.
    ADD_LIST(ZYN_DIA_MV, nullptr, nullptr, &s.m, &s.m, data, DIAGONALS, &s.diagonals, data, data)
    ADD_LIST(ZYN_DIA_MM, &s.one, &s.n, &s.m, &s.m, data, DIAGONALS, &s.diagonals, data, &s.ld, nullptr, data, &s.ld)
    ADD_SOLVES(ZYN_DIA_UNIT_SOLVES, s.beside, &s.beside[1])
    ADD_SOLVES(ZYN_DIA_UPPER_SOLVES, s.beside, &s.beside[1], &s.main)
    ADD_SOLVES(ZYN_DIA_LOWER_SOLVES, s.beside, &s.beside[1], nullptr, &s.main)
}

// These names have the kind's letter after cspblas_, where ZYN_KERNEL can't put it, so each kind
// is written out.
#define CSPBLAS(code) \
    ADD_BOTH(s, cspblas_s##code) ADD_BOTH(d, cspblas_d##code) ADD_BOTH(c, cspblas_c##code) ADD_BOTH(z, cspblas_z##code)
#define RANGE &s.one, &s.m, nullptr, &s.sizes[size], data, ROWS, data, data
// Reads one bit of the loop's counter. With flags = 13, FLAG(1) and FLAG(4) pick 1, FLAG(2) picks
// 0, and 13 / 8 = 1 picks the width 5 in BLOCKS.
#define FLAG(bit) &s.flags[flags / bit % 2]
#define BLOCKS &s.m, &s.widths[flags / 8], &s.sizes[size]
#define PRODUCT BLOCKS, data, ROWS, data, &s.ld, data, &s.ld
void blocks()
{
    for (int size = 0; size < 8; ++size) {
        ADD(ZYN_ALL_KINDS(bsr0nslnf__mvout_par) ZYN_ALL_KINDS(bsr0nsunf__mvout_par), RANGE)
        ADD(ZYN_ALL_KINDS(bsr1nslnf__mvout_par) ZYN_ALL_KINDS(bsr1nsunf__mvout_par), RANGE)
        ADD(ZYN_ALL_KINDS(bsr1ng__f__gemvout_par), RANGE)
        for (int flags = 0; flags < 16; ++flags) {
            // A routine that takes fewer flags runs several times with the same arguments. The
            // repeats enter the digest too, so it depends on the bounds of this loop.
            ADD(CSPBLAS(bsrmmgen) CSPBLAS(bsrmmskew), FLAG(1), PRODUCT)
            ADD(CSPBLAS(bsrmmsym), FLAG(1), FLAG(2), PRODUCT)
            ADD(CSPBLAS(bsrmmtr), FLAG(1), FLAG(2), FLAG(4), PRODUCT)
            if (size < 2)  // in larger blocks the sums are free
                ADD(ZYN_ALL_KINDS(bsrmmtr), FLAG(1), FLAG(2), FLAG(4), BLOCKS, data, ROWS, data, nullptr, data)
            ADD(ZYN_ALL_KINDS(bsr_gauss) ZYN_ALL_KINDS(bsc_gauss), FLAG(1), FLAG(2), BLOCKS, ROWS, data, &s.ld)
            ADD(ZYN_ALL_KINDS(bsr_cspblas_gauss) ZYN_ALL_KINDS(bsc_cspblas_gauss), FLAG(1), FLAG(2), BLOCKS, ROWS, data,
                &s.ld)
        }
    }
}

void partial_results()
{
    // Neither name has a 0 or cspblas in it, so ld is 170 here. The width is 5.
    ADD(ZYN_ALL_KINDS(split_par), &s.one, &s.m, &s.widths[1], &s.ld, data, data)
    ADD(ZYN_ALL_KINDS(split_sym_par), &s.m, &s.one, &s.widths[1], &s.ld, data, data)
}

template <class T>
void add_convolutions()
{
    // A full result has the sum of both lengths less one: 7 + 45 - 1 = 51, 6 + 9 - 1 = 14 and 3 +
    // 2 - 1 = 4. With one dimension only the first numbers count.
    const int32_t shapes[][3] = {{7, 6, 3}, {45, 9, 2}}, whole[] = {51, 14, 4};
    // The larger operand has 45 * 9 * 2 = 810 numbers, so x ends before y begins.
    const T *x = numbers<T>.fractions, *y = x + 1000;
    T* const z = numbers<T>.results;
    for (const int32_t dims : {1, 3})
        for (const int32_t job : {ZYN_CONV_CONVOLUTION, ZYN_CONV_CORRELATION})
            for (const int first : {0, 1})
                for (const int32_t arithmetic : {ZYN_CONV_SINGLE, ZYN_CONV_DOUBLE}) {
                    const int32_t precision = sizeof(Real<T>) == 4 ? ZYN_CONV_SINGLE : ZYN_CONV_DOUBLE;
                    zyn_conv_task* task;
                    // first swaps the shapes, so that the smaller operand comes once as x and once
                    // as y.
                    zyn_conv_NewTask(&task, job, 0, ZYN_CONV_DIRECT, zyn::Parts<T>::count, precision, dims,
                                     shapes[first], shapes[1 - first], whole);
                    // Has to come before the call. It sets the precision of the arithmetic apart
                    // from that of the data, so both are tried with each kind.
                    zyn_conv_EditTask(task, ZYN_CONV_ARITHMETIC, &arithmetic);
                    add<T>(zyn_conv_Exec, task, x, nullptr, y, nullptr, z, nullptr);
                    zyn_conv_DeleteTask(&task);
                }
}

// Reads each table as pairs of numbers, starting with the first cosine. There are no complex
// results, so the last two digests stay 0.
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

// Makes a function without arguments from a template, to fit Family. The kinds have separate
// digests, so their order here doesn't matter.
#define ALL_KINDS(add) [] { add<zyn_s>(), add<zyn_d>(), add<zyn_c>(), add<zyn_z>(); }
// A digest depends on each call's arguments and on the order of calls, so a new size or loop in a
// family changes its numbers even if no kernel did.
const Family families[] = {
    {"matrix and vector", matrix_and_vector, {2981893010, 580932885, 2941762476, 2906676429}},
    {"triangular matrix", triangular_matrix, {3578970203, 2082063366, 3010454197, 1428559273}},
    {"symmetric matrix", symmetric_matrix, {2886604679, 842648709, 775406757, 3993929300}},
    {"general matrices", general_matrices, {3221497695, 1779263461, 2696059954, 2818279061}},
    {"panels", ALL_KINDS(add_panels), {3278512750, 2041110132, 4075927180, 1481312795}},
    {"compressed rows", compressed_rows, {944553576, 3545358095, 3751509802, 2046572854}},
    {"coordinates", coordinates, {682084044, 1110932320, 1050529282, 515762995}},
    {"diagonals", diagonals, {354370996, 2935251436, 2582514004, 515671921}},
    {"blocks", blocks, {4143001494, 1465296435, 1824888859, 2939871988}},
    {"partial results", partial_results, {2376047760, 2731166415, 4241441920, 3825864546}},
    {"convolutions", ALL_KINDS(add_convolutions), {1969975198, 1305906137, 3190896655, 1682527485}},
    {"constants of Fourier transforms", constants<3, 5, 7, 9, 11, 13, 32>, {3406320850, 3043841380, 0, 0}},
};

TEST(Orders, AreAsLaidDown)
{
    for (const auto& [name, compute, expected] : families) {
        // Each family starts from zeros, so a difference shows in its own row and doesn't spread
        // to the next ones.
        digests = {};
        compute();
        EXPECT_EQ(digests, expected) << name
                                     << ", results in float, double, zyn_c and zyn_z: some have other last bits "
                                     << "than before, and callers compare them. Go back to the old order of additions. "
                                     << "Only if the sources call it free, write down the new digests.";
    }
}

}  // namespace
