/*
 * Chooses a method for a length and kind of data once, then runs it on the caller's arrays.
 * commit() checks the arguments and builds the plan; choose() prefers codelets, then PowerOfTwo,
 * and for other lengths MixedRadix, the definition or Bluestein. Each transform checks the plan's
 * kind and the pointers, finds an aligned workspace and calls the method with the scale of the
 * direction. Where real data go in pairs, the halves are joined after the forward transform and
 * parted before the backward one.
 */
#include "dft/engine/plan.h"

#include <cmath>
#include <new>

namespace zyn::dft {
namespace {

// True for 1, and for 0 too, which commit() has turned away before.
bool is_power_of_two(Index n) { return (n & (n - 1)) == 0; }

/// Straight-line code serves a few lengths as they are. Real data of other even lengths go in pairs, as half as many
/// complex numbers.
template <class T>
bool has_codelet(Data data, Index n)
{
    return n <= 16 || (n == 32 && (data != Data::real || sizeof(T) == 8));
}
// For real data 1000 gives 500, while 999 stays as it is, and so does 12, which has a codelet.
template <class T>
Index method_length(Data data, Index n)
{
    return data == Data::real && n % 2 == 0 && !has_codelet<T>(data, n) ? n / 2 : n;
}

/// Lengths that have neither codelets nor passes are transformed by their definition up to here, as convolutions
/// beyond.
template <class T>
constexpr Index longest_direct = sizeof(T) == 8 ? 90 : 50;

/// Whether there is a method for the length.
template <class T>
Status length_status(Data data, Index n)
{
    if (is_power_of_two(n)) return n <= PowerOfTwo<T>::largest ? success : bad_power_of_two;
    if (n >= PowerOfTwo<T>::largest) return bad_length;
    const Index length = method_length<T>(data, n);
    return length <= Bluestein<T>::largest || MixedRadix<T>::suits(length) ? success : bad_length;
}

// `scaled` holds for both directions, so where only one is scaled the other runs with the factor
// 1.
template <class T>
Method<T> codelets(Data data, int n, bool scaled)
{
    const auto find = data == Data::real ? real_codelet<T> : complex_codelet<T>;
    return {n, Codelets<T>{find(n, Direction::forward, scaled), find(n, Direction::backward, scaled),
                           split_codelet<T>(n, scaled)}};
}

/// Runs a transform that brings no workspace. A short one takes it from the stack.
template <class T, class Run>
[[gnu::noinline]] Status with_own_workspace(Index bytes, Run run)
{
    // This function stays out of line, so that only calls without a workspace reserve these 32 KB
    // of stack.
    alignas(32) char nearby[1 << 15];
    if (bytes <= Index(sizeof nearby)) {
        run(reinterpret_cast<T*>(nearby));
        return success;
    }
    void* const work = zyn_serv_zyn_malloc(bytes, 32);
    if (!work) return no_memory;
    run(static_cast<T*>(work));
    zyn_serv_zyn_free(work);
    return success;
}

/// run(work). The caller's workspace serves from its first aligned address on.
template <class T, class Run>
Status with_workspace(const Method<T>& method, void* given, Index bytes, Run run)
{
    if (!given && method.needs_workspace()) return with_own_workspace<T>(bytes, run);
    // Address 100 becomes 128. Up to 31 bytes are passed over, which the workspace size has to
    // include. Null stays null, for methods that need no workspace.
    run(reinterpret_cast<T*>((reinterpret_cast<std::uintptr_t>(given) + 31) / 32 * 32));
    return success;
}

}  // namespace

template <class T>
Status Plan<T>::commit(std::unique_ptr<Plan>& plan, Data data, Index n, ScaleKind scale)
try {
    if (n < 1) return bad_length;
    if (scale != ScaleKind::none && scale != ScaleKind::both && scale != ScaleKind::forward &&
        scale != ScaleKind::backward)
        return bad_scale_kind;
    if (const Status status = length_status<T>(data, n)) return status;
    // The new plan is complete before reset() drops the old one, so an exception leaves the
    // caller's plan alone.
    plan.reset(new Plan(data, n, scale));
    return success;
} catch (const std::bad_alloc&) {
    return no_memory;
}

// The order of the members matters: choose() reads kind and n and fills halves, so these must be
// constructed before method, and workspace depends on both halves and method.
template <class T>
Plan<T>::Plan(Data data, Index n, ScaleKind scale)
    : kind(data),
      n(n),
      method(choose(scale != ScaleKind::none)),
      workspace(method.work_bytes(data == Data::real && !halves))
{
    // For n = 100 this is 0.1 for both directions or 0.01 for one. It follows from the plan's n
    // even where the method has length n/2.
    const T factor =
        scale == ScaleKind::both ? static_cast<T>(1 / std::sqrt(static_cast<double>(n))) : 1 / static_cast<T>(n);
    if (scale == ScaleKind::both || scale == ScaleKind::forward) forward_scale = factor;
    if (scale == ScaleKind::both || scale == ScaleKind::backward) backward_scale = factor;
}

/// The method of the plan's length, and for real data in pairs what joins the halves.
template <class T>
Method<T> Plan<T>::choose(bool scaled)
{
    if (has_codelet<T>(kind, n)) return codelets<T>(kind, static_cast<int>(n), scaled);

    const Index length = method_length<T>(kind, n);
    const bool paired = length != n;
    if (is_power_of_two(n)) {
        const QuarterWave<T> wave(n);
        if (paired) halves.emplace(n, [&](Index k) { return wave.root(k); });
        // Only pairs get here, as other powers of two up to 32 had their codelet above. Real data
        // of length 64 run the complex codelet for 32.
        if (length <= 32) return codelets<T>(Data::complex, static_cast<int>(length), scaled);
        return {length, PowerOfTwo<T>(length, wave, kind == Data::split)};
    }

    const bool passes = MixedRadix<T>::suits(length), direct = !passes && length <= longest_direct<T>;
    // Bluestein's chirp exp(πi·j²/length) needs roots of twice its length. Pairs have them
    // already, since their length is n/2 and the table has n.
    const auto roots = roots_of_unity<T>(paired || passes || direct ? n : 2 * n);
    if (paired) halves.emplace(n, [&](Index k) { return roots[k]; });
    using Spectrum = typename MixedRadix<T>::Spectrum;
    // Only here does Data::scrambled make a difference; with another method the plan works as a
    // complex one.
    if (passes)
        return {length,
                MixedRadix<T>(length, roots, kind == Data::scrambled ? Spectrum::scrambled : Spectrum::natural)};
    if (direct) return {length, DirectTransform<T>(length, roots)};
    return {length, Bluestein<T>(length, roots)};
}

template <class T>
Status Plan<T>::complex(Direction direction, const T* in, T* out, void* work) const
{
    if (kind != Data::complex && kind != Data::scrambled) return wrong_plan;
    if (!in || !out) return null_argument;
    return with_workspace(method, work, workspace,
                          [&](T* aligned) { method.complex(direction, in, out, aligned, scale(direction)); });
}

template <class T>
Status Plan<T>::split(Direction direction, const T* re, const T* im, T* out_re, T* out_im, void* work) const
{
    if (kind != Data::split) return wrong_plan;
    if (!re || !im || !out_re || !out_im) return null_argument;
    return with_workspace(method, work, workspace, [&](T* aligned) {
        method.split(direction, re, im, out_re, out_im, aligned, scale(direction));
    });
}

template <class T>
Status Plan<T>::real(Direction direction, PackedOrder order, const T* in, T* out, void* work) const
{
    if (kind != Data::real) return wrong_plan;
    if (!in || !out) return null_argument;
    return with_workspace(method, work, workspace, [&](T* aligned) {
        if (direction == Direction::forward) {
            if (halves) {
                method.complex(direction, in, out, aligned, forward_scale);
                halves->join(out);
            } else {
                method.real(direction, in, out, aligned, forward_scale);
            }
            // For ccs, `out` must have room for n + 2 numbers if n is even and n + 1 if it is odd.
            if (order != PackedOrder::native) pack(order, out, n);
        } else {
            if (order != PackedOrder::native) {
                // The native order is built in `out`, and the rest runs in place there, so the
                // caller's input is not changed.
                unpack(order, in, out, n);
                in = out;
            }
            if (halves) {
                halves->part(in, out);
                method.complex(direction, out, out, aligned, backward_scale);
            } else {
                method.real(direction, in, out, aligned, backward_scale);
            }
        }
    });
}

template class Plan<float>;
template class Plan<double>;

}  // namespace zyn::dft
