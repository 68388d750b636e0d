// Transforms lines that lie anywhere in an array: loads a bundle of neighbours into contiguous slots, runs a
// dimension's kernel on each of them, and stores them. Contiguous lines are transformed where they lie.
//
// Steps count real numbers, also between complex ones, so that real data, complex data and complex numbers whose parts
// stand in different rows are all the same to it.
#pragma once

#include "dft/lines/team.h"

namespace zyn::dft {

/// What to do with a line.
struct LineKernel {
    zyn_dft_kernel* run;
    const zyn_dft_record* dimension;
    void* work;

    int operator()(const void* in, void* out) const { return run(in, out, dimension, work); }
};

template <class T>
LineKernel complex_kernel(const zyn_dft_record* dimension, Direction direction, void* work)
{
    return {dimension->*Fields<T>::complex_kernel[at(direction)], dimension, work};
}

template <class T>
LineKernel real_kernel(const zyn_dft_record* dimension, Direction direction, void* work)
{
    return {dimension->*Fields<T>::real_kernel[at(direction)], dimension, work};
}

/// Equally spaced lines of equally spaced elements.
template <class T>
struct Lines {
    T* first;
    Index elements;     // of a line
    Index step;         // from one element to the next
    Index imaginary;    // from an element's real part to its imaginary one; 0: the elements are real
    Index spacing = 0;  // from one line to the next

    Index parts() const { return imaginary ? 2 : 1; }
    Index numbers() const { return elements * parts(); }
    bool contiguous() const { return imaginary == parts() - 1 && (step == parts() || elements == 1); }
    T* line(Index k) const { return first + k * spacing; }
    /// All but the first k.
    Lines tail(Index k) const { return {line(k), elements, step, imaginary, spacing}; }
};

template <class T>
Lines<const T> as_input(const Lines<T>& lines)
{
    return {lines.first, lines.elements, lines.step, lines.imaginary, lines.spacing};
}

/// Copies `count` lines of the same kind of elements, as many of them as `from` has.
template <class T>
void copy_lines(const Lines<const T>& from, const Lines<T>& to, Index count);

/// Transforms line k of `from` into line k of `to`, for every k below `count`. Both may be the same lines; otherwise
/// `from` stays as it is. The first failure ends it, and is returned.
template <class T>
int transform_lines(const LineKernel& kernel, const Lines<const T>& from, const Lines<T>& to, Index count);

/// The same by all threads of a team.
template <class T>
int transform_lines(const Team& team, const LineKernel& kernel, const Lines<const T>& from, const Lines<T>& to,
                    Index count)
{
    return team.share_out(count, [&](Index first, Index some, void* work) {
        return transform_lines<T>({kernel.run, kernel.dimension, work}, from.tail(first), to.tail(first), some);
    });
}

/// A dimension along which lines repeat: its length, and its steps in both arrays.
struct Axis {
    Index length, in, out;
};

/// Transforms the lines at every index along up to eight axes.
template <class T>
int transform_lines(const LineKernel& kernel, const Lines<const T>& from, const Lines<T>& to, const Axis* axes,
                    int count);

}  // namespace zyn::dft
