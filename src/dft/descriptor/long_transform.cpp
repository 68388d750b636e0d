// One complex transform too long for a plan, n = n1 · n2 with n1 <= n2, as one of two dimensions:
//
//   X[k1 + n1·k2] = Σ_j w2^(j·k2) · w^(j·k1) · Σ_i w1^(i·k1) · x[i·n2 + j],    w = exp(∓2πi / n), w1 = w^n2, w2 = w^n1
//
// The n2 columns are transformed and multiplied by powers of w, then the n1 rows; the result is stored transposed.
#include "dft/descriptor/long_transform.h"

#include <algorithm>
#include <bit>
#include <cmath>
#include <numbers>

#include "base/export.h"
#include "dft/lines/lines.h"
#include "serv/work_buffer.h"

namespace zyn::dft {
namespace {

using Record = zyn_dft_record;

/// Hangs from the dimension's record.
template <class T>
struct Factors {
    // Neither is 1, since prepare refuses lengths that can't be split.
    Index n1, n2;
    Index column_spacing, row_spacing;  // in complex numbers; off multiples of 4096 bytes
    Record *column, *row;               // transforms of lengths n1 and n2; of equal lengths the same
    ComplexOf<T>* table;                // w^e for e below table_size, and for its multiples
    // A power of two whose square exceeds n, so that a mask and a shift split every exponent below
    // n into two valid indices. The table itself has twice as many entries.
    Index table_size;
};

// Valid only after prepare has succeeded for this dimension, and with the same T, because the
// pointer carries no type.
template <class T>
const Factors<T>& factors_of(const Record* dimension)
{
    return *static_cast<const Factors<T>*>(dimension->via2d_data);
}

// The distance between lines of n complex numbers: rounded up to 64 bytes, and 64 more if that
// gives a multiple of 4096, where the lines would compete for the same sets of a typical
// first-level cache. 256 complex doubles take 4096 bytes, which become 4160, or 260 numbers.
template <class T>
Index spacing(Index n)
{
    const Index element = 2 * sizeof(T), bytes = (n * element + 63) / 64 * 64;
    return (bytes % 4096 ? bytes : bytes + 64) / element;
}

/// The smaller of two factors of n that lie close together; 1 if n is prime. Each prime factor, the largest first, goes
/// to the first product where that is behind, or where the second one would pass the root of n.
Index smaller_factor(Index n)
{
    // 64 places are enough, as a product of 64 primes is at least 2^64 and no Index reaches that.
    Index primes[64];
    int count = 0;
    for (Index p = 2, rest = n; rest > 1; ++p) {
        // Once p² exceeds what is left, the rest is itself prime and is taken in one step. The
        // primes are found in ascending order, so taking them from the end yields the largest
        // first.
        if (p * p > rest) p = rest;
        for (; rest % p == 0; rest /= p) primes[count++] = p;
    }
    const double root = std::ceil(std::sqrt(static_cast<double>(n)));
    Index a = 1, b = 1;
    while (count > 0) {
        // For n = 48 the root rounds up to 7 and the primes come as 3, 2, 2, 2, 2. b becomes 3, a
        // 2 and then 4, b 6, a 8, and the result is 6. For a prime such as 7, a takes it at once
        // because it exceeds the root 3, b stays 1, and so does the result.
        const Index p = primes[--count];
        (a < b || static_cast<double>(b * p) > root ? a : b) *= p;
    }
    return std::min(a, b);
}

// Null is allowed, because a preparation that failed halfway leaves transforms that were never
// created.
void free_transform(Record* d)
{
    if (!d) return;
    zyn_dft_free_allocated_buffers(d);
    zyn_serv_zyn_free(d);
}

// Also clears up after a prepare that stopped early: the factors start zeroed, so whatever wasn't
// reached is null.
template <class T>
void release(Record* dimension)
{
    auto* factors = static_cast<Factors<T>*>(dimension->via2d_data);
    if (!factors) return;
    free_transform(factors->column);
    // With n1 = n2 both pointers name the same transform, which must be freed only once.
    if (factors->row != factors->column) free_transform(factors->row);
    zyn_serv_zyn_free(factors->table);
    zyn_serv_zyn_free(factors);
    // Cleared so that a second call finds nothing to free.
    dimension->via2d_data = nullptr;
    dimension->via2d_release = nullptr;
}

// If the commit fails, d still holds the created record. It belongs to the factors by then, and
// release frees it.
template <class T>
int create_transform(Record*& d, Index length)
{
    const uint32_t precision = sizeof(T) == 8 ? ZYN_DFT_DOUBLE : ZYN_DFT_SINGLE;
    if (int status = zyn_dft_create_descriptor_md(&d, precision, ZYN_DFT_COMPLEX, 1, &length)) return status;
    return zyn_dft_commit_descriptor_core(&d, 0);
}

template <class T>
int prepare(Record* dimension)
{
    const Index n = dimension->length, n1 = smaller_factor(n);
    // A length of 1 ends here too. The check comes before the release below, so this failure
    // leaves the dimension as it was.
    if (n1 == 1) return ZYN_DFT_PRIME_LENGTH;
    if (dimension->via2d_release) dimension->via2d_release(dimension);

    auto* factors = static_cast<Factors<T>*>(zyn_serv_zyn_calloc(1, sizeof(Factors<T>), 16));
    if (!factors) return ZYN_DFT_NO_MEMORY;
    // Hung from the dimension before anything else can fail. The error returns below free nothing
    // themselves; the release does that, at the next prepare or when the dimension's buffers are
    // freed.
    dimension->via2d_data = factors;
    dimension->via2d_release = release<T>;
    factors->n1 = n1;
    factors->n2 = n / n1;
    factors->column_spacing = spacing<T>(factors->n1);
    factors->row_spacing = spacing<T>(factors->n2);

    // Two short tables stand in for one of n entries. For n = 48 the size is 2 << (5 / 2) = 8, and
    // 8 · 8 covers every exponent below 48 with 16 entries.
    const Index size = Index(2) << ((std::bit_width(static_cast<std::uint64_t>(n)) - 1) / 2);
    factors->table_size = size;
    factors->table = static_cast<ComplexOf<T>*>(zyn_serv_zyn_malloc(2 * size * sizeof(ComplexOf<T>), 64));
    if (!factors->table) return ZYN_DFT_NO_MEMORY;
    const double step = 2 * std::numbers::pi / static_cast<double>(n);
    for (Index i = 0; i < 2 * size; ++i) {
        // The first half holds w^i, the second w^(i·size). With a size of 8, entry 12 is w^32. The
        // angles are computed in double even for float tables, so the rounding to T comes last.
        const double angle = step * static_cast<double>(i < size ? i : (i - size) * size);
        // The minus sign makes these the powers for the forward direction; backward takes their
        // conjugates.
        factors->table[i] = {static_cast<T>(std::cos(angle)), static_cast<T>(-std::sin(angle))};
    }

    if (int status = create_transform<T>(factors->column, factors->n1)) return status;
    // Equal lengths share one transform, which release has to take into account.
    if (factors->n1 != factors->n2) return create_transform<T>(factors->row, factors->n2);
    factors->row = factors->column;
    return ZYN_DFT_SUCCESS;
}

/// Columns first, first + 1, … of the input into those of the middle array, of which `in` and `middle` hold the first.
template <class T>
int transform_columns(const Factors<T>& factors, Index in_row, const T* in, T* middle, const LineKernel& kernel,
                      Index count, Index first, const ComplexOf<T>* table, Index table_size, Direction direction)
{
    using Complex = ComplexOf<T>;
    // 128 bytes of each input row are taken at a time, 8 columns of doubles or 16 of floats, so
    // that a strided pass uses more than one number of each cache line it loads.
    constexpr Index width = 128 / sizeof(Complex);
    // The spacing counts complex numbers, while the buffer is addressed in numbers of type T,
    // hence the factor 2.
    const Index n1 = factors.n1, space = 2 * factors.column_spacing;
    const int table_bits = std::countr_zero(static_cast<std::uint64_t>(table_size));
    const WorkBuffer buffer(std::min(width, count) * space * sizeof(T), 256);
    if (!buffer) return ZYN_DFT_NO_MEMORY;
    T* columns = static_cast<T*>(buffer.get());
    for (Index j = 0; j < count; j += width) {
        const Index together = std::min(width, count - j);
        // In the input a column's elements lie in_row complex numbers apart. Here they become
        // contiguous, as the kernel needs them.
        copy_lines<T>({in + 2 * j, n1, 2 * in_row, 1, 2}, {columns, n1, 2, 1, space}, together);
        for (Index c = 0; c < together; ++c) {
            auto* column = reinterpret_cast<Complex*>(columns + c * space);
            if (int status = kernel(column, column)) return status;
            // Row 0 and column 0 would be multiplied by w^0 = 1, so both are skipped. The power
            // counts from `first`, because a caller may pass only some of the columns while the
            // exponent needs the column's number in the whole.
            for (Index k = 1, power = first + j + c; k < n1 && power; ++k) {
                // The exponent is at most (n1 - 1)(n2 - 1), which is below n. For 6 · 8 the
                // largest is 35; with a table size of 8 it splits into 3 and 4, and w^35 =
                // table[3] · table[12].
                const Index e = k * power, high = e >> table_bits;
                Complex w = table[e & (table_size - 1)];
                if (high) w = w * table[table_size + high];
                column[k] = column[k] * (direction == Direction::forward ? w : conj(w));
            }
        }
        // Element k of column j goes to place j of row k, so each row lies contiguous in the
        // middle array for the second pass.
        copy_lines<T>({columns, n1, 2, 1, space}, {middle + 2 * j, n1, 2 * factors.row_spacing, 1, 2}, together);
    }
    return ZYN_DFT_SUCCESS;
}

// Element j of row i goes to place i of output line j. With the columns in the outer loop, the
// writes for one j are contiguous.
template <class T>
void copy_transposed(Index columns, const ComplexOf<T>* in, Index in_stride, ComplexOf<T>* out, Index out_stride,
                     T scale, Index rows)
{
    for (Index j = 0; j < columns; ++j)
        for (Index i = 0; i < rows; ++i) {
            const ComplexOf<T> x = in[i * in_stride + j];
            out[j * out_stride + i] = scale == 1 ? x : scale * x;
        }
}

// The last argument, the caller's work space, stays unused; the buffers are taken here. The input
// has been read completely before the first write to `out`, so both may be the same array.
template <class T, Direction direction>
int transform_long(const void* in, void* out, const Record* dimension, void*)
{
    using Complex = ComplexOf<T>;
    const Factors<T>& factors = factors_of<T>(dimension);
    const Index n1 = factors.n1, n2 = factors.n2;
    const WorkBuffer middle(n1 * factors.row_spacing * sizeof(Complex), 64);
    if (!middle) return ZYN_DFT_NO_MEMORY;
    // Several callers may compute at once. Without this buffer the kernels take their own.
    const WorkBuffer work(std::max(factors.column->dim_work_size, factors.row->dim_work_size), 256);
    auto* rows = static_cast<Complex*>(middle.get());
    if (int status = transform_columns<T>(factors, n2, static_cast<const T*>(in), static_cast<T*>(middle.get()),
                                          complex_kernel<T>(factors.column, direction, work.get()), n2, 0,
                                          factors.table, factors.table_size, direction))
        return status;

    // The rows that fill 64 bytes of each output line are transformed together and then copied: 4
    // for double, 8 for float.
    constexpr Index together = 64 / sizeof(Complex);
    const LineKernel kernel = complex_kernel<T>(factors.row, direction, work.get());
    // The scale is applied once, in the final copy. The two shorter transforms keep the scale 1
    // they were created with.
    const T scale = dimension->*Fields<T>::scale[at(direction)];
    for (Index k = 0; k < n1; k += together) {
        const Index count = std::min(together, n1 - k);
        Complex* first = rows + k * factors.row_spacing;
        for (Index i = 0; i < count; ++i) {
            Complex* row = first + i * factors.row_spacing;
            if (int status = kernel(row, row)) return status;
        }
        // Row k1 supplies the outputs k1 + n1·k2. With n1 = 6, element 3 of row 2 goes to out[20].
        copy_transposed<T>(n2, first, factors.row_spacing, static_cast<Complex*>(out) + k, n1, scale, count);
    }
    return ZYN_DFT_SUCCESS;
}

}  // namespace

template <class T>
int commit_long(Record* dimension)
{
    if (int status = prepare<T>(dimension)) return status;
    // Set only after prepare has succeeded, because transform_long reads the factors without
    // checking for them. Slot 0 is forward, slot 1 backward.
    dimension->*Fields<T>::complex_kernel[0] = transform_long<T, Direction::forward>;
    dimension->*Fields<T>::complex_kernel[1] = transform_long<T, Direction::backward>;
    return ZYN_DFT_SUCCESS;
}

// The template is defined in this source only, so both types its callers may use have to be
// instantiated here.
template int commit_long<float>(Record*);
template int commit_long<double>(Record*);

}  // namespace zyn::dft

