// Products and solutions with symmetric and triangular matrices against the multiply-add limit.
//
//     level3 [KINDS [ROUTINES [LARGEST]]]      say: level3 d "trsm trmm" 2000
#include <cstdlib>
#include <cstring>
#include <string>
#include <vector>

#include "base/scalar.h"
#include "support/bench.h"
#include "zyn/blas_level3.h"
#include "zyn/blas_multiply.h"

namespace {

const char* kinds = "dszc";
// Searched with strstr, so a part of a word counts as well: asking for "zgemm3m" also selects
// "gemm", which it contains.
const char* routines = "gemm symm syrk syr2k trmm trsm zgemm3m cgemm3m dzgemm scgemm";
// Sizes above this end the loops of run and run_by_real_ones. run_thin doesn't look at it.
int64_t largest = 1000;

// The signature that trmm and trsm share: side, triangle, transposition and diagonal, then sizes,
// alpha, the triangular matrix and the right-hand sides, which the result overwrites.
template <class T>
using Triangular = void(const char*, const char*, const char*, const char*, const int64_t*, const int64_t*, const T*,
                        const T*, const int64_t*, T*, const int64_t*);

// Times the routines of one kind on square matrices of growing size. T can't be deduced from the
// letter, so the caller names it.
template <class T, class Gemm, class Symm, class Syrk, class Syr2k>
void run(char kind, Gemm gemm, Symm symm, Syrk syrk, Syr2k syr2k, Triangular<T> trmm, Triangular<T> trsm)
{
    if (!std::strchr(kinds, kind)) return;
    for (const int64_t n : {8, 64, 256, 1000, 2000}) {
        if (n > largest) return;
        // Two spare rows under each column, so the matrices don't lie in memory without gaps.
        const int64_t ld = n + 2;
        T one{}, zero{}, small{};
        reinterpret_cast<zyn::Real<T>&>(one) = 1;
        reinterpret_cast<zyn::Real<T>&>(small) = 1e-6;
        // Ones on the diagonal of a and 1e-6 elsewhere. trmm and trsm overwrite b again and again,
        // and a matrix this near to the identity changes it slowly.
        std::vector<T> a(ld * n, small), b(ld * n, one), c = b;
        for (int64_t i = 0; i < n; ++i) a[i * (ld + 1)] = one;
        // n³ multiply-add operations, times the square of the number of real parts: half of a full
        // product. For n = 64 and a real kind this is 262144, and gemm gets 524288.
        const double half = 1.0 * n * n * n * zyn::Parts<T>::count * zyn::Parts<T>::count;
        // Leaves out routines that weren't asked for, and otherwise builds the label and the limit
        // from the count of operations.
        const auto time = [&](const char* routine, const std::string& options, double operations, auto call) {
            if (!std::strstr(routines, routine)) return;
            bench::compare(kind + std::string(routine) + " " + options + " " + std::to_string(n),
                           bench::multiply_adds<zyn::Real<T>>(operations), call);
        };
        time("gemm", "N N", 2 * half,
             [&] { gemm("N", "N", &n, &n, &n, &one, a.data(), &ld, b.data(), &ld, &zero, c.data(), &ld); });
        for (const char* side : {"L", "R"})
            time("symm", side, 2 * half,
                 [&] { symm(side, "U", &n, &n, &one, a.data(), &ld, b.data(), &ld, &zero, c.data(), &ld); });
        // syrk computes one triangle of the result, half the work of gemm. syr2k sums two products
        // for that triangle, which brings it back to the whole.
        for (const char* trans : {"N", "T"}) {
            time("syrk", trans, half, [&] { syrk("L", trans, &n, &n, &one, a.data(), &ld, &zero, c.data(), &ld); });
            time("syr2k", trans, 2 * half,
                 [&] { syr2k("L", trans, &n, &n, &one, a.data(), &ld, b.data(), &ld, &zero, c.data(), &ld); });
        }
        // Each string packs three arguments, side, triangle and transposition. BLAS looks at the
        // first character of each, so pointers to successive letters will do: "RUT" is right,
        // upper, transposed.
        for (const char* options : {"LUN", "LLN", "LUT", "LLT", "RUN", "RLN", "RUT", "RLT"}) {
            time("trmm", options, half,
                 [&] { trmm(options, options + 1, options + 2, "N", &n, &n, &one, a.data(), &ld, b.data(), &ld); });
            time("trsm", options, half,
                 [&] { trsm(options, options + 1, options + 2, "N", &n, &n, &one, a.data(), &ld, b.data(), &ld); });
        }
    }
}

/// Triangles with few systems, updates with few steps.
template <class T, class Syrk>
void run_thin(char kind, Syrk syrk, Triangular<T> trmm, Triangular<T> trsm)
{
    if (!std::strchr(kinds, kind)) return;
    // One leading dimension for all shapes below, of which the 400 by 400 result of syrk is the
    // largest.
    const int64_t ld = 403;
    T one{};
    reinterpret_cast<zyn::Real<T>&>(one) = 1;
    // Both start at zero. With a then made the identity, the products and solves in place leave b
    // as it is, however often they run.
    std::vector<T> a(ld * ld), b(ld * ld);
    for (int64_t i = 0; i < ld; ++i) a[i * (ld + 1)] = one;
    const auto time = [&](const std::string& what, double steps, auto call) {
        constexpr int parts = zyn::Parts<T>::count * zyn::Parts<T>::count;
        bench::compare(kind + what, bench::multiply_adds<zyn::Real<T>>(steps * parts), call);
    };
    for (const auto& routine : {std::pair{"trmm", trmm}, {"trsm", trsm}})
        for (const char* options : {"LUN", "LUT", "RUN"})
            for (const int64_t order : {4, 64, 300})
                for (const int64_t systems : {1, 2, 8}) {
                    if (!std::strstr(routines, routine.first)) continue;
                    // The triangle stands on the side of its order, the systems take the other:
                    // order 64 with 2 systems is 64 x 2 from the left and 2 x 64 from the right.
                    // The names refer to the loop variables, whose addresses the routine gets.
                    const auto &m = *options == 'L' ? order : systems, &n = *options == 'L' ? systems : order;
                    // A triangle takes about order² operations for each system: 64 · 64 · 2 =
                    // 8192.
                    time(routine.first + (" " + std::string(options)) + " " + std::to_string(m) + " x " +
                             std::to_string(n),
                         1.0 * order * order * systems, [&] {
                             routine.second(options, options + 1, options + 2, "N", &m, &n, &one, a.data(), &ld,
                                            b.data(), &ld);
                         });
                }
    // One triangle of the 400 by 400 result costs n²·k operations, half of a full product: 640000
    // for k = 4.
    for (const char* trans : {"N", "T"})
        for (const int64_t n = 400; const int64_t k : {1, 4, 8})
            if (std::strstr(routines, "syrk"))
                time("syrk " + std::string(trans) + " 400 x " + std::to_string(k), 1.0 * n * n * k,
                     [&] { syrk("L", trans, &n, &k, &one, a.data(), &ld, &one, b.data(), &ld); });
}

/// Complex products by way of `products` real ones, square and with few steps.
template <class A, class T, class Multiply>
void run_by_real_ones(const char* name, Multiply multiply, int products)
{
    // The size of T tells the kind: 8 bytes are a pair of floats, otherwise it is complex double.
    if (!std::strchr(kinds, sizeof(T) == 8 ? 'c' : 'z') || !std::strstr(routines, name)) return;
    for (const auto& size : {std::pair<int64_t, int64_t>{400, 4}, {64, 64}, {256, 256}, {1000, 1000}, {2000, 2000}}) {
        const int64_t n = size.first, k = size.second;
        if (n > largest) return;
        // a is all zeros, so c, to which each call adds, stays at zero.
        const std::vector<A> a(n * k);
        const std::vector<T> b(n * k, T{1, 1});
        std::vector<T> c(n * n);
        const T one = {1, 0};
        // Each real product counts 2·n²·k operations: 400 with depth 4 and three products make
        // 3,840,000.
        bench::compare(name + (" " + std::to_string(n)) + ", depth " + std::to_string(k),
                       bench::multiply_adds<zyn::Real<T>>(2.0 * products * n * n * k),
                       [&] { multiply("N", "N", &n, &n, &k, &one, a.data(), &n, b.data(), &k, &one, c.data(), &n); });
    }
}

}  // namespace

