// Correlations as plain sums, in an order that callers may rely on:
//
// Outputs that are neighbours along dimension 1, or on a line, are taken in groups of four. The rows of x (on a line,
// the elements) that all four of them use are summed first, in one go: higher dimensions outside, dimension 0 inside.
// The rows before these and then those after them make sums of their own, one for each index of the higher dimensions,
// which are added one by one. So are all rows of what remains of four, and of groups that have no row in common.
//
// Neighbours along dimension 0 multiply the same elements of the shorter operand, which stands still, by elements of
// the longer one, which moves on with the outputs. They are the lanes of registers, and no sum is ever split.
#include "base/inline.h"
#include "base/lanes.h"
#include "conv/correlation.h"
#include "serv/work_buffer.h"

namespace zyn::conv {

namespace {

/// Sums of neighbouring outputs in so many registers.
template <class Work, int registers>
struct Lined {
    using R = Real<Work>;
    static constexpr int in_register = lanes<R> / Parts<Work>::count;
    static constexpr int count = registers * in_register;

    Lanes<R> sums[registers] = {};

    ALWAYS_INLINE void add(Work still, const Work* moving, Index)
    {
        const Lanes<R> re = fill(real(still)), im = fill(imag(still));
#pragma GCC unroll 12
        for (int i = 0; i < registers; ++i) {
            const Lanes<R> y = load(reinterpret_cast<const R*>(moving + i * in_register));
            if constexpr (Complex<Work>)
                sums[i] += subtract_add(re * y, im * swap_parts(y));
            else
                sums[i] += re * y;
        }
    }
    ALWAYS_INLINE void add(const Lined& others)
    {
#pragma GCC unroll 12
        for (int i = 0; i < registers; ++i) sums[i] += others.sums[i];
    }
    template <class Out>
    void store_to(Out* z, Index step) const
    {
        Work all[count];
        std::memcpy(all, sums, sizeof all);
        for (int i = 0; i < count; ++i) z[i * step] = convert<Out>(all[i]);
    }
};

/// Sums of so many outputs, whose elements of the longer operand lie apart or wait to be widened.
template <class Work, int n>
struct Single {
    static constexpr int count = n;

    Work sums[n] = {};

    template <class In>
    ALWAYS_INLINE void add(Work still, const In* moving, Index apart)
    {
#pragma GCC unroll 4
        for (int i = 0; i < n; ++i) sums[i] += still * convert<Work>(moving[i * apart]);
    }
    ALWAYS_INLINE void add(const Single& others)
    {
#pragma GCC unroll 4
        for (int i = 0; i < n; ++i) sums[i] += others.sums[i];
    }
    template <class Out>
    void store_to(Out* z, Index step) const
    {
        for (int i = 0; i < n; ++i) z[i * step] = convert<Out>(sums[i]);
    }
};

/// The elements of x that meet an element of y at this lag.
Range overlap(Index x_length, Index y_length, Index lag)
{
    return {std::max<Index>(0, -lag), std::min(x_length, y_length - lag)};
}

/// Writes all outputs, row after row.
template <class In, class Work, class Out>
class PlainSums {
public:
    explicit PlainSums(const Correlation<In, Out>& c)
        : c(c), x_moves(c.x.length[0] > c.y.length[0]), inner(inner_outputs(c)), apart(c.decimation[0] * c.y.step[0])
    {
        if (!x_moves) return;
        // Neighbours meet the elements of x in falling order: take them from their end.
        apart = c.decimation[0] * c.x.step[0];
        inner = {c.z.length[0] - inner.end, c.z.length[0] - inner.first};
        this->c.z.reverse(0);
        this->c.start[0] += (c.z.length[0] - 1) * c.decimation[0];
        this->c.decimation[0] = -c.decimation[0];
    }

