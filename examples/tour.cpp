// A tour of the library, called as any program calls it: through the public headers.
#include "tour/tour.h"

#include <cstdio>
#include <cstdlib>

void expect(bool right, const char* what)
{
    std::printf("  %s %s\n", right ? "ok " : "BAD", what);
    if (!right) std::exit(1);
}

int main()
{
    vectors();
    matrix_vector();
    big_integers();
    products();
    triangular_solve();
    extended_precision();
    small_systems();
    sparse_system();
    heat();
    sparse_product();
    poisson();
    fourier();
    convolution();
}
