// Small questions: do two option letters mean the same, which processor is this library for.
#include "base/export.h"
#include "base/option.h"
#include "zyn/serv.h"

ZYN_EXPORT int32_t zyn_serv_lsame(const char* a, const char* b) { return zyn::letter(a) == zyn::letter(b); }

ZYN_EXPORT int32_t dll_cpu_version(void) { return 1; }
