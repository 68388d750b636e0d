// Transforms put together from the routines for threads of a caller's own, each step in two shares: what the compute
// entries give, to the bit.
//
// Rows have five numbers that add up to 0. The first column of their half spectra is a spectrum of real numbers, for
// which there is no such routine: so it is 0.
#include "reference.h"

using namespace reference;

namespace {

using Numbers = std::vector<double>;
// Variables, because the routines take strides and counts by address; `last` is the index of the
// third dimension.
constexpr int64_t one = 1, three = 3, five = 5, six = 6, last = 2;

/// Twelve rows of five elements, each of so many equal numbers, and a gap.
Numbers signal(int parts, int gap)
{
    // Row 3 has a = 4 and b = 2, so 4, -2, 4, -4, -2, which add up to 0. With two parts a value
    // fills both halves of a complex element. A gap of 1 gives five real numbers the sixth place
    // that their 5/2 + 1 = 3 complex elements need.
    Numbers x;
    for (int i = 0; i < 12; ++i) {
        const double a = i % 5 + 1, b = i * i % 7;
        for (const double value : {a, -b, 2 * b, -a, -b}) x.insert(x.end(), parts, value);
        x.insert(x.end(), gap, 0);
    }
    return x;
}

/// One transform of x, done by its compute entry and waiting to be done in shares.
struct Shared {
    // The order of the members matters: `in` and `out` are set from `x` and `y`, which must exist
    // by then. They point into these vectors, so a copy of the struct would still refer to the
    // first one's data. An empty `y` stands for in place.
    zyn::dft::Descriptor d;
    Numbers x, y, expected;
    double *in = x.data(), *out = y.empty() ? in : y.data();

