// Plane rotations: one for each pair of elements of two vectors, and sequences of them that turn the rows of a matrix.
#include "base/export.h"
#include "base/vector.h"
#include "lapack/columns.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

// Applies plane rotations with given cosines and sines, in two ways. The overloads of rotate_pairs
// turn element i of one vector against element i of another, each pair on its own. turn_rows
// applies m - 1 rotations in sequence to the rows of a matrix: it hands groups of columns to
// turn_columns, which runs the whole sequence over its group. There each rotation needs a row that
// the one before has changed, so the order of k matters, while the columns don't depend on each
// other.
template <class T, class X, class C, class S>
void rotate_pairs(Index n, X x, X y, C c, S s)
{
    for (Index i = 0; i < n; ++i) {
        // Both old values are taken first, as x[i] is overwritten before y[i] is computed.
        const T upper = x[i], lower = y[i];
        x[i] = c[i] * upper + s[i] * lower;
        y[i] = c[i] * lower - conj(s[i]) * upper;
    }
}

template <class T>
void rotate_pairs(Index n, T* x, Index incx, T* y, Index incy, const Real<T>* c, const T* s, Index incc)
{
    // One step other than 1 is enough to send all four arrays through Vector; the loop itself
    // stays the same.
    if (incx == 1 && incy == 1 && incc == 1)
        rotate_pairs<T>(n, x, y, c, s);
    else
        rotate_pairs<T>(n, Vector<T>(x, n, incx), Vector<T>(y, n, incy), Vector<const Real<T>>(c, n, incc),
                        Vector<const T>(s, n, incc));
}

/// Which rows rotation k turns: k and k+1, the first one and k+1, k and the last one.
enum class Pivot { variable = 'v', top = 't', bottom = 'b' };

/// One of the two rows goes on into the next rotation and stays in a register; the other one is finished.
template <Pivot pivot, bool forward, class Columns, class R>
ALWAYS_INLINE inline void turn_columns(Columns a, Index m, const R* c, const R* s)
{
    // Whether the row that goes on is the upper one of a pair, before and after its rotation.
    constexpr bool upper_before = pivot == Pivot::top || (pivot == Pivot::variable && forward);
    constexpr bool upper_after = pivot == Pivot::top || (pivot == Pivot::variable && !forward);
    // For m = 5 a variable pivot starts at row 0 and ends at row 4 going forward, and the reverse
    // going backward; top starts and ends at row 0, bottom at row 4.
    const Index start = upper_before ? 0 : m - 1, end = pivot == Pivot::variable ? m - 1 - start : start;
    typename Columns::V going_on[a.registers];
    each<a.registers>([&](auto r) ALWAYS_INLINE { going_on[r] = a.row(start, r); });
    for (Index step = 0; step < m - 1; ++step) {
        const Index k = forward ? step : m - 2 - step;
        const R cosine = c[k], sine = s[k];
        each<a.registers>([&](auto r) ALWAYS_INLINE {
            const auto other = a.row(k + upper_before, r);
            const auto upper = upper_before ? going_on[r] : other, lower = upper_before ? other : going_on[r];
            const auto new_upper = cosine * upper + sine * lower, new_lower = cosine * lower - sine * upper;
            // Forward with a variable pivot, k = 0 reads row 1 and writes row 0, then k = 1 reads
            // row 2 and writes row 1. The row in registers is out of date in memory meanwhile.
            a.set_row(k + upper_after, r, upper_after ? new_lower : new_upper);
            going_on[r] = upper_after ? new_upper : new_lower;
        });
    }
    // Without this store the row that took part in the last rotation would keep an old value.
    each<a.registers>([&](auto r) ALWAYS_INLINE { a.set_row(end, r, going_on[r]); });
}

template <Pivot pivot, bool forward, class T>
void turn_rows(Index m, Index n, const Real<T>* c, const Real<T>* s, T* a, Index lda)
{
    for_columns(n, a, lda, [=](auto columns) { turn_columns<pivot, forward>(columns, m, c, s); });
}

}  // namespace

}  // namespace zyn::lapack

// The second letter of the name becomes the Pivot and the third the direction: lbb gives
// Pivot::bottom and, as 'b' is not 'f', backward. With fewer than two rows there is no rotation to
// apply.
#define DEFINE_SEQUENCE(p, real, name)                                                                      \
    ZYN_EXPORT void zyn_lapack_ps_##p##lasr_##name(const int64_t* m, const int64_t* n, const zyn_##real* c, \
                                                   const zyn_##real* s, zyn_##p* a, const int64_t* lda)     \
    {                                                                                                       \
        if (*m < 2 || *n < 1) return;                                                                       \
        zyn::lapack::turn_rows<zyn::lapack::Pivot{#name[1]}, #name[2] == 'f'>(*m, *n, c, s, a, *lda);       \
    }
#define DEFINE(p, real)                                                                                     \
    ZYN_EXPORT void zyn_lapack_ps_##p##lartv(const int64_t* n, zyn_##p* x, const int64_t* incx, zyn_##p* y, \
                                             const int64_t* incy, const zyn_##real* c, const zyn_##p* s,    \
                                             const int64_t* incc)                                           \
    {                                                                                                       \
        if (*n > 0) zyn::lapack::rotate_pairs(*n, x, *incx, y, *incy, c, s, *incc);                         \
    }                                                                                                       \
    DEFINE_SEQUENCE(p, real, lvf)                                                                           \
    DEFINE_SEQUENCE(p, real, lvb)                                                                           \
    DEFINE_SEQUENCE(p, real, ltf)                                                                           \
    DEFINE_SEQUENCE(p, real, ltb)                                                                           \
    DEFINE_SEQUENCE(p, real, lbf)                                                                           \
    DEFINE_SEQUENCE(p, real, lbb)
// The second argument is the real type that belongs to the first. Complex data has real cosines;
// its sines are complex in lartv but real in the sequences.
DEFINE(s, s)
DEFINE(d, d)
DEFINE(c, s)
DEFINE(z, d)