using namespace zyn;
using namespace zyn::dft;

// Exported entries to the same steps, for z and c numbers. The caller supplies the kernel, its
// work space and the table, and gives the first column doubled, so it is halved here. A direction
// of 1 means forward, any other value backward.
#define DEFINE(z, T)                                                                                                  \
    ZYN_EXPORT int32_t zyn_dft_x##z##_init_data_1d_via_2d(zyn_dft_record* dimension, zyn_dft_record*)                 \
    {                                                                                                                 \
        return prepare<T>(dimension);                                                                                 \
    }                                                                                                                 \
    ZYN_EXPORT int32_t zyn_dft_x##z##_multiple_row_1d_dft(                                                            \
        zyn_dft_record* dimension, int64_t, int64_t row_stride, const zyn_##z* in, zyn_##z* middle,                   \
        zyn_dft_kernel* kernel, int64_t count, void* work, const zyn_##z* table, int64_t twice_first_column,          \
        int64_t table_size, int64_t direction)                                                                        \
    {                                                                                                                 \
        const Factors<T>& factors = factors_of<T>(dimension);                                                         \
        return transform_columns<T>(factors, row_stride, &in->re, &middle->re, {kernel, factors.column, work}, count, \
                                    twice_first_column / 2, table, table_size,                                        \
                                    direction == 1 ? Direction::forward : Direction::backward);                       \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_dft_x##z##_bundle_col_copy ZYN_DFT_COLUMN_COPY_ARGUMENTS(z, T, )                              \
    {                                                                                                                 \
        copy_transposed<T>(columns, in, in_stride, out, out_stride, 1, rows);                                         \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_dft_x##z##_bundle_col_scale_copy ZYN_DFT_COLUMN_COPY_ARGUMENTS(z, T, scale)                   \
    {                                                                                                                 \
        copy_transposed<T>(columns, in, in_stride, out, out_stride, scale, rows);                                     \
    }
DEFINE(z, double)
DEFINE(c, float)
