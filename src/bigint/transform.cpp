// The factors' digits are the coefficients of two polynomials in z, which stands for the base. Their product is formed
// modulo z^m - i: the real parts of its coefficients are the lower m digits of the result, the imaginary parts the
// upper m. They stand in a grid of rows:
//
//   X[k1 + rows·k2] = Σ_j w2^(-j·k2) · w^(j·(1/4 - k1)) · Σ_i w1^(-i·k1) · w1^(i/4) · x[i·columns + j]
//
// with m = rows · columns, w = exp(2πi / m), w1 = w^columns, w2 = w^rows. So the columns are transformed, then the
// rows, and the product of two spectra goes back the same way. Each of these transforms fits a cache. Shorter products
// are a single column.
#include "bigint/transform.h"

#include <xmmintrin.h>

#include <bit>
#include <cfenv>
#include <cmath>
#include <limits>
#include <numbers>

#include "bigint/digits.h"
#include "bigint/lines.h"
#include "serv/work_buffer.h"

namespace zyn::bigint {

namespace {

using dft::Direction;
using Complex = Lanes<double>;

constexpr Index longest_column = 1 << 17;  // of a single one: as a grid it takes a third more time

/// How far rounding may take the digits of a product from their true values: a bound for all factors, from the product
/// of their norms. In units of 2^-53 a sum adds 1 and a product with a root of unity about 4, the root's own error
/// included. Counted pass by pass, that stays below 3 for each doubling of m in each of three transforms and 23 for the
/// rest; a grid turns its rows for another 20. The worst factors found come to a fourteenth of it.
double largest_error(Index m, double norms)
{
    return (9 * std::log2(m) + (m > longest_column ? 43 : 23)) * 0x1p-53 * norms;
}

/// It stays below 1 - near. So a digit less than `near` away from a whole number belongs to it, and that is checked.
constexpr double near = 1. / 16;

/// Half as many as the digits of a product
Index coefficients(Index limbs, int bits) { return (32 * limbs + bits - 1) / bits; }

Complex conjugate(Complex a) { return turn_signs(a, Complex{0, -0.}); }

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

class Grid {
public:
    /// The smallest one for products of so many limbs, with room for the spectra of one or two factors
    Grid(Index limbs, int bits, int factors) : bits(bits)
    {
        const Index least = coefficients(limbs, bits);
        if (least <= longest_column) {
            rows = fast_length(least);
        } else {
            const Index first = fast_length(static_cast<Index>(2 * std::sqrt(least)));
            for (Index n = first; n < 2 * first; n = fast_length(n + 1))
                if (const Index other = fast_length((least + n - 1) / n); rows == 0 || other * n < size())
                    rows = other, columns = n;
        }
        column = line_of(rows);
        row = is_column() ? column : line_of(columns);
        if (!column || !row) return;
        const Index nearby = is_column() ? 0 : columns + strip * space();
        memory = WorkBuffer((factors * size() + nearby) * sizeof(Complex) +
                            std::max(column->plan->work_bytes(), row->plan->work_bytes()));
        if (!memory) return;
        spectra = static_cast<Complex*>(memory.get());
        row_powers = spectra + factors * size();
        lines = row_powers + columns;
        work = row_powers + nearby;
    }
    explicit operator bool() const { return static_cast<bool>(memory); }
    Index size() const { return rows * columns; }
    Complex* spectrum(int factor) const { return spectra + factor * size(); }

    /// x := the digits of u, their columns transformed. Gives back the sum of their squares. room: n + 2 limbs
    double cut(Complex* x, const Limb* u, Index n, Limb* room) const
    {
        return with_bits(bits, [=, this](auto bits) {
            const DigitReader digits(u, n, bits, room);
            return transform_columns(
                Direction::forward, x, [=, m = size(), turn = column->quarter_turn.data()](Index i, Index k) {
                    return complex_product(Complex{digits.get(k, bits), digits.get(k + m, bits)}, turn[i]);
                });
        });
    }

