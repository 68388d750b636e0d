/*
 * Times planned transforms, first in double and then in single precision, against the time the
 * processor takes for their nominal count of multiplications and additions. For one length the
 * plans are committed first and the buffers sized after them, so that the timed lambdas do nothing
 * but transform. The lambdas of a length share their buffers, and no result is checked.
 */
#include "dft/engine/plan.h"

#include <cmath>

#include "support/bench.h"

using namespace zyn::dft;
using zyn::Index;

namespace {

template <class T>
std::unique_ptr<Plan<T>> commit(Data data, Index n)
{
    std::unique_ptr<Plan<T>> plan;
    Plan<T>::commit(plan, data, n);
    return plan;
}

/// 5·n·log2 n operations for complex data, half of them for real data.
template <class T>
void time_all(const std::string& precision)
{
    const auto name = [&](const char* what, Index n) { return precision + " " + what + ", " + std::to_string(n); };
    for (const Index n :
         {5,    8,    13,   15,   16,   32,   60,    64,    96,    128,   153,    256,     360,     512,     1000,
          1001, 1009, 1024, 2048, 4096, 8192, 10000, 16384, 50000, 65536, 100000, 1000000, 1 << 20, 3 << 20, 1 << 22}) {
        const double operations = 5.0 * n * std::log2(n);
        const auto limit = bench::multiply_adds<T>(operations);
        // All three plans are made even for lengths that stop after the first comparison, as the
        // work buffer is sized from the real plan too.
        const auto complex = commit<T>(Data::complex, n), split = commit<T>(Data::split, n),
                   real = commit<T>(Data::real, n);
        std::vector<T, TableAllocator<T>> in(2 * n), out(2 * n);
        std::vector<char> work(std::max(complex->work_bytes(), real->work_bytes()));
        bench::compare(name("complex", n), limit,
                       [&] { complex->complex(Direction::forward, in.data(), out.data(), work.data()); });
        // Seven of the 30 lengths go on to the other layouts; the rest stop here.
        if (n != 64 && n != 153 && n != 1000 && n != 1001 && n != 16384 && n != 65536 && n != 3 << 20) continue;
        bench::compare(name("in place", n), limit,
                       [&] { complex->complex(Direction::backward, in.data(), in.data(), work.data()); });
        bench::compare(name("split", n), limit, [&] {
            // Real parts fill the first n places of a buffer and imaginary parts the next n, which
            // together are the 2n of complex data.
            split->split(Direction::forward, in.data(), in.data() + n, out.data(), out.data() + n, work.data());
        });
        bench::compare(name("real", n), bench::multiply_adds<T>(operations / 2), [&] {
            real->real(Direction::forward, PackedOrder::native, in.data(), out.data(), work.data());
        });
    }
    for (const Index n : {7000, 30030}) {
        const auto scrambled = commit<T>(Data::scrambled, n);
        std::vector<T, TableAllocator<T>> in(2 * n), out(2 * n);
        bench::compare(name("scrambled", n), bench::multiply_adds<T>(5.0 * n * std::log2(n)),
                       [&] { scrambled->complex(Direction::forward, in.data(), out.data()); });
    }
}

}  // namespace

int main()
{
    time_all<double>("double");
    time_all<float>("float");
}
