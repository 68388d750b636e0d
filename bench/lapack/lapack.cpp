// Panels, small factorizations, rotations and reflectors against the processor's multiplications and additions,
// tridiagonal solves against their chains of dependent operations, panel products against this library's whole ones.
#include <string>
#include <vector>

#include "base/scalar.h"
#include "support/bench.h"
#include "zyn/blas_level2.h"
#include "zyn/lapack.h"

namespace {

using std::vector;

// Strides are passed by address, so the 1 needs an object.
constexpr int64_t one = 1;

/// What one right-hand side has to wait for: from both ends a product and a difference a row, then a further product.
void solve_chain(int64_t n)
{
    double x = 1, factor = 0.5, other = 1;
    // Makes the compiler take both values as unknown from here on, so that it can't work out the
    // loops in advance or simplify them.
    asm volatile("" : "+x"(factor), "+x"(other));
    // Each x needs the one before, so the steps can't overlap. The values settle near 2/3 here and
    // near 0.4 in the second loop, far from overflow and from slow subnormal numbers.
    for (int64_t i = 0; i < n / 2; ++i) x = other - x * factor;
    for (int64_t i = 0; i < n / 2; ++i) x = (other - x * factor) * factor;
    bench::keep(x);
}

/// With pivots from above: a product and a difference on the way down, two differences and a quotient on the way back.
void pivoted_chain(int64_t n)
{
    double x = 1, factor = 0.5, other = 1;
    asm volatile("" : "+x"(factor), "+x"(other));
    for (int64_t i = 0; i < n; ++i) x = other - x * factor;
    // Unless told to ignore rounding, the compiler can't reduce this step to -x, its value in
    // exact arithmetic.
    for (int64_t i = 0; i < n; ++i) x = ((other - x * factor) - other) / factor;
    bench::keep(x);
}

void time_tridiagonal()
{
    const int64_t n = 1000, many = 8;
    const vector<double> dl(n, 0.25), d(n, 0.5), du(n, 0.25), du2(n, 0.125);
    vector<double> b(n * many, 1);
    vector<int64_t> ipiv(n);
    // Pivots count from 1, and each row names itself, so no rows are exchanged.
    for (int64_t i = 0; i < n; ++i) ipiv[i] = i + 1;
    int64_t info;
    // The limit stays one chain for eight right-hand sides too: they don't depend on each other,
    // so their chains can overlap.
    for (const int64_t nrhs : {one, many})
        for (const char* trans : {"N", "T"})
            bench::compare(
                "ddttrsb " + std::string(trans) + ", " + std::to_string(nrhs) + " by one chain",
                bench::time_of([] { solve_chain(1000); }, *trans == 'T' ? 2 : 1),
                [&] { zyn_lapack_ps_ddttrsb(trans, &n, &nrhs, dl.data(), d.data(), du.data(), b.data(), &n, &info); });
    const int64_t itrans = 0;
    for (const int64_t nrhs : {one, many})
        bench::compare("dgtts2, " + std::to_string(nrhs) + " by one chain", bench::time_of([] { pivoted_chain(1000); }),
                       [&] {
                           zyn_lapack_ps_dgtts2(&itrans, &n, &nrhs, dl.data(), d.data(), du.data(), du2.data(),
                                                ipiv.data(), b.data(), &n);
                       });
}

template <class R, class Routine>
void time_cholesky(const std::string& name, Routine factorize)
{
    for (const int64_t n : {32, 64}) {
        vector<R> start(n * n, 1), a;
        // Steps of n + 1 run down the diagonal. With n there and 1 elsewhere the matrix is
        // positive definite: for n = 32 its eigenvalues are 31 and 63.
        for (int64_t i = 0; i < n; ++i) start[i * (n + 1)] = R(n);
        int64_t info;
        bench::compare(name + ", " + std::to_string(n), bench::multiply_adds<R>(n * n * n / 3.0), [&] {
            // The factorization overwrites a, and a second run would factorize the factor instead,
            // so every run starts from a copy, whose time counts too.
            a = start;
            factorize("", &n, a.data(), &n, &info);
        });
    }
}

/// A rotation of two elements takes four products and two sums, a reflector a product and a sum twice for each element.
template <class T, class Rotations, class Reflector>
void time_turns(const std::string& kind, Rotations rotate, Reflector reflect)
{
    const int64_t m = 500, n = 200, order = 6;
    vector<T> a(m * n);
    // 0.8² + 0.6² = 1, so these are true rotations and repeated runs don't make the elements grow.
    const vector<zyn::Real<T>> c(m, 0.8), s(m, 0.6);
    bench::compare(kind + "lasr_lvf, 500 x 200", bench::multiply_adds<zyn::Real<T>>(8. * zyn::Parts<T>::count * m * n),
                   [&] { rotate(&m, &n, c.data(), s.data(), a.data(), &m); });
    const vector<T> v(order, zyn::number<T>(0.1));
    const T tau = zyn::number<T>(0.5);
    for (const char* side : {"L", "R"}) {
        // From the left the reflector acts on 6 x 200 elements, from the right on 200 x 6. Both
        // are 1200 elements, so one limit serves: 4800 operations for real and 19200 for complex
        // numbers.
        const bool left = *side == 'L';
        bench::compare(kind + "larfx " + side + ", order 6",
                       bench::multiply_adds<zyn::Real<T>>((zyn::Complex<T> ? 16. : 4.) * order * n), [&] {
                           // The null pointer stands for the work array, which larfx in LAPACK
                           // doesn't touch for orders below 11.
                           reflect(side, left ? &order : &n, left ? &n : &order, v.data(), &tau, a.data(),
                                   left ? &order : &n, nullptr);
                       });
    }
}

template <class T, class Whole, class Panel>
void time_product(const std::string& name, Whole whole, Panel panel)
{
    for (const int64_t n : {1000, 2000})
        for (const char* uplo : {"U", "L"}) {
            const vector<T> a(n * n), x(n);
            vector<T> y(n);
            const T alpha = zyn::number<T>(1), beta = alpha;
            const auto limit =
                bench::time_of([&] { whole(uplo, &n, &alpha, a.data(), &n, x.data(), &one, &beta, y.data(), &one); });
            // Given n for the panel's width as well, the panel routine does the whole product, so
            // that both times are for equal work.
            bench::compare(name + ' ' + uplo + " by the whole product, " + std::to_string(n), limit,
                           [&] { panel(uplo, &n, &n, &alpha, a.data(), &n, x.data(), &one, &beta, y.data()); });
        }
}

template <class T, class Routine>
void time_update(const std::string& name, Routine update)
{
    const int64_t n = 1000, k = 32;
    const vector<T> a(n * k), b(n * k);
    vector<T> c(n * n);
    // Each of the n(n + 1) / 2 elements of a triangle gets 2k products and as many sums, with four
    // times as many operations for complex numbers. Here that is 4 · 32 · 500500 = 64064000 for
    // real ones.
    const double operations = (zyn::Complex<T> ? 16.0 : 4.0) * k * n * (n + 1) / 2;
    for (const char* uplo : {"U", "L"})
        bench::compare(name + ' ' + uplo + ", 1000 x 32", bench::multiply_adds<zyn::Real<T>>(operations), [&] {
            update(uplo, "N", &n, &k, &n, nullptr, a.data(), &n, b.data(), &n, nullptr, c.data(), &n);
        });
}

}  // namespace

