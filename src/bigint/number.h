// Numbers with a sign, and their arithmetic.
//
// Operations read a Number, a view of a record or of a machine integer, and write a record through a Result, which lets
// any result share its record with any operand. Longer computations are written with operators on Integers.
#pragma once

#include <compare>
#include <concepts>
#include <utility>

#include "bigint/limbs.h"

namespace zyn::bigint {

/// What an operation reads. Its top limb is not 0.
struct Number {
    const Limb* limbs;
    Index size;
    bool negative;

    Number(const Limb* limbs, Index size, bool negative)
        : limbs(limbs), size(trimmed(limbs, size)), negative(negative && this->size > 0)
    {
    }
    Number(const BigInteger& a) : Number(a.limbs, a.size < 0 ? -Index(a.size) : a.size, a.size < 0) {}
    template <std::integral T>
    Number(T value) : limbs(&word), size(value != 0), negative(value < 0), word(value < 0 ? -Limb(value) : Limb(value))
    {
    }
    Number(const Number&) = delete;
    Number& operator=(const Number&) = delete;

    Number magnitude() const { return {limbs, size, false}; }
    Number operator-() const { return {limbs, size, !negative}; }
    int sign() const { return negative ? -1 : size > 0; }
    Limb low() const { return size > 0 ? limbs[0] : 0; }
    Index bits() const { return bit_length(limbs, size); }

private:
    Limb word;
};

/// Where a result of up to `room` limbs is written: the record's own limbs, or a longer block that takes their place at
/// the end. Until then the operands stay readable.
class Result {
public:
    Result(BigInteger& record, Index room);
    Result(const Result&) = delete;
    Result& operator=(const Result&) = delete;

    operator Limb*() const { return limbs; }
    /// The result has `size` limbs or less.
    void finish(Index size, bool negative);

private:
    BigInteger& record;
    Index room;
    Limb* limbs;
};

/// Initialises a record: 0, in a block of so many limbs, but at least 8.
void init(BigInteger& x, Index limbs);

struct Room {
    Index limbs;
};

/// A record that is initialised, and cleared at the end.
class Integer : public BigInteger {
public:
    explicit Integer(Room room = {0}) { init(*this, room.limbs); }
    explicit Integer(const Number& a);
    Integer(const Integer& a) : Integer(Number(a)) {}
    Integer(Integer&& a) noexcept : BigInteger(a) { a.limbs = nullptr; }
    Integer& operator=(Integer a) noexcept
    {
        std::swap(static_cast<BigInteger&>(*this), static_cast<BigInteger&>(a));
        return *this;
    }
    ~Integer();
};

/// The value goes into the record's own block if it fits, so that what a caller has reserved stays; otherwise its block
/// takes that one's place.
void give(BigInteger* r, Integer value);

/// Callers know some routines to leave zeros in the limbs above the value.
void clear_unused(BigInteger& r);

void set(BigInteger& r, const Number& a);
void add(BigInteger& r, const Number& a, const Number& b);
void multiply(BigInteger& r, const Number& a, const Number& b);
void shift_left(BigInteger& r, const Number& a, Index bits);
int compare(const Number& a, const Number& b);  // the sign of a - b

Integer operator+(const Number& a, const Number& b);
Integer operator*(const Number& a, const Number& b);
Integer operator<<(const Number& a, Index bits);
inline Integer operator-(const Number& a, const Number& b) { return a + -b; }
inline bool operator==(const Number& a, const Number& b) { return compare(a, b) == 0; }
inline std::strong_ordering operator<=>(const Number& a, const Number& b) { return compare(a, b) <=> 0; }

}  // namespace zyn::bigint
