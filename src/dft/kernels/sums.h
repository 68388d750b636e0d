// Cosine and sine sums of short sequences, as networks:
//
//   C[k] = Σ x[j] · cos(2πjk / n)      X[k]   = C[k] - i·S[k]
//   S[k] = Σ x[j] · sin(2πjk / n)      X[n-k] = C[k] + i·S[k]
//
// All coefficients are real, whatever the x are: complex values go through as two real ones side by side, and i enters
// once for each pair of results, behind the network.
#pragma once

#include "dft/kernels/constants.h"
#include "dft/kernels/network.h"

namespace zyn::dft::network {

/// C[k] and S[k] for k = 0 to n/2.
class Sums {
public:
    explicit constexpr Sums(int n) : n(n), c(n / 2 + 1), s(n / 2 + 1) {}

    /// For any k from 0 on.
    constexpr Value cosine(int k) const { return c[folded(k)]; }
    constexpr Value sine(int k) const { return is_mirrored(k) ? -s[folded(k)] : s[folded(k)]; }
    constexpr void put(int k, Value cosine, Value sine)
    {
        c[folded(k)] = cosine;
        s[folded(k)] = is_mirrored(k) ? -sine : sine;
    }
    /// C[0], C[1], …, S[0], S[1], …
    constexpr Values all() const
    {
        Values both = c;
        both.insert(both.end(), s.begin(), s.end());
        return both;
    }

private:
    constexpr bool is_mirrored(int k) const { return 2 * (k % n) > n; }
    constexpr int folded(int k) const { return is_mirrored(k) ? n - k % n : k % n; }

