// Products, updates and solves with a matrix and a vector against the larger one of two limits: one pass over as much
// of the matrix as they read, and their multiplications and additions.
#include <algorithm>
#include <string>
#include <type_traits>
#include <vector>

#include "support/bench.h"
#include "zyn/blas_level2.h"

namespace {

using bench::Traffic;

constexpr int64_t one = 1;

/// An identity matrix: repeated products and solves neither grow nor shrink.
template <class T>
struct Data {
    std::vector<T> a, x, y;

    // Ones in both vectors, zeros in the matrix until the loop below sets its diagonal.
    explicit Data(int64_t n) : a(n * n), x(n, number(1)), y(n, number(1))
    {
        // Diagonal elements of an n by n matrix without gaps lie n + 1 apart: 0, 201, 402 for n =
        // 200.
        for (int64_t i = 0; i < n; ++i) a[i * (n + 1)] = number(1);
    }
    // Builds a T from a real number. Complex types are known by their member re and get a zero
    // imaginary part; others are converted directly.
    static T number(float re)
    {
        if constexpr (requires(T t) { t.re; })
            return {re, 0};
        else
            return re;
    }
};

/// `uses`: products with each element
template <class T>
bench::Limit pass(double elements, int uses = 1, decltype(Traffic::kind) kind = Traffic::reads)
{
    using R = std::conditional_t<sizeof(T) == 16 || std::is_same_v<T, double>, double, float>;
    // A real product with its addition is 2 operations. A complex one has 4 multiplications and 4
    // additions, so 8. R is double for 16-byte elements and for double itself, otherwise float.
    const int operations = std::is_same_v<T, R> ? 2 : 8;
    // Memory is charged once for each element however often it is used; the arithmetic below grows
    // with `uses`.
    const auto memory = bench::stream({.inputs = 1, .bytes = elements * sizeof(T), .kind = kind});
    const auto arithmetic = bench::multiply_adds<R>(operations * uses * elements);
    return bench::slower_of(memory, arithmetic);
}

// Times gemv for the kind p, plain and transposed. The letter is pasted into the type and the
// routine's name, and the braces keep T, d, alpha and beta apart from the variables of main. The
// small alpha lets y grow by just a thousandth of x with each call.
#define GENERAL(p, n)                                                                                                  \
    {                                                                                                                  \
        using T = zyn_##p;                                                                                             \
        Data<T> d(n);                                                                                                  \
        const T alpha = d.number(1e-3f), beta = d.number(1);                                                           \
        for (const char* trans : {"N", "T"})                                                                           \
            bench::compare(#p "gemv " + std::string(trans) + ", " + std::to_string(n), pass<T>(n * n), [&] {           \
                zyn_blas_x##p##gemv(trans, &n, &n, &alpha, d.a.data(), &n, d.x.data(), &one, &beta, d.y.data(), &one); \
            });                                                                                                        \
    }

}  // namespace

int main()
{
    for (const int64_t n : {200, 3000}) {
        GENERAL(d, n)
        GENERAL(s, n)
        GENERAL(c, n)
        GENERAL(z, n)
        const std::string size = ", " + std::to_string(n);
        // Elements of one triangle with its diagonal: 20100 for n = 200. One of n and n + 1 is
        // even, so the division is exact.
        const double half = n * (n + 1) / 2;
        const double alpha = 1e-3, beta = 1;
        const zyn_z z_alpha = {1e-3, 0}, z_beta = {1, 0};
        Data<double> d(n);
        Data<zyn_z> z(n);
        // Room for one packed triangle. dspmv reads it and writes to y, so its contents don't
        // change between repetitions.
        std::vector<double> ap(d.a.begin(), d.a.begin() + n * (n + 1) / 2);
        bench::compare("dger" + size, pass<double>(n * n, 1, Traffic::updates),
                       [&] { zyn_blas_dger(&n, &n, &alpha, d.x.data(), &one, d.y.data(), &one, d.a.data(), &n); });
        // dger has added to the matrix at each repetition. The triangular products and solves
        // below work in place on x and need the identity back, or x would drift from call to call.
        d = Data<double>(n);
        for (const char* uplo : {"U", "L"}) {
            const std::string triangle = std::string(" ") + uplo + size;
            // Two uses for each element: one stored off the diagonal stands for its mirror image
            // too, and so enters two components of y.
            bench::compare("dsymv" + triangle, pass<double>(half, 2), [&] {
                zyn_blas_xdsymv(uplo, &n, &alpha, d.a.data(), &n, d.x.data(), &one, &beta, d.y.data(), &one);
            });
            bench::compare("zhemv" + triangle, pass<zyn_z>(half, 2), [&] {
                zyn_blas_zhemv(uplo, &n, &z_alpha, z.a.data(), &n, z.x.data(), &one, &z_beta, z.y.data(), &one);
            });
            bench::compare("dspmv" + triangle, pass<double>(half, 2), [&] {
                zyn_blas_dspmv(uplo, &n, &alpha, ap.data(), d.x.data(), &one, &beta, d.y.data(), &one);
            });
            for (const char* trans : {"N", "T"}) {
                const std::string kind = std::string(" ") + uplo + trans + size;
                // The third letter, "N", says that the diagonal is not taken as ones but read from
                // the matrix.
                bench::compare("dtrmv" + kind, pass<double>(half),
                               [&] { zyn_blas_xdtrmv(uplo, trans, "N", &n, d.a.data(), &n, d.x.data(), &one); });
                bench::compare("dtrsv" + kind, pass<double>(half),
                               [&] { zyn_blas_dtrsv(uplo, trans, "N", &n, d.a.data(), &n, d.x.data(), &one); });
            }
        }
        // The rank updates write to the matrix, so they come after the solves that rely on the
        // identity. Updates load and store the triangle, hence the other kind of traffic.
        bench::compare("dsyr U" + size, pass<double>(half, 1, Traffic::updates),
                       [&] { zyn_blas_xdsyr("U", &n, &alpha, d.x.data(), &one, d.a.data(), &n); });
        // Each element gets x·y and y·x added, so two products in one pass over memory.
        bench::compare("dsyr2 U" + size, pass<double>(half, 2, Traffic::updates),
                       [&] { zyn_blas_xdsyr2("U", &n, &alpha, d.x.data(), &one, d.y.data(), &one, d.a.data(), &n); });
    }
}
