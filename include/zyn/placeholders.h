/* Names for which there is nothing to do. They may be called with any arguments. */
#ifndef ZYN_PLACEHOLDERS_H
#define ZYN_PLACEHOLDERS_H

#include <stdint.h>

/* clang-format off */

/* These do nothing. */
#define ZYN_NOTHING(X) \
    X(cgemm_free_bufs) X(cgemm_get_blks_size) X(cgemm_get_optimal_kernel) X(cgemm_num_kernels) \
    X(cgemm_set_blks_size) X(cgemm_zero_desc) X(cherk_pst) X(csyrk_pst) X(dgemm_blk_info_0_vqz) \
    X(dgemm_blk_info_1_vqz) X(dgemm_free_bufs) X(dgemm_get_blks_size) X(dgemm_get_optimal_kernel) \
    X(dgemm_mscale_vqz) X(dgemm_num_kernels) X(dgemm_set_blks_size) X(dgemm_zero_desc) X(dsyrk_4k) X(dsyrk_pst) \
    X(sgemm_free_bufs) X(sgemm_get_blks_size) X(sgemm_get_optimal_kernel) X(sgemm_num_kernels) \
    X(sgemm_set_blks_size) X(sgemm_zero_desc) X(ssyrk_pst) X(xctrmv_in_thread) X(xdgemm0_1_vqz) X(xdgemm0_vqz) \
    X(xdgemm1_1_vqz) X(xdsyr2_in_thread) X(xdsyr_in_thread) X(xdtrmv_in_thread) X(xssyr2_in_thread) \
    X(xssyr_in_thread) X(xstrmv_in_thread) X(xztrmv_in_thread) X(zgemm_free_bufs) X(zgemm_get_blks_size) \
    X(zgemm_get_optimal_kernel) X(zgemm_num_kernels) X(zgemm_set_blks_size) X(zgemm_zero_desc) X(zherk_pst) \
    X(zsyrk_pst)

/* These return 0: not supported. */
#define ZYN_UNSUPPORTED(X) \
    X(cgemm_api_support) X(cgemm_get_bufs) X(cgemm_get_bufs_size) X(cgemm_get_kernel) X(dgemm_api_support) \
    X(dgemm_get_bufs) X(dgemm_get_bufs_size) X(dgemm_get_kernel) X(sgemm_api_support) X(sgemm_get_bufs) \
    X(sgemm_get_bufs_size) X(sgemm_get_kernel) X(xcgemm_par) X(xdgemm_par) X(xsgemm_par) X(xzgemm_par) \
    X(zgemm_api_support) X(zgemm_get_bufs) X(zgemm_get_bufs_size) X(zgemm_get_kernel)

/* clang-format on */

#ifdef __cplusplus
extern "C" {
/* In C++ empty parentheses would mean no arguments at all, so a lone ellipsis is what lets callers
   pass anything. C before C23 rejects an ellipsis without a named parameter ahead of it, but reads
   empty parentheses as unspecified parameters, hence the empty definition in the other branch. */
#define ZYN_ANY_ARGUMENTS ...
#else
#define ZYN_ANY_ARGUMENTS
#endif

/* The semicolon belongs to the macro because the lists put nothing between their entries:
   X(dsyrk_4k) becomes void zyn_blas_dsyrk_4k(...); in C++. */
#define ZYN_DECLARE_NOTHING(name) void zyn_blas_##name(ZYN_ANY_ARGUMENTS);
#define ZYN_DECLARE_UNSUPPORTED(name) int32_t zyn_blas_##name(ZYN_ANY_ARGUMENTS);
/* The list receives the macro's bare name and applies it to each entry. ZYN_ANY_ARGUMENTS is
   expanded only here, so it has to stay defined until both lists are through. The lists themselves
   outlive the header and can be expanded again with another macro. */
ZYN_NOTHING(ZYN_DECLARE_NOTHING)
ZYN_UNSUPPORTED(ZYN_DECLARE_UNSUPPORTED)
#undef ZYN_DECLARE_NOTHING
#undef ZYN_DECLARE_UNSUPPORTED
#undef ZYN_ANY_ARGUMENTS

#ifdef __cplusplus
}
#endif

#endif