    int n;
    Values c, s;
};

constexpr Sums sums(const Values& x);

/// Small odd primes, by sums and differences of the values that mirror each other.
constexpr Sums by_mirror_pairs(const Values& x)
{
    const int n = static_cast<int>(x.size()), h = n / 2;
    Values sum(h + 1), difference(h + 1);
    Value all;
    for (int j = 1; j <= h; ++j) {
        sum[j] = x[j] + x[n - j];
        difference[j] = x[j] - x[n - j];
        all = all + sum[j];
    }
    Values c(h + 1, x[0]), s(h + 1);
    for (int k = 1; k <= h; ++k)
        for (int j = 1; j <= h; ++j) s[k] = s[k] + double(sine(j * k, n)) * difference[j];
    if (n > 5) {
        for (int k = 1; k <= h; ++k)
            for (int j = 1; j <= h; ++j) c[k] = c[k] + double(cosine(j * k, n)) * sum[j];
    } else {
        const Value mean = x[0] - 1.0 / (n - 1) * all;
        const Value apart = n == 5 ? 0.5590169943749475 * (sum[1] - sum[2]) : Value{};  // √5 / 4
        c[1] = mean + apart;
        c[h] = mean - apart;
    }
    Sums y(n);
    y.put(0, x[0] + all, {});
    for (int k = 1; k <= h; ++k) y.put(k, c[k], s[k]);
    return y;
}

/// n = a·b without common factors: b rows of length a, then columns of length b, and no rotations between them.
constexpr Sums by_coprime_factors(const Values& x, int a)
{
    const int n = static_cast<int>(x.size()), b = n / a;
    std::vector<Sums> rows;
    for (int j = 0; j < b; ++j) {
        Values row;
        for (int i = 0; i < a; ++i) row.push_back(x[(b * i + a * j) % n]);
        rows.push_back(sums(row));
    }
    Sums y(n);
    for (int i = 0; 2 * i <= a; ++i) {
        Values c, s;
        for (const Sums& row : rows) {
            c.push_back(row.cosine(i));
            s.push_back(row.sine(i));
        }
        const Sums p = sums(c), q = sums(s);
        for (int k = 0; 2 * k <= n; ++k)
            if (k % a == i)
                y.put(k, p.cosine(k) - q.sine(k), p.sine(k) + q.cosine(k));
            else if (k % a == a - i)
                y.put(k, p.cosine(k) + q.sine(k), p.sine(k) - q.cosine(k));
    }
    return y;
}

/// The sums of one sequence shifted by j places. The two products by √½ are formed first.
constexpr std::pair<Value, Value> rotate(Value c, Value s, int jk, int n)
{
    const double u = stored_cosine(jk, n), v = stored_sine(jk, n);
    if (u == v) {
        c = u * c;
        s = u * s;
        return {c - s, s + c};
    }
    return {u * c - v * s, v * c + u * s};
}

/// n = a·b, a power of a prime: b rows of length a, rotations, then columns of length b.
constexpr Sums by_equal_factors(const Values& x, int a)
{
    const int n = static_cast<int>(x.size()), b = n / a;
    std::vector<Sums> rows;
    Values first;
    for (int j = 0; j < b; ++j) {
        Values row;
        for (int i = 0; i < a; ++i) row.push_back(x[j + b * i]);
        rows.push_back(sums(row));
        first.push_back(rows[j].cosine(0));
    }
    Sums y(n);
    const Sums zeroth = sums(first);
    for (int k = 0; 2 * k <= b; ++k) y.put(a * k, zeroth.cosine(k), zeroth.sine(k));
    for (int i = 1; 2 * i < a; ++i) {
        Values c, s;
        for (int j = 0; j < b; ++j) {
            const auto [cosine, sine] = rotate(rows[j].cosine(i), rows[j].sine(i), j * i, n);
            c.push_back(cosine);
            s.push_back(sine);
        }
        const Sums p = sums(c), q = sums(s);
        for (int k = 0; k < b; ++k) y.put(i + a * k, p.cosine(k) - q.sine(k), p.sine(k) + q.cosine(k));
    }
    if (a % 2) return y;
    // The middle column has no sine sums. Rotated by eighths of the circle, its values are sums already.
    const auto middle = [&](int j) { return rows[j].cosine(a / 2); };
    if (b == 2) {
        y.put(a / 2, middle(0), middle(1));
    } else {
        const auto [c, s] = rotate(middle(1), middle(3), 1, 8);
        y.put(a / 2, middle(0) + c, middle(2) + s);
        y.put(n - a / 2 - a, middle(0) - c, middle(2) - s);
    }
    return y;
}

/// Primes from 13 on, by Rader's way. In the order of the powers of a generator g the sums of length n are cyclic
/// convolutions of length n-1: one of the x with cosines, one with sines. Cosines repeat after half the length, sines
/// return with the other sign, so of the spectrum one needs the even frequencies, the other the odd ones.
constexpr Sums by_convolution(const Values& x)
{
    const int n = static_cast<int>(x.size()), length = n - 1, h = length / 2;
    std::vector<int> power;
    for (int g = 2; static_cast<int>(power.size()) < length; ++g)
        for (power = {1}; power.back() * g % n != 1;) power.push_back(power.back() * g % n);

    Values ordered;
    for (int at : power) ordered.push_back(x[at]);
    const Sums spectrum = sums(ordered);
    Sums y(n);
    y.put(0, x[0] + spectrum.cosine(0), {});

    // The products with the kernels' spectra, halved where the way back doubles them. x[0] joins at frequency 0.
    Values product[2] = {{x[0] - 1.0 / length * spectrum.cosine(0)}, {}}, sine_product[2];
    for (int k = 1; k <= h; ++k) {
        const bool odd = k % 2;
        long double re = 0, im = 0;
        for (int j = 0; j < length; ++j) {
            const int at = power[(length - j) % length];
            const long double kernel = odd ? sine(at, n) : cosine(at, n);
            re += kernel * cosine(j * k, length) / h;
            im -= kernel * sine(j * k, length) / h;
        }
        const Value c = spectrum.cosine(k), s = spectrum.sine(k);
        if (k == h) {
            product[odd].push_back(double(re / 2) * c);
        } else {
            product[odd].push_back(double(re) * c + double(im) * s);
            sine_product[odd].push_back(double(re) * s - double(im) * c);
        }
    }
    // The even or the odd frequencies of a sequence followed by itself or by its negative.
    const auto half = [&](int odd) {
        return [=](const Values& v) {
            Values twice = v;
            for (Value value : v) twice.push_back(odd ? -value : value);
            const Sums all = sums(twice);
            Values result;
            for (int k = odd; k <= h; k += 2) result.push_back(all.cosine(k));
            for (int k = 2 - odd; k < h; k += 2) result.push_back(all.sine(k));
            for (Value& value : result) value.sign /= 2;
            return result;
        };
    };
    for (int odd : {0, 1}) product[odd].insert(product[odd].end(), sine_product[odd].begin(), sine_product[odd].end());
    const Values c = transposed(h, half(0), product[0]), s = transposed(h, half(1), product[1]);
    for (int j = 0; j < h; ++j) y.put(power[(length - j) % length], c[j], s[j]);
    return y;
}

constexpr Sums sums(const Values& x)
{
    const int n = static_cast<int>(x.size());
    bool any = false;
    for (const Value& value : x) any |= value.sign != 0;
    if (!any || n < 3) {
        Sums y(n);
        if (n == 1) y.put(0, x[0], {});
        if (n == 2) {
            y.put(0, x[0] + x[1], {});
            y.put(1, x[0] - x[1], {});
        }
        return y;
    }
    int prime = 2, power = 1;
    while (n % prime) ++prime;
    while (n % (power * prime) == 0) power *= prime;
    if (power < n) return by_coprime_factors(x, power);
    if (prime < n) return by_equal_factors(x, prime > 2 ? prime : n == 4 ? 2 : n / 4);
    if (n < 13) return by_mirror_pairs(x);
    return by_convolution(x);
}

}  // namespace zyn::dft::network
