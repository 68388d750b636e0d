// Big integers. The limit of a product of n limbs is the schoolbook's: n² multiplications, one a cycle.
#include <random>

#include "support/bench.h"
#include "zyn/bigint.h"

namespace {

// Owns one big integer for as long as the object lives: each constructor initialises it, the
// destructor clears it. It derives from BigInteger so that `&a` goes straight into the zyn_gmp
// calls. Copying is deleted because two objects would then clear the same storage.
struct Number : BigInteger {
    Number() { zyn_gmp___gmpz_init(this); }
    /// Random and odd, with the top bit set
    explicit Number(std::size_t limbs) : Number()
    {
        // Static with a fixed seed: a run repeats the same operands, while successive numbers
        // within a run differ, since the generator moves on.
        static std::mt19937_64 random(1);
        std::vector<std::uint64_t> data(limbs);
        for (auto& limb : data) limb = random();
        data.front() |= 1;
        data.back() |= std::uint64_t(1) << 63;
        // Order -1 puts the least significant limb first, so front() holds the bit that makes the
        // number odd and back() the one that keeps it at its full length.
        zyn_gmp___gmpz_import(this, limbs, -1, 8, -1, 0, data.data());
    }
    Number(const Number&) = delete;
    ~Number() { zyn_gmp___gmpz_clear(this); }
};

/// A chain of additions takes a cycle for each.
bench::Limit cycles(double count)
{
    // Each run of the lambda makes 10000 dependent additions, and the factor scales its time to
    // `count`: the 16 products of 4 limbs give 0.0016.
    constexpr int steps = 10000;
    return bench::time_of(
        [] {
            std::uint64_t x = 1;
            // Doubling x makes each addition wait for the one before; volatile assembly keeps the
            // compiler from folding the loop.
            for (int i = 0; i < steps; ++i) asm volatile("add %0, %0" : "+r"(x));
        },
        count / steps);
}

}  // namespace

int main()
{
    Number r;
    for (const std::size_t n : {4, 16, 64, 256, 1024, 4096, 65536}) {
        // A dividend of 2n limbs over n limbs leaves a quotient of about n limbs, hence the same
        // n² limit as for the product.
        const Number a(n), b(n), twice(2 * n);
        const std::string limbs = ", " + std::to_string(n) + " limbs";
        const double products = static_cast<double>(n) * n;
        bench::compare("product" + limbs, cycles(products), [&] { zyn_gmp___gmpz_mul(&r, &a, &b); });
        bench::compare("square" + limbs, cycles(products), [&] { zyn_gmp___gmpz_mul(&r, &a, &a); });
        bench::compare("quotient" + limbs, cycles(products), [&] { zyn_gmp___gmpz_tdiv_q(&r, &twice, &b); });
    }
    for (const std::size_t n : {16, 1000, 64000}) {
        const Number a(n), b(n);
        const bench::Limit product = bench::time_of([&] { zyn_gmp___gmpz_mul(&r, &a, &b); });
        bench::compare("gcd, " + std::to_string(n) + " limbs (product)", product,
                       [&] { zyn_gmp___gmpz_gcd(&r, &a, &b); });
    }
    {
        Number power(1), three(1);
        zyn_gmp___gmpz_set_ui(&three, 3);
        // 161500 · log2 3 is about 255971 bits, which fill 4000 limbs. The result of the removal
        // goes to r, so power is whole again for the next repetition.
        zyn_gmp___gmpz_ui_pow_ui(&power, 3, 161500);
        bench::compare("3 taken out of 4000 limbs (product)",
                       bench::time_of([&] { zyn_gmp___gmpz_mul(&r, &power, &power); }),
                       [&] { zyn_gmp___gmpz_remove(&r, &power, &three); });
    }
    // For each bit of the exponent a square, a reduction and a quarter of a product with its reduction
    for (const std::size_t n : {4, 16, 32, 64}) {
        // Per bit 1 + 0.5 + 0.5 = 2 times n² multiplications: 256 bits, n = 4, make 256 · 32 =
        // 8192 cycles.
        const Number a(n), e(n), m(n);
        bench::compare("modular power, " + std::to_string(64 * n) + " bits", cycles(64 * n * n * n * (1.5 + 0.25 * 2)),
                       [&] { zyn_gmp___gmpz_powm(&r, &a, &e, &m); });
    }
    for (const std::size_t digits : {100, 10000, 1000000}) {
        const std::string text(digits, '7');
        std::vector<char> written(digits + 2);
        // A decimal digit takes about 3.3219 bits: 100 digits give 5.19, cut to 5, plus one, so 6
        // limbs.
        const auto limbs = static_cast<std::size_t>(digits * 3.3219 / 64) + 1;
        const Number a(limbs), b(limbs);
        const bench::Limit product = bench::time_of([&] { zyn_gmp___gmpz_mul(&r, &a, &b); });
        Number value;
        const std::string size = ", " + std::to_string(digits) + " digits (product)";
        bench::compare("from text" + size, product, [&] { zyn_gmp___gmpz_set_str(&value, text.c_str(), 10); });
        // Needs the value that the measurement before it has read from the text. The one in base
        // 16 writes a instead, whose 16 digits a limb also fit: 96 for 100 decimal ones.
        bench::compare("to text" + size, product, [&] { zyn_gmp___gmpz_get_str(written.data(), 10, &value); });
        bench::compare("to text, base 16" + size, product, [&] { zyn_gmp___gmpz_get_str(written.data(), 16, &a); });
    }
}
