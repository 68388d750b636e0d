// Sums, products, shifts and comparisons of signed numbers.
#include "bigint/number.h"

#include <limits>

#include "bigint/multiply.h"

namespace zyn::bigint {

namespace {

// Arithmetic on signed numbers, written into records that may double as operands. An operation
// opens a Result with room for its longest outcome, lets the limb routines fill it, and calls
// finish, which trims the size, sets the sign and puts a longer block in the old one's place. So
// finish comes last: views of that record may then point to freed limbs. The operators reserve the
// same room in a fresh Integer, which saves the Result inside a second block.
Limb* allocate_limbs(Index count)
{
    // Records keep alloc and size in 32 bits, so a longer block could not be described.
    if (count > std::numeric_limits<std::int32_t>::max()) out_of_memory();
    return static_cast<Limb*>(allocate(count * sizeof(Limb)));
}

/// r := u v, which may be in place
Limb multiply_by_limb(Limb* r, const Limb* u, Index n, Limb v)
{
    Limb carry = 0;
    for (Index i = 0; i < n; ++i) {
        // This can't overflow: with B = 2^64, (B - 1)² + (B - 1) = (B - 1) B, still below B². In
        // place, u[i] is read before r[i] is written.
        const Wide product = static_cast<Wide>(u[i]) * v + carry;
        r[i] = static_cast<Limb>(product);
        carry = static_cast<Limb>(product >> 64);
    }
    return carry;
}

}  // namespace

Result::Result(BigInteger& record, Index room)
    : record(record), room(room), limbs(room <= record.alloc ? record.limbs : allocate_limbs(room))
{
}

void Result::finish(Index size, bool negative)
{
    size = trimmed(limbs, size);
    record.size = static_cast<std::int32_t>(negative ? -size : size);
    if (limbs == record.limbs) return;
    // A fresh block gets zeros above the value; in the record's own block the old limbs stay there
    // until clear_unused.
    std::fill(limbs + size, limbs + room, 0);
    // The free needs the old alloc, so the fields change after it.
    hooks.free(record.limbs, record.alloc * sizeof(Limb));
    record.limbs = limbs;
    record.alloc = static_cast<std::int32_t>(room);
}

void init(BigInteger& x, Index limbs)
{
    limbs = std::max<Index>(limbs, 8);
    x.limbs = allocate_limbs(limbs);
    x.alloc = static_cast<std::int32_t>(limbs);
    x.size = 0;
    std::fill_n(x.limbs, limbs, 0);
}

Integer::Integer(const Number& a) : Integer(Room{a.size}) { set(*this, a); }

Integer::~Integer()
{
    if (limbs) hooks.free(limbs, alloc * sizeof(Limb));
}

void set(BigInteger& r, const Number& a)
{
    Result result(r, a.size);
    if (result != a.limbs) std::copy_n(a.limbs, a.size, +result);
    result.finish(a.size, a.negative);
}

void give(BigInteger* r, Integer value)
{
    // After the swap, value's destructor frees the former block of r.
    if (std::abs(value.size) <= r->alloc)
        set(*r, value);
    else
        std::swap(*r, static_cast<BigInteger&>(value));
}

void clear_unused(BigInteger& r) { std::fill(r.limbs + std::abs(r.size), r.limbs + r.alloc, 0); }

void add(BigInteger& r, const Number& a, const Number& b)
{
    const bool same_sign = a.negative == b.negative;
    // The larger magnitude goes first, so that the subtraction leaves no borrow and the result has
    // a's sign: 3 + -5 becomes -5 + 3, where 5 - 3 = 2 gets the minus.
    if (a.size < b.size || (a.size == b.size && !same_sign && compare(a.limbs, b.limbs, a.size) < 0))
        return add(r, b, a);
    Result result(r, a.size + 1);
    result[a.size] =
        same_sign ? add(result, a.limbs, a.size, b.limbs, b.size) : subtract(result, a.limbs, a.size, b.limbs, b.size);
    result.finish(a.size + 1, a.negative);
}

void multiply(BigInteger& r, const Number& a, const Number& b)
{
    if (a.size < b.size) return multiply(r, b, a);
    const Index n = a.size + b.size;
    Result result(r, n);
    if (b.size == 1) {
        result[a.size] = multiply_by_limb(result, a.limbs, a.size, b.limbs[0]);
    } else if (result == a.limbs || result == b.limbs) {
        // multiply_limbs must not write over its operands, so a shared record gets its product by
        // way of work memory.
        const WorkLimbs product(n);
        multiply_limbs(product, a.limbs, a.size, b.limbs, b.size);
        std::copy_n(+product, n, +result);
    } else {
        multiply_limbs(result, a.limbs, a.size, b.limbs, b.size);
    }
    result.finish(n, a.negative != b.negative);
}

void shift_left(BigInteger& r, const Number& a, Index bits)
{
    if (a.size == 0) return set(r, a);
    const Index zeros = bits / 64;
    Result result(r, zeros + a.size + 1);
    // Shift first, then fill: in place, the low limbs are still the operand's. For bits = 70,
    // limbs move up by 1 and bits by 6.
    result[zeros + a.size] = shift_left(result + zeros, a.limbs, a.size, bits % 64);
    std::fill_n(+result, zeros, 0);
    result.finish(zeros + a.size + 1, a.negative);
}

int compare(const Number& a, const Number& b)
{
    // A Number of 0 is never negative, so different signs settle the order.
    if (a.negative != b.negative) return a.negative ? -1 : 1;
    const int magnitudes = a.size != b.size ? (a.size < b.size ? -1 : 1) : compare(a.limbs, b.limbs, a.size);
    return a.negative ? -magnitudes : magnitudes;
}

Integer operator+(const Number& a, const Number& b)
{
    Integer sum(Room{std::max(a.size, b.size) + 1});
    add(sum, a, b);
    return sum;
}

Integer operator*(const Number& a, const Number& b)
{
    Integer product(Room{a.size + b.size});
    multiply(product, a, b);
    return product;
}

Integer operator<<(const Number& a, Index bits)
{
    Integer shifted(Room{a.size + bits / 64 + 1});
    shift_left(shifted, a, bits);
    return shifted;
}

}  // namespace zyn::bigint
