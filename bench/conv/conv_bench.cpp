// Convolutions against the arithmetic of their plain sums, or against the transforms that they need.
#include <cstdlib>
#include <string>
#include <vector>

#include "base/scalar.h"
#include "dft/descriptor/descriptor.h"
#include "support/bench.h"
#include "zyn/conv.h"

namespace {

/// A whole convolution, or a correlation.
class Task {
public:
    // The result has x + y - 1 elements in each dimension: a 3 by 3 kernel on an image of 1000 by
    // 1000 gives 1002 by 1002.
    Task(int32_t job, int32_t mode, int32_t type, int32_t precision, const std::vector<int32_t>& x,
         const std::vector<int32_t>& y)
    {
        std::vector<int32_t> z;
        for (std::size_t d = 0; d < x.size(); ++d) z.push_back(x[d] + y[d] - 1);
        zyn_conv_NewTask(&task, job, 0, mode, type, precision, static_cast<int32_t>(x.size()), x.data(), y.data(),
                         z.data());
    }
    ~Task() { zyn_conv_DeleteTask(&task); }
    void operator()(const void* x, const void* y, void* z) const
    {
        // Stops the program on failure, since the time of a convolution that wasn't done would
        // look like a good one.
        if (zyn_conv_Exec(task, x, nullptr, y, nullptr, z, nullptr) != ZYN_CONV_SUCCESS) std::abort();
    }

private:
    // Made in the constructor and deleted in the destructor, so a Task must not be copied.
    zyn_conv_task* task;
};

// Times a short filter on a long line. The local x always holds the filter and y the line;
// filter_first decides which of them the task gets as its first operand, both for the shapes and
// for the call.
template <class T>
void filter_line(const std::string& name, int32_t job, int32_t mode, bool filter_first, int32_t filter, int32_t length)
{
    using R = zyn::Real<T>;
    // The number of real parts serves twice: as the type handed to the task, and squared in the
    // count of operations.
    constexpr int parts = zyn::Parts<T>::count;
    const std::vector<T> x(filter), y(length);
    std::vector<T> z(filter + length);
    const Task task(job, mode, parts, sizeof(R) == 8 ? ZYN_CONV_DOUBLE : ZYN_CONV_SINGLE,
                    {filter_first ? filter : length}, {filter_first ? length : filter});
    bench::compare(name, bench::multiply_adds<R>(2.0 * parts * parts * filter * length),
                   [&] { filter_first ? task(x.data(), y.data(), z.data()) : task(y.data(), x.data(), z.data()); });
}

void filter_image(const std::string& name, int32_t mode, int32_t kernel)
{
    const int32_t n = 1000;
    const std::vector<double> x(kernel * kernel, 0.5), y(n * n, 0.5);
    // A little more than needed: the result has n + kernel - 1 elements a side.
    std::vector<double> z((n + kernel) * (n + kernel));
    const Task task(ZYN_CONV_CONVOLUTION, mode, ZYN_CONV_REAL, ZYN_CONV_DOUBLE, {kernel, kernel}, {n, n});
    // Starting with 2.0 keeps the count in floating point. With a kernel of 51 it is about 5.2e9,
    // beyond 32 bits.
    bench::compare(name, bench::multiply_adds<double>(2.0 * n * n * kernel * kernel),
                   [&] { task(x.data(), y.data(), z.data()); });
}

// Times the convolution of two signals of n against two forward transforms, one for each signal,
// and one backward for the result. The product of the spectra is not part of that limit.
void convolve_signals(int32_t n)
{
    const std::vector<double> x(n, 0.5), y(n, 0.25);
    std::vector<double> z(2 * n);
    const Task task(ZYN_CONV_CONVOLUTION, ZYN_CONV_AUTOMATIC, ZYN_CONV_REAL, ZYN_CONV_DOUBLE, {n}, {n});

    using namespace zyn::dft;
    // The smallest power of two that holds the whole result, so that nothing wraps around: 199999
    // elements for n = 100000 need 262144.
    int64_t length = 1;
    while (length < 2 * n - 1) length *= 2;
    Descriptor transform;
    create_descriptor(transform, ZYN_DFT_DOUBLE, ZYN_DFT_REAL, 1, &length);
    // The format and the scale have to be set before the commit, and the commit must come before
    // compute. Packed, the half spectrum fits into the `length` doubles of the signal, so one
    // array is enough.
    set_value(transform, Parameter::packed_format, ZYN_DFT_PACKED_NYQ_SECOND);
    set_scale(transform, Parameter::backward_scale, 1.0 / static_cast<double>(length));
    commit(transform);
    std::vector<double> data(length);
    // Both sides go by elapsed time, which also covers work done by other threads.
    bench::compare(
        "transforms, two signals of " + std::to_string(n), bench::time_of([&] {
            compute(transform, Direction::forward, data.data());
            compute(transform, Direction::forward, data.data());
            compute(transform, Direction::backward, data.data());
        }),
        [&] { task(x.data(), y.data(), z.data()); }, CLOCK_MONOTONIC);
}

}  // namespace

int main()
{
    const auto convolution = ZYN_CONV_CONVOLUTION, correlation = ZYN_CONV_CORRELATION;
    filter_line<double>("direct, 32 on 100,000 doubles", convolution, ZYN_CONV_DIRECT, true, 32, 100000);
    filter_line<float>("direct, 32 on 100,000 floats", convolution, ZYN_CONV_DIRECT, true, 32, 100000);
    filter_line<zyn_z>("direct, 32 on 100,000 complex doubles", convolution, ZYN_CONV_DIRECT, true, 32, 100000);
    // Here the long line is the first operand and the filter the second.
    filter_line<double>("direct correlation with a filter as y", correlation, ZYN_CONV_DIRECT, false, 32, 100000);
    // Both modes are held to the arithmetic of the direct sum, so the automatic one can come in
    // under the limit if it finds a cheaper way.
    for (const int kernel : {3, 5, 15, 51}) {
        const std::string size = ", kernel " + std::to_string(kernel) + " on an image of 1000";
        filter_image("direct" + size, ZYN_CONV_DIRECT, kernel);
        filter_image("automatic" + size, ZYN_CONV_AUTOMATIC, kernel);
    }
    convolve_signals(100000);
}
