/*
 * Maps a descriptor to a commit wrapper, which looks its routine up once, at its first call, and
 * keeps the result, even a null.
 */
#include "dft/descriptor/threaded.h"

namespace zyn::dft {
namespace {

#define DEFINE(kind)                                                                                            \
    int32_t commit_##kind(zyn_dft_record** descriptor)                                                          \
    {                                                                                                           \
        static CommitCall* const commit = find_threaded<CommitCall>("zyn_dft_commit_descriptor_" #kind "_omp"); \
        return commit ? commit(descriptor) : ZYN_DFT_INTERNAL_ERROR;                                            \
    }
ZYN_DFT_KINDS(DEFINE)

}  // namespace

CommitCall* threaded_commit(const zyn_dft_record* d)
{
#define NAME(kind) commit_##kind,
    static constexpr CommitCall* commits[] = {ZYN_DFT_KINDS(NAME)};
    // Single real data of rank 2 take entry 4 + 2 + 1 = 7, so the order of ZYN_DFT_KINDS must
    // match these weights.
    return commits[4 * (d->precision == ZYN_DFT_SINGLE) + 2 * (d->domain == ZYN_DFT_REAL) + (d->rank > 1)];
}

}  // namespace zyn::dft
