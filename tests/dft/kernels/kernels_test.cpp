/*
 * Calls the complex and real kernels directly, without a commit of a descriptor. A Dimension
 * carries the scales, the packed format and, where a test needs it, a plan that the test puts in
 * itself; run and in_place pass guarded arrays to a kernel and return what it wrote. Accuracy is
 * judged against PlainSum, while placements, alignments and directions are compared with each
 * other exactly. A length without a kernel has to give an empty KernelPair.
 */
#include "dft/kernels/kernels.h"

#include <cstring>
#include <limits>

#include "dft/engine/plain_sum.h"
#include "record.h"
#include "support/guarded.h"

namespace {

using namespace zyn::dft;
using testing_support::Dimension;
using testing_support::Exact;
using testing_support::Guarded;
using testing_support::PlainSum;
using testing_support::random_values;
using zyn::Index;

// Clears the lowest set bit: 8 & 7 is 0, but 12 & 11 is 8. It also holds for 0, which no caller
// passes.
constexpr bool is_power_of_two(Index n) { return (n & (n - 1)) == 0; }

/// A complex line from one array to another. Offsets count numbers from an aligned address.
template <class T>
std::vector<T> run(zyn_dft_kernel* kernel, const zyn_dft_record& dimension, const std::vector<T>& x, int offset = 0)
{
    // Only the output moves by the offset; the input stays aligned.
    Guarded<T> in(x.size()), out(x.size(), offset);
    std::copy(x.begin(), x.end(), in.begin());
    EXPECT_EQ(kernel(in.data(), out.data(), &dimension, nullptr), ZYN_DFT_SUCCESS);
    EXPECT_TRUE(std::equal(x.begin(), x.end(), in.begin())) << "the input changed";
    return {out.begin(), out.end()};
}

template <class T>
std::vector<T> in_place(zyn_dft_kernel* kernel, const zyn_dft_record& dimension, const std::vector<T>& x)
{
    Guarded<T> data(x.size());
    std::copy(x.begin(), x.end(), data.begin());
    // The same address for input and output is what makes the call in place.
    EXPECT_EQ(kernel(data.data(), data.data(), &dimension, nullptr), ZYN_DFT_SUCCESS);
    return {data.begin(), data.end()};
}

template <class T>
std::vector<T> interleaved(const std::vector<Exact>& x)
{
    std::vector<T> parts;
    // The cast to T may round, while PlainSum gets the values as they were, so the error bounds
    // have to cover this as well.
    for (const Exact& value : x) parts.insert(parts.end(), {T(value.real()), T(value.imag())});
    return parts;
}

/// Value k takes the place of value n - k.
template <class T>
std::vector<T> reversed(std::vector<T> x)
{
    // Both indices count parts, two for each value. Value 0 stays, and so does the middle one of
    // an even length: for n = 4 values 1 and 3 change places, then a and b meet at 4.
    for (std::size_t a = 2, b = x.size() - 2; a < b; a += 2, b -= 2) std::swap_ranges(&x[a], &x[a] + 2, &x[b]);
    return x;
}
template <class T>
std::vector<T> conjugate(std::vector<T> x)
{
    // Imaginary parts stand at the odd places.
    for (std::size_t i = 1; i < x.size(); i += 2) x[i] = -x[i];
    return x;
}

template <class T>
void check_complex_length(Index n)
{
    SCOPED_TRACE(n);
    // Unequal scales show whether each direction takes its own.
    Dimension<T> dimension(n, 0.75, 1);
    std::unique_ptr<Plan<T>> plan;
    ASSERT_EQ(Plan<T>::commit(plan, Data::complex, n), success);
    // The dimension holds a bare pointer, so the unique_ptr has to outlive the kernel calls below.
    dimension.*Fields<T>::plan[0] = plan.get();
    const KernelPair kernels = complex_kernels<T>(n);
    ASSERT_TRUE(kernels);

    const auto values = random_values(n, n);
    const std::vector<T> x = interleaved<T>(values);
    for (const bool forward : {true, false}) {
        zyn_dft_kernel* const kernel = forward ? kernels.forward : kernels.backward;
        const std::vector<T> y = run(kernel, dimension, x);
        const PlainSum expected(values, forward);
        const T factor = forward ? 0.75 : 1;
        for (Index k = 0; k < n; ++k) {
            const Exact difference = Exact(y[2 * k], y[2 * k + 1]) - Exact(factor) * expected(k);
            EXPECT_LT(std::abs(difference), 10 * std::numeric_limits<T>::epsilon() * std::sqrt(n)) << "X" << k;
        }
        EXPECT_EQ(in_place(kernel, dimension, x), y);

        // Beside 16-byte boundaries only the plan takes lengths other than powers of two.
        std::vector<T> apart = y;
        if (!is_power_of_two(n)) {
            // The plan knows nothing of the scale, so the factor is put on afterwards. For powers
            // of two `apart` remains y: their kernels must give equal results at both addresses.
            plan->complex(forward ? Direction::forward : Direction::backward, x.data(), apart.data());
            for (T& part : apart) part *= factor;
        }
        EXPECT_EQ(run(kernel, dimension, x, 1), apart);
    }

    // The relations between the directions, bit for bit.
    dimension.*Fields<T>::scale[0] = 1;
    // In exact arithmetic all three relations hold for every length, but they can round
    // differently. Each branch therefore fixes how the backward kernel of that length is built on
    // the forward one, and changing only one of the two kernels can break the equality.
    const std::vector<T> backward = run(kernels.backward, dimension, x);
    if (n == 64 || n == 1024)
        EXPECT_EQ(backward, conjugate(run(kernels.forward, dimension, conjugate(x))));
    else if (n == 256)
        EXPECT_EQ(backward, run(kernels.forward, dimension, reversed(x)));
    else
        EXPECT_EQ(backward, reversed(run(kernels.forward, dimension, x)));
}

TEST(Kernels, TransformComplexLinesOfTheirLength)
{
    // In double there is a kernel for every length from 2 to 64, then for powers of two up to
    // 1024. The lengths just outside must have none, and in float 8 already has none.
    for (Index n = 2; n <= 64; ++n) check_complex_length<double>(n);
    for (const Index n : {128, 256, 512, 1024}) check_complex_length<double>(n);
    for (const Index n : {2, 4}) check_complex_length<float>(n);
    for (const Index n : {0, 1, 65, 2048}) EXPECT_FALSE(complex_kernels<double>(n)) << n;
    EXPECT_FALSE(complex_kernels<float>(8));
}

TEST(Kernels, CancelExactly)
{
    // A value at x[0] reaches every result as it is, also through the convolutions behind the prime lengths.
    for (const Index n : {3, 9, 13, 24, 43, 50, 59, 61, 63}) {
        // No plan is set here or below: run writes to an aligned address, where the kernels do
        // without one.
        Dimension<double> dimension(n);
        std::vector<double> x(2 * n), expected;
        x[0] = 1.1, x[1] = -0.7;
        // The transform of a lone first value is that value at every k. The comparison is exact,
        // so not even a last bit may be lost on the way.
        for (Index k = 0; k < n; ++k) expected.insert(expected.end(), {1.1, -0.7});
        EXPECT_EQ(run(complex_kernels<double>(n).forward, dimension, x), expected) << n;
    }
    // Equal values leave nothing but their sum.
    for (const Index n : {8, 16, 32, 60, 64, 128}) {
        Dimension<double> dimension(n);
        std::vector<double> x(2 * n, 1.1), expected(2 * n);
        const std::vector<double> y = run(complex_kernels<double>(n).backward, dimension, x);
        // The sum itself may round, so its two parts are taken from the result and the first is
        // checked separately. All other parts must be exactly 0.
        std::copy_n(y.begin(), 2, expected.begin());
        EXPECT_EQ(y, expected) << n;
        // At n = 128 the sum is near 140.8, where doubles lie about 2.8e-14 apart, so the bound
        // allows three such steps.
        EXPECT_NEAR(y[0], 1.1 * n, 1e-13);
    }
}

TEST(Kernels, ScaleShortLinesFirst)
{
    // The order is visible in the bits: 0.1 * 1 - 0.1 * 3 gives -0.20000000000000004, while 0.1 *
    // (1 - 3) gives -0.2.
    Dimension<double> two(2, 0.1);
    const std::vector<double> x = {1, 2, 3, 4};
    EXPECT_EQ(run(complex_kernels<double>(2).forward, two, x),
              (std::vector<double>{0.1 * 1 + 0.1 * 3, 0.1 * 2 + 0.1 * 4, 0.1 * 1 - 0.1 * 3, 0.1 * 2 - 0.1 * 4}));
}

template <class T>
class RealKernels : public testing::Test {
};
using Precisions = testing::Types<float, double>;
TYPED_TEST_SUITE(RealKernels, Precisions);

// Settings of a dimension with the orders they must lead to: `written` for the output of the
// forward kernel, `read` for the input of the backward one. The two can differ, as for the CCS
// format with rows.
struct Format {
    std::uint32_t packed_format, storage;
    bool rows;  // of several dimensions that go to another array
    PackedOrder written, read;
};
constexpr Format formats[] = {
    {ZYN_DFT_PACKED_CCS, ZYN_DFT_COMPLEX_REAL, false, PackedOrder::ccs, PackedOrder::ccs},
    {ZYN_DFT_PACKED_CCS, ZYN_DFT_COMPLEX_REAL, true, PackedOrder::ccs, PackedOrder::native},
    {ZYN_DFT_PACKED_NYQ_LAST, ZYN_DFT_COMPLEX_REAL, false, PackedOrder::nyquist_last, PackedOrder::nyquist_last},
    {ZYN_DFT_PACKED_NYQ_SECOND, ZYN_DFT_COMPLEX_REAL, true, PackedOrder::native, PackedOrder::native},
    // Half a spectrum of complex values, whatever format was set behind that.
    {ZYN_DFT_PACKED_COMPLEX, ZYN_DFT_COMPLEX_COMPLEX, false, PackedOrder::ccs, PackedOrder::ccs},
    {ZYN_DFT_PACKED_NYQ_LAST, ZYN_DFT_COMPLEX_COMPLEX, false, PackedOrder::ccs, PackedOrder::ccs},
};

/// Half the spectrum of n numbers; `zero` stands where it is zero by definition.
template <class T>
std::vector<T> packed(PackedOrder order, const std::vector<Exact>& x, T zero)
{
    const int n = static_cast<int>(x.size());
    // The order decides where the middle value and the others go; value 0 comes first in each.
    // Slots for the imaginary parts of values 0 and n / 2, if the order has them, keep `zero`.
    const PackedPlaces places(order, n);
    std::vector<T> all(packed_size(order, n), zero);
    all[0] = x[0].real();
    all[places.middle] = x[n / 2].real();
    // For n = 8 this fills six numbers from places.others on, and for n = 2 none.
    for (int k = 1; k < n / 2; ++k) {
        all[places.others + 2 * k - 2] = x[k].real();
        all[places.others + 2 * k - 1] = x[k].imag();
    }
    return all;
}

TYPED_TEST(RealKernels, TransformHalfSpectraInEveryOrder)
{
    using T = TypeParam;
    for (const int n : {2, 4, 8, 16, 32, 64})
        for (const Format& format : formats) {
            SCOPED_TRACE(testing::Message() << n << " numbers, format " << format.packed_format);
            Dimension<T> dimension(n, 0.75, 0.5);
            dimension.packed_format = format.packed_format;
            dimension.conjugate_even_storage = format.storage;
            if (format.rows) dimension.rank = 2, dimension.placement = ZYN_DFT_NOT_IN_PLACE;
            const KernelPair kernels = real_kernels<T>(n);

            std::vector<Exact> x = random_values(n, n), spectrum(n);
            // Real input makes the spectrum conjugate even, so half of it says everything.
            for (Exact& value : x) value.imag(0);
            const PlainSum sum(x, true);
            for (int k = 0; k < n; ++k) spectrum[k] = sum(k);
            const double tolerance = 20 * n * std::numeric_limits<T>::epsilon();
            const auto expect = [&](const Guarded<T>& got, const std::vector<T>& values, double factor) {
                for (std::size_t i = 0; i < values.size(); ++i) EXPECT_NEAR(got[i], factor * values[i], tolerance) << i;
            };

            const std::vector<T> half = packed<T>(format.written, spectrum, 0);
            // `both` is sized for the spectrum, which can be longer than the n numbers put in. It
            // is aligned while `in` and `out` are not, so the comparison below covers alignment as
            // well as placement.
            Guarded<T> in(n, 1), out(half.size(), 1), both(half.size());
            for (int j = 0; j < n; ++j) in[j] = both[j] = x[j].real();
            EXPECT_EQ(kernels.forward(in.data(), out.data(), &dimension, nullptr), ZYN_DFT_SUCCESS);
            expect(out, half, 0.75);
            EXPECT_EQ(kernels.forward(both.data(), both.data(), &dimension, nullptr), ZYN_DFT_SUCCESS);
            EXPECT_EQ(std::memcmp(both.data(), out.data(), half.size() * sizeof(T)), 0) << "in place";

            // NaN stands where the value is zero by definition: a kernel that used such a slot
            // would carry it into the results.
            const std::vector<T> given = packed<T>(format.read, spectrum, std::numeric_limits<T>::quiet_NaN());
            Guarded<T> from(given.size(), 1), back(n, 1), same(given.size());
            std::copy(given.begin(), given.end(), from.begin());
            std::copy(given.begin(), given.end(), same.begin());
            EXPECT_EQ(kernels.backward(from.data(), back.data(), &dimension, nullptr), ZYN_DFT_SUCCESS);
            // Forward and backward without scales multiply by n. The spectrum given here is
            // unscaled, so with 0.5 a line of 8 comes back four times as large.
            expect(back, std::vector<T>(in.begin(), in.end()), 0.5 * n);
            EXPECT_EQ(kernels.backward(same.data(), same.data(), &dimension, nullptr), ZYN_DFT_SUCCESS);
            // Only the first n numbers are results; what remains of the spectrum behind them does
            // not count.
            EXPECT_EQ(std::memcmp(same.data(), back.data(), n * sizeof(T)), 0) << "in place";

            // What vanishes is +0.
            for (int j = 0; j < n; ++j) in[j] = j == 0;
            // A lone 1 at the start has the spectrum 1 everywhere, so all imaginary parts vanish.
            // The sign bit is tested because -0 == +0 would hide a wrong sign.
            kernels.forward(in.data(), out.data(), &dimension, nullptr);
            for (const T value : out) EXPECT_FALSE(std::signbit(value));
        }
    EXPECT_FALSE(real_kernels<T>(12));
    EXPECT_FALSE(real_kernels<T>(128));
}

}  // namespace
