// Descriptors: settings, commits, refusals, and what the commit's choices must not change.
#include "dft/descriptor/descriptor.h"

#include <array>
#include <cstring>
#include <optional>
#include <thread>

#include "dft/descriptor/long_transform.h"
#include "reference.h"
#include "support/without_memory.h"

using namespace reference;
using namespace zyn::dft;

namespace {

TEST(Descriptor, StartsContiguousInPlaceAndUnscaled)
{
    const Descriptor d = create<double>(ZYN_DFT_COMPLEX, {8, 5, 3});
    // `length_product` runs up to its own dimension, 8·5 = 40 and 8·5·3 = 120, but the first
    // record holds the product of the whole shape. `ce_length` halves dimension 0 alone, 8/2 + 1 =
    // 5, which makes the half products 5·5 = 25 and 5·5·3 = 75. The logarithms are rounded down: 5
    // gives 2 and 3 gives 1.
    const int64_t strides[] = {1, 8, 40}, halves[] = {5, 5, 3}, products[] = {120, 40, 120}, logs[] = {3, 2, 1};
    const int64_t half_products[] = {75, 25, 75};
    for (int k = 0; k < 3; ++k) {
        EXPECT_EQ(d[k].input_stride, strides[k]);
        EXPECT_EQ(d[k].output_stride, strides[k]);
        EXPECT_EQ(d[k].ce_length, halves[k]);
        EXPECT_EQ(d[k].length_product, products[k]);
        EXPECT_EQ(d[k].ce_length_product, half_products[k]);
        EXPECT_EQ(d[k].log2_length, logs[k]);
        EXPECT_EQ(d[k].max_length, 8);
        EXPECT_EQ(d[k].next, k < 2 ? &d[k + 1] : nullptr);
        EXPECT_EQ(d[k].prev, k > 0 ? &d[k - 1] : nullptr);
        EXPECT_STREQ(reinterpret_cast<const char*>(&d[k].magic), "DFT");
    }
    EXPECT_EQ(d->forward_scale_d, 1);
    EXPECT_EQ(d->placement, ZYN_DFT_IN_PLACE);
    EXPECT_EQ(d->compute_forward, nullptr);
}

TEST(Descriptor, RefusesShapesItCannotHold)
{
    const int64_t lengths[] = {2, 2, 2, 2, 2, 2, 2, 2}, none[] = {4, 0};
    zyn_dft_record* d = nullptr;
    const auto create = [&](int32_t domain, int64_t rank, const int64_t* n) {
        return zyn_dft_create_descriptor_md(&d, ZYN_DFT_DOUBLE, domain, rank, n);
    };
    EXPECT_EQ(create(ZYN_DFT_COMPLEX, 8, lengths), ZYN_DFT_BAD_ARGUMENT);
    EXPECT_EQ(create(ZYN_DFT_COMPLEX, 0, lengths), ZYN_DFT_BAD_ARGUMENT);
    EXPECT_EQ(create(ZYN_DFT_COMPLEX, 2, none), ZYN_DFT_BAD_ARGUMENT);
    // Real data get the answer for rank 4 at rank 8 too, where complex data get a bad argument.
    for (const int64_t rank : {4, 8}) EXPECT_EQ(create(ZYN_DFT_REAL, rank, lengths), ZYN_DFT_UNIMPLEMENTED);
    EXPECT_EQ(zyn_dft_create_descriptor_md(&d, ZYN_DFT_REAL, ZYN_DFT_DOUBLE, 1, lengths), ZYN_DFT_BAD_ARGUMENT);
    // None of the refusals may leave a handle behind: `d` is still the null it began as.
    EXPECT_EQ(d, nullptr);
}

/// What a commit answers after `set` has changed a new descriptor.
template <class Set>
int commit_after(int domain, const Sizes& lengths, Set set)
{
    const Descriptor d = create<double>(domain, lengths);
    set(*d);
    zyn_dft_record* handle = d;
    const int status = zyn_dft_commit_descriptor_core(&handle, 0);
    // A refusal has to leave the record uncommitted and without a forward entry, so that a caller
    // cannot run a plan that was not finished.
    EXPECT_EQ(d->status, status ? ZYN_DFT_UNCOMMITTED : ZYN_DFT_COMMITTED);
    EXPECT_EQ(d->compute_forward == nullptr, status != 0);
    return status;
}

TEST(Commit, RefusesWhatNothingServes)
{
    const auto split = [](zyn_dft_record& d) { d.complex_storage = ZYN_DFT_REAL_REAL; };
    const auto scrambled = [&](zyn_dft_record& d) { split(d), d.ordering = ZYN_DFT_BACKWARD_SCRAMBLED; };
    const auto complex_format = [](zyn_dft_record& d) { d.packed_format = ZYN_DFT_PACKED_COMPLEX; };
    EXPECT_EQ(commit_after(ZYN_DFT_COMPLEX, {8}, split), 0);
    EXPECT_EQ(commit_after(ZYN_DFT_COMPLEX, {8}, scrambled), ZYN_DFT_UNIMPLEMENTED);
    EXPECT_EQ(commit_after(ZYN_DFT_REAL, {8}, complex_format), ZYN_DFT_UNIMPLEMENTED);
    EXPECT_EQ(commit_after(ZYN_DFT_REAL, {2, 2, 2}, [](zyn_dft_record&) {}), ZYN_DFT_UNIMPLEMENTED);
    EXPECT_EQ(commit_after(ZYN_DFT_COMPLEX, {(1 << 25) + 1, 1}, [](zyn_dft_record&) {}), ZYN_DFT_TOO_LONG);
    // Declared out here so that the refusal of memory outlives the lambda that starts it and is
    // still on during the commit. It starts after the descriptor has been created, which needs
    // memory itself, and lasts to the end of the test, so a later commit here would run without
    // memory too.
    std::optional<testing_support::WithoutMemory> refusal;
    EXPECT_EQ(commit_after(ZYN_DFT_COMPLEX, {(1 << 25) + 1}, [&](zyn_dft_record&) { refusal.emplace(); }),
              ZYN_DFT_NO_MEMORY);
}

TEST(Commit, FollowsChangedSettings)
{
    // A single transform takes a short cut that must not outlast it.
    Descriptor d = create<double>(ZYN_DFT_COMPLEX, {4});
    zyn_dft_record* handle = d;
    const std::vector<Complex> ones(12, 1);
    const auto starts = [&] {
        std::vector<Complex> x = ones;
        EXPECT_EQ(zyn_dft_commit_descriptor_core(&handle, 0), 0);
        EXPECT_EQ(d->compute_forward(d, x.data(), nullptr, nullptr, nullptr), 0);
        // Elements 0, 4 and 8 are where three transforms of length 4 would begin. Four ones sum to
        // 4 there; a transform that is not done leaves its 1.
        return std::array{x[0].real(), x[4].real(), x[8].real()};
    };
    EXPECT_EQ(starts(), (std::array{4.0, 1.0, 1.0}));
    d->number_of_transforms = 3;
    d->input_distance = 4;
    EXPECT_EQ(starts(), (std::array{4.0, 4.0, 4.0}));
    d->user_threads = 2;
    EXPECT_EQ(starts(), (std::array{4.0, 4.0, 4.0}));
    // Back to one transform, with the distance and `user_threads` still set: the second and third
    // group must be left alone again.
    d->number_of_transforms = 1;
    EXPECT_EQ(starts(), (std::array{4.0, 1.0, 1.0}));
}

TEST(Commit, TakesTheThreadsThatDataAreWorth)
{
    const auto threads = [](const Sizes& lengths, int64_t count, bool limit) {
        const Descriptor d = create<double>(ZYN_DFT_COMPLEX, lengths);
        d->threads = 8;
        d->number_of_transforms = count;
        d->input_distance = d->length_product;
        zyn_dft_record* handle = d;
        EXPECT_EQ(zyn_dft_commit_descriptor_core(&handle, limit), 0);
        return d->threads;
    };
    // Without the limit, one transform of one dimension still gets a single thread, but two can be
    // shared out. With it, 2·1000 or 16·16 points are too few for threads and 1000·1000 are
    // enough; no transforms at all count as no work, however large the shape.
    EXPECT_EQ(threads({1000}, 1, false), 1);
    EXPECT_EQ(threads({1000}, 2, false), 8);
    EXPECT_EQ(threads({1000}, 2, true), 1);
    EXPECT_EQ(threads({16, 16}, 1, true), 1);
    EXPECT_EQ(threads({1000, 1000}, 1, true), 8);
    EXPECT_EQ(threads({1000, 1000}, 0, true), 1);
}

TEST(Compute, HandsAlignedDataToACallersKernel)
{
    // It answers with its table's first number.
    const auto kernel = [](const void* in, void* out, const zyn_dft_record* d, void* table) -> int32_t {
        EXPECT_EQ(reinterpret_cast<std::uintptr_t>(in) % 16 + reinterpret_cast<std::uintptr_t>(out) % 16, 0u);
        for (int64_t i = 0; i < 2 * d->length; ++i)
            static_cast<double*>(out)[i] = 2 * static_cast<const double*>(in)[i];
        return *static_cast<int*>(table);
    };
    const Descriptor d = create<double>(ZYN_DFT_COMPLEX, {3});
    d->threads = 2;
    d->parallel_forward_z = kernel;
    // Starts as zeros, so the kernel answers 0 and the compute call reports success.
    d->table_buffer = zyn_serv_zyn_calloc(1, sizeof(int), 16);
    // `memory` is on a 16-byte boundary, so `x` and `x + 8` are 8 bytes past one. The kernel can
    // see aligned pointers only if compute puts aligned copies in between.
    alignas(16) double memory[16] = {0, 1, 2, 3, 4, 5, 6}, *x = memory + 1;
    // The second round begins with what the first left: the last number goes from 6 to 12 in
    // place, then from 12 to 24 at `x + 8`, with `x` unchanged.
    for (const uint32_t placement : {ZYN_DFT_IN_PLACE, ZYN_DFT_NOT_IN_PLACE}) {
        d->placement = placement;
        zyn_dft_record* handle = d;
        ASSERT_EQ(zyn_dft_commit_descriptor_core(&handle, 0), 0);
        ASSERT_EQ(d->compute_forward(d, x, x + 8, nullptr, nullptr), 0);
    }
    EXPECT_EQ(x[5], 12);
    EXPECT_EQ(x[8 + 5], 24);
    ASSERT_EQ(d->compute_backward(d, x, x + 8, nullptr, nullptr), 0);  // has no kernel of the caller's
    // The first element of the library's own backward transform is the sum of the inputs, whose
    // real parts are now 2, 6 and 10.
    EXPECT_EQ(x[8], 2 + 6 + 10);

    const Descriptor longer = create<double>(ZYN_DFT_COMPLEX, {1 << 30});  // than any plan
    longer->threads = 2;
    // Both directions are given, since one without a caller's kernel would need a plan, as the
    // backward transform above did. Nothing is computed, so no data of that length are needed.
    longer->parallel_forward_z = longer->parallel_backward_z = kernel;
    zyn_dft_record* handle = longer;
    EXPECT_EQ(zyn_dft_commit_descriptor_core(&handle, 0), 0);
}

TEST(Compute, EndsWithTheFirstFailure)
{
    // Rows succeed until one begins with 7; nothing is stored from then on.
    const auto kernel = [](const void* in, void* out, const zyn_dft_record*, void*) -> int32_t {
        const double first = *static_cast<const double*>(in);
        *static_cast<double*>(out) = -first;
        return first == 7 ? 77 : 0;
    };
    for (const int threads : {1, 3}) {
        const Descriptor d = create<double>(ZYN_DFT_COMPLEX, {5});
        d->threads = threads;
        // Transform t takes elements t, t + 20, t + 40 and so on, and as x[i] = i it begins with
        // t. So transform 7 is the one that fails.
        d->input_stride = 20;
        d->input_distance = 1;
        d->number_of_transforms = 20;
        zyn_dft_record* handle = d;
        ASSERT_EQ(zyn_dft_commit_descriptor_core(&handle, 0), 0);
        // Set after the commit, which fills in a kernel of its own.
        d->kernel_forward_z = kernel;
        std::vector<Complex> x(100);
        for (int i = 0; i < 100; ++i) x[i] = i;
        EXPECT_EQ(d->compute_forward(d, x.data(), nullptr, nullptr, nullptr), 77);
        EXPECT_EQ(x[0].real(), 0);
        // The kernel has already written -7 to its output when it fails. The 7 here shows that
        // this output was a buffer and was not copied back.
        EXPECT_EQ(x[7].real(), 7);
    }
}

TEST(Compute, BackwardPassInPlaceAlsoWritesElsewhere)
{
    const Descriptor d = create<double>(ZYN_DFT_REAL, {6, 4});
    d->conjugate_even_storage = ZYN_DFT_COMPLEX_COMPLEX;
    zyn_dft_record* handle = d;
    ASSERT_EQ(zyn_dft_commit_descriptor_core(&handle, 0), 0);
    std::vector<Complex> x(24);
    for (Complex& value : x) value = random_number();
    const std::vector<Complex> all = transform(x, {6, 4}, -1);
    std::vector<Complex> half;
    for (int i = 0; i < 24; ++i)
        if (i % 6 < 4) half.push_back(all[i]);
    std::vector<double> y(50);
    // Input steps of 1 and 4 fit the rows just packed. Output steps of 2 and 12 leave a gap behind
    // each number, so element i lands at 2i: i = 7 is number 1 of row 1, at 1·2 + 1·12 = 14.
    const int64_t strides[] = {1, 4, 2, 12};
    ASSERT_EQ(
        d->pass2d_backward_d(half.data(), y.data(), &strides[0], &strides[1], &strides[2], &strides[3], d, nullptr), 0);
    // Nothing is scaled, so forward and backward together multiply by 6·4 = 24.
    for (int i = 0; i < 24; ++i) EXPECT_NEAR(y[2 * i], 24 * x[i].real(), 1e-13);
}

TEST(Compute, SplitPartsOfOneDimension)
{
    for (const bool in_place : {true, false})
        for (const int64_t stride : {1, 3}) {
            Descriptor d = create<float>(ZYN_DFT_COMPLEX, {15});
            d->complex_storage = ZYN_DFT_REAL_REAL;
            d->placement = in_place ? ZYN_DFT_IN_PLACE : ZYN_DFT_NOT_IN_PLACE;
            d->number_of_transforms = 2;
            d->input_stride = stride;
            // Out of place the output takes the other of the two strides, 3 for 1 and 1 for 3, so
            // mixing up the sides would show.
            d->output_stride = in_place ? stride : 4 - stride;
            d->input_distance = d->output_distance = 45;
            // The output offset stays 0, so results stand one place further on in place than out
            // of place.
            d->input_offset = 1;
            zyn_dft_record* handle = d;
            ASSERT_EQ(zyn_dft_commit_descriptor_core(&handle, 0), 0);
            EXPECT_EQ(d->n_data_args, in_place ? 2 : 4);

            std::vector<float> re(91), im(91), out_re(91), out_im(91);
            std::vector<Complex> x[2];
            for (int t = 0; t < 2; ++t)
                for (int i = 0; i < 15; ++i) {
                    const int64_t place = 1 + t * 45 + i * stride;
                    re[place] = float(random_number());
                    im[place] = float(random_number());
                    x[t].emplace_back(re[place], im[place]);
                }
            ASSERT_EQ(d->compute_forward(d, re.data(), im.data(), out_re.data(), out_im.data()), 0);
            for (int t = 0; t < 2; ++t) {
                const std::vector<Complex> expected = transform(x[t], {15}, -1);
                for (int i = 0; i < 15; ++i) {
                    const int64_t place = t * 45 + i * d->output_stride + in_place;
                    EXPECT_NEAR((in_place ? re : out_re)[place], expected[i].real(), 1e-5);
                    EXPECT_NEAR((in_place ? im : out_im)[place], expected[i].imag(), 1e-5);
                }
            }
        }

    // Split parts of a plane pass the commit; it is the compute entry that refuses them. A caller
    // has to look at both statuses.
    Descriptor plane = create<double>(ZYN_DFT_COMPLEX, {4, 4});
    plane->complex_storage = ZYN_DFT_REAL_REAL;
    zyn_dft_record* handle = plane;
    double re[16] = {}, im[16] = {};
    ASSERT_EQ(zyn_dft_commit_descriptor_core(&handle, 0), 0);
    EXPECT_EQ(plane->compute_forward(plane, re, im, nullptr, nullptr), ZYN_DFT_UNIMPLEMENTED);
}

TEST(Compute, ScrambledSpectraComeBack)
{
    // Long enough for an order of its own.
    const int64_t n = 9000;
    Descriptor d = create<double>(ZYN_DFT_COMPLEX, {n});
    d->ordering = ZYN_DFT_BACKWARD_SCRAMBLED;
    d->backward_scale_d = 1.0 / n;
    zyn_dft_record* handle = d;
    ASSERT_EQ(zyn_dft_commit_descriptor_core(&handle, 0), 0);
    std::vector<Complex> x(n);
    for (Complex& value : x) value = {random_number(), random_number()};
    std::vector<Complex> y = x;
    // The order of `y` between the two calls is not checked: it is the library's own, and the
    // backward call has to read just that order.
    ASSERT_EQ(d->compute_forward(d, y.data(), nullptr, nullptr, nullptr), 0);
    ASSERT_EQ(d->compute_backward(d, y.data(), nullptr, nullptr, nullptr), 0);
    for (int64_t i = 0; i < n; ++i) ASSERT_LT(std::abs(x[i] - y[i]), 1e-13);
}

TEST(Compute, ServesSeveralCallersAtOnce)
{
    // Lines of 100 need work memory.
    std::vector<Complex> x(2500);
    for (Complex& value : x) value = random_number();
    const auto committed = [](int user_threads, int threads) {
        Descriptor d = create<double>(ZYN_DFT_COMPLEX, {100, 25});
        d->user_threads = user_threads;
        d->threads = threads;
        zyn_dft_record* handle = d;
        EXPECT_EQ(zyn_dft_commit_descriptor_core(&handle, 0), 0);
        return d;
    };
    // The first descriptor is set up for two callers. The other two are set up for one but get two
    // as well, with one thread inside and with three.
    const Descriptor d = committed(2, 1), one_thread = committed(1, 1), three_threads = committed(1, 3);
    std::vector<Complex> expected = x;
    ASSERT_EQ(d->compute_forward(d, expected.data(), nullptr, nullptr, nullptr), 0);
    for (zyn_dft_record* shared : std::initializer_list<zyn_dft_record*>{d, one_thread, three_threads}) {
        // Runs on two threads at once, each with a `bool` of its own, so they share nothing that
        // they write here. Results must equal the expected ones exactly, whichever descriptor or
        // work memory served the call.
        const auto call = [&](bool* right) {
            for (int i = 0; i < 200 && *right; ++i) {
                std::vector<Complex> y = x;
                *right = shared->compute_forward(shared, y.data(), nullptr, nullptr, nullptr) == 0 && y == expected;
            }
        };
        bool right[] = {true, true};
        std::thread thread(call, &right[0]);
        call(&right[1]);
        thread.join();
        EXPECT_TRUE(right[0] && right[1]);
    }

    // 1 marks a slot as taken. With both taken the call is refused; with the second free again it
    // finds that one behind the taken first, and gives it back as 0 afterwards.
    d->user_thread_slots[0] = d->user_thread_slots[1] = 1;
    EXPECT_EQ(d->compute_forward(d, x.data(), nullptr, nullptr, nullptr), ZYN_DFT_NO_FREE_SLOT);
    d->user_thread_slots[1] = 0;
    EXPECT_EQ(d->compute_forward(d, x.data(), nullptr, nullptr, nullptr), 0);
    EXPECT_EQ(d->user_thread_slots[1], 0u);
}

template <class T>
void check_long(int64_t n)
{
    Descriptor d = create<T>(ZYN_DFT_COMPLEX, {n});
    zyn_dft_record* handle = d;
    ASSERT_EQ(zyn_dft_commit_descriptor_core(&handle, 0), 0);
    // T decides which of the two counts. With 0.5 instead of 1, backward results differ if the two
    // ways do not scale alike.
    d->backward_scale_s = d->backward_scale_d = 0.5;
    std::vector<std::complex<T>> x(n);
    for (auto& value : x) value = {T(random_number()), T(random_number())};
    // The entries are read once, before `commit_long` runs, so both ways go through the same ones
    // and differ in the kernels behind them.
    for (auto entry : {d->compute_forward, d->compute_backward}) {
        std::vector<std::complex<T>> expected = x, actual = x;
        ASSERT_EQ(entry(d, expected.data(), nullptr, nullptr, nullptr), 0);
        // Saved to put the ordinary kernels back, without which the backward round would compare
        // the long transform with itself.
        const zyn_dft_record before = *d;
        ASSERT_EQ(commit_long<T>(d), 0);
        ASSERT_EQ(entry(d, actual.data(), nullptr, nullptr, nullptr), 0);
        for (int64_t i = 0; i < n; ++i)
            ASSERT_LT(std::abs(expected[i] - actual[i]), 10 * tolerance<T>(n) * std::sqrt(n));
        d->kernel_forward_c = before.kernel_forward_c, d->kernel_backward_c = before.kernel_backward_c;
        d->kernel_forward_z = before.kernel_forward_z, d->kernel_backward_z = before.kernel_backward_z;
    }
}

TEST(LongTransforms, AreDoneInTwoDimensions)
{
    for (const int64_t n : {6, 1024, 2048, 1500, 14 * 101}) {
        check_long<float>(n);
        check_long<double>(n);
    }
    // 1009 is prime, so there are no two factors to lay it out by.
    Descriptor d = create<double>(ZYN_DFT_COMPLEX, {1009});
    EXPECT_EQ(commit_long<double>(d), ZYN_DFT_PRIME_LENGTH);
}

TEST(LongTransforms, CanBeSharedOut)
{
    const int64_t n = 60;
    const Descriptor d = create<double>(ZYN_DFT_COMPLEX, {n});
    ASSERT_EQ(zyn_dft_xz_init_data_1d_via_2d(d, d), 0);
    // Mirrors the start of what `via2d_data` points to. Order and types have to match the
    // library's struct, as the cast below checks nothing.
    struct Factors {
        int64_t n1, n2, column_spacing, row_spacing;
        zyn_dft_record *column, *row;
        zyn_z* table;
        int64_t table_size;
    };
    const auto& f = *static_cast<const Factors*>(d->via2d_data);
    std::vector<Complex> x(n), middle(f.n1 * f.row_spacing), y(n);
    for (Complex& value : x) value = {random_number(), random_number()};
    const auto numbers = [](std::vector<Complex>& v, int64_t i) { return reinterpret_cast<zyn_z*>(&v[i]); };
    // Two shares of columns, 0 to 4 and 5 to n2 - 1. They touch different columns, so neither
    // depends on the other, but the rows below need both.
    for (const int64_t first : {0, 5})
        ASSERT_EQ(zyn_dft_xz_multiple_row_1d_dft(d, f.n1, f.n2, numbers(x, first), numbers(middle, first),
                                                 f.column->kernel_forward_z, first ? f.n2 - 5 : 5, nullptr, f.table,
                                                 2 * first, f.table_size, 1),
                  0);
    for (int64_t i = 0; i < f.n1; ++i) {
        zyn_z* row = numbers(middle, i * f.row_spacing);
        ASSERT_EQ(f.row->kernel_forward_z(row, row, f.row, nullptr), 0);
    }
    // Element k of row i belongs at i + k·n1 of the result: a transpose, which also multiplies by
    // 3.
    zyn_dft_xz_bundle_col_scale_copy(f.n2, numbers(middle, 0), f.row_spacing, numbers(y, 0), f.n1, 3, f.n1);
    const std::vector<Complex> expected = transform(x, {n}, -1);
    for (int64_t i = 0; i < n; ++i) EXPECT_LT(std::abs(y[i] - 3. * expected[i]), 1e-12);

    // 3, then 2·2·2: with a 2, the 3 would pass the root.
    const Descriptor other = create<double>(ZYN_DFT_COMPLEX, {24});
    ASSERT_EQ(zyn_dft_xz_init_data_1d_via_2d(other, other), 0);
    EXPECT_EQ(static_cast<const Factors*>(other->via2d_data)->n1, 3);
}

TEST(Breakdowns, CommitWhatTheyServe)
{
    Descriptor d;
    const int64_t n = 6;
    ASSERT_EQ(create_descriptor(d, ZYN_DFT_DOUBLE, ZYN_DFT_COMPLEX, 1, &n), 0);
    EXPECT_EQ(zyn_dft_apply_bkdowns_d_c2c_md(d), ZYN_DFT_NO_BREAKDOWN);
    ASSERT_EQ(zyn_dft_apply_bkdowns_d_c2c_1d(d), 0);
    // A single 1 at the start has a spectrum of ones. No commit comes before the compute call: the
    // breakdown has already set the entry.
    Complex x[] = {1, 0, 0, 0, 0, 0};
    ASSERT_EQ(d->compute_forward(d, x, nullptr, nullptr, nullptr), 0);
    for (const Complex& value : x) EXPECT_EQ(value, 1.);
}

TEST(OwnDescriptors, CheckTheirSettings)
{
    Descriptor d;
    const int64_t lengths[] = {6, 4}, strides[] = {5, 1, 7};
    EXPECT_EQ(create_descriptor(d, ZYN_DFT_DOUBLE, ZYN_DFT_COMPLEX, 8, lengths), ZYN_DFT_BAD_ARGUMENT);
    // `d` is still empty, as the creation above failed.
    EXPECT_EQ(set_value(d, Parameter::placement, ZYN_DFT_IN_PLACE), ZYN_DFT_BAD_DESCRIPTOR);
    ASSERT_EQ(create_descriptor(d, ZYN_DFT_DOUBLE, ZYN_DFT_REAL, 2, lengths), 0);
    EXPECT_EQ(d->length, 6);

    // Applied in order to one descriptor: accepted rows stay in force, and a refused one must not
    // keep the next from working. Parameter 26 takes 1 and even -1, but not 2^31, the first value
    // past a signed 32-bit number.
    const struct {
        int parameter;
        int64_t value;
        int status;
    } settings[] = {
        {8, 41, 6},  {8, 43, 3},  {8, 42, 0},  {9, 41, 6},  {9, 39, 3},         {10, 42, 6}, {11, 43, 0},
        {11, 45, 3}, {18, 49, 6}, {18, 50, 6}, {18, 48, 0}, {21, 58, 3},        {21, 55, 0}, {26, -1, 0},
        {26, 1, 0},  {4, 1, 3},   {6, 0, 6},   {25, 0, 6},  {26, 1ll << 31, 3}, {27, 0, 3},  {7, 1, 0},
    };
    for (const auto& [parameter, value, status] : settings)
        EXPECT_EQ(set_value(d, Parameter(parameter), value), status) << parameter << ' ' << value;
    EXPECT_EQ(d[1].packed_format, uint32_t(ZYN_DFT_PACKED_NYQ_LAST));

    // The first number is the offset; the strides of the dimensions follow.
    EXPECT_EQ(set_strides(d, Parameter::input_strides, strides), 0);
    EXPECT_EQ(d[1].input_offset, 5);
    EXPECT_EQ(d[0].input_stride, 1);
    EXPECT_EQ(d[1].input_stride, 7);
    EXPECT_EQ(set_name(d, "a long name of it"), 0);
    EXPECT_STREQ(d->name, "a long na");
    // `d` gives up the handle, so that `free_descriptor` alone frees it. That call also clears the
    // pointer, which turns the second one into an error status instead of a second free.
    zyn_dft_record* handle = d.release();
    EXPECT_EQ(free_descriptor(handle), 0);
    EXPECT_EQ(handle, nullptr);
    EXPECT_EQ(free_descriptor(handle), ZYN_DFT_BAD_DESCRIPTOR);

    EXPECT_STREQ(status_text(9), "a length is too large");
    EXPECT_STREQ(status_text(-1), "unknown status");
}

TEST(OwnDescriptors, TransformInPlaceAndScale)
{
    Descriptor d;
    const int64_t lengths[] = {1, 8};
    ASSERT_EQ(create_descriptor(d, ZYN_DFT_DOUBLE, ZYN_DFT_REAL, 2, lengths), 0);
    ASSERT_EQ(set_value(d, Parameter::conjugate_even_storage, ZYN_DFT_COMPLEX_COMPLEX), 0);
    ASSERT_EQ(set_scale(d, Parameter::backward_scale, 0.125), 0);
    double x[16] = {};
    x[2] = 1;
    EXPECT_EQ(compute(d, Direction::forward, x), ZYN_DFT_INVALID_CALL);
    // Offset 0, then steps of 1 and 2. A row holds one real number, but its half spectrum has 1/2
    // + 1 = 1 complex element, two doubles; so rows must stand 2 apart to be transformed in place,
    // and x[2] is the start of row 1.
    const int64_t strides[] = {0, 1, 2};
    ASSERT_EQ(set_strides(d, Parameter::input_strides, strides), 0);
    ASSERT_EQ(commit(d), 0);
    ASSERT_EQ(compute(d, Direction::forward, x), 0);
    // A single 1 gives ones throughout. The scale of 0.125 is the backward one and must not show
    // here.
    EXPECT_EQ(x[0], 1);
}

}  // namespace
