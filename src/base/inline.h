// Forced inlining, for what has to stay in registers. Before any function or lambda body:
//
//     ALWAYS_INLINE inline V step(V x)        [&](auto c) ALWAYS_INLINE { … }
//     FLATTEN void sweep(…)                   inlines all that it calls
//
// The sanitizers add checks to every copy of the code: with them nothing is forced, which halves their compile time.
#pragma once

#if defined __SANITIZE_ADDRESS__ || defined __SANITIZE_THREAD__
#define ALWAYS_INLINE
#define FLATTEN
#else
#define ALWAYS_INLINE __attribute__((always_inline))
#define FLATTEN __attribute__((flatten))
#endif
