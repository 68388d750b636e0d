// Every domain without memory: a call's requests are refused one after the other, until it needs no more of them. Each
// time it has to give the right result, or tell that it failed. The sanitizers find what it leaves behind.
#include <gtest/gtest.h>

#include <atomic>
#include <cmath>
#include <cstdlib>
#include <new>
#include <string>
#include <vector>

#include "serv/allocator.h"
#include "zyn/bigint.h"
#include "zyn/blas.h"
#include "zyn/conv.h"
#include "zyn/dft.h"
#include "zyn/lapack.h"
#include "zyn/pde.h"
#include "zyn/spblas.h"
#include "zyn/trans.h"

namespace {

// With pools, a buffer would serve later requests as well.
const int pools_are_off = setenv("ZYN_DISABLE_FAST_MM", "1", 1);

// Atomic, because threads started by a call may ask at the same moment. The test sets it to the
// number of the request to refuse. What it holds after the call tells whether the call got that
// far: above 0, it asked for fewer.
std::atomic<int> refused_request;  // counts down to 0
std::atomic<bool> starts_threads;  // which takes memory of the language's own

template <class... Size>
void* unless_refused(void* (*allocate)(Size...), Size... size)
{
    // Exactly one request fails. From 3 the counter passes 2 and 1, refuses at 0 and goes on to -1
    // and -2, where requests are served again. So a call also has to cope with memory that comes
    // back after a refusal.
    return --refused_request == 0 ? nullptr : allocate(size...);
}

}  // namespace

// Replaces operator new for the whole program, the test's own vectors included. It may not answer
// with null, so a refusal becomes std::bad_alloc, as in a real shortage.
void* operator new(std::size_t bytes)
{
    // Counts only while transform has starts_threads set. Otherwise the test's vectors would use
    // up the countdown, and one of them could throw in place of a request of the library.
    if (void* const block = starts_threads ? unless_refused(std::malloc, bytes) : std::malloc(bytes)) return block;
    throw std::bad_alloc();
}
// Inline, gcc would take free for a mistake.
[[gnu::noinline]] void operator delete(void* block) noexcept { std::free(block); }
[[gnu::noinline]] void operator delete(void* block, std::size_t) noexcept { std::free(block); }

