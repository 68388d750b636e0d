// Correlations by Fourier transforms. Arrays of any rank become lines: with room for the whole result in each dimension
// but the last, one line's convolution is that of the arrays,
//
//     line[i0 + i1·n0 + i2·n0·n1 + …] = x[i0, i1, i2, …]        n: lengths of the whole result
//
// A long line is convolved in blocks of one length, from its end, where the blocks before don't need it any more: so
// the result takes the line's place.
#include <bit>
#include <cmath>

#include "base/lanes.h"
#include "conv/correlation.h"
#include "dft/descriptor/descriptor.h"
#include "dft/engine/power_of_two.h"
#include "serv/work_buffer.h"

namespace zyn::conv {

namespace {

struct Blocks {
    Index length;   // of a transform, a power of two
    Index results;  // of each block
    double cost;    // in multiplications and additions of plain sums that take as long

    Blocks(Index length, Index whole, Index filter)
        : length(length),
          results(length >= whole ? whole : length - filter + 1),
          cost(std::ceil(1.0 * whole / results) * length * (std::log2(length) + 4) * 3)
    {
    }
};

template <class Work>
Blocks best_blocks(Index whole, Index filter)
{
    Index length = std::bit_ceil(static_cast<std::uint64_t>(std::max<Index>(filter, 64)));
    Blocks best(length, whole, filter);
    while (length < whole) {
        length *= 2;
        if (const Blocks blocks(length, whole, filter); blocks.cost < best.cost) best = blocks;
        if (length == dft::PowerOfTwo<Real<Work>>::largest) break;  // real numbers have no longer transforms
    }
    return best;
}

/// The one that all of a task's executions use; the first one makes it. Null without memory.
template <class Work>
zyn_dft_record* shared_transform(std::atomic<zyn_dft_record*>& shared, Index n)
{
    if (zyn_dft_record* ready = shared) return ready;
    dft::Descriptor made;
    if (create_descriptor(made, sizeof(Real<Work>) == 8 ? ZYN_DFT_DOUBLE : ZYN_DFT_SINGLE,
                          Complex<Work> ? ZYN_DFT_COMPLEX : ZYN_DFT_REAL, 1, &n))
        return nullptr;
    set_value(made, dft::Parameter::packed_format, ZYN_DFT_PACKED_NYQ_SECOND);
    set_scale(made, dft::Parameter::backward_scale, 1.0 / n);
    if (commit(made)) return nullptr;
    zyn_dft_record* earlier = nullptr;
    return shared.compare_exchange_strong(earlier, made) ? made.release() : earlier;
}

/// a := a b for spectra; that of real numbers begins with the two that are real.
template <class Work>
void multiply_spectra(Work* a, const Work* b, Index n)
{
    using R = Real<Work>;
    R* x = reinterpret_cast<R*>(a);
    const R* y = reinterpret_cast<const R*>(b);
    const Index numbers = n * Parts<Work>::count;
    const R first = x[0] * y[0], second = x[1] * y[1];
    for (Index i = 0; i < numbers; i += lanes<R>) {
        const Lanes<R> u = load(x + i), v = load(y + i);
        store(x + i, complex_product(v, u));
    }
    if constexpr (!Complex<Work>) x[0] = first, x[1] = second;
}

/// line := line * filter. The line has `whole` elements, of which those that the filter's length adds are zeros.
template <class Work>
int convolve(Work* line, Index whole, Work* filter, Index filter_length, Work* block, const Blocks& blocks,
             zyn_dft_record* transform)
{
    if (int status = compute(transform, dft::Direction::forward, filter)) return status;
    for (Index from = (whole - 1) / blocks.results * blocks.results; from >= 0; from -= blocks.results) {
        const Index earlier = from > 0 ? filter_length - 1 : 0;  // elements that reach into this block
        const Index results = std::min(blocks.results, whole - from);
        std::fill(std::copy_n(line + from - earlier, earlier + results, block), block + blocks.length, Work());
        if (int status = compute(transform, dft::Direction::forward, block)) return status;
        multiply_spectra(block, filter, blocks.length);
        if (int status = compute(transform, dft::Direction::backward, block)) return status;
        std::copy_n(block + earlier, results, line + from);
    }
    return 0;
}

/// In any order, so that a line's shorter operand may come first.
template <class Work, class In>
std::int32_t sum_up(Correlation<In> c)
{
    if (c.dims == 1 && c.x.length[0] > c.y.length[0]) {
        std::swap(c.x, c.y);
        c.z.reverse(0);
        c.start[0] = -(c.start[0] + (c.z.length[0] - 1) * c.decimation[0]);
    }
    return correlate_directly<Work>(c);
}

}  // namespace

template <class Work, class In>
std::int32_t correlate_by_transforms(const Correlation<In>& c, std::atomic<zyn_dft_record*>& shared)
{
    Lengths whole;
    for (int d = 0; d < max_rank; ++d) whole[d] = c.x.length[d] + c.y.length[d] - 1;
    const Index length = elements(whole);
    if (length == too_many) return ZYN_CONV_NO_MEMORY;
    const Lengths step = dense_steps(whole);
    const auto line_length = [&](const Lengths& of) {
        Index n = 1;
        for (int d = 0; d < max_rank; ++d) n += (of[d] - 1) * step[d];
        return n;
    };
    View<const In> filter = c.x.backwards(), signal = c.y;
    if (line_length(filter.length) > line_length(signal.length)) std::swap(filter, signal);
    const Index filter_length = line_length(filter.length);
    const Blocks blocks = best_blocks<Work>(length, filter_length);

    // A result has at most as many products as the smaller operand has elements, and fewer where the operands lie
    // crosswise: {n, 1} and {1, n} leave one. There the start of a row counts as 400 results, or short rows would be
    // summed up where transforms are faster.
    const double smaller = std::min(elements(filter.length), elements(signal.length));
    double crosswise = 1 + 400.0 / c.z.length[0];
    for (int d = 0; d < c.dims; ++d) crosswise *= std::min(c.x.length[d], c.y.length[d]);
    const double products = elements(c.z.length) * std::min(smaller, crosswise);

    // Complex sums take four times the work of real ones, transforms twice. Sums with a decimation fill no registers,
    // nor do those at the ends of rows, which use a part of the shorter operand. Of 1600 random jobs the worst
    // takes 2.6 times as long as with the other choice; without regard to the ends, 7 times.
    const double at_ends = 1 - 1.0 * inner_outputs(c).count() / c.z.length[0];
    const double in_register = lanes<Real<Work>> / Parts<Work>::count;
    const double slowness = c.decimation[0] > 1 ? 3 : 1 + (c.dims > 1 ? 4 : 1) * in_register * at_ends;
    if (products * Parts<Work>::count * slowness <= blocks.cost) return sum_up<Work>(c);
    zyn_dft_record* const transform = shared_transform<Work>(shared, blocks.length);
    if (!transform) return ZYN_CONV_TRANSFORM_FAILED;

    const WorkBuffer buffer((length + 2 * blocks.length) * sizeof(Work));
    if (!buffer) return ZYN_CONV_NO_MEMORY;
    Work* const spectrum = static_cast<Work*>(buffer.get());  // aligned, as transforms like it
    Work* const block = spectrum + blocks.length;
    Work* const line = block + blocks.length;
    std::fill(spectrum, block, Work());
    std::fill(line, line + length, Work());
    copy(signal, View<Work>{line, signal.length, step});
    copy(filter, View<Work>{spectrum, filter.length, step});
    if (convolve(line, length, spectrum, filter_length, block, blocks, transform)) return ZYN_CONV_TRANSFORM_FAILED;

    View<const Work> results = {line, c.z.length, {}};
    for (int d = 0; d < max_rank; ++d) {
        results.first += (c.start[d] + c.x.length[d] - 1) * step[d];
        results.step[d] = c.decimation[d] * step[d];
    }
    copy(results, c.z);
    return ZYN_CONV_SUCCESS;
}

#define DEFINE(Work, In) \
    template std::int32_t correlate_by_transforms<Work>(const Correlation<In>&, std::atomic<zyn_dft_record*>&);
ZYN_CONV_PRECISIONS(DEFINE)

}  // namespace zyn::conv
