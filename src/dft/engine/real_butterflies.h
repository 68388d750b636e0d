// Short transforms of real data into half a spectrum, and back:
//
//   X[k] = Σ x[j] · exp(-2πi·jk / n),  k = 0 to n/2
//   x[j] = X[0] + Σ 2·Re(X[k] · exp(2πi·jk / n)) + (-1)^j · X[n/2] for even n
//
// The same sums as for complex data, with half the work: of two results that are conjugate, one is computed. Doubling
// is an addition.
#pragma once

#include "dft/engine/butterflies.h"

namespace zyn::dft {

// For real x, X[n-k] is conj(X[k]), so the entries 0 to n/2 hold the whole spectrum: 5 of them for
// n = 8, 3 for n = 5.
template <class T, int n>
using HalfSpectrum = std::array<Split<T>, n / 2 + 1>;

inline constexpr Order real_order{.x0_first = true};

// Declared ahead of its definition because real_compose calls it for the factors of a length, and
// it chooses real_compose in turn.
template <int n, class T>
inline HalfSpectrum<T, n> real_transform(const Values<T, n>& x);
template <int n, class T>
inline Values<T, n> real_inverse(const HalfSpectrum<T, n>& x);

template <class T>
constexpr T twice(T x)
{
    return x + x;
}

/// X[k] for any k from 0 to n-1.
template <int n, class T>
constexpr Split<T> at(const HalfSpectrum<T, n>& x, int k)
{
    // Entries above n/2 are not stored. For n = 8, k = 5 gives conj(x[3]), while k = 4 still reads
    // x[4] itself.
    return 2 * k > n ? conj(x[n - k]) : x[k];
}
// Stores X[k] for any k from 0 to n-1 and folds the upper half just as at() unfolds it: for n = 12
// the value of k = 9 goes to x[3], conjugated.
template <int n, class T>
constexpr void put(HalfSpectrum<T, n>& x, int k, Split<T> value)
{
    if (2 * k > n)
        x[n - k] = conj(value);
    else
        x[k] = value;
}

// Takes a real transforms of length b, then one transform of length a for each column from 0 to
// b/2. Columns above b/2 would only give conjugates of these results. For 12 = 4·3, column 0 gives
// 3 results and column 1 gives 4, together the 7 entries of half a spectrum.
template <int a, int b, class T>
inline HalfSpectrum<T, a * b> real_compose(const Values<T, a * b>& x)
{
    HalfSpectrum<T, b> rows[a];
    HalfSpectrum<T, a * b> y;
#pragma GCC unroll 16
    for (int i = 0; i < a; ++i) {
        Values<T, b> row;
#pragma GCC unroll 16
        for (int j = 0; j < b; ++j) row[j] = x[input_index<a, b>(i, j)];
        rows[i] = real_transform<b>(row);
    }
    Values<T, a> real;
#pragma GCC unroll 16
    // Entry 0 of a real row is a plain sum without an imaginary part, so column 0 takes a real
    // transform and no rotation.
    for (int i = 0; i < a; ++i) real[i] = rows[i][0].re;
    const auto column = real_transform<a>(real);
#pragma GCC unroll 16
    for (int i = 0; i <= a / 2; ++i) put<a * b>(y, output_index<a, b>(i, 0), column[i]);
#pragma GCC unroll 16
    for (int j = 1; j <= b / 2; ++j) {
        Values<Split<T>, a> complex;
#pragma GCC unroll 16
        for (int i = 0; i < a; ++i) complex[i] = rotate_between<a, b>(rows[i][j], i, j);
        complex = transform<a, real_order>(complex);
#pragma GCC unroll 16
        // This column is complex, so none of its a results follows from another. put() conjugates
        // those whose frequency lies above n/2.
        for (int i = 0; i < a; ++i) put<a * b>(y, output_index<a, b>(i, j), complex[i]);
    }
    return y;
}

/// Rows of the spectrum that are their own conjugate give real values; of two conjugate rows the first is enough. A
/// backward transform is a forward one between two conjugations.
template <int a, int b, class T>
inline Values<T, a * b> compose_inverse(const HalfSpectrum<T, a * b>& x)
{
    // Each row fills just one of these two arrays, chosen by 2 * i % a == 0, and the loop over the
    // columns has to read by the same test. With a = 4, rows 0 and 2 are real, row 1 is complex
    // and row 3 is left out as the conjugate of row 1. With a = 2 both rows are real.
    Values<T, b> real[a / 2 + 1];
    Values<Split<T>, b> complex[a / 2 + 1];
    Values<T, a * b> y;
#pragma GCC unroll 16
    for (int i = 0; i <= a / 2; ++i)
        if (2 * i % a == 0) {
            HalfSpectrum<T, b> row;
#pragma GCC unroll 16
            for (int j = 0; j <= b / 2; ++j) row[j] = at<a * b>(x, input_index<a, b>(i, j));
            real[i] = real_inverse<b>(row);
        } else {
#pragma GCC unroll 16
            // A complex row needs all b entries. The closing conjugation waits until after
            // rotate_between below, so that the forward rotation becomes a backward one as well.
            for (int j = 0; j < b; ++j) complex[i][j] = conj(at<a * b>(x, input_index<a, b>(i, j)));
            complex[i] = transform<b, real_order>(complex[i]);
        }
#pragma GCC unroll 16
    for (int j = 0; j < b; ++j) {
        HalfSpectrum<T, a> column;
#pragma GCC unroll 16
        for (int i = 0; i <= a / 2; ++i)
            column[i] = 2 * i % a == 0 ? Split<T>{real[i][j], 0} : conj(rotate_between<a, b>(complex[i][j], i, j));
        const auto values = real_inverse<a>(column);
#pragma GCC unroll 16
        for (int i = 0; i < a; ++i) y[output_index<a, b>(i, j)] = values[i];
    }
    return y;
}

// For odd n. x[j] and x[n-j] meet the same cosine and opposite sines, so their sum goes with the
// cosines alone and their difference with the sines alone. Index 0 of s and d stays unset, as x[0]
// is passed by itself.
template <int n, class T>
inline HalfSpectrum<T, n> odd_real_transform(const Values<T, n>& x)
{
    T s[n / 2 + 1], d[n / 2 + 1];
#pragma GCC unroll 8
    for (int j = 1; j <= n / 2; ++j) {
        s[j] = x[j] + x[n - j];
        d[j] = x[j] - x[n - j];
    }
    HalfSpectrum<T, n> y;
    odd_sums<n, Order{.x0_first = true, .negative_sines = true}>(x[0], s, d, [&y](int k, T re, T im) {
        y[k] = {re, im};
    });
    return y;
}

// Each frequency stands for itself and its conjugate, hence the doubling. x[j] and x[n-j] share
// the cosine sum c and differ only in the sign of the sine sum e, so one pass gives both.
template <int n, class T>
inline Values<T, n> odd_real_inverse(const HalfSpectrum<T, n>& x)
{
    T s[n / 2 + 1], d[n / 2 + 1];
#pragma GCC unroll 8
    for (int k = 1; k <= n / 2; ++k) {
        s[k] = twice(x[k].re);
        d[k] = twice(x[k].im);
    }
    Values<T, n> y;
    odd_sums<n, real_order>(x[0].re, s, d, [&y](int j, T c, T e) {
        y[j] = c - e;
        // Place 0 has no mirror image, and y[n] would lie past the end.
        if (j) y[n - j] = c + e;
    });
    return y;
}

// The values 1, 2, 3, 4 make a = 4 and b = 6, and the result is 10, -2+2i, -2.
template <class T>
inline HalfSpectrum<T, 4> real_transform_4(const Values<T, 4>& x)
{
    const T a = x[0] + x[2], b = x[1] + x[3];
    return {Split<T>{a + b, 0}, {x[0] - x[2], x[3] - x[1]}, {a - b, 0}};
}

// Nothing is divided by 4: the spectrum 10, -2+2i, -2 gives 4, 8, 12, 16, which is four times the
// data 1, 2, 3, 4.
template <class T>
inline Values<T, 4> real_inverse_4(const HalfSpectrum<T, 4>& x)
{
    const T a = x[0].re + x[2].re, b = x[0].re - x[2].re, c = twice(x[1].re), d = twice(x[1].im);
    return {a + c, b - d, a - c, b + d};
}

// Lengths 8 and 16 assign their results one by one. gcc sends a braced list that takes over complex numbers through
// memory: length 8 took five times as long.

template <class T>
inline HalfSpectrum<T, 8> real_transform_8(const Values<T, 8>& x)
{
    // r is √½, the size of both parts of an eighth root of unity. Even frequencies need only the
    // sums x[j] + x[j+4], odd ones only the differences; X[5] and X[7] would be the conjugates of
    // X[3] and X[1].
    constexpr T r = angle(1, 8).cos;
    const T b0 = x[0] - x[4], b1 = x[1] - x[5], b2 = x[2] - x[6], b3 = x[3] - x[7];
    const auto even = real_transform_4<T>({x[0] + x[4], x[1] + x[5], x[2] + x[6], x[3] + x[7]});
    const T u = r * (b1 - b3), v = r * (b1 + b3);
    HalfSpectrum<T, 8> y;
    y[0] = even[0], y[2] = even[1], y[4] = even[2];
    y[1] = {b0 + u, -v - b2}, y[3] = {b0 - u, b2 - v};
    return y;
}

/// The inverse transform of X and conj(X) at odd places alone, of length 8 in steps of 2: what X[k] and X[4-k] give.
template <class T>
inline Values<T, 4> odd_places(Split<T> x, Split<T> y)
{
    // The doubling for the conjugate partner and the factor √½ of the eighth roots are drawn
    // together: 2·√½ = √2.
    constexpr T root2 = 1.4142135623730951;
    const T s = x.re + y.re, d = x.re - y.re, e = x.im - y.im, t = x.im + y.im;
    return {twice(s), root2 * (d - t), -twice(e), -root2 * (d + t)};
}

// Even frequencies repeat after four places and odd ones change their sign there, so four values
// of each kind are enough for all eight.
template <class T>
inline Values<T, 8> real_inverse_8(const HalfSpectrum<T, 8>& x)
{
    const auto even = real_inverse_4<T>({x[0], x[2], x[4]}), odd = odd_places(x[1], x[3]);
    return {even[0] + odd[0], even[1] + odd[1], even[2] + odd[2], even[3] + odd[3],
            even[0] - odd[0], even[1] - odd[1], even[2] - odd[2], even[3] - odd[3]};
}

// Four real rows in steps of 4, then the columns: entry 0 of the rows leads to the frequencies 0,
// 4 and 8, entry 1 to 1, 5, 9 and 13, entry 2 to 2 and 6.
template <class T>
inline HalfSpectrum<T, 16> real_transform_16(const Values<T, 16>& x)
{
    constexpr T r = angle(1, 8).cos;
    HalfSpectrum<T, 4> rows[4];
#pragma GCC unroll 4
    for (int i = 0; i < 4; ++i) rows[i] = real_transform_4<T>({x[i], x[i + 4], x[i + 8], x[i + 12]});
    const auto first = real_transform_4<T>({rows[0][0].re, rows[1][0].re, rows[2][0].re, rows[3][0].re});
    const auto second = transform_4<Split<T>>(
        {rows[0][1], rotate<16>(rows[1][1], 1), rotate<8>(rows[2][1], 1), rotate<16>(rows[3][1], 3)});
    // Entry 2 of each row is real, so its rotation by eighths of a circle costs just the two
    // products u and v.
    const T p = rows[0][2].re, q = rows[2][2].re, u = r * rows[1][2].re, v = r * rows[3][2].re;
    HalfSpectrum<T, 16> y;
    y[0] = first[0], y[4] = first[1], y[8] = first[2];
    // second[2] and second[3] belong to the frequencies 9 and 13; they are kept as conjugates at
    // 16 - 9 = 7 and 16 - 13 = 3.
    y[1] = second[0], y[5] = second[1], y[7] = conj(second[2]), y[3] = conj(second[3]);
    y[2] = {p + (u - v), -(u + v) - q}, y[6] = {p - (u - v), q - (u + v)};
    return y;
}

template <class T>
inline Values<T, 16> real_inverse_16(const HalfSpectrum<T, 16>& x)
{
    constexpr T c = angle(1, 16).cos, s = angle(1, 16).sin, r = angle(1, 8).cos;
    const auto zeroth = real_inverse_4<T>({x[0], x[4], x[8]}), second = odd_places(x[2], x[6]);
    const T g1 = x[1].re + x[7].re, g2 = x[1].re - x[7].re, g3 = x[1].im - x[7].im, g4 = x[1].im + x[7].im;
    const T g5 = x[5].re + x[3].re, g6 = x[5].re - x[3].re, g7 = x[5].im - x[3].im, g8 = x[5].im + x[3].im;
    // odd[j] is the sum of the frequencies 1, 5, 9 and 13 at place j, where X[9] is conj(X[7]) and
    // X[13] is conj(X[3]). The remaining odd frequencies are the conjugates of these four, so
    // twice the real part is the share of them all.
    const Split<T> odd[4] = {{g1 + g5, g3 + g7},
                             {c * (g2 - g8) - s * (g4 + g6), c * (g4 + g6) + s * (g2 - g8)},
                             {r * ((g1 - g5) - (g3 - g7)), r * ((g1 - g5) + (g3 - g7))},
                             {s * (g2 + g8) - c * (g4 - g6), s * (g4 - g6) + c * (g2 + g8)}};
    Values<T, 16> y;
#pragma GCC unroll 4
    // Four places on, the frequencies 1, 5, 9 and 13 each gain the factor i, which turns the real
    // part into minus the imaginary one; eight places on, they change sign. The part in second
    // changes sign after four places, hence q.
    for (int j = 0; j < 4; ++j) {
        const T p = zeroth[j] + second[j], q = zeroth[j] - second[j], a = twice(odd[j].re), b = twice(odd[j].im);
        y[j] = p + a;
        y[j + 4] = q - b;
        y[j + 8] = p - a;
        y[j + 12] = q + b;
    }
    return y;
}

/// Frequencies 4k+1 come from a complex transform of length 8, those of 4k+2 from one of length 4.
template <class T>
inline HalfSpectrum<T, 32> real_transform_32(const Values<T, 32>& x)
{
    constexpr T r = angle(1, 8).cos;
    using Complex = Split<T>;
    HalfSpectrum<T, 32> y;

    // The first step of radix 2 in the transform of length 8: m leads to the frequencies 1, 9, 17,
    // 25 and d to 5, 13, 21, 29.
    Complex m[4], d[4];
#pragma GCC unroll 4
    for (int j = 0; j < 4; ++j) {
        const auto place = [&x](int i) {
            const Complex z{x[i] - x[i + 16], -(x[i + 8] - x[i + 24])};
            return i == 4 ? rotate<8>(z, 1) : rotate<32>(z, i);
        };
        const Complex a = place(j), b = place(j + 4);
        m[j] = a + b;
        d[j] = a - b;
    }
    const auto even = transform_4<Complex>({m[0], m[1], m[2], m[3]});
    // s is d[1] and d[3] turned by 1/8 and 3/8 of a circle, t the same two turned by 3/8 and 9/8.
    // Sharing p1 to p4 keeps this at four products.
    const T p1 = r * (d[1].re + d[3].im), p2 = r * (d[1].im - d[3].re);
    const T p3 = -r * (d[1].re - d[3].im), p4 = -r * (d[3].re + d[1].im);
    const Complex u = d[0] + turn(d[2]), v = d[0] - turn(d[2]), s{p1 + p2, p2 - p1}, t{p3 - p4, p3 + p4};
    y[1] = even[0], y[5] = u + s, y[9] = even[1], y[13] = v + t;
    // The frequencies 17, 21, 25 and 29 lie above 16 and land as conjugates at 15, 11, 7 and 3.
    y[15] = conj(even[2]), y[11] = conj(u - s), y[7] = conj(even[3]), y[3] = conj(v - t);

    T f[8];
    Complex g[4];
#pragma GCC unroll 8
    // Frequencies that are multiples of 4 see only these sums of four. What follows is a real
    // transform of length 8 over f, written out: zeroth gives 0, 8 and 16, h0 to h3 give 4 and 12.
    for (int j = 0; j < 8; ++j) f[j] = (x[j] + x[j + 16]) + (x[j + 8] + x[j + 24]);
#pragma GCC unroll 4
    for (int j = 0; j < 4; ++j)
        g[j] = rotate<16>(
            Complex{(x[j] + x[j + 16]) - (x[j + 8] + x[j + 24]), -((x[j + 4] + x[j + 20]) - (x[j + 12] + x[j + 28]))},
            j);
    const auto second = transform_4<Complex>({g[0], g[1], g[2], g[3]});
    y[2] = second[0], y[10] = second[1], y[14] = conj(second[2]), y[6] = conj(second[3]);

    const auto zeroth = real_transform_4<T>({f[0] + f[4], f[1] + f[5], f[2] + f[6], f[3] + f[7]});
    const T h0 = f[0] - f[4], h1 = r * (f[1] - f[5]), h2 = f[2] - f[6], h3 = r * (f[3] - f[7]);
    y[0] = zeroth[0], y[8] = zeroth[1], y[16] = zeroth[2];
    y[4] = {h0 + (h1 - h3), (-h3 - h1) - h2}, y[12] = {h0 - (h1 - h3), (-h3 - h1) + h2};
    return y;
}

/// One step of radix 4 over the spectrum, then four inverse transforms of length 8.
template <class T>
inline Values<T, 32> real_inverse_32(const HalfSpectrum<T, 32>& x)
{
    constexpr T root2 = 1.4142135623730951;
    using Complex = Split<T>;
    // X[k+16] is conj(X[16-k]), so one pair of inputs gives entry k and its mirror 16-k. Entries 0
    // and 8 stay unset; sum, difference, re and im stand in for them.
    Complex e[16], d[16];  // X[k] ± X[k+16]
#pragma GCC unroll 8
    for (int k = 1; k < 8; ++k) {
        e[k] = x[k] + conj(x[16 - k]);
        d[k] = x[k] - conj(x[16 - k]);
        e[16 - k] = conj(e[k]);
        d[16 - k] = {-d[k].re, d[k].im};
    }
    const T sum = x[0].re + x[16].re, difference = x[0].re - x[16].re, re = twice(x[8].re), im = twice(x[8].im);
    // Turns z forward by k/32 of a circle, the direction of the inverse transform.
    const auto back = [](Complex z, int k) { return conj(rotate<32>(conj(z), k)); };
    const auto plus = [&d](int k) { return d[k] - turn(d[k + 8]); };
    const auto minus = [&d](int k) { return d[k] + turn(d[k + 8]); };
    // Row q yields the places q, q+4, q+8 and so on, and its entry k is turned by k·q/32: in row 3
    // by 3, 6 and 9. Entry 4 comes out real in each row, so its rotation is already worked into
    // the factors 2 and √2.
    const Values<T, 8> rows[4] = {
        real_inverse_8<T>({Complex{sum + re, 0}, e[1] + e[9], e[2] + e[10], e[3] + e[11], {twice(e[4].re), 0}}),
        real_inverse_8<T>({Complex{difference - im, 0},
                           back(plus(1), 1),
                           back(plus(2), 2),
                           back(plus(3), 3),
                           {root2 * (d[4].re - d[4].im), 0}}),
        real_inverse_8<T>({Complex{sum - re, 0},
                           back(e[1] - e[9], 2),
                           conj(rotate<8>(conj(e[2] - e[10]), 1)),
                           back(e[3] - e[11], 6),
                           {-twice(e[4].im), 0}}),
        real_inverse_8<T>({Complex{difference + im, 0},
                           back(minus(1), 3),
                           back(minus(2), 6),
                           back(minus(3), 9),
                           {-root2 * (d[4].re + d[4].im), 0}})};
    Values<T, 32> y;
#pragma GCC unroll 32
    // Place 13, for instance, is element 3 of row 1.
    for (int j = 0; j < 32; ++j) y[j] = rows[j % 4][j / 4];
    return y;
}

// The order of the tests matters: 12 has to be caught before the rule for even lengths, which
// would split it as 2·6. 18 becomes 2·9 and then 9 becomes 3·3, whereas 7 goes straight to the odd
// sums.
template <int n, class T>
inline HalfSpectrum<T, n> real_transform(const Values<T, n>& x)
{
    if constexpr (n == 1)
        return {Split<T>{x[0], 0}};
    else if constexpr (n == 2)
        return {Split<T>{x[0] + x[1], 0}, {x[0] - x[1], 0}};
    else if constexpr (n == 4)
        return real_transform_4(x);
    else if constexpr (n == 8)
        return real_transform_8(x);
    else if constexpr (n == 16)
        return real_transform_16(x);
    else if constexpr (n == 32)
        return real_transform_32(x);
    else if constexpr (n == 12)
        return real_compose<4, 3>(x);
    else if constexpr (n % 2 == 0)
        return real_compose<2, n / 2>(x);
    else if constexpr (n == 9 || n == 15)
        return real_compose<3, n / 3>(x);
    else
        return odd_real_transform<n>(x);
}

// Splits lengths as real_transform does. No branch divides, so a transform followed by its inverse
// returns n·x; for n = 2, (x[0] + x[1]) + (x[0] - x[1]) is 2·x[0].
template <int n, class T>
inline Values<T, n> real_inverse(const HalfSpectrum<T, n>& x)
{
    if constexpr (n == 1)
        return {x[0].re};
    else if constexpr (n == 2)
        return {x[0].re + x[1].re, x[0].re - x[1].re};
    else if constexpr (n == 4)
        return real_inverse_4(x);
    else if constexpr (n == 8)
        return real_inverse_8(x);
    else if constexpr (n == 16)
        return real_inverse_16(x);
    else if constexpr (n == 32)
        return real_inverse_32(x);
    else if constexpr (n == 12)
        return compose_inverse<4, 3>(x);
    else if constexpr (n % 2 == 0)
        return compose_inverse<2, n / 2>(x);
    else if constexpr (n == 9 || n == 15)
        return compose_inverse<3, n / 3>(x);
    else
        return odd_real_inverse<n>(x);
}

}  // namespace zyn::dft
