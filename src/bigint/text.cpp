// Numbers as text.
//
// Long numbers are cut at a power of the base into an upper and a lower half, and these alike, down to lengths where it
// is as fast to go limb by limb. In bases that are powers of two the digits are the bits themselves.
#include <cmath>
#include <cstdio>
#include <cstring>
#include <limits>
#include <vector>

#include "base/export.h"
#include "bigint/divide.h"
#include "bigint/quotient.h"

namespace zyn::bigint {

namespace {

constexpr char capitals[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";

/// No base is as large as what a character gives that is no digit.
int digit_value(char c)
{
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'A' && c <= 'Z') return c - 'A' + 10;
    if (c >= 'a' && c <= 'z') return c - 'a' + 10;
    return std::numeric_limits<int>::max();
}

struct Base {
    Limb base;
    int bits = 0;      // of a digit, in bases that are powers of two
    Index digits = 0;  // as many as fit a limb
    Limb power = 1;    // base^digits

    explicit Base(Limb base) : base(base)
    {
        if (std::has_single_bit(base)) bits = std::countr_zero(base);
        for (; digits < 64 && power <= ~Limb(0) / base; ++digits) power *= base;
    }
};

/// Numbers of so many limbs are converted limb by limb.
constexpr Index short_limbs = 16;

/// Powers of the base, each one the square of the one before.
class Powers {
public:
    const Base& base;

    /// As many as `enough(power, its digits)` asks for
    template <class Enough>
    Powers(const Base& base, Enough enough) : base(base)
    {
        Integer power(1);
        for (Index i = 0; i < short_limbs; ++i) multiply(power, power, base.power);
        powers.push_back(std::move(power));
        while (!enough(powers.back(), digits(count() - 1))) powers.push_back(powers.back() * powers.back());
    }
    int count() const { return static_cast<int>(powers.size()); }
    const Integer& operator[](int i) const { return powers[i]; }
    Index digits(int i) const { return short_limbs * base.digits << i; }

private:
    std::vector<Integer> powers;
};

/// Writes the digits of |a| that end at `end`, with zeros before them up to `width`. Gives back where they begin.
char* write_short(char* end, const Number& a, const Base& base, Index width)
{
    char* const widest = end - width;
    const WorkLimbs rest(a.size);
    std::copy_n(a.limbs, a.size, +rest);
    for (Index n = a.size; n > 0; n = trimmed(rest, n)) {
        Limb chunk = divide_by_limb(rest, rest, n, base.power);
        const bool last = trimmed(rest, n) == 0;
        for (Index i = 0; last ? chunk != 0 : i < base.digits; ++i, chunk /= base.base)
            *--end = capitals[chunk % base.base];
    }
    while (end > widest) *--end = '0';
    return end;
}

/// The same, cut at one of the first `count` powers
char* write(char* end, const Number& a, const Powers& powers, int count, Index width)
{
    while (count > 0 && a.magnitude() < powers[count - 1]) --count;
    if (count == 0) return write_short(end, a, powers.base, width);
    const int at = count - 1;
    Integer upper, lower;
    divide(&upper, &lower, a, powers[at]);
    end = write(end, lower, powers, at, powers.digits(at));
    return write(end, upper, powers, count, std::max<Index>(width - powers.digits(at), 0));
}

char* write_bits(char* end, const Number& a, int bits)
{
    const Limb mask = (Limb(1) << bits) - 1;
    for (Index at = 0, all = a.bits(); at < all; at += bits) {
        const Index i = at / 64;
        const Wide two = a.limbs[i] | (i + 1 < a.size ? static_cast<Wide>(a.limbs[i + 1]) << 64 : 0);
        *--end = capitals[static_cast<Limb>(two >> at % 64) & mask];
    }
    return end;
}

char* write(char* end, const Number& a, const Base& base)
{
    if (a == 0) return write_short(end, a, base, 1);
    if (base.bits > 0) return write_bits(end, a, base.bits);
    if (a.size <= short_limbs) return write_short(end, a, base, 0);
    const Powers powers(base, [&](const Integer& power, Index) { return 2 * Number(power).bits() > a.bits(); });
    return write(end, a, powers, powers.count(), 0);
}

Integer read_short(const char* digits, Index count, const Base& base)
{
    Integer value;
    for (Index i = 0; i < count;) {
        // The first limb takes what the others leave.
        const Index end = i + (count - i - 1) % base.digits + 1;
        Limb chunk = 0;
        for (; i < end; ++i) chunk = chunk * base.base + digit_value(digits[i]);
        multiply(value, value, base.power);
        add(value, value, chunk);
    }
    return value;
}

Integer read(const char* digits, Index count, const Powers& powers, int powers_left)
{
    while (powers_left > 0 && powers.digits(powers_left - 1) >= count) --powers_left;
    if (powers_left == 0) return read_short(digits, count, powers.base);
    const int at = powers_left - 1;
    const Index upper = count - powers.digits(at);
    return read(digits, upper, powers, powers_left) * powers[at] + read(digits + upper, powers.digits(at), powers, at);
}

Integer read_bits(const char* digits, Index count, int bits)
{
    const Index n = (count * bits + 63) / 64 + 1;  // the last digit may reach into one more
    Integer value(Room{n});
    for (Index k = 0; k < count; ++k) {
        const Index at = k * bits;
        const Wide digit = static_cast<Wide>(digit_value(digits[count - 1 - k])) << at % 64;
        value.limbs[at / 64] |= static_cast<Limb>(digit);
        value.limbs[at / 64 + 1] |= static_cast<Limb>(digit >> 64);
    }
    value.size = static_cast<std::int32_t>(trimmed(value.limbs, n));
    return value;
}

Integer read(const char* digits, Index count, const Base& base)
{
    if (base.bits > 0) return read_bits(digits, count, base.bits);
    if (count <= short_limbs * base.digits) return read_short(digits, count, base);
    const Powers powers(base, [&](const Integer&, Index digits) { return 2 * digits >= count; });
    return read(digits, count, powers, powers.count());
}

/// Digits of |a|, or one more than that
std::uint64_t digits_of(const Number& a, int base)
{
    if (a == 0) return 1;
    if ((base & (base - 1)) == 0) {
        const int each = std::countr_zero(static_cast<unsigned>(base));
        return (a.bits() + each - 1) / each;
    }
    // Rounded up: the product may fall below a whole number that it reaches.
    return static_cast<std::uint64_t>(a.bits() * std::log(2.0) / std::log(base) * (1 + 0x1p-50) + 1);
}

void print_words(std::FILE* stream, const BigInteger& a)
{
    for (Index i = std::abs(a.size); i-- > 0;)
        std::fprintf(stream, "%08X%08X", static_cast<unsigned>(a.limbs[i] >> 32), static_cast<unsigned>(a.limbs[i]));
}

}  // namespace

}  // namespace zyn::bigint

