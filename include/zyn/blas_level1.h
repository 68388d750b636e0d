/* BLAS level 1: vectors x and y, and vectors of which only the elements other than zero are stored.

       const double x[] = {1, 2, 3};
       double y[] = {4, 5, 6};
       const int64_t n = 3, step = 1;
       const double alpha = zyn_blas_xddot(&n, x, &step, y, &step);   // 32
       zyn_blas_xdaxpy(&n, &alpha, x, &step, y, &step);               // y := 32 x + y

   Everything goes by address. Element i lies at x[i * incx]; with a negative increment the address is the lowest one
   and the first element lies last. A count below 1 changes nothing and gives 0. Complex results are written to
   `result`. */
#ifndef ZYN_BLAS_LEVEL1_H
#define ZYN_BLAS_LEVEL1_H

#include "zyn/types.h"

#ifdef __cplusplus
extern "C" {
#endif

/* y := x */
#define ZYN_COPY(p, name) \
    void zyn_blas_##name(const int64_t* n, const zyn_##p* x, const int64_t* incx, zyn_##p* y, const int64_t* incy);
ZYN_COPY(s, xscopy)
ZYN_COPY(d, xdcopy)
ZYN_COPY(c, xccopy)
ZYN_COPY(z, xzcopy)

/* x and y trade their elements */
#define ZYN_SWAP(p, name) \
    void zyn_blas_##name(const int64_t* n, zyn_##p* x, const int64_t* incx, zyn_##p* y, const int64_t* incy);
ZYN_SWAP(s, xsswap)
ZYN_SWAP(d, xdswap)
ZYN_SWAP(c, xcswap)
ZYN_SWAP(z, xzswap)
/* the same under another name */
ZYN_SWAP(s, sswap)
ZYN_SWAP(d, dswap)

/* x := alpha x, also for alpha = 0: an infinite element becomes a NaN. The sign of incx does not matter */
#define ZYN_SCAL(p, factor, name) \
    void zyn_blas_##name(const int64_t* n, const zyn_##factor* alpha, zyn_##p* x, const int64_t* incx);
ZYN_SCAL(s, s, sscal)
ZYN_SCAL(d, d, dscal)
ZYN_SCAL(c, c, cscal)
ZYN_SCAL(z, z, zscal)
ZYN_SCAL(c, s, csscal)
ZYN_SCAL(z, d, zdscal)

/* y := alpha x + y; nothing is read when alpha = 0 */
#define ZYN_AXPY(p, name)                                                                                           \
    void zyn_blas_##name(const int64_t* n, const zyn_##p* alpha, const zyn_##p* x, const int64_t* incx, zyn_##p* y, \
                         const int64_t* incy);
ZYN_AXPY(s, xsaxpy)
ZYN_AXPY(d, xdaxpy)
ZYN_AXPY(c, xcaxpy)
ZYN_AXPY(z, xzaxpy)
/* the same under another name */
ZYN_AXPY(s, saxpy)
ZYN_AXPY(d, daxpy)
ZYN_AXPY(c, caxpy)
ZYN_AXPY(z, zaxpy)

/* x^T y; dsdot and sdsdot add up in double, sdsdot starts from sb */
#define ZYN_DOT(p, result, name)                                                                            \
    zyn_##result zyn_blas_##name(const int64_t* n, const zyn_##p* x, const int64_t* incx, const zyn_##p* y, \
                                 const int64_t* incy);
ZYN_DOT(s, s, xsdot)
ZYN_DOT(d, d, xddot)
ZYN_DOT(s, d, dsdot)
float zyn_blas_sdsdot(const int64_t* n, const float* sb, const float* x, const int64_t* incx, const float* y,
                      const int64_t* incy);
/* the same under another name */
ZYN_DOT(s, s, sdot)
ZYN_DOT(d, d, ddot)

/* x^T y, in the routines that end in c: x^H y. They return the address of the result, which lies outside x and y */
#define ZYN_COMPLEX_DOT(p, name)                                                                       \
    zyn_##p* zyn_blas_##name(zyn_##p* result, const int64_t* n, const zyn_##p* x, const int64_t* incx, \
                             const zyn_##p* y, const int64_t* incy);
ZYN_COMPLEX_DOT(c, cdotu)
ZYN_COMPLEX_DOT(c, xcdotc)
ZYN_COMPLEX_DOT(z, zdotu)
ZYN_COMPLEX_DOT(z, zdotc)
/* the same under another name */
ZYN_COMPLEX_DOT(c, cdotc)

/* The sum of |x_i|; a complex element counts as |re| + |im|, here and in the two groups that follow */
#define ZYN_REDUCE(p, result, name) \
    zyn_##result zyn_blas_##name(const int64_t* n, const zyn_##p* x, const int64_t* incx);
ZYN_REDUCE(s, s, sasum)
ZYN_REDUCE(d, d, dasum)
ZYN_REDUCE(c, s, scasum)
ZYN_REDUCE(z, d, dzasum)

/* |re| + |im| */
float zyn_blas_scabs1(const zyn_c* z);
double zyn_blas_dcabs1(const zyn_z* z);

/* The position, counted from 1, of the first element of largest or smallest |x_i|; 0 for an increment below 1. A NaN
   restarts the search behind it */
#define ZYN_EXTREME(p)                                                                    \
    int64_t zyn_blas_i##p##amax(const int64_t* n, const zyn_##p* x, const int64_t* incx); \
    int64_t zyn_blas_i##p##amin(const int64_t* n, const zyn_##p* x, const int64_t* incx);
