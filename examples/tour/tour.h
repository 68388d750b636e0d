// Each stop of the tour shows one thing that the library computes, and checks it.
#pragma once

#include <functional>

/// Prints what was seen, and ends the tour when it is not as it should be.
void expect(bool right, const char* what);

/// In per cent: how close work comes to the speed of multiplications and additions of doubles that wait for nothing.
/// A multiplication and an addition are two operations.
double share_of_limit(double operations, const std::function<void()>& work);

void vectors();
void matrix_vector();
void big_integers();
void products();
void triangular_solve();
void extended_precision();
void small_systems();
void sparse_system();
void heat();
void sparse_product();
void poisson();
void fourier();
void convolution();