using namespace zyn::bigint;
using zyn::Index;

ZYN_EXPORT std::uint64_t zyn_gmp___gmpz_sizeinbase(BigInteger* a, std::int32_t base)
{
    const Number number(*a);
    a->size = static_cast<std::int32_t>(number.negative ? -number.size : number.size);
    return digits_of(number, base);
}

ZYN_EXPORT char* zyn_gmp___gmpz_get_str(char* text, std::int32_t asked, const BigInteger* x)
{
    const Number a(*x);
    const Base base(asked == 0 ? 10 : std::abs(asked));
    const Index longest = digits_of(a, static_cast<int>(base.base)) + 1;  // with the sign
    const WorkLimbs memory(longest / 8 + 1);
    char* const end = reinterpret_cast<char*>(+memory) + longest;
    char* start = write(end, a, base);
    if (a.negative) *--start = '-';

    const Index length = end - start;
    if (!text) text = static_cast<char*>(allocate(length + 1));
    std::copy_n(start, length, text);
    text[length] = 0;
    return text;
}

ZYN_EXPORT std::int32_t zyn_gmp___gmpz_set_str(BigInteger* r, const char* text, std::int32_t base)
{
    const char* end = text + std::strlen(text);
    while (text < end && *text == ' ') ++text;
    while (text < end && end[-1] == ' ') --end;
    if (text == end) return -1;
    const bool negative = *text == '-';
    if (*text == '-' || *text == '+') ++text;
    if (base == 0) {
        base = 10;
        if (end - text > 1 && *text == '0') {
            base = text[1] == 'x' || text[1] == 'X' ? 16 : 8;
            text += base == 16 ? 2 : 1;
        }
    }

    // After a wrong character the number consists of the digits behind it.
    const char* digits = end;
    while (digits > text && digit_value(digits[-1]) < base) --digits;
    Integer value = read(digits, end - digits, Base(base));
    const bool right = digits == text;
    if (negative && right) value.size = -value.size;
    give(r, std::move(value));
    return right ? 0 : -1;
}

ZYN_EXPORT std::int32_t zyn_gmp___gmpz_init_set_str(BigInteger* r, const char* text, std::int32_t base)
{
    zyn_gmp___gmpz_init(r);
    return zyn_gmp___gmpz_set_str(r, text, base);
}

ZYN_EXPORT std::uint64_t zyn_gmp___gmpq_out_str(std::FILE* stream, std::int32_t, const BigRational* q)
{
    if (q->num.size < 0) std::fputc('-', stream);
    if (q->num.size == 0) std::fprintf(stream, "%08X", 0u);
    print_words(stream, q->num);
    if (Number(q->den) == 1) return 0;
    std::fputs(" / ", stream);
    print_words(stream, q->den);
    return 0;
}
