// The half spectra of a plane's rows, X0 … Xm of n real numbers with m = n/2, and what is done along its columns.
//
// Column 0, and column m of an even n, are half spectra of real numbers themselves. Packed planes keep real numbers
// there; of complex ones the upper half of these columns is enough. The columns between them are complex.
#pragma once

#include "dft/lines/lines.h"

namespace zyn::dft {

template <class T>
struct HalfSpectra {
    T* first;         // X0 of row 0
    Index middle;     // from there to Xm
    Index others;     // … and to X1
    Index step;       // from X1 to X2
    Index imaginary;  // from a real part to its imaginary one
    Index row;        // to the next row
    bool complex;     // all columns hold complex numbers

    /// The inner columns.
    Lines<T> inner(Index length) const { return {first + others, length, row, imaginary, step}; }

    /// The rows as lines of numbers.
    Lines<T> rows(Index numbers) const { return {first, numbers, imaginary, 0, row}; }
};

template <class T>
HalfSpectra<T> complex_spectra(T* first, Index n, Index stride0, Index stride1)
{
    return {first, 2 * stride0 * (n / 2), 2 * stride0, 2 * stride0, 1, 2 * stride1, true};
}

template <class T>
HalfSpectra<T> packed_spectra(T* first, PackedOrder order, Index n, Index stride0, Index stride1)
{
    const PackedPlaces places(order, n);
    return {first, places.middle * stride0, places.others * stride0, 2 * stride0, stride0, stride1, false};
}

/// A backward kernel that reads the stored order where the dimension's own one reads native order.
template <class T>
int transform_unpacked(const void* in, void* out, const zyn_dft_record* dimension, void* work)
{
    unpack(PackedOrder::ccs, static_cast<const T*>(in), static_cast<T*>(out), dimension->length);
    return real_kernel<T>(dimension, Direction::backward, work)(out, out);
}

/// Backward along columns 0 and m, into rows that the real kernel of dimension 0 reads.
template <class T>
int transform_ends_back(const zyn_dft_record* d, const HalfSpectra<const T>& from, const HalfSpectra<T>& to, void* work)
{
    const zyn_dft_record* column = d->next;
    const Index length = column->length;
    const PackedOrder stored = stored_order(d);
    LineKernel kernel = real_kernel<T>(column, Direction::backward, work);
    if (read_order(d) != stored) kernel.run = transform_unpacked<T>;
    Lines<const T> ends = {from.first, length / 2 + 1, from.row, 1, from.middle};
    if (!from.complex) ends = {from.first, length > 1 ? packed_size(stored, length) : 1, from.row, 0, from.middle};
    return transform_lines(kernel, ends, {to.first, length, to.row, 0, to.middle}, d->length % 2 ? 1 : 2);
}

/// Backward along all columns.
template <class T>
int transform_columns_back(const zyn_dft_record* d, const HalfSpectra<const T>& from, const HalfSpectra<T>& to,
                           const Team& team)
{
    const Index length = d->next->length;
    if (int status = transform_lines(team, complex_kernel<T>(d->next, Direction::backward, team.work),
                                     from.inner(length), to.inner(length), (d->length - 1) / 2))
        return status;
    return transform_ends_back(d, from, to, team.work);
}

/// Forward along columns 0 and m of packed spectra, in place. There is more than one row.
template <class T>
int transform_ends(const zyn_dft_record* d, const HalfSpectra<T>& data, void* work)
{
    const Index length = d->next->length, packed = packed_size(stored_order(d), length);
    return transform_lines<T>(real_kernel<T>(d->next, Direction::forward, work),
                              {data.first, length, data.row, 0, data.middle},
                              {data.first, packed, data.row, 0, data.middle}, d->length % 2 ? 1 : 2);
}

/// Some of the rows that the columns have left, in place.
template <class T>
int transform_rows_back(const LineKernel& kernel, void* data, Index stride, Index distance, Index count)
{
    T* rows = static_cast<T*>(data);
    const zyn_dft_record* d = kernel.dimension;
    return transform_lines<T>(kernel, {rows, packed_size(read_order(d), d->length), stride, 0, distance},
                              {rows, result_size(d), stride, 0, distance}, count);
}

}  // namespace zyn::dft
