// Whether a work buffer may be used. A refusal is no error: the caller computes without the buffer.
#include "core/core.h"

bool zyn_core_refuse_buffers = false;

int32_t zyn_serv_check_ptr(const void* buffer, const char*) { return buffer == nullptr || zyn_core_refuse_buffers; }
