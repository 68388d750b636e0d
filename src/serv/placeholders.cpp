// The names that only fill the interface.
#include "zyn/placeholders.h"

#include "base/export.h"

#define DO_NOTHING(name) \
    ZYN_EXPORT void zyn_blas_##name(...) {}
#define UNSUPPORTED(name) \
    ZYN_EXPORT int32_t zyn_blas_##name(...) { return 0; }
ZYN_NOTHING(DO_NOTHING)
ZYN_UNSUPPORTED(UNSUPPORTED)