    Shared(int domain, const Sizes& lengths, bool in_place, int64_t in_row, int64_t out_row, bool forward, Numbers data,
           uint32_t half_spectra = ZYN_DFT_COMPLEX_COMPLEX)
        : d(create<double>(domain, lengths)), x(data), y(in_place ? 0 : x.size())
    {
        d->placement = in_place ? ZYN_DFT_IN_PLACE : ZYN_DFT_NOT_IN_PLACE;
        d->conjugate_even_storage = half_spectra;
        // Steps between rows and planes: lengths 5, 4, 3 with rows 6 apart give strides of 6 and
        // 24. Dimension 0 keeps its 1.
        for (int64_t k = 1, rows = 1; k < d->rank; rows *= lengths[k++]) {
            d[k].input_stride = in_row * rows;
            d[k].output_stride = out_row * rows;
        }
        zyn_dft_record* handle = d;
        EXPECT_EQ(zyn_dft_commit_descriptor_core(&handle, 0), 0);
        // The compute entry works on this copy, so `x` is still untransformed when the shares
        // begin.
        expected = in_place ? x : y;
        EXPECT_EQ((forward ? d->compute_forward : d->compute_backward)(d, in_place ? expected.data() : in,
                                                                       expected.data(), nullptr, nullptr),
                  0);
    }
    /// share(first, count) gives back a status.
    template <class Share>
    void step(int64_t total, Share share)
    {
        // Odd totals give uneven shares, 3 as 1 and 2. Both end before the next step starts, which
        // needs the whole of this one.
        EXPECT_EQ(share(0, total / 2), 0);
        EXPECT_EQ(share(total / 2, total - total / 2), 0);
    }
    /// Calls a routine for lines, which leaves its status behind.
    template <class Routine, class... Arguments>
    int lines(Routine routine, zyn_dft_kernel* kernel, Arguments... arguments)
    {
        // Not 0, so a routine that returns without storing a status fails.
        int32_t status = -1;
        routine(arguments..., kernel, d, &status, nullptr);
        return status;
    }
    void check() const { EXPECT_EQ(y.empty() ? x : y, expected); }
};

TEST(Shares, OfPlanes)
{
    for (const bool in_place : {true, false}) {
        Shared c(ZYN_DFT_COMPLEX, {5, 4}, in_place, 5, 5, true, signal(2, 0));
        // Rows first, then columns, which work within `out` in both cases. Starts are counted in
        // doubles: ten to a row, two to a column.
        c.step(4, [&](int64_t first, int64_t count) {
            double *from = c.in + 10 * first, *to = c.out + 10 * first;
            zyn_dft_kernel* kernel = c.d->kernel_forward_z;
            return in_place ? c.lines(zyn_dft_z2_c_dft, kernel, to, &one, &five, &count)
                            : c.lines(zyn_dft_z2_c_out_dft, kernel, from, to, &one, &five, &one, &five, &count);
        });
        c.step(5, [&](int64_t first, int64_t count) {
            return c.lines(zyn_dft_z2_r_dft, c.d[1].kernel_forward_z, c.out + 2 * first, &one, &five, &count);
        });
        c.check();

        Shared r(ZYN_DFT_REAL, {5, 4}, in_place, 6, 3, true, signal(1, 1));
        // Six doubles make a row on both sides: five numbers and the gap, or three complex
        // elements. Strides are counted in elements of their side, hence 6 and 3.
        r.step(4, [&](int64_t first, int64_t count) {
            return r.lines(zyn_dft_ddz2_c_out_dft, r.d->kernel_forward_d, r.in + 6 * first, r.out + 6 * first, &one,
                           &six, &one, &three, &count);
        });
        r.step(3, [&](int64_t first, int64_t count) {
            return r.lines(zyn_dft_z2_r_dft, r.d[1].kernel_forward_z, r.out + 2 * first, &one, &three, &count);
        });
        r.check();

        Shared b(ZYN_DFT_REAL, {5, 4}, in_place, 3, 6, false, r.expected);
        // The way back takes columns before rows. Two of the three columns are done, 1 and 2, as
        // the first is 0 and `out` already has that.
        b.step(2, [&](int64_t first, int64_t count) {
            // Behind R0, and in place behind R0, 0
            double *from = b.in + 2 + 2 * first, *to = b.out + 1 + in_place + 2 * first;
            return b.lines(zyn_dft_zzd2_r_out_dft, b.d[1].kernel_backward_z, from, to, &count);
        });
        b.step(4, [&](int64_t first, int64_t count) {
            return b.lines(zyn_dft_zzd2_c_dft, b.d->kernel_backward_d, b.out + 6 * first, &one, &six, &count);
        });
        b.check();
    }
}

TEST(Shares, OfPackedPlanes)
{
    for (const bool in_place : {true, false}) {
        Numbers rows = signal(1, 1);
        // Keeps the 4·6 = 24 numbers of the plane. The whole array is copied to `out` below, while
        // out of place the expected result has zeros behind the plane, so further rows would fail
        // the comparison.
        std::fill(rows.begin() + 24, rows.end(), 0);
        Shared r(ZYN_DFT_REAL, {5, 4}, in_place, 6, 6, true, rows, ZYN_DFT_COMPLEX_REAL);
        // The routines of both steps get a single array, so out of place the input has to be moved
        // there first.
        std::copy(rows.begin(), rows.end(), r.out);
        r.step(4, [&](int64_t first, int64_t count) {
            return r.lines(zyn_dft_dz2_c_dft, r.d->kernel_forward_d, r.out + 6 * first, &one, &six, &count);
        });
        // The columns step by 6 real numbers here, not by 3 complex elements as in the planes
        // above.
        r.step(2, [&](int64_t first, int64_t count) {
            return r.lines(zyn_dft_dz2_r_dft, r.d[1].kernel_forward_z, r.out + 2 + 2 * first, &one, &six, &count);
        });
        r.check();

        Shared b(ZYN_DFT_REAL, {5, 4}, in_place, 6, 6, false, r.expected, ZYN_DFT_COMPLEX_REAL);
        b.step(2, [&](int64_t first, int64_t count) {
            double *from = b.in + 2 + 2 * first, *to = b.out + 1 + in_place + 2 * first;
            zyn_dft_kernel* kernel = b.d[1].kernel_backward_z;
            return in_place ? b.lines(zyn_dft_zd2_r_dft, kernel, to, &one, &six, &count)
                            : b.lines(zyn_dft_zd2_r_out_dft, kernel, from, to, &count);
        });
        b.step(4, [&](int64_t first, int64_t count) {
            return b.lines(zyn_dft_zd2_c_dft, b.d->kernel_backward_d, b.out + 6 * first, &one, &six, &count);
        });
        b.check();
    }
}

TEST(Shares, RowsOfTwoNumbersHaveNoInnerColumns)
{
    // Half spectra of two numbers have 2/2 + 1 = 2 columns, both of real numbers, so none is left
    // for these routines. They get null for the data and must still store the status 0.
    Shared c(ZYN_DFT_REAL, {2, 4}, true, 2, 4, false, Numbers(16));
    zyn_dft_kernel* kernel = c.d[1].kernel_backward_z;
    for (const auto routine : {zyn_dft_dz2_r_dft, zyn_dft_zd2_r_dft})
        EXPECT_EQ(c.lines(routine, kernel, nullptr, &one, &six, &one), 0);
    for (const auto routine : {zyn_dft_zd2_r_out_dft, zyn_dft_zzd2_r_out_dft})
        EXPECT_EQ(c.lines(routine, kernel, nullptr, nullptr, &one), 0);
}

TEST(Shares, OfThreeDimensions)
{
    for (const bool in_place : {true, false}) {
        Shared c(ZYN_DFT_COMPLEX, {5, 4, 3}, in_place, 5, 5, true, signal(2, 0));
        zyn_dft_kernel *rows = c.d->kernel_forward_z, *columns = c.d[1].kernel_forward_z;
        // A share here is whole planes, 4 rows of 10 doubles = 40, with rows and columns both
        // done. The next step goes through the third dimension and is shared out by rows, so it
        // needs all three planes.
        c.step(3, [&](int64_t first, int64_t count) {
            double *from = c.in + 40 * first, *to = c.out + 40 * first;
            return in_place ? zyn_dft_z2_nd_par(to, &count, rows, columns, c.d, nullptr)
                            : zyn_dft_z2_nd_out_par(from, to, &count, rows, columns, c.d, nullptr);
        });
        c.step(4, [&](int64_t first, int64_t count) {
            return (in_place ? zyn_dft_z1_nd_par : zyn_dft_z1_nd_out_par)(c.out + 10 * first, &count, &last, c.d,
                                                                          c.d[2].kernel_forward_z, c.d + 2, nullptr);
        });
        c.check();

        Shared r(ZYN_DFT_REAL, {5, 4, 3}, in_place, 6, 3, true, signal(1, 1));
        r.step(3, [&](int64_t first, int64_t count) {
            return zyn_dft_ddz2_nd_out_par(r.in + 24 * first, r.out + 24 * first, &count, nullptr, nullptr, r.d,
                                           nullptr);
        });
        r.step(4, [&](int64_t first, int64_t count) {
            return zyn_dft_ddz1_nd_out_par(r.out + 6 * first, &count, &last, r.d, r.d[2].kernel_forward_z, r.d + 2,
                                           nullptr);
        });
        r.check();

        Shared b(ZYN_DFT_REAL, {5, 4, 3}, in_place, 3, 6, false, r.expected);
        Numbers buffer(in_place ? 0 : 72);
        // Out of place the third dimension is done into a buffer of 3·4·6 = 72 numbers, and the
        // planes go from there to `out`.
        double* const middle = in_place ? b.in : buffer.data();
        b.step(4, [&](int64_t first, int64_t count) {
            return zyn_dft_zzd1_nd_out_par(b.in + 6 * first, middle + 6 * first, &count, b.d[2].kernel_backward_z, b.d,
                                           nullptr);
        });
        b.step(3, [&](int64_t first, int64_t count) {
            return zyn_dft_zzd2_nd_out_par(middle + 24 * first, b.out + 24 * first, &count, b.d, nullptr, nullptr);
        });
        b.check();
    }
}

}  // namespace
