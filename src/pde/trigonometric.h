// The trigonometric transforms as the solvers use them: parameters, table and descriptor behind one call for each line.
#pragma once

#include <array>

#include "pde/transform.h"
#include "zyn/pde.h"

namespace zyn::pde {

template <class R>
R default_tolerance(Index n)
{
    return static_cast<R>(n) * R(sizeof(R) == 8 ? 1e-12 : 1e-5);
}

/// Before anything can fail: a handle that was never filled can still be freed.
template <std::size_t count>
void clear(const std::array<zyn_dft_record**, count>& handles)
{
    for (zyn_dft_record** handle : handles)
        if (handle) *handle = nullptr;
}

template <class R>
int64_t init_transform(Index n, int64_t kind, int64_t* ipar, R* dpar);
template <class R>
int64_t commit_transform(const R* f, zyn_dft_record** handle, int64_t* ipar, R* dpar);
int64_t free_transform(zyn_dft_record** handle, int64_t* ipar);

template <class R>
Transform<R> committed_transform(zyn_dft_record* const* handle, const int64_t* ipar, const R* dpar)
{
    return {static_cast<int>(ipar[ZYN_PDETT_KIND]), ipar[ZYN_PDETT_N], dpar + ZYN_PDETT_TABLE,
            handle ? *handle : nullptr};
}

/// The status for what a transform has returned, after a message.
int64_t transform_status(int result, const int64_t* ipar);

}  // namespace zyn::pde