int main(int argc, char** argv)
{
    if (argc > 1) kinds = argv[1];
    if (argc > 2) routines = argv[2];
    if (argc > 3) largest = std::atoll(argv[3]);
// Pastes the letter into the type and the names of the routines, and passes its character on as
// the kind.
#define RUN(p)                                                                                               \
    run<zyn_##p>(#p[0], zyn_blas_x##p##gemm, zyn_blas_x##p##symm, zyn_blas_x##p##syrk, zyn_blas_x##p##syr2k, \
                 zyn_blas_x##p##trmm, zyn_blas_x##p##trsm);                                                  \
    run_thin<zyn_##p>(#p[0], zyn_blas_x##p##syrk, zyn_blas_x##p##trmm, zyn_blas_x##p##trsm);
    RUN(d)
    RUN(s)
    RUN(z)
    RUN(c)
    run_by_real_ones<zyn_z, zyn_z>("zgemm3m", zyn_blas_xzgemm3m, 3);
    run_by_real_ones<zyn_c, zyn_c>("cgemm3m", zyn_blas_xcgemm3m, 3);
    // A real matrix times a complex one takes two real products, one for each part. The 3m
    // routines above take three in place of the usual four.
    run_by_real_ones<double, zyn_z>("dzgemm", zyn_blas_xdzgemm, 2);
    run_by_real_ones<float, zyn_c>("scgemm", zyn_blas_xscgemm, 2);
}
