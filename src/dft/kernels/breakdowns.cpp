// Three ways to compute one complex transform of one dimension without a commit of its own: straight-line code on
// registers, the same on plain numbers for shorter lengths, and a plan whose workspace fits on the stack.
#include <cmath>
#include <memory>
#include <new>

#include "dft/kernels/columns.h"
#include "dft/kernels/complex_line.h"
#include "dft/kernels/kernels.h"
#include "dft/kernels/plan_status.h"
#include "dft/lines/fields.h"

namespace zyn::dft {
namespace {

using Record = zyn_dft_record;
using Breakdown = zyn_dft_breakdown;

/// One transform, contiguous, of interleaved data.
template <class T>
bool is_plain(const Record* d)
{
    const bool in_place = d->placement == ZYN_DFT_IN_PLACE;
    return d->precision == (sizeof(T) == 8 ? ZYN_DFT_DOUBLE : ZYN_DFT_SINGLE) && d->domain == ZYN_DFT_COMPLEX &&
           d->rank == 1 && d->number_of_transforms == 1 && d->complex_storage == ZYN_DFT_COMPLEX_COMPLEX &&
           d->input_stride == 1 && d->input_offset == 0 &&
           (in_place || (d->output_stride == 1 && d->output_offset == 0));
}

/// Takes the descriptor over from the breakdown that had it.
void take_over(const Breakdown* self, Record* d)
{
    d->status = ZYN_DFT_UNCOMMITTED;
    d->compute_forward = d->compute_backward = nullptr;
    if (d->breakdown && d->breakdown != self) d->breakdown->release(d->breakdown, d);
    d->breakdown = self;
}

/// The entries for data in place and for two arrays, forward and backward.
struct Entries {
    zyn_dft_compute *in_place[2], *out[2];

    void install(Record* d) const
    {
        const auto& entries = d->placement == ZYN_DFT_IN_PLACE ? in_place : out;
        d->compute_forward = entries[0];
        d->compute_backward = entries[1];
        d->status = ZYN_DFT_COMMITTED;
    }
};

/// Compute is a template over the direction whose run(d, in, out) does the work.
template <template <Direction> class Compute>
constexpr Entries entries_of{
    {[](Record* d, void* in, void*, void*, void*) { return Compute<Direction::forward>::run(d, in, in); },
     [](Record* d, void* in, void*, void*, void*) { return Compute<Direction::backward>::run(d, in, in); }},
    {[](Record* d, void* in, void* out, void*, void*) { return Compute<Direction::forward>::run(d, in, out); },
     [](Record* d, void* in, void* out, void*, void*) { return Compute<Direction::backward>::run(d, in, out); }}};

// Tables of lengths.

struct Length {
    Index n;
    Entries entries;
};

/// The kernels of complex doubles.
template <int n>
struct Kernel {
    template <Direction direction>
    struct Compute {
        static int32_t run(const Record* d, const void* in, void* out)
        {
            return (direction == Direction::forward ? ComplexLine<n>::forward : ComplexLine<n>::backward)(in, out, d,
                                                                                                          nullptr);
        }
    };
    static constexpr Length length{n, entries_of<Compute>};
};

/// a·b values, V at a time.
template <class V, int a, int b = 1>
struct Columns {
    template <Direction direction>
    struct Compute {
        static int32_t run(const Record*, const void* in, void* out)
        {
            transform_columns<V, direction, a, b>(static_cast<const Scalar<V>*>(in), static_cast<Scalar<V>*>(out));
            return ZYN_DFT_SUCCESS;
        }
    };
    static constexpr Length length{a * b, entries_of<Compute>};
};

template <class T>
constexpr Length register_lengths[5];
template <>
constexpr Length register_lengths<double>[] = {Kernel<8>::length, Kernel<16>::length, Kernel<32>::length,
                                               Kernel<64>::length, Kernel<128>::length};
template <>
constexpr Length register_lengths<float>[] = {Columns<Register<float>, 4, 4>::length,
                                              Columns<Register<float>, 8, 4>::length,
                                              Columns<Register<float>, 8, 8>::length};
template <class T>
constexpr Length number_lengths[] = {Columns<T, 2>::length,    Columns<T, 4>::length,    Columns<T, 8>::length,
                                     Columns<T, 4, 4>::length, Columns<T, 8, 4>::length, Columns<T, 8, 8>::length};

template <const auto& lengths>
const Length* find(Index n)
{
    for (const Length& length : lengths)
        if (length.n == n) return &length;
    return nullptr;
}

template <class T, const auto& lengths>
constexpr Breakdown by_length{
    [](const Breakdown*, Record* d) {
        const bool scaled = d->*Fields<T>::scale[0] != 1 || d->*Fields<T>::scale[1] != 1;
        return double(is_plain<T>(d) && !scaled && find<lengths>(d->length));
    },
    [](const Breakdown* self, Record* d) -> int32_t {
        take_over(self, d);
        const Length* length = find<lengths>(d->length);
        if (!length) return ZYN_DFT_BREAKDOWN_REFUSED;
        length->entries.install(d);
        return ZYN_DFT_SUCCESS;
    },
    [](const Breakdown*, Record*) -> int32_t { return ZYN_DFT_SUCCESS; }, nullptr};

// Plans.

constexpr Index longest_planned = 4096, largest_workspace = 2048;

template <class T>
struct Planned {
    std::unique_ptr<Plan<T>> plan;
    Index n;
    ScaleKind scale;

