// Trigonometric transforms over the caller's parameter arrays: tables, descriptors, scaling, statuses.
#include "pde/trigonometric.h"

#include <cmath>
#include <numbers>
#include <utility>

#include "base/export.h"
#include "pde/diagnostics.h"

namespace zyn::pde {
namespace {

using dft::Direction;

// Works each angle out in double precision and narrows only the result to R, so a float table
// carries no error built up from step to step. The longest table, for kinds above 3, takes 2n +
// n/2 places from ZYN_PDETT_TABLE on, and dpar must have room for it.
template <class R>
void fill_table(int64_t kind, Index n, R* table)
{
    const double step = std::numbers::pi / static_cast<double>(n);
    // The parameter step hides the outer one, so that the fourth kinds can pass half of it.
    const auto fill_sines = [&](Index first, Index count, double shift, double step) {
        for (Index k = 0; k < count; ++k)
            table[first + k] = static_cast<R>(std::sin((static_cast<double>(k) + shift) * step));
    };
    if (kind == ZYN_PDETT_SINE) return fill_sines(0, n / 2, 1, step);
    // For n = 8 the four pairs fill places 0 to 7, with angles from π/8 to π/2. For n = 7 three
    // pairs fill places 0 to 5, and place 6 stays unset because the next sines start at n.
    for (Index k = 0; k < n / 2; ++k) {
        const double angle = static_cast<double>(k + 1) * step;
        table[2 * k] = static_cast<R>(std::cos(angle));
        table[2 * k + 1] = static_cast<R>(std::sin(angle));
    }
    if (kind == ZYN_PDETT_COSINE) return;
    // With n = 4 places 4 to 7 get the sines at π/16, 3π/16, 5π/16 and 7π/16. The line after it
    // then puts those at π/8 and 3π/8 in places 8 and 9.
    if (kind > 3) fill_sines(n, n, 0.5, step / 2);
    fill_sines(kind > 3 ? 2 * n : n, n / 2, 0.5, step);
}

/// Which end values of a line should be 0, for each kind.
struct EndTests {
    bool first, last;
};
// Indexed by the number of the kind, so check_kind has to pass first. Kind 0 tests f[0] and f[n],
// kind 2 only f[n], kind 3 only f[0]; empty braces test nothing.
constexpr EndTests end_tests[] = {{true, true}, {}, {false, true}, {true, false}, {}, {}};

/// 0, or the status of a failure.
int64_t check_kind(const int64_t* ipar)
{
    const int64_t kind = ipar[ZYN_PDETT_KIND];
    if (kind >= 0 && kind <= 5) return 0;
    return report_transform(ZYN_PDE_BAD_PARAMETER, ipar,
                            "the kind of transform must lie between 0 and 5, but is %li\n\n\n\n\n", kind);
}

// Until release the local object owns the descriptor, so a failed creation leaves the caller's
// handle as it was. After it the handle owns it, even if a later setting or the commit fails, and
// free_transform has to give it back.
int build_descriptor(zyn_dft_record** handle, uint32_t precision, Index n, int64_t user_threads)
{
    if (!handle) return ZYN_DFT_BAD_ARGUMENT;
    dft::Descriptor made;
    if (int status = create_descriptor(made, precision, ZYN_DFT_REAL, 1, &n)) return status;
    *handle = made.release();
    // The transforms rely on this layout: the cosine takes its last coefficient from x[1], and
    // Line::bin computes its places from it. Settings have to come before the commit below.
    if (int status = set_value(*handle, dft::Parameter::packed_format, ZYN_DFT_PACKED_NYQ_SECOND)) return status;
    if (user_threads > 1)
        if (int status = set_value(*handle, dft::Parameter::user_threads, user_threads)) return status;
    return dft::commit(*handle);
}

// Goes on after warnings and replaced parameters, but returns at once on a wrong length or kind or
// a failed descriptor. With ZYN_PDETT_BUILD at 0 the table and the descriptor of an earlier commit
// stay in use, and only the parameters and end values are looked at.
template <class R>
int64_t commit(const R* f, zyn_dft_record** handle, int64_t* ipar, R* dpar)
{
    if (const int64_t status = ipar[ZYN_PDETT_STATUS])
        return report_transform(ZYN_PDE_OUT_OF_TURN, ipar, "commit was called out of turn, after status %li\n\n\n",
                                status);
    // Comes before the checks of n and kind, so that a commit that they stop leaves a null handle.
    // What the handle held is overwritten, not freed; a descriptor still in it must be freed
    // beforehand.
    if (ipar[ZYN_PDETT_BUILD]) clear(std::array{handle});
    const Index n = ipar[ZYN_PDETT_N];
    if (n < 2)
        return report_transform(ZYN_PDE_BAD_PARAMETER, ipar, "the length n must be at least 2, but is %li\n\n\n", n);
    if (int64_t status = check_kind(ipar)) return status;
    const int64_t kind = ipar[ZYN_PDETT_KIND];

    int64_t boundary = 0, replaced = 0;
    const EndTests tests = end_tests[kind];
    // A reference, so a replaced tolerance is written back to dpar and later commits find it
    // there.
    R& tolerance = dpar[ZYN_PDETT_TOLERANCE];
    if ((tests.first || tests.last) && tolerance < 0) {
        // For n = 100 in double precision the new tolerance is 100 · 1e-12 = 1e-10.
        const R wrong = std::exchange(tolerance, default_tolerance<R>(n));
        replaced = report_transform(ZYN_PDE_REPLACED, ipar,
                                    "the tolerance is negative: %g\n\n\n\nit is replaced by %g\n\n", wrong, tolerance);
    }
    // Only warns; the data stay as they are. The test of f[n] means that f holds n + 1 values for
    // the kinds that ask for it. If both ends fail, both are reported and the second status is
    // kept.
    const auto test_end = [&](bool wanted, Index i) {
        if (wanted && std::abs(f[i]) > tolerance)
            boundary = report_transform(ZYN_PDE_WARNING, ipar,
                                        "a value at the end of the data is not 0: %e\nthe tolerance is %g\n\n\n",
                                        std::abs(f[i]), tolerance);
    };
    if (!ipar[ZYN_PDETT_UNSCALED]) {
        test_end(tests.first, 0);
        test_end(tests.last, n);
    }

    if (ipar[ZYN_PDETT_BUILD]) fill_table(kind, n, dpar + ZYN_PDETT_TABLE);
    // Has to precede the descriptor, which takes this number. A 0 passes and acts like 1, since
    // build_descriptor sets only numbers above 1.
    if (ipar[ZYN_PDETT_USER_THREADS] < 0) {
        const int64_t wrong = std::exchange(ipar[ZYN_PDETT_USER_THREADS], 1);
        replaced = report_transform(ZYN_PDE_REPLACED, ipar,
                                    "the number of user threads is negative: %li\n\nit is replaced by 1\n\n", wrong);
    }
    if (ipar[ZYN_PDETT_BUILD])
        if (int status = build_descriptor(handle, sizeof(R) == 8 ? ZYN_DFT_DOUBLE : ZYN_DFT_SINGLE, n,
                                          ipar[ZYN_PDETT_USER_THREADS]))
            return transform_status(status, ipar);
    return boundary + replaced;
}

// Runs on what commit left in ipar, dpar and the handle, and overwrites f. Kind and n are checked
// again because the caller can change ipar between the calls.
template <class R>
int64_t transform(Direction direction, R* f, zyn_dft_record** handle, int64_t* ipar, const R* dpar)
{
    if (const int64_t status = ipar[ZYN_PDETT_STATUS])
        return report_transform(ZYN_PDE_OUT_OF_TURN, ipar, "the transform was called out of turn\nstatus: %li\n\n\n\n",
                                status);
    if (int64_t status = check_kind(ipar)) return status;
    const int64_t kind = ipar[ZYN_PDETT_KIND];
    const Index n = ipar[ZYN_PDETT_N];
    if (n < 1) return report_transform(ZYN_PDE_OUT_OF_TURN, ipar, "the length n has changed\nn: %li\n\n\n", n);
    const bool plain = ipar[ZYN_PDETT_UNSCALED], forward = direction == Direction::forward;
    // Forward and then backward multiplies a line by 2n and both scales, here 2n · 1/n · 1/2 = 1,
    // so the data come back. For n = 8 that is 16 · 0.125 · 0.5. With ZYN_PDETT_UNSCALED set the
    // factor 2n remains.
    const R scale = plain ? 1 : forward ? R(1) / static_cast<R>(n) : R(0.5);
    // The scaled staggered sine has its line in f[1] to f[n], with the end value in f[0].
    // Unscaled, the line starts at f[0].
    R* const first = kind == ZYN_PDETT_STAGGERED_SINE && !plain ? f + 1 : f;
    if (const int result = committed_transform(handle, ipar, dpar)(direction, first, scale))
        return transform_status(result, ipar);
    // The end that a transform leaves alone is scaled too.
    if (!plain && ((kind == ZYN_PDETT_SINE && forward) || kind == ZYN_PDETT_STAGGERED_COSINE)) f[n] *= scale;
    // Here the line began at f + 1, so the value left alone is f[0] and not f[n].
    if (!plain && kind == ZYN_PDETT_STAGGERED_SINE) f[0] *= scale;
    return 0;
}

// The copy in ipar is what the next call tests: after a status other than 0, commit and both
// transforms refuse to run until init or a successful free sets it to 0.
void store(int64_t result, int64_t* ipar, int64_t* status) { ipar[ZYN_PDETT_STATUS] = *status = result; }

}  // namespace

// Checks neither n nor kind; commit does. The caller may change entries of ipar and dpar between
// the two calls, such as the tolerance or ZYN_PDETT_UNSCALED.
template <class R>
int64_t init_transform(Index n, int64_t kind, int64_t* ipar, R* dpar)
{
    dpar[ZYN_PDETT_TOLERANCE] = default_tolerance<R>(n);
    ipar[ZYN_PDETT_N] = n;
    ipar[ZYN_PDETT_KIND] = kind;
    ipar[ZYN_PDETT_UNSCALED] = 0;
    // ZYN_PDETT_BUILD at 1 makes the first commit fill the table and create the descriptor.
    for (int entry : {ZYN_PDETT_ERRORS, ZYN_PDETT_WARNINGS, ZYN_PDETT_BUILD, ZYN_PDETT_PRINTER, ZYN_PDETT_USER_THREADS})
        ipar[entry] = 1;
    return ipar[ZYN_PDETT_STATUS] = 0;
}

template <class R>
int64_t commit_transform(const R* f, zyn_dft_record** handle, int64_t* ipar, R* dpar)
{
    return ipar[ZYN_PDETT_STATUS] = commit(f, handle, ipar, dpar);
}

int64_t transform_status(int result, const int64_t* ipar)
{
    if (!result) return 0;
    // This code comes from the rearranged transforms and not from the Fourier transform, so it is
    // kept as it is and never reaches status_text. Other failures are all merged into one status,
    // with their text in the message.
    if (result == ZYN_PDE_ZERO_DIVISOR)
        return report_transform(result, ipar, "the table of sines holds a zero\n\n\n\n");
    return report_transform(ZYN_PDE_TRANSFORM_FAILED, ipar, "the Fourier transform failed: %s\n\n",
                            dft::status_text(result));
}

// Does not look at the status in ipar, so it also works after a failed call, and it replaces that
// status with its own result.
int64_t free_transform(zyn_dft_record** handle, int64_t* ipar)
{
    const int status = handle ? dft::free_descriptor(*handle) : ZYN_DFT_BAD_ARGUMENT;
    return ipar[ZYN_PDETT_STATUS] = transform_status(status, ipar);
}

// The templates' bodies stand only in this file, so other files can link to them just for the
// types instantiated here.
#define INSTANTIATE(R)                                                \
    template int64_t init_transform<R>(Index, int64_t, int64_t*, R*); \
    template int64_t commit_transform<R>(const R*, zyn_dft_record**, int64_t*, R*);
INSTANTIATE(double)
INSTANTIATE(float)

}  // namespace zyn::pde

