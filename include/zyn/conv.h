/* Convolutions and correlations of real or complex arrays of one to seven dimensions:

       convolution   z[k] = Σ x[j] · y[s - j]    s = start + k · decimation, from 0 to lengths x + y - 2
       correlation   z[k] = Σ x[j] · y[j + s]    s from 1 - length of x to length of y - 1

   in each dimension, over all j that exist in both. Nothing is conjugated. A task describes the job once, and is then
   executed on any data:

       const double filter[] = {0.25, 0.5, 0.25}, signal[] = {0, 4, 0, 0, 8};
       const int32_t filter_length = 3, length = 5, result_length = 7;
       double result[7];   // 0 1 2 1 2 4 2
       zyn_conv_task* smooth;
       zyn_conv_NewTask(&smooth, ZYN_CONV_CONVOLUTION, 0, ZYN_CONV_AUTOMATIC, ZYN_CONV_REAL, ZYN_CONV_DOUBLE, 1,
                        &filter_length, &length, &result_length);
       zyn_conv_Exec(smooth, filter, NULL, signal, NULL, result, NULL);
       zyn_conv_DeleteTask(&smooth);

   Shapes, strides, starts and decimations are arrays with a number for each dimension; elements of dimension 0 lie
   closest together. Null strides mean an array without gaps. With a negative stride the pointer still addresses the
   lowest element, which is then the last one of its dimension. x and y may have strides of 0, and z may take the place
   of either.

   Several threads may execute and copy a task at once; EditTask and DeleteTask need it for themselves. Every routine
   returns a status. An execution that fails leaves it in the task, which can then only be deleted. */
#ifndef ZYN_CONV_H
#define ZYN_CONV_H

#include <stdint.h>

#ifdef __cplusplus
extern "C" {
#endif

enum zyn_conv_status {
    ZYN_CONV_SUCCESS = 0,
    ZYN_CONV_NO_TASK_MEMORY = -4,
    ZYN_CONV_NULL_POINTER = -5,      /* a task, a value, or a shape */
    ZYN_CONV_BAD_PRECISIONS = -2000, /* one dimension: double data, single arithmetic */
    ZYN_CONV_NO_MEMORY = -2001,
    ZYN_CONV_NO_SUCH_PARAMETER = -2211,
    ZYN_CONV_FIXED_PARAMETER = -2212,
    ZYN_CONV_INNER_COPY_FAILED = -2230,
    ZYN_CONV_INNER_DESTROY_FAILED = -2240,
    ZYN_CONV_BAD_RANK = -2301,
    ZYN_CONV_BAD_START = -2302,
    ZYN_CONV_BAD_DECIMATION = -2303, /* below 1, or it leads beyond the last result */
    ZYN_CONV_BAD_X_SHAPE = -2311,
    ZYN_CONV_BAD_Y_SHAPE = -2312,
    ZYN_CONV_BAD_Z_SHAPE = -2313,
    ZYN_CONV_BAD_Z_STRIDE = -2323,
    ZYN_CONV_NULL_X = -2331,
    ZYN_CONV_NULL_Y = -2332,
    ZYN_CONV_NULL_Z = -2333,
    ZYN_CONV_TRANSFORM_FAILED = -2800
};

enum zyn_conv_job { ZYN_CONV_CONVOLUTION = 1, ZYN_CONV_CORRELATION = 2 };
enum zyn_conv_mode {
    ZYN_CONV_AUTOMATIC = 0, /* by transforms, or as sums where those are faster */
    ZYN_CONV_DIRECT = 1,    /* as sums in a fixed order */
    ZYN_CONV_TRANSFORMS = 2 /* the same as automatic */
};
enum zyn_conv_type { ZYN_CONV_REAL = 1, ZYN_CONV_COMPLEX = 2 };
enum zyn_conv_precision { ZYN_CONV_SINGLE = 1, ZYN_CONV_DOUBLE = 2 };

/* What EditTask changes. Starts and decimations take a number for each dimension. */
enum zyn_conv_parameter {
    ZYN_CONV_MODE = 3,
    ZYN_CONV_START = 5,      /* s of the first result; unless set, the lowest */
    ZYN_CONV_DECIMATION = 6, /* unless set: 1 */
    ZYN_CONV_ARITHMETIC = 9  /* the precision of products and sums; unless set, that of the data */
};

typedef struct zyn_conv_task zyn_conv_task;

/* kept is a number that the task keeps and copies, nothing else. */
int32_t zyn_conv_NewTask(zyn_conv_task** task, int32_t job, int32_t kept, int32_t mode, int32_t type, int32_t precision,
                         int32_t dims, const int32_t* xshape, const int32_t* yshape, const int32_t* zshape);
/* With an x for all executions, which stays where it is. */
int32_t zyn_conv_NewTaskX(zyn_conv_task** task, int32_t job, int32_t kept, int32_t mode, int32_t type,
                          int32_t precision, int32_t dims, const int32_t* xshape, const int32_t* yshape,
                          const int32_t* zshape, const void* x, const int32_t* xstride);
int32_t zyn_conv_EditTask(zyn_conv_task* task, int32_t parameter, const int32_t* value);
int32_t zyn_conv_CopyTask(zyn_conv_task** copy, const zyn_conv_task* source);
int32_t zyn_conv_DeleteTask(zyn_conv_task** task);

int32_t zyn_conv_Exec(zyn_conv_task* task, const void* x, const int32_t* xstride, const void* y, const int32_t* ystride,
                      void* z, const int32_t* zstride);
int32_t zyn_conv_ExecX(zyn_conv_task* task, const void* y, const int32_t* ystride, void* z, const int32_t* zstride);

#ifdef __cplusplus
}
#endif

#endif
