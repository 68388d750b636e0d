// Commits a descriptor to the first breakdown that serves it, of those for its precision, domain and rank.
#include "base/export.h"
#include "dft/kernels/kernels.h"

namespace {

int apply(const zyn_dft_breakdown* const* list, zyn_dft_record* descriptor)
{
    for (; *list; ++list)
        if ((*list)->estimate(*list, descriptor) != 0 && (*list)->commit(*list, descriptor) == ZYN_DFT_SUCCESS)
            return ZYN_DFT_SUCCESS;
    return ZYN_DFT_NO_BREAKDOWN;
}

constexpr const zyn_dft_breakdown* none[] = {nullptr};

}  // namespace

#define DEFINE(kind, list) \
    ZYN_EXPORT int32_t zyn_dft_apply_bkdowns_##kind(zyn_dft_record* descriptor) { return apply(list, descriptor); }
DEFINE(d_c2c_1d, zyn::dft::complex_breakdowns<double>())
DEFINE(s_c2c_1d, zyn::dft::complex_breakdowns<float>())
DEFINE(d_c2c_md, none)
DEFINE(s_c2c_md, none)
DEFINE(d_r2c_1d, none)
DEFINE(s_r2c_1d, none)
DEFINE(d_r2c_md, none)
DEFINE(s_r2c_md, none)
