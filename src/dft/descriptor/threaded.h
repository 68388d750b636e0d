// Routines of the threading layer, which are found by name when they are needed first. Pointers to data have the
// descriptor's offsets in them.
#pragma once

#include "core/core.h"
#include "zyn/dft.h"

namespace zyn::dft {

using CommitCall = int32_t(zyn_dft_record** descriptor);
using OneArrayCall = int32_t(zyn_dft_record** descriptor, void* data);
using TwoArrayCall = int32_t(zyn_dft_record** descriptor, void* in, void* out);

/// Null if there is none of that name.
template <class Call>
Call* find_threaded(const char* name)
{
    return reinterpret_cast<Call*>(zyn_serv_load_thread_fun(name));
}

/// The commit for a descriptor of this precision, domain and rank.
CommitCall* threaded_commit(const zyn_dft_record* d);

}  // namespace zyn::dft
