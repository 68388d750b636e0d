// Marks a routine that callers outside the library may use; everything else stays inside.
// Its declaration stands in a public header, which the source includes, so that the compiler compares the two.
#pragma once

#define ZYN_EXPORT extern "C" __attribute__((visibility("default")))

// A second name for a routine of the same source file.
#define ZYN_SECOND_NAME(name, routine) ZYN_EXPORT decltype(routine) name __attribute__((alias(#routine)));
