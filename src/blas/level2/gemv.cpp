// y := alpha op(A) x + beta y
//
// A is read once, some columns side by side. Without transposition each column is added to y in turn, so that the
// result is the same however the work is cut up. A transposed product is a sum for each column, and its order is laid
// down.
#include "blas/level2/gemv.h"

#include "base/export.h"
#include "base/inline.h"
#include "base/option.h"
#include "blas/level2/columns.h"
#include "blas/level2/sweep.h"
#include "blas/scale.h"
#include "zyn/blas_level2.h"

namespace zyn::level2 {

namespace {

/// Groups of `wide` columns, then of four, then what is left. Wide groups serve matrices that come from memory: the
/// processor needs a while to foresee where columns begin, and the vector is read less often. Double precision, n =
/// 3000: 4 columns reach 62 % of the memory stream, 8 reach 70 %, 14 reach 91 %, 16 spill. In the cache 8 are better.
/// Complex factors and sums fill more registers: 6 columns, and the next ones are asked for (2.2 ms instead of 2.7).
template <int wide, class Body>
void in_groups(Index n, Body&& body)
{
    Index j = 0;
    for (; n - j >= wide; j += wide) body(std::integral_constant<int, wide>(), j);
    for (; n - j >= 4; j += 4) body(std::integral_constant<int, 4>(), j);
    each<3>([&](auto i) ALWAYS_INLINE {
        constexpr int rest = i + 1;
        if (n - j == rest) body(std::integral_constant<int, rest>(), j);
    });
}

/// Asks for the rows 12 cache lines further down, at the end of the columns for the next ones' first rows. Double
/// precision, n = 3000: 90 % of the memory stream instead of 78. Floats of the third cache would lose 6 %.
template <int columns, int step, class Pointers>
ALWAYS_INLINE inline void fetch_ahead(Index i, Index m, const Pointers& a, Index lda)
{
    constexpr Index line = 64 / sizeof *a[0];
    if ((i & (line - 1)) < step) {
        const Index row = i + 12 * line, next = row < m ? row : row - m + columns * lda;
        each<columns>([&](auto c) ALWAYS_INLINE { __builtin_prefetch(a[c] + next); });
    }
}

/// The halves of a complex product go one after the other. For zyn_c the one with the factor's real part comes first:
/// that saves a shuffle for each register of A, and n = 200 takes 8.1 us instead of 9.4.
template <class T>
inline constexpr bool by_factor = std::is_same_v<T, zyn_c>;

/// y := y + alpha A x for at most `rows` rows, which stay in registers.
template <int rows, class T>
FLATTEN void add_short_columns(Index m, Index n, T alpha, const T* a, Index lda, const T* x, T* y)
{
    if constexpr (rows > 0) {
        if (m < rows) return add_short_columns<rows - 1>(m, n, alpha, a, lda, x, y);
        T sum[rows];
        each<rows>([&](auto r) { sum[r] = y[r]; });
        for (Index j = 0; j < n; ++j) {
            const T factor = alpha * x[j];
            each<rows>([&](auto r) { sum[r] = add_product<by_factor<T>>(sum[r], a[r + j * lda], factor); });
        }
        each<rows>([&](auto r) { y[r] = sum[r]; });
    }
}

/// y := y + alpha A x
template <int wide, bool from_memory, class T>
FLATTEN void add_columns(Index m, Index n, T alpha, const T* a, Index lda, const T* x, T* y)
{
    using V = Pack<T>;
    constexpr Index length = elements<V, T>;
    if (m < length) return add_short_columns<length - 1>(m, n, alpha, a, lda, x, y);
    // The last rows stay in a register of their own, which may share some with the one before: both compute the same.
    V last = load_at<V>(y, m - length);
    in_groups<wide>(n, [&](auto count, Index j) ALWAYS_INLINE {
        const T* column[count];
        V factor[count];
        each<count>([&](auto c) ALWAYS_INLINE {
            column[c] = a + (j + c) * lda;
            factor[c] = fill_with<V>(alpha * x[j + c]);
        });
        const auto add_to = [&](V sum, Index i) ALWAYS_INLINE {
            each<count>([&](auto c) ALWAYS_INLINE {
                sum = add_product<by_factor<T>>(sum, load_at<V>(column[c], i), factor[c]);
            });
            return sum;
        };
        const auto step = [&](Index i) ALWAYS_INLINE {
            if constexpr (from_memory && Complex<T>)
                fetch_next<count, length>(i, column);
            else if constexpr (from_memory && sizeof(T) == 8)
                fetch_ahead<count, length>(i, m, column, lda);
            store_at(y, i, add_to(load_at<V>(y, i), i));
        };
        Index i = 0;
        // Shorter loops are up to 1.4 times as slow where the code lies badly. zyn_z would spill.
        if constexpr (sizeof(T) < 16)
            for (; i < m - 2 * length; i += 2 * length) each<2>([&](auto r) ALWAYS_INLINE { step(i + r * length); });
        for (; i < m - length; i += length) step(i);
        last = add_to(last, m - length);
    });
    store_at(y, m - length, last);
}

/// Sums of double precision grow in two lanes. A column that starts beside a 16-byte boundary puts its first row alone
/// into the first lane, and with an odd lda every other column does: each has its own view of x.
template <int wide, bool from_memory>
FLATTEN void add_dots(Index m, Index n, double alpha, const double* a, Index lda, const double* x, double* y)
{
    const Index skip[2] = {elements_to_boundary(a), elements_to_boundary(a + lda)};
    const Index pairs = (m - std::max(skip[0], skip[1])) / 2;
    in_groups<wide>(n, [&](auto count, Index j) {
        const double *const rows[2] = {x + skip[j % 2], x + skip[1 - j % 2]}, *column[count];
        Lanes<double> sum[count];
        each<count>([&](auto c) {
            const double* const first = a + (j + c) * lda;
            const Index head = skip[(j + c) % 2];
            column[c] = first + head;
            sum[c] = Lanes<double>{head > 0 ? *first * *x : 0, 0};
        });
        for (Index i = 0; i < 2 * pairs; i += 2) {
            if constexpr (from_memory) fetch_ahead<count, 2>(i, m, column, lda);
            each<count>([&](auto c) { sum[c] += load(column[c] + i) * load(rows[c % 2] + i); });
        }
        each<count>([&](auto c) {
            for (Index i = 2 * pairs; rows[c % 2] + i < x + m; ++i) sum[c][i % 2] += column[c][i] * rows[c % 2][i];
            y[j + c] = (alpha * sum[c][0] + alpha * sum[c][1]) + y[j + c];
        });
    });
}

/// Complex sums are four real ones, Re·Re, Im·Re, Re·Im and Im·Im, for each element of a register. zyn_c starts with a
/// single row when the matrix begins beside a 16-byte boundary.
template <int wide, bool from_memory, bool conjugated, Complex T>
FLATTEN void add_dots(Index m, Index n, T alpha, const T* a, Index lda, const T* x, T* y)
{
    using Register = Lanes<Real<T>>;
    constexpr int length = 16 / sizeof(T);
    const Index head = length == 2 ? elements_to_boundary(a) : 0;
    const auto whole = [](const T* from) { return load(&from->re); };
    const auto single = [](const T* from) { return Register{from->re, from->im}; };
    in_groups<wide>(n, [&](auto count, Index j) {
        const T* column[count];
        Register by_real[count], by_imaginary[count];
        each<count>([&](auto c) {
            column[c] = a + (j + c) * lda;
            by_real[c] = by_imaginary[c] = Register{};
        });
        const auto rows = [&](Index i, auto load) {
            const Register re = real_parts(load(x + i)), im = imaginary_parts(load(x + i));
            each<count>([&](auto c) {
                const Register element = load(column[c] + i);
                by_real[c] += element * re;
                by_imaginary[c] += element * im;
            });
        };
        Index i = head;
        if (head > 0) rows(0, single);
        for (; m - i >= length; i += length) {
            if constexpr (from_memory) fetch_next<count, length>(i, column);
            rows(i, whole);
        }
        if (i < m) rows(i, single);
        each<count>([&](auto c) {
            T sum = {};
            for (int k = 0; k < 2 * length; k += 2) {
                const Real<T> rr = by_real[c][k], ir = by_real[c][k + 1], ri = by_imaginary[c][k],
                              ii = by_imaginary[c][k + 1];
                const T part = conjugated ? T{rr + ii, ri - ir} : T{rr - ii, ri + ir};
                sum = k == 0 ? part : sum + part;
            }
            y[j + c] += alpha * sum;
        });
    });
}

/// The transposed product in single precision. Sums start with the first row; every fourth column's and those of the
/// last columns, fewer than four, grow in two registers.
template <int wide, class V, class X, class Y>
FLATTEN void add_single_dots(Index m, Index n, float alpha, const float* a, Index lda, X x, Y y)
{
    in_groups<wide>(n, [&](auto count, Index j) {
        constexpr bool in_registers = !std::is_same_v<V, float>;
        constexpr Pass pass = in_registers ? sums_in_registers('s', count < 4 ? ~0u : 0x888)
                              : count < 4  ? sums_by_turns
                                           : plain_sums;
        const float* column[count];
        float sum[count];
        each<count>([&](auto c) {
            column[c] = a + (j + c) * lda;
            sum[c] = column[c][0] * x[0];
        });
        add_products<pass, V, false>(1, m, column, x, sum);
        each<count>([&](auto c) { y[j + c] += alpha * sum[c]; });
    });
}

/// y := y + alpha op(A) x for unit increments.
template <bool from_memory, class T>
void add_product(char trans, Index m, Index n, T alpha, const T* a, Index lda, const T* x, T* y)
{
    constexpr int wide = Complex<T> ? (from_memory ? 6 : 4) : from_memory ? 14 : 8;
    if (trans == 'N')
        add_columns<wide, from_memory>(m, n, alpha, a, lda, x, y);
    else if constexpr (sizeof(T) == 4)
        add_single_dots<12, Pack<T>>(m, n, alpha, a, lda, x, y);
    else if constexpr (!Complex<T>)
        add_dots<wide, from_memory>(m, n, alpha, a, lda, x, y);
    else if (trans == 'T')
        add_dots<wide, from_memory, false>(m, n, alpha, a, lda, x, y);
    else
        add_dots<wide, from_memory, true>(m, n, alpha, a, lda, x, y);
}

template <class T>
void add_product(bool from_memory, char trans, Index m, Index n, T alpha, const T* a, Index lda, const T* x, T* y)
{
    if (from_memory)
        add_product<true>(trans, m, n, alpha, a, lda, x, y);
    else
        add_product<false>(trans, m, n, alpha, a, lda, x, y);
}

/// Vectors with other increments go through buffers, in pieces of 128 columns and 1000 rows.
template <class T>
void add_product(bool from_memory, char trans, Index m, Index n, T alpha, const T* a, Index lda, Vector<const T> x,
                 Vector<T> y)
{
    alignas(16) T by_column[128], by_row[1000];
    const bool plain = trans == 'N';
    for (Index j = 0; j < n; j += 128) {
        const Index columns = std::min<Index>(n - j, 128);
        for (Index c = 0; c < columns; ++c) by_column[c] = plain ? x[j + c] : y[j + c];
        for (Index i = 0; i < m; i += 1000) {
            const Index rows = std::min<Index>(m - i, 1000);
            for (Index r = 0; r < rows; ++r) by_row[r] = plain ? y[i + r] : x[i + r];
            add_product(from_memory, trans, rows, columns, alpha, a + i + j * lda, lda, plain ? by_column : by_row,
                        plain ? by_row : by_column);
            if (plain)
                for (Index r = 0; r < rows; ++r) y[i + r] = by_row[r];
        }
        if (!plain)
            for (Index c = 0; c < columns; ++c) y[j + c] = by_column[c];
    }
}

/// Arrays of 8-byte elements that lie off their boundaries: one column at a time.
template <class T, bool conjugated>
FLATTEN void add_unaligned(bool plain, Index m, Index n, T alpha, const T* a, Index lda, Vector<const T> x, Vector<T> y)
{
    constexpr Pass update = {.rows = "y0"};
    constexpr Pass dot = {.sums = true,
                          .minimum = Complex<T> ? 0 : 9,
                          .registers = Complex<T> ? 2 : 4,
                          .twofold = Complex<T> ? 0 : 1,
                          .guide = 'a'};
    for (Index j = 0; j < n; ++j) {
        const T* const column[1] = {a + j * lda};
        if (plain) {
            update_rows<update, T>(0, m, column, y, {alpha * x[j]});
        } else {
            T sum[1] = {};
            add_products<dot, Pack<T>, conjugated>(0, m, column, x, sum);
            y[j] += alpha * sum[0];
        }
    }
}

template <class... T>
bool all_on_8_byte_boundaries(const T*... address)
{
    return ((reinterpret_cast<std::uintptr_t>(address) | ...) % 8) == 0;
}

/// y := y + alpha op(A) x
template <class T>
void add_product(char trans, Index m, Index n, T alpha, const T* a, Index lda, const T* x, Index incx, T* y, Index incy)
{
    const bool plain = trans == 'N', unit = incx == 1 && incy == 1;
    const Vector<const T> from(x, plain ? n : m, incx);
    const Vector<T> to(y, plain ? m : n, incy);
    if constexpr (sizeof(T) == 4) {
        if (!plain && !unit) return add_single_dots<4, T>(m, n, alpha, a, lda, from, to);
    }
    if constexpr (sizeof(T) == 8) {
        if (!all_on_8_byte_boundaries(a, x, y))
            return trans == 'N' || trans == 'T' ? add_unaligned<T, false>(plain, m, n, alpha, a, lda, from, to)
                                                : add_unaligned<T, true>(plain, m, n, alpha, a, lda, from, to);
    }
    // Short columns do better with the narrow groups wherever they come from.
    const bool from_memory = m * Index(sizeof(T)) > 4096 && m * n * Index(sizeof(T)) > 2'000'000;
    if (unit)
        add_product(from_memory, trans, m, n, alpha, a, lda, x, y);
    else
        add_product(from_memory, trans, m, n, alpha, a, lda, from, to);
}

}  // namespace

template <class T>
void gemv(char trans, Index m, Index n, T alpha, const T* a, Index lda, const T* x, Index incx, T beta, T* y,
          Index incy)
{
    if (scale_and_go_on(trans == 'N' ? m : n, alpha, beta, y, &incy))
        add_product(trans, m, n, alpha, a, lda, x, incx, y, incy);
}

template void gemv(char, Index, Index, float, const float*, Index, const float*, Index, float, float*, Index);
template void gemv(char, Index, Index, double, const double*, Index, const double*, Index, double, double*, Index);
template void gemv(char, Index, Index, zyn_c, const zyn_c*, Index, const zyn_c*, Index, zyn_c, zyn_c*, Index);
template void gemv(char, Index, Index, zyn_z, const zyn_z*, Index, const zyn_z*, Index, zyn_z, zyn_z*, Index);

}  // namespace zyn::level2

#define DEFINE(p)                                                                                                    \
    ZYN_EXPORT void zyn_blas_x##p##gemv(const char* trans, const int64_t* m, const int64_t* n, const zyn_##p* alpha, \
                                        const zyn_##p* a, const int64_t* lda, const zyn_##p* x, const int64_t* incx, \
                                        const zyn_##p* beta, zyn_##p* y, const int64_t* incy)                        \
    {                                                                                                                \
        if (*m < 1 || *n < 1) return;                                                                                \
        using namespace zyn::level2;                                                                                 \
        const char op = zyn::letter(trans);                                                                          \
        if (zyn::scale_and_go_on(op == 'N' ? *m : *n, *alpha, *beta, y, incy))                                       \
            add_product(op, *m, *n, *alpha, a, *lda, x, *incx, y, *incy);                                            \
    }                                                                                                                \
    ZYN_SECOND_NAME(zyn_blas_##p##gemv, zyn_blas_x##p##gemv)
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
