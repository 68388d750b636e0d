#include "dft/lines/lines.h"

#include <algorithm>
#include <cstdlib>
#include <cstring>

#include "base/inline.h"
#include "base/lanes.h"
#include "serv/work_buffer.h"

namespace zyn::dft {
namespace {

/// to[c][r] = from[r][c] for a square of elements whose rows are registers.
template <int side, class T>
ALWAYS_INLINE inline void transpose_square(const T* from, Index from_row, T* to, Index to_row)
{
    using Element = std::conditional_t<side == 4, float, double>;  // two doubles go as they are
    Lanes<Element> x[side];
#pragma GCC unroll 4
    for (int i = 0; i < side; ++i) x[i] = reinterpret_cast<Lanes<Element>>(load(from + i * from_row));
    if constexpr (side > 1) zyn::transpose(x);
#pragma GCC unroll 4
    for (int i = 0; i < side; ++i) store(to + i * to_row, reinterpret_cast<Lanes<T>>(x[i]));
}

/// Copies `count` lines; both sides have elements of `parts` numbers side by side. The lines come by value: then the
/// compiler knows that no store changes them.
template <int parts, class T>
void copy_elements(const Lines<const T> from, const Lines<T> to, const Index count)
{
    const auto copy = [=](Index i, Index k) {
        std::memcpy(to.line(k) + i * to.step, from.line(k) + i * from.step, parts * sizeof(T));
    };
    // Neighbours on one side and contiguous lines on the other: a transposition.
    constexpr int side = 16 / (parts * sizeof(T));
    const bool in = from.spacing == parts && to.step == parts, out = to.spacing == parts && from.step == parts;
    const Index n = from.elements, whole_n = in || out ? n / side * side : 0, whole_count = count / side * side;
    const Index from_row = in ? from.step : from.spacing, to_row = in ? to.spacing : to.step;
    for (Index i = 0; i < whole_n; i += side) {
        const T* element = from.first + i * from.step;
        T* place = to.first + i * to.step;
#pragma GCC unroll 8
        for (Index k = 0; k < whole_count; k += side) {
            transpose_square<side>(element, from_row, place, to_row);
            element += side * from.spacing;
            place += side * to.spacing;
        }
    }
    for (Index k = 0; k < count; ++k)
        for (Index i = k < whole_count ? whole_n : 0; i < n; ++i) copy(i, k);
}

/// Work memory for one call: a block on the stack, or from the pool where that is too small.
class Memory {
public:
    explicit Memory(Index bytes) : fits(bytes <= Index(sizeof block)), pooled(fits ? 0 : bytes, 256) {}
    void* get() { return fits ? block : pooled.get(); }

private:
    alignas(64) unsigned char block[16384];
    bool fits;
    WorkBuffer pooled;
};

template <class T>
int walk(const LineKernel& kernel, Lines<const T> from, Lines<T> to, const Axis* axes, int count)
{
    if (count <= 1) {
        from.spacing = count ? axes->in : 0;
        to.spacing = count ? axes->out : 0;
        return transform_lines(kernel, from, to, count ? axes->length : 1);
    }
    const Axis& last = axes[count - 1];
    from.spacing = last.in;
    to.spacing = last.out;
    int status = 0;
    for (Index i = 0; i < last.length && !status; ++i) status = walk(kernel, from.tail(i), to.tail(i), axes, count - 1);
    return status;
}

}  // namespace

template <class T>
void copy_lines(const Lines<const T>& from, const Lines<T>& to, Index count)
{
    if (!from.imaginary) return copy_elements<1>(from, to, count);
    if (from.imaginary == 1 && to.imaginary == 1) return copy_elements<2>(from, to, count);
    for (Index i = 0; i < from.elements; ++i)
        for (Index k = 0; k < count; ++k) {
            const T* element = from.line(k) + i * from.step;
            T* place = to.line(k) + i * to.step;
            place[0] = element[0];
            place[to.imaginary] = element[from.imaginary];
        }
}

template <class T>
int transform_lines(const LineKernel& kernel, const Lines<const T>& from, const Lines<T>& to, Index count)
{
    if (count < 1) return 0;
    const bool load = !from.contiguous(), store = !to.contiguous();
    constexpr Index cache_line = 64 / sizeof(T), page = 4096 / sizeof(T);
    if (!load && !store) {
        // While a long one is transformed, the next is fetched: 1024 rows of 1024 take 7 % less time, on eight threads
        // a quarter.
        const Index size = from.numbers(), fetched = size >= page && size <= 16 * page ? size : 0;
        int status = 0;
        for (Index k = 0; k < count && !status; ++k) {
            for (Index i = 0; i < fetched && k + 1 < count; i += cache_line)
                __builtin_prefetch(from.line(k + 1) + i, 1);
            status = kernel(from.line(k), to.line(k));
        }
        return status;
    }

    // Bundles are two cache lines wide. Where elements lie a multiple of 4096 bytes apart, and so compete for the same
    // places in the cache, four are up to a fifth faster. Slots are an odd number of cache lines apart, or they would
    // compete as well.
    const Index together = (from.step % page && to.step % page ? 2 : 4) * cache_line / to.parts();
    const Index width = std::min(together, count);
    const Index spacing = ((std::max(from.numbers(), to.numbers()) + cache_line - 1) / cache_line | 1) * cache_line;
    Memory memory(width * spacing * sizeof(T));
    T* slots = static_cast<T*>(memory.get());
    if (!slots) return ZYN_DFT_NO_MEMORY;

    // The first bundle is narrower: then the others begin with a cache line.
    const auto address = reinterpret_cast<std::uintptr_t>(store ? to.first : from.first);
    const Index ahead = Index(address / sizeof(T)) % cache_line / to.parts();
    for (Index k = 0, lines; k < count; k += lines) {
        lines = std::min(together - (k + ahead) % together, count - k);
        if (load) copy_lines(from.tail(k), {slots, from.elements, from.parts(), from.parts() - 1, spacing}, lines);
        for (Index j = 0; j < lines; ++j) {
            T* slot = slots + j * spacing;
            if (int status = kernel(load ? slot : from.line(k + j), store ? slot : to.line(k + j))) return status;
        }
        if (store) copy_lines<T>({slots, to.elements, to.parts(), to.parts() - 1, spacing}, to.tail(k), lines);
    }
    return 0;
}

template <class T>
int transform_lines(const LineKernel& kernel, const Lines<const T>& from, const Lines<T>& to, const Axis* axes,
                    int count)
{
    // The closest neighbours come first. An axis that goes on where the one before it ends is joined with it.
    Axis sorted[8];
    int left = 0;
    for (int i = 0; i < count; ++i) {
        if (axes[i].length < 1) return 0;
        if (axes[i].length == 1) continue;
        int place = left++;
        for (; place > 0 && std::abs(sorted[place - 1].out) > std::abs(axes[i].out); --place)
            sorted[place] = sorted[place - 1];
        sorted[place] = axes[i];
    }
    int joined = 0;
    for (int i = 0; i < left; ++i) {
        Axis* last = joined ? &sorted[joined - 1] : nullptr;
        if (last && sorted[i].in == last->length * last->in && sorted[i].out == last->length * last->out)
            last->length *= sorted[i].length;
        else
            sorted[joined++] = sorted[i];
    }
    return walk(kernel, from, to, sorted, joined);
}

#define INSTANTIATE(T)                                                                              \
    template void copy_lines(const Lines<const T>&, const Lines<T>&, Index);                        \
    template int transform_lines(const LineKernel&, const Lines<const T>&, const Lines<T>&, Index); \
    template int transform_lines(const LineKernel&, const Lines<const T>&, const Lines<T>&, const Axis*, int);
INSTANTIATE(float)
INSTANTIATE(double)

}  // namespace zyn::dft
