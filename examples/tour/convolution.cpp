// A noisy signal, smoothed by a convolution with a bell curve. Each is printed as a line of characters.
#include <algorithm>
#include <cmath>
#include <cstdio>
#include <string>
#include <vector>

#include "tour.h"
#include "zyn/conv.h"

namespace {

/// From -1.5 to 1.5, the higher the darker.
std::string drawn(const std::vector<double>& signal)
{
    const std::string shades = " .:-=+*#%@";
    std::string line;
    // Maps -1.5 to 1.5 onto ten shades: 0 gives 5, a plus sign, and 1 gives 8. The clamp is for
    // 1.5 itself, which would give 10, and for values outside the range.
    for (const double value : signal) line += shades[std::clamp(static_cast<int>((value + 1.5) / 3 * 10), 0, 9)];
    return line;
}

}  // namespace

// The noise comes from a fixed seed, so each run draws and checks the same signal.
void convolution()
{
    std::puts("Convolutions");
    const int32_t length = 100, width = 11, middle = width / 2;
    std::vector<double> clean(length), noisy(length), smooth(length), bell(width);
    unsigned random = 1;
    for (int i = 0; i < length; ++i) {
        // Unsigned arithmetic wraps at 2^32, so the quotient below lies in [0, 1) and the noise in
        // [-0.5, 0.5).
        random = random * 1664525 + 1013904223;
        clean[i] = std::sin(2 * M_PI * i / 50);
        noisy[i] = clean[i] + random / 4294967296.0 - 0.5;
    }
    double sum = 0;
    for (int i = 0; i < width; ++i) sum += bell[i] = std::exp(-0.1 * (i - middle) * (i - middle));
    // Weights that sum to 1 keep the level of the signal; otherwise the smooth line would be
    // scaled against the clean one.
    for (double& weight : bell) weight /= sum;

    zyn_conv_task* task;
    zyn_conv_NewTask(&task, ZYN_CONV_CONVOLUTION, 0, ZYN_CONV_AUTOMATIC, ZYN_CONV_REAL, ZYN_CONV_DOUBLE, 1, &width,
                     &length, &length);
    // The full convolution has 110 values. Starting at 5, half the bell's width, puts smooth[i]
    // under the bell centred on noisy[i]; starting at 0 would shift it by five places. It has to
    // be set before the task runs.
    zyn_conv_EditTask(task, ZYN_CONV_START, &middle);
    const int32_t status = zyn_conv_Exec(task, bell.data(), nullptr, noisy.data(), nullptr, smooth.data(), nullptr);
    zyn_conv_DeleteTask(&task);

    std::printf("  %s  noisy\n  %s  smooth\n", drawn(noisy).c_str(), drawn(smooth).c_str());
    const auto distance = [&](const std::vector<double>& signal) {
        double squares = 0;
        // The first and last five places are left out, since the bell reaches past the signal
        // there.
        for (int i = middle; i < length - middle; ++i) squares += (signal[i] - clean[i]) * (signal[i] - clean[i]);
        return std::sqrt(squares);
    };
    expect(status == ZYN_CONV_SUCCESS && distance(smooth) < distance(noisy) / 2,
           "a bell curve takes out half the noise");
}
