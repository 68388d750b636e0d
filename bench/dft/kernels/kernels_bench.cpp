// Each kernel beside the plan of its length.
#include "dft/kernels/kernels.h"

#include <cmath>

#include "dft/lines/fields.h"
#include "support/bench.h"

using namespace zyn::dft;
using zyn::Index;

namespace {

// Binds the kernels of one length to a plan. The kernels get only the record, which points to the
// plan, so the plan must live as long as the record is used.
template <class T>
struct Line {
    Line(Data data, Index n, KernelPair kernels) : kernels(kernels)
    {
        Plan<T>::commit(plan, data, n);
        record.length = n;
        record.*Fields<T>::plan[at(data)] = plan.get();
        // The record starts out as zeros, so both scales have to be set, or they would stay 0.
        record.*Fields<T>::scale[0] = record.*Fields<T>::scale[1] = 1;
        record.packed_format = ZYN_DFT_PACKED_NYQ_SECOND;
    }

    /// As many operations as one transform of complex data, or half of them.
    template <class RunPlan>
    void time(const std::string& name, double operations, RunPlan run_plan)
    {
        const auto limit = bench::multiply_adds<T>(operations);
        for (const auto& way : {std::pair("forward, ", kernels.forward), std::pair("backward, ", kernels.backward)})
            bench::compare(name + way.first + std::to_string(record.length), limit,
                           [&] { way.second(in, out, &record, work); });
        // The plan is held to the same limit as the kernels, which makes the figures comparable.
        bench::compare(name + "plan, " + std::to_string(record.length), limit, run_plan);
    }

    std::unique_ptr<Plan<T>> plan;
    KernelPair kernels;
    zyn_dft_record record = {};
    // 2048 numbers hold 1024 complex ones, the longest length in main; a longer one needs larger
    // arrays.
    alignas(64) T in[2048] = {}, out[2048] = {};
    alignas(64) char work[1 << 15];
};

template <class T>
void time_real(const std::string& name)
{
    for (const Index n : {8, 16, 32, 64}) {
        Line<T> line(Data::real, n, real_kernels<T>(n));
        // For n = 8 this is 2.5 · 8 · 3 = 60 operations, against 120 for complex data.
        line.time(name, 2.5 * n * std::log2(n),
                  [&] { line.plan->real(Direction::forward, PackedOrder::native, line.in, line.out, line.work); });
    }
}

}  // namespace

int main()
{
    for (const Index n : {2,  3,  4,  5,  6,  7,  8,  9,  10, 12, 13, 15, 16, 20, 23, 24,  25,  30,  31,  32,
                          36, 40, 45, 47, 48, 49, 50, 53, 54, 56, 59, 60, 61, 63, 64, 128, 256, 512, 1024}) {
        Line<double> line(Data::complex, n, complex_kernels<double>(n));
        line.time("complex ", 5.0 * n * std::log2(n),
                  [&] { line.plan->complex(Direction::forward, line.in, line.out, line.work); });
    }
    time_real<double>("real double ");
    time_real<float>("real float ");
}
