/* Whole numbers of any length.

       BigInteger x;
       char digits[32];
       zyn_gmp___gmpz_init(&x);
       zyn_gmp___gmpz_fac_ui(&x, 25);
       zyn_gmp___gmpz_get_str(digits, 10, &x);    // 15511210043330985984000000
       zyn_gmp___gmpz_clear(&x);

   A number is a record that owns its memory: zyn_gmp___gmpz_init first, zyn_gmp___gmpz_clear at the end. It consists of
   limbs, digits of 64 bits. The result comes first, and it may be the same record as any operand.

   A routine's name tells what it works on,

       gmpz_         numbers
       gmpq_         fractions, which are only printed
       gmpn_, mpn_   bare vectors of limbs, for arithmetic of your own

   and its end what takes the place of the last one:

       _ui, _si      a word of 32 bits, unsigned or signed
       _2exp         2 to the power of `bits`
       _d            a double
       _n, _1        another vector of n limbs, a single limb

   Routines that end in _p return 1 for yes, 0 for no.

   A division by zero raises the arithmetic exception (SIGFPE). Without memory for a result the process ends with a
   message. */
#ifndef ZYN_BIGINT_H
#define ZYN_BIGINT_H

#include <stdint.h>
#include <stdio.h>

#ifdef __cplusplus
extern "C" {
#endif

typedef struct {
    int32_t alloc;   /* limbs in the block, at least 8 */
    int32_t size;    /* limbs in use; negative for a negative number, 0 for zero */
    uint64_t* limbs; /* the least significant one first */
} BigInteger;

typedef struct {
    BigInteger num, den; /* the denominator is positive */
} BigRational;

/* Records. A number begins as 0. */

void zyn_gmp___gmpz_init(BigInteger* x);
void zyn_gmp___gmpz_init2(BigInteger* x, uint32_t bits); /* with room for so many bits */
void zyn_gmp___gmpz_array_init(BigInteger* array, uint64_t count, uint32_t bits);
void zyn_gmp___gmpz_clear(BigInteger* x);
void* zyn_gmp___gmpz_realloc(BigInteger* x, int32_t limbs); /* a longer number keeps its lowest limbs; returns null */
void zyn_gmp___gmpz_realloc2(BigInteger* x, uint32_t bits); /* a longer number becomes 0 */

/* Arithmetic */

void zyn_gmp___gmpz_set(BigInteger* r, const BigInteger* a);
void zyn_gmp___gmpz_set_ui(BigInteger* r, uint32_t word);
void zyn_gmp___gmpz_set_si(BigInteger* r, int32_t word);
void zyn_gmp___gmpz_set_d(BigInteger* r, double d); /* to the nearest, ties to even; unchanged for infinities and NaN */
void zyn_gmp___gmpz_init_set(BigInteger* r, const BigInteger* a);
void zyn_gmp___gmpz_init_set_ui(BigInteger* r, uint32_t word);
void zyn_gmp___gmpz_init_set_si(BigInteger* r, int32_t word);
void zyn_gmp___gmpz_init_set_d(BigInteger* r, double d);
void zyn_gmp___gmpz_swap(BigInteger* a, BigInteger* b);

void zyn_gmp___gmpz_add(BigInteger* r, const BigInteger* a, const BigInteger* b);
void zyn_gmp___gmpz_sub(BigInteger* r, const BigInteger* a, const BigInteger* b);
void zyn_gmp___gmpz_mul(BigInteger* r, const BigInteger* a, const BigInteger* b);
void zyn_gmp___gmpz_addmul(BigInteger* r, const BigInteger* a, const BigInteger* b); /* r := r + a b */
void zyn_gmp___gmpz_submul(BigInteger* r, const BigInteger* a, const BigInteger* b); /* r := r - a b */
void zyn_gmp___gmpz_add_ui(BigInteger* r, const BigInteger* a, uint32_t word);
void zyn_gmp___gmpz_sub_ui(BigInteger* r, const BigInteger* a, uint32_t word);
void zyn_gmp___gmpz_ui_sub(BigInteger* r, uint32_t word, const BigInteger* a);
void zyn_gmp___gmpz_mul_ui(BigInteger* r, const BigInteger* a, uint32_t word);
void zyn_gmp___gmpz_mul_si(BigInteger* r, const BigInteger* a, int32_t word);
void zyn_gmp___gmpz_addmul_ui(BigInteger* r, const BigInteger* a, uint32_t word);
void zyn_gmp___gmpz_submul_ui(BigInteger* r, const BigInteger* a, uint32_t word);
void zyn_gmp___gmpz_mul_2exp(BigInteger* r, const BigInteger* a, uint32_t bits); /* a 2^bits */
void zyn_gmp___gmpz_neg(BigInteger* r, const BigInteger* a);
void zyn_gmp___gmpz_abs(BigInteger* r, const BigInteger* a);

/* -1, 0 or 1: the sign of a - b, or of |a| - |b| */
int32_t zyn_gmp___gmpz_cmp(const BigInteger* a, const BigInteger* b);
int32_t zyn_gmp___gmpz_cmp_ui(const BigInteger* a, uint32_t word);
int32_t zyn_gmp___gmpz_cmp_si(const BigInteger* a, int32_t word);
int32_t zyn_gmp___gmpz_cmp_d(const BigInteger* a, double d); /* exact; NaN: the sign of a */
int32_t zyn_gmp___gmpz_cmpabs(const BigInteger* a, const BigInteger* b);
int32_t zyn_gmp___gmpz_cmpabs_ui(const BigInteger* a, uint32_t word);
int32_t zyn_gmp___gmpz_cmpabs_d(const BigInteger* a, double d);
int32_t zyn_gmp___gmpz_sgn(const BigInteger* a);

uint64_t zyn_gmp___gmpz_size(const BigInteger* a);                        /* in limbs */
uint64_t zyn_gmp___gmpz_getlimbn(const BigInteger* a, int32_t i);         /* 0 beyond the number */
uint32_t zyn_gmp___gmpz_get_ui(const BigInteger* a);                      /* the low 32 bits of |a| */
int32_t zyn_gmp___gmpz_get_si(const BigInteger* a);                       /* the same with the sign of a */
double zyn_gmp___gmpz_get_d(const BigInteger* a);                         /* rounded toward 0 */
double zyn_gmp___gmpz_get_d_2exp(int32_t* exponent, const BigInteger* a); /* m, 0.5 <= |m| < 1: a = m 2^exponent */

/* 1 when a lies in the range of the type (long: 32 bits) */
int32_t zyn_gmp___gmpz_fits_sint_p(const BigInteger* a);
int32_t zyn_gmp___gmpz_fits_slong_p(const BigInteger* a);
int32_t zyn_gmp___gmpz_fits_sshort_p(const BigInteger* a);
int32_t zyn_gmp___gmpz_fits_uint_p(const BigInteger* a);
int32_t zyn_gmp___gmpz_fits_ulong_p(const BigInteger* a);
int32_t zyn_gmp___gmpz_fits_ushort_p(const BigInteger* a);

/* Bits, as if in two's complement without end. 2^32 - 1 stands for "no such bit" and "without end". */

void zyn_gmp___gmpz_and(BigInteger* r, const BigInteger* a, const BigInteger* b);
void zyn_gmp___gmpz_ior(BigInteger* r, const BigInteger* a, const BigInteger* b);
void zyn_gmp___gmpz_xor(BigInteger* r, const BigInteger* a, const BigInteger* b);
void zyn_gmp___gmpz_com(BigInteger* r, const BigInteger* a); /* -a - 1 */
void zyn_gmp___gmpz_setbit(BigInteger* r, uint32_t bit);
void zyn_gmp___gmpz_clrbit(BigInteger* r, uint32_t bit);
int32_t zyn_gmp___gmpz_tstbit(const BigInteger* a, uint32_t bit);
uint32_t zyn_gmp___gmpz_scan0(const BigInteger* a, uint32_t start); /* the first 0 at or above start */
uint32_t zyn_gmp___gmpz_scan1(const BigInteger* a, uint32_t start);
uint32_t zyn_gmp___gmpz_popcount(const BigInteger* a);
uint32_t zyn_gmp___gmpz_hamdist(const BigInteger* a, const BigInteger* b); /* bits that differ */

/* Text and words */

/* Digits of |a|, or one more than that; base 2 to 101 */
uint64_t zyn_gmp___gmpz_sizeinbase(BigInteger* a, int32_t base);
/* In capitals, base 2 to 36 (0: 10). The text has up to sizeinbase + 2 bytes. Null: into a new block of strlen + 1
   bytes, which the free hook takes back. */
char* zyn_gmp___gmpz_get_str(char* text, int32_t base, const BigInteger* a);
/* 0, or -1 if the text is no number: r may have changed all the same. Base 2 to 36, in either case; base 0 reads 0x as
   16 and a leading 0 as 8. Spaces around the number are allowed, but no line end. */
int32_t zyn_gmp___gmpz_set_str(BigInteger* r, const char* text, int32_t base);
int32_t zyn_gmp___gmpz_init_set_str(BigInteger* r, const char* text, int32_t base);
/* In hexadecimal for any base, 16 digits for every 64 bits: 5/3 is 0000000000000005 / 0000000000000003, but 0 is
   00000000. Returns 0. */
uint64_t zyn_gmp___gmpq_out_str(FILE* stream, int32_t base, const BigRational* q);

/* The number as words of `size` bytes, whose highest `nails` bits stay out. order: 1 the highest word first, -1 the
   lowest; endian: the same for the bytes of a word. This machine's own order is -1; 0 is the other one, 1. The sign is
   lost. */
void zyn_gmp___gmpz_import(BigInteger* r, uint64_t count, int32_t order, uint32_t size, int32_t endian, uint64_t nails,
                           const void* words);
void* zyn_gmp___gmpz_export(void* words, uint64_t* count, int32_t order, uint32_t size, int32_t endian, uint64_t nails,
                            const BigInteger* a); /* words null: into a new block; count may be null */

/* Division: n = q d + r, |r| < |d|. The quotient is rounded toward 0 (tdiv), down (fdiv) or up (cdiv). The routines
   that return a word return |r|. */

#define ZYN_DECLARE(rounding)                                                                                    \
    void zyn_gmp___gmpz_##rounding##_q(BigInteger* q, const BigInteger* n, const BigInteger* d);                 \
    void zyn_gmp___gmpz_##rounding##_r(BigInteger* r, const BigInteger* n, const BigInteger* d);                 \
    void zyn_gmp___gmpz_##rounding##_qr(BigInteger* q, BigInteger* r, const BigInteger* n, const BigInteger* d); \
    uint32_t zyn_gmp___gmpz_##rounding##_q_ui(BigInteger* q, const BigInteger* n, uint32_t d);                   \
    uint32_t zyn_gmp___gmpz_##rounding##_r_ui(BigInteger* r, const BigInteger* n, uint32_t d);                   \
    uint32_t zyn_gmp___gmpz_##rounding##_qr_ui(BigInteger* q, BigInteger* r, const BigInteger* n, uint32_t d);   \
    uint32_t zyn_gmp___gmpz_##rounding##_ui(const BigInteger* n, uint32_t d);                                    \
    void zyn_gmp___gmpz_##rounding##_q_2exp(BigInteger* q, const BigInteger* n, uint32_t bits); /* d = 2^bits */ \
    void zyn_gmp___gmpz_##rounding##_r_2exp(BigInteger* r, const BigInteger* n, uint32_t bits);
ZYN_DECLARE(tdiv)
ZYN_DECLARE(fdiv)
ZYN_DECLARE(cdiv)
#undef ZYN_DECLARE

void zyn_gmp___gmpz_mod(BigInteger* r, const BigInteger* n, const BigInteger* d); /* 0 <= r < |d| */
uint32_t zyn_gmp___gmpz_mod_ui(BigInteger* r, const BigInteger* n, uint32_t d);
void zyn_gmp___gmpz_divexact(BigInteger* q, const BigInteger* n, const BigInteger* d); /* d divides n */
void zyn_gmp___gmpz_divexact_ui(BigInteger* q, const BigInteger* n, uint32_t d);

/* 1 when d (2^bits) divides n, or a - c */
int32_t zyn_gmp___gmpz_divisible_p(const BigInteger* n, const BigInteger* d);
int32_t zyn_gmp___gmpz_divisible_ui_p(const BigInteger* n, uint32_t d);
int32_t zyn_gmp___gmpz_divisible_2exp_p(const BigInteger* n, uint32_t bits);
int32_t zyn_gmp___gmpz_congruent_p(const BigInteger* a, const BigInteger* c, const BigInteger* d);
int32_t zyn_gmp___gmpz_congruent_ui_p(const BigInteger* a, uint32_t c, uint32_t d);
int32_t zyn_gmp___gmpz_congruent_2exp_p(const BigInteger* a, const BigInteger* c, uint32_t bits);

/* Number theory */

void zyn_gmp___gmpz_gcd(BigInteger* g, const BigInteger* a, const BigInteger* b);
/* Also returns the divisor, or 0 if it has more than 32 bits. g may be null. */
uint32_t zyn_gmp___gmpz_gcd_ui(BigInteger* g, const BigInteger* a, uint32_t b);
void zyn_gmp___gmpz_gcdext(BigInteger* g, BigInteger* s, BigInteger* t, const BigInteger* a,
                           const BigInteger* b); /* g = s a + t b; t may be null */
void zyn_gmp___gmpz_lcm(BigInteger* r, const BigInteger* a, const BigInteger* b);
void zyn_gmp___gmpz_lcm_ui(BigInteger* r, const BigInteger* a, uint32_t b);
/* r := 1 / a modulo m; returns 1. Without an inverse r stays unchanged; returns 0. */
int32_t zyn_gmp___gmpz_invert(BigInteger* r, const BigInteger* a, const BigInteger* m);

/* The Kronecker symbol (a/b): -1, 0 or 1 */
int32_t zyn_gmp___gmpz_jacobi(const BigInteger* a, const BigInteger* b);
int32_t zyn_gmp___gmpz_kronecker_si(const BigInteger* a, int32_t b);
int32_t zyn_gmp___gmpz_kronecker_ui(const BigInteger* a, uint32_t b);
int32_t zyn_gmp___gmpz_si_kronecker(int32_t a, const BigInteger* b);
int32_t zyn_gmp___gmpz_ui_kronecker(uint32_t a, const BigInteger* b);

/* r := b^e mod m, 0 <= r < |m|. A negative e asks for the inverse of b; without one r stays unchanged. For odd m the
   time depends on the length of e, not on its bits. */
void zyn_gmp___gmpz_powm(BigInteger* r, const BigInteger* b, const BigInteger* e, const BigInteger* m);
void zyn_gmp___gmpz_powm_ui(BigInteger* r, const BigInteger* b, uint32_t e, const BigInteger* m);
void zyn_gmp_mpz_powm_mary(BigInteger* r, const BigInteger* b, const BigInteger* e, const BigInteger* m);

/* Powers, roots, combinatorics */

void zyn_gmp___gmpz_pow_ui(BigInteger* r, const BigInteger* b, uint32_t e); /* 0^0 = 1 */
void zyn_gmp___gmpz_ui_pow_ui(BigInteger* r, uint32_t b, uint32_t e);

/* The n-th root, rounded down; returns 1 when it is exact. An even root of a negative number becomes 0. */
int32_t zyn_gmp___gmpz_root(BigInteger* r, const BigInteger* a, uint32_t n);
int32_t zyn_gmp___gmpz_sqrt(BigInteger* r, const BigInteger* a);
void zyn_gmp___gmpz_sqrtrem(BigInteger* s, BigInteger* remainder, const BigInteger* a); /* a = s^2 + remainder */
int32_t zyn_gmp___gmpz_perfect_power_p(const BigInteger* a);
int32_t zyn_gmp___gmpz_perfect_square_p(const BigInteger* a);

/* Divides a by f as often as it goes, and returns how often. */
uint32_t zyn_gmp___gmpz_remove(BigInteger* r, const BigInteger* a, const BigInteger* f);
void zyn_gmp___gmpz_fac_ui(BigInteger* r, uint32_t n);
void zyn_gmp___gmpz_bin_ui(BigInteger* r, const BigInteger* n, uint32_t k); /* n over k, also for negative n */
void zyn_gmp___gmpz_bin_uiui(BigInteger* r, uint32_t n, uint32_t k);
void zyn_gmp___gmpz_fib_ui(BigInteger* f, uint32_t n);
void zyn_gmp___gmpz_fib2_ui(BigInteger* f, BigInteger* f1, uint32_t n); /* F(n), F(n - 1) */
void zyn_gmp___gmpz_lucnum_ui(BigInteger* l, uint32_t n);
void zyn_gmp___gmpz_lucnum2_ui(BigInteger* l, BigInteger* l1, uint32_t n); /* L(n), L(n - 1) */

/* Vectors of limbs, the least significant one first: r is the result, u and v are operands, n is their length. A result
   may be an operand, but for the products. */

/* The carry or the borrow, a limb that belongs above the n limbs of r */
uint64_t zyn_gmp___gmpn_add_n(uint64_t* r, const uint64_t* u, const uint64_t* v, int32_t n);
uint64_t zyn_gmp___gmpn_sub_n(uint64_t* r, const uint64_t* u, const uint64_t* v, int32_t n);
uint64_t zyn_gmp___gmpn_add_1(uint64_t* r, const uint64_t* u, int32_t n, uint64_t v);
uint64_t zyn_gmp___gmpn_sub_1(uint64_t* r, const uint64_t* u, int32_t n, uint64_t v);
uint64_t zyn_gmp___gmpn_addmul_1(uint64_t* r, const uint64_t* u, int32_t n, uint64_t v); /* r := r + u v */
uint64_t zyn_gmp___gmpn_submul_1(uint64_t* r, const uint64_t* u, int32_t n, uint64_t v); /* r := r - u v */

int32_t zyn_gmp___gmpn_cmp(const uint64_t* u, const uint64_t* v, int32_t n); /* -1, 0 or 1: the sign of u - v */
uint64_t zyn_gmp_mpn_incr_u(uint64_t* p, uint64_t increment); /* p := p + increment, as far as it carries; returns 1 */

/* Two limbs at once: a b, whose low limb is returned, and a + b */
uint64_t zyn_gmp_mpl_umul_ppmm(uint64_t* high, uint64_t a, uint64_t b);
void zyn_gmp_mpl_add_ssaaaa(uint64_t* sum_high, uint64_t* sum_low, uint64_t a_high, uint64_t a_low, uint64_t b_high,
                            uint64_t b_low);

/* The first bit 0 or 1 at or above start. No such 1: 2^32 - 1. */
uint32_t zyn_gmp_zyn_gmp_scan0(const uint64_t* u, int32_t n, uint32_t start);
uint32_t zyn_gmp_zyn_gmp_scan1(const uint64_t* u, int32_t n, uint32_t start);

/* r := u v, of un + vn limbs, apart from both */
void zyn_gmp___gmpn_mul_n(uint64_t* r, const uint64_t* u, const uint64_t* v, int32_t n);
void zyn_gmp___gmpn_mul(uint64_t* r, const uint64_t* u, int32_t un, const uint64_t* v, int32_t vn); /* un >= vn */
uint64_t zyn_gmp_mpn_mul_basecase(uint64_t* r, const uint64_t* u, int32_t un, const uint64_t* v,
                                  int32_t vn); /* the top limb */

/* The remainder of u / d; divmod_1 also writes the quotient's n limbs. */
uint64_t zyn_gmp_mpn_divmod_1(uint64_t* q, const uint64_t* u, int32_t n, uint64_t d);
uint64_t zyn_gmp_mpn_mod_1(const uint64_t* u, int32_t n, uint64_t d);

int32_t zyn_gmp_mpn_jacobi_base(uint64_t a, uint64_t b); /* the Jacobi symbol (a/b), b odd */

/* Memory. Every block comes from these three hooks and goes back with the size it was taken with. */

typedef void* (*ZynAllocate)(uint64_t size);
typedef void* (*ZynReallocate)(void* block, uint64_t old_size, uint64_t new_size);
typedef void (*ZynFree)(void* block, uint64_t size);

/* A null pointer brings the default back. */
void zyn_gmp___gmp_set_memory_functions(ZynAllocate allocate, ZynReallocate reallocate, ZynFree free);
ZynAllocate zyn_gmp___gmp_allocate_func_ptr(void);
ZynReallocate zyn_gmp___gmp_reallocate_func_ptr(void);
ZynFree zyn_gmp___gmp_free_func_ptr(void);
void* zyn_gmp___gmp_default_allocate(uint64_t size); /* aligned to 32 bytes */
void* zyn_gmp___gmp_default_reallocate(void* block, uint64_t old_size, uint64_t new_size);
void zyn_gmp___gmp_default_free(void* block, uint64_t size);

/* One temporary block a thread. _imptmpmalloc forgets an earlier one; the other two release it. */
void* zyn_gmp__imptmpmalloc(uint64_t size);
void zyn_gmp__imptmpmark(void);
void zyn_gmp__imptmpfree(void);

#ifdef __cplusplus
}
#endif

#endif