    static Planned* of(const Record* d) { return static_cast<Planned*>(d->breakdown_state); }
    static void release(Record* d)
    {
        delete of(d);
        d->breakdown_state = nullptr;
    }

    template <Direction direction>
    struct Compute {
        static int32_t run(const Record* d, const void* in, void* out)
        {
            alignas(32) char work[largest_workspace];
            return status_of_plan(
                of(d)->plan->complex(direction, static_cast<const T*>(in), static_cast<T*>(out), work));
        }
    };
};

/// How a plan scales as the descriptor wants it, if it can.
template <class T>
std::optional<ScaleKind> scale_kind(const Record* d)
{
    const double n = static_cast<double>(d->length);
    const T forward = d->*Fields<T>::scale[0], backward = d->*Fields<T>::scale[1];
    const T inverse = static_cast<T>(1 / n), root = static_cast<T>(1 / std::sqrt(n));
    if (forward == 1 && backward == 1) return ScaleKind::none;
    if (forward == inverse && backward == 1) return ScaleKind::forward;
    if (forward == 1 && backward == inverse) return ScaleKind::backward;
    if (forward == root && backward == root) return ScaleKind::both;
    return {};
}

template <class T>
int32_t commit_plan(Record* d)
{
    using State = Planned<T>;
    const ScaleKind scale = scale_kind<T>(d).value_or(ScaleKind::none);
    if (State* state = State::of(d); state && state->n == d->length && state->scale == scale) return ZYN_DFT_SUCCESS;
    State::release(d);
    std::unique_ptr<Plan<T>> plan;
    if (const Status status = Plan<T>::commit(plan, Data::complex, d->length, scale)) return status_of_plan(status);
    if (plan->work_bytes() > largest_workspace) return ZYN_DFT_BREAKDOWN_REFUSED;
    d->breakdown_state = new (std::nothrow) State{std::move(plan), d->length, scale};
    return d->breakdown_state ? ZYN_DFT_SUCCESS : ZYN_DFT_NO_MEMORY;
}

template <class T>
constexpr Breakdown by_plan{
    [](const Breakdown*, Record* d) {
        return double(is_plain<T>(d) && d->length >= 1 && d->length <= longest_planned && scale_kind<T>(d));
    },
    [](const Breakdown* self, Record* d) -> int32_t {
        take_over(self, d);
        if (const int32_t status = commit_plan<T>(d)) return status;
        entries_of<Planned<T>::template Compute>.install(d);
        return ZYN_DFT_SUCCESS;
    },
    [](const Breakdown*, Record* d) -> int32_t {
        Planned<T>::release(d);
        return ZYN_DFT_SUCCESS;
    },
    nullptr};

template <class T>
constexpr const Breakdown* breakdowns[] = {&by_length<T, register_lengths<T>>, &by_length<T, number_lengths<T>>,
                                           &by_plan<T>, nullptr};

}  // namespace

template <class T>
const zyn_dft_breakdown* const* complex_breakdowns()
{
    return breakdowns<T>;
}

template const zyn_dft_breakdown* const* complex_breakdowns<float>();
template const zyn_dft_breakdown* const* complex_breakdowns<double>();

}  // namespace zyn::dft
