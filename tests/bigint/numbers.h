// Numbers for tests: written and compared as text.
#pragma once

#include <gtest/gtest.h>

#include <concepts>
#include <cstdint>
#include <ostream>
#include <random>
#include <string>
#include <vector>

#include "zyn/bigint.h"

// Owns its limbs from construction to destruction. As a BigInteger it can be passed by address to
// the library. There is no move, so returning or swapping may copy limbs.
class Z : public BigInteger {
public:
    Z() { zyn_gmp___gmpz_init(this); }
    // Base 0 lets the prefix decide, so "0x10" is 16.
    Z(const char* text) { EXPECT_EQ(zyn_gmp___gmpz_init_set_str(this, text, 0), 0) << text; }
    Z(const std::string& text) : Z(text.c_str()) {}
    Z(std::integral auto value) : Z(std::to_string(value)) {}
    Z(const Z& other) { zyn_gmp___gmpz_init_set(this, &other); }
    Z& operator=(const Z& other)
    {
        zyn_gmp___gmpz_set(this, &other);
        return *this;
    }
    ~Z() { zyn_gmp___gmpz_clear(this); }

    std::string text(int base = 10) const
    {
        // Null makes the library allocate the text with the current hook, so it must go back
        // through the matching one, after the copy.
        char* const block = zyn_gmp___gmpz_get_str(nullptr, base, this);
        const std::string digits = block;
        zyn_gmp___gmp_free_func_ptr()(block, digits.size() + 1);
        return digits;
    }

    friend bool operator==(const Z& a, const Z& b) { return zyn_gmp___gmpz_cmp(&a, &b) == 0; }
    friend std::ostream& operator<<(std::ostream& out, const Z& a)
    {
        const std::string digits = a.text(16);
        return out << (digits.size() < 200 ? digits : digits.substr(0, 80) + "..." + digits.substr(digits.size() - 80));
    }
};

using Binary = void (*)(BigInteger*, const BigInteger*, const BigInteger*);

inline Z result(Binary operation, const Z& a, const Z& b)
{
    Z r;
    operation(&r, &a, &b);
    return r;
}

inline Z operator+(const Z& a, const Z& b) { return result(zyn_gmp___gmpz_add, a, b); }
inline Z operator-(const Z& a, const Z& b) { return result(zyn_gmp___gmpz_sub, a, b); }
inline Z operator*(const Z& a, const Z& b) { return result(zyn_gmp___gmpz_mul, a, b); }

/// Limbs that find mistakes: random ones, or long runs of zeros and ones.
inline std::vector<std::uint64_t> some_limbs(std::mt19937_64& random, std::size_t count)
{
    std::vector<std::uint64_t> limbs(count);
    const bool runs = random() % 2;
    // With runs, unsigned wrapping gives 0, 2^64 - 1 or 2^64 - 2.
    for (auto& limb : limbs) limb = runs ? -(random() % 2) - random() % 2 : random();
    return limbs;
}

/// A number of so many limbs or a little less, of either sign.
inline Z some_number(std::mt19937_64& random, std::size_t limbs)
{
    const auto data = some_limbs(random, limbs);
    Z number;
    // Lowest limb first, 8 bytes each, little-endian, no unused bits.
    zyn_gmp___gmpz_import(&number, limbs, -1, 8, -1, 0, data.data());
    // The sign of size is the sign of the number; a 0 stays 0.
    if (random() % 2) number.size = -number.size;
    return number;
}
