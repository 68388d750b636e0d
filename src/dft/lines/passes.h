// A transform of several dimensions, one after the other. Dimensions 0 and 1 are done plane by plane, then dimension 2
// block by block, and so on: each works on data that are still in the cache.
#pragma once

#include "dft/lines/lines.h"

namespace zyn::dft {

template <class T>
struct Passes {
    int rank = 0;
    LineKernel kernels[7];
    Lines<const T> in_line;  // along dimension 0, which the first pass moves from one array to the other
    Lines<T> out_line;
    Axis axes[7];            // the dimensions of the result
    Axis batch = {1, 0, 0};  // transforms that interleave, and are done together

    /// Adds the next dimension; it starts with dimension 0.
    void add(LineKernel kernel, Axis axis)
    {
        kernels[rank] = kernel;
        axes[rank++] = axis;
    }

    /// One transform. Several threads do everything but the last dimension at some indices of that one, then the last
    /// dimension at some indices of the one before. A length of 1 leaves nothing to share out, and doesn't count.
    int run(const Team& team, const T* in, T* out) const
    {
        const int last = longer_than_1(rank - 1);
        if (last == 0 || !team.several) return run(last, last, in, out);
        const int before = longer_than_1(last - 1);
        const Axis &outer = axes[last], &inner = axes[before];
        const int status = team.share_out(outer.length, [&](Index first, Index count, void* work) {
            return part(last, count, work).run(last, last - 1, in + first * outer.in, out + first * outer.out);
        });
        if (status) return status;
        return team.share_out(inner.length, [&](Index first, Index count, void* work) {
            T* const lines = out + first * inner.out;
            return part(before, count, work).along(last, last, lines, lines);
        });
    }

    /// The first such dimension from k downwards, or dimension 0.
    int longer_than_1(int k) const
    {
        while (k > 0 && axes[k].length == 1) --k;
        return k;
    }

    /// What one thread does: `count` indices of a dimension.
    Passes part(int k, Index count, void* work) const
    {
        Passes some = *this;
        some.axes[k].length = count;
        for (LineKernel& kernel : some.kernels) kernel.work = work;
        return some;
    }

    /// Everything along dimensions 0 to `last`, at every index of dimensions 0 to `top`.
    int run(int top, int last, const T* in, T* out) const
    {
        if (top < 2) {
            if (int status = along(0, top, in, out)) return status;
        } else {
            const Axis& axis = axes[top];
            for (Index i = 0; i < axis.length; ++i)
                if (int status = run(top - 1, last, in + i * axis.in, out + i * axis.out)) return status;
        }
        return top > 0 && top <= last ? along(top, top, out, out) : 0;
    }

    /// The lines along dimension k, at every index of dimensions 0 to `top`. From dimension 1 on, `in` is `out`.
    int along(int k, int top, const T* in, T* out) const
    {
        if (k > 0 && axes[k].length == 1) return 0;
        Axis others[8];
        int count = 0;
        for (int i = 0; i <= top; ++i)
            if (i != k) others[count++] = axes[i];
        others[count++] = batch;
        if (k == 0) {
            Lines<const T> from = in_line;
            Lines<T> to = out_line;
            from.first = in;
            to.first = out;
            return transform_lines(kernels[0], from, to, others, count);
        }
        for (int i = 0; i < count; ++i) others[i].in = others[i].out;
        const Index length = axes[k].length, step = axes[k].out;
        return transform_lines<T>(kernels[k], {out, length, step, 1}, {out, length, step, 1}, others, count);
    }

    /// One thread's share: dimensions 0 and 1 at `count` indices of the last dimension.
    int some_planes(const void* in, void* out, Index count)
    {
        axes[rank - 1].length = count;
        return run(rank - 1, 1, static_cast<const T*>(in), static_cast<T*>(out));
    }

    /// One thread's share: the lines along dimension k at `count` indices of the last other dimension.
    int some_along(Index k, const LineKernel& kernel, void* data, Index count)
    {
        kernels[k] = kernel;
        axes[k == rank - 1 ? rank - 2 : rank - 1].length = count;
        return along(static_cast<int>(k), rank - 1, static_cast<T*>(data), static_cast<T*>(data));
    }
};

}  // namespace zyn::dft