ZYN_EXTREME(s)
ZYN_EXTREME(d)
ZYN_EXTREME(c)
ZYN_EXTREME(z)

/* The square root of the sum of |x_i|^2, without overflow on the way */
ZYN_REDUCE(s, s, snrm2)
ZYN_REDUCE(d, d, dnrm2)
ZYN_REDUCE(c, s, scnrm2)
ZYN_REDUCE(z, d, dznrm2)

/* x_i, y_i := c x_i + s y_i, c y_i - conj(s) x_i */
#define ZYN_ROT(p, real, sine, name)                                                                         \
    void zyn_blas_##name(const int64_t* n, zyn_##p* x, const int64_t* incx, zyn_##p* y, const int64_t* incy, \
                         const zyn_##real* c, const zyn_##sine* s);
ZYN_ROT(s, s, s, xsrot)
ZYN_ROT(d, d, d, xdrot)
ZYN_ROT(c, s, c, xcrot)
ZYN_ROT(z, d, z, xzrot)
ZYN_ROT(c, s, s, xcsrot)
ZYN_ROT(z, d, d, xzdrot)

/* The rotation that takes (a, b) to (r, 0). a becomes r. The real ones also set b to the one number from which c and s
   can be had again */
void zyn_blas_srotg(float* a, float* b, float* c, float* s);
void zyn_blas_drotg(double* a, double* b, double* c, double* s);
void zyn_blas_crotg(zyn_c* a, const zyn_c* b, float* c, zyn_c* s);
void zyn_blas_zrotg(zyn_z* a, const zyn_z* b, double* c, zyn_z* s);

/* (x_i, y_i) := H (x_i, y_i). param holds a flag and h11, h21, h12, h22. Flag -1: all four count; 0: h11 = h22 = 1;
   1: h12 = 1, h21 = -1; -2: H is the identity. What the flag fixes is neither read nor written.
   rotmg finds the H that takes (sqrt(d1) x1, sqrt(d2) y1) to (r, 0), without square roots: the factors d1 and d2 and x1
   are brought up to date. */
#define ZYN_ROTM(p)                                                                                             \
    void zyn_blas_##p##rotm(const int64_t* n, zyn_##p* x, const int64_t* incx, zyn_##p* y, const int64_t* incy, \
                            const zyn_##p* param);                                                              \
    void zyn_blas_##p##rotmg(zyn_##p* d1, zyn_##p* d2, zyn_##p* x1, const zyn_##p* y1, zyn_##p* param);
ZYN_ROTM(s)
ZYN_ROTM(d)

/* Sparse vectors: x holds nz values, and x[k] belongs to y[indx[k] - 1]. A place may occur several times; the values
   are taken in their order. */

#define ZYN_SPARSE(p)                                                                                                 \
    /* y := a x + y; nothing is read when a = 0 */                                                                    \
    void zyn_blas_##p##axpyi(const int64_t* nz, const zyn_##p* a, const zyn_##p* x, const int64_t* indx, zyn_##p* y); \
    /* x := y */                                                                                                      \
    void zyn_blas_##p##gthr(const int64_t* nz, const zyn_##p* y, zyn_##p* x, const int64_t* indx);                    \
    /* x := y, y := 0 */                                                                                              \
    void zyn_blas_##p##gthrz(const int64_t* nz, zyn_##p* y, zyn_##p* x, const int64_t* indx);                         \
    /* y := x */                                                                                                      \
    void zyn_blas_##p##sctr(const int64_t* nz, const zyn_##p* x, const int64_t* indx, zyn_##p* y);
ZYN_SPARSE(s)
ZYN_SPARSE(d)
ZYN_SPARSE(c)
ZYN_SPARSE(z)

#define ZYN_SPARSE_REAL(p)                                                                                    \
    /* x^T y */                                                                                               \
    zyn_##p zyn_blas_##p##doti(const int64_t* nz, const zyn_##p* x, const int64_t* indx, const zyn_##p* y);   \
    /* x, y := c x + s y, c y - s x */                                                                        \
    void zyn_blas_##p##roti(const int64_t* nz, zyn_##p* x, const int64_t* indx, zyn_##p* y, const zyn_##p* c, \
                            const zyn_##p* s);
ZYN_SPARSE_REAL(s)
ZYN_SPARSE_REAL(d)

#define ZYN_SPARSE_COMPLEX(p)                                                                           \
    /* x^H y and x^T y */                                                                               \
    void zyn_blas_##p##dotci(zyn_##p* result, const int64_t* nz, const zyn_##p* x, const int64_t* indx, \
                             const zyn_##p* y);                                                         \
    void zyn_blas_##p##dotui(zyn_##p* result, const int64_t* nz, const zyn_##p* x, const int64_t* indx, \
                             const zyn_##p* y);
ZYN_SPARSE_COMPLEX(c)
ZYN_SPARSE_COMPLEX(z)

#undef ZYN_COPY
#undef ZYN_SWAP
#undef ZYN_SCAL
#undef ZYN_AXPY
#undef ZYN_DOT
#undef ZYN_COMPLEX_DOT
#undef ZYN_REDUCE
#undef ZYN_ROT
#undef ZYN_EXTREME
#undef ZYN_ROTM
#undef ZYN_SPARSE
#undef ZYN_SPARSE_REAL
#undef ZYN_SPARSE_COMPLEX

#ifdef __cplusplus
}
#endif

#endif
