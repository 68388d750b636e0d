// A signal of two tones: its spectrum has two peaks, and goes back to the signal.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <vector>

#include "tour.h"
#include "zyn/dft.h"

void fourier()
{
    std::puts("Fourier transforms");
    const int64_t n = 1000;  // a second
    std::vector<double> signal(n), back(n);
    for (int64_t i = 0; i < n; ++i) {
        const double t = 2 * M_PI * i / n;
        signal[i] = 3 * std::sin(50 * t) + std::cos(120 * t);
    }

    // A descriptor is a record: set its fields, commit it, and call what the commit has put in.
    zyn_dft_record* transform;
    zyn_dft_create_descriptor_md(&transform, ZYN_DFT_DOUBLE, ZYN_DFT_REAL, 1, &n);
    transform->placement = ZYN_DFT_NOT_IN_PLACE;
    transform->conjugate_even_storage = ZYN_DFT_COMPLEX_COMPLEX;
    transform->backward_scale_d = 1. / n;
    expect(zyn_dft_commit_descriptor_core(&transform, 0) == ZYN_DFT_SUCCESS, "a transform of 1000 real numbers");

    std::vector<zyn_z> spectrum(n / 2 + 1);
    transform->compute_forward(transform, signal.data(), spectrum.data(), nullptr, nullptr);
    std::vector<int> peaks;
    for (int k = 0; k <= n / 2; ++k)
        if (std::hypot(spectrum[k].re, spectrum[k].im) > 1) peaks.push_back(k);
    expect(peaks == std::vector{50, 120}, "a signal of 50 and 120 Hz has these two peaks");

    transform->compute_backward(transform, spectrum.data(), back.data(), nullptr, nullptr);
    const auto near = [](double a, double b) { return std::abs(a - b) < 1e-13; };
    expect(std::equal(signal.begin(), signal.end(), back.begin(), near), "and comes back from them");

    zyn_dft_free_allocated_buffers(transform);
    zyn_serv_zyn_free(transform);
}