namespace {

/// What a call computes. Nothing when its status tells that it failed.
using Numbers = std::vector<double>;

// Gives whole numbers from -4 to 5: i = 3 gives 9 - 4 = 5, i = 4 gives 16 % 11 - 4 = 1. Small sums
// of their products are exact in double, so two ways to compute them agree whatever their order.
Numbers whole_numbers(int64_t count)
{
    Numbers x(count);
    for (int64_t i = 0; i < count; ++i) x[i] = static_cast<double>(i * i % 11 - 4);
    return x;
}
// Takes pairs of neighbours as real and imaginary part, so a vector holds half as many complex
// numbers as doubles.
zyn_z* complex(Numbers& x) { return reinterpret_cast<zyn_z*>(x.data()); }

const int64_t zero = 0, first = 1;
const double one = 1;
const zyn_z complex_one = {1, 0};

constexpr int64_t order = 130;  // more than the blocks on the stack hold
// 33800 doubles each: a complex matrix of order 130, or a real one in the first 16900. convolve
// reads its operands from here too, at most 5000 from a and 9000 from b.
Numbers a = whole_numbers(2 * order * order), b = whole_numbers(2 * order * order);

Numbers real_product()
{
    // The old C is b and its factor is one, so the result is the product plus b. A path that drops
    // the old contents or adds them twice shows as well.
    Numbers c = b;
    zyn_blas_xdgemm("N", "T", &order, &order, &order, &one, a.data(), &order, b.data(), &order, &one, c.data(), &order);
    return c;
}
Numbers symmetric_product()
{
    Numbers c = b;
    zyn_blas_xdsymm("L", "U", &order, &order, &one, a.data(), &order, b.data(), &order, &one, c.data(), &order);
    return c;
}
Numbers product_in_three()
{
    Numbers c = b;
    zyn_blas_xzgemm3m("N", "C", &order, &order, &order, &complex_one, complex(a), &order, complex(b), &order,
                      &complex_one, complex(c), &order);
    return c;
}
Numbers real_by_complex_product()
{
    Numbers c = b;
    zyn_blas_xdzgemm("N", "C", &order, &order, &order, &complex_one, a.data(), &order, complex(b), &order, &complex_one,
                     complex(c), &order);
    return c;
}

Numbers transposition_in_place()
{
    Numbers x = whole_numbers(80 * 30), result;
    // Rows of 60 x 24 lie 30 apart before and 61 apart after. Both layouts fit into the 2400
    // numbers: 60 * 30 = 1800 and 24 * 61 = 1464. No status is taken here, so the result has to be
    // right after a refusal too.
    zyn_trans_zyn_dimatcopy('R', 'T', 60, 24, 2, x.data(), 30, 61);
    // Takes 60 numbers from each row of 61. The last one is a gap that belongs to no result and
    // must not be compared.
    for (int row = 0; row < 24; ++row) result.insert(result.end(), &x[row * 61], &x[row * 61 + 60]);
    return result;
}

Numbers tridiagonal_solutions()
{
    const int64_t n = 100, columns = 5;
    const Numbers l(n, 0.25), d(n, 2), u(n, 0.5), u2(n, 0);
    std::vector<int64_t> rows(n);
    // Each row names itself as its pivot, counted from 1, so the solve swaps no rows.
    for (int64_t i = 0; i < n; ++i) rows[i] = i + 1;
    Numbers x = whole_numbers(2 * n * columns);
    zyn_lapack_ps_dgtts2(&zero, &n, &columns, l.data(), d.data(), u.data(), u2.data(), rows.data(), x.data(), &n);
    // Works on the second half of x, so both solves leave their results side by side in one
    // vector.
    zyn_lapack_ps_dptts2(&n, &columns, d.data(), l.data(), x.data() + n * columns, &n);
    return x;
}

/// Commits, transforms and frees.
template <class Set>
Numbers transform(int domain, std::vector<int64_t> lengths, Set set)
{
    zyn_dft_record* d;
    if (zyn_dft_create_descriptor_md(&d, ZYN_DFT_DOUBLE, domain, static_cast<int64_t>(lengths.size()), lengths.data()))
        return {};
    d->placement = ZYN_DFT_NOT_IN_PLACE;
    d->conjugate_even_storage = ZYN_DFT_COMPLEX_COMPLEX;
    set(*d);
    // Both buffers must exist before starts_threads is set, or the refusal could hit them instead
    // of the library. 70000 doubles hold the largest case, 150 * 200 complex numbers, which take
    // 60000.
    Numbers in = whole_numbers(70000), out(70000);
    starts_threads = true;
    int status = zyn_dft_commit_descriptor_core(&d, 0);
    // A step runs only if those before it succeeded, since the functions in the record are used
    // after a successful commit. The backward transform reads what the forward one wrote and
    // overwrites in.
    if (!status) status = d->compute_forward(d, in.data(), out.data(), nullptr, nullptr);
    if (!status) status = d->compute_backward(d, out.data(), in.data(), nullptr, nullptr);
    starts_threads = false;
    // Reached after a failure too, so that a half-finished commit gives back what it took. The
    // buffers go first, because they are found through the record.
    zyn_dft_free_allocated_buffers(d);
    zyn_serv_zyn_free(d);
    if (status) return {};
    // Returns both directions: the forward results, then the backward ones.
    out.insert(out.end(), in.begin(), in.end());
    return out;
}
void as_it_is(zyn_dft_record&) {}

Numbers complex_transform() { return transform(ZYN_DFT_COMPLEX, {1000}, as_it_is); }
Numbers transform_of_prime_length() { return transform(ZYN_DFT_REAL, {1009}, as_it_is); }
Numbers transform_in_two_dimensions()
{
    return transform(ZYN_DFT_COMPLEX, {150, 200}, [](zyn_dft_record& d) { d.threads = 3; });
}
Numbers real_transform_in_three_dimensions() { return transform(ZYN_DFT_REAL, {20, 30, 40}, as_it_is); }
Numbers scattered_transforms()
{
    return transform(ZYN_DFT_COMPLEX, {300}, [](zyn_dft_record& d) {
        d.number_of_transforms = 20;
        // The 20 transforms are interleaved: element j of transform k lies at k + 20 * j. Together
        // they take 300 * 20 complex numbers, or 12000 doubles.
        d.input_stride = d.output_stride = 20;
        d.input_distance = d.output_distance = 1;
        d.user_threads = 2;
    });
}
Numbers transform_of_two_factors()
{
    return transform(ZYN_DFT_COMPLEX, {1500}, [](zyn_dft_record& d) { zyn_dft_xz_init_data_1d_via_2d(&d, &d); });
}

/// What a handle may hold before the first commit.
zyn_dft_record* const unset = reinterpret_cast<zyn_dft_record*>(8);

Numbers poisson_on_a_rectangle()
{
    const int64_t n = 32;
    const double low = 0, q = 0;
    Numbers f = whole_numbers((n + 1) * (n + 1)), dpar(5 * n + 20);
    // Zeros, shared by all four sides as their boundary values.
    const Numbers side(n + 1);
    const double* s = side.data();
    int64_t ipar[ZYN_PDEPL_INTEGERS], status;
    zyn_dft_record* x = unset;
    zyn_pdepl_d_init_helmholtz_2d(&low, &one, &low, &one, &n, &n, "DDDN", &q, ipar, dpar.data(), &status);
    // Has to follow the init call, which receives ipar to fill it.
    ipar[ZYN_PDEPL_ERRORS] = 0;
    zyn_pdepl_d_commit_helmholtz_2d(f.data(), s, s, s, s, &x, ipar, dpar.data(), &status);
    if (!status) zyn_pdepl_d_helmholtz_2d(f.data(), s, s, s, s, &x, ipar, dpar.data(), &status);
    int64_t freed;
    // Runs whether or not the commit succeeded, and reports into a variable of its own, so that
    // status still tells how the solver fared.
    zyn_pdepl_free_helmholtz_2d(&x, ipar, &freed);
    return status ? Numbers() : f;
}
Numbers helmholtz_in_a_box()
{
    const int64_t n = 12;
    const double low = 0, q = 1;
    Numbers f = whole_numbers((n + 1) * (n + 1) * (n + 1)), dpar(10 * n + 30);
    // One face of the box has 13 * 13 points. The same zeros serve all six.
    const Numbers side((n + 1) * (n + 1));
    const double* s = side.data();
    int64_t ipar[ZYN_PDEPL_INTEGERS], status;
    zyn_dft_record *x = unset, *y = unset;
    zyn_pdepl_d_init_helmholtz_3d(&low, &one, &low, &one, &low, &one, &n, &n, &n, "DDDNNN", &q, ipar, dpar.data(),
                                  &status);
    ipar[ZYN_PDEPL_ERRORS] = 0;
    zyn_pdepl_d_commit_helmholtz_3d(f.data(), s, s, s, s, s, s, &x, &y, ipar, dpar.data(), &status);
    if (!status) zyn_pdepl_d_helmholtz_3d(f.data(), s, s, s, s, s, s, &x, &y, ipar, dpar.data(), &status);
    int64_t freed;
    zyn_pdepl_free_helmholtz_3d(&x, &y, ipar, &freed);
    return status ? Numbers() : f;
}
Numbers helmholtz_on_the_sphere()
{
    const int64_t n = 24;
    const double low = 0, around = 2 * M_PI, pole = M_PI;
    Numbers f = whole_numbers((n + 1) * (n + 1)), dpar(6 * n + 30);
    int64_t ipar[ZYN_PDEPL_INTEGERS], status;
    zyn_dft_record *sines = unset, *cosines = unset;
    zyn_pdepl_d_init_sph_p(&low, &around, &low, &pole, &n, &n, &one, ipar, dpar.data(), &status);
    ipar[ZYN_PDEPL_ERRORS] = 0;
    zyn_pdepl_d_commit_sph_p(f.data(), &sines, &cosines, ipar, dpar.data(), &status);
    if (!status) zyn_pdepl_d_sph_p(f.data(), &sines, &cosines, ipar, dpar.data(), &status);
    int64_t freed;
    zyn_pdepl_free_sph_p(&sines, &cosines, ipar, &freed);
    return status ? Numbers() : f;
}

/// A copy of a task that keeps x.
Numbers convolve(int mode, std::vector<int32_t> x_shape, std::vector<int32_t> y_shape)
{
    std::vector<int32_t> z_shape;
    // The full length of a convolution: 5000 and 9000 give 13999, and 60 x 50 with 60 x 70 gives
    // 119 * 119 = 14161. Both fit into the 20000 numbers of z, whose rest stays zero.
    for (std::size_t i = 0; i < x_shape.size(); ++i) z_shape.push_back(x_shape[i] + y_shape[i] - 1);
    const int dims = static_cast<int>(x_shape.size());
    Numbers z(20000);
    zyn_conv_task *task, *copy;
    int status = zyn_conv_NewTaskX(&task, ZYN_CONV_CONVOLUTION, 0, mode, ZYN_CONV_REAL, ZYN_CONV_DOUBLE, dims,
                                   x_shape.data(), y_shape.data(), z_shape.data(), a.data(), nullptr);
    if (status) return {};
    // The copy is deleted only if it was made, the first task in either case. The copy runs while
    // the task it came from still exists.
    status = zyn_conv_CopyTask(&copy, task);
    if (!status) {
        status = zyn_conv_ExecX(copy, b.data(), nullptr, z.data(), nullptr);
        zyn_conv_DeleteTask(&copy);
    }
    zyn_conv_DeleteTask(&task);
    return status ? Numbers() : z;
}
Numbers convolution_by_sums() { return convolve(ZYN_CONV_DIRECT, {50, 40}, {60, 70}); }
Numbers convolution_by_transforms() { return convolve(ZYN_CONV_AUTOMATIC, {5000}, {9000}); }
Numbers convolution_in_two_dimensions() { return convolve(ZYN_CONV_AUTOMATIC, {60, 50}, {60, 70}); }

/// The lower triangle of a band with three diagonals, in compressed rows and in coordinates that aren't sorted.
struct Band {
    // Row 1 has one entry, row 2 has two and the other 58 have three: 1 + 2 + 174 = 177.
    static constexpr int64_t n = 60, entries = 3 * n - 3;
    Numbers values, backwards;
    std::vector<int64_t> columns, starts = {1}, rows, columns_backwards;