int main()
{
    time_tridiagonal();
    time_cholesky<float>("spotrf_l_small", zyn_lapack_ps_spotrf_l_small);
    time_cholesky<float>("spotrf_u_small", zyn_lapack_ps_spotrf_u_small);
    time_cholesky<double>("dpotrf_l_small", zyn_lapack_ps_dpotrf_l_small);
    time_cholesky<double>("dpotrf_u_small", zyn_lapack_ps_dpotrf_u_small);
    time_turns<double>("d", zyn_lapack_ps_dlasr_lvf, zyn_lapack_ps_dlarfx);
    time_turns<zyn_c>("c", zyn_lapack_ps_clasr_lvf, zyn_lapack_ps_clarfx);
    time_product<float>("ssymv_nb", zyn_blas_xssymv, zyn_lapack_ps_ssymv_nb);
    time_product<double>("dsymv_nb", zyn_blas_xdsymv, zyn_lapack_ps_dsymv_nb);
    time_product<zyn_c>("chemv_nb", zyn_blas_chemv, zyn_lapack_ps_chemv_nb);
    time_product<zyn_z>("zhemv_nb", zyn_blas_zhemv, zyn_lapack_ps_zhemv_nb);
    time_update<float>("ssyr2k_nb", zyn_lapack_ps_ssyr2k_nb);
    time_update<double>("dsyr2k_nb", zyn_lapack_ps_dsyr2k_nb);
    time_update<zyn_c>("cher2k_nb", zyn_lapack_ps_cher2k_nb);
    time_update<zyn_z>("zher2k_nb", zyn_lapack_ps_zher2k_nb);
}
