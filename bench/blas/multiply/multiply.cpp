// Products of matrices against the multiply-add limit: small, square, odd, thin and transposed ones. Then how long the
// thinnest ones take, in per cent of the same with a side, or depth, of 8, and single rows and columns of C against a
// matrix times a vector.
//
//     bench-blas-multiply [KINDS]      KINDS: say "dz" for double and complex double
#include <algorithm>
#include <cstring>
#include <string>
#include <vector>

#include "base/scalar.h"
#include "support/bench.h"
#include "zyn/blas_level2.h"
#include "zyn/blas_multiply.h"

// One shape to time: C has m rows and n columns, k is the depth summed over, and the letters say
// how A and B are transposed.
struct Product {
    int64_t m, n, k;
    char transa = 'N', transb = 'N';
};

// Sizes such as 7, 17, 65 and 1007 leave a remainder when divided by a power of two, unlike the
// first ones.
constexpr Product products[] = {
    {4, 4, 4},
    {8, 8, 8},
    {16, 16, 16},
    {32, 32, 32},
    {64, 64, 64},
    {256, 256, 256},
    {1000, 1000, 1000},
    {7, 7, 7},
    {17, 17, 17},
    {65, 65, 65},
    {1007, 1007, 1007},
    {1000, 2, 1000},
    {1000, 8, 1000},
    {8, 1000, 1000},
    {1000, 1000, 8},
    {64, 64, 64, 'T', 'N'},
    {64, 64, 64, 'N', 'T'},
    {1000, 1000, 1000, 'T', 'T'},
    {1000, 2, 1000, 'T', 'N'},
};

template <class T, class Gemm>
void run(const char* name, Gemm gemm, T one)
{
    constexpr int parts = zyn::Parts<T>::count;
    for (const Product& p : products) {
        // Large enough for A, B and C whichever way they are transposed: 1000 x 2 x 1000 gets
        // 1001.
        const int64_t ld = std::max({p.m, p.n, p.k}) + 1;
        const std::vector<T> a(ld * ld, one), b = a;
        std::vector<T> c = a;
        // With a zero beta, C is overwritten, so nothing builds up over the repetitions.
        const T beta{};
        const auto what = std::string(name) + " " + p.transa + p.transb + " " + std::to_string(p.m) + " x " +
                          std::to_string(p.n) + " x " + std::to_string(p.k);
        // A complex product takes parts² = 4 real ones, each with its addition.
        bench::compare(what, bench::multiply_adds<zyn::Real<T>>(2.0 * parts * parts * p.m * p.n * p.k), [&] {
            gemm(&p.transa, &p.transb, &p.m, &p.n, &p.k, &one, a.data(), &ld, b.data(), &ld, &beta, c.data(), &ld);
        });
    }
}

// Prints how the time falls as one side shrinks from 8 to 1 while the other two stay at 400, for
// each choice of transpositions and of the thin side.
template <class T, class Gemm>
void run_thin(const char* name, Gemm gemm, T one)
{
    const int64_t wide = 400, ld = wide + 3;
    const std::vector<T> a(ld * wide, one), b = a;
    std::vector<T> c = a;
    const T beta{};
    for (const char* ops : {"NN", "NT", "TN", "TT", "CN", "CT"})
        for (const char side : {'m', 'n', 'k'}) {
            // For a real kind the conjugate transpose is the same as the plain one, already timed
            // under 'T'.
            if (*ops == 'C' && zyn::Parts<T>::count == 1) continue;
            // Indexed by the thin side itself, 1 to 8, so slot 0 goes unused. The second that
            // fills it is a start for the minimum.
            double best[9];
            std::fill_n(best, 9, 1.0);
            // Each round goes through all eight sizes, so a disturbance tends to touch neighbours
            // alike rather than spoil one size, and the minimum over the rounds drops it.
            for (int round = 0; round < 9; ++round)
                for (int64_t thin = 8; thin > 0; --thin) {
                    const int64_t m = side == 'm' ? thin : wide, n = side == 'n' ? thin : wide,
                                  k = side == 'k' ? thin : wide;
                    const auto product = [&](long) {
                        gemm(ops, ops + 1, &m, &n, &k, &one, a.data(), &ld, b.data(), &ld, &beta, c.data(), &ld);
                    };
                    best[thin] = std::min(best[thin], bench::seconds(1, product));
                }
            std::printf("%s %s, 400, %c = 1 ... 7:", name, ops, side);
            // A product with side 4 that takes half the time of side 8 prints 50.
            for (int thin = 1; thin < 8; ++thin) std::printf(" %3.0f", 100 * best[thin] / best[8]);
            std::printf(" %%\n");
        }
}

// Holds a gemm whose result is one row or one column to the gemv that does the same work.
template <class T, class Gemm, class Gemv>
void run_lines(const char* name, Gemm gemm, Gemv gemv, T one)
{
    const int64_t single = 1;
    const T beta{};
    for (const int64_t n : {300, 3000}) {
        const std::vector<T> matrix(n * n, one), x(n, one);
        std::vector<T> y(n, one);
        for (const char* ops : {"NN", "NT", "TN", "TT"})
            for (const bool row : {true, false}) {
                // A row of C is a row times op(B), which gemv computes as the transpose of op(B)
                // times a column: 'T' if B is plain, 'N' if it is transposed. For a column of C
                // the matrix is A and its letter carries over.
                const char op = (row ? ops[1] == 'N' : ops[0] != 'N') ? 'T' : 'N';
                const bench::Bound vector{[&, op](long times) {
                    for (long i = 0; i < times; ++i)
                        gemv(&op, &n, &n, &one, matrix.data(), &n, x.data(), &single, &beta, y.data(), &single);
                }};
                // x lies without gaps either way. Stored as a matrix of one row it needs a leading
                // dimension of 1, as one column n. The same holds for the row or column of C.
                const int64_t ldx = (row ? ops[0] == 'N' : ops[1] != 'N') ? 1 : n, ldy = row ? 1 : n;
                const T *a = row ? x.data() : matrix.data(), *b = row ? matrix.data() : x.data();
                const auto what = std::string(name) + " " + ops + (row ? " one row of " : " one column of ");
                bench::compare(what + std::to_string(n), {vector}, [&] {
                    gemm(ops, ops + 1, row ? &single : &n, row ? &n : &single, &n, &one, a, row ? &ldx : &n, b,
                         row ? &n : &ldx, &beta, y.data(), &ldy);
                });
            }
    }
}

int main(int argc, char** argv)
{
    const char* kinds = argc > 1 ? argv[1] : "sdcz";
    // The first letter of the name decides whether the kind runs. The type of `one` fixes T in the
    // three functions.
    const auto all = [&](const char* name, auto gemm, auto gemv, auto one) {
        if (!std::strchr(kinds, *name)) return;
        run(name, gemm, one);
        run_thin(name, gemm, one);
        run_lines(name, gemm, gemv, one);
    };
    all("sgemm", zyn_blas_xsgemm, zyn_blas_xsgemv, 1.f);
    all("dgemm", zyn_blas_xdgemm, zyn_blas_xdgemv, 1.0);
    all("cgemm", zyn_blas_xcgemm, zyn_blas_xcgemv, zyn_c{1, 0});
    all("zgemm", zyn_blas_xzgemm, zyn_blas_xzgemv, zyn_z{1, 0});
}
