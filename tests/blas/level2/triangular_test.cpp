// x := op(A) x and op(A) x = b with triangular matrices.
#include "blas/level2/matrix.h"

namespace {

using namespace level2_tests;

// Multiplies a vector by a triangular matrix, then solves with the same matrix and expects the
// starting vector back. The product is checked against a plain loop over the stored elements, and
// its result stays in x as the right-hand side of the solve. Both comparisons are exact, which
// relies on a diagonal that divides without rounding.
template <class T>
class Triangular : public testing::Test {
};
TYPED_TEST_SUITE(Triangular, Kinds);

/// The diagonal holds powers of two and, for complex kinds, of i: quotients are exact.
template <class T>
T element(int64_t i, int64_t j)
{
    if (i != j) return number<T>(3 * i + j * j);
    // Rows 0, 1 and 2 get sizes 2, -1 and 4, and then they repeat. For complex kinds even rows put
    // them in the imaginary part, so the first three diagonal elements are 2i, -1 and 4i.
    const Real<T> size = i % 3 == 0 ? 2 : i % 3 == 1 ? -1 : 4;
    if constexpr (Complex<T>)
        return i % 2 ? T{size, 0} : T{0, size};
    else
        return size;
}

TYPED_TEST(Triangular, ProductsAndSolves)
{
    using T = TypeParam;
    // Gives back a bool because a fatal assertion needs a function returning void. The caller
    // asserts on it and prints the parameters.
    const auto check = [](int64_t n, int64_t k, Storage storage, const char* uplo, const char* trans, const char* diag,
                          int64_t step, int64_t offset) {
        const bool upper = *uplo == 'U', plain = *trans == 'N', unit = *diag == 'u';
        const Layout layout = Layout::triangle(storage, upper, n, k);
        Guarded<T> a(layout.size(), offset);
        // A unit diagonal is stored as NaN, so a routine that uses it instead of 1 fails.
        layout.fill(a, [&](int64_t i, int64_t j) { return unit && i == j ? nan<T>() : element<T>(i, j); });
        Strided<T> x(n, step, 1, offset);
        const std::vector<T> before = x.values();
        std::vector<T> expected(n);
        for (int64_t j = 0; j < n; ++j)
            for (int64_t i = 0; i < n; ++i)
                if (layout.has(i, j)) {
                    // The zero is a mere placeholder: for a unit diagonal the sum below takes the
                    // factor alone.
                    T e = unit && i == j ? number<T>(0) : element<T>(i, j);
                    if (*trans == 'C') e = zyn::conj(e);
                    const T factor = before[plain ? j : i];
                    expected[plain ? i : j] += unit && i == j ? factor : e * factor;
                }
        if (storage == Storage::full)
            Routines<T>::trmv(uplo, trans, diag, &n, a.data(), &layout.ld, x.data(), &step);
        else if (storage == Storage::packed)
            Routines<T>::tpmv(uplo, trans, diag, &n, a.data(), x.data(), &step);
        else
            Routines<T>::tbmv(uplo, trans, diag, &n, &k, a.data(), &layout.ld, x.data(), &step);
        // A wrong product ends the check here, since the solve would start from a wrong right-hand
        // side.
        if (!(x.values() == expected)) return false;
        if (storage == Storage::full)
            Routines<T>::trsv(uplo, trans, diag, &n, a.data(), &layout.ld, x.data(), &step);
        else if (storage == Storage::packed)
            Routines<T>::tpsv(uplo, trans, diag, &n, a.data(), x.data(), &step);
        else
            Routines<T>::tbsv(uplo, trans, diag, &n, &k, a.data(), &layout.ld, x.data(), &step);
        return x.values() == before;
    };
    for (const int64_t n : {1, 2, 3, 4, 5, 8, 13, 22, 35, 70})
        for (const int64_t k : {int64_t(0), int64_t(1), int64_t(2), int64_t(16), int64_t(32), n})
            for (const Storage storage : {Storage::full, Storage::packed, Storage::band})
                for (const char* uplo : {"U", "l"})
                    for (const char* trans : {"N", "T", "C"})
                        for (const char* diag : {"N", "u"})
                            for (const int64_t step : {1, 2, -1})
                                for (const int64_t offset : {0, 1, 3}) {
                                    // Without a band k has no effect, so one value of it is
                                    // enough.
                                    if (storage != Storage::band && k != n) continue;
                                    ASSERT_TRUE(check(n, k, storage, uplo, trans, diag, step, offset))
                                        << "storage " << int(storage) << uplo << trans << diag << n << " k " << k
                                        << " step " << step << " at " << offset;
                                }
}

}  // namespace
