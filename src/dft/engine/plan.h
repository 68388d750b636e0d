// Fourier transforms of one dimension and any length:
//
//   X[k] = scale · Σ x[j] · exp(∓2πi·jk / n)
//
//     std::unique_ptr<Plan<double>> plan;
//     if (int status = Plan<double>::commit(plan, Data::real, 1000)) return status;
//     plan->real(Direction::forward, PackedOrder::ccs, x, spectrum);
//
// Input and output may be one array, at any address; otherwise the input stays as it is. Any number of threads may use
// one plan, each with its own workspace.
#pragma once

#include <memory>
#include <optional>

#include "dft/engine/direction.h"
#include "dft/engine/method.h"
#include "dft/engine/packed_order.h"
#include "dft/engine/real_halves.h"

namespace zyn::dft {

/// What every routine of a plan returns.
enum Status : int {
    success = 0,
    bad_length = -6,
    null_argument = -8,
    no_memory = -9,
    bad_power_of_two = -15,  // one that is too long
    bad_scale_kind = -16,
    wrong_plan = -17,  // made for other data
};

/// What a plan transforms. A scrambled plan may leave the spectrum with the digits of its index reversed, and then
/// expects it so. It needs hardly any workspace, but takes less time only from a few million values on: 20 ms for
/// 3·2^20 doubles, 29 in natural order; 37 µs for 10,000, against 28.
enum class Data { complex, scrambled, split, real };

/// The directions that are scaled: one by 1/n, or both by 1/√n.
enum class ScaleKind : unsigned { forward = 1, backward = 2, both = 4, none = 8 };

template <class T>
class Plan {
public:
    /// Stores a new plan. After a failure `plan` is as before.
    static Status commit(std::unique_ptr<Plan>& plan, Data data, Index n, ScaleKind scale = ScaleKind::none);

    /// The size of a workspace at any address. Without one, a transform allocates its own.
    Index work_bytes() const { return workspace; }

    /// Interleaved parts, for complex and scrambled plans.
    Status complex(Direction direction, const T* in, T* out, void* work = nullptr) const;

    /// Real and imaginary parts in two arrays.
    Status split(Direction direction, const T* re, const T* im, T* out_re, T* out_im, void* work = nullptr) const;

    /// n real numbers forward into half their spectrum, and back from it.
    Status real(Direction direction, PackedOrder order, const T* in, T* out, void* work = nullptr) const;

    // A plan's memory comes from where that of its tables does.
    static void* operator new(std::size_t) { return TableAllocator<Plan>().allocate(1); }
    static void operator delete(void* plan) { zyn_serv_zyn_free(plan); }

private:
    Plan(Data data, Index n, ScaleKind scale);
    Method<T> choose(bool scaled);
    T scale(Direction direction) const { return direction == Direction::forward ? forward_scale : backward_scale; }

    Data kind;
    Index n;
    std::optional<RealHalves<T>> halves;  // for real data that go in pairs; choose() makes them
    Method<T> method;                     // of length n, or n/2 for pairs
    Index workspace;
    T forward_scale = 1, backward_scale = 1;
};

}  // namespace zyn::dft
