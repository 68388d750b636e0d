// Whole numbers of any length: a factorial, and a power modulo a prime.
#include <cstdio>
#include <cstring>

#include "tour.h"
#include "zyn/bigint.h"

void big_integers()
{
    std::puts("Big integers");
    BigInteger x, prime;
    zyn_gmp___gmpz_init(&x);
    zyn_gmp___gmpz_init(&prime);

    zyn_gmp___gmpz_fac_ui(&x, 30);
    char digits[64];
    std::printf("  30! = %s\n", zyn_gmp___gmpz_get_str(digits, 10, &x));
    expect(std::strcmp(digits, "265252859812191058636308480000000") == 0, "as every table of factorials has it");

    // 2^127 - 1 is prime, so every number but its multiples, raised to 2^127 - 2, leaves 1.
    zyn_gmp___gmpz_ui_pow_ui(&prime, 2, 127);
    zyn_gmp___gmpz_sub_ui(&prime, &prime, 1);
    zyn_gmp___gmpz_sub_ui(&x, &prime, 1);
    BigInteger power;
    zyn_gmp___gmpz_init_set_ui(&power, 30);
    zyn_gmp___gmpz_powm(&power, &power, &x, &prime);
    std::printf("  30^(2^127 - 2) modulo 2^127 - 1 = %s\n", zyn_gmp___gmpz_get_str(digits, 10, &power));
    expect(zyn_gmp___gmpz_cmp_ui(&power, 1) == 0, "1, as Fermat's little theorem says");

    zyn_gmp___gmpz_clear(&power);
    zyn_gmp___gmpz_clear(&prime);
    zyn_gmp___gmpz_clear(&x);
}
