// y := alpha A x + beta y, and the updates of A.
#include "blas/level2/matrix.h"

namespace {

using namespace level2_tests;

// Runs matrix-vector products and rank-one and rank-two updates over many sizes, strides, offsets
// and storage forms, and compares each with a plain double loop over the definition. Each case
// fills an array through a Layout, works out the expectation from the values before the call, or
// from the function that made them, and then looks at what the routine wrote. Comparisons are
// exact, so the test numbers must be ones whose products and sums do not round in any order of
// additions.
template <class T>
class MatrixVectorProduct : public testing::Test {
};
TYPED_TEST_SUITE(MatrixVectorProduct, Kinds);

// Pairs of incx and incy: both contiguous, only x strided, and both running backwards with
// different strides.
constexpr int64_t steps[][2] = {{1, 1}, {2, 1}, {-1, -3}};

TYPED_TEST(MatrixVectorProduct, GeneralAndBand)
{
    using T = TypeParam;
    const T alpha = number<T>(4), beta = number<T>(8);
    // Each shape is m, n and the diagonals below and above the main one. The entry with 40 and 40
    // on 9 rows has more diagonals than the matrix, so its band covers every element and much of
    // the array is padding. The one with 0 and 0 keeps the diagonal alone.
    constexpr int64_t shapes[][4] = {{1, 1, 0, 0},    {2, 7, 1, 2},    {3, 2, 1, 1},
                                     {17, 30, 4, 11}, {30, 17, 12, 3}, {40, 9, 0, 0},
                                     {33, 33, 5, 6},  {9, 40, 40, 40}, {1003, 130, 30, 20}};
    for (const auto& [m, n, below, above] : shapes)
        for (const char* trans : {"N", "t", "C"})
            for (const auto& [incx, incy] : steps)
                for (const int64_t offset : {0, 1, 3})
                    for (const bool in_band : {false, true}) {
                        const bool plain = *trans == 'N';
                        // For full storage, m and n as diagonal counts make has() true for every
                        // element. The leading dimension then is m + offset, so offset 0 also
                        // covers columns that touch. A band gets one row more than the below +
                        // above + 1 it needs.
                        const Layout layout = {
                            in_band ? Storage::band : Storage::full, m, n, in_band ? below : m, in_band ? above : n,
                            in_band ? below + above + 2 : m + offset};
                        Guarded<T> a(layout.size(), offset);
                        layout.fill(a, [&](int64_t i, int64_t j) { return number<T>(3 * i + j * j); });
                        // Transposition swaps the lengths: x then has m elements and y has n.
                        Strided<T> x(plain ? n : m, incx, 1, offset / 2), y(plain ? m : n, incy, 2, offset);
                        std::vector<T> expected = y.values();
                        for (T& e : expected) e = beta * e;
                        for (int64_t j = 0; j < n; ++j)
                            for (int64_t i = 0; i < m; ++i)
                                if (layout.has(i, j)) {
                                    T element = a[layout.place(i, j)];
                                    if (*trans == 'C') element = zyn::conj(element);
                                    // Element (i, j) carries x[j] to y[i], or x[i] to y[j] when
                                    // transposed. One loop over the stored elements therefore
                                    // serves all three letters.
                                    expected[plain ? i : j] += alpha * (element * x[plain ? j : i]);
                                }
                        if (in_band)
                            Routines<T>::gbmv(trans, &m, &n, &below, &above, &alpha, a.data(), &layout.ld, x.data(),
                                              &incx, &beta, y.data(), &incy);
                        else
                            (offset ? Routines<T>::gemv : Routines<T>::same_gemv)(
                                trans, &m, &n, &alpha, a.data(), &layout.ld, x.data(), &incx, &beta, y.data(), &incy);
                        ASSERT_TRUE(y.values() == expected)
                            << m << " x " << n << trans << incx << incy << " band " << in_band << " at " << offset;
                    }
}

constexpr int64_t sizes[] = {1, 2, 3, 4, 5, 8, 13, 14, 22, 35};

/// A symmetric or Hermitian matrix; the imaginary parts of its stored diagonal may not be read.
template <class T>
T symmetric(int64_t i, int64_t j)
{
    // The number depends only on the smaller and the larger index, so mirrored elements share it:
    // (1, 2) and (2, 1) both use 3 * 1 + 2 * 2 = 7, the second one conjugated. On the diagonal,
    // adding the conjugate cancels the imaginary part and leaves a real value.
    const T element = number<T>(3 * std::min(i, j) + std::max(i, j) * std::max(i, j));
    return i < j ? element : i > j ? zyn::conj(element) : element + zyn::conj(element);
}
// This is what goes into the array, while symmetric gives the value the routine must act on. The
// two differ only in the imaginary part of a complex diagonal, which is NaN here and zero there.
template <class T>
T stored_symmetric(int64_t i, int64_t j)
{
    T element = symmetric<T>(i, j);
    if constexpr (Complex<T>)
        if (i == j) element.im = nan<T>().im;
    return element;
}

TYPED_TEST(MatrixVectorProduct, Symmetric)
{
    using T = TypeParam;
    const T alpha = number<T>(4), beta = number<T>(8);
    for (const int64_t n : sizes)
        for (const int64_t k : {int64_t(0), int64_t(1), int64_t(2), int64_t(11), n})
            for (const char* uplo : {"U", "l"})
                for (const auto& [incx, incy] : steps)
                    for (const int64_t offset : {0, 1, 3})
                        for (const Storage storage : {Storage::full, Storage::packed, Storage::band}) {
                            // Only a band depends on k. The other forms run once, with k = n,
                            // instead of repeating the same case for each k.
                            if (storage != Storage::band && k != n) continue;
                            const Layout layout = Layout::triangle(storage, *uplo == 'U', n, k);
                            Guarded<T> a(layout.size());
                            layout.fill(a, stored_symmetric<T>);
                            Strided<T> x(n, incx, 1, offset / 2), y(n, incy, 2, offset);
                            std::vector<T> expected = y.values();
                            // The expectation runs over both triangles although the array holds
                            // one, so the routine has to supply the mirrored elements itself.
                            // Where k is n or more, as with 11 for the small sizes, the band test
                            // lets the whole matrix through.
                            for (int64_t i = 0; i < n; ++i) {
                                expected[i] = beta * expected[i];
                                for (int64_t j = 0; j < n; ++j)
                                    if (std::abs(i - j) <= k) expected[i] += alpha * (symmetric<T>(i, j) * x[j]);
                            }
                            if (storage == Storage::full)
                                Routines<T>::symv(uplo, &n, &alpha, a.data(), &layout.ld, x.data(), &incx, &beta,
                                                  y.data(), &incy);
                            else if (storage == Storage::packed)
                                Routines<T>::spmv(uplo, &n, &alpha, a.data(), x.data(), &incx, &beta, y.data(), &incy);
                            else
                                Routines<T>::sbmv(uplo, &n, &k, &alpha, a.data(), &layout.ld, x.data(), &incx, &beta,
                                                  y.data(), &incy);
                            ASSERT_TRUE(y.values() == expected) << "storage " << int(storage) << uplo << n << " k " << k
                                                                << " steps " << incx << incy << " at " << offset;
                        }
}

TYPED_TEST(MatrixVectorProduct, Updates)
{
    using T = TypeParam;
    const T alpha = number<T>(4);
    // The rank-one updates take a real factor for complex kinds too, since a complex one would
    // make the diagonal complex.
    const Real<T> real_alpha = 3;
    for (const int64_t n : sizes)
        for (const char* uplo : {"U", "l"})
            for (const auto& [incx, incy] : steps)
                for (const int64_t offset : {0, 1})
                    for (const Storage storage : {Storage::full, Storage::packed})
                        for (const int rank : {1, 2}) {
                            const bool upper = *uplo == 'U';
                            const Layout layout = Layout::triangle(storage, upper, n, n);
                            Guarded<T> a(layout.size(), offset);
                            // The imaginary parts on a complex diagonal start as NaN. The expected
                            // diagonal is real, so the update must write zero over them and may
                            // not add to them.
                            layout.fill(a, stored_symmetric<T>);
                            Strided<T> x(n, incx, 1), y(n, incy, 2);
                            const bool full = storage == Storage::full;
                            if (rank == 1 && full)
                                Routines<T>::syr(uplo, &n, &real_alpha, x.data(), &incx, a.data(), &layout.ld);
                            else if (rank == 1)
                                Routines<T>::spr(uplo, &n, &real_alpha, x.data(), &incx, a.data());
                            else if (full)
                                Routines<T>::syr2(uplo, &n, &alpha, x.data(), &incx, y.data(), &incy, a.data(),
                                                  &layout.ld);
                            else
                                Routines<T>::spr2(uplo, &n, &alpha, x.data(), &incx, y.data(), &incy, a.data());
                            for (int64_t j = 0; j < n; ++j)
                                for (int64_t i = upper ? 0 : j; i < (upper ? j + 1 : n); ++i) {
                                    const T xi = x[i], yi = y[i], xj = zyn::conj(x[j]), yj = zyn::conj(y[j]);
                                    // For rank two the second term is the conjugate of the first
                                    // with i and j exchanged. On the diagonal the two add up to a
                                    // real number, which keeps the matrix Hermitian.
                                    const T expected = symmetric<T>(i, j) +
                                                       (rank == 1 ? real_alpha * (xi * xj)
                                                                  : alpha * (xi * yj) + zyn::conj(alpha) * (yi * xj));
                                    ASSERT_EQ(a[layout.place(i, j)], expected)
                                        << "rank " << rank << " full " << full << uplo << n << " steps " << incx << incy
                                        << " at " << i << ", " << j;
                                }
                        }
}

// The conjugating and the plain complex updates share this signature, so the type cannot tell them
// apart and the caller has to pass a flag.
template <class T>
using GeneralUpdate = void(const int64_t* m, const int64_t* n, const T* alpha, const T* x, const int64_t* incx,
                           const T* y, const int64_t* incy, T* a, const int64_t* lda);

template <class T>
void expect_general_update(bool conjugated, GeneralUpdate<T>* update)
{
    const T alpha = number<T>(4);
    for (const int64_t m : {1, 5, 18})
        for (const auto& [incx, incy] : steps) {
            const int64_t n = 7;
            const Layout layout = {Storage::full, m, n, m, n, m + 1};
            Guarded<T> a(layout.size());
            // The same function fills the array and gives the old value in the check, so no copy
            // of the matrix is needed.
            const auto before = [](int64_t i, int64_t j) { return number<T>(i + 3 * j); };
            layout.fill(a, before);
            Strided<T> x(m, incx, 1), y(n, incy, 2);
            update(&m, &n, &alpha, x.data(), &incx, y.data(), &incy, a.data(), &layout.ld);
            for (int64_t j = 0; j < n; ++j)
                for (int64_t i = 0; i < m; ++i)
                    ASSERT_EQ(a[layout.place(i, j)],
                              before(i, j) + alpha * (x[i] * (conjugated ? zyn::conj(y[j]) : y[j])));
        }
}

TEST(GeneralUpdates, OfEveryKind)
{
    expect_general_update<float>(false, zyn_blas_sger);
    expect_general_update<double>(false, zyn_blas_dger);
    expect_general_update<zyn_c>(false, zyn_blas_cgeru);
    expect_general_update<zyn_c>(true, zyn_blas_cgerc);
    expect_general_update<zyn_z>(false, zyn_blas_zgeru);
    expect_general_update<zyn_z>(true, zyn_blas_zgerc);
}

}  // namespace
