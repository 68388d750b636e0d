// The record of a number: its block of limbs, and what reads or copies it as it is.
#include "base/export.h"
#include "bigint/number.h"

using namespace zyn::bigint;
using zyn::Index;

namespace {

// Manages the blocks behind the records: sets them up, frees, resizes and copies them, and reads
// single limbs. An init function must come first, as it overwrites the fields without freeing
// anything, and clear comes last. A change of block goes through move_to_block_of, copies go
// through set. The sign lives in size alone, so neg and abs copy the value and then touch only
// that field.
Index limbs_for(std::uint32_t bits) { return (Index(bits) + 63) / 64; }

/// The value must fit.
void move_to_block_of(BigInteger* x, Index limbs)
{
    BigInteger moved;
    init(moved, limbs);
    moved.size = x->size;
    // Blocks may differ in length either way, so the shorter one sets the limit. init has put
    // zeros above.
    std::copy_n(x->limbs, std::min(x->alloc, moved.alloc), moved.limbs);
    // The old block can go only now that its limbs are copied.
    zyn_gmp___gmpz_clear(x);
    *x = moved;
}

}  // namespace

ZYN_EXPORT void zyn_gmp___gmpz_init(BigInteger* x) { init(*x, 0); }
ZYN_EXPORT void zyn_gmp___gmpz_init2(BigInteger* x, std::uint32_t bits) { init(*x, limbs_for(bits)); }
ZYN_EXPORT void zyn_gmp___gmpz_array_init(BigInteger* array, std::uint64_t count, std::uint32_t bits)
{
    for (std::uint64_t i = 0; i < count; ++i) init(array[i], limbs_for(bits));
}
// The fields keep their old values, so the record needs a new init before it is used again.
ZYN_EXPORT void zyn_gmp___gmpz_clear(BigInteger* x) { hooks.free(x->limbs, x->alloc * sizeof(Limb)); }

ZYN_EXPORT void* zyn_gmp___gmpz_realloc(BigInteger* x, std::int32_t new_alloc)
{
    const Index limbs = std::max<Index>(new_alloc, 8);
    if (limbs > x->alloc) move_to_block_of(x, limbs);
    // A smaller request keeps the block and its alloc. The value is cut to its lowest limbs, and
    // Number drops any zeros on top so that size stays exact.
    if (limbs < x->alloc) {
        const Number kept(x->limbs, std::min<Index>(limbs, std::abs(x->size)), x->size < 0);
        x->size = static_cast<std::int32_t>(kept.negative ? -kept.size : kept.size);
        std::fill(x->limbs + limbs, x->limbs + x->alloc, 0);
    }
    return nullptr;
}

ZYN_EXPORT void zyn_gmp___gmpz_realloc2(BigInteger* x, std::uint32_t bits)
{
    const Index limbs = std::max<Index>(limbs_for(bits), 1);
    // A value that no longer fits becomes 0 here, where realloc would keep its low limbs.
    if (limbs < std::abs(x->size)) {
        std::fill_n(x->limbs, std::abs(x->size), 0);
        x->size = 0;
    }
    // init rounds up to 8 limbs, so the comparison does too: 100 bits ask for 2 limbs, and a block
    // of 8 stays.
    if (std::max<Index>(limbs, 8) != x->alloc) move_to_block_of(x, limbs);
}

ZYN_EXPORT void zyn_gmp___gmpz_set(BigInteger* r, const BigInteger* a)
{
    if (r == a) return;
    set(*r, *a);
    // set leaves old limbs above the value when it reuses the block.
    clear_unused(*r);
}
ZYN_EXPORT void zyn_gmp___gmpz_neg(BigInteger* r, const BigInteger* a)
{
    zyn_gmp___gmpz_set(r, a);
    r->size = -r->size;
}
ZYN_EXPORT void zyn_gmp___gmpz_abs(BigInteger* r, const BigInteger* a)
{
    zyn_gmp___gmpz_set(r, a);
    r->size = std::abs(r->size);
}
ZYN_EXPORT void zyn_gmp___gmpz_set_ui(BigInteger* r, std::uint32_t word) { set(*r, word); }
ZYN_EXPORT void zyn_gmp___gmpz_set_si(BigInteger* r, std::int32_t word) { set(*r, word); }

ZYN_EXPORT void zyn_gmp___gmpz_init_set(BigInteger* r, const BigInteger* a)
{
    // set reads alloc and may free the old block, so the fields must be valid first.
    zyn_gmp___gmpz_init(r);
    zyn_gmp___gmpz_set(r, a);
}
ZYN_EXPORT void zyn_gmp___gmpz_init_set_ui(BigInteger* r, std::uint32_t word)
{
    zyn_gmp___gmpz_init(r);
    set(*r, word);
}
ZYN_EXPORT void zyn_gmp___gmpz_init_set_si(BigInteger* r, std::int32_t word)
{
    zyn_gmp___gmpz_init(r);
    set(*r, word);
}

// Only the fields change places; no limb is copied.
ZYN_EXPORT void zyn_gmp___gmpz_swap(BigInteger* a, BigInteger* b) { std::swap(*a, *b); }

ZYN_EXPORT std::int32_t zyn_gmp___gmpz_sgn(const BigInteger* a) { return Number(*a).sign(); }
ZYN_EXPORT std::uint64_t zyn_gmp___gmpz_size(const BigInteger* a) { return std::abs(a->size); }
ZYN_EXPORT Limb zyn_gmp___gmpz_getlimbn(const BigInteger* a, std::int32_t i)
{
    return i >= 0 && i < std::abs(a->size) ? a->limbs[i] : 0;
}
ZYN_EXPORT std::uint32_t zyn_gmp___gmpz_get_ui(const BigInteger* a)
{
    return static_cast<std::uint32_t>(Number(*a).low());
}
ZYN_EXPORT std::int32_t zyn_gmp___gmpz_get_si(const BigInteger* a)
{
    const std::uint32_t word = zyn_gmp___gmpz_get_ui(a);
    // Negation wraps modulo 2^32: for -5, word = 5 turns into 2^32 - 5, which reads as -5. Of
    // longer values only the low 32 bits count.
    return static_cast<std::int32_t>(a->size < 0 ? -word : word);
}
