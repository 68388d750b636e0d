/* Fourier transforms, one or a batch, of complex data of one to seven dimensions, or of real data of one to three (with
   packed spectra: two).

       X[k0, k1, …] = scale · Σ x[j0, j1, …] · exp(∓2πi·(j0·k0/n0 + j1·k1/n1 + …))

   A caller creates a descriptor, sets fields of its first record, commits it, calls the compute entries that the commit
   has stored there, and frees it:

       const int64_t length = 4;
       double signal[] = {1, 2, 3, 4};
       zyn_z spectrum[3];  // the first half; the other one is its mirror image
       zyn_dft_record* transform;
       zyn_dft_create_descriptor_md(&transform, ZYN_DFT_DOUBLE, ZYN_DFT_REAL, 1, &length);
       transform->conjugate_even_storage = ZYN_DFT_COMPLEX_COMPLEX;
       transform->placement = ZYN_DFT_NOT_IN_PLACE;
       zyn_dft_commit_descriptor_core(&transform, 0);
       transform->compute_forward(transform, signal, spectrum, NULL, NULL);  // 10, -2 + 2i, -2
       zyn_dft_free_allocated_buffers(transform);
       zyn_serv_zyn_free(transform);

   A new descriptor has strides for n0 · n1 · … elements without gaps on both sides, and distances of 0. But half
   spectra have rows of another length, and a batch needs distances. Three images of 6 rows of 8 numbers:

       const int64_t sizes[] = {8, 6};
       double images[3][6][8] = {{{1}}};
       zyn_z spectra[3][6][5];
       zyn_dft_create_descriptor_md(&transform, ZYN_DFT_DOUBLE, ZYN_DFT_REAL, 2, sizes);
       transform->conjugate_even_storage = ZYN_DFT_COMPLEX_COMPLEX;
       transform->placement = ZYN_DFT_NOT_IN_PLACE;
       transform[1].output_stride = 5;  // from row to row; the input_stride is 8
       transform->number_of_transforms = 3;
       transform->input_distance = 6 * 8;
       transform->output_distance = 6 * 5;
       zyn_dft_commit_descriptor_core(&transform, 0);
       transform->compute_forward(transform, images, spectra, NULL, NULL);
       zyn_dft_free_allocated_buffers(transform);
       zyn_serv_zyn_free(transform);

   In place, a row of 8 numbers needs room for its half spectrum, 10 numbers: then the input_stride is 10, the
   output_stride 5, and the distances are 6 * 10 and 6 * 5. The way back takes a descriptor of its own, with the strides
   and distances of the two sides exchanged.

   An int32_t that a routine returns is a status, if nothing else is said. Settings and addresses are trusted. Any
   number of threads may compute with one committed descriptor at once. */
#ifndef ZYN_DFT_H
#define ZYN_DFT_H

#include "zyn/serv.h"
#include "zyn/types.h"

