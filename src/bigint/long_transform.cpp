// A long product as one of polynomials modulo z^m - i, where z stands for the base of the digits: the real parts of its
// coefficients are the lower m digits of the result, the imaginary parts the upper m. They stand in a grid of rows:
//
//   X[k1 + rows·k2] = Σ_j w2^(-j·k2) · w^(j·(1/4 - k1)) · Σ_i w1^(-i·k1) · w1^(i/4) · x[i·columns + j]
//
// with m = rows · columns, w = exp(2πi / m), w1 = w^columns, w2 = w^rows. So the columns are transformed, then the
// rows, and the product of two spectra goes back the same way. Each of these transforms fits a cache.
//
// Digits have a sign and so few bits that no factors can make an error of 3/4; see largest_error. So a number less than
// 1/4 away from a whole one belongs to it, and that is checked.
#include "bigint/long_transform.h"

#include <cmath>
#include <cstring>
#include <numbers>
#include <optional>

#include "base/lanes.h"
#include "bigint/pieces.h"
#include "bigint/plans.h"

namespace zyn::bigint {

namespace {

using dft::Direction;
using dft::Plan;
using Complex = Lanes<double>;

Complex conjugate(Complex a) { return _mm_xor_pd(a, Complex{0, -0.}); }

void transform(const Plan<double>& plan, Direction direction, Complex* x, void* work)
{
    plan.complex(direction, reinterpret_cast<double*>(x), reinterpret_cast<double*>(x), work);
}

/// exp(i·angle·k) for k < n: a few from sine and cosine, the others as products of these
void powers(Complex* w, long double angle, Index n)
{
    w[0] = Complex{1, 0};
    for (Index at = 1, step = 1; at < n; at += step) {
        if (at == 8 * step) step = at;
        const double turn = static_cast<double>(angle * at);
        const Complex far = {std::cos(turn), std::sin(turn)};
        for (Index k = 0; k < std::min(step, n - at); ++k) w[at + k] = complex_product(far, w[k]);
    }
}

/// How far from a whole number rounding may take a digit of the result: a small part of the product of the factors'
/// norms, which have m digits on average, none above 2^(bits - 1). In units of 2^-53, this part grows by 4 for each
/// doubling of m in each of three transforms (a sum adds 1, a product √5, a rounded root 0.7) and by 100 through the
/// powers of w. Factors whose digits all are the largest come to 0.03.
double largest_error(Index m, int bits) { return (100 + 12 * std::log2(m)) * std::ldexp(m, 2 * (bits - 1) - 53); }

/// The digits of a number: `bits` bits with a sign, and one more where the bit below them is set.
class Digits {
public:
    /// room: n + 2 limbs
    Digits(const Limb* u, Index n, int bits, Limb* room) : limbs(room), count(64 * n / bits + 1), bits(bits)
    {
        std::copy_n(u, n, room + 1);
        room[0] = room[n + 1] = 0;
    }
    double operator[](Index k) const
    {
        if (k >= count) return 0;
        const std::uint64_t below = 63 + k * bits;
        std::int64_t window;
        std::memcpy(&window, reinterpret_cast<const char*>(limbs) + below / 8, sizeof window);
        const int spare = 63 - bits;
        return static_cast<double>(((window << (spare - below % 8) >> spare) + 1) >> 1);
    }

private:
    const Limb* limbs;
    Index count;
    int bits;
};

/// Makes limbs of digits, which come in pairs.
struct Writer {
    Limb *r, *end;
    int bits;  // of a pair
    std::int64_t carry = 0;
    Limb limb = 0;
    int filled = 0;

    void put(std::int64_t pair)
    {
        carry += pair;
        const Limb low = carry & ((Limb(1) << bits) - 1);
        carry >>= bits;
        limb |= low << filled;
        filled += bits;
        if (filled < 64) return;
        filled -= 64;
        if (r < end) *r++ = limb;
        limb = low >> (bits - filled);
    }
};

class Grid {
public:
    /// The smallest grid for products of so many limbs
    explicit Grid(Index limbs)
    {
        Index least;
        do least = 32 * limbs / --bits + 1;
        while (largest_error(least, bits) >= 0.75);
        const Index first = fast_length(static_cast<Index>(2 * std::sqrt(least)));
        for (Index n = first; n < 2 * first; n = fast_length(n + 1))
            if (const Index other = fast_length((least + n - 1) / n); size() == 0 || other * n < size())
                rows = other, columns = n;
        column_plan = plan_for(dft::Data::complex, rows);
        row_plan = plan_for(dft::Data::complex, columns);
        if (!column_plan || !row_plan) return;
        work.emplace(std::max(column_plan->work_bytes(), row_plan->work_bytes()));
        tables.emplace((columns + rows + strip * space()) * sizeof(Complex));
        if (!*this) return;
        row_powers = static_cast<Complex*>(tables->get());
        column_powers = row_powers + columns;
        lines = column_powers + rows;
        powers(column_powers, std::numbers::pi_v<long double> / 2 / rows, rows);
    }
    explicit operator bool() const { return work && *work && *tables; }
    Index size() const { return rows * columns; }

