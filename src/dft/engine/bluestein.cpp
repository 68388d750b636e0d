#include "dft/engine/bluestein.h"

#include <algorithm>

#include "dft/engine/radix.h"

namespace zyn::dft {
namespace {

/// The shortest of these lengths that serves, above 8192 a power of two. Callers count on the workspace that it takes.
Index padded_length(Index n)
{
    for (Index power = 128;; power *= 2)
        for (const int sixteenths : {16, 18, 20, 24, 25}) {
            const Index m = power / 16 * sixteenths;
            if (m >= 2 * n - 1) return m;
            if (power >= 8192) break;
        }
}

/// Instead of a power of two above 8192, 9/16 or 10/16 of it, where that serves and its passes find room in the
/// workspace: 4099 doubles take 0.55 times as long.
template <class T>
Index shortest_length(Index n)
{
    const Index m = padded_length(n), size = sizeof(ComplexOf<T>), room = m * size + PowerOfTwo<T>::work_bytes(m);
    for (const Index shorter : {m / 16 * 9, m / 16 * 10})
        if (shorter >= 2 * n - 1 && 2 * shorter * size < room) return shorter;
    return m;
}

/// The powers of the smallest g that has n - 1 of them, from g^0 on. None unless n is a prime and n - 1 has small
/// factors; with 11 and 13 among them, errors would be a quarter larger than those of the chirp.
Table<Index> powers_modulo(Index n)
{
    Index rest = n - 1;
    for (const int factor : {2, 3, 5, 7})
        while (rest % factor == 0) rest /= factor;
    if (rest > 1) return {};
    for (Index divisor = 2; divisor * divisor <= n; ++divisor)
        if (n % divisor == 0) return {};

    Table<Index> powers;
    powers.reserve(n - 1);
    for (Index g = 2; std::ssize(powers) < n - 1; ++g) {
        powers = {1};
        for (Index power = g; power != 1; power = power * g % n) powers.push_back(power);
    }
    return powers;
}

template <class T>
std::variant<PowerOfTwo<T>, MixedRadix<T>> plan_of_padded(Index m)
{
    if ((m & (m - 1)) == 0) return PowerOfTwo<T>(m);
    return MixedRadix<T>(m, roots_of_unity<T>(m));
}

}  // namespace

template <class T>
Bluestein<T>::Bluestein(Index n, const Table<Complex>& roots)
    : n(n),
      powers(powers_modulo(n)),
      chirp(powers.empty() ? n : 0),
      spectrum(powers.empty() ? shortest_length<T>(n) : n - 1),
      padded(plan_of_padded<T>(spectrum.size()))
{
    const Index m = spectrum.size();
    if (powers.empty())
        for (Index k = 0, square = 0; k < n; ++k) {
            chirp[k] = roots[square];
            square = (square + 2 * k + 1) % (2 * n);
            spectrum[k] = spectrum[k ? m - k : 0] = zyn::conj(chirp[k]);
        }
    else
        for (Index p = 0; p < m; ++p) spectrum[p] = roots[2 * powers[p ? m - p : 0]];
    Table<T> work(work_bytes() / sizeof(T));
    transform_padded(Direction::forward, &spectrum[0].re, work.data());
    if (!powers.empty()) spectrum[0] = {-1, 0};  // the sum of all roots but 1; every result has a share in its error
    for (Complex& value : spectrum) value = (1 / static_cast<T>(m)) * value;
}

/// Callers count on the size that the longer convolution needs.
template <class T>
Index Bluestein<T>::work_bytes() const
{
    const Index m = padded_length(n), bytes = m * sizeof(Complex);
    const bool power_of_two = (m & (m - 1)) == 0;
    return bytes + (power_of_two ? PowerOfTwo<T>::work_bytes(m) : bytes + 64) + 32;
}

template <class T>
void Bluestein<T>::transform_padded(Direction direction, T* data, T* work) const
{
    std::visit([=](const auto& plan) { plan.complex(direction, data, data, work); }, padded);
}

/// get(j) is x[j], put(k, value) takes X[k].
template <class T>
template <class Get, class Put>
void Bluestein<T>::transform(Get get, Put put, T* work) const
{
    if (!powers.empty()) return transform_prime(get, put, work);
    const Index m = spectrum.size();
    Complex* const x = reinterpret_cast<Complex*>(work);
    for (Index j = 0; j < n; ++j) x[j] = get(j) * chirp[j];
    std::fill(x + n, x + m, Complex{});
    transform_padded(Direction::forward, work, work + 2 * m);
    for (Index k = 0; k < m; ++k) x[k] = spectrum[k] * x[k];
    transform_padded(Direction::backward, work, work + 2 * m);
    for (Index k = 0; k < n; ++k) put(k, chirp[k] * x[k]);
}

/// x[0] joins at the frequency 0 of the convolution, and so every result.
template <class T>
template <class Get, class Put>
void Bluestein<T>::transform_prime(Get get, Put put, T* work) const
{
    const Index m = n - 1;
    Complex* const x = reinterpret_cast<Complex*>(work);
    const Complex first = get(0);
    for (Index q = 0; q < m; ++q) x[q] = get(powers[q]);
    transform_padded(Direction::forward, work, work + 2 * m);
    put(0, first + x[0]);
    for (Index k = 0; k < m; ++k) x[k] = spectrum[k] * x[k];
    x[0] = x[0] + first;
    transform_padded(Direction::backward, work, work + 2 * m);
    for (Index p = 0; p < m; ++p) put(powers[p ? m - p : 0], x[p]);
}

/// A backward transform has the same values in reversed order, the first one aside.
template <class T>
template <class Get, class Put>
void Bluestein<T>::transform(Direction direction, Get get, Put put, T* work) const
{
    if (direction == Direction::forward)
        transform(get, put, work);
    else
        transform(
            get, [=, this](Index k, Complex y) { put(k ? n - k : 0, y); }, work);
}

template <class T>
void Bluestein<T>::complex(Direction direction, const T* in, T* out, T* work) const
{
    transform(
        direction,
        [=](Index j) {
            return Complex{in[2 * j], in[2 * j + 1]};
        },
        [=](Index k, Complex y) {
            out[2 * k] = y.re;
            out[2 * k + 1] = y.im;
        },
        work);
}

template <class T>
void Bluestein<T>::split(Direction direction, const T* re, const T* im, T* out_re, T* out_im, T* work) const
{
    transform(
        direction,
        [=](Index j) {
            return Complex{re[j], im[j]};
        },
        [=](Index k, Complex y) {
            out_re[k] = y.re;
            out_im[k] = y.im;
        },
        work);
}

template <class T>
void Bluestein<T>::real(Direction direction, const T* in, T* out, T* work) const
{
    if (direction == Direction::forward)
        transform(
            [=](Index j) {
                return Complex{in[j], 0};
            },
            [=, this](Index k, Complex y) {
                if (k <= n / 2) put_halfcomplex(out, k, Split<T>{y.re, y.im});
            },
            work);
    else  // the forward transform of the conjugate spectrum
        transform(
            [=, this](Index k) {
                const Split<T> x = get_halfcomplex(in, k <= n / 2 ? k : n - k);
                return Complex{x.re, k <= n / 2 ? -x.im : x.im};
            },
            [=](Index j, Complex y) { out[j] = y.re; }, work);
}

template class Bluestein<float>;
template class Bluestein<double>;

}  // namespace zyn::dft
