// Factorials, binomial coefficients, Fibonacci and Lucas numbers.
#include "base/export.h"
#include "bigint/quotient.h"

namespace zyn::bigint {

namespace {

/// n (n - 1) (n - 2) ..., `count` factors, multiplied by halves so that both sides grow alike
Integer falling_product(const Number& n, Index count)
{
    if (count > 16) {
        const Index half = count / 2;
        return falling_product(n, half) * falling_product(n - half, count - half);
    }
    Integer product(1);
    for (Index i = 0; i < count; ++i) multiply(product, product, n - i);
    return product;
}

Integer factorial(std::uint32_t n) { return falling_product(n, n); }

/// n over k. For n < 0 it is (-1)^k (k - 1 - n) over k.
Integer binomial(const Number& n, std::uint32_t k)
{
    if (n.negative) {
        Integer value = binomial(k - n - 1, k);
        if (k % 2 == 1) value.size = -value.size;
        return value;
    }
    if (n < k) return Integer(0);
    const Integer other = n - k;
    const std::uint32_t factors = other < k ? zyn_gmp___gmpz_get_ui(&other) : k;
    return falling_product(n, factors) / factorial(factors);
}

struct Neighbours {
    Integer at, before;  // F(n), F(n - 1)
};

/// From j to 2j:  F(2j) = F(j) (F(j) + 2F(j - 1)),  F(2j - 1) = F(j)² + F(j - 1)²
Neighbours fibonacci(std::uint32_t n)
{
    Neighbours f{Integer(0), Integer(1)};
    for (int bit = std::bit_width(n) - 1; bit >= 0; --bit) {
        f = {f.at * (f.at + 2 * f.before), f.at * f.at + f.before * f.before};
        if (n >> bit & 1) f = {f.at + f.before, std::move(f.at)};
    }
    return f;
}

/// L(n) = F(n) + 2F(n - 1),  L(n - 1) = 2F(n) - F(n - 1)
Neighbours lucas(std::uint32_t n)
{
    const Neighbours f = fibonacci(n);
    return {f.at + 2 * f.before, 2 * f.at - f.before};
}

}  // namespace

}  // namespace zyn::bigint

using namespace zyn::bigint;

ZYN_EXPORT void zyn_gmp___gmpz_fac_ui(BigInteger* r, std::uint32_t n) { give(r, factorial(n)); }
ZYN_EXPORT void zyn_gmp___gmpz_bin_ui(BigInteger* r, const BigInteger* n, std::uint32_t k) { give(r, binomial(*n, k)); }
ZYN_EXPORT void zyn_gmp___gmpz_bin_uiui(BigInteger* r, std::uint32_t n, std::uint32_t k) { give(r, binomial(n, k)); }

ZYN_EXPORT void zyn_gmp___gmpz_fib_ui(BigInteger* f, std::uint32_t n) { give(f, fibonacci(n).at); }
ZYN_EXPORT void zyn_gmp___gmpz_fib2_ui(BigInteger* f, BigInteger* f1, std::uint32_t n)
{
    Neighbours found = fibonacci(n);
    give(f, std::move(found.at));
    give(f1, std::move(found.before));
}
ZYN_EXPORT void zyn_gmp___gmpz_lucnum_ui(BigInteger* l, std::uint32_t n) { give(l, lucas(n).at); }
ZYN_EXPORT void zyn_gmp___gmpz_lucnum2_ui(BigInteger* l, BigInteger* l1, std::uint32_t n)
{
    Neighbours found = lucas(n);
    give(l, std::move(found.at));
    give(l1, std::move(found.before));
}
