// Trigonometric transforms against real Fourier transforms of the same length, and solvers against those of all lines.
#include <memory>
#include <string>
#include <vector>

#include "dft/descriptor/descriptor.h"
#include "support/bench.h"
#include "zyn/pde.h"

namespace {

// The packed format has to be set before the commit, which fixes the settings. With it n real
// numbers give n back, so a transform in place needs no extra room.
zyn::dft::Descriptor fourier(int64_t n)
{
    zyn::dft::Descriptor d;
    create_descriptor(d, ZYN_DFT_DOUBLE, ZYN_DFT_REAL, 1, &n);
    set_value(d, zyn::dft::Parameter::packed_format, ZYN_DFT_PACKED_NYQ_SECOND);
    commit(d);
    return d;
}

void transform(int64_t kind, int64_t n)
{
    // f has n + 1 points, both ends of the interval included; the plain transform needs only n.
    std::vector<double> f(n + 1), g(n), dpar(5 * n / 2 + 2);
    int64_t ipar[11], status;
    zyn_dft_record* handle;
    // The order is fixed: init fills ipar and dpar, commit creates the handle from them, and free
    // comes after the last transform.
    zyn_pdett_d_init_trig_transform(&n, &kind, ipar, dpar.data(), &status);
    zyn_pdett_d_commit_trig_transform(f.data(), &handle, ipar, dpar.data(), &status);
    const zyn::dft::Descriptor plain = fourier(n);
    const auto limit = bench::time_of([&] { compute(plain, zyn::dft::Direction::forward, g.data()); });
    const std::string name = "kind " + std::to_string(kind) + ", " + std::to_string(n);
    bench::compare(name + " forward", limit,
                   [&] { zyn_pdett_d_forward_trig_transform(f.data(), &handle, ipar, dpar.data(), &status); });
    bench::compare(name + " backward", limit,
                   [&] { zyn_pdett_d_backward_trig_transform(f.data(), &handle, ipar, dpar.data(), &status); });
    zyn_pdett_free_trig_transform(&handle, ipar, &status);
}

/// Two real transforms of every line.
bench::Limit all_lines(int64_t n, int64_t lines)
{
    // The lambda owns both through shared pointers, so they outlive this function if the limit is
    // measured later, and the data stays writable although captures by value are const.
    const auto plain = std::make_shared<zyn::dft::Descriptor>(fourier(n));
    const auto data = std::make_shared<std::vector<double>>((n + 1) * lines);
    return bench::time_of([=] {
        // For n = 512 and 513 lines this makes 1026 transforms.
        for (const auto direction : {zyn::dft::Direction::forward, zyn::dft::Direction::backward})
            for (int64_t j = 0; j < lines; ++j) compute(*plain, direction, data->data() + j * (n + 1));
    });
}

void rectangle(const char* types, int64_t n)
{
    // With only derivatives given at the border and q = 0 a solution would be fixed only up to a
    // constant, so NNNN gets q = 1 and the others 0.
    const double low = 0, high = 1, q = types[0] == 'N';
    std::vector<double> f((n + 1) * (n + 1)), side(n + 1), dpar(5 * n + 20);
    int64_t ipar[ZYN_PDEPL_INTEGERS], status;
    zyn_dft_record* handle;
    // One array of zeros serves as the border values of all four sides.
    const double* s = side.data();
    zyn_pdepl_d_init_helmholtz_2d(&low, &high, &low, &high, &n, &n, types, &q, ipar, dpar.data(), &status);
    zyn_pdepl_d_commit_helmholtz_2d(f.data(), s, s, s, s, &handle, ipar, dpar.data(), &status);
    bench::compare("solve " + std::string(types) + ", " + std::to_string(n) + " x " + std::to_string(n),
                   all_lines(n, n + 1),
                   [&] { zyn_pdepl_d_helmholtz_2d(f.data(), s, s, s, s, &handle, ipar, dpar.data(), &status); });
    zyn_pdepl_free_helmholtz_2d(&handle, ipar, &status);
}

void patch_of_sphere(int64_t n)
{
    // Both angles run from 0.5 to 1, which keeps the patch off the poles at 0 and π.
    const double low = 0.5, high = 1, q = 1;
    std::vector<double> f((n + 1) * (n + 1)), dpar(6 * n + 20);
    int64_t ipar[ZYN_PDEPL_INTEGERS], status;
    zyn_dft_record* handle;
    zyn_pdepl_d_init_sph_np(&low, &high, &low, &high, &n, &n, &q, ipar, dpar.data(), &status);
    zyn_pdepl_d_commit_sph_np(f.data(), &handle, ipar, dpar.data(), &status);
    bench::compare("solve on the sphere, " + std::to_string(n) + " x " + std::to_string(n), all_lines(n, n + 1),
                   [&] { zyn_pdepl_d_sph_np(f.data(), &handle, ipar, dpar.data(), &status); });
    zyn_pdepl_free_sph_np(&handle, ipar, &status);
}

}  // namespace

int main()
{
    for (const char* types : {"DDDD", "NNNN", "DNDN"}) rectangle(types, 512);
    patch_of_sphere(512);
    for (const int64_t n : {256, 1024, 4096, 16384})
        for (int64_t kind = 0; kind < 6; ++kind) transform(kind, n);
}