using namespace zyn::pde;

// Init and commit already store their status in ipar, so their wrappers only copy it out. The two
// transforms do not, and go through store.
#define DEFINE(name, k, R)                                                                                         \
    ZYN_EXPORT void zyn_pdett##name##k##_init_trig_transform(const int64_t* n, const int64_t* kind, int64_t* ipar, \
                                                             R* dpar, int64_t* status)                             \
    {                                                                                                              \
        *status = init_transform(*n, *kind, ipar, dpar);                                                           \
    }                                                                                                              \
    ZYN_EXPORT void zyn_pdett##name##k##_commit_trig_transform(const R* f, zyn_dft_record** handle, int64_t* ipar, \
                                                               R* dpar, int64_t* status)                           \
    {                                                                                                              \
        *status = commit_transform(f, handle, ipar, dpar);                                                         \
    }                                                                                                              \
    ZYN_EXPORT void zyn_pdett##name##k##_forward_trig_transform(R* f, zyn_dft_record** handle, int64_t* ipar,      \
                                                                const R* dpar, int64_t* status)                    \
    {                                                                                                              \
        store(transform(Direction::forward, f, handle, ipar, dpar), ipar, status);                                 \
    }                                                                                                              \
    ZYN_EXPORT void zyn_pdett##name##k##_backward_trig_transform(R* f, zyn_dft_record** handle, int64_t* ipar,     \
                                                                 const R* dpar, int64_t* status)                   \
    {                                                                                                              \
        store(transform(Direction::backward, f, handle, ipar, dpar), ipar, status);                                \
    }
// Pasting gives each function two names, as in zyn_pdett_d_forward_trig_transform and
// zyn_pdett__d_forward_trig_transform. Freeing does not depend on the precision, so it is written
// out below, once for each spelling.
DEFINE(_, d, double)
DEFINE(__, d, double)
DEFINE(_, s, float)
DEFINE(__, s, float)

ZYN_EXPORT void zyn_pdett_free_trig_transform(zyn_dft_record** handle, int64_t* ipar, int64_t* status)
{
    *status = free_transform(handle, ipar);
}
ZYN_EXPORT void zyn_pdett__free_trig_transform(zyn_dft_record** handle, int64_t* ipar, int64_t* status)
{
    *status = free_transform(handle, ipar);
}
