// Tasks as their callers see them: results of both methods, the order of sums, statuses.
#include <gtest/gtest.h>

#include <cstdlib>
#include <memory>
#include <random>
#include <vector>

#include "base/scalar.h"
#include "conv/task.h"
#include "serv/allocator.h"
#include "support/guarded.h"

namespace {

using testing_support::Guarded;
using Numbers = std::vector<int32_t>;

struct TaskDeleter {
    // The pointer is taken by value because DeleteTask wants the address of a pointer. The status
    // is dropped, so tests that care about it delete their tasks by hand.
    void operator()(zyn_conv_task* task) const { zyn_conv_DeleteTask(&task); }
};
using Task = std::unique_ptr<zyn_conv_task, TaskDeleter>;

// The rank is the length of x, so y and z must have as many entries. Creation is expected to
// succeed even for shapes that are invalid, since such faults are reported on execution.
Task make_task(int32_t job, int32_t mode, int32_t type, int32_t precision, const Numbers& x, const Numbers& y,
               const Numbers& z)
{
    zyn_conv_task* task = nullptr;
    // EXPECT and not ASSERT, which would return without a value and does not compile in a function
    // that returns one.
    EXPECT_EQ(zyn_conv_NewTask(&task, job, 0, mode, type, precision, static_cast<int32_t>(x.size()), x.data(), y.data(),
                               z.data()),
              ZYN_CONV_SUCCESS);
    return Task(task);
}

Task real_task(int32_t job, int32_t mode, const Numbers& x, const Numbers& y, const Numbers& z)
{
    return make_task(job, mode, ZYN_CONV_REAL, ZYN_CONV_DOUBLE, x, y, z);
}

/// An array with gaps, whose strides may be negative.
template <class T>
struct Strided {
    Numbers shape, stride;
    // Holds exactly the span from the lowest to the highest element, so a step beyond either end
    // leaves the array.
    Guarded<T> data;

    Strided(const Numbers& shape, const Numbers& stride) : shape(shape), stride(stride), data(size(shape, stride)) {}