    Band()
    {
        for (int64_t i = 1; i <= n; ++i) {
            for (int64_t j = std::max<int64_t>(i - 2, 1); j <= i; ++j) {
                values.push_back(i == j ? 1 : static_cast<double>(i % 3));
                columns.push_back(j);
                // Inserting at the front leaves rows in reverse already, matching backwards and
                // columns_backwards entry by entry.
                rows.insert(rows.begin(), i);
            }
            // Counted from 1, one past the row's last entry: the starts begin with 1, 2, 4, 7 and
            // end with 178.
            starts.push_back(static_cast<int64_t>(values.size()) + 1);
        }
        backwards.assign(values.rbegin(), values.rend());
        columns_backwards.assign(columns.rbegin(), columns.rend());
    }
};
const Band band;

/// A sparse result of a call with the arrays c, jc, ic, its room and its status as last arguments.
template <class Call>
Numbers sparse(Call call)
{
    // 600 entries. A product or sum of these bands has at most five diagonals, so 300 would do.
    // Blocks of 2 x 2 need 59 * 4 = 236.
    const int64_t room = 10 * Band::n;
    Numbers c(room);
    std::vector<int64_t> jc(room), ic(Band::n + 1);
    int64_t status;
    call(c.data(), jc.data(), ic.data(), &room, &status);
    if (status) return {};
    // The columns are compared along with the values.
    c.insert(c.end(), jc.begin(), jc.end());
    return c;
}
#define BAND band.values.data(), band.columns.data(), band.starts.data()
Numbers sparse_product()
{
    return sparse([](auto... c) { zyn_spblas_dmcsr_notr(&first, &band.n, &band.n, &band.n, &zero, BAND, BAND, c...); });
}
Numbers transposed_sparse_product()
{
    return sparse(
        [](auto... c) { zyn_spblas_dmultcsr_tr(&zero, &band.n, &band.n, &band.n, &zero, &band.n, BAND, BAND, c...); });
}
Numbers transposed_sparse_sum()
{
    // Uses copies, so that whatever the routine does to its operands, band stays as it is for the
    // other cases.
    Band left = band, right = band;
    return sparse([&](double* c, int64_t* jc, int64_t* ic, const int64_t* room, int64_t* status) {
        zyn_spblas_dmcsradd_tr(&zero, &band.n, &band.n, &zero, &zero, left.values.data(), left.columns.data(),
                               left.starts.data(), &one, right.values.data(), right.columns.data(), right.starts.data(),
                               c, jc, ic, room, &band.n, status);
    });
}
Numbers conversion_to_blocks()
{
    Band from = band;
    return sparse([&](double* c, int64_t* jc, int64_t* ic, const int64_t*, int64_t* status) {
        const int64_t job[] = {0, 1, 1, 0, 0, 1}, size = 2, area = 4;
        zyn_spblas_zyn_dcsrbsr(job, &band.n, &size, &area, from.values.data(), from.columns.data(), from.starts.data(),
                               c, jc, ic, status);
    });
}
Numbers solution_with_coordinates()
{
    // Right side on entry, solution on return. There is no status, so each refusal must still end
    // in the right numbers.
    Numbers y = whole_numbers(Band::n);
    zyn_spblas_dcoo1ntlnf__svout_seq(&band.n, nullptr, nullptr, band.backwards.data(), band.rows.data(),
                                     band.columns_backwards.data(), &band.entries, nullptr, y.data());
    return y;
}

/// The numbers themselves have other memory: without any for a result the process ends.
Numbers product_of_big_integers()
{
    zyn_gmp___gmp_set_memory_functions(
        std::malloc, [](void* block, uint64_t, uint64_t size) { return std::realloc(block, size); },
        [](void* block, uint64_t) { std::free(block); });
    BigInteger x, y;
    zyn_gmp___gmpz_init(&x);
    zyn_gmp___gmpz_init(&y);
    zyn_gmp___gmpz_ui_pow_ui(&x, 3, 20000);
    zyn_gmp___gmpz_ui_pow_ui(&y, 7, 8000);
    zyn_gmp___gmpz_mul(&x, &x, &y);
    // Copied before the clear, which gives the limbs back.
    const Numbers limbs(x.limbs, x.limbs + x.size);
    zyn_gmp___gmpz_clear(&x);
    zyn_gmp___gmpz_clear(&y);
    // Null brings back the default functions. This has to wait for both clears, so that blocks go
    // back through the functions they came from.
    zyn_gmp___gmp_set_memory_functions(nullptr, nullptr, nullptr);
    return limbs;
}

// The tolerance is absolute near zero and relative for large numbers: for y = 1000 it is about
// 1e-6. Different lengths or a NaN count as a difference.
bool near(const Numbers& x, const Numbers& y)
{
    return std::equal(x.begin(), x.end(), y.begin(), y.end(),
                      [](double a, double b) { return std::abs(a - b) <= 1e-9 * (1 + std::abs(b)); });
}

TEST(RefusedMemory, IsToldOrDoneWithout)
{
    const zyn::Allocator standard = zyn::allocator();
    zyn::allocator().malloc = [](std::size_t bytes) { return unless_refused(std::malloc, bytes); };
    // A refused realloc leaves the old block untouched and still owned by the caller, as the real
    // one does when it fails.
    zyn::allocator().realloc = [](void* block, std::size_t bytes) {
        return unless_refused(std::realloc, block, bytes);
    };

#define CASE(call) std::pair<const char*, Numbers (*)()>(#call, call)
    const std::pair<const char*, Numbers (*)()> cases[] = {
        CASE(real_product),
        CASE(symmetric_product),
        CASE(product_in_three),
        CASE(real_by_complex_product),
        CASE(transposition_in_place),
        CASE(tridiagonal_solutions),
        CASE(complex_transform),
        CASE(transform_of_prime_length),
        CASE(transform_in_two_dimensions),
        CASE(real_transform_in_three_dimensions),
        CASE(scattered_transforms),
        CASE(transform_of_two_factors),
        CASE(poisson_on_a_rectangle),
        CASE(helmholtz_in_a_box),
        CASE(helmholtz_on_the_sphere),
        CASE(convolution_by_sums),
        CASE(convolution_by_transforms),
        CASE(convolution_in_two_dimensions),
        CASE(sparse_product),
        CASE(transposed_sparse_product),
        CASE(transposed_sparse_sum),
        CASE(conversion_to_blocks),
        CASE(solution_with_coordinates),
        CASE(product_of_big_integers),
    };
    for (const auto& [name, call] : cases) {
        std::vector<Numbers> results;  // the last one with all the memory that the call wants
        int request = 0;
        // A call with two requests runs three times: without the first, without the second, and
        // with both. In the last run the counter stops at 1, above 0, which ends the loop.
        do {
            refused_request = ++request;
            results.push_back(call());
        } while (refused_request <= 0);
        EXPECT_GT(request, 1) << name << " asks for no memory";
        // The others are measured against this result, so without it there is nothing to compare.
        ASSERT_FALSE(results.back().empty()) << name;
        // results[i - 1] comes from the run that refused request i. An empty one means that the
        // call told of its failure.
        for (int i = 1; i < request; ++i)
            EXPECT_TRUE(results[i - 1].empty() || near(results[i - 1], results.back()))
                << name << " is wrong without request " << i;
    }
    zyn::allocator() = standard;
}

}  // namespace
