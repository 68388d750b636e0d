// Reflectors H = I - tau v v^H applied to a matrix from either side, and those of order 2 and 3 to vectors side by
// side.
//
// For orders 1 to 10 the order is a constant, so that v stays in registers; the sums run strictly from left to right.
#include "base/export.h"
#include "base/option.h"
#include "blas/level2/gemv.h"
#include "blas/level2/update.h"
#include "lapack/columns.h"
#include "zyn/blas_level2.h"
#include "zyn/lapack.h"

namespace zyn::lapack {

namespace {

using namespace level2;

// Applies H to `others` vectors of length `order`, columns of C from the left and rows from the
// right. The element v[0] is read like the rest and need not be 1.
template <int order, class T>
FLATTEN void apply_small(bool left, Index others, const T* v, T tau, T* c, Index ldc)
{
    // From the left, C - tau v (v^H C) needs conj(v) in the sum and tau v in the update. From the
    // right, C - (C v) tau v^H needs them the other way round.
    T factor[order], t[order];
    for (int k = 0; k < order; ++k) {
        factor[k] = left ? conj(v[k]) : v[k];
        t[k] = tau * (left ? v[k] : conj(v[k]));
    }
    if constexpr (order == 1) {
        // H of order 1 is the number 1 - tau v conj(v): tau = 0.5 and v = 2 give 1 - 1 * 2 = -1.
        const T scale = number<T>(1) - (tau * v[0]) * conj(v[0]);
        for (Index i = 0; i < others; ++i) {
            T& x = c[left ? i * ldc : i];
            x = scale * x;
        }
    } else {
        // One or two columns of C (from the left) or rows (from the right): of sum = Σ factor(k) x(k) each x(k) loses
        // t(k) times as much.
        const auto reflect = [&]<class V>(Index j, V) ALWAYS_INLINE {
            // The elements are all loaded and summed before any is stored, as each update needs
            // the sum of the old values. The unnamed parameter of the lambda only conveys the type
            // V.
            V x[order], sum;
            each<order>([&](auto k) ALWAYS_INLINE {
                // Neighbouring columns have their row k ldc apart, while neighbouring rows are
                // adjacent within column k. The stores below make the same distinction.
                x[k] = left ? load_apart<V>(c + k + j * ldc, ldc) : load_at<V>(c + k * ldc, j);
                const V term = product(fill_with<V>(factor[k]), x[k]);
                sum = k == 0 ? term : sum + term;
            });
            each<order>([&](auto k) ALWAYS_INLINE {
                const V rest = x[k] - product(fill_with<V>(t[k]), sum);
                left ? store_apart(c + k + j * ldc, ldc, rest) : store_at(c + k * ldc, j, rest);
            });
        };
        // T() makes V the element type itself, so that each column goes alone.
        if (left && !Complex<T>)  // two real columns are no faster together
            for (Index j = 0; j < others; ++j) reflect(j, T());
        else
            for_rows<T, T*>(0, others, reflect);
    }
}

// C := C - tau x y^T. The BLAS routine adds its multiple, hence the changed sign of tau.
void subtract_product(Index m, Index n, double tau, const double* x, const double* y, double* c, Index ldc)
{
    const Index one = 1;
    tau = 0 - tau;
    zyn_blas_dger(&m, &n, &tau, x, &one, y, &one, c, &ldc);
}
// C := C - tau x y^H. The routine conjugates y itself, so callers pass y as it is.
void subtract_product(Index m, Index n, zyn_c tau, const zyn_c* x, const zyn_c* y, zyn_c* c, Index ldc)
{
    const Index one = 1;
    tau = zyn_c() - tau;
    zyn_blas_cgerc(&m, &n, &tau, x, &one, y, &one, c, &ldc);
}

// Up to order 10 work is not touched. Beyond that it takes one element for each vector: n from the
// left, m from the right.
template <class T>
void apply(bool left, Index m, Index n, const T* v, T tau, T* c, Index ldc, T* work)
{
    const Index order = left ? m : n, others = left ? n : m;
    // This turns the order, known only at run time, into a template argument: of the ten values of
    // k just one matches, k = 2 for order 3. An order of at least 1 is required, or nothing would
    // be applied.
    if (order <= 10)
        return each<10>([&](auto k) {
            if (order == k + 1) apply_small<k + 1>(left, others, v, tau, c, ldc);
        });
    // work becomes C^H v from the left and C v from the right. The update then subtracts tau v
    // work^H or tau work v^H, which is why the two vectors change places.
    gemv(left ? 'C' : 'N', m, n, number<T>(1), c, ldc, v, 1, T(), work, 1);
    subtract_product(m, n, tau, left ? v : work, left ? work : v, c, ldc);
}

/// The rows (x(i), y(i)) or (x(i), y(i), z(i)) times H, with v = (1, w2, w3).
template <Order sum_order, int order, class T>
FLATTEN void apply_to_rows(Index first, Index last, T* const (&x)[order], T tau, const T (&w)[order])
{
    // sum_order lists the terms in the order in which they are added, which can alter the last
    // bits. Term 0 is the element itself, since v starts with 1; w[0] is therefore never read and
    // callers leave it empty.
    for_rows<T, T*>(first, last, [&]<class V>(Index i, V) {
        V element[order];
        each<order>([&](auto c) { element[c] = load_at<V>(x[c], i); });
        const V sum = add_up<sum_order>([&](auto term) {
            if constexpr (term == '0')
                return element[0];
            else
                return product(fill_with<V>(w[term - '0']), element[term - '0']);
        });
        // With tau = 1, w2 = 1 and the row (3, 5), the sum and t are 8, and the row becomes (3 -
        // 8, 5 - 8) = (-5, -3).
        const V t = product(sum, fill_with<V>(tau));
        store_at(x[0], i, element[0] - t);
        each<order - 1>(
            [&](auto c) { store_at(x[c + 1], i, element[c + 1] - product(fill_with<V>(conj(w[c + 1])), t)); });
    });
}

// Splits the rows into ranges that differ only in the order of the sum, so the position of y and z
// in memory can show in the last bits for zyn_c.
template <class T>
void apply_to_three(Index n, T* const (&x)[3], T tau, const T (&w)[3])
{
    Index i = 0;
    if constexpr (std::is_same_v<T, zyn_c>) {
        // In pairs that start on a 16-byte boundary of z and of y, the products come first.
        const Index head = elements_to_boundary(x[2]), pairs = head + (n - head) / 2 * 2;
        // Addresses are taken after the head. With head = 1 and n = 8, pairs is 1 + 7 / 2 * 2 = 7:
        // row 0 goes first, rows 1 to 6 in pairs, and row 7 is left over.
        const auto address = [&](int c) { return reinterpret_cast<std::uintptr_t>(x[c] + head); };
        if (n >= 3 && address(2) % 16 == 0 && address(1) % 16 == 0) {
            apply_to_rows<"102">(0, head, x, tau, w);
            apply_to_rows<"120">(head, pairs, x, tau, w);
            i = pairs;
        }
    }
    // Takes the row left over after the pairs, or all rows where i is still 0.
    apply_to_rows<"102">(i, n, x, tau, w);
}

}  // namespace

}  // namespace zyn::lapack