    void write(int d = max_rank - 1)
    {
        if (d == 0) return write_row();
        for (k[d] = 0; k[d] < c.z.length[d]; ++k[d]) write(d - 1);
    }

private:
    Correlation<In, Out> c;
    bool x_moves;  // otherwise y does
    Range inner;   // outputs that use all of the operand that stands still
    Index apart;   // the steps between the elements of the other one that neighbours begin with
    Lengths k = {};
    // Of the present row of outputs: where x and y start, how far they go in higher dimensions, and the rows of x
    Index x_start, y_start;
    Lengths planes;
    Range shared, before, after;

    Index lag(int d, Index k) const { return c.start[d] + k * c.decimation[d]; }
    Range overlap(int d, Index lag) const { return conv::overlap(c.x.length[d], c.y.length[d], lag); }

    /// Finds out what the next row of outputs uses. Gives back where it begins.
    Out* enter_row()
    {
        Out* z = c.z.first + k[1] * c.z.step[1];
        x_start = 0;
        y_start = lag(1, k[1]) * c.y.step[1];
        for (int d = 2; d < c.dims; ++d) {
            const Range both = overlap(d, lag(d, k[d]));
            planes[d] = both.count();
            x_start += both.first * c.x.step[d];
            y_start += (both.first + lag(d, k[d])) * c.y.step[d];
            z += k[d] * c.z.step[d];
        }
        const Range all = overlap(1, lag(1, k[1]));
        const Index group = k[1] / 4 * 4;
        shared = {overlap(1, lag(1, group)).first, overlap(1, lag(1, group + 3)).end};
        if (group + 3 >= c.z.length[1] || shared.count() <= 0) shared = {all.first, all.first};
        before = {all.first, shared.first};
        after = {shared.end, all.end};
        return z;
    }

    void write_row()
    {
        Out* const z = enter_row();
        Index i = 0;
        while (i < inner.first) i += write_outputs<Single<Work, 1>>(z, i);
        if constexpr (std::is_same_v<In, Work>)
            if (apart == 1) {
                // For a kernel of 5 x 5, 12 registers reach 57 % of the processor's limit, 8 reach 54 %. With 4 for the
                // rest of a row, an image of 16 x 16 takes half the time.
                using Many = Lined<Work, Complex<Work> ? 8 : 12>;
                using Some = Lined<Work, 4>;
                using Few = Lined<Work, 1>;
                while (i + Many::count <= inner.end) i += write_outputs<Many>(z, i);
                while (i + Some::count <= inner.end) i += write_outputs<Some>(z, i);
                while (i + Few::count <= inner.end) i += write_outputs<Few>(z, i);
            }
        while (i + 4 <= inner.end) i += write_outputs<Single<Work, 4>>(z, i);
        while (i < c.z.length[0]) i += write_outputs<Single<Work, 1>>(z, i);
    }

    template <class Outputs>
    Index write_outputs(Out* row, Index i) const
    {
        const Range columns = overlap(0, lag(0, i));
        const Index x = x_start + columns.first * c.x.step[0];
        const Index y = y_start + (columns.first + lag(0, i)) * c.y.step[0];
        const View<const In>&still = x_moves ? c.y : c.x, &moving = x_moves ? c.x : c.y;
        const In *const s = still.first + (x_moves ? y : x), *const m = moving.first + (x_moves ? x : y);

        const auto add_rows = [&](Outputs& sums, const Range& rows, Index s_plane, Index m_plane) ALWAYS_INLINE {
            const In* s_row = s + s_plane + rows.first * still.step[1];
            const In* m_row = m + m_plane + rows.first * moving.step[1];
            for (Index r = rows.count(); r > 0; --r, s_row += still.step[1], m_row += moving.step[1]) {
                const In *a = s_row, *b = m_row;
                for (Index n = columns.count(); n > 0; --n, a += still.step[0], b += moving.step[0])
                    sums.add(convert<Work>(*a), b, apart);
            }
        };
        Outputs sums;
        if (shared.count() > 0)
            each_plane(still.step, moving.step, [&](Index s, Index m) ALWAYS_INLINE { add_rows(sums, shared, s, m); });
        for (const Range& rows : {before, after})
            if (rows.count() > 0)
                each_plane(still.step, moving.step, [&](Index s, Index m) ALWAYS_INLINE {
                    Outputs further;
                    add_rows(further, rows, s, m);
                    sums.add(further);
                });
        sums.store_to(row + i * c.z.step[0], c.z.step[0]);
        return Outputs::count;
    }

