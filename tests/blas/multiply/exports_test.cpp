// The packers and the scaling that other modules call, against their layout written as a formula; empty products.
#include <gtest/gtest.h>

#include <cmath>
#include <string>
#include <vector>

#include "base/scalar.h"
#include "support/guarded.h"
#include "zyn/blas_multiply.h"

namespace {

using testing_support::Guarded;
using zyn::Complex;
using zyn::Index;
using zyn::number;
using zyn::Real;

// Has no general definition: an element type without a ROUTINES line below fails to compile.
template <class T>
struct Routines;
// ZYN_COPIES is expanded where ROUTINES is used, not where it is defined. That is why it can be
// redefined in between to give the complex types a third, conjugating packer. The place in each
// table is the op that Packers::element expects: 0 as it is, 1 transposed, 2 conjugated and
// transposed.
#define ROUTINES(p, ...)                                                                     \
    template <>                                                                              \
    struct Routines<zyn_##p> {                                                               \
        static constexpr auto scale = zyn_blas_##p##gemm_mscale;                             \
        static constexpr decltype(&zyn_blas_##p##gemm_copyan) copy_a[] = {ZYN_COPIES(p, a)}; \
        static constexpr decltype(&zyn_blas_##p##gemm_copybn) copy_b[] = {ZYN_COPIES(p, b)}; \
    };
#define ZYN_COPIES(p, x) zyn_blas_##p##gemm_copy##x##n, zyn_blas_##p##gemm_copy##x##t
ROUTINES(s)
ROUTINES(d)
#undef ZYN_COPIES
#define ZYN_COPIES(p, x) zyn_blas_##p##gemm_copy##x##n, zyn_blas_##p##gemm_copy##x##t, zyn_blas_##p##gemm_copy##x##c
ROUTINES(c)
ROUTINES(z)

template <class T>
class Packers : public testing::Test {
protected:
    // Just the double packers are expected to pack the rows or columns left over from the full
    // groups. For the other types the expected output ends with the last full group.
    static constexpr bool narrow_rest = std::is_same_v<T, double>;
    static constexpr int parts = zyn::Parts<T>::count;

    /// op(X)(i, j) for the routine of that place in the tables: as it is, transposed, conjugated.
    static T element(int op, const std::vector<T>& x, Index ld, Index i, Index j)
    {
        const T y = op == 0 ? x[i + j * ld] : x[j + i * ld];
        return op == 2 ? zyn::conj(y) : y;
    }
    static std::vector<T> matrix(Index size)
    {
        std::vector<T> x(size);
        // The real parts are all different, so an element in the wrong place is noticed. The
        // imaginary parts run from -2 to 2.
        for (Index i = 0; i < size; ++i) x[i] = number<T>(i + 1, i % 5 - 2);
        return x;
    }
};
using Kinds = testing::Types<float, double, zyn_c, zyn_z>;
TYPED_TEST_SUITE(Packers, Kinds);

TYPED_TEST(Packers, PutGroupsOfRowsSideBySide)
{
    using T = TypeParam;
    using R = Real<T>;
    // Rows per group, 32 bytes' worth: 8 for float, 4 for double.
    constexpr int height = 32 / sizeof(T);
    const T alpha = number<T>(-2, 1);
    const Index ld = 25;
    const auto a = this->matrix(ld * ld);
    for (int op = 0; auto copy : Routines<T>::copy_a) {
        for (Index rows = 1; rows < 20; ++rows)
            for (Index depth : {1, 4, 9}) {
                std::vector<R> expected;
                for (Index i = 0, width; i < rows; i += width) {
                    const Index left = rows - i;
                    // Double rounds the rest up to 2 or 4 rows: 7 rows make two groups of 4, the
                    // second with one row of zeros, and 5 rows make a group of 4 and one of 2. For
                    // the other types a width of 0 ends the loop, which could not advance
                    // otherwise.
                    width = left >= height ? height : !this->narrow_rest ? 0 : left == 3 ? 4 : 2;
                    if (width == 0) break;
                    // The depth is filled up to a multiple of 4: 1 becomes 4, and 9 becomes 12.
                    for (Index p = 0; p < (depth + 3) / 4 * 4; ++p)
                        for (int part = 0; part < this->parts; ++part)
                            for (Index r = 0; r < width; ++r) {
                                // A missing row is alpha times 0, which is -0 for double as alpha
                                // is -2. The filling beyond depth is +0 instead.
                                const T x = alpha * (r < left ? this->element(op, a, ld, i + r, p) : T());
                                expected.push_back(p >= depth ? 0 : part == 0 ? zyn::real(x) : zyn::imag(x));
                            }
                }
                Guarded<T> packed(expected.size() / this->parts);
                copy(&rows, &depth, a.data(), &ld, packed.data(), &alpha);
                const auto* values = reinterpret_cast<const R*>(packed.data());
                for (std::size_t i = 0; i < expected.size(); ++i) {
                    ASSERT_EQ(values[i], expected[i]) << op << ": " << rows << " x " << depth << ", " << i;
                    // ASSERT_EQ takes -0 and +0 as equal, so the sign needs a check of its own.
                    ASSERT_EQ(std::signbit(values[i]), std::signbit(expected[i]));
                }
            }
        ++op;
    }
}

TYPED_TEST(Packers, PutPanelsOfColumnsSideBySide)
{
    using T = TypeParam;
    const Index ld = 12;
    const auto b = this->matrix(ld * ld);
    for (int op = 0; auto copy : Routines<T>::copy_b) {
        for (Index columns = 1; columns < 9; ++columns)
            for (Index depth : {1, 4, 9}) {
                std::vector<T> expected;
                for (Index j = 0, width; j < columns; j += width) {
                    // A narrower last panel keeps its width and is not filled up: for double, 7
                    // columns make a panel of 4 and one of 3. Depth is still rounded up, so 7
                    // columns of depth 9 take 12 * 7 = 84 elements.
                    width = std::min<Index>(columns - j, 4);
                    if (width < 4 && !this->narrow_rest) break;
                    for (Index p = 0; p < (depth + 3) / 4 * 4; ++p)
                        for (Index q = 0; q < width; ++q)
                            expected.push_back(p < depth ? this->element(op, b, ld, p, j + q) : T());
                }
                Guarded<T> packed(expected.size());
                copy(&depth, &columns, b.data(), &ld, packed.data());
                ASSERT_TRUE(std::equal(expected.begin(), expected.end(), packed.begin()))
                    << op << ": " << depth << " x " << columns;
            }
        ++op;
    }
}

TYPED_TEST(Packers, ScaleC)
{
    using T = TypeParam;
    const Index m = 5, n = 3, ldc = 6;
    const auto c = this->matrix(ldc * n);
    for (T beta : {number<T>(1), number<T>(-2, 3), T()}) {
        Guarded<T> scaled(ldc * n);
        std::copy(c.begin(), c.end(), scaled.begin());
        // With beta = 0 the NaN has to become 0, so C must be overwritten and not multiplied.
        if (beta == T()) scaled[0] = number<T>(NAN, NAN);
        Routines<T>::scale(&m, &n, &beta, scaled.data(), &ldc);
        // Every sixth element lies below the m = 5 rows of its column and must stay as it was.
        for (Index i = 0; i < ldc * n; ++i) EXPECT_EQ(scaled[i], i % ldc < m ? beta * c[i] : c[i]);
    }
}

TEST(EmptyProducts, ReadNoArgumentButTheSizes)
{
    const int64_t none = 0, some = 3;
    // C is 3 x 0 here, and even the pointer to the inner size is null. The scaling below has the
    // other size 0.
    zyn_blas_xdgemm(nullptr, nullptr, &some, &none, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr, nullptr,
                    nullptr, nullptr);
    zyn_blas_dgemm_mscale(&none, &some, nullptr, nullptr, nullptr);
}

/// Single precision changes the sign of an imaginary 0, double precision subtracts from 0.
TEST(ComplexPackers, ConjugateAZero)
{
    // Four columns make a full panel, the narrowest one that the complex packers are expected to
    // write. A depth of 1 is filled up to 4, hence the room for 16 elements.
    const int64_t depth = 1, columns = 4, ld = 4;
    const zyn_c c[4] = {{1, 0}, {1, -0.f}};
    const zyn_z z[4] = {{1, 0}, {1, -0.}};
    zyn_c packed_c[16];
    zyn_z packed_z[16];
    zyn_blas_cgemm_copybc(&depth, &columns, c, &ld, packed_c);
    zyn_blas_zgemm_copybc(&depth, &columns, z, &ld, packed_z);
    EXPECT_TRUE(std::signbit(packed_c[0].im) && !std::signbit(packed_c[1].im));
    // 0 - 0 and 0 - (-0) are both +0, while a change of sign turns 0 into -0 and -0 into 0.
    EXPECT_TRUE(!std::signbit(packed_z[0].im) && !std::signbit(packed_z[1].im));
}

}  // namespace
