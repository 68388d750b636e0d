// Passes and codelets: 5·n·log2 n operations for complex data, half of them for real data.
#include "dft/engine/mixed.h"

#include <cmath>

#include "dft/engine/codelets.h"
#include "support/bench.h"

using namespace zyn::dft;

namespace {

// The limit for a complex transform of n: about 49800 operations for n = 1000.
template <class T>
bench::Limit limit(double n)
{
    return bench::multiply_adds<T>(5 * n * std::log2(n));
}

template <class T>
void time_all(const std::string& precision)
{
    const auto name = [&](const char* what, long n) { return precision + " " + what + ", " + std::to_string(n); };
    for (const long n : {60, 96, 153, 360, 1000, 1001, 10000, 100000}) {
        // The plan and its roots are made once, outside the timing. It tells how many bytes of
        // scratch it needs, here turned into elements of T.
        const MixedRadix<T> plan(n, roots_of_unity<T>(n));
        std::vector<T, TableAllocator<T>> in(2 * n), out(2 * n), work(plan.work_bytes() / sizeof(T));
        bench::compare(name("complex", n), limit<T>(n),
                       [&] { plan.complex(Direction::forward, in.data(), out.data(), work.data()); });
        // One length is enough to compare the variants. The split one uses the same arrays, with
        // real parts in the first n elements and imaginary parts in the last n.
        if (n == 1000) {
            bench::compare(name("complex in place", n), limit<T>(n),
                           [&] { plan.complex(Direction::backward, in.data(), in.data(), work.data()); });
            bench::compare(name("split", n), limit<T>(n),
                           [&] { plan.split(in.data(), in.data() + n, out.data(), out.data() + n, work.data()); });
        }
        // Real passes are timed for odd lengths, here 153 and 1001.
        if (n % 2) {
            const auto half = bench::multiply_adds<T>(2.5 * n * std::log2(n));
            bench::compare(name("real", n), half,
                           [&] { plan.real(Direction::forward, in.data(), out.data(), work.data()); });
        }
    }
    for (const long n : {7000, 30030}) {
        // With a scrambled spectrum the transform gets no scratch array. The lengths have small
        // prime factors: 7000 = 2³·5³·7 and 30030 = 2·3·5·7·11·13.
        const MixedRadix<T> plan(n, roots_of_unity<T>(n), MixedRadix<T>::Spectrum::scrambled);
        std::vector<T, TableAllocator<T>> in(2 * n), out(2 * n);
        bench::compare(name("scrambled", n), limit<T>(n),
                       [&] { plan.complex(Direction::forward, in.data(), out.data(), nullptr); });
    }
    for (const int n : {3, 4, 5, 6, 7, 8, 9, 10, 11, 12, 13, 14, 15, 16, 32}) {
        // The codelet is looked up once, so the timing covers just the call.
        const auto codelet = complex_codelet<T>(n, Direction::forward, false);
        // 64 elements hold 32 complex numbers, the longest codelet in the list.
        alignas(16) T in[64] = {}, out[64];
        bench::compare(name("complex codelet", n), limit<T>(n), [&] { codelet(in, out, 1); });
    }
}

}  // namespace

int main()
{
    time_all<double>("double");
    time_all<float>("float");
}