    /// All indices of the dimensions from 2 on, as places in the two operands.
    template <class Use>
    ALWAYS_INLINE void each_plane(const Lengths& s_step, const Lengths& m_step, Use use) const
    {
        Lengths j = {};
        Index s = 0, m = 0;
        for (;;) {
            use(s, m);
            int d = 2;
            for (; d < c.dims; ++d) {
                s += s_step[d], m += m_step[d];
                if (++j[d] < planes[d]) break;
                s -= planes[d] * s_step[d], m -= planes[d] * m_step[d];
                j[d] = 0;
            }
            if (d >= c.dims) return;
        }
    }
};

/// The outputs `from` to `to` of a line.
template <class In, class Out>
Correlation<In, Out> part(Correlation<In, Out> c, Index from, Index to)
{
    c.z.first += from * c.z.step[0];
    c.z.length[0] = to - from;
    c.start[0] += from * c.decimation[0];
    return c;
}

/// A line's outputs in groups of four.
template <class Work, class In, class Out>
void write_groups(const Correlation<In, Out>& c)
{
    const View<const In>&x = c.x, &y = c.y;
    const Index decimation = c.decimation[0], apart = decimation * y.step[0];
    const auto add_products = [&](auto& sums, Range of_x, Index lag) ALWAYS_INLINE {
        const In *a = x.first + of_x.first * x.step[0], *b = y.first + (of_x.first + lag) * y.step[0];
        // Unrolled, the loop is as fast wherever it lies between cache lines. Otherwise it may take 1.5 times as long.
#pragma GCC unroll 2
        for (Index n = of_x.count(); n > 0; --n, a += x.step[0], b += y.step[0]) sums.add(convert<Work>(*a), b, apart);
    };
    const auto at = [&](Index lag) { return overlap(x.length[0], y.length[0], lag); };

    for (Index k = 0; k < c.z.length[0]; k += 4) {
        const Index lag = c.start[0] + k * decimation, count = std::min<Index>(4, c.z.length[0] - k);
        const Range shared = {at(lag).first, at(lag + 3 * decimation).end};
        const bool together = count == 4 && shared.count() > 0;
        Single<Work, 4> group;
        if (together) add_products(group, shared, lag);
        for (Index i = 0; i < count; ++i) {
            const Range all = at(lag + i * decimation);
            Single<Work, 1> sum = {{group.sums[i]}}, before, after;
            add_products(before, {all.first, together ? shared.first : all.end}, lag + i * decimation);
            add_products(after, {together ? shared.end : all.end, all.end}, lag + i * decimation);
            sum.add(before);
            sum.add(after);
            sum.store_to(c.z.first + (k + i) * c.z.step[0], 0);
        }
    }
}

/// How many groups write_inner_groups takes at once: their sums fill the registers.
template <class Work>
constexpr Index groups_together = 3 * Lined<Work, 1>::in_register;

/// The same for groups that all use the whole of y, at least four neighbours in memory: they share its registers.
template <class Work, class Out>
void write_inner_groups(const Correlation<Work, Out>& c)
{
    constexpr Index groups = groups_together<Work>;
    const Index n = c.y.length[0], x_step = c.x.step[0];
    const Work *x = c.x.first - c.start[0] * x_step, *y = c.y.first;  // output 0 begins with x[0] · y[0]
    for (Index k = 0; k < c.z.length[0]; k += 4 * groups) {
        Lined<Work, 4 / Lined<Work, 1>::in_register> shared[groups];
        for (Index j = 0; j < n - 3; ++j)
#pragma GCC unroll 12
            for (Index g = 0; g < groups; ++g) shared[g].add(x[(j - 4 * g) * x_step], y + j, 1);
        for (Index g = 0; g < groups; ++g, x -= 4 * x_step) {
            Work sums[4];
            shared[g].store_to(sums, 1);
#pragma GCC unroll 4
            for (Index i = 0; i < 4; ++i) {
                Work before = {}, after = {};
                for (Index j = 0; j < i; ++j) before += x[(j - i) * x_step] * y[j];
                for (Index j = n - 3; j < n - i; ++j) after += x[j * x_step] * y[j + i];
                c.z.first[(k + 4 * g + i) * c.z.step[0]] = convert<Out>(sums[i] + before + after);
            }
        }
    }
}

template <class Work, class In, class Out>
void write_sums(const Correlation<In, Out>& c)
{
    if (c.dims > 1) return PlainSums<In, Work, Out>(c).write();
    const Index n = c.z.length[0];
    const bool short_x = c.x.length[0] <= c.y.length[0];
    Range inner = {n, n};  // whole groups that use all of the shorter operand
    if (std::is_same_v<In, Work> && c.decimation[0] * c.y.step[0] == 1 && (short_x || c.y.length[0] > 3)) {
        const Index together = short_x ? 4 : 4 * groups_together<Work>;
        inner = inner_outputs(c);
        inner.first = std::min(n, (inner.first + 3) / 4 * 4);
        inner.end = inner.first + std::max<Index>(inner.count(), 0) / together * together;
    }
    write_groups<Work>(part(c, 0, inner.first));
    if (short_x)  // what such a group shares is all of x, and the whole sum
        PlainSums<In, Work, Out>(part(c, inner.first, inner.end)).write();
    else if constexpr (std::is_same_v<In, Work>)
        write_inner_groups<Work>(part(c, inner.first, inner.end));
    write_groups<Work>(part(c, inner.end, n));
}

/// Whether results could fall on elements that are still to be read.
template <class T>
bool share_memory(const View<T>& z, const View<const T>& x)
{
    const auto range = [](const auto& v) {
        const T *low = v.first, *high = v.first;
        for (int d = 0; d < max_rank; ++d) (v.step[d] < 0 ? low : high) += (v.length[d] - 1) * v.step[d];
        return std::pair(low, high);
    };
    const auto [z_low, z_high] = range(z);
    const auto [x_low, x_high] = range(x);
    return z_low <= x_high && x_low <= z_high;
}

}  // namespace

template <class Work, class In>
std::int32_t correlate_directly(const Correlation<In>& c)
{
    // Elements that lie apart, or wait to be widened, are copied when each is used often, and all of them when results
    // may take their places. The sums stay the same.
    const View<const In>& longer = c.x.length[0] > c.y.length[0] ? c.x : c.y;
    const Index x = elements(c.x.length), y = elements(c.y.length);
    const bool endangered = share_memory(c.z, c.x) || share_memory(c.z, c.y);
    const bool slow = (!std::is_same_v<In, Work> || longer.step[0] != 1) &&
                      1.0 * elements(c.z.length) * std::min(x, y) > 2.0 * (x + y);
    const WorkBuffer buffer(endangered || slow ? (x + y) * sizeof(Work) : 0);
    if (buffer) {
        const View<Work> packed_x = dense(static_cast<Work*>(buffer.get()), c.x.length);
        const View<Work> packed_y = dense(packed_x.first + x, c.y.length);
        copy(c.x, packed_x);
        copy(c.y, packed_y);
        write_sums<Work>(
            Correlation<Work, In>{c.dims, packed_x.read_only(), packed_y.read_only(), c.z, c.start, c.decimation});
    } else if (endangered) {
        return ZYN_CONV_NO_MEMORY;
    } else {
        write_sums<Work>(c);
    }
    return ZYN_CONV_SUCCESS;
}

#define DEFINE(Work, In) template std::int32_t correlate_directly<Work>(const Correlation<In>&);
ZYN_CONV_PRECISIONS(DEFINE)

}  // namespace zyn::conv