    // Distance from the first to the last element, plus 1. Shape {5, 5} with strides {1, 70} gives
    // 1 + 4 + 280 = 285. A stride of 0 adds nothing, so a dimension of any length then shares one
    // element.
    static int64_t size(const Numbers& shape, const Numbers& stride)
    {
        int64_t n = 1;
        for (std::size_t d = 0; d < shape.size(); ++d) n += (shape[d] - 1) * std::abs(stride[d]);
        return n;
    }
    // Along a negative stride, index 0 is at the highest address. With length 3 and stride -2,
    // indices 0, 1 and 2 are at 4, 2 and 0. The start of data is thus the lowest address for
    // either sign, and that is the pointer the tests pass on.
    T& operator[](const Numbers& i)
    {
        int64_t at = 0;
        for (std::size_t d = 0; d < shape.size(); ++d)
            at += stride[d] < 0 ? (shape[d] - 1 - i[d]) * -stride[d] : i[d] * stride[d];
        return data[at];
    }
    // Calls use for each index, dimension 0 running fastest. Lengths must be at least 1, because
    // use is called before any length is looked at.
    template <class Use>
    void each(const Use& use)
    {
        Numbers i(shape.size());
        for (std::size_t d = 0; d < i.size();) {
            use(i);
            // Counts up like an odometer: a dimension that reaches its length goes back to 0 and
            // carries into the next. When the last one wraps, d equals the rank and the outer loop
            // ends. For shape {2, 3} that happens after (1, 2).
            for (d = 0; d < i.size() && ++i[d] == shape[d]; ++d) i[d] = 0;
        }
    }
};

// One problem with a value per dimension in each list. The start counts from the first element of
// the full result, for both jobs.
struct Case {
    Numbers x, y, z, start, decimation, x_stride, y_stride, z_stride;
};

/// Whole numbers make every order of additions exact.
template <class T>
void expect_sums(const Case& c, int32_t arithmetic)
{
    std::mt19937 random(5);
    const auto any = [&] { return zyn::number<T>(random() % 19 - 9.0f, random() % 19 - 9.0f); };
    Strided<T> x(c.x, c.x_stride), y(c.y, c.y_stride);
    // Where the stride is 0, each write hits the same element and the last one stays. The check
    // reads x through the same operator, so it sees what the task sees.
    x.each([&](const Numbers& i) { x[i] = any(); });
    y.each([&](const Numbers& i) { y[i] = any(); });
    for (const int32_t mode : {ZYN_CONV_AUTOMATIC, ZYN_CONV_DIRECT})
        for (const int32_t job : {ZYN_CONV_CONVOLUTION, ZYN_CONV_CORRELATION}) {
            SCOPED_TRACE(testing::Message() << "mode " << mode << ", job " << job << ", rank " << c.x.size());
            Strided<T> z(c.z, c.z_stride);
            // Not a whole number, so a whole result written into a gap cannot pass for it.
            const T untouched = zyn::number<T>(0.5f, 0.5f);
            std::fill(z.data.begin(), z.data.end(), untouched);

            const bool single = sizeof(zyn::Real<T>) == 4;
            // The number of parts of T, one or two, is passed as the task's type.
            const Task task =
                make_task(job, mode, zyn::Parts<T>::count, single ? ZYN_CONV_SINGLE : ZYN_CONV_DOUBLE, c.x, c.y, c.z);
            // The first result of a correlation belongs to lag 1 - length of x. With 90 elements
            // in x, a start of 2 becomes lag -87, while a convolution keeps the 2.
            Numbers start = c.start;  // counts from the first result
            for (std::size_t d = 0; d < start.size(); ++d)
                if (job == ZYN_CONV_CORRELATION) start[d] += 1 - c.x[d];
            zyn_conv_EditTask(task.get(), ZYN_CONV_START, start.data());
            zyn_conv_EditTask(task.get(), ZYN_CONV_DECIMATION, c.decimation.data());
            zyn_conv_EditTask(task.get(), ZYN_CONV_ARITHMETIC, &arithmetic);
            ASSERT_EQ(zyn_conv_Exec(task.get(), x.data.data(), c.x_stride.data(), y.data.data(), c.y_stride.data(),
                                    z.data.data(), c.z_stride.data()),
                      ZYN_CONV_SUCCESS);

            double worst = 0;
            // The reference: result k belongs to position s, and x[j] meets y[s - j] in a
            // convolution and y[s + j] in a correlation. Neither operand is conjugated.
            z.each([&](const Numbers& k) {
                T sum = {};
                x.each([&](const Numbers& j) {
                    Numbers i = j;
                    for (std::size_t d = 0; d < j.size(); ++d) {
                        const int32_t s = start[d] + k[d] * c.decimation[d];
                        i[d] = job == ZYN_CONV_CONVOLUTION ? s - j[d] : s + j[d];
                        // Elements beyond the ends of y count as zero. The return leaves the
                        // callback for this j, not the whole sum.
                        if (i[d] < 0 || i[d] >= c.y[d]) return;
                    }
                    sum += x[j] * y[i];
                });
                const T error = z[k] - sum;
                worst = std::max<double>(worst, std::abs(zyn::real(error)) + std::abs(zyn::imag(error)));
                // Wipes the result once it is checked. Afterwards the whole memory of z must hold
                // the filler, so one loop finds any gap that was written.
                z[k] = untouched;
            });
            // The direct method must be exact on whole numbers. The automatic one may use
            // transforms, which round: 0.02 for single arithmetic, 1e-3 for single data computed
            // in double, 1e-9 for double data.
            EXPECT_LE(worst, mode == ZYN_CONV_DIRECT ? 0 : arithmetic == ZYN_CONV_SINGLE ? 0.02 : single ? 1e-3 : 1e-9);
            for (const T& element : z.data) ASSERT_TRUE(element == untouched) << "a gap was written";
        }
}

TEST(Convolution, EveryKindRankAndStride)
{
    // Lengths of x + y - 1 ask for the full result, as in 32 + 300 - 1 = 331. Shorter ones take a
    // part: 150 and 3000 have 3149 results, of which 1049 are taken from 1 on in steps of 3, up to
    // 3145.
    const Case cases[] = {
        {{1}, {1}, {1}, {0}, {3}, {1}, {1}, {-2}},
        {{32}, {300}, {331}, {0}, {1}, {1}, {1}, {1}},
        {{300}, {32}, {320}, {5}, {1}, {1}, {1}, {-1}},
        {{90}, {7}, {31}, {2}, {3}, {-2}, {3}, {2}},
        {{200}, {180}, {379}, {0}, {1}, {1}, {-1}, {1}},    // one transform
        {{150}, {3000}, {1049}, {1}, {3}, {2}, {1}, {-1}},  // several blocks
        {{8}, {50}, {57}, {0}, {1}, {0}, {1}, {1}},         // eight times the same element
        {{5, 5}, {70, 9}, {74, 13}, {0, 0}, {1, 1}, {1, 5}, {1, 70}, {1, 80}},
        {{70, 9}, {5, 5}, {74, 13}, {0, 0}, {1, 1}, {1, -70}, {1, 5}, {-1, 80}},
        {{40, 4}, {4, 40}, {10, 9}, {3, 2}, {4, 3}, {2, 90}, {-1, 4}, {9, -1}},
        {{16, 15}, {30, 24}, {45, 13}, {0, 0}, {1, 3}, {1, 16}, {1, 30}, {1, 45}},  // transforms
        {{1, 30}, {1, 50}, {1, 79}, {0, 0}, {1, 1}, {1, 1}, {1, 1}, {1, 1}},
        {{3, 2, 4}, {6, 9, 5}, {8, 10, 8}, {0, 0, 0}, {1, 1, 1}, {1, 3, 6}, {1, -6, 54}, {1, 8, -80}},
        {{2, 2, 2, 2, 2, 2, 2},
         {3, 2, 3, 2, 3, 2, 3},
         {4, 3, 4, 1, 2, 3, 4},
         {0, 0, 0, 1, 0, 0, 0},
         {1, 1, 1, 1, 3, 1, 1},
         {1, 2, 4, 8, 16, 32, 64},
         {1, 3, 6, 18, 36, 108, 216},
         {1, 4, 12, 48, 48, 96, 288}},
    };
    // Single data is computed in both precisions, double data in double alone, since single
    // arithmetic on it is refused.
    for (const Case& c : cases) {
        expect_sums<double>(c, ZYN_CONV_DOUBLE);
        expect_sums<float>(c, ZYN_CONV_DOUBLE);
        expect_sums<float>(c, ZYN_CONV_SINGLE);
        expect_sums<zyn_z>(c, ZYN_CONV_DOUBLE);
        expect_sums<zyn_c>(c, ZYN_CONV_DOUBLE);
        expect_sums<zyn_c>(c, ZYN_CONV_SINGLE);
    }
}

// A sum of 2^53, 1 and -2^53 is 0 in this order, and 1 when the 1 comes last.
TEST(DirectMethod, OrderOfSums)
{
    // The spacing of doubles doubles at 2^53, so 2^53 + 1 rounds back to 2^53 and a 1 added before
    // it is lost.
    const double big = 0x1p53;
    // Front to back these give 0 after three elements and 1 at the end. Starting at the second
    // they give 1, and adding the first afterwards gives 2, so the result tells which order was
    // used.
    const double x[] = {1, big, -big, 1};
    // y is all ones, so a result is just the sum of the elements of x that overlap it. z always
    // has four elements, and those the task does not compute stay 0.
    const auto correlate = [&](const Numbers& x_shape, const Numbers& y_shape, const Numbers& z_shape, int32_t* first) {
        const Task task = real_task(ZYN_CONV_CORRELATION, ZYN_CONV_DIRECT, x_shape, y_shape, z_shape);
        zyn_conv_EditTask(task.get(), ZYN_CONV_START, first);
        const std::vector<double> y(8, 1.0);
        std::vector<double> z(4);
        EXPECT_EQ(zyn_conv_Exec(task.get(), x, nullptr, y.data(), nullptr, z.data(), nullptr), ZYN_CONV_SUCCESS);
        return z;
    };
    // Lags -1 to 2: all four share x from 1 on, and those from lag 0 on add the 1 before it afterwards.
    int32_t lags[] = {-1, -1};
    EXPECT_EQ(correlate({4}, {8}, {4}, lags), (std::vector<double>{1, 2, 2, 2}));
    // Alone, each output goes from the first element to the last.
    EXPECT_EQ(correlate({4}, {8}, {3}, lags), (std::vector<double>{1, 1, 1, 0}));
    // Along dimension 1 the same groups, along dimension 0 none.
    int32_t column[] = {0, -1}, row[] = {-1, 0};
    // The same numbers laid along one dimension and then the other: 2 shows the shared sum, 1 the
    // plain order.
    EXPECT_EQ(correlate({1, 4}, {1, 8}, {1, 4}, column), (std::vector<double>{1, 2, 2, 2}));
    EXPECT_EQ(correlate({4, 1}, {8, 1}, {4, 1}, row), (std::vector<double>{1, 1, 1, 1}));
}

TEST(Convolution, ArithmeticInThePrecisionAskedFor)
{
    // 2^24 + 1 is no float and rounds to 2^24, so single arithmetic ends at 0. Double keeps the 1,
    // although data and result are single.
    const float x[] = {0x1p24f, 1, -0x1p24f}, y[] = {1, 1, 1};
    for (const int32_t mode : {ZYN_CONV_AUTOMATIC, ZYN_CONV_DIRECT})
        for (const int32_t arithmetic : {ZYN_CONV_SINGLE, ZYN_CONV_DOUBLE}) {
            const Task task = make_task(ZYN_CONV_CORRELATION, mode, ZYN_CONV_REAL, ZYN_CONV_SINGLE, {3}, {3}, {1});
            const int32_t lag = 0;
            float z;
            zyn_conv_EditTask(task.get(), ZYN_CONV_START, &lag);
            zyn_conv_EditTask(task.get(), ZYN_CONV_ARITHMETIC, &arithmetic);
            zyn_conv_Exec(task.get(), x, nullptr, y, nullptr, &z, nullptr);
            EXPECT_EQ(z, arithmetic == ZYN_CONV_DOUBLE ? 1 : 0);
        }
}

TEST(Convolution, ResultsMayTakeTheSignalsPlace)
{
    for (const int32_t mode : {ZYN_CONV_AUTOMATIC, ZYN_CONV_DIRECT})
        for (const int32_t length : {3, 200}) {  // automatic: as sums, by transforms
            const std::vector<double> filter(length, 1.0);
            std::vector<double> signal(1000, 1.0);
            const Task task = real_task(ZYN_CONV_CONVOLUTION, mode, {length}, {1000}, {1000});
            // The signal is also the output, so an element must not be overwritten while later
            // results still need it.
            zyn_conv_Exec(task.get(), filter.data(), nullptr, signal.data(), nullptr, signal.data(), nullptr);
            // With ones everywhere, a result counts the filter elements that overlap the signal:
            // 1, 2, 3, 3 and so on for length 3.
            for (int i = 0; i < 1000; ++i) ASSERT_NEAR(signal[i], std::min(i + 1, length), 1e-9);
        }
}

TEST(Execution, FirstFaultInItsOrder)
{
    constexpr int32_t huge = 0x7FFFFFFF;
    // A task's data and the status it must report. The flags replace a pointer by null, and
    // z_stride is the stride of z in each dimension.
    struct Fault {
        int32_t status;
        Numbers x, y, z, start, decimation;
        bool no_x = false, no_y = false, no_z = false;
        int32_t z_stride = 1;
    };
    // Many rows hold several faults at once, and the status names the one that must be found
    // first. With lengths 5 and 9 the lags run from -4 to 8, so starts of -5 and 9 are out of
    // range. From -4, 13 results still fit, but the 14th is at lag 9, which is reported as a bad
    // decimation.
    const Fault faults[] = {
        // One dimension looks at each operand with its length,
        {ZYN_CONV_NULL_X, {0}, {0}, {0}, {0}, {1}, true, true, true},
        {ZYN_CONV_BAD_X_SHAPE, {0}, {0}, {0}, {0}, {1}, false, true, true},
        {ZYN_CONV_NULL_Y, {5}, {0}, {0}, {0}, {1}, false, true, true},
        {ZYN_CONV_BAD_Y_SHAPE, {5}, {0}, {0}, {0}, {1}, false, false, true},
        {ZYN_CONV_NULL_Z, {5}, {9}, {0}, {0}, {1}, false, false, true},
        {ZYN_CONV_BAD_Z_SHAPE, {5}, {9}, {0}, {0}, {1}, false, false, false, 0},
        {ZYN_CONV_BAD_Z_STRIDE, {5}, {9}, {1}, {-5}, {1}, false, false, false, 0},
        {ZYN_CONV_BAD_START, {5}, {9}, {1}, {-5}, {0}},
        {ZYN_CONV_BAD_START, {5}, {9}, {1}, {9}, {1}},
        {ZYN_CONV_BAD_DECIMATION, {5}, {9}, {1}, {0}, {0}},
        {ZYN_CONV_BAD_DECIMATION, {5}, {9}, {14}, {-4}, {1}},
        {ZYN_CONV_BAD_DECIMATION, {5}, {9}, {3}, {0}, {huge}},  // ends at -2 when counted in 32 bits
        // more dimensions at the pointers first, and then at one dimension after the other.
        {ZYN_CONV_NULL_Z, {0, 0}, {0, 0}, {0, 0}, {0, 0}, {1, 1}, false, false, true},
        {ZYN_CONV_BAD_START, {5, 0}, {9, 9}, {1, 0}, {9, 0}, {1, 1}},
        {ZYN_CONV_BAD_DECIMATION, {5, 5}, {9, 9}, {1, 3}, {0, 0}, {1, huge}},
        {ZYN_CONV_BAD_RANK, Numbers(8, 1), Numbers(8, 1), Numbers(8, 1), Numbers(8, 0), Numbers(8, 1), true},
        {ZYN_CONV_BAD_RANK, {}, {}, {}, {}, {}},
    };
    for (const int32_t mode : {ZYN_CONV_AUTOMATIC, ZYN_CONV_DIRECT})
        for (const Fault& f : faults) {
            SCOPED_TRACE(testing::Message() << "mode " << mode << ", fault " << &f - faults);
            const Task task = make_task(ZYN_CONV_CORRELATION, mode, ZYN_CONV_REAL, ZYN_CONV_DOUBLE, f.x, f.y, f.z);
            // Strides of 0 for x and y let a few numbers stand for operands of any length. Eight
            // entries are enough for the largest rank in the table.
            Numbers none(8), start = f.start, decimation = f.decimation, stride(8, f.z_stride);
            start.resize(8), decimation.resize(8);
            zyn_conv_EditTask(task.get(), ZYN_CONV_START, start.data());
            zyn_conv_EditTask(task.get(), ZYN_CONV_DECIMATION, decimation.data());
            std::vector<double> data(100, 1.0);
            // A marker: a refused task must not have written its result.
            double z = 7;
            const auto execute = [&](double* x) {
                return zyn_conv_Exec(task.get(), x, none.data(), f.no_y ? nullptr : data.data(), none.data(),
                                     f.no_z ? nullptr : &z, stride.data());
            };
            EXPECT_EQ(execute(f.no_x ? nullptr : data.data()), f.status);
            EXPECT_EQ(z, 7);

            // The task is of no use any more.
            zyn_conv_task* copy = nullptr;
            // Now x is given in each case, yet the first status comes back. The task has kept it,
            // so the row that lacked x still reports that and not its bad shape.
            EXPECT_EQ(execute(data.data()), f.status);
            // On a sound task, parameter 0 gives ZYN_CONV_NO_SUCH_PARAMETER. Here the kept fault
            // takes precedence.
            EXPECT_EQ(zyn_conv_EditTask(task.get(), 0, nullptr), f.status);
            EXPECT_EQ(zyn_conv_CopyTask(&copy, task.get()), f.status);
            EXPECT_EQ(copy, nullptr);
        }
}

TEST(Execution, WhatCannotBeComputedIsRefused)
{
    const double one = 1;
    double z;
    const int32_t single = ZYN_CONV_SINGLE, none[] = {0, 0, 0, 0}, longest = 0x7FFFFFFF;

    const Task precisions = real_task(ZYN_CONV_CONVOLUTION, ZYN_CONV_DIRECT, {0}, {0}, {0});
    zyn_conv_EditTask(precisions.get(), ZYN_CONV_ARITHMETIC, &single);
    // Double data with single arithmetic. The shapes are 0 and the pointers null as well, so the
    // precisions must be checked before them.
    EXPECT_EQ(zyn_conv_Exec(precisions.get(), nullptr, nullptr, nullptr, nullptr, nullptr, nullptr),
              ZYN_CONV_BAD_PRECISIONS);

    // Strides of 0 make long operands out of one element.
    const Task line = real_task(ZYN_CONV_CONVOLUTION, ZYN_CONV_AUTOMATIC, {longest}, {longest}, {longest});
    // The full result would have 2^32 - 3 elements, and z is a single number, so the refusal has
    // to come before anything is written.
    EXPECT_EQ(zyn_conv_Exec(line.get(), &one, none, &one, none, &z, nullptr), ZYN_CONV_TRANSFORM_FAILED);
    const Numbers all(4, longest);
    const Task box = real_task(ZYN_CONV_CONVOLUTION, ZYN_CONV_AUTOMATIC, all, all, {1, 1, 1, 1});
    EXPECT_EQ(zyn_conv_Exec(box.get(), &one, none, &one, none, &z, nullptr), ZYN_CONV_NO_MEMORY);

    // More than 2^31 results only take memory, of which there is less than 1 GB here.
    const zyn::Allocator standard = zyn::allocator();
    // Any request of 2^30 bytes or more fails, as the shift then leaves something other than 0.
    // The allocator is shared by the whole program, so it is put back below, and the check between
    // is an EXPECT, which does not leave the test early.
    zyn::allocator().malloc = [](std::size_t bytes) { return bytes >> 30 ? nullptr : std::malloc(bytes); };
    const Task filter = real_task(ZYN_CONV_CONVOLUTION, ZYN_CONV_AUTOMATIC, {1000}, {longest}, {longest});
    EXPECT_EQ(zyn_conv_Exec(filter.get(), &one, none, &one, none, &z, nullptr), ZYN_CONV_NO_MEMORY);
    zyn::allocator() = standard;

    zyn_conv_task* shapeless;
    // A missing shape of x is not reported until execution. The task is a plain pointer here and
    // is deleted by hand.
    zyn_conv_NewTask(&shapeless, 1, 0, 0, 1, 2, 1, nullptr, &longest, &longest);
    EXPECT_EQ(zyn_conv_Exec(shapeless, &one, nullptr, &one, nullptr, &z, nullptr), ZYN_CONV_NULL_POINTER);
    zyn_conv_DeleteTask(&shapeless);
}

TEST(Tasks, EditsCopiesAndTheStoredOperand)
{
    const int32_t three = 3, two = 2, four = 4, minus = -1;
    const double x[] = {3, 2, 1}, y[] = {1, 10};
    zyn_conv_task *task, *copy;
    // The stored x has stride -1 and is therefore read from its end, as 1, 2, 3.
    ASSERT_EQ(zyn_conv_NewTaskX(&task, ZYN_CONV_CONVOLUTION, 0, ZYN_CONV_DIRECT, ZYN_CONV_REAL, ZYN_CONV_DOUBLE, 1,
                                &three, &two, &four, x, &minus),
              ZYN_CONV_SUCCESS);
    // Numbers outside the known parameters, then one that exists but cannot be changed, then a
    // valid one without a value.
    EXPECT_EQ(zyn_conv_EditTask(task, 0, &two), ZYN_CONV_NO_SUCH_PARAMETER);
    EXPECT_EQ(zyn_conv_EditTask(task, 20, &two), ZYN_CONV_NO_SUCH_PARAMETER);
    EXPECT_EQ(zyn_conv_EditTask(task, 2, &two), ZYN_CONV_FIXED_PARAMETER);
    EXPECT_EQ(zyn_conv_EditTask(task, ZYN_CONV_MODE, nullptr), ZYN_CONV_NULL_POINTER);

    // The copy lives on its own.
    ASSERT_EQ(zyn_conv_CopyTask(&copy, task), ZYN_CONV_SUCCESS);
    EXPECT_EQ(zyn_conv_DeleteTask(&task), ZYN_CONV_SUCCESS);
    // The first call must have set the pointer to null. Deleting null succeeds, whereas a stale
    // pointer would be freed twice.
    EXPECT_EQ(zyn_conv_DeleteTask(&task), ZYN_CONV_SUCCESS);
    std::vector<double> z(4);
    EXPECT_EQ(zyn_conv_ExecX(copy, y, nullptr, z.data(), nullptr), ZYN_CONV_SUCCESS);
    // 1, 2, 3 with 1, 10 gives 1, 2 + 10, 3 + 20 and 30. The original is gone by now, so the copy
    // needs its own shapes, strides and settings.
    EXPECT_EQ(z, (std::vector<double>{1, 12, 23, 30}));
    EXPECT_EQ(zyn_conv_DeleteTask(&copy), ZYN_CONV_SUCCESS);

    EXPECT_EQ(zyn_conv_NewTask(nullptr, 1, 0, 0, 1, 2, 1, &three, &two, &four), ZYN_CONV_NULL_POINTER);
    EXPECT_EQ(zyn_conv_ExecX(nullptr, y, nullptr, z.data(), nullptr), ZYN_CONV_NULL_POINTER);
}

TEST(Tasks, AnAttachedObjectIsCopiedAndReleased)
{
    const Task task = real_task(ZYN_CONV_CONVOLUTION, ZYN_CONV_DIRECT, {1}, {1}, {1});
    zyn_conv_task* copy = nullptr;
    // Attaches an object without functions to copy or destroy it. Copying the task must then fail,
    // since sharing the pointer would leave two tasks with one object.
    task->inner = zyn_serv_zyn_malloc(8, 1);
    EXPECT_EQ(zyn_conv_CopyTask(&copy, task.get()), ZYN_CONV_INNER_COPY_FAILED);
    // Hands a new block back through copied. The 0 it returns means success.
    task->inner_copy = [](zyn_conv_task*, void** copied, void*) {
        *copied = zyn_serv_zyn_malloc(8, 1);
        return 0;
    };
    ASSERT_EQ(zyn_conv_CopyTask(&copy, task.get()), ZYN_CONV_SUCCESS);
    EXPECT_NE(copy->inner, task->inner);
    // The copy has no function to destroy its object, so the status reports that, but the task is
    // deleted all the same and the pointer is null.
    EXPECT_EQ(zyn_conv_DeleteTask(&copy), ZYN_CONV_INNER_DESTROY_FAILED);
    EXPECT_EQ(copy, nullptr);
    // Set before the test ends, so that the deleter of task finds a function that reports success.
    task->inner_destroy = [](zyn_conv_task*, void*) { return 0; };
}

}  // namespace