    /// x := the digits of u, their columns transformed. room: n + 2 limbs
    void cut(Complex* x, const Limb* u, Index n, Limb* room) const
    {
        const Digits digits(u, n, bits, room);
        transform_columns(Direction::forward, x, [=, m = size(), w = column_powers](Index i, Index k) {
            return complex_product(Complex{digits[k], digits[k + m]}, w[i]);
        });
    }

    /// x := x y, row by row
    void multiply(Complex* x, Complex* y, bool y_is_ready) const
    {
        for (Index i = 0; i < rows; ++i, x += columns, y += columns) {
            // A turn more or less only moves the spectrum of the row.
            const Index centred = 2 * i > rows ? i - rows : i;
            powers(row_powers, std::numbers::pi_v<long double> / 2 * (1 - 4 * centred) / size(), columns);
            const auto forward = [this](Complex* row) {
#pragma GCC unroll 4
                for (Index j = 0; j < columns; ++j) row[j] = complex_product(row_powers[j], row[j]);
                transform(*row_plan, Direction::forward, row, work->get());
            };
            forward(x);
            if (!y_is_ready) forward(y);
#pragma GCC unroll 4
            for (Index j = 0; j < columns; ++j) x[j] = complex_product(x[j], y[j]);
            transform(*row_plan, Direction::backward, x, work->get());
#pragma GCC unroll 4
            for (Index j = 0; j < columns; ++j) x[j] = complex_product(conjugate(row_powers[j]), x[j]);
        }
    }

    /// r := the number that x has become. False if a digit is far from a whole number.
    bool join(Limb* r, Index n, Complex* x) const
    {
        transform_columns(Direction::backward, x, [=](Index, Index k) { return x[k]; });
        using Whole = Lanes<std::int64_t>;
        const Complex to_whole = fill(0x1.8p52);  // whoever adds it has the rounded number in the lowest bits
        const Index middle = size() * bits / 64;
        Writer lower{r, r + middle, 2 * bits}, upper{r + middle, r + n, 2 * bits};
        Complex farthest = {};
        for (Index i = 0; i < rows; ++i) {
            const Complex back = fill(1 / static_cast<double>(size())) * conjugate(column_powers[i]);
            for (Index j = 0; j < columns; j += 2, x += 2) {
                Whole pair = {};
#pragma GCC unroll 2
                for (int k = 1; k >= 0; --k) {
                    const Complex digits = complex_product(back, x[k]), rounded = digits + to_whole;
                    const Complex error = digits - (rounded - to_whole);
                    farthest = _mm_max_pd(farthest, error * error);
                    pair = (pair << bits) + std::bit_cast<Whole>(rounded) - std::bit_cast<Whole>(to_whole);
                }
                lower.put(pair[0]);
                upper.put(pair[1]);
            }
        }
        if (upper.r < upper.end) *upper.r = upper.limb;
        if (lower.carry < 0)
            subtract(r + middle, r + middle, n - middle, -lower.carry);
        else
            add(r + middle, r + middle, n - middle, lower.carry);
        return std::max(farthest[0], farthest[1]) < 0.25 * 0.25;
    }

private:
    static constexpr Index strip = 16;        // columns that are transformed together
    Index space() const { return rows + 4; }  // between them: no power of two

    /// load(i, k) is what stands in row i, at place k of the grid.
    template <class Load>
    void transform_columns(Direction direction, Complex* x, Load load) const
    {
        for (Index at = 0; at < columns; at += strip) {
            for (Index i = 0; i < rows; ++i)
                for (Index j = 0; j < strip; ++j) lines[j * space() + i] = load(i, i * columns + at + j);
            for (Index j = 0; j < strip; ++j) transform(*column_plan, direction, lines + j * space(), work->get());
            for (Index i = 0; i < rows; ++i)
#pragma GCC unroll 16
                for (Index j = 0; j < strip; ++j) x[i * columns + at + j] = lines[j * space() + i];
        }
    }

    int bits = 17;
    Index rows = 0, columns = 0;
    const Plan<double>*column_plan, *row_plan;
    Complex *row_powers, *column_powers, *lines;
    std::optional<WorkBuffer> work, tables;
};

}  // namespace

bool multiply_by_short_transforms(Limb* r, const Limb* u, Index un, const Limb* v, Index vn)
{
    // These pieces take the least time.
    const Index pieces = std::max(std::lround(std::sqrt(0.5 * un / vn)), 1L), piece = (un + pieces - 1) / pieces;
    const Grid grid(piece + vn);
    return grid && multiply_pieces(grid, r, u, un, piece, v, vn);
}

}  // namespace zyn::bigint