    /// x := x y, row by row
    void multiply(Complex* x, Complex* y, bool y_is_ready) const
    {
        if (is_column()) {
            for (Index i = 0; i < rows; ++i) x[i] = complex_product(x[i], y[i]);
            return;
        }
        for (Index i = 0; i < rows; ++i, x += columns, y += columns) {
            // A turn more or less only moves the spectrum of the row.
            const Index centred = 2 * i > rows ? i - rows : i;
            powers(row_powers, std::numbers::pi_v<long double> / 2 * (1 - 4 * centred) / size(), columns);
            const auto forward = [this](Complex* z) {
#pragma GCC unroll 4
                for (Index j = 0; j < columns; ++j) z[j] = complex_product(row_powers[j], z[j]);
                transform(*row, Direction::forward, z);
            };
            forward(x);
            if (!y_is_ready) forward(y);
#pragma GCC unroll 4
            for (Index j = 0; j < columns; ++j) x[j] = complex_product(x[j], y[j]);
            transform(*row, Direction::backward, x);
#pragma GCC unroll 4
            for (Index j = 0; j < columns; ++j) x[j] = complex_product(conjugate(row_powers[j]), x[j]);
        }
    }

    /// r := the number that x has become. False if a digit is far from a whole number.
    bool join(Limb* r, Index n, Complex* x) const
    {
        if (is_column())
            transform(*column, Direction::backward, x);
        else
            transform_columns(Direction::backward, x, [=](Index, Index k) { return x[k]; });
        return with_bits(bits, [=, this](auto bits) { return write(r, n, x, bits); });
    }

private:
    static constexpr Index strip = 16;        // columns that are transformed together
    Index space() const { return rows + 4; }  // between them: no power of two
    bool is_column() const { return columns == 1; }

    void transform(const Line& line, Direction direction, Complex* x) const
    {
        line.plan->complex(direction, reinterpret_cast<double*>(x), reinterpret_cast<double*>(x), work);
    }

    /// load(i, k) is what stands in row i, at place k of the grid. Gives back the sum of the squares.
    template <class Load>
    double transform_columns(Direction direction, Complex* x, Load load) const
    {
        Complex squares = {};
        const auto copy = [&](Complex* to, Complex value) {
            squares += value * value;
            *to = value;
        };
        if (is_column()) {
#pragma GCC unroll 4
            for (Index i = 0; i < rows; ++i) copy(x + i, load(i, i));
            transform(*column, direction, x);
            return total(squares);
        }
        for (Index at = 0; at < columns; at += strip) {
            for (Index i = 0; i < rows; ++i)
                for (Index j = 0; j < strip; ++j) copy(lines + j * space() + i, load(i, i * columns + at + j));
            for (Index j = 0; j < strip; ++j) transform(*column, direction, lines + j * space());
            for (Index i = 0; i < rows; ++i)
#pragma GCC unroll 16
                for (Index j = 0; j < strip; ++j) x[i * columns + at + j] = lines[j * space() + i];
        }
        return total(squares);
    }

    /// Not inline: the loop needs all registers.
    template <class Bits>
    [[gnu::noinline]] bool write(Limb* r, Index n, const Complex* x, Bits bits) const
    {
        using Whole = Lanes<std::int64_t>;
        const Complex to_whole = fill(0x1.8p52);  // whoever adds it has the rounded number in the lowest bits
        const Complex scale = fill(1 / static_cast<double>(size()));
        const Index middle = std::min(size() * bits / 64, n);  // the last piece may be short
        DigitWriter lower{r, r + middle}, upper{r + middle, r + n};
        Complex farthest = {};
        const Index run = is_column() ? rows : columns, step = is_column() ? 1 : 0;
        for (Index i = 0; i < size() / run; ++i, x += run) {
            const Complex* turn = column->quarter_turn.data() + i;
            for (Index j = 0; j < run; j += 2) {
                Whole pair = {};
#pragma GCC unroll 2
                for (Index k = j + 1; k >= j; --k) {
                    const Complex digits = scale * complex_product(conjugate(turn[step * k]), x[k]);
                    const Complex rounded = digits + to_whole, error = digits - (rounded - to_whole);
                    farthest = _mm_max_pd(farthest, error * error);
                    pair <<= static_cast<int>(bits);
                    pair += std::bit_cast<Whole>(rounded) - std::bit_cast<Whole>(to_whole);
                }
                lower.put(pair[0], 2 * bits);
                upper.put(pair[1], 2 * bits);
            }
        }
        for (Limb* at = r + middle; at < r + n; ++at) {  // to the end: the time must not tell how far it goes
            const Wide sum = static_cast<Wide>(lower.carry) + *at;
            *at = static_cast<Limb>(sum);
            lower.carry = static_cast<std::int64_t>(sum >> 64);
        }
        return std::max(farthest[0], farthest[1]) < near * near;
    }