// With tau = 0 H is the identity, so C is left alone and v is not read.
#define DEFINE(p)                                                                                                    \
    ZYN_EXPORT void zyn_lapack_ps_##p##larfx(const char* side, const int64_t* m, const int64_t* n, const zyn_##p* v, \
                                             const zyn_##p* tau, zyn_##p* c, const int64_t* ldc, zyn_##p* work)      \
    {                                                                                                                \
        if (*tau == zyn_##p() || *m < 1 || *n < 1) return;                                                           \
        zyn::lapack::apply(zyn::letter(side) == 'L', *m, *n, v, *tau, c, *ldc, work);                                \
    }
// Only these two types have a subtract_product(), which orders above 10 need; another type
// requires its own overload first.
DEFINE(d)
DEFINE(c)

#undef DEFINE
#define DEFINE(p)                                                                                                     \
    ZYN_EXPORT void zyn_lapack_ps_##p##rot2(const int64_t* n, zyn_##p* x, const int64_t*, zyn_##p* y, const int64_t*, \
                                            const zyn_##p* tau, const zyn_##p* w2)                                    \
    {                                                                                                                 \
        if (*n < 1) return;                                                                                           \
        zyn::lapack::apply_to_rows<"10", 2, zyn_##p>(0, *n, {x, y}, *tau, {{}, *w2});                                 \
    }                                                                                                                 \
    ZYN_EXPORT void zyn_lapack_ps_##p##rot3(const int64_t* n, zyn_##p* x, const int64_t*, zyn_##p* y, const int64_t*, \
                                            zyn_##p* z, const int64_t*, const zyn_##p* tau, const zyn_##p* w2,        \
                                            const zyn_##p* w3)                                                        \
    {                                                                                                                 \
        if (*n < 1) return;                                                                                           \
        zyn::lapack::apply_to_three<zyn_##p>(*n, {x, y, z}, *tau, {{}, *w2, *w3});                                    \
    }
DEFINE(s)
DEFINE(d)
DEFINE(c)
DEFINE(z)