#ifdef __cplusplus
extern "C" {
#endif

enum zyn_dft_status {
    ZYN_DFT_SUCCESS = 0,
    ZYN_DFT_NO_MEMORY = 1,
    ZYN_DFT_INVALID_CALL = 2,
    ZYN_DFT_BAD_ARGUMENT = 3,
    ZYN_DFT_BAD_DESCRIPTOR = 5,
    ZYN_DFT_UNIMPLEMENTED = 6,
    ZYN_DFT_INTERNAL_ERROR = 7,
    ZYN_DFT_NO_FREE_SLOT = 8, /* more callers at once than user_threads, if that is above 1 */
    ZYN_DFT_TOO_LONG = 9,
    ZYN_DFT_NO_BREAKDOWN = 100,      /* no fixed-length path for this transform */
    ZYN_DFT_BREAKDOWN_REFUSED = 101, /* one such path refused it */
    ZYN_DFT_PRIME_LENGTH = 102       /* a prime can't be split into two dimensions */
};

/* The values of settings. */
enum zyn_dft_setting {
    ZYN_DFT_COMMITTED = 30,
    ZYN_DFT_UNCOMMITTED = 31,
    ZYN_DFT_COMPLEX = 32,
    ZYN_DFT_REAL = 33,
    ZYN_DFT_SINGLE = 35,
    ZYN_DFT_DOUBLE = 36,
    ZYN_DFT_COMPLEX_COMPLEX = 39, /* complex numbers, real and imaginary part side by side */
    ZYN_DFT_COMPLEX_REAL = 40,    /* half a spectrum packed as real numbers */
    ZYN_DFT_REAL_COMPLEX = 41,
    ZYN_DFT_REAL_REAL = 42, /* real numbers; of complex data the two parts in two arrays, in one dimension only */
    ZYN_DFT_IN_PLACE = 43,
    ZYN_DFT_NOT_IN_PLACE = 44,
    ZYN_DFT_ORDERED = 48,
    /* The spectrum in any order that the backward transform takes back: faster from a few million numbers on */
    ZYN_DFT_BACKWARD_SCRAMBLED = 49,
    /* Half the spectrum of n real numbers; R and I are the parts of X, m = n/2. An odd n has no number without a
       partner but R0, and ends with Rm, Im. Of two dimensions the rows are packed, and then, downwards, the columns of
       R0 and Rm, which are spectra of real numbers: packed_ccs lengthens both. */
    ZYN_DFT_PACKED_CCS = 54,        /* R0, 0, R1, I1, …, Rm, 0: 2(m+1) numbers */
    ZYN_DFT_PACKED_NYQ_LAST = 55,   /* R0, R1, I1, …, Rm: n numbers */
    ZYN_DFT_PACKED_NYQ_SECOND = 56, /* R0, Rm, R1, I1, …: n numbers */
    ZYN_DFT_PACKED_COMPLEX = 57     /* m+1 complex numbers */
};

/* Bits of the record's flags, all set by the commit. */
enum zyn_dft_flag {
    ZYN_DFT_SINGLE_TRANSFORM = 1, /* one contiguous transform */
    ZYN_DFT_TWO_D_PATH = 2,       /* the compute entries call the two-dimensional pass */
    ZYN_DFT_DIRECT_KERNEL = 4     /* the compute entries call the first dimension's kernel */
};

typedef struct zyn_dft_record zyn_dft_record;

/* (in) or (in, out); of split complex data (re, im) or (re, im, out_re, out_im). What is left over may be null. */
typedef int32_t zyn_dft_compute(zyn_dft_record* descriptor, void* in, void* out, void* out_re, void* out_im);

/* One contiguous line along a dimension, scaled; in may be out. Of split data both are arrays of two pointers.
   work has the dimension's dim_work_size bytes, or is null. */
typedef int32_t zyn_dft_kernel(const void* in, void* out, const zyn_dft_record* dimension, void* work);

/* A real line into half a spectrum and back, unscaled, by the plan. */
typedef int32_t zyn_dft_converter(const void* in, void* out, const void* plan, void* work);

/* Dimensions 0 and 1 of one transform: the lines along each of them. */
#define ZYN_DFT_COMPLEX_PASS_ARGUMENTS                                                                             \
    (void* data, const int64_t* stride0, const int64_t* stride1, zyn_dft_kernel* kernel0, zyn_dft_kernel* kernel1, \
     const zyn_dft_record* descriptor, void* work)
#define ZYN_DFT_REAL_PASS_ARGUMENTS                                                                               \
    (const void* in, void* out, const int64_t* in_stride0, const int64_t* in_stride1, const int64_t* out_stride0, \
     const int64_t* out_stride1, const zyn_dft_record* descriptor, void* work)
typedef int32_t zyn_dft_complex_pass ZYN_DFT_COMPLEX_PASS_ARGUMENTS;
typedef int32_t zyn_dft_real_pass ZYN_DFT_REAL_PASS_ARGUMENTS;

/* A way to compute some transforms as a whole. estimate: 0 when it doesn't serve this one. Whoever frees a descriptor
   with a breakdown gives the breakdown's memory back first:

       if (d->breakdown) d->breakdown->release(d->breakdown, d); */
typedef struct zyn_dft_breakdown {
    double (*estimate)(const struct zyn_dft_breakdown* self, zyn_dft_record* descriptor);
    int32_t (*commit)(const struct zyn_dft_breakdown* self, zyn_dft_record* descriptor);
    int32_t (*release)(const struct zyn_dft_breakdown* self, zyn_dft_record* descriptor);
    const void* unused;
} zyn_dft_breakdown;

/* One dimension. A descriptor is an array of these, dimension 0 first, whose elements lie closest together.

   Callers set, before a commit, in the first record: number_of_transforms, the storages, placement, packed_format,
   ordering, offsets, distances, the scales of the precision, user_threads, threads; in each record: the strides.
   Offsets, strides and distances count numbers of their own side, in complex or in real ones. Input is what a transform
   reads: for a backward one of real data the half spectrum. In place, complex data and packed spectra have input
   strides and distances only, and a row of n real numbers has room for its half spectrum: 2(n/2 + 1) numbers, unless
   that is packed into n. */
struct zyn_dft_record {
    zyn_dft_compute* compute_forward; /* null until committed */
    zyn_dft_compute* compute_backward;
    const zyn_dft_breakdown* breakdown; /* the one that has committed the descriptor */
    void* breakdown_state;
    int32_t n_data_args; /* how many arrays the compute entries take */
    uint8_t flags;
    uint32_t magic;  /* ZYN_DFT_MAGIC */
    uint32_t status; /* committed or not */
    int32_t (*commit_entry)(zyn_dft_record** descriptor);
    char name[10];
    uint32_t extra_setting_a; /* the extra settings belong to the caller */
    uint32_t domain;          /* complex or real */
    uint32_t precision;
    int64_t number_of_transforms;
    uint32_t complex_storage;        /* complex_complex or real_real */
    uint32_t real_storage;           /* real_real */
    uint32_t conjugate_even_storage; /* of half a spectrum: complex_complex, or complex_real in packed_format */
    uint32_t placement;
    uint32_t packed_format; /* a commit with complex_complex half spectra sets it to packed_complex */
    int64_t input_stride;
    int64_t output_stride;
    uint32_t extra_setting_b;
    uint32_t extra_setting_c;
    uint32_t ordering;
    uint32_t extra_setting_d;
    int64_t rank;
    int64_t dim_index;
    int64_t length;
    int64_t ce_length;      /* of half a spectrum: length/2 + 1 in dimension 0 */
    void* owned_buffers[4]; /* the caller's blocks of zyn_serv_zyn_malloc, freed with the descriptor */
    void* workspace_owner;  /* the thread that has committed the descriptor */
    float forward_scale_s;
    double forward_scale_d;
    float backward_scale_s;
    double backward_scale_d;
    int64_t log2_length; /* rounded down */
    int64_t input_offset;
    int64_t output_offset;
    int64_t input_distance; /* from one transform to the next; 0 until set */
    int64_t output_distance;
    uint32_t plan_backed;      /* 0: a kernel of fixed length serves this dimension */
    int64_t length_product;    /* of the dimensions up to this one; in record 0, of all */
    int64_t ce_length_product; /* the same of half a spectrum */
    zyn_dft_record* prev;
    zyn_dft_record* next;
    /* The dimension's kernels: complex single (c) and double (z), real single (s) and double (d) */
    zyn_dft_kernel* kernel_backward_c;
    zyn_dft_kernel* kernel_forward_c;
    zyn_dft_kernel* kernel_backward_z;
    zyn_dft_kernel* kernel_forward_z;
    zyn_dft_kernel* parallel_backward_c; /* a caller's own kernels for a whole transform on several threads */
    zyn_dft_kernel* parallel_forward_c;
    zyn_dft_kernel* parallel_backward_z;
    zyn_dft_kernel* parallel_forward_z;
    zyn_dft_kernel* kernel_backward_s;
    zyn_dft_kernel* kernel_forward_s;
    zyn_dft_kernel* kernel_backward_d;
    zyn_dft_kernel* kernel_forward_d;
    void* outside_slots[4];
    zyn_dft_complex_pass* pass2d_c;
    zyn_dft_complex_pass* pass2d_z;
    zyn_dft_real_pass* pass2d_forward_s;
    zyn_dft_real_pass* pass2d_forward_d;
    zyn_dft_real_pass* pass2d_backward_s;
    zyn_dft_real_pass* pass2d_backward_d;
    zyn_dft_converter* converter_backward_s;
    zyn_dft_converter* converter_forward_s;
    zyn_dft_converter* converter_backward_d;
    zyn_dft_converter* converter_forward_d;
    int64_t max_length; /* of all dimensions */
    uint64_t reserved_b;
    uint32_t reserved_c;
    /* The dimension's plans, each of one length and kind of data */
    void* plan_c;
    void* plan_z;
    void* plan_split_s;
    void* plan_split_d;
    void* plan_real_s;
    void* plan_real_d;
    void* plan_scrambled_c;
    void* plan_scrambled_z;
    uint64_t dim_work_size;       /* bytes of work that this dimension's kernels need */
    uint64_t max_work_size;       /* the largest of them: one share of the workspace */
    void* workspace;              /* a share for each thread */
    void* table_buffer;           /* of the dimension's kernel of fixed length */
    int32_t user_threads;         /* 1: any number may call compute at once; above: so many, each with its share */
    int32_t threads;              /* how many a compute call may use; a commit may lower it */
    uint32_t forward_2d_threaded; /* a real transform of two dimensions goes to several threads */
    uint32_t backward_2d_threaded;
    uint32_t real_backward_mode; /* real backward kernels of fixed length read native order, whatever the format */
    uint32_t* user_thread_slots; /* 1: in use */
    void* via2d_data;            /* of a long transform done as one of two dimensions */
    void (*via2d_release)(zyn_dft_record* dimension);
};

#define ZYN_DFT_MAGIC 0x544644 /* "DFT" */

/* lengths: dimension 0 first. A new descriptor is in place, unscaled, and transforms once. Its half spectra are
   packed_ccs: an array of n real numbers needs room for n + 2. */
int32_t zyn_dft_create_descriptor_md(zyn_dft_record** descriptor, uint32_t precision, int32_t domain, int64_t rank,
                                     const int64_t* lengths);
int32_t zyn_dft_determine_nioargs(const zyn_dft_record* descriptor); /* how many arrays compute takes */
int32_t zyn_dft_free_allocated_buffers(zyn_dft_record* descriptor);  /* all that commits have built, not the records */

/* Makes the descriptor ready for its compute entries. limit_threads: lower threads to what the data are worth. */
int32_t zyn_dft_commit_descriptor_core(zyn_dft_record** descriptor, uint32_t limit_threads);

/* The same for one precision, domain and rank (1d or any), and a commit to a breakdown, if one serves the transform. */
#define ZYN_DFT_KINDS(X) X(d_c2c_1d) X(d_c2c_md) X(d_r2c_1d) X(d_r2c_md) X(s_c2c_1d) X(s_c2c_md) X(s_r2c_1d) X(s_r2c_md)
#define ZYN_DECLARE(kind)                                                                               \
    int32_t zyn_dft_commit_descriptor_core_##kind(zyn_dft_record** descriptor, uint32_t limit_threads); \
    int32_t zyn_dft_apply_bkdowns_##kind(zyn_dft_record* descriptor);
ZYN_DFT_KINDS(ZYN_DECLARE)
#undef ZYN_DECLARE

/* What the compute entries are made of, for threads of the caller's own. Data start at the first number to be read or
   written; work is one share of the workspace, or null. d and z, double and double complex, may also be s and c. */

/* `count` whole transforms */
#define ZYN_DFT_IN_PLACE_ARGUMENTS (const zyn_dft_record* descriptor, void* data, int64_t count, void* work)
#define ZYN_DFT_ARGUMENTS (const zyn_dft_record* descriptor, const void* in, void* out, int64_t count, void* work)

/* `count` lines along dimension 0 or 1 */
#define ZYN_DFT_LINES_ARGUMENTS                                                                                \
    (void* data, const int64_t* stride0, const int64_t* stride1, const int64_t* count, zyn_dft_kernel* kernel, \
     const zyn_dft_record* descriptor, int32_t* status, void* work)
#define ZYN_DFT_ROWS_OUT_ARGUMENTS                                                                                \
    (const void* in, void* out, const int64_t* in_stride0, const int64_t* in_stride1, const int64_t* out_stride0, \
     const int64_t* out_stride1, const int64_t* count, zyn_dft_kernel* kernel, const zyn_dft_record* descriptor,  \
     int32_t* status, void* work)
#define ZYN_DFT_COLUMNS_OUT_ARGUMENTS                                                                           \
    (const void* in, void* out, const int64_t* count, zyn_dft_kernel* kernel, const zyn_dft_record* descriptor, \
     int32_t* status, void* work)

/* Dimensions 0 and 1 at `count` indices of the last dimension */
#define ZYN_DFT_PLANES_ARGUMENTS                                                         \
    (void* data, const int64_t* count, zyn_dft_kernel* kernel0, zyn_dft_kernel* kernel1, \
     const zyn_dft_record* descriptor, void* work)
#define ZYN_DFT_PLANES_OUT_ARGUMENTS                                                                    \
    (const void* in, void* out, const int64_t* count, zyn_dft_kernel* kernel0, zyn_dft_kernel* kernel1, \
     const zyn_dft_record* descriptor, void* work)

/* Lines along dimension k at `count` indices of the last other dimension; `dimension` is its record */
#define ZYN_DFT_LATER_ARGUMENTS                                                                                    \
    (void* data, const int64_t* count, const int64_t* k, const zyn_dft_record* descriptor, zyn_dft_kernel* kernel, \
     const zyn_dft_record* dimension, void* work)

/* out[column][row] := scale · in[row][column] */
#define ZYN_DFT_COLUMN_COPY_ARGUMENTS(z, Real, scale) \
    (int64_t columns, const zyn_##z* in, int64_t in_stride, zyn_##z* out, int64_t out_stride, Real scale, int64_t rows)

#define ZYN_DECLARE(d, z, Real)                                                                                    \
    /* Complex */                                                                                                  \
    int32_t zyn_dft_x##z##forward ZYN_DFT_IN_PLACE_ARGUMENTS;                                                      \
    int32_t zyn_dft_x##z##backward ZYN_DFT_IN_PLACE_ARGUMENTS;                                                     \
    int32_t zyn_dft_x##z##forward_out ZYN_DFT_ARGUMENTS;                                                           \
    int32_t zyn_dft_x##z##backward_out ZYN_DFT_ARGUMENTS;                                                          \
    int32_t zyn_dft_x##z##dft2d ZYN_DFT_COMPLEX_PASS_ARGUMENTS;                                                    \
    void zyn_dft_##z##2_c_dft ZYN_DFT_LINES_ARGUMENTS; /* rows */                                                  \
    void zyn_dft_##z##2_c_out_dft ZYN_DFT_ROWS_OUT_ARGUMENTS;                                                      \
    void zyn_dft_##z##2_r_dft ZYN_DFT_LINES_ARGUMENTS; /* columns */                                               \
    int32_t zyn_dft_##z##2_nd_par ZYN_DFT_PLANES_ARGUMENTS;                                                        \
    int32_t zyn_dft_##z##2_nd_out_par ZYN_DFT_PLANES_OUT_ARGUMENTS;                                                \
    int32_t zyn_dft_##z##1_nd_par ZYN_DFT_LATER_ARGUMENTS;                                                         \
    int32_t zyn_dft_##z##1_nd_out_par ZYN_DFT_LATER_ARGUMENTS;                                                     \
    /* Real, with a complex half spectrum */                                                                       \
    int32_t zyn_dft_x##d##z##forward ZYN_DFT_ARGUMENTS; /* in and out in one array */                              \
    int32_t zyn_dft_x##z##d##backward ZYN_DFT_ARGUMENTS;                                                           \
    int32_t zyn_dft_x##d##z##forward_out ZYN_DFT_ARGUMENTS;                                                        \
    int32_t zyn_dft_x##z##d##backward_out ZYN_DFT_ARGUMENTS;                                                       \
    int32_t zyn_dft_x##d##z##z##dft2d ZYN_DFT_REAL_PASS_ARGUMENTS;                                                 \
    int32_t zyn_dft_x##z##z##d##dft2d ZYN_DFT_REAL_PASS_ARGUMENTS;                                                 \
    void zyn_dft_##d##d##z##2_c_out_dft ZYN_DFT_ROWS_OUT_ARGUMENTS; /* rows forward */                             \
    void zyn_dft_##z##z##d##2_r_out_dft ZYN_DFT_COLUMNS_OUT_ARGUMENTS;                                             \
    void zyn_dft_##z##z##d##2_c_dft ZYN_DFT_LINES_ARGUMENTS; /* rows backward, strides in real numbers */          \
    int32_t zyn_dft_##d##d##z##2_nd_out_par ZYN_DFT_PLANES_OUT_ARGUMENTS;                                          \
    int32_t zyn_dft_##d##d##z##1_nd_out_par ZYN_DFT_LATER_ARGUMENTS;                                               \
    int32_t zyn_dft_##z##z##d##1_nd_out_par(const void* in, void* middle, const int64_t* count,                    \
                                            zyn_dft_kernel* kernel, const zyn_dft_record* descriptor, void* work); \
    int32_t zyn_dft_##z##z##d##2_nd_out_par(void* middle, void* out, const int64_t* count,                         \
                                            const zyn_dft_record* descriptor, const void* unused, void* work);     \
    /* Real, with a packed half spectrum */                                                                        \
    int32_t zyn_dft_x##d##forward ZYN_DFT_IN_PLACE_ARGUMENTS;                                                      \
    int32_t zyn_dft_x##d##backward ZYN_DFT_IN_PLACE_ARGUMENTS;                                                     \
    int32_t zyn_dft_x##d##forward_out ZYN_DFT_ARGUMENTS;                                                           \
    int32_t zyn_dft_x##d##backward_out ZYN_DFT_ARGUMENTS;                                                          \
    int32_t zyn_dft_x##d##z##dft2d ZYN_DFT_REAL_PASS_ARGUMENTS;                                                    \
    int32_t zyn_dft_x##z##d##dft2d ZYN_DFT_REAL_PASS_ARGUMENTS;                                                    \
    void zyn_dft_##d##z##2_c_dft ZYN_DFT_LINES_ARGUMENTS; /* rows forward and backward */                          \
    void zyn_dft_##z##d##2_c_dft ZYN_DFT_LINES_ARGUMENTS;                                                          \
    void zyn_dft_##d##z##2_r_dft ZYN_DFT_LINES_ARGUMENTS; /* columns of complex numbers */                         \
    void zyn_dft_##z##d##2_r_dft ZYN_DFT_LINES_ARGUMENTS;                                                          \
    void zyn_dft_##z##d##2_r_out_dft ZYN_DFT_COLUMNS_OUT_ARGUMENTS;                                                \
    /* A long transform as one of n1 x n2: its tables, columns for one thread, transposing copies */               \
    int32_t zyn_dft_x##z##_init_data_1d_via_2d(zyn_dft_record* dimension, zyn_dft_record* descriptor);             \
    int32_t zyn_dft_x##z##_multiple_row_1d_dft(zyn_dft_record* dimension, int64_t n1, int64_t row_stride,          \
                                               const zyn_##z* in, zyn_##z* middle, zyn_dft_kernel* kernel,         \
                                               int64_t count, void* work, const zyn_##z* table,                    \
                                               int64_t twice_first_column, int64_t table_size, int64_t direction); \
    void zyn_dft_x##z##_bundle_col_copy ZYN_DFT_COLUMN_COPY_ARGUMENTS(z, Real, unused);                            \
    void zyn_dft_x##z##_bundle_col_scale_copy ZYN_DFT_COLUMN_COPY_ARGUMENTS(z, Real, scale);
ZYN_DECLARE(d, z, double)
ZYN_DECLARE(s, c, float)
#undef ZYN_DECLARE

#ifdef __cplusplus
}
#endif

#endif
