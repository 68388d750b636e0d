// Three ways to compute one complex transform of one dimension without a commit of its own: straight-line code on
// registers, the same on plain numbers for shorter lengths, and a plan whose workspace fits on the stack.
#include <cmath>
#include <memory>
#include <new>

#include "base/export.h"
#include "dft/kernels/columns.h"
#include "dft/kernels/kernels.h"
#include "dft/kernels/planned_line.h"

namespace zyn::dft {
namespace {

using Record = zyn_dft_record;
using Breakdown = zyn_dft_breakdown;

/// One transform, contiguous, of interleaved data.
template <class T>
bool is_plain(const Record* d)
{
    const bool in_place = d->placement == ZYN_DFT_IN_PLACE;
    // In place the result overwrites the input, so the output's stride and offset count only out
    // of place.
    return d->precision == (sizeof(T) == 8 ? ZYN_DFT_DOUBLE : ZYN_DFT_SINGLE) && d->domain == ZYN_DFT_COMPLEX &&
           d->rank == 1 && d->number_of_transforms == 1 && d->complex_storage == ZYN_DFT_COMPLEX_COMPLEX &&
           d->input_stride == 1 && d->input_offset == 0 &&
           (in_place || (d->output_stride == 1 && d->output_offset == 0));
}

/// Takes the descriptor over from the breakdown that had it.
void take_over(const Breakdown* self, Record* d)
{
    // Cleared first, so that a commit that fails further on leaves no function of the former one
    // behind.
    d->status = ZYN_DFT_UNCOMMITTED;
    d->compute_forward = d->compute_backward = nullptr;
    // A breakdown that commits again keeps its state, because ByPlan may reuse its plan. The state
    // of another one is released by that one.
    if (d->breakdown && d->breakdown != self) d->breakdown->release(d->breakdown, d);
    d->breakdown = self;
}

// Gives a Way the signature that the descriptor calls. Direction and placement are fixed at
// compile time; in place, `out` is ignored and `in` serves as both.
template <class Way, Direction direction, bool in_place>
int32_t compute(Record* d, void* in, void* out, void*, void*)
{
    return Way::template run<direction>(d, in, in_place ? in : out);
}
template <class Way>
void install(Record* d)
{
    constexpr auto forward = Direction::forward, backward = Direction::backward;
    const bool in_place = d->placement == ZYN_DFT_IN_PLACE;
    d->compute_forward = in_place ? compute<Way, forward, true> : compute<Way, forward, false>;
    d->compute_backward = in_place ? compute<Way, backward, true> : compute<Way, backward, false>;
    d->status = ZYN_DFT_COMMITTED;
}

struct Length {
    Index n;
    void (*install)(Record*);
};

/// A kernel for complex doubles.
template <int n>
struct Kernel {
    static constexpr Length length{n, install<Kernel>};

    template <Direction direction>
    static int32_t run(const Record* d, const void* in, void* out)
    {
        // Looked up in the first call and kept, once for each length and direction. The language
        // makes simultaneous first calls wait for one initialization.
        static const KernelPair kernels = complex_kernels<double>(n);
        return (direction == Direction::forward ? kernels.forward : kernels.backward)(in, out, d, nullptr);
    }
};

/// a·b values, V at a time.
template <class V, int a, int b = 1>
struct Columns {
    static constexpr Length length{a * b, install<Columns>};

    template <Direction direction>
    static int32_t run(const Record*, const void* in, void* out)
    {
        // All input is gathered in a local table before the first result is stored, so `in` and
        // `out` may be the same.
        transform_columns<V, direction, a, b>(static_cast<const Scalar<V>*>(in), static_cast<Scalar<V>*>(out));
        return ZYN_DFT_SUCCESS;
    }
};

// On registers, both factors of Columns must be multiples of the lanes, four for floats. Hence 4·4
// = 16 is the shortest length here, and 2, 4 and 8 floats are left to plain numbers.
template <class T>
constexpr auto register_lengths = [] {
    if constexpr (sizeof(T) == 8)
        return std::array{Kernel<8>::length, Kernel<16>::length, Kernel<32>::length, Kernel<64>::length,
                          Kernel<128>::length};
    else
        return std::array{Columns<Lanes<T>, 4, 4>::length, Columns<Lanes<T>, 8, 4>::length,
                          Columns<Lanes<T>, 8, 8>::length};
}();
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
struct ByLength {
    static double estimate(const Breakdown*, Record* d)
    {
        // The code behind these lengths applies no scale, so both directions must have a scale of
        // 1, even if only one is going to be computed.
        const bool scaled = d->*Fields<T>::scale[0] != 1 || d->*Fields<T>::scale[1] != 1;
        return is_plain<T>(d) && !scaled && find<lengths>(d->length);
    }
    static int32_t commit(const Breakdown* self, Record* d)
    {
        // Only the length is tested here; the layout and the scales must have passed estimate.
        // After a refusal the descriptor belongs to this breakdown, uncommitted.
        take_over(self, d);
        const Length* length = find<lengths>(d->length);
        if (!length) return ZYN_DFT_BREAKDOWN_REFUSED;
        length->install(d);
        return ZYN_DFT_SUCCESS;
    }
    static int32_t release(const Breakdown*, Record*) { return ZYN_DFT_SUCCESS; }
};

// The first counts values, the second bytes: 2048 bytes hold 128 complex doubles or 256 complex
// floats.
constexpr Index longest_planned = 4096, largest_workspace = 2048;

/// How a plan scales as the descriptor wants it, if it can.
template <class T>
std::optional<ScaleKind> scale_kind(const Record* d)
{
    const double n = static_cast<double>(d->length);
    const T forward = d->*Fields<T>::scale[0], backward = d->*Fields<T>::scale[1];
    // Rounded to T before the comparison, which is exact. For n = 4, forward 0.25 with backward 1
    // gives `forward`, 0.5 for both gives `both`, and 0.25 for both gives nothing.
    const T inverse = static_cast<T>(1 / n), root = static_cast<T>(1 / std::sqrt(n));
    // Comes first because for n = 1 all the factors are 1, and then no scaling is needed.
    if (forward == 1 && backward == 1) return ScaleKind::none;
    if (forward == inverse && backward == 1) return ScaleKind::forward;
    if (forward == 1 && backward == inverse) return ScaleKind::backward;
    if (forward == root && backward == root) return ScaleKind::both;
    return {};
}

/// The plan stays with the descriptor until another length or scale is committed.
template <class T>
struct ByPlan {
    std::unique_ptr<Plan<T>> plan;
    Index n;
    ScaleKind scale;

