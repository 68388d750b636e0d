// Vector routines against the memory stream: a thousand elements lie in the first-level cache, ten million beyond all
// caches. The double-precision norms, a chain of additions, are also compared with such a chain.
#include <vector>

#include "base/scalar.h"
#include "support/bench.h"
#include "zyn/blas_level1.h"

namespace {

using bench::compare;
using bench::Traffic;

// The routines take their strides by address, so the stride of 1 needs an object.
const int64_t one = 1;

/// Additions that wait for each other.
bench::Limit chain(int64_t additions)
{
    // The empty assembly claims to read and change sum in a vector register. The compiler
    // therefore can't merge or drop additions, and each must wait for the result of the last.
    return bench::time_of([additions] {
        double sum = 0;
        for (int64_t i = 0; i < additions; ++i) {
            sum += 1;
            asm volatile("" : "+x"(sum));
        }
    });
}

// Times one kind of element on vectors of length n. The routines come in as arguments, so one body
// serves real and complex kinds; R is the real type beneath T.
template <class T, class Copy, class Swap, class Scal, class Axpy, class Dot, class Sum, class Norm, class Extreme>
void time_kind(const std::string& kind, int64_t n, Copy copy, Swap swap, Scal scal, Axpy axpy, Dot dot, Sum asum,
               Norm nrm2, Extreme iamax)
{
    using R = zyn::Real<T>;
    std::vector<T> x(n), y(n);
    // Fills x and then y, seen as arrays of reals, from one congruential sequence that wraps at 32
    // bits. Read as signed and scaled by 2^-31, the values lie between -1 and 1, so sums and norms
    // stay moderate.
    uint32_t random = 1;
    for (auto* v : {&x, &y})
        for (R *part = reinterpret_cast<R*>(v->data()), *end = part + n * sizeof(T) / sizeof(R); part < end; ++part)
            *part = static_cast<R>(static_cast<int32_t>(random = random * 1664525 + 1013904223) * 0x1p-31);
    T alpha = {};
    // Sets the real part alone; an imaginary part stays zero. With alpha at -1, repeated calls of
    // scal flip signs but keep magnitudes.
    reinterpret_cast<R&>(alpha) = -1;
    T *a = x.data(), *b = y.data();
    const double bytes = 1.0 * n * sizeof(T);
    const auto name = [&](const char* routine) { return kind + routine + ", " + std::to_string(n); };
    const auto reads = [&](int inputs) { return bench::stream({.inputs = inputs, .bytes = bytes}); };

    compare(name("copy"), bench::stream({.bytes = bytes, .kind = Traffic::copies}),
            [&] { copy(&n, a, &one, b, &one); });
    // Both vectors are read and written back, hence twice the bytes of one.
    compare(name("swap"), bench::stream({.bytes = 2 * bytes, .kind = Traffic::updates}),
            [&] { swap(&n, a, &one, b, &one); });
    compare(name("scal"), bench::stream({.bytes = bytes, .kind = Traffic::updates}),
            [&] { scal(&n, &alpha, a, &one); });
    compare(name("axpy"), bench::stream({.inputs = 2, .bytes = bytes, .kind = Traffic::updates}), [&] {
        // alpha starts at -1, so the first call adds x to y, the second takes it off again, and so
        // on.
        alpha = -alpha;  // back and forth, so that y stays in range
        axpy(&n, &alpha, a, &one, b, &one);
    });
    compare(name("dot"), reads(2), [&] { bench::keep(dot(&n, a, &one, b, &one)); });
    compare(name("asum"), reads(1), [&] { bench::keep(asum(&n, a, &one)); });
    compare(name("iamax"), reads(1), [&] { bench::keep(iamax(&n, a, &one)); });
    // Single precision is held to the memory stream, double to the chain. A complex element counts
    // as two additions: 1000 of them make a chain of 2000.
    if (sizeof(R) == 4)
        compare(name("nrm2"), reads(1), [&] { bench::keep(nrm2(&n, a, &one)); });
    else
        compare(name("nrm2, as a chain"), chain(n * sizeof(T) / sizeof(R)), [&] { bench::keep(nrm2(&n, a, &one)); });
}

// Gives the complex dot products, which write their result through a leading pointer, the shape of
// the real ones, so that time_kind can call both alike. The routine is a template argument, which
// leaves a plain function to pass.
template <auto dot, class T>
T complex_dot(const int64_t* n, const T* x, const int64_t* incx, const T* y, const int64_t* incy)
{
    T result;
    dot(&result, n, x, incx, y, incy);
    return result;
}

}  // namespace

int main()
{
    // A vector takes from 4 KB, for 1000 floats, to 160 MB, for ten million complex doubles.
    for (const int64_t n : {1000, 10000000}) {
        time_kind<double>("d", n, zyn_blas_xdcopy, zyn_blas_xdswap, zyn_blas_dscal, zyn_blas_xdaxpy, zyn_blas_xddot,
                          zyn_blas_dasum, zyn_blas_dnrm2, zyn_blas_idamax);
        time_kind<float>("s", n, zyn_blas_xscopy, zyn_blas_xsswap, zyn_blas_sscal, zyn_blas_xsaxpy, zyn_blas_xsdot,
                         zyn_blas_sasum, zyn_blas_snrm2, zyn_blas_isamax);
        time_kind<zyn_z>("z", n, zyn_blas_xzcopy, zyn_blas_xzswap, zyn_blas_zscal, zyn_blas_xzaxpy,
                         complex_dot<zyn_blas_zdotc, zyn_z>, zyn_blas_dzasum, zyn_blas_dznrm2, zyn_blas_izamax);
        time_kind<zyn_c>("c", n, zyn_blas_xccopy, zyn_blas_xcswap, zyn_blas_cscal, zyn_blas_xcaxpy,
                         complex_dot<zyn_blas_xcdotc, zyn_c>, zyn_blas_scasum, zyn_blas_scnrm2, zyn_blas_icamax);
    }
}
