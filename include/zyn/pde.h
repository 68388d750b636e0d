/* Trigonometric transforms, and fast solvers of the equation of Poisson and Helmholtz

       -Δu + q·u = f

   on a rectangle, a box, or the sphere. On each side of a rectangle or box the value of u or its slope is given. This
   is a square plate that is heated evenly, while its sides are kept at 0: du/dt = Δu + 1, on 65 x 65 nodes and in steps
   of 0.1. Each step is a new f, with a new commit:

       const double low = 0, high = 1, q = 1 / 0.1, edge[65] = {0};
       const int64_t n = 64;
       double grid[65 * 65] = {0}, dpar[5 * 64 / 2 + 12];   // u, x fastest
       int64_t ipar[ZYN_PDEPL_INTEGERS], status;
       struct zyn_dft_record* transform;
       zyn_pdepl_d_init_helmholtz_2d(&low, &high, &low, &high, &n, &n, "DDDD", &q, ipar, dpar, &status);
       for (int step = 0; step < 20; ++step) {
           for (int i = 0; i < 65 * 65; ++i) grid[i] = q * grid[i] + 1;   // f
           if (step > 0) ipar[ZYN_PDEPL_STATUS] = 9;   // or the commit would take the steps in dpar for lengths
           zyn_pdepl_d_commit_helmholtz_2d(grid, edge, edge, edge, edge, &transform, ipar, dpar, &status);
           zyn_pdepl_d_helmholtz_2d(grid, edge, edge, edge, edge, &transform, ipar, dpar, &status);
       }
       zyn_pdepl_free_helmholtz_2d(&transform, ipar, &status);

   and then u is 0.0737 in the middle. Every routine leaves a status, also in ipar: 0, a positive warning, or a negative
   error. */
#ifndef ZYN_PDE_H
#define ZYN_PDE_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

struct zyn_dft_record;

/* Switches for messages: 0 none, positive standard output, negative a log file in the working directory. Where u is
   known only up to a constant, a solver leaves ZYN_PDE_WARNING, but 0 with warnings off, and always 0 in a box. */

enum zyn_pde_status {
    ZYN_PDE_SUCCESS = 0,
    ZYN_PDE_WARNING = 1,   /* transforms: an end value that should be 0 is not; solvers: told by the message */
    ZYN_PDE_REPLACED = 10, /* transforms: a parameter was replaced; 11: both */
    ZYN_PDE_ZERO_STEP = -2,
    ZYN_PDE_NO_MEMORY = -3,
    ZYN_PDE_SINGULAR = -4, /* no solution, or many */
    ZYN_PDE_BAD_PARAMETER = -100,
    ZYN_PDE_ZERO_DIVISOR = -200, /* in the table of a transform */
    ZYN_PDE_TRANSFORM_FAILED = -1000,
    ZYN_PDE_OUT_OF_TURN = -10000,
    ZYN_PDE_IN_PROGRESS = -99999
};

/* ---- Trigonometric transforms of f[0] … f[n], in place ----

   A transform is initialised and committed once, which looks at the ends of f, then runs in both directions any number
   of times, and is freed.

   forward, after its scaling                                        backward
   0  2/n Σ f[j] sin(πjk/n), ends 0                                  Σ …, each undoes forward
   1  1/n (f[0] + (-1)^k f[n] + 2 Σ f[j] cos(πjk/n))
   2  1/n (f[0] + 2 Σ f[j] cos(πj(2k+1)/2n)), f[n] = 0
   3  1/n ((-1)^k f[n] + 2 Σ f[j] sin(πj(2k+1)/2n)) in f[k+1], f[0] = 0
   4  2/n Σ f[j] cos(π(2j+1)(2k+1)/4n), without f[n]
   5  2/n Σ f[j] sin(π(2j+1)(2k+1)/4n), without f[n]

   Kinds 2 to 5 are right to a few units in the last place, for any n. The error of kinds 0 and 1 grows with n, in
   single precision up to 3e-6 of the result for n = 1000 and 8e-5 for 8192. */
enum zyn_pdett_kind {
    ZYN_PDETT_SINE = 0,
    ZYN_PDETT_COSINE = 1,
    ZYN_PDETT_STAGGERED_COSINE = 2,
    ZYN_PDETT_STAGGERED_SINE = 3,
    ZYN_PDETT_COSINE_4 = 4,
    ZYN_PDETT_SINE_4 = 5
};

