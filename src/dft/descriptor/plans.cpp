/*
 * Builds the plan for a dimension's length and puts kernels that run it into the dimension's
 * slots. Complex, scrambled and split data go straight to planned_line. Real data take one more
 * step: the kernel calls a converter, picked at commit for the packed order, which runs the plan,
 * and then scales the result. Because the converter is fixed at commit, a change of order takes
 * effect only with a new one. The dimension owns its plans until they are replaced or freed.
 */
#include "dft/descriptor/plans.h"

#include <algorithm>
#include <bit>
#include <memory>

#include "dft/kernels/planned_line.h"

namespace zyn::dft {
namespace {

// The direction and order are template arguments, so a converter slot can hold a plain function
// pointer and nothing has to be chosen per call.
template <class T, Direction direction, PackedOrder order>
int convert(const void* in, void* out, const void* plan, void* work)
{
    return static_cast<const Plan<T>*>(plan)->real(direction, order, static_cast<const T*>(in), static_cast<T*>(out),
                                                   work);
}

template <class T>
int real_line_forward(const void* in, void* out, const zyn_dft_record* dimension, void* work)
{
    const int status =
        (dimension->*Fields<T>::converter[0])(in, out, dimension->*Fields<T>::plan[at(Data::real)], work);
    // The last number of the long order is 0 or belongs to an odd length.
    const Index numbers = dimension->length + (stored_order(dimension) == PackedOrder::ccs);
    // Length 8 in the long order has 10 numbers, of which 9 are scaled and the last is 0. Length 7
    // has 8, and all are scaled.
    scale(static_cast<T*>(out), numbers, dimension->*Fields<T>::scale[0]);
    return status_of_plan(static_cast<Status>(status));
}

template <class T>
int real_line_backward(const void* in, void* out, const zyn_dft_record* dimension, void* work)
{
    const int status =
        (dimension->*Fields<T>::converter[1])(in, out, dimension->*Fields<T>::plan[at(Data::real)], work);
    T* result = static_cast<T*>(out);
    const Index n = dimension->length;
    scale(result, n, dimension->*Fields<T>::scale[1]);
    // Places beyond the n real results, if the result has any, are set to 0.
    std::fill(result + n, result + result_size(dimension), T(0));
    return status_of_plan(static_cast<Status>(status));
}

template <class T, Direction direction>
zyn_dft_converter* converter(PackedOrder order)
{
    switch (order) {
        case PackedOrder::native:
            return convert<T, direction, PackedOrder::native>;
        case PackedOrder::nyquist_last:
            return convert<T, direction, PackedOrder::nyquist_last>;
        default:
            return convert<T, direction, PackedOrder::ccs>;
    }
}

// The slots come as pointers to members, so one function serves both precisions and complex as
// well as real kernels.
void install(zyn_dft_record* dimension, zyn_dft_kernel* zyn_dft_record::*const (&slots)[2], zyn_dft_kernel* forward,
             zyn_dft_kernel* backward)
{
    dimension->*slots[0] = forward;
    dimension->*slots[1] = backward;
}

template <class T>
void free_plans_of(zyn_dft_record* dimension)
{
    for (void* zyn_dft_record::*plan : Fields<T>::plan) {
        // The field is a void pointer, so the cast is needed for the plan's destructor to run.
        // Deleting null does nothing.
        delete static_cast<Plan<T>*>(dimension->*plan);
        dimension->*plan = nullptr;
    }
}

}  // namespace

template <class T>
int commit_plan(zyn_dft_record* dimension, Data data)
{
    const Index n = dimension->length, longest = Index(1) << (sizeof(T) == 8 ? 27 : 28);
    // Doubles need a power of two below 2^27 or another length below 2^25; for floats each limit
    // is twice that. The limit itself is refused.
    if (n >= (std::has_single_bit(std::uint64_t(n)) ? longest : longest / 4)) return ZYN_DFT_TOO_LONG;

    std::unique_ptr<Plan<T>> plan;
    // A failure returns before the dimension changes, so an earlier plan and its kernels stay in
    // place.
    if (Status status = Plan<T>::commit(plan, data, n)) return status_of_plan(status);
    dimension->plan_backed = 1;
    // Only raised, since plans for other kinds of data may hang from the same dimension and need
    // more.
    dimension->dim_work_size = std::max<std::uint64_t>(dimension->dim_work_size, plan->work_bytes());
    void*& field = dimension->*Fields<T>::plan[at(data)];
    delete static_cast<Plan<T>*>(field);
    field = plan.release();

    using F = Fields<T>;
    constexpr Direction forward = Direction::forward, backward = Direction::backward;
    // The three complex kinds share one pair of slots, so the kind committed last is the one that
    // runs.
    switch (data) {
        case Data::complex:
            install(dimension, F::complex_kernel, planned_line<T, Data::complex, forward>,
                    planned_line<T, Data::complex, backward>);
            break;
        case Data::scrambled:
            install(dimension, F::complex_kernel, planned_line<T, Data::scrambled, forward>,
                    planned_line<T, Data::scrambled, backward>);
            break;
        case Data::split:
            install(dimension, F::complex_kernel, planned_line<T, Data::split, forward>,
                    planned_line<T, Data::split, backward>);
            break;
        case Data::real:
            install(dimension, F::real_kernel, real_line_forward<T>, real_line_backward<T>);
            // Forward writes the stored order and backward reads its own, so the two are asked for
            // separately.
            dimension->*F::converter[0] = converter<T, forward>(stored_order(dimension));
            dimension->*F::converter[1] = converter<T, backward>(read_order(dimension));
    }
    return ZYN_DFT_SUCCESS;
}

template int commit_plan<float>(zyn_dft_record*, Data);
template int commit_plan<double>(zyn_dft_record*, Data);

// Plans of both precisions are freed without asking which one was used; fields that hold none are
// null.
void free_plans(zyn_dft_record* dimension)
{
    free_plans_of<float>(dimension);
    free_plans_of<double>(dimension);
}

}  // namespace zyn::dft
