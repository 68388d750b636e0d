// Numbers as text.
//
// Long numbers are cut at a power of the base into an upper and a lower half, and these alike, down to lengths where it
// is as fast to go limb by limb. The powers are squares of each other.
#include <cmath>
#include <cstdio>
#include <cstring>

#include "base/export.h"
#include "bigint/divide.h"
#include "bigint/quotient.h"

namespace zyn::bigint {

namespace {

constexpr char capitals[] = "0123456789ABCDEFGHIJKLMNOPQRSTUVWXYZ";

/// 99 for a character that is no digit
int digit_value(char c)
{
    if (c >= '0' && c <= '9') return c - '0';
    if (c >= 'A' && c <= 'Z') return c - 'A' + 10;
    if (c >= 'a' && c <= 'z') return c - 'a' + 10;
    return 99;
}

struct Base {
    Limb base;
    Index digits = 0;  // as many as fit a limb
    Limb power = 1;    // base^digits

    explicit Base(Limb base) : base(base)
    {
        for (; power <= ~Limb(0) / base; ++digits) power *= base;
    }
};

/// base^digits, with the powers of a half, a quarter, … of the digits behind it
struct Power {
    Integer value;
    Index digits;
    const Power* half;
};

/// Calls use(power) with the first power that is enough.
template <class Enough, class Use>
void with_powers(const Power& power, Enough enough, Use use)
{
    if (enough(power)) return use(power);
    with_powers(Power{power.value * power.value, 2 * power.digits, &power}, enough, use);
}

/// Numbers of so many limbs are converted limb by limb.
constexpr Index short_limbs = 16;

Power first_power(const Base& base)
{
    Integer value(1);
    for (Index i = 0; i < short_limbs; ++i) multiply(value, value, base.power);
    return {std::move(value), short_limbs * base.digits, nullptr};
}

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

char* write(char* end, const Number& a, const Power* power, const Base& base, Index width)
{
    while (power && a.magnitude() < power->value) power = power->half;
    if (!power) return write_short(end, a, base, width);
    Integer upper, lower;
    divide(&upper, &lower, a, power->value);
    end = write(end, lower, power->half, base, power->digits);
    return write(end, upper, power, base, std::max<Index>(width - power->digits, 0));
}

char* write(char* end, const Number& a, const Base& base)
{
    if (a.size <= short_limbs) return write_short(end, a, base, a == 0 ? 1 : 0);
    char* start;
    with_powers(
        first_power(base), [&](const Power& power) { return 2 * Number(power.value).bits() > a.bits(); },
        [&](const Power& power) { start = write(end, a, &power, base, 0); });
    return start;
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

Integer read(const char* digits, Index count, const Power* power, const Base& base)
{
    while (power && power->digits >= count) power = power->half;
    if (!power) return read_short(digits, count, base);
    const Index upper = count - power->digits;
    return read(digits, upper, power, base) * power->value + read(digits + upper, power->digits, power->half, base);
}

Integer read(const char* digits, Index count, const Base& base)
{
    if (count <= short_limbs * base.digits) return read_short(digits, count, base);
    Integer value;
    with_powers(
        first_power(base), [&](const Power& power) { return 2 * power.digits >= count; },
        [&](const Power& power) { value = read(digits, count, &power, base); });
    return value;
}

/// Digits of |a|, or one more than that
std::uint64_t digits_of(const Number& a, int base)
{
    if (a == 0) return 1;
    if ((base & (base - 1)) == 0) {
        const int each = std::countr_zero(static_cast<unsigned>(base));
        return (a.bits() + each - 1) / each;
    }
    return static_cast<std::uint64_t>(a.bits() * std::log(2.0) / std::log(base) + 1);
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