/* Fields of a transform's ipar, which has 11 numbers. */
enum zyn_pdett_integer {
    ZYN_PDETT_N = 0,
    ZYN_PDETT_ERRORS = 1,   /* switch for messages of errors */
    ZYN_PDETT_WARNINGS = 2, /* and of warnings */
    ZYN_PDETT_KIND = 5,
    ZYN_PDETT_STATUS = 6,       /* commit, forward and backward run only when it is 0: store 0 after a warning */
    ZYN_PDETT_BUILD = 7,        /* 0: commit leaves table and handle as they are */
    ZYN_PDETT_PRINTER = 8,      /* has no effect */
    ZYN_PDETT_USER_THREADS = 9, /* 1: any number may transform at once, each with a copy of ipar; above: so many */
    ZYN_PDETT_UNSCALED = 10     /* not 0: no scaling, no test of end values; kind 3 takes f[0] … f[n-1] */
};

/* Fields of a transform's dpar, which has up to 5n/2 + 2 numbers. End values up to the tolerance count as 0. */
enum zyn_pdett_real { ZYN_PDETT_TOLERANCE = 0, ZYN_PDETT_TABLE = 2 };

/* Each routine has a second name with another underscore behind pdett. */
#define ZYN_DECLARE(name, k, R)                                                                                  \
    void zyn_pdett##name##k##_init_trig_transform(const int64_t* n, const int64_t* kind, int64_t* ipar, R* dpar, \
                                                  int64_t* status);                                              \
    void zyn_pdett##name##k##_commit_trig_transform(const R* f, struct zyn_dft_record** handle, int64_t* ipar,   \
                                                    R* dpar, int64_t* status);                                   \
    void zyn_pdett##name##k##_forward_trig_transform(R* f, struct zyn_dft_record** handle, int64_t* ipar,        \
                                                     const R* dpar, int64_t* status);                            \
    void zyn_pdett##name##k##_backward_trig_transform(R* f, struct zyn_dft_record** handle, int64_t* ipar,       \
                                                      const R* dpar, int64_t* status);
ZYN_DECLARE(_, d, double)
ZYN_DECLARE(__, d, double)
ZYN_DECLARE(_, s, float)
ZYN_DECLARE(__, s, float)
#undef ZYN_DECLARE
void zyn_pdett_free_trig_transform(struct zyn_dft_record** handle, int64_t* ipar, int64_t* status);
void zyn_pdett__free_trig_transform(struct zyn_dft_record** handle, int64_t* ipar, int64_t* status);

/* ---- Solvers ----

   Several threads may use one commit at once: they share dpar and the transforms, and each has a copy of ipar. On the
   sphere each also has a copy of dpar, since a commit for a new f changes q there.

   In single precision the error grows with n, to 1e-5 of the solution for n = 1000 and 1e-3 for 100,000, but not along
   the last axis: let that be the longest one. */

#define ZYN_PDEPL_INTEGERS 71 /* numbers in ipar */

/* Fields of a solver's ipar. */
enum zyn_pdepl_integer {
    /* The last status. Before a commit it may be 9: only f and the given values are new; 99: only f is scaled;
       909: only the given values are added; 90, 900, 990: without adding, scaling, both; 999: nothing. */
    ZYN_PDEPL_STATUS = 0,
    ZYN_PDEPL_ERRORS = 1,
    ZYN_PDEPL_WARNINGS = 2,
    ZYN_PDEPL_MASK = 3,       /* a bit for each side with a slope, the first side highest; sphere: 0 for all of it */
    ZYN_PDEPL_SIDES = 4,      /* up to 6: 0 value, 1 slope */
    ZYN_PDEPL_INTERVALS = 10, /* up to 3 */
    ZYN_PDEPL_POSITIONS = 13, /* 8: first and last places, from 1, of the tables in dpar */
    ZYN_PDEPL_PRINTER = 21,   /* has no effect */
    ZYN_PDEPL_THREADS = 22,
    ZYN_PDEPL_TRANSFORM_1 = 40, /* ipar of the transforms */
    ZYN_PDEPL_TRANSFORM_2 = 60
};

/* Fields of a solver's dpar. It has 5n/2 + 12 numbers for each axis but the last, and on the sphere another n_lat. */
enum zyn_pdepl_real {
    ZYN_PDEPL_STEPS = 0, /* lengths before a commit; sphere: the third is where the latitude starts */
    /* A new q takes a free, an init and a whole commit. Sphere: a commit multiplies it by a step squared, so store it
       anew before the next one, which may bring another q. */
    ZYN_PDEPL_Q = 3,
    /* With slopes alone, and on the whole sphere, q = 0 leaves a constant in u free. The plain mean of the grid is then
       0, or, where the tolerance is below 0, the solver fails. */
    ZYN_PDEPL_TOLERANCE = 4,
    ZYN_PDEPL_TABLES = 5
};

/* Arguments that many solvers share. A side's given values are an array over its nodes, the first axis fastest. */
#define ZYN_PDEPL_SIDES_2D(R) const R *x_low, const R *x_high, const R *y_low, const R *y_high
#define ZYN_PDEPL_SIDES_3D(R) ZYN_PDEPL_SIDES_2D(R), const R *z_low, const R *z_high
#define ZYN_PDEPL_STATE(R) int64_t *ipar, R *dpar, int64_t *status