    int bits;
    Index rows = 0, columns = 1;
    const Line *column, *row;
    WorkBuffer memory;
    Complex *spectra, *row_powers, *lines, *work;
};

/// False without memory, or where digits of so many bits are not exact enough.
bool multiply_digits(int bits, Limb* r, const Limb* u, Index un, Index piece, const Limb* v, Index vn)
{
    const bool is_square = u == v && un == vn;
    const Grid grid(piece + vn, bits, is_square ? 1 : 2);
    const WorkLimbs overlap(piece < un ? vn : 0, std::nothrow);
    if (!grid || !overlap) return false;
    Complex *const x = grid.spectrum(0), *const y = grid.spectrum(is_square ? 0 : 1);
    const double squares = is_square ? 0 : grid.cut(y, v, vn, r);
    for (Index at = 0; at < un; at += piece) {
        const Index n = std::min(piece, un - at);
        if (at > 0) std::copy_n(r + at, vn, +overlap);
        const double others = grid.cut(x, u + at, n, r + at);
        if (largest_error(grid.size(), is_square ? others : std::sqrt(squares * others)) >= 1 - near) return false;
        grid.multiply(x, y, is_square || at > 0);
        if (!grid.join(r + at, n + vn, x)) return false;
        if (at > 0) add(r + at, r + at, n + vn, overlap, vn);
    }
    return true;
}

/// In how many pieces u takes the least time: each needs two transforms, and v one for all of them.
Index pieces_of(Index un, Index vn)
{
    Index best = 1, least = std::numeric_limits<Index>::max();
    for (Index m = fast_length(4 * vn), pieces = 0; pieces != 1; m = fast_length(m + 1)) {
        pieces = (un - 1) / (m / 2 - vn) + 1;
        const Index time =
            (2 * pieces + 1) * m * std::bit_width(static_cast<std::uint64_t>(m - 1)) * (m > longest_column ? 4 : 3);
        if (time <= least) best = pieces, least = time;
    }
    return best;
}

}  // namespace

bool multiply_by_transform(Limb* r, const Limb* u, Index un, const Limb* v, Index vn)
{
    // Halves are faster up to 139 by 139, 140 by 97, 300 by 70 or 1000 by 54 limbs.
    if (un < 140 || vn < 48 + 7000 / un) return false;
    const Index pieces = pieces_of(un, vn), piece = (un + pieces - 1) / pieces;
    // The square of a digit is 4^bits / 12 on average. Where it is more, up to three times that, a bit less will do.
    int bits = 16;
    const auto error = [&](Index m) { return largest_error(m, std::ldexp(m / 12., 2 * bits)); };
    while (error(coefficients(piece + vn, bits)) > 0.98 * (1 - near)) --bits;
    // The bound on errors holds for rounding to the nearest, which the caller may have turned off, perhaps for the
    // vector unit alone: fesetround sets both units, fegetround reads only the older one.
    const int rounding = std::fegetround();
    const unsigned vector_rounding = _MM_GET_ROUNDING_MODE();
    std::fesetround(FE_TONEAREST);
    const bool done =
        multiply_digits(bits, r, u, un, piece, v, vn) || multiply_digits(bits - 1, r, u, un, piece, v, vn);
    std::fesetround(rounding);
    _MM_SET_ROUNDING_MODE(vector_rounding);
    return done;
}

}  // namespace zyn::bigint
