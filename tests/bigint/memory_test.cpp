// Records, their blocks and the memory hooks.
#include <map>

#include "numbers.h"

namespace {

std::map<void*, std::uint64_t> blocks;  // those that the hooks gave

void* take(std::uint64_t size)
{
    // The map records the size asked for, so the release can be compared with what the library
    // claims later.
    void* block = std::malloc(size);
    blocks[block] = size;
    return block;
}

void give_back(void* block, std::uint64_t size)
{
    // A block freed twice, or one that take did not hand out, counts 0 here. The lookup on the
    // next line would then insert an entry of size 0, which the erase removes again, so a bad
    // release leaves nothing behind to upset the final check.
    EXPECT_EQ(blocks.count(block), 1);
    EXPECT_EQ(blocks[block], size);
    blocks.erase(block);
    std::free(block);
}

// With these hooks each block must go back once, with its own size.
TEST(Memory, EveryBlockGoesBack)
{
    // Null stands for the default hook. The map hears only of blocks that go through take and
    // give_back.
    zyn_gmp___gmp_set_memory_functions(take, nullptr, give_back);
    {
        std::mt19937_64 random(13);
        for (const std::size_t limbs : {2, 20, 600}) {
            const Z a = some_number(random, limbs) + 1, b = some_number(random, limbs / 2) + 3, two(2);
            Z m = a * a, r, s, t;
            // An odd a leaves m = a^2, from which remove can take a out twice. An even a makes it
            // a^2 + 1, where -a is an inverse. Either way m is odd and not 0, so it serves as a
            // modulus.
            zyn_gmp___gmpz_setbit(&m, 0);
            const Binary operations[] = {zyn_gmp___gmpz_add,    zyn_gmp___gmpz_mul,   zyn_gmp___gmpz_cdiv_r,
                                         zyn_gmp___gmpz_fdiv_q, zyn_gmp___gmpz_gcd,   zyn_gmp___gmpz_lcm,
                                         zyn_gmp___gmpz_xor,    zyn_gmp___gmpz_submul};
            for (const Binary operation : operations) operation(&r, &a, &b);
            zyn_gmp___gmpz_powm(&r, &a, &two, &m);
            zyn_gmp___gmpz_invert(&r, &a, &m);
            zyn_gmp___gmpz_gcdext(&r, &s, nullptr, &a, &b);
            zyn_gmp___gmpz_sqrtrem(&r, &s, &m);
            zyn_gmp___gmpz_remove(&r, &m, &a);
            zyn_gmp___gmpz_fac_ui(&r, limbs);
            zyn_gmp___gmpz_fib2_ui(&s, &t, 64 * limbs);
            zyn_gmp___gmpz_jacobi(&a, &m);
            // The digits come in a block from the hook too, and text() must return it with exactly
            // its length and the ending zero.
            EXPECT_EQ(Z(a.text()), a);
        }
    }
    // The numbers of the loop are destroyed by now, so whatever is still in the map was leaked.
    EXPECT_TRUE(blocks.empty());
    zyn_gmp___gmp_set_memory_functions(nullptr, nullptr, nullptr);
    EXPECT_EQ(zyn_gmp___gmp_allocate_func_ptr(), zyn_gmp___gmp_default_allocate);
    EXPECT_EQ(zyn_gmp___gmp_reallocate_func_ptr(), zyn_gmp___gmp_default_reallocate);
}

TEST(MemoryDeathTest, ResultWithoutMemory)
{
    // The death test runs this in a child process, so the failing hook does not reach the other
    // tests. A plain BigInteger has no destructor that would need a block.
    const auto run = [] {
        BigInteger x;
        zyn_gmp___gmp_set_memory_functions([](std::uint64_t) -> void* { return nullptr; }, nullptr, nullptr);
        zyn_gmp___gmpz_init(&x);
    };
    EXPECT_EXIT(run(), testing::KilledBySignal(SIGABRT), "no memory");
}

TEST(Memory, DefaultBlocks)
{
    auto* block = static_cast<unsigned char*>(zyn_gmp___gmp_default_allocate(40));
    EXPECT_EQ(reinterpret_cast<std::uintptr_t>(block) % 32, 0);
    // The size lies in front of the block, its lowest byte 8 bytes before it; 40 and 100 fit into
    // that byte.
    EXPECT_EQ(block[-9], 55);
    EXPECT_EQ(block[-8], 40);
    std::fill_n(block, 40, 7);
    // The old size is given as 0, yet the contents survive, so it is not taken from the argument.
    // Byte 15 is the last one that a block of 16 keeps.
    block = static_cast<unsigned char*>(zyn_gmp___gmp_default_reallocate(block, 0, 16));
    EXPECT_EQ(block[15], 7);
    block = static_cast<unsigned char*>(zyn_gmp___gmp_default_reallocate(block, 0, 100));
    EXPECT_EQ(block[15], 7);
    EXPECT_EQ(block[-8], 100);
    zyn_gmp___gmp_default_free(block, 0);

    zyn_gmp__imptmpmark();
    EXPECT_NE(zyn_gmp__imptmpmalloc(10), nullptr);
    zyn_gmp__imptmpfree();
    zyn_gmp__imptmpmark();
}

TEST(Memory, Records)
{
    BigInteger records[2];
    // Bits are rounded up to limbs of 64, with 8 limbs as the least: 512 bits fill 8, and 513 need
    // a ninth.
    const std::pair<std::uint32_t, int> sizes[] = {{0, 8}, {512, 8}, {513, 9}};
    for (const auto& [bits, limbs] : sizes) {
        zyn_gmp___gmpz_array_init(records, 2, bits);
        for (BigInteger& x : records) {
            EXPECT_TRUE(x.alloc == limbs && x.size == 0 && x.limbs[limbs - 1] == 0);
            zyn_gmp___gmpz_clear(&x);
        }
    }

    Z x("-0x10000000000000000000000000000000200000000000000030000000000000004");
    const Z whole = x;
    EXPECT_EQ(zyn_gmp___gmpz_realloc(&x, 3), nullptr);  // less than the shortest block
    EXPECT_TRUE(x.alloc == 8 && x == whole);
    zyn_gmp___gmpz_realloc(&x, 20);
    EXPECT_TRUE(x.alloc == 20 && x == whole && x.limbs[19] == 0);
    zyn_gmp___gmpz_mul_2exp(&x, &x, 64 * 8);  // 13 limbs, of which the lowest 10 hold two digits
    // Here the number is cut to its lowest 10 limbs while the block stays at 20. Limb 10 held the
    // digit 2 and must now read 0.
    zyn_gmp___gmpz_realloc(&x, 10);
    EXPECT_TRUE(x.alloc == 20 && x.size == -10 && x.limbs[9] == 3 && x.limbs[10] == 0);

    zyn_gmp___gmpz_realloc2(&x, 640);
    EXPECT_TRUE(x.alloc == 10 && x.size == -10);
    // 576 bits are 9 limbs, too few for the 10 in use. Unlike the call above, this one does not
    // keep the low limbs but sets the number to 0.
    zyn_gmp___gmpz_realloc2(&x, 576);
    EXPECT_TRUE(x.alloc == 9 && x.size == 0 && x.limbs[8] == 0);
}

TEST(Memory, ResultsKeepTheRoomThatWasReserved)
{
    const Z a(12), b(18), m(35);
    Z r, ignored;
    zyn_gmp___gmpz_realloc(&r, 100);
    // The address is kept as well, because alloc alone would not show a block swapped for another
    // of 100 limbs.
    const std::uint64_t* const block = r.limbs;
    zyn_gmp___gmpz_gcd(&r, &a, &b);
    zyn_gmp___gmpz_lcm(&r, &a, &b);
    zyn_gmp___gmpz_invert(&r, &a, &m);
    zyn_gmp___gmpz_powm(&r, &a, &b, &m);
    zyn_gmp___gmpz_root(&r, &a, 3);
    zyn_gmp___gmpz_sqrtrem(&r, &ignored, &b);
    zyn_gmp___gmpz_pow_ui(&r, &a, 20);
    zyn_gmp___gmpz_fac_ui(&r, 30);
    zyn_gmp___gmpz_bin_ui(&r, &m, 7);
    zyn_gmp___gmpz_remove(&r, &a, &b);
    zyn_gmp___gmpz_set_str(&r, "123", 10);
    EXPECT_TRUE(r.alloc == 100 && r.limbs == block);

    // Stale limbs fill the block, so a result of one limb must clear what lies above it, up to
    // limb 99. The size field is untouched by this.
    std::fill_n(r.limbs, 100, 7);
    zyn_gmp___gmpz_tdiv_q_2exp(&r, &a, 1);
    EXPECT_TRUE(r == Z(6) && r.limbs[1] == 0 && r.limbs[99] == 0);
    std::fill_n(r.limbs, 100, 7);
    zyn_gmp___gmpz_fdiv_r_2exp(&r, &a, 3);
    EXPECT_TRUE(r == Z(4) && r.limbs[1] == 0 && r.limbs[99] == 0);
}

}  // namespace