/* types: a letter for each side in the order of the arrays, D for a value and N for a slope (outwards). A corner
   between two slopes takes the mean of the last two numbers of each. The sphere: n_lon intervals of longitude, the
   first axis, and n_lat of the angle from the north pole; u is 0 at the ends. _np: a patch, _p: all around, with an
   even n_lon; then the angle may also run from pole to pole. */
#define ZYN_DECLARE(k, R)                                                                                              \
    void zyn_pdepl_##k##_init_helmholtz_2d(const R* ax, const R* bx, const R* ay, const R* by, const int64_t* nx,      \
                                           const int64_t* ny, const char* types, const R* q, ZYN_PDEPL_STATE(R));      \
    void zyn_pdepl_##k##_init_helmholtz_3d(const R* ax, const R* bx, const R* ay, const R* by, const R* az,            \
                                           const R* bz, const int64_t* nx, const int64_t* ny, const int64_t* nz,       \
                                           const char* types, const R* q, ZYN_PDEPL_STATE(R));                         \
    void zyn_pdepl_##k##_commit_helmholtz_2d(R* grid, ZYN_PDEPL_SIDES_2D(R), struct zyn_dft_record** x_transform,      \
                                             ZYN_PDEPL_STATE(R));                                                      \
    void zyn_pdepl_##k##_commit_helmholtz_3d(R* grid, ZYN_PDEPL_SIDES_3D(R), struct zyn_dft_record** x_transform,      \
                                             struct zyn_dft_record** y_transform, ZYN_PDEPL_STATE(R));                 \
    void zyn_pdepl_##k##_helmholtz_2d(R* grid, ZYN_PDEPL_SIDES_2D(R), struct zyn_dft_record** x_transform,             \
                                      ZYN_PDEPL_STATE(R));                                                             \
    void zyn_pdepl_##k##_helmholtz_3d(R* grid, ZYN_PDEPL_SIDES_3D(R), struct zyn_dft_record** x_transform,             \
                                      struct zyn_dft_record** y_transform, ZYN_PDEPL_STATE(R));                        \
    void zyn_pdepl_##k##_init_sph_np(const R* lon_a, const R* lon_b, const R* lat_a, const R* lat_b,                   \
                                     const int64_t* n_lon, const int64_t* n_lat, const R* q, ZYN_PDEPL_STATE(R));      \
    void zyn_pdepl_##k##_init_sph_p(const R* lon_a, const R* lon_b, const R* lat_a, const R* lat_b,                    \
                                    const int64_t* n_lon, const int64_t* n_lat, const R* q, ZYN_PDEPL_STATE(R));       \
    void zyn_pdepl_##k##_commit_sph_np(R* grid, struct zyn_dft_record** transform, ZYN_PDEPL_STATE(R));                \
    void zyn_pdepl_##k##_commit_sph_p(R* grid, struct zyn_dft_record** transform1, struct zyn_dft_record** transform2, \
                                      ZYN_PDEPL_STATE(R));                                                             \
    void zyn_pdepl_##k##_sph_np(R* grid, struct zyn_dft_record** transform, ZYN_PDEPL_STATE(R));                       \
    void zyn_pdepl_##k##_sph_p(R* grid, struct zyn_dft_record** transform1, struct zyn_dft_record** transform2,        \
                               ZYN_PDEPL_STATE(R));                                                                    \
    /* Print what a code means, both the same. */                                                                      \
    void zyn_pdepl_##k##_pl_print_diagnostics_c(const int64_t* code, const int64_t* ipar, const R* dpar,               \
                                                const char* unused);                                                   \
    void zyn_pdepl_##k##_pl_print_diagnostics_f(const int64_t* code, const int64_t* ipar, const R* dpar,               \
                                                const char* unused);
ZYN_DECLARE(d, double)
ZYN_DECLARE(s, float)
#undef ZYN_DECLARE

void zyn_pdepl_free_helmholtz_2d(struct zyn_dft_record** x_transform, int64_t* ipar, int64_t* status);
void zyn_pdepl_free_helmholtz_3d(struct zyn_dft_record** x_transform, struct zyn_dft_record** y_transform,
                                 int64_t* ipar, int64_t* status);
void zyn_pdepl_free_sph_np(struct zyn_dft_record** transform, int64_t* ipar, int64_t* status);
void zyn_pdepl_free_sph_p(struct zyn_dft_record** transform1, struct zyn_dft_record** transform2, int64_t* ipar,
                          int64_t* status);

#ifdef __cplusplus
}
#endif

#endif