    // Null until a plan is kept. Valid only while the state in the descriptor is this breakdown's
    // own.
    static ByPlan* of(const Record* d) { return static_cast<ByPlan*>(d->breakdown_state); }

    static double estimate(const Breakdown*, Record* d)
    {
        return is_plain<T>(d) && d->length >= 1 && d->length <= longest_planned && scale_kind<T>(d);
    }
    static int32_t commit(const Breakdown* self, Record* d)
    {
        take_over(self, d);
        const ScaleKind scale = scale_kind<T>(d).value_or(ScaleKind::none);
        // The same length and scale keep the plan, whatever the placement. Otherwise the old plan
        // goes before the new one is built, so a failure below leaves no state that a later commit
        // could mistake for a match.
        if (!of(d) || of(d)->n != d->length || of(d)->scale != scale) {
            release(self, d);
            std::unique_ptr<Plan<T>> plan;
            if (const Status status = Plan<T>::commit(plan, Data::complex, d->length, scale))
                return status_of_plan(status);
            // Known only once the plan exists. On refusal the local pointer frees it.
            if (plan->work_bytes() > largest_workspace) return ZYN_DFT_BREAKDOWN_REFUSED;
            // If this allocation fails, the plan isn't moved and the local pointer still frees it.
            d->breakdown_state = new (std::nothrow) ByPlan{std::move(plan), d->length, scale};
            if (!d->breakdown_state) return ZYN_DFT_NO_MEMORY;
        }
        // Needed for a reused plan too: take_over has cleared the functions, and the placement may
        // have changed.
        install<ByPlan>(d);
        return ZYN_DFT_SUCCESS;
    }
    static int32_t release(const Breakdown*, Record* d)
    {
        // Also called by commit when there is no state yet; deleting null does nothing.
        delete of(d);
        d->breakdown_state = nullptr;
        return ZYN_DFT_SUCCESS;
    }

    template <Direction direction>
    static int32_t run(const Record* d, const void* in, void* out)
    {
        // Each call has its own workspace. Its size suffices because commit refuses plans that
        // need more.
        alignas(32) char work[largest_workspace];
        return status_of_plan(of(d)->plan->complex(direction, static_cast<const T*>(in), static_cast<T*>(out), work));
    }
};

template <class Way>
constexpr Breakdown breakdown{Way::estimate, Way::commit, Way::release, nullptr};

// The order decides which one serves a length found in several: 16 unscaled values go to the
// registers, 2 to plain numbers, and 100 or a scaled transform to a plan.
template <class T>
constexpr const Breakdown* breakdowns[] = {&breakdown<ByLength<T, register_lengths<T>>>,
                                           &breakdown<ByLength<T, number_lengths<T>>>, &breakdown<ByPlan<T>>};

/// Commits the descriptor to the first one that serves it.
template <class T>
int apply(Record* d)
{
    // A commit that fails hands over to the next breakdown, and its own status is dropped. If no
    // estimate accepts, the descriptor stays as it was.
    for (const Breakdown* one : breakdowns<T>)
        if (one->estimate(one, d) != 0 && one->commit(one, d) == ZYN_DFT_SUCCESS) return ZYN_DFT_SUCCESS;
    return ZYN_DFT_NO_BREAKDOWN;
}
int apply_none(Record*) { return ZYN_DFT_NO_BREAKDOWN; }

}  // namespace

template <class T>
std::span<const Breakdown* const> complex_breakdowns()
{
    return breakdowns<T>;
}

template std::span<const Breakdown* const> complex_breakdowns<float>();
template std::span<const Breakdown* const> complex_breakdowns<double>();

}  // namespace zyn::dft

// The macro's parameter replaces `apply` after zyn::dft:: as well, so the first line below calls
// zyn::dft::apply<double>.
#define DEFINE(kind, apply) \
    ZYN_EXPORT int32_t zyn_dft_apply_bkdowns_##kind(zyn_dft_record* descriptor) { return zyn::dft::apply(descriptor); }
DEFINE(d_c2c_1d, apply<double>)
DEFINE(s_c2c_1d, apply<float>)
DEFINE(d_c2c_md, apply_none)
DEFINE(s_c2c_md, apply_none)
DEFINE(d_r2c_1d, apply_none)
DEFINE(s_r2c_1d, apply_none)
DEFINE(d_r2c_md, apply_none)
DEFINE(s_r2c_md, apply_none)
