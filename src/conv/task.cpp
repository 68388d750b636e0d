// Tasks: made, changed, copied and deleted. Nothing is judged here: an execution looks at all of it.
#include "conv/task.h"

#include <new>

#include "base/export.h"
#include "dft/descriptor/descriptor.h"
#include "zyn/serv.h"

namespace {

/// Null without memory.
zyn_conv_task* new_task(const zyn::conv::Description& description)
{
    void* memory = zyn_serv_zyn_malloc(sizeof(zyn_conv_task), alignof(zyn_conv_task));
    // The description is copied and the two atomics take their defaults, so a task made from
    // another one starts without its failure and without its transform.
    return memory ? new (memory) zyn_conv_task{description} : nullptr;
}

// The exchange leaves null in the task, and the old record passes to a local owner that ends with
// this function. No execution may be using the transform meanwhile.
void free_transform(zyn_conv_task& task) { const zyn::dft::Descriptor gone(task.transform.exchange(nullptr)); }

}  // namespace

ZYN_EXPORT int32_t zyn_conv_NewTaskX(zyn_conv_task** task, int32_t job, int32_t kept, int32_t mode, int32_t type,
                                     int32_t precision, int32_t dims, const int32_t* xshape, const int32_t* yshape,
                                     const int32_t* zshape, const void* x, const int32_t* xstride)
{
    if (task == nullptr) return ZYN_CONV_NULL_POINTER;
    // One precision serves for data and arithmetic until zyn_conv_EditTask changes the latter. The
    // pointer x is stored as it is, so the data must last as long as zyn_conv_ExecX is called.
    zyn_conv_task* made = new_task({.job = job,
                                    .kept = kept,
                                    .mode = mode,
                                    .type = type,
                                    .external_precision = precision,
                                    .internal_precision = precision,
                                    .dims = dims,
                                    .xshape = {xshape, dims},
                                    .yshape = {yshape, dims},
                                    .zshape = {zshape, dims},
                                    .xstride = {xstride, dims},
                                    .x = x});
    if (made == nullptr) return ZYN_CONV_NO_TASK_MEMORY;
    *task = made;
    return ZYN_CONV_SUCCESS;
}

ZYN_EXPORT int32_t zyn_conv_NewTask(zyn_conv_task** task, int32_t job, int32_t kept, int32_t mode, int32_t type,
                                    int32_t precision, int32_t dims, const int32_t* xshape, const int32_t* yshape,
                                    const int32_t* zshape)
{
    // A task without x needs it with each execution: zyn_conv_ExecX would pass on the null, which
    // fails and marks the task.
    return zyn_conv_NewTaskX(task, job, kept, mode, type, precision, dims, xshape, yshape, zshape, nullptr, nullptr);
}

ZYN_EXPORT int32_t zyn_conv_EditTask(zyn_conv_task* task, int32_t parameter, const int32_t* value)
{
    if (task == nullptr) return ZYN_CONV_NULL_POINTER;
    if (task->status != 0) return task->status;
    if (value == nullptr) return ZYN_CONV_NULL_POINTER;
    if (parameter < 1 || parameter > 19) return ZYN_CONV_NO_SUCH_PARAMETER;
    switch (parameter) {
        // Mode, start and decimation leave the transform in place, because its length follows from
        // the shapes and the arithmetic alone.
        case ZYN_CONV_MODE:
            task->mode = *value;
            break;
        case 4:
            task->kept_by_edit = *value;
            break;
        case ZYN_CONV_START:
            // Here and for the decimation, value points to a number for each dimension, not to a
            // single one.
            task->start = {value, task->dims};
            break;
        case ZYN_CONV_DECIMATION:
            task->decimation = {value, task->dims};
            break;
        case ZYN_CONV_ARITHMETIC:
            // Without the release below, shared_transform would hand out the transform of the old
            // precision, as it returns a ready one without looking at its kind.
            task->internal_precision = *value;
            free_transform(*task);  // the next execution makes another one
            break;
        default:
            return ZYN_CONV_FIXED_PARAMETER;
    }
    return ZYN_CONV_SUCCESS;
}

ZYN_EXPORT int32_t zyn_conv_CopyTask(zyn_conv_task** copy, const zyn_conv_task* source)
{
    if (copy == nullptr || source == nullptr) return ZYN_CONV_NULL_POINTER;
    if (source->status != 0) return source->status;
    zyn_conv_task* made = new_task(*source);
    if (made == nullptr) return ZYN_CONV_NO_TASK_MEMORY;
    // The new record starts out pointing to the source's object. After a failure only the record
    // is freed, since that object still belongs to the source.
    if (made->inner != nullptr &&
        (made->inner_copy == nullptr || made->inner_copy(made, &made->inner, source->inner) != 0)) {
        zyn_serv_zyn_free(made);
        return ZYN_CONV_INNER_COPY_FAILED;
    }
    *copy = made;
    return ZYN_CONV_SUCCESS;
}

ZYN_EXPORT int32_t zyn_conv_DeleteTask(zyn_conv_task** task)
{
    if (task == nullptr) return ZYN_CONV_NULL_POINTER;
    zyn_conv_task* gone = *task;
    if (gone == nullptr) return ZYN_CONV_SUCCESS;
    bool released = true;
    if (gone->inner != nullptr) {
        // The routine releases what the object owns, and the next statement frees the object
        // itself, so the routine must not do that. A failure stops nothing and is reported at the
        // end.
        released = gone->inner_destroy != nullptr && gone->inner_destroy(gone, gone->inner) == 0;
        zyn_serv_zyn_free(gone->inner);
    }
    free_transform(*gone);
    zyn_serv_zyn_free(gone);
    *task = nullptr;
    return released ? ZYN_CONV_SUCCESS : ZYN_CONV_INNER_DESTROY_FAILED;
}
