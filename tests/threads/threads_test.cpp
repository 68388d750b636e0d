// Several threads call every domain at once: each gets what one thread alone gets. The thread sanitizer also sees the
// races that have no effect here: ./check threads.
#include <gtest/gtest.h>

#include <algorithm>
#include <atomic>
#include <string>
#include <thread>
#include <vector>

#include "zyn/bigint.h"
#include "zyn/blas.h"
#include "zyn/conv.h"
#include "zyn/dft.h"
#include "zyn/lapack.h"
#include "zyn/pde.h"
#include "zyn/serv.h"
#include "zyn/spblas.h"
#include "zyn/trans.h"
#include "zyn/xblas.h"

namespace {

using Numbers = std::vector<double>;
using Integers = std::vector<int64_t>;

// Also the user_threads of one shared transform below, which all these threads may compute with at
// the same time.
constexpr int thread_count = 8;
// Routines take such arguments by address, so the threads read the same constants at once.
constexpr int64_t n = 100, one = 1;
constexpr double alpha = 1, beta = 0;

/// Fractions, so that another order of additions shows.
Numbers numbers(int64_t count)
{
    // The numbers run 1, 1/2, … 1/13 and start again. They depend on the place and not on the
    // count, so numbers(n) equals the first n of a, as work_buffer needs.
    Numbers x(count);
    for (int64_t i = 0; i < count; ++i) x[i] = 1. / double(1 + i % 13);
    return x;
}

/// Dense matrices of order n.
const Numbers a = numbers(n * n), b = numbers(n * n);

/// n rows of three entries each, or of three blocks, around the diagonal; rows and columns count from 1.
struct Sparse {
    // Row i starts at begin[i - 1] and ends before begin[i], which is why &sparse.begin[1] can
    // serve as the array of row ends. The first and last rows have two entries, so begin runs 1,
    // 3, 6, … 299.
    Integers rows, columns, begin = {1};
    Sparse()
    {
        for (int64_t i = 1; i <= n; ++i) {
            for (int64_t j = std::max(i - 1, one); j <= std::min(i + 1, n); ++j) {
                rows.push_back(i);
                columns.push_back(j);
            }
            begin.push_back(static_cast<int64_t>(rows.size()) + 1);
        }
    }
} const sparse;
// 3 * 100 - 2 = 298. This must stand after sparse, because the objects of one source file are
// initialized in the order of their definitions.
const int64_t entries = static_cast<int64_t>(sparse.rows.size());

// A diagonal of 100 outweighs the 99 other elements of a row, which are at most 1, so the matrix
// is positive definite. The factor replaces the matrix, hence the copy of a.
Numbers cholesky()
{
    Numbers matrix = a;
    for (int64_t i = 0; i < n; ++i) matrix[i * (n + 1)] = n;
    int64_t info = 0;
    zyn_lapack_ps_dpotrf_l_small("L", &n, matrix.data(), &n, &info);
    return matrix;
}

/// With a reciprocal for each pivot, in a work buffer.
Numbers tridiagonal()
{
    // The routine takes factors, not the matrix: D is 4 throughout, and the numbers of a stand
    // beside the unit diagonal of L. The n columns of b are solved in the copy x.
    const Numbers d(n, 4);
    Numbers x = b;
    zyn_lapack_ps_dptts2(&n, &n, d.data(), a.data(), x.data(), &n);
    return x;
}

Numbers sparse_square()
{
    // The product of two matrices with three diagonals has at most five entries in a row, here 494
    // in all, so 5 * n is room enough. The rest of square stays zero and compares equal.
    const int64_t request = 0, room = 5 * n;
    Numbers square(room);
    Integers columns(room), begin(n + 1);
    int64_t info;
    zyn_spblas_dmcsr_notr(&one, &n, &n, &n, &request, a.data(), sparse.columns.data(), sparse.begin.data(), b.data(),
                          sparse.columns.data(), sparse.begin.data(), square.data(), columns.data(), begin.data(),
                          &room, &info);
    return square;
}

// The thread counts are written into the record between its creation and the commit, so that the
// commit finds them. The caller owns the record.
zyn_dft_record* committed_transform(const Integers& lengths, int32_t user_threads, int32_t threads)
{
    zyn_dft_record* d;
    zyn_dft_create_descriptor_md(&d, ZYN_DFT_DOUBLE, ZYN_DFT_COMPLEX, int64_t(lengths.size()), lengths.data());
    d->user_threads = user_threads;
    d->threads = threads;
    zyn_dft_commit_descriptor_core(&d, 0);
    return d;
}
Numbers transformed(zyn_dft_record* d)
{
    // Two doubles for each complex number, transformed in place. The returned status is appended
    // as one more number, so that a call that fails on one thread shows in the comparison.
    Numbers x = numbers(2 * d->length_product);
    x.push_back(d->compute_forward(d, x.data(), nullptr, nullptr, nullptr));
    return x;
}
/// Prime lengths, since they need work memory.
template <int32_t user_threads, int32_t threads>
Numbers shared_transform()
{
    // Each pair of template arguments has its own record. The first thread to arrive commits it
    // while the others wait, as the language promises for local statics; afterwards all compute
    // with it at once. It is kept until the program ends.
    static zyn_dft_record* const shared =
        committed_transform(threads == 1 ? Integers{20011} : Integers{1009, 9}, user_threads, threads);
    return transformed(shared);
}
// Creates, commits and frees a record in each call, so that these steps also run beside each
// other. The buffers go before the record, through which they are found.
Numbers own_transform()
{
    zyn_dft_record* const d = committed_transform({64, 81}, 1, 3);
    const Numbers x = transformed(d);
    zyn_dft_free_allocated_buffers(d);
    zyn_serv_zyn_free(d);
    return x;
}

/// One commit serves all threads, each with its own ipar.
Numbers poisson()
{
    // The lambda below captures nothing, so whatever it uses here has to be static.
    static constexpr int64_t intervals = 48;
    static const Numbers edge(intervals + 1);
    static const double* const e = edge.data();
    static Numbers dpar(5 * intervals + 20);
    static zyn_dft_record* transform;
    // Runs once, on the first thread to arrive, and fills dpar and transform along with ipar.
    // Later calls share those two and copy ipar.
    static const Integers committed = [] {
        const double low = 0, high = 1, q = 0;
        Numbers f(edge.size() * edge.size());
        Integers ipar(ZYN_PDEPL_INTEGERS);
        int64_t status;
        zyn_pdepl_d_init_helmholtz_2d(&low, &high, &low, &high, &intervals, &intervals, "DDDD", &q, ipar.data(),
                                      dpar.data(), &status);
        zyn_pdepl_d_commit_helmholtz_2d(f.data(), e, e, e, e, &transform, ipar.data(), dpar.data(), &status);
        return ipar;
    }();

    Numbers u = numbers(edge.size() * edge.size());
    Integers ipar = committed;
    int64_t status;
    ipar[ZYN_PDEPL_STATUS] = 9;  // only f is new
    // This commit takes the thread's own right side in u, and the solver then replaces it by the
    // solution.
    zyn_pdepl_d_commit_helmholtz_2d(u.data(), e, e, e, e, &transform, ipar.data(), dpar.data(), &status);
    zyn_pdepl_d_helmholtz_2d(u.data(), e, e, e, e, &transform, ipar.data(), dpar.data(), &status);
    return u;
}

zyn_conv_task* convolution_task()
{
    // A full convolution has 500 + 9000 - 1 = 9499 results, the size convolved gives to z. The two
    // lengths also fit into a and b, which have 10000 numbers each.
    const int32_t x_length = 500, y_length = 9000, z_length = x_length + y_length - 1;
    zyn_conv_task* task;
    zyn_conv_NewTask(&task, ZYN_CONV_CONVOLUTION, 0, ZYN_CONV_AUTOMATIC, ZYN_CONV_REAL, ZYN_CONV_DOUBLE, 1, &x_length,
                     &y_length, &z_length);
    return task;
}
Numbers convolved(zyn_conv_task* task)
{
    Numbers z(500 + 9000 - 1);
    zyn_conv_Exec(task, a.data(), nullptr, b.data(), nullptr, z.data(), nullptr);
    return z;
}
Numbers shared_convolution()
{
    // Set up once by the first thread and then used by all, whereas own_convolution makes and
    // deletes a task in each call.
    static zyn_conv_task* const shared = convolution_task();
    return convolved(shared);
}
Numbers own_convolution()
{
    zyn_conv_task* task = convolution_task();
    const Numbers z = convolved(task);
    zyn_conv_DeleteTask(&task);
    return z;
}

/// Long enough for products by transforms.
Numbers digits()
{
    // 3^30000 has 14314 digits. The two extra characters leave room for a sign and the closing
    // zero; whatever isn't written stays 0 in text, so that equal numbers give equal results.
    BigInteger power;
    zyn_gmp___gmpz_init(&power);
    zyn_gmp___gmpz_ui_pow_ui(&power, 3, 30000);
    std::string text(zyn_gmp___gmpz_sizeinbase(&power, 10) + 2, 0);
    zyn_gmp___gmpz_get_str(text.data(), 10, &power);
    zyn_gmp___gmpz_clear(&power);
    return Numbers(text.begin(), text.end());
}

/// Each thread gives back what another one has filled.
Numbers work_buffer()
{
    static std::atomic<double*> left = nullptr;
    auto* const own = static_cast<double*>(zyn_serv_allocate(n * sizeof(double), 64));
    std::copy_n(a.begin(), n, own);
    // The exchange hands over own and takes what was there in one step, so no two threads get the
    // same buffer. The copy must come first: from here on another thread may read and free own.
    // The first call finds null and answers with the same numbers computed afresh.
    double* const found = left.exchange(own);
    const Numbers x = found ? Numbers(found, found + n) : numbers(n);
    zyn_serv_deallocate(found);
    return x;
}

// Lambdas without captures turn into such plain function pointers. A computation must give the
// same numbers on every call, whichever thread makes it, since results are compared with ==.
struct Domain {
    const char* name;
    Numbers (*compute)();
};

/// y := …, a vector or a matrix of order n that starts with zeros.
template <int64_t size = n, class Compute>
Numbers result(Compute compute)
{
    Numbers y(size);
    compute(y.data());
    return y;
}

const Domain domains[] = {
    {"product of matrices",
     [] {
         return result<n * n>([](double* c) {
             zyn_blas_xdgemm("N", "T", &n, &n, &n, &alpha, a.data(), &n, b.data(), &n, &beta, c, &n);
         });
     }},
    {"matrix times vector",
     [] {
         return result(
             [](double* y) { zyn_blas_xdgemv("T", &n, &n, &alpha, a.data(), &n, b.data(), &one, &beta, y, &one); });
     }},
    {"extended precision",
     [] {
         return result([](double* y) {
             const int32_t plain = ZYN_XBLAS_PLAIN, extra = ZYN_XBLAS_EXTRA;
             zyn_xblas_blas_dgemv_x(&plain, &n, &n, &alpha, a.data(), &n, b.data(), &one, &beta, y, &one, &extra);
         });
     }},
    {"Cholesky factorization", cholesky},
    {"tridiagonal systems", tridiagonal},
    {"compressed rows",
     [] {
         return result([](double* y) {
             zyn_spblas_dcsr1nslnf__mvout_par(&one, &n, &n, &alpha, a.data(), sparse.columns.data(),
                                              sparse.begin.data(), &sparse.begin[1], b.data(), y);
         });
     }},
    {"coordinates",
     [] {
         return result([](double* y) {
             // The solve works in place, so y first receives the right side.
             std::copy_n(b.begin(), n, y);
             zyn_spblas_dcoo1ntlnf__svout_seq(&n, &n, &alpha, a.data(), sparse.rows.data(), sparse.columns.data(),
                                              &entries, nullptr, y);
         });
     }},
    {"diagonals",
     [] {
         return result([](double* y) {
             const int64_t distances[] = {-1, 0, 5}, count = 3;
             zyn_spblas_ddia1ng__f__mvout_par(&one, &n, &n, &n, &alpha, a.data(), &n, distances, &count, b.data(), y);
         });
     }},
    {"blocks",
     [] {
         return result<3 * n>([](double* y) {
             const int64_t order = 3;
             zyn_spblas_dbsrmmgen(&one, &n, &one, &order, &alpha, a.data(), sparse.columns.data(), sparse.begin.data(),
                                  &sparse.begin[1], b.data(), nullptr, y);
         });
     }},
    {"skyline",
     [] {
         return result<n * n>([](double* c) {
             Integers begin = {0};
             // Rows grow to five elements and stay there: begin runs 0, 1, 3, 6, 10, 15, 20, …
             // 490. Writing 5 * one gives std::min two numbers of the same type.
             for (int64_t i = 0; i < n; ++i) begin.push_back(begin[i] + std::min(i + 1, 5 * one));
             zyn_spblas_dskymmsk(nullptr, &n, &n, &one, &alpha, a.data(), begin.data(), b.data(), &n, c, &n);
         });
     }},
    {"product of sparse matrices", sparse_square},
    {"shared Fourier transform", shared_transform<1, 1>},
    {"shared Fourier transform with a workspace for each thread", shared_transform<thread_count, 1>},
    {"shared Fourier transform on several threads", shared_transform<1, 3>},
    {"own Fourier transform on several threads", own_transform},
    {"shared solver of Poisson's equation", poisson},
    {"shared convolution", shared_convolution},
    {"own convolution", own_convolution},
    {"big integers", digits},
    {"transposition in place",
     [] {
         Numbers x = a;
         // 40 * 250 is all of a. The distance between rows changes from 250 to 40.
         zyn_trans_zyn_dimatcopy('R', 'T', 40, 250, 1, x.data(), 250, 40);
         return x;
     }},
    {"work buffers", work_buffer},
};

TEST(Threads, CallEveryDomainAtOnce)
{
    constexpr int count = std::size(domains), rounds = 4;
    // Each thread writes to its own part alone, so no lock is needed, and the join below comes
    // before the first reading.
    Numbers results[thread_count][rounds][count];
    // They come before the single thread, so that the first calls, which set things up, are theirs.
    std::vector<std::thread> threads;
    // own refers to this thread's part, and t is copied because the loop goes on changing it.
    for (int t = 0; t < thread_count; ++t)
        threads.emplace_back([&own = results[t], t] {
            for (int round = 0; round < rounds; ++round)
                for (int i = 0; i < count; ++i) {
                    // In round 1 thread 2 begins with domain 2, while thread 0 begins with 0. The
                    // remainder still meets every domain once a round.
                    const int d = (i + round * t) % count;  // side by side at first, then each somewhere else
                    own[round][d] = domains[d].compute();
                }
        });
    for (std::thread& thread : threads) thread.join();

    for (int d = 0; d < count; ++d) {
        // Computed with the other threads gone. The comparison is exact, so even a different order
        // of additions would show.
        const Numbers expected = domains[d].compute();
        for (const auto& own : results)
            for (const auto& round : own) EXPECT_TRUE(round[d] == expected) << domains[d].name;
    }
}

}  // namespace
