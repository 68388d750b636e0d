// Transforms as callers make them: through a descriptor's compute entry.
#include <cmath>
#include <initializer_list>

#include "support/bench.h"
#include "zyn/dft.h"

namespace {

// What a case can change, with defaults for a single transform in place on one thread. Distance is
// the step from one transform to the next, stride the step between the elements of one.
struct Setting {
    int64_t count = 1, stride = 1, distance = 0;
    bool in_place = true;
    int threads = 1;
};

/// 5·n·log2 n operations for n complex numbers, half of them for real ones, whose half spectrum is complex.
template <class T>
void time(const char* name, int domain, std::initializer_list<int64_t> lengths, Setting setting)
{
    // A nonzero status from the creation, as from the commit below, leaves this case out without a
    // line of output.
    zyn_dft_record* d;
    if (zyn_dft_create_descriptor_md(&d, sizeof(T) == 8 ? ZYN_DFT_DOUBLE : ZYN_DFT_SINGLE, domain, lengths.size(),
                                     lengths.begin()))
        return;
    const bool real = domain == ZYN_DFT_REAL;
    // The settings are written straight into the record, which has to happen between creation and
    // commit.
    d->conjugate_even_storage = ZYN_DFT_COMPLEX_COMPLEX;
    d->placement = setting.in_place ? ZYN_DFT_IN_PLACE : ZYN_DFT_NOT_IN_PLACE;
    d->number_of_transforms = setting.count;
    d->input_distance = d->output_distance = setting.distance;
    d->threads = setting.threads;
    d->input_stride = d->output_stride = setting.stride;
    // The record has one entry for each dimension. For real data each further dimension steps over
    // the half spectra of those before: with a ce_length of 513 rows lie 513 complex numbers
    // apart. In place the input needs the same room, counted in reals, so 1026.
    int64_t half = d->ce_length;
    for (int k = 1; real && k < d->rank; ++k) {
        d[k].output_stride = half;
        if (setting.in_place) d[k].input_stride = 2 * half;
        half *= d[k].length;
    }
    if (zyn_dft_commit_descriptor_core(&d, 0)) return;

    // A complex transform of 1024 counts 5 · 1024 · 10 = 51200 operations, a real one 25600.
    const double n = double(d->length_product), operations = 5 * n * std::log2(n) * setting.count / (real ? 2 : 1);
    // Doubles for both precisions, two for each complex number and half as much again to spare,
    // which covers the padding of real rows in place. The output stays empty in place.
    std::vector<double> in((n + 4) * setting.count * 2 * 1.5), out(setting.in_place ? 0 : in.size());
    const std::string text = std::string(sizeof(T) == 8 ? "double " : "single ") + name +
                             (setting.in_place ? "" : ", to another array") +
                             (setting.threads > 1 ? ", " + std::to_string(setting.threads) + " threads" : "");
    // The processor time of the calling thread would miss the work of the others, so several
    // threads are timed by the clock on the wall.
    bench::compare(text, bench::multiply_adds<T>(operations),
                   [&] { d->compute_forward(d, in.data(), out.data(), nullptr, nullptr); },
                   setting.threads > 1 ? CLOCK_MONOTONIC : CLOCK_THREAD_CPUTIME_ID);
    // The buffers hang on the record, so they go first and the record after them.
    zyn_dft_free_allocated_buffers(d);
    zyn_serv_zyn_free(d);
}

template <class T>
void time_all()
{
    constexpr int complex = ZYN_DFT_COMPLEX, real = ZYN_DFT_REAL;
    // In place, each of these short ones would wait for the stores of the one before.
    time<T>("8", complex, {8}, {.in_place = false});
    time<T>("64", complex, {64}, {.in_place = false});
    time<T>("1024", complex, {1024}, {});
    time<T>("1024", complex, {1024}, {.in_place = false});
    time<T>("1000 x 256, one by one", complex, {256}, {.count = 1000, .distance = 256});
    // Element j of transform t lies at 1000·j + t. The case before has the same data with each
    // transform in one piece, at 256·t + j.
    time<T>("1000 x 256, side by side", complex, {256}, {.count = 1000, .stride = 1000, .distance = 1});
    time<T>("32 x 32", complex, {32, 32}, {});
    time<T>("256 x 256", complex, {256, 256}, {});
    time<T>("1000 x 1000", complex, {1000, 1000}, {});
    time<T>("1024 x 1024", complex, {1024, 1024}, {});
    time<T>("1024 x 1024", complex, {1024, 1024}, {.in_place = false});
    time<T>("1024 x 1024", complex, {1024, 1024}, {.threads = 8});
    time<T>("100 x 100 x 100", complex, {100, 100, 100}, {});
    time<T>("128 x 128 x 128", complex, {128, 128, 128}, {});
    time<T>("128 x 128 x 128", complex, {128, 128, 128}, {.threads = 8});
    time<T>("real 1024", real, {1024}, {});
    time<T>("real 1024 x 1024", real, {1024, 1024}, {});
    time<T>("real 1024 x 1024", real, {1024, 1024}, {.threads = 8});
    time<T>("real 128 x 128 x 128", real, {128, 128, 128}, {.in_place = false});
}

}  // namespace

int main()
{
    time_all<double>();
    time_all<float>();
}
